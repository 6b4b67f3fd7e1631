#include "platform/emitter.h"

#include "platform/frame.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

struct Emitters {
    static std::vector<Emitter*> all;            // in the scene
    static void advance(float dt) {
        for (Emitter* emitter : all)
            if ((emitter->emitting || !emitter->_particles.empty()) && emitter->runs_now()) emitter->_advance(dt);
    }
};
std::vector<Emitter*> Emitters::all;

namespace {

constexpr int MOST = 4096;               // particles of one emitter

// Not the shared generator: runs that draw nothing have no particles, and must meet the same chances all the same.
Random chance(1986);

// A list of values spread over the life of a particle.
template <class T> T at_age(const std::vector<T>& values, float part, T none) {
    if (values.empty()) return none;
    const float place = std::clamp(part, 0.0f, 1.0f) * float(values.size() - 1);
    const size_t from = size_t(place), to = std::min(from + 1, values.size() - 1);
    return lerp(values[from], values[to], place - float(from));
}

// Evenly spread over the cap of a sphere.
Vec3 within_cone(Vec3 axis, float spread) {
    const float height = chance.uniform(std::cos(std::clamp(spread, 0.0f, PI)), 1);
    const float round = chance.uniform(0, 2 * PI), out = std::sqrt(std::max(1 - height * height, 0.0f));
    return shortest_turn({0, 0, 1}, unit(axis)) * Vec3{std::cos(round) * out, std::sin(round) * out, height};
}

}  // namespace

Emitter::Emitter() { shadow = NONE; }

void Emitter::_enlist() {
    Visual::_enlist();
    Emitters::all.push_back(this);
    _last_place = world_place();
    copies.resize(1);
    shown_copies = 0;
}

void Emitter::_delist() {
    std::erase(Emitters::all, this);
    Visual::_delist();
}

void frame::advance_emitters(float dt) {
    if (run::draws()) Emitters::advance(dt);
}

void Emitter::_advance(float dt) {
    const Transform place = world_place();
    if (emitting && !_ran) _time = 0, _begun = 0, _last_place = place;
    _ran = emitting;

    const float slower = std::exp(-drag * dt);
    for (Particle& p : _particles) {
        p.age += dt;
        p.way = p.way * slower + gravity * dt;
        p.at += p.way * dt;
        p.roll += p.spin * dt;
    }
    std::erase_if(_particles, [&](const Particle& p) { return p.age >= life; });

    // A round lasts as long as a particle lives. With a burst its particles all begin in the first part of it.
    const int many = std::clamp(amount, 0, MOST);
    const float gap = many > 0 && life > 0 ? life * (1 - std::clamp(burst, 0.0f, 1.0f)) / float(many) : 0;
    const float before = _time;
    for (_time += dt; emitting && many > 0 && life > 0;) {
        while (_begun < many && float(_begun) * gap <= _time) {
            // Those between two frames begin between the two places, or a fast car would leave puffs in a row of heaps.
            const float ago = std::min(_time - float(_begun) * gap, dt);
            _begin(in_world ? blend(place, _last_place, _time > before && dt > 0 ? ago / dt : 0) : Transform(), ago);
            ++_begun;
        }
        if (once && _begun >= many) emitting = _ran = false;
        if (_time < life) break;
        _time = std::min(_time - life, dt);
        _begun = 0;
    }
    _last_place = place;
    _show(place);
}

void Emitter::_begin(const Transform& from, float ago) {
    Particle p;
    const auto half = [](float size) { return chance.uniform(-size / 2, size / 2); };
    Vec3 aside;
    aside.x = half(area.x);
    aside.y = half(area.y);
    aside.z = half(area.z);
    const Vec3 way = within_cone(direction, spread);
    p.way = unit(from.basis * way) * chance.uniform(speed.x, speed.y);
    p.at = from * aside + p.way * ago;
    p.turn = basis(quat(from.basis));
    p.age = ago;
    p.size = chance.uniform(size.x, size.y);
    p.spin = chance.uniform(spin.x, spin.y);
    p.roll = spin == Vec2{} ? 0 : chance.uniform(0, 2 * PI);
    _particles.push_back(p);
}

void Emitter::_show(const Transform& place) {
    const auto look = in_effect(0);
    const bool facing = look && look->faces_camera;
    const Transform home = in_world ? inverse(place) : Transform();
    copies.resize(std::max<size_t>(_particles.size(), 1));
    tints.resize(colors.empty() ? 0 : copies.size());
    shown_copies = int(_particles.size());
    for (size_t k = 0; k < _particles.size(); ++k) {
        const Particle& p = _particles[k];
        const float age = p.age / life, large = std::max(p.size * at_age(sizes, age, 1.0f), 0.0001f);
        const float c = std::cos(p.roll) * large, s = std::sin(p.roll) * large;
        Basis turn{{c, s, 0}, {-s, c, 0}, {0, 0, large}};       // the renderer turns facing ones, and keeps this roll
        if (along) turn = scaled(basis(shortest_turn(UP, unit(p.way))), {large, large, large});
        else if (!facing) turn = p.turn * turn;
        copies[k] = home * Transform{turn, p.at};
        if (!colors.empty()) tints[k] = at_age(colors, age, Color());
    }
}
