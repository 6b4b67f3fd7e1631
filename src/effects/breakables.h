#pragma once
#include "core/kit.h"

#include "platform/body.h"

#include <string>
#include <string_view>
#include <vector>

class World;

// The street's things that give way: lamps that topple and go dark, hydrants that spray, benches, bins, palms, panes.
class Breakables : public Node {
public:
    static Breakables* I;              // null before the city's props stand
    static constexpr uint32_t LAYER = 64;
    static int MAX_DEBRIS;             // loose things; the oldest goes
    static constexpr float DEBRIS_LIFE = 14;    // s

    struct Part { std::shared_ptr<Mesh> mesh; Transform at; Batcher::Placed placed; };
    struct Item {
        std::string kind, key;
        Vec3 pos, base;                // middle; foot on the ground
        float hp = 40, r = 0.5f;
        bool broken = false;
        Transform mxf;
        Box ab;                        // its box, in its own space
        std::vector<Part> parts;
        std::vector<Handle<Shape>> shapes;      // marked "brk" with the index
    };
    std::vector<Item> items;
    int lamps_out = 0;                 // lamps switched off by breakage

    void build_props(World* world);    // those of the city's plan
    std::vector<int> near(Vec3 at, float radius) const;    // unbroken ones
    std::vector<std::pair<Vec3, float>> footprints() const;
    Shape* _add_shape(Vec3 base, uint32_t layer, const Solid& solid, const Transform& at);
    int _register(Item item);
    int item_of(const Body* body, const Shape* shape, Vec3 at = NOWHERE) const;          // -1: no prop

    void damage(int item, float amount, Vec3 impulse, Vec3 at);
    bool hit_body(Body* body, float damage, Vec3 impulse, Vec3 at, Shape* shape = nullptr);
    int hit_area(Vec3 centre, float radius, float damage, float impulse);

    // Vehicles: true when the thing broke or was shoved aside, false when it stopped the car
    bool car_strike(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, float closing, Shape* shape = nullptr);
    bool car_nudge(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, Shape* shape = nullptr);
    bool car_push_rigid(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass);

    Body* spawn_debris(std::shared_ptr<Mesh> mesh, Vec3 size, float mass, const Transform& at, Vec3 velocity, Vec3 spin);
    Body* detach(Node* node, const Box& box, Vec3 velocity, float mass);
    struct Stats { int items = 0, shapes = 0, bodies = 0; };
    Stats body_stats() const;
};
