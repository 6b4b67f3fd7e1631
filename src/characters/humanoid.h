#pragma once
#include "characters/gaits.h"
#include "characters/looks.h"

#include "platform/mixer.h"
#include "platform/skeleton.h"

#include <map>
#include <optional>

class PoseMod;
class Ragdoll;
struct ClipInfo;

// What a body is asked to look like. All of it is optional.
struct CharacterOpts {
    float height = 0;                            // m to the top of the head; 0: as the model was made
    std::optional<Color> top, bottom, shoes, hair_t;
    Outfit fab;                                  // garment by garment
    int seed = -1;                               // of the drawn outfit; -1: a random one
    bool authored = false;                       // keeps the model's own look
    bool no_cap = false;
};

// Where a ray or a blow has met a body.
struct BoneHit {
    float t = 0;                                 // m along the ray
    std::string zone;                            // head, neck, upper, lower, pelvis, arm, leg; empty: nothing hit
    Vec3 pos;
    float d = 0;                                 // sweeps: m between the blow and the skin, negative inside
    explicit operator bool() const { return !zone.empty(); }
};

// The animated body of every person: the player, the crowd, police, gangs, whoever sits in a car.
// Its owner adds it to the scene, calls setup() once, and then only sets members: it never moves its own node.
//
//   auto* body = add<Humanoid>();
//   body->setup("tb_tourist", {.height = 1.76f});
//   body->speed = length(level(velocity));      // every frame; the legs follow
class Humanoid : public Node {
public:
    static constexpr uint32_t CHAR_LAYER = 1u << 10;     // of everything that a person wears; the light "CharFill" lights only this

    // What it is made of. Everything here is there from setup() on.
    std::string kind = "male";                   // "tb_tolv", "tb_swat" ...
    bool tb = false;                             // plays clips; the single model "female" only walks
    Node* model = nullptr;
    Skeleton* skel = nullptr;
    PoseMod* pose = nullptr;                     // corrects the pose after the clips; null until setup()
    Mixer* tree = nullptr;                       // `tree->active = false` stops the clips
    Mixer* bt = nullptr;                         // the same, where its parts may be asked by name: bs_un, bs_pi, bs_ri, deathanim, aimL
    std::shared_ptr<Clips> ap;                   // its clips by name; null for the single model
    std::map<std::string, Handle<Node>, std::less<>> weapons;        // by name, from give_weapons() on
    Garment striking;                            // what one sees first of its clothes

    // What its owner says, every frame
    float speed = 0;                             // m/s over ground
    bool strafe = false;                         // moves as `move_local` says while it faces its aim
    Vec2 move_local;                             // m/s: x to the body's right, y forward
    float time_k = 1;                            // pace of its clips
    float root_k = 1;                            // share of an action's own motion that it hands out; every action sets it to 1
    float swim_hold = 0;                         // s that it goes on swimming

    Humanoid* setup(std::string_view character_kind, const CharacterOpts& opts = {});
    void step(float dt) override;                // may be called by hand with the time of several frames

    // Clips: humanoid_actions.cpp
    bool has_clip(std::string_view clip) const;
    void action(std::string_view clip, float start = 0, float rate = 1, float end_at = -1, float fade = 0.07f);
    void action_stop(bool fade = true);
    void throw_clip(std::string_view clip, float start, float rate, float end_at, bool full);    // arms and chest alone
    void hit_react(std::string_view zone, bool heavy = false, Vec3 hit_dir = {});
    void flinch(Vec3 hit_dir);                   // without a clip: who lies goes on lying
    bool is_hit_reacting() const;
    void die(std::string_view clip), revive();
    void set_loco_variant(std::string_view idle, std::string_view walk = "");
    void set_armed_variant(std::string_view pistol_idle, std::string_view pistol_walk, std::string_view rifle_idle, std::string_view rifle_walk);
    Vec3 take_root();                            // m in the world that the action has moved since the last call
    Vec3 take_root_vel();                        // the same as m/s

    // What runs now; read only
    bool dead = false;
    std::string act_clip;                        // "" when none
    float act_t = -1;                            // s since it began; -1 when none
    float act_len = 0, act_start = 0, act_rate = 1;
    float sm_speed = 0;
    float aim_fwd_k = 0;                         // how much of the aim a forward walk takes away
    std::string stance = "un";                   // un, pistol, rifle
    std::map<std::string, float, std::less<>> spd_ref;   // m/s of its moving clips
    Ragdoll* ragdoll = nullptr;                  // while one drives the body

    // Things in hand: humanoid_items.cpp
    void give_weapons();
    void set_weapon(std::string_view name);      // "none" empties the hands
    void drop_held();
    Node *muzzle() const, *eject() const;        // of what it holds; null without
    static Vec3 socket(const Node* item, std::string_view word);     // where an item is held, in its own space: "Grip_R", "Sight"; NOWHERE without

    // Where it is hit: humanoid_hits.cpp
    BoneHit ray_hit(Vec3 from, Vec3 dir, float max_t) const;
    BoneHit sweep_hit(Vec3 a, Vec3 b, float r) const;
    Vec3 bone_pos(std::string_view bone) const;  // "Head", "RightHand"
    Vec3 out_of_wall(Vec3 place, float dt) const;            // m that who falls there slides, as clips lay him down as long as he is
    static float ray_capsule(Vec3 ro, Vec3 rd, Vec3 pa, Vec3 pb, float r);       // -1: missed

    void fade_to(float shown);                   // 0 to 1, with all that it wears and holds
    static void char_layer(Node* n);             // puts it and all below on CHAR_LAYER too

private:
    void _build_rigged(const CharacterOpts& opts), _build_single(const CharacterOpts& opts);
    void _add_pose_layer();

    // humanoid_graph.cpp
    void _build_graph();
    Mixer::Part* _bs_sync(const char* name, std::string_view idle, std::initializer_list<const char*> moving);
    float _vref(std::string_view clip, float absent) const;
    void _drive(float dt), _drive_action(float dt), _drive_throw(float dt), _drive_swim(float dt);
    void _drive_gaits(float dt), _drive_strafe(), _drive_aim();
    Vec3 _root_at(float clip_time) const;
    std::map<std::string, Gaits, std::less<>> _loco;
    float _w_pi = 0, _w_ri = 0, _w_dir = 0;      // eased weights: pistol, rifle, strafing

    int _act_slot = 0;
    float _covers_at = 0;                        // s: by then an action hides the one before it
    std::shared_ptr<ClipInfo> _info;             // speeds and root curves of its clips
    Vec3 _root_move, _root_vel;
    float _root_dt = 0;
    float _thr_left = -1, _thr_len = 0;
    float _swim_w = 0, _swim_fwd = 0, _shown = 1;
};
