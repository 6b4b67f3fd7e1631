/*
 * Lets tyres go flat and turns the lost air into a changed wheel shape and worse driving.
 * puncture() sets a tyre's goal flat_to, _leak() moves flat towards it from 0 to 1 over the
 * following frames, and while it moves _deflate() reshapes the rubber and _handling() works out
 * grip, top speed, pull and lean anew. hinder() then hands those stored numbers to the driving
 * step. Thrown hubcaps and the emitters for engine smoke are made here as well.
 */
#include "vehicles/car_damage.h"

#include "core/game.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/assets.h"

#include <algorithm>
#include <array>

// Tyres and hubcaps, and how a car drives without air. Here, too, is how it smokes.

namespace {

// At this rate a full tyre is empty after 1 / 1.5 = 0.67 s.
constexpr float LEAK = 1.5f;                     // of a tyre's air, in a second
constexpr float LEFT_OF_RUBBER = 0.28f;          // of its height, when it is flat

float radius(Vec3 p) { return std::hypot(p.y, p.z); }    // a wheel turns about its x axis

bool rubber(const Visual& wheel, size_t surface) {
    const auto material = wheel.in_effect(int(surface));
    return material && material->name.starts_with("Tire");
}

}  // namespace

// An unknown wheel changes nothing. With full the tyre is empty at once; otherwise flat stays as
// it is here and _leak() does the rest, so the _handling() call at the end finds little to change
// until then. A missing node or scene costs only the smoke and the sound.
void CarDamage::puncture(std::string_view wheel, bool full) {
    const auto tyre = std::find_if(_tyres.begin(), _tyres.end(), [&](const Tyre& t) { return t.wheel == wheel; });
    if (tyre == _tyres.end()) return;
    tyre->flat_to = 1;
    if (full) tyre->flat = 1, _deflate(*tyre);
    for (CarPart& part : parts)
        if (part.sort == CarPart::TYRE && part.nodes.front() == wheel) part.st = 3, part.hp = 0;
    active = touched = true;
    const Node* const node = car.model->child(wheel);
    FX* const fx = car.game && car.in_scene() ? car.game->fx : nullptr;
    if (fx && node) {
        const Vec3 at = node->world_place().origin;
        fx->tyre_smoke(at), fx->tyre_smoke(at + UP * 0.2f);
        if (Sfx::I) Sfx::I->play("imp_metal", at, -10, 0.3f, 1);
    }
    car.on_puncture();
    _handling();
}

float CarDamage::lower(std::string_view wheel) const {
    // This is how far the outermost rubber moves in, by the same formula as in _deflate(). With
    // outer 0.33, rim 0.2 and flat 1 it is (0.33 - 0.202) * 0.72 = 0.092. A tyre not yet measured
    // has no height to lose and gives 0.
    for (const Tyre& tyre : _tyres)
        if (tyre.wheel == wheel) return std::max(tyre.outer - 1.01f * tyre.rim, 0.0f) * (1 - LEFT_OF_RUBBER) * tyre.flat;
    return 0;
}

int CarDamage::flat_count() const {
    // It asks for the goal, not the air left, so a tyre counts from the moment it is punctured.
    return int(std::count_if(_tyres.begin(), _tyres.end(), [](const Tyre& tyre) { return tyre.flat_to > 0; }));
}

void CarDamage::_leak(float dt) {
    for (Tyre& tyre : _tyres) {
        if (tyre.flat_to <= 0) continue;
        if (tyre.flat < tyre.flat_to) {
            active = true;
            tyre.flat = approach(tyre.flat, tyre.flat_to, LEAK * dt);
            _deflate(tyre);
            _handling();
        }
        const Node* const wheel = car.model->child(tyre.wheel);
        FX* const fx = car.game && car.in_scene() ? car.game->fx : nullptr;
        if (!wheel || std::abs(car.spd) <= 6) continue;
        // Each flat tyre takes dt off it, so with two of them the clock runs twice as fast and
        // sparks come about twice as often.
        _spark_t -= dt;                          // one clock for all rims
        if (_spark_t > 0 || !fx) continue;
        _spark_t = 0.09f;
        const Vec3 at = wheel->world_place().origin;
        fx->_emit(*fx->spark_tpl, {at.x, car.position.y + 0.04f, at.z}, unit(UP * 0.4f - car.fwd()));
    }
}

// The rubber sinks towards the rim all around, since the wheel turns, and its walls bulge.
void CarDamage::_deflate(Tyre& tyre) {
    Visual* const wheel = car.model->child<Visual>(tyre.wheel);
    Sheet* const sheet = _sheet(wheel);
    if (!sheet) return;
    if (tyre.outer <= 0) {
        for (size_t k = 0; k < sheet->now.size(); ++k)
            for (const Vec3 p : sheet->whole[k]) {
                float& widest = rubber(*wheel, k) ? tyre.outer : tyre.rim;
                widest = std::max(widest, radius(p));
            }
        // With no rim surface found, or one that reaches almost as far out as the rubber, there
        // would be nothing to sink towards. A share of the outer radius stands in: 0.62 * 0.33 =
        // 0.205.
        if (tyre.rim <= 0 || tyre.rim >= 0.97f * tyre.outer) tyre.rim = 0.62f * tyre.outer;
    }
    if (tyre.outer <= 0) return;
    const float bead = 1.01f * tyre.rim;
    for (size_t k = 0; k < sheet->now.size(); ++k) {
        if (!rubber(*wheel, k)) continue;
        for (size_t i = 0; i < sheet->whole[k].size(); ++i) {
            // Starts from the undamaged point, so repeated calls while the air leaks don't add up.
            // With rim 0.2, outer 0.33 and flat 1, a point at 0.33 ends at 0.202 + 0.128 * 0.28 =
            // 0.238 and sits 12% further out along x.
            Vec3 p = sheet->whole[k][i];
            const float r = radius(p);
            if (r > bead) {
                const float sunk = (bead + (r - bead) * (1 - (1 - LEFT_OF_RUBBER) * tyre.flat)) / r;
                p = {p.x * (1 + 0.12f * tyre.flat * std::clamp((r - tyre.rim) / std::max(tyre.outer - tyre.rim, 0.01f), 0.0f, 1.0f)), p.y * sunk, p.z * sunk};
            }
            sheet->now[k].points[i] = p;
        }
    }
    sheet->changed = true;
}

void CarDamage::_handling() {
    // front and rear are averages over the axle, while fl to rr hold single wheels, with +x as
    // left. A wheel within 0.05 of the middle has no side and counts only in the averages. One
    // flat WheelFL on a sedan gives front 0.5, so grip_f = 1 - 0.36 * 0.5 = 0.82 and top_k = 0.91,
    // and pull = 0.011.
    float fl = 0, fr = 0, rl = 0, rr = 0, front = 0, rear = 0;
    int fronts = 0, rears = 0;
    for (const Tyre& tyre : _tyres) {
        const Node* const wheel = car.model->child(tyre.wheel);
        const bool ahead = tyre.wheel.starts_with("WheelF");
        (ahead ? front : rear) += tyre.flat, ++(ahead ? fronts : rears);
        if (!wheel || std::abs(wheel->position.x) <= 0.05f) continue;
        (wheel->position.x > 0 ? (ahead ? fl : rl) : (ahead ? fr : rr)) = tyre.flat;
    }
    if (fronts) front /= float(fronts);
    if (rears) rear /= float(rears);
    top_k = 1 - 0.18f * (front + rear);
    pull = 0.011f * (fl - fr) + 0.005f * (rl - rr);
    if (car_kind(car.kind)->family == Family::TWO_WHEELS) {
        constexpr float DROP = 0.05f;            // m
        grip_f = 1 - 0.22f * front, grip_r = 1 - 0.16f * rear;
        roll_off = 0, pitch_off = (front - rear) * DROP / 1.4f, sink = (front + rear) * DROP * 0.5f;
    } else {
        constexpr float DROP = 0.11f;
        grip_f = 1 - 0.36f * front, grip_r = 1 - 0.32f * rear;
        roll_off = -((fl + rl) - (fr + rr)) * 0.5f * DROP / 0.8f;
        pitch_off = ((fl + fr) - (rl + rr)) * 0.5f * DROP / 2.8f;
        sink = (fl + fr + rl + rr) * 0.25f * DROP;
    }
}

void CarDamage::hinder(Circumstances& driving) const {
    driving.grip_f = grip_f, driving.grip_r = grip_r, driving.top_k = top_k;
    driving.pull = pull;
    // The wobble swings both ways and grows with the count: up to 0.018 with one flat tyre, 0.036
    // with two.
    if (driving.two_wheels) driving.wobble = 0.018f * float(flat_count()) * std::sin(9 * _t);
}

// It flies off sideways and rolls on ahead of the car.
void CarDamage::_pop_hubcap(CarPart& part) {
    part.st = 3;
    touched = true;
    Visual* const wheel = car.model->child<Visual>(part.nodes.front());
    std::unique_ptr<Visual> cut = _cut(wheel, part.id, [](const auto& m) { return m; });
    if (!cut) return;
    const Box box = cut->mesh->box();
    Node* const cap = wheel->add("Hubcap");
    // The cap's origin goes to the middle of the cut piece and the piece is moved back by as much,
    // so it stays in place but turns about its own middle.
    cap->position = middle(box);
    cut->position = -cap->position;
    cut->shadow = Visual::CASTS;
    cap->add(std::move(cut));
    Breakables* const street = car.in_scene() ? Breakables::I : nullptr;
    if (!street) return;
    const Vec3 out = car.model->world_place().basis.x * (middle(part.ab).x < 0 ? -1.0f : 1.0f);
    street->detach(cap, {box.size * -0.5f, box.size}, out * 4 + UP * 2.5f + car.fwd() * (car.spd * 0.8f), 1.5f);
}

int CarDamage::smoke_stage(float hp) {
    // The limits belong to the better stage: exactly 0.8 left is still 0, and exactly 0.4 is 2.
    const float left = hp / Car::MAX_HP;
    return left < 0.4f ? 3 : left < 0.6f ? 2 : left < 0.8f ? 1 : 0;
}

// White steam at first, black smoke at last.
Emitter* CarDamage::smoke_tpl(FX& fx, int stage) {
    static std::array<Handle<Emitter>, 4> known;
    // One emitter is kept for each stage from 0 to 3 and used again; an empty handle leads to a
    // new copy. It doesn't emit itself, as it is there to be copied.
    if (Emitter* const made = known[size_t(stage)].get()) return made;
    constexpr Color COLORS[] = {{0.95f, 0.95f, 0.95f, 0.16f}, {0.95f, 0.95f, 0.95f, 0.18f}, {0.45f, 0.45f, 0.46f, 0.32f}, {0.08f, 0.08f, 0.09f, 0.5f}};
    const float more = float(stage), large = 2 + 0.6f * more;
    std::unique_ptr<Node> copy = copy_of(*fx.smoke_tpl);
    copy->name = "EngineSmoke";
    auto* const smoke = static_cast<Emitter*>(fx.add(std::move(copy)));
    smoke->emitting = false;
    smoke->amount = 15 - 4 * stage;              // the worse it is, the sooner the next puff follows
    smoke->life = 0.8f + 0.35f * more;
    smoke->gravity = {0.5f, 0.6f + 0.4f * more, 0.2f};       // there is always a breeze
    smoke->spin = {-0.6f, 0.6f};
    smoke->size = Vec2{0.8f, 1.2f} * (0.25f + 0.08f * more);
    smoke->sizes = {0.5f, large * 0.6f, large};
    const Color c = COLORS[stage];
    smoke->colors = {{c.r, c.g, c.b, 0.8f * c.a}, c, {c.r, c.g, c.b, 0.5f * c.a}, {c.r, c.g, c.b, 0}};
    return (known[size_t(stage)] = smoke).get();
}
