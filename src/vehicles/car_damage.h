#pragma once
#include "platform/visual.h"

#include <functional>
#include <list>
#include <string>
#include <string_view>
#include <vector>

class Car; class Emitter; class FX;
struct Circumstances;

// A piece of a car that breaks for itself.
struct CarPart {
    enum Sort { PANEL, MIRROR, LAMP, PANE, TYRE, HUBCAP };
    struct Glass { std::string node; std::vector<Vec3> corners; };           // three a triangle, in the model's space

    std::string name;                            // hood, trunk, bumper_f, door_l, mirror_r, head_l, glass_front, tyre_fl, hubcap_rr ...
    Sort sort = PANEL;
    int id = -1;                                 // as the model's meshes number it; -1: the whole of its node
    std::vector<std::string> nodes;              // of the model, that hold its triangles
    Box ab;                                      // m in the model's space, doors shut
    std::vector<Glass> glass;                    // of panes
    float max = 100, hp = 100;
    int st = 0;                                  // 0 whole; 1 dented, cracked; 2 hanging, cracked twice; 3 gone, smashed, flat

    std::vector<Handle<Node>> pieces;            // cut out of those nodes
    Vec3 pivot;                                  // m in the model's space: where it hangs
    float ang = 0, vel = 0, side = 1;            // rad, rad/s: how it swings; of a bumper: the end that it hangs from, 1 left
};

// What blows, bullets and blasts do to one car: its parts come loose, its panes crack, its tyres go flat, its metal bends.
// It shows all that by meshes of its own, which the car changes into from those that all cars of its kind share.
//
//   car_damage.cpp         what a blow does to which part     car_damage_metal.cpp    meshes of its own: cuts and dents
//   car_damage_aim.cpp     which part a shot meets            car_damage_panels.cpp   what hangs, swings and flies off
//   car_damage_glass.cpp   panes and lamps                    car_damage_tyres.cpp    tyres, hubcaps, and how they steer
class CarDamage {
public:
    explicit CarDamage(Car& car);

    std::vector<CarPart> parts;
    bool active = false;                         // something swings or leaks, and the car must not sleep
    bool touched = false;                        // it looks different from a new one

    bool has_part(std::string_view name) const { return _part(name); }
    int state(std::string_view name) const { return _part(name) ? _part(name)->st : 0; }
    bool is_gone(std::string_view name) const { return state(name) >= 3; }

    // The part that a ray meets first; "body" is metal that no part claims. `t` counts in lengths of `dir`.
    struct Met {
        std::string part;
        float t = 0;
        explicit operator bool() const { return !part.empty(); }
    };
    Met ray_part(Vec3 from, Vec3 dir, float max_d) const;
    Met window(Vec3 from, Vec3 dir, float max_d) const;      // the way in: a pane, smashed ones too

    // What came of it: "hit", "dent", "loose", "off", "crack", "crack2", "shatter", "smash", "pop", "puncture", "flat", "gone"; none: no such part.
    std::string_view hit_part(std::string_view name, float dmg, Vec3 dir, std::string_view kind = "bullet");
    void impact(Vec3 at, Vec3 dir, float amount);            // a blow that reaches all parts around
    void dent(Vec3 at, Vec3 dir, float amount);              // m: bends the metal
    void jolt(bool front, float speed);                      // m/s: a crash so hard that hood or trunk springs open

    void puncture(std::string_view wheel, bool full = false);        // "WheelFL"; full: at once
    int flat_count() const;
    float grip_f = 1, grip_r = 1, top_k = 1;     // what is left by flat tyres
    float pull = 0;                              // to one side, as steering
    float roll_off = 0, pitch_off = 0, sink = 0; // rad, rad, m: how the car hangs on them
    void hinder(Circumstances& driving) const;
    float lower(std::string_view wheel) const;   // m that its hub has sunk

    bool is_own(const Visual& node) const;       // no other car wears its mesh
    void tick(float dt);
    void clamp_to_wall();                        // nothing sticks into the wall that the car leans on
    void show();                                 // once a frame: all changes of a mesh become one new mesh

    static int smoke_stage(float hp);            // 0 to 3
    static Emitter* smoke_tpl(FX& fx, int stage);
    static void rehearse(Node& under, Vec3 at);  // shows every look that damage has, so that none is prepared in play

private:
    using Dress = std::function<std::shared_ptr<Material>(const std::shared_ptr<Material>&)>;
    struct Sheet {                               // a mesh that this car alone wears
        Handle<Visual> node;
        std::vector<Surface> now;
        std::vector<std::vector<Vec3>> whole;    // its points before any harm
        bool changed = false, fine = false;      // fine: its stickers are cut
    };
    struct Tyre { std::string wheel; float flat = 0, flat_to = 0, outer = 0, rim = 0; };     // 0 to 1; m

    const CarPart* _part(std::string_view name) const;
    CarPart* _part(std::string_view name) { return const_cast<CarPart*>(std::as_const(*this)._part(name)); }
    Vec3 _middle(const CarPart& part) const;     // in the world

    Sheet* _sheet(Visual* node);                 // null: it has no mesh
    std::unique_ptr<Visual> _cut(Visual* node, int id, const Dress& dress);
    std::vector<Visual*> _cut_in_place(CarPart& part, const Dress& dress);
    Node* _cut_onto_hinge(CarPart& part, Vec3 pivot, const Dress& dress);
    struct Dent { Vec3 at, dir; float amount; };             // in the model's space
    void _give_way(), _bend(Sheet& sheet, const Transform& place, const std::vector<Dent>& dents);
    static bool _is_sticker(const Surface& surface);
    void _lay_stickers(const std::vector<Dent>& dents);      // car_damage_stickers.cpp
    static void _mend_normals(Surface& surface, const std::vector<bool>& moved);
    static void _show(Sheet& sheet);
    void _forget_below(const Node* gone);

    void _make_loose(CarPart& part), _tear_off(CarPart& part, Vec3 velocity, float mass);
    void _engine_bay();
    void _swing(float dt), _swing_doors();
    static void _turn(const CarPart& part, Node& piece);

    void _crack(CarPart& part, int stage), _shatter(CarPart& part), _smash_lamp(CarPart& part, Vec3 dir);
    void _pop_hubcap(CarPart& part);
    void _leak(float dt), _deflate(Tyre& tyre), _handling();

    Car& car;
    Box _body;                                   // m in the model's space
    std::list<Sheet> _sheets;                    // a list: they stay where they are
    std::vector<Dent> _dents;                    // that don't show yet
    std::vector<Tyre> _tyres;
    float _t = 0, _spark_t = 0;                  // s
    bool _bay = false;
};
