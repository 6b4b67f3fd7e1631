/*
 * Samples where everybody is four times a second during a run, and at its end draws the ways over
 * the city's map into a PNG. step() hands the player and each unit, roadblock, strip, fighter,
 * officer and gangster it picks to _follow(), which keeps one track per node id; it also notes the
 * arena's zones. leaving() finds the bounds of all tracks, and a Sheet of that size turns metres
 * into pixels and does the drawing. read() has to come first, since it sets the file's name and
 * the node's order.
 */
#include "diagnostics/track_map.h"

#include "arena/fighter.h"
#include "arena/mode_br.h"
#include "core/game.h"
#include "core/marks.h"
#include "player/player.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr Vec2 CORNER{-728, -840};               // m: the upper left of the city's map, which has a pixel a metre
constexpr float EVERY = 0.25f;                   // s between two places
// Goes with EVERY: 40 places of 0.25 s make 10 s, so a change of one needs a change of the other.
constexpr size_t TEN_SECONDS = 40;               // places
constexpr float LEAP = 25;                       // m: he was taken there
constexpr float AROUND = 40;                     // m shown beyond the outermost
constexpr float WIDEST = 1600;                   // pixels
constexpr Color PLAYER{1, 0.9f, 0.2f}, UNIT{0.3f, 0.65f, 1}, SWAT{0.75f, 0.4f, 1}, OFFICER{1, 0.25f, 0.3f}, TANK{0.3f, 0.9f, 0.3f}, HELICOPTER{1, 1, 1}, GANG{1, 0.6f, 0.2f},
    ROADBLOCK{0.2f, 1, 1}, SPIKES{1, 0.3f, 1};

// Each differs well from the one before.
Color hue(int64_t number) {
    // The remainder keeps the float exact enough for large ids. Neighbours are 0.618 of the colour
    // wheel apart: number 1 gives turn 3.708, and so about {0.25, 0.47, 1}, a blue.
    const float turn = std::fmod(float(number % 997) * 0.618f, 1.0f) * 6;
    // Each channel ends between 0.25 and 1, so no colour sinks into the dark ground.
    const auto part = [&](float shift) { return std::clamp(std::abs(std::fmod(turn + shift, 6.0f) - 3) - 1, 0.0f, 1.0f) * 0.75f + 0.25f; };
    return {part(0), part(4), part(2)};
}

class Sheet {
public:
    // The longer side gets 1600 pixels as long as that means 1 to 6 pixels a metre: 400 m are
    // drawn at 4, 80 m stay at 6 and give 480 pixels, and more than 1600 m give a larger picture.
    Sheet(Vec2 low, Vec2 high) : _low(low), _scale(std::clamp(WIDEST / std::max(high.x - low.x, high.y - low.y), 1.0f, 6.0f)) {
        const Image city = load_image("data/qk/map.png").cut({low - CORNER, high - low});
        image = Image(int((high.x - low.x) * _scale), int((high.y - low.y) * _scale), {0.06f, 0.12f, 0.2f});
        image.put(city.resized(image.width(), image.height(), false), 0, 0);
    }
    // The ends are in metres, the width in pixels, so lines look equally thick at every scale.
    void line(Vec2 a, Vec2 b, float width, Color color) {
        a = (a - _low) * _scale, b = (b - _low) * _scale;
        const float half = width / 2 + 1;
        for (int y = int(std::min(a.y, b.y) - half); y <= int(std::max(a.y, b.y) + half); ++y)
            for (int x = int(std::min(a.x, b.x) - half); x <= int(std::max(a.x, b.x) + half); ++x) {
                const Vec2 at{float(x), float(y)}, way = b - a;
                // Distance from the pixel to the nearest point of the stretch. The 1e-6 keeps a
                // stretch of no length from dividing by zero; it becomes a dot.
                const float far = length(at - a - way * std::clamp(dot(at - a, way) / std::max(dot(way, way), 1e-6f), 0.0f, 1.0f));
                // Soft edges: at width 2 a pixel is fully coloured up to 0.5 from the middle and
                // untouched from 1.5 on.
                if (const float part = std::clamp(width / 2 + 0.5f - far, 0.0f, 1.0f); part > 0) image.set(x, y, lerp(image.at(x, y), color, part));
            }
    }
    void ring(Vec2 at, float radius, float width, Color color) {             // radius in m
        constexpr int PARTS = 90;
        const auto spot = [&](int k) { return at + Vec2{std::cos(2 * PI * float(k) / PARTS), std::sin(2 * PI * float(k) / PARTS)} * radius; };
        for (int k = 0; k < PARTS; ++k) line(spot(k), spot(k + 1), width, color);
    }
    // The reach is divided by the scale because line() multiplies by it again: 5 pixels each way
    // at any scale.
    void cross(Vec2 at, Color color) {
        const float reach = 5 / _scale;
        line(at - Vec2{reach, reach}, at + Vec2{reach, reach}, 2, color), line(at - Vec2{reach, -reach}, at + Vec2{reach, -reach}, 2, color);
    }
    float pixels(float count) const { return count / _scale; }               // in m
    Image image;

private:
    Vec2 _low;
    float _scale;
};

}  // namespace

bool TrackMap::read(const std::string& file) {
    _file = file;
    order = 100;                                 // once everybody has taken his step
    if (file.ends_with(".png")) return true;
    warn("--tracks=%s is no picture's name", file.c_str());
    return false;
}

// Whoever has fallen gets no further places. Things that never move are passed with fell set at
// once, so they keep a single place and are drawn as a cross.
void TrackMap::_follow(const Node& who, Vec3 at, Color color, float width, bool fell) {
    Track& track = _tracks[who.id];
    if (track.fell) return;
    track.color = color, track.width = width, track.fell = fell;
    track.way.push_back(xz(at));
}

void TrackMap::step(float dt) {
    if (!game.started || (_wait -= dt) > 0) return;
    _wait = EVERY;
    for (const Car* unit : alive(game.police.units))
        _follow(*unit, unit->position, unit->kind == "heli" ? HELICOPTER : unit->kind == "tank" ? TANK : unit->has_mark(marks::SWAT) ? SWAT : UNIT, 2);
    for (const Car* car : alive(game.cars))
        if (car->kind == "police" && car->mode == "parked" && car->siren_on) _follow(*car, car->position, ROADBLOCK, 1, true);
    for (const Node* strip : game.children())
        if (strip->name == "SpikeStrip") _follow(*strip, strip->position, SPIKES, 1, true);
    for (const Ped* one : alive(game.peds)) {
        if (one->sort == Ped::FIGHTER && one->steps) _follow(*one, one->position, hue(one->id), 2, one->dead);
        if (one->sort == Ped::COP) _follow(*one, one->position, OFFICER, 1.5f, one->dead);
        if (one->sort == Ped::GANGSTER) _follow(*one, one->position, GANG, 1.5f, one->dead);
    }
    // leaving() knows the player by a width above 2, so everybody else has to stay at 2 or less.
    _follow(*game.player, game.player_world_pos(), PLAYER, 3);
    // A zone is noted only while it rests, and only when more than 1 smaller than the last: after
    // 300, 299.5 adds nothing and 250 does.
    if (const ModeBR* const match = dynamic_cast<const ModeBR*>(game.mode_node))
        if (!match->shrinking && (_zones.empty() || _zones.back().radius > match->zone_r + 1)) _zones.push_back({match->zone_c, match->zone_r});
}

void TrackMap::leaving() {
    if (_tracks.empty()) return;
    Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
    for (const auto& [id, track] : _tracks)
        for (const Vec2 p : track.way) low = {std::min(low.x, p.x), std::min(low.y, p.y)}, high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    Sheet sheet(low - Vec2{AROUND, AROUND}, high + Vec2{AROUND, AROUND});
    for (const Circle& zone : _zones) sheet.ring(zone.at, zone.radius, 1.5f, {1, 1, 1, 1});
    const Track* his = nullptr;
    for (const auto& [id, track] : _tracks) {
        const bool player = track.width > 2;
        if (player) his = &track;
        // Two places 25 m or more apart leave a gap, as that would be 100 m/s or more.
        for (size_t k = 1; k < track.way.size(); ++k)
            if (length(track.way[k] - track.way[k - 1]) < LEAP) sheet.line(track.way[k - 1], track.way[k], track.width, track.color);
        // A track is made only together with its first place, so front() and back() exist.
        sheet.ring(track.way.front(), sheet.pixels(4), 1.5f, track.color);
        if (track.fell) sheet.cross(track.way.back(), track.color);
    }
    for (size_t k = 0; his && k < his->way.size(); k += TEN_SECONDS) sheet.ring(his->way[k], sheet.pixels(2), 4, {1, 1, 1});
    say("TRACKS %d in %s", int(_tracks.size()), _file.c_str());
    if (!sheet.image.save(_file)) warn("%s can't be written", _file.c_str());
}
