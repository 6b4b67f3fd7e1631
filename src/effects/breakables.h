#pragma once
#include "city/layout.h"
#include "core/kit.h"

#include "platform/body.h"

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class FX;
class Light;
class World;

// The street's things that give way: lamps that topple and go dark, hydrants that spray, benches, bins, palms, panes.
class Breakables : public Node {
public:
    static Breakables* I;              // null before the city's props stand
    static constexpr uint32_t LAYER = 64;
    static int MAX_DEBRIS;             // loose things; the oldest goes, rather one that nobody sees
    static constexpr float DEBRIS_LIFE = 14;    // s, and then until he looks elsewhere

    FX* fx = nullptr;                  // given by the game once it has one

    struct Part { std::shared_ptr<Mesh> mesh; Transform at; Batcher::Placed placed; };
    struct Item {
        std::string kind, key;
        Vec3 pos, base;                // where blows from the street meet it; foot on the ground
        float hp = 40, r = 0.5f;
        bool broken = false;
        Transform mxf;                 // where its model stands
        Box ab;                        // its box, in its own space
        std::vector<Part> parts;
        std::vector<Handle<Shape>> shapes;      // marked "brk" with the index
        Handle<Node> loose;            // the model of its own that it gets with the first hit
    };
    std::vector<Item> items;
    std::map<int, Handle<Light>> lamps_out;     // by item: lamps switched off by breakage

    // Where they stand: breakables_props.cpp
    Batcher batch;                     // of its own: what breaks is never saved with the city
    bool build_props(const World& world, size_t most = SIZE_MAX);    // of the city's plan, then those that its passes have planted. true: more are to come
    void plant(World& world, const Layout::Prop& prop);              // for passes: noted down, so that it comes back at every start
    std::vector<int> near(Vec3 at, float radius) const;              // unbroken ones
    std::vector<std::pair<Vec2, float>> footprints() const;          // plan points, m
    Shape* _add_shape(Vec3 base, uint32_t layer, const Solid& solid, const Transform& at);
    int _register(Item item);
    int item_of(const Body* body, const Shape* shape, Vec3 at = NOWHERE) const;          // -1: no prop
    struct Stats { int items = 0, shapes = 0, bodies = 0; };
    Stats body_stats() const;

    // Blows: breakables.cpp
    void damage(int item, float amount, Vec3 impulse, Vec3 at);
    bool hit_body(Body* body, float damage, Vec3 impulse, Vec3 at, const Shape* shape = nullptr);
    int hit_area(Vec3 centre, float radius, float damage, float impulse);                // outward; how many it met
    int hit_area(Vec3 centre, float radius, float damage, Vec3 impulse);

    void clear_view(Vec3 eye, Vec3 whom, float dt);                  // what stands between them pales: breakables_view.cpp

    void find_lights();                // that lamps would take with them; later they are looked for with the first

    // Vehicles: breakables_cars.cpp. True when the thing broke or was shoved aside, false when it stops the car.
    bool car_strike(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, float closing, const Shape* shape = nullptr);
    bool car_nudge(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, const Shape* shape = nullptr);
    static bool car_push_rigid(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass);

    // Loose things: breakables_debris.cpp
    Body* spawn_debris(std::shared_ptr<Mesh> mesh, Vec3 size, float mass, const Transform& at, Vec3 velocity, Vec3 spin);
    Body* detach(Node* node, const Box& box, Vec3 velocity, float mass);

    Breakables();
    ~Breakables() override;

private:
    void _set_up(const World& world, const Layout::Prop& prop);
    Node* _loosen(Item& item);         // its own model instead of the shared batch
    void _fasten(Item& item);          // back into the batch
    Body* _throw_off(Item& item, Vec3 velocity, Vec3 spin);          // becomes debris
    void _break(int index, Vec3 impulse, Vec3 at);
    void _put_out(int index);
    Body* _debris(Node* model, const Box& box, float mass, Vec3 velocity, Vec3 spin);

    std::map<std::pair<int, int>, std::vector<int>> _grid;           // items by 8 m cells
    std::map<std::tuple<int, int, uint32_t>, Handle<Body>> _bodies;  // by 64 m cells and layer
    std::vector<Handle<Light>> _standing_lights;
    std::deque<Handle<Body>> _loose;
    struct Pale { int item; float shown = 1; };
    std::vector<Pale> _pale;           // what stands in the camera's way, or just did
};
