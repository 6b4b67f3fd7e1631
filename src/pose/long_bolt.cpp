// The scoped rifle's bolt is worked by hand after each shot: back, a casing flies, and forward again. And the launcher's grips.
#include "pose/long_way.h"

#include "characters/humanoid.h"

#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// s after the shot
constexpr float BEGINS = 0.08f, IS_BACK = 0.22f, GOES_HOME = 0.48f, IS_HOME = 0.72f, LETS_GO = 0.86f, ENDS = 0.95f;
// Before the bolt is fully back: at 0.18 s it has made (0.18 - 0.08) / 0.14, about 71% of its way.
constexpr float THROWS = 0.18f;

std::shared_ptr<Material> brass(Color color, float metal, float rough) {
    auto made = std::make_shared<Material>();
    made->color = color, made->metal = metal, made->rough = rough;
    return made;
}

Visual* add_part(Node* to, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> look, Vec3 at = {}) {
    Visual* const part = to->add<Visual>();
    part->mesh = std::move(mesh), part->material = std::move(look), part->position = at;
    return part;
}

// Flies and falls by itself, whatever becomes of who threw it.
struct Casing : Visual {
    Vec3 velocity;
    float age = 0;
    void step(float dt) override {
        if ((age += dt) > 0.9f) return retire();
        // Speed changes before place, so the fall of this step already counts in its move.
        velocity.y -= 9.8f * dt;
        Transform there = world_place();
        there.origin += velocity * dt;
        there.basis = turned_about(turned_about(there.basis, {1, 0, 0}, 12 * dt), {0, 0, 1}, 8 * dt);
        set_world(there);
    }
};

}  // namespace

// Reloading or looking the gun over takes precedence, and outside the span from BEGINS to ENDS the
// hand is free for other work.
bool LongWay::_bolt_active() const { return named("ZG_Sniper") && p.reload_k < 0 && p.inspect_k <= 0.001f && p.fire_t >= BEGINS && p.fire_t <= ENDS; }

// Found once on each gun by the box around it.
LongWay::Bolt LongWay::_sniper_bolt_locals() const {
    Node* const item = p.held.get();
    Box all;
    bool any = false;
    // Boxes are gathered in the gun's own space, so the result does not change with how it is
    // held.
    const Transform inside = inverse(item->world_place());
    for (const Visual* part : item->all<Visual>()) {
        if (!part->mesh || part->name.starts_with("T52")) continue;
        const Box box = inside * part->world_place() * part->mesh->box();
        all = std::exchange(any, true) ? joined(all, box) : box;
    }
    // A gun without any mesh gets fixed places, with the same spacing along z as the measured
    // ones.
    if (!any) return {{0.032f, 0.055f, 0.09f}, {0.032f, 0.055f, -0.01f}, {0.028f, 0.048f, 0.05f}};
    const Vec3 most = all.low + all.size;
    // A right edge at 0.04 gives x = 0.032. The clamps keep the knob within a hand's reach of the
    // usual spot on a very small or very large gun.
    const float x = std::clamp(0.55f * most.x + 0.01f, 0.018f, 0.045f), y = std::clamp(all.low.y + 0.42f * all.size.y, 0.038f, 0.078f);
    const float z = most.z > 0.2f ? std::min(0.09f, 0.18f * most.z) : 0.08f;
    return {{x, y, z}, {x, y, z - 0.1f}, {0.85f * x, y - 0.006f, z - 0.035f}};
}

void LongWay::_sniper_bolt() {
    const Transform body = p.hum->world_place();
    // On the first frame the gun's place relative to the body is noted, and it is held there from
    // then on. Otherwise it would follow the right hand as that leaves the grip for the bolt.
    if (!std::exchange(_bolt_pinned, true)) {
        _bolt_pin = _held_before ? p._gun_was : inverse(body) * gun().place;
        _t528_casing_fired = false;
    }
    place(body * _bolt_pin);
    _gun_support();
    // Read after the gun has been placed, so the knob belongs to this frame's place.
    const Gun g = gun();
    const Bolt bolt = _sniper_bolt_locals();
    const float t = p.fire_t;
    // Rises to 1 by IS_BACK, stays there until GOES_HOME and is 0 again at IS_HOME. At 0.15 s and
    // at 0.6 s it is 0.5.
    const float drawn = t < IS_BACK ? (t - BEGINS) / (IS_BACK - BEGINS) : t < GOES_HOME ? 1 : 1 - std::min((t - GOES_HOME) / (IS_HOME - GOES_HOME), 1.0f);
    const Vec3 knob = g * lerp(bolt.forward, bolt.back, drawn);
    if (t < LETS_GO) {
        const Vec3 hand = knob + g.x * 0.03f + g.y * 0.018f, pole = -UP + rt * 0.85f - fw * 0.05f;
        const auto turn = [&] { p._weapon_orient_palm(right, g.x * -0.25f + g.z * 0.55f - g.y * 0.15f, g.y * 0.55f + g.x * 0.45f); };
        const float miss = reach(right, hand, pole);
        turn();
        // A second try with the elbow lower. Reaching moves the forearm, against which the wrist's
        // bend is limited, so the palm has to be turned again after it.
        if (miss > 0.06f) reach(right, hand, pole - UP * 0.15f), turn();
    }
    // Built once and then only moved, shown and hidden. It hangs on the gun, yet its place is set
    // in the world each time.
    if (!_bolt) {
        Node* const made = p.held.get()->add<Node>("T528_Bolt");
        add_part(made, Mesh::tube(0.008f, 0.009f, 0.095f, 8), brass({0.82f, 0.72f, 0.28f}, 0.75f, 0.28f))->rotation.x = PI / 2;
        add_part(made, Mesh::box({0.042f, 0.012f, 0.012f}), brass({0.85f, 0.74f, 0.22f}, 0.7f, 0.3f), {0.022f, 0, 0});
        _bolt = made;
    }
    _bolt.get()->visible = t < LETS_GO;          // his hand carries it
    _bolt.get()->set_world({g.place.basis, palm_of(right) - g.z * (0.04f * drawn) - g.x * 0.022f});
    // The flag is touched only once the time has come, so a long frame that skips past THROWS
    // still throws one casing, and later frames throw none.
    if (t >= THROWS && !std::exchange(_t528_casing_fired, true)) _t528_spawn_casing(bolt.chamber);
    if (PoseMod::diagnosed()) _t538_dump(knob);
}

void LongWay::_t528_spawn_casing(Vec3 chamber) {
    const Gun g = gun();
    // The one before is taken away first, so there is at most one casing of his at a time.
    if (_t528_casing) _t528_casing.get()->retire();
    Casing* const casing = p.hum->add<Casing>("T528_Casing");
    casing->free_standing = true;
    casing->mesh = Mesh::tube(0.0045f, 0.005f, 0.036f, 8);
    casing->material = brass({0.9f, 0.72f, 0.28f}, 0.85f, 0.22f);
    casing->velocity = g.x * 3.4f + UP * 2.2f - g.z * 0.4f;
    // The axes are swapped in a ring, which keeps them right-handed and lays the casing's y, the
    // length of the tube, along the gun's z.
    casing->set_world({{g.y, g.z, g.x}, g * chamber});
    _t528_casing = casing;
}

void LongWay::_t538_dump(Vec3 knob) {
    say("T538_DIAG {\"fire_t\":%.3f,\"held\":\"%s\",\"d_rh_knob\":%.3f,\"d_mid_knob\":%.3f}", double(p.fire_t), p.held.get()->name.c_str(),
        double(length(at(right.hand) - knob)), double(length(palm_of(right) - knob)));
    const struct { const char* name; Vec3 at; Color color; float radius; } MARKS[] = {
        {"T538_MarkKnob", knob, {1, 0.1f, 0.85f}, 0.014f}, {"T538_MarkHand", at(right.hand), {0.15f, 0.95f, 1}, 0.011f},
        {"T538_MarkMid", palm_of(right), {1, 0.92f, 0.15f}, 0.009f}};
    for (const auto& mark : MARKS) {
        // Marks are found again by name, so they are made in the first call and only moved in
        // later ones.
        Visual* ball = p.hum->child<Visual>(mark.name);
        if (!ball) {
            ball = p.hum->add<Visual>(mark.name);
            ball->free_standing = true;
            ball->mesh = Mesh::ball(mark.radius);
            ball->material = brass(mark.color, 0, 1);
            // Without the depth test they show through the gun and the hand.
            ball->material->unlit = true, ball->material->way = Material::BLEND, ball->material->tests_depth = false;
        }
        ball->position = mark.at;
    }
}

void LongWay::_ensure_rpg_grips() {
    Node* const item = p.held.get();
    // The right grip stands for both: once it is there, repeated calls add nothing.
    if (!named("ZG_RPG") || item->child("T525_GripR")) return;
    const auto look = brass({0.1f, 0.1f, 0.11f}, 0, 1);
    look->unlit = true;
    add_part(item, Mesh::tube(0.017f, 0.021f, 0.125f, 10), look, {0, -0.0025f, 0.01f})->name = "T525_GripR";
    add_part(item, Mesh::tube(0.017f, 0.021f, 0.115f, 10), look, {0, 0.0017f, 0.28f})->name = "T525_GripL";
}
