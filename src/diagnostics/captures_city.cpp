// How the city looks: streets, districts, corners, the beach, from the sea and from above, in every filter and at every hour.
#include "diagnostics/capture.h"

#include "city/city_life.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "diagnostics/unattended.h"
#include "effects/boom.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/files.h"
#include "platform/image.h"
#include "platform/json.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>

namespace {

Vec3 flat(Vec2 v) { return {v.x, 0, v.y}; }

// Along a street, as somebody sees it who stands on it. The player stands in the picture, so that sizes can be told.
void street_look(Capture& c, const Capture::Street& s, float eye = 1.7f, float side = 0, float target = 6) {
    const Vec2 from = s.at - s.way * 6 + s.right() * (6 * side);
    c.stand(s.at + s.way * 4, s.heading());
    c.look(c.ground(from, eye), {s.at.x + s.way.x * 60, c.ground(from).y + target, s.at.y + s.way.y * 60});
}

// Something that a picture of the city can't lack: it isn't one colour.
void looks_like_much(Capture& c) {
    const Image seen = view::picture();
    if (!seen.width()) return;
    double sum = 0, squares = 0;
    constexpr int STEP = 7;
    int n = 0;
    for (int y = 0; y < seen.height(); y += STEP)
        for (int x = 0; x < seen.width(); x += STEP, ++n) {
            const Color p = seen.at(x, y);
            const double light = double(p.r + p.g + p.b) / 3;
            sum += light, squares += light * light;
        }
    // Rounding can push the difference just below zero for an even picture, and its root would be
    // no number; hence the max.
    const double mean = sum / n, spread = std::sqrt(std::max(0.0, squares / n - mean * mean));
    c.expect(spread > 0.04, "frame %d is all alike: mean %.2f, spread %.3f", c.frame, mean, spread);
}

Task still_street(Capture& c) {                  // qk_street1 to 3
    // The last character picks the place: 1 is the start, 2 the Salsa Quarter, anything else Neon
    // Point.
    const char which = c.name.back();
    const Capture::Street s = c._street_view(which == '1' ? c.start() : c._district(which == '2' ? "Salsa Quarter" : "Neon Point"));
    // From just inside the right edge of the road to a point beyond that same edge, so the row of
    // houses runs through the picture.
    const Vec2 from = s.at + s.right() * (s.width / 2 - 1.2f), to = s.at + s.way * 45 + s.right() * (s.width / 2 + 4);
    const Vec3 e = c.ground(from, 1.7f), stands = c.world->free_ground(flat(s.at + s.way * 9 + s.right() * (s.width / 2 + 1.5f)), 6);
    c.stand(xz(stands), s.heading());
    // Takes the eye's height off again before adding 4: with the ground at 2 the eye is at 3.7 and
    // looks at 6.
    c.look(e, {to.x, e.y - 1.7f + 4, to.y});
    say("QK shot %s eye (%g, %g, %g) w %g", c.name.c_str(), double(e.x), double(e.y), double(e.z), double(s.width));
    co_return;
}

// Sends 48 rays out from the district, 7.5 degrees apart, and keeps the nearest shore that has
// sand before it and open sea behind it. The camera then stands inland of that shore and looks
// along it.
Task beach(Capture& c) {
    const Vec2 from = c._district("Coral Beach");
    Vec2 shore, out{1, 0};
    float nearest = 1e9f;
    const auto water = [&](Vec2 p) { return c.world->is_water(p.x, p.y); };
    for (int i = 0; i < 48; ++i) {
        const Vec2 d{std::cos(float(i) * 2 * PI / 48), std::sin(float(i) * 2 * PI / 48)};
        float sand = -1;
        for (float far = 0; far < 640; far += 4) {
            const Vec2 p = from + d * far;
            if (sand < 0 && c.world->is_sand(p.x, p.y)) sand = far;
            if (!water(p)) continue;
            // The first water ends a ray, whether it is good or not, so a pond in the way rules
            // that direction out. It must still be water 150 and 300 further on, and the sand must
            // have begun more than 25 before: with sand from 40 on, water at 80 passes; with sand
            // from 60 on, it doesn't.
            if (water(p + d * 150) && water(p + d * 300) && sand >= 0 && far > sand + 25 && far < nearest) nearest = far, shore = p, out = d;
            break;
        }
    }
    c.expect(nearest < 1e8f, "no beach with open sea before it");
    // `u` runs along the shore: the eye is 22 inland and 40 along, and the player stands 7 before
    // it in the direction of the view.
    const Vec2 u = left_of(out), e = shore - out * 22 + u * 40;
    const Vec3 stands = c.world->free_ground(flat(e - u * 7), 5, true);
    c.stand(xz(stands), heading_of(-u));
    const float g = c.ground(e).y;
    c.look({e.x, g + 1.8f, e.y}, flat(e - u * 80 - out * 30) + UP * (g + 5));
    say("QK shot beach %s sea dir (%g, %g)", unattended::text({e.x, g + 1.8f, e.y}).c_str(), double(out.x), double(out.y));
    co_return;
}

Task from_the_sea(Capture& c) {
    const Vec2 at = lerp(c._district("Coral Beach"), c._district("Neon Point"), 0.4f);
    // Stays the direction of x if none of the 16 below has water at both distances.
    Vec2 sea{1, 0};
    for (int i = 0; i < 16; ++i) {
        const Vec2 d{std::cos(float(i) * PI / 8), std::sin(float(i) * PI / 8)};
        if (c.world->is_water(at.x + d.x * 320, at.y + d.y * 320) && c.world->is_water(at.x + d.x * 200, at.y + d.y * 200)) {
            sea = d;
            break;
        }
    }
    c.look(flat(at + sea * 330 + left_of(sea) * 120) + UP * 190, flat(at));
    // The camera is more than 300 away from what it shows, so the haze is thinned.
    view::air.thick_fog = 0;
    view::air.fog *= 0.25f;
    c.eye().far = 2500;
    co_return;
}

Task palm(Capture& c) {
    const auto& all = c.world->palm_pts;
    c.expect(!all.empty(), "no palm");
    // Has to return here, as the search below would read past the end of an empty list.
    if (all.empty()) co_return c.look(c.world->start_pos + Vec3{8, 4, 8}, c.world->start_pos + UP);
    const Vec2 at = *std::min_element(all.begin(), all.end(), [&](Vec2 a, Vec2 b) { return length(a - c.start()) < length(b - c.start()); });
    // A palm right at the start gives no direction to it, and a vector without length can't be
    // made a unit; then x will do.
    const Vec2 d = length(c.start() - at) < 0.5f ? Vec2{1, 0} : unit(c.start() - at);
    const Vec3 stands = c.world->free_ground(flat(at + d * 1.6f), 4, true), foot = c.ground(at);
    c.stand(xz(stands), heading_of(-d));
    c.look(foot + flat(d * 8.5f + left_of(d) * 3) + UP * 1.9f, foot + UP * 4.2f);
    say("QK palm (%g, %g) player %s", double(at.x), double(at.y), unattended::text(stands).c_str());
}

Task map_from_above(Capture& c) {
    c.hour(13);
    const Vec3 middle{World::OX + World::FW / 2.0f, 0, World::OZ + World::FH / 2.0f};
    // Looking straight down needs another `up` than the default; with this one negative z is at
    // the top of the map.
    c.look(middle + UP * 1200, middle, 60, {0, 0, -1});
    c.eye().flat_height = World::FH;
    view::air.fog = view::air.thick_fog = 0;
    view::quality.shadow_reach = 600;
    co_return;
}

// ---- series

Task streets(Capture& c) {                       // qk_street: three views by day and by night
    const Capture::Street one = c._street_view(c.start(), 420), two = c._street_view(c.start() + Vec2{260, -180}, 300);
    // Holds references to the two streets, which live as long as the coroutine does. The second
    // view goes up to 9 and a little to the side.
    const struct { const Capture::Street& street; float eye, side; } VIEWS[] = {{one, 1.7f, 0}, {one, 9, 0.35f}, {two, 1.7f, 0}};
    for (const char* when : {"day", "night"})
        for (int k = 0; k < 3; ++k) {
            c.hour(when[0] == 'd' ? 17.4f : 21.3f);
            street_look(c, VIEWS[k].street, VIEWS[k].eye, VIEWS[k].side, 5 + 0.3f * VIEWS[k].eye);
            co_await next_frame(38);
            co_await c.chk_save(format("street_%s_%d", when, k));
            // Comes after the save, which has waited for a drawn frame, so the picture judged is
            // one of this view.
            looks_like_much(c);
        }
    c.ends_in(2);
}

Task districts(Capture& c) {                     // qk_city
    constexpr struct { std::string_view name; bool air; } VIEWS[] = {
        {"Coral Beach", false}, {"Coral Beach", true}, {"Salsa Quarter", false}, {"Salsa Quarter", true}, {"Port Lumiere", false},
        {"Downtown Calvessa", false}, {"Downtown Calvessa", true}, {"Coral Key", true}, {"Bay Docks", true}, {"Neon Point", false}};
    c.hour(15.8f);
    int k = 0;
    for (const auto& view : VIEWS) {
        const Vec2 centre = c._district(view.name);
        // _district answers with the start for a label it doesn't know, and that is how a missing
        // one shows.
        c.expect(centre != c.start(), "no label says where %s is", std::string(view.name).c_str());
        const Capture::Street s = c._street_view(centre);
        if (view.air) {
            const Vec3 g = c.ground(centre);
            c.stand(centre, 0);
            c.look(flat(centre - s.way * 90 + s.right() * 50) + UP * (g.y + 75), g);
        } else {
            street_look(c, s);
        }
        co_await next_frame(26);
        co_await c.chk_save(format("city_%d", k++));
        looks_like_much(c);
    }
    c.ends_in(2);
}

// For each district, takes the nearest junction of three streets or more and shows the corner
// between two neighbouring ones, first from the ground, then from above. A district without one is
// told and passed over.
Task corners(Capture& c) {
    c.hour(16.5f);
    int k = 0;
    for (const char* district : {"Coral Beach", "Salsa Quarter", "Downtown Calvessa", "Neon Point"}) {
        struct Way { Vec2 dir; float width; };
        std::vector<std::vector<Way>> ways(c.world->nodes.size());
        for (const Layout::Edge& e : c.world->edges) {
            if (e.pts.size() < 2) continue;
            // The direction comes from the next point, not from the far end, because a street may
            // bend. Each street is entered at both of its ends.
            ways[size_t(e.a)].push_back({unit(e.pts[1] - c.world->nodes[size_t(e.a)]), e.w});
            ways[size_t(e.b)].push_back({unit(e.pts[e.pts.size() - 2] - c.world->nodes[size_t(e.b)]), e.w});
        }
        int best = -1;
        const Vec2 centre = c._district(district);
        for (int i = 0; i < int(ways.size()); ++i)
            if (ways[size_t(i)].size() >= 3 && (best < 0 || length(c.world->nodes[size_t(i)] - centre) < length(c.world->nodes[size_t(best)] - centre))) best = i;
        c.expect(best >= 0, "%s has no junction", district);
        if (best < 0) continue;
        std::vector<Way>& here = ways[size_t(best)];
        // Sorted by angle, so that the first two are neighbours and no third street runs through
        // the corner between them.
        std::sort(here.begin(), here.end(), [](const Way& a, const Way& b) { return std::atan2(a.dir.y, a.dir.x) < std::atan2(b.dir.y, b.dir.x); });
        // Halfway between the two. If they run in opposite directions their sum has almost no
        // length, and a direction across them is used.
        const Vec2 at = c.world->nodes[size_t(best)], a = here[0].dir, b = here[1].dir, sum = a + b, way = length(sum) < 0.1f ? right_of(a) : unit(sum);
        const float phi = std::atan2(a.x * b.y - a.y * b.x, dot(a, b));
        // Goes out until the corner is half the wider street plus 4 away from both middles: for
        // widths of 12 and 10 at a right angle, 10 / 0.707 = 14.1. The 0.35 keeps narrow angles
        // from sending it far off: at 30 degrees it is 28.6 instead of 38.6.
        const Vec2 corner = at + way * ((std::max(here[0].width, here[1].width) / 2 + 4) / std::max(std::sin(phi / 2), 0.35f));
        const Vec3 g = c.ground(corner);
        c.stand(at - way * 30, 0);
        for (const bool above : {false, true}) {
            const Vec3 up = g + flat(way * 9) + UP * 14;
            // The ray falls from 100 above the camera down to it; a hit means that something
            // stands over that place.
            const bool within = bool(physics::ray(up + UP * 100, up, C::L_WORLD));     // a tall house: from over the street, then
            if (above) c.look(within ? g - flat(way * 13) + UP * 14 : up, g - flat(way * 2));
            else c.look(g + flat(way * 7 + right_of(way) * 3) + UP * 2.6f, g - flat(way * 4));
            co_await next_frame(22);
            co_await c.chk_save(format("corner_%d", k++));
        }
    }
    c.ends_in(2);
}

// The twelve places of which the city is proud: where it was dressed, and what a player passes first. Or those of a file:
// [{"p": [x, z], "n": [x, z]}, ...], a place and the way along which it is seen.
Task spots(Capture& c) {                         // qk_zig
    constexpr const char* OWN = "shots/zig_spots.json";
    struct Spot { Vec2 at, way; };
    std::vector<Spot> all = {
        {{42, 25}, {1, 0}},      {{172, -150}, {0, 1}}, {{-287, 0}, {1, 0}},    {{190, 226}, {1, 0}},   {{69, -36}, {1, 0}},   {{228, -124}, {1, 0}},
        {{-543, 130}, {-1, 0}},  {{-594, 18}, {-1, 0}}, {{-131, -581}, {0, 1}}, {{-35, -5}, {0, 1}},    {{69, 549}, {0, 1}},  {{-272, -49}, {1, 0}}};
    if (files::exists(OWN)) {
        // The file replaces the built-in places, it doesn't add to them. One that gives no usable
        // spot fails the run.
        all.clear();
        const Json read = files::json(OWN);
        // Anything but two numbers becomes a vector of zeros, so an entry without a proper way has
        // no length and is dropped before unit is asked for it.
        const auto pair = [](const Json& v) { return v.is_array() && v.size() == 2 && v[0].is_number() && v[1].is_number() ? Vec2{v[0].get<float>(), v[1].get<float>()} : Vec2{}; };
        for (const Json& one : read.is_array() ? read : Json::array())
            if (const Spot spot = one.is_object() ? Spot{pair(one.value("p", Json())), pair(one.value("n", Json()))} : Spot(); length(spot.way) > 0) all.push_back({spot.at, unit(spot.way)});
        c.expect(!all.empty(), "%s names no spot", OWN);
    }
    c.hour(16.5f);
    int k = 0;
    for (const Spot& spot : all) {
        const Vec2 d = spot.way, u = left_of(d);
        const Vec3 g = c.ground(spot.at);
        c.stand(spot.at - d * 40, 0);
        c.look(g + flat(d * 3 - u * 7) + UP * 3.6f, g + flat(u * 4 - d));
        co_await next_frame(23);
        co_await c.chk_save(format("zig_%d_street", k));
        // Straight down again, so the direction across the way serves as `up`. Only this second
        // picture raises the number; both of a spot share it.
        c.look(g + UP * 26, g, 60, flat(u));
        co_await next_frame(23);
        co_await c.chk_save(format("zig_%d_top", k++));
    }
    c.ends_in(2);
}

Task filters(Capture& c) {
    const Capture::Street s = c._street_view(c.start());
    constexpr int N = int(std::size(ScreenFilter::NAMES));
    // Goes through the filters twice, first at 16, then at 22.5: picture N shows the first filter
    // again, by night.
    for (int i = 0; i < 2 * N; ++i) {
        c.hour(i < N ? 16 : 22.5f);
        street_look(c, s);
        ScreenFilter::I->set_mode(i % N, false);
        c.game.hud->note("Filter: " + std::string(ScreenFilter::NAMES[i % N]), 5);
        co_await next_frame(18);
        co_await c.chk_save(format("filter_%d", i));
        looks_like_much(c);
    }
    // Later frames, the final picture among them, are taken with the first filter.
    ScreenFilter::I->set_mode(0, false);
    c.ends_in(2);
}

Task day_night_blast(Capture& c) {               // qk_16
    const Capture::Street s = c._street_view(c.start());
    c.hour(16);
    street_look(c, s);
    // Another series altogether: one view under several tones and sky energies. It puts the energy
    // back to 1 and ends before the day and night pictures.
    if (run::flag("--skytest")) {
        const auto sky = [](float energy) { view::air.sky->values["energy"] = energy; };
        const struct { const char* name; Air::Tone tone; float energy; } LOOKS[] = {
            {"sky_0", Air::FILMIC, 1}, {"sky_1_filmic", Air::FILMIC, 1}, {"sky_2_energy2", Air::AGX, 2}, {"sky_3_linear", Air::LINEAR, 1}};
        for (const auto& look : LOOKS) {
            view::air.tone = look.tone;
            sky(look.energy);
            co_await next_frame(10);
            co_await c.chk_save(look.name);
        }
        sky(1);
        co_return c.ends_in(1);
    }
    const std::string tag = format("16_%s_%d", Settings::web() ? "web" : "exe", ScreenFilter::I->mode);
    // Counted from the start of the capture, while the waits after it count from where they begin.
    co_await c.until(39);
    co_await c.chk_save(tag + "_day");
    c.hour(22.5f);
    co_await next_frame(39);
    co_await c.chk_save(tag + "_night");
    c.game.boom->explode(c.ground(s.at + s.way * 22));
    // Soon enough to catch the blast while it is still going on.
    co_await next_frame(4);
    co_await c.chk_save(tag + "_boom");
    c.ends_in(2);
}

// The player's car drives itself, two patrol cars behind it.
Task chase(Capture& c) {
    Car* const car = c.park("", c.start(), 0, {1, 0.23f, 0.42f});
    const World::Lane lane = c.world->random_lane(c.start(), 0, 120);
    c.expect(bool(lane), "no lane near the start");
    if (!lane) co_return;
    // Moves the car from the start to its lane. seat has to follow, because it puts the player
    // where the car is at that moment.
    car->ai_respawn_lane(lane.edge, lane.dir, lane.at);
    c.seat(*car);
    // Both speeds are set, so that it is already rolling. The mode comes after seat, so that the
    // car drives itself although the player sits in it.
    car->ai.speed = car->spd = 15;
    car->mode = "ai";
    c.game.crime.add_crime(3.2f);
    const auto& way = c.world->lane(lane.edge, lane.dir);
    for (const int behind : {5, 9}) {
        // Counts back along the points of the lane, and stops at its first: with the car at point
        // 7 they go to 2 and 0. A car may be refused, hence the test below.
        Car* const unit = c.game.police.spawn_police_at(c.ground(way[size_t(std::max(lane.at - behind, 0))]), car->heading);
        if (unit) unit->spd = 22;
    }
    c.game.police.police_cd = 999;
    c.as_player();
    Player& player = *c.game.player;
    const Vec3 from = car->position;
    float far = 0;
    // Runs to the end of the capture, turning the view with the car in each frame. A frame without
    // a car is skipped, not counted as wrong.
    for (; c.frame < c.last; co_await next_frame()) {
        if (!player.car) continue;
        c.turn_view(player.car.get()->heading + 0.5f, -0.24f);
        // The farthest it ever got, so a car that comes round again still counts as moved.
        far = std::max(far, length(player.car.get()->position - from));
    }
    c.expect(far > 5, "the car has not moved");
}

}  // namespace

// The frames must cover all the waits of a capture, or --frames=all ends it halfway. qk_city waits
// 10 times 26, which is 260 of its 290; qk_corner 8 times 22, 176 of 200; qk_zig 24 times 23, 552
// of 600. Whoever adds a view has to raise the number; ends_in cuts off what is left over.
const Captures CITY_CAPTURES = {
    {"qk_street1", 40, still_street}, {"qk_street2", 40, still_street}, {"qk_street3", 40, still_street},
    {"qk_water", 40, beach},          {"qk_overview", 40, from_the_sea}, {"qk_palm", 40, palm},          {"qk_top", 40, map_from_above},
    {"qk_street", 250, streets},      {"qk_city", 290, districts},       {"qk_corner", 200, corners},    {"qk_zig", 600, spots},
    {"qk_filters", 290, filters},     {"qk_16", 100, day_night_blast},   {"chase", 180, chase},
};
