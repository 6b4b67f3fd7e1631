/*
 * Finds places on the pavements where people can turn up, and decides who of the crowd is marked
 * for the full rate. plan() chooses places around a centre for the start, openings() places ahead
 * of a walking player, and recycle() moves somebody to such a place by way of place(). Both
 * searches go through along_walks(), give each place a score of which the lowest is best, and take
 * the best that pass the tests for sight, crowding and room. The numbers come from a file that is
 * read once, by platform.
 */
#include "pedestrians/city_presence.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"

#include "platform/camera.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>

namespace {

using namespace city_presence_t358;

constexpr const char* FILE = "data/city_presence_t358.json";
constexpr float NEAR = 55;                       // m
constexpr float LEAST = 5.5f;                    // m between the player and whoever turns up at the start
constexpr float STRETCH = 100;                   // m of a walk that carry at most
constexpr int TO_A_STRETCH = 5;                  // people at the start
constexpr float SWEPT = 1.5f;                    // m free before and behind

// Nothing if the key is missing or holds no number, so that a faulty entry is told from a 0.
std::optional<float> number(const Json& from, const char* key) {
    const auto found = from.is_object() ? from.find(key) : from.end();
    return from.is_object() && found != from.end() && found->is_number() ? std::optional(found->get<float>()) : std::nullopt;
}

// Whatever is missing, negative or no number keeps the value that Budget and Numbers start with.
Budget read() {
    Budget read;
    const Json file = files::json(FILE);
    bool whole = file.is_object();
    const auto take = [&](const Json& from, const char* key, auto& into) {
        const auto value = number(from, key);
        // Cast to the type of the field: where that is an integer, 7.9 becomes 7.
        if (value && *value >= 0) into = std::remove_reference_t<decltype(into)>(*value);
        else whole = false;
    };
    take(file, "seed", read.seed), take(file, "spawn_radius", read.spawn_radius);
    take(file, "spawn_min_spacing", read.spawn_min_spacing), take(file, "full_rate_distance", read.full_rate_distance);
    // An empty Json stands in for a part that is missing, so that take() meets it like any other
    // gap instead of an exception.
    const auto part = [](const Json& of, const char* key) { return of.is_object() && of.contains(key) ? of[key] : Json(); };
    for (const char* name : {"android", "mobile", "web", "native"}) {
        Numbers& own = read.profiles[name];
        const Json given = part(part(file, "profiles"), name);
        take(given, "base", own.base), take(given, "max", own.max), take(given, "near_full_rate", own.near_full_rate), take(given, "birds", own.birds);
        // Stands in a table of its own beside "profiles", with the platform's name as key.
        take(part(file, "initial_near_target"), name, own.initial_near_target);
    }
    // Without an object at all there is no warning, only the usual numbers.
    if (!whole && file.is_object()) warn("%s is not whole: the crowd takes usual numbers for what it lacks", FILE);
    return read;
}

// Whoever is put here may set out either way along the path, so both ways have to be free, not
// only the place itself.
bool walks_there(PedRoute& nav, const Slot& slot) {
    static const Solid beside_cars = Solid::capsule(0.45f, 1.6f);
    const Vec2 at = xz(slot.pos), way = slot.tangent * SWEPT;
    return physics::overlaps(beside_cars, {{}, slot.pos + UP}, C::L_CAR, 1).empty() && nav.clear(at) && nav.segment(at, at + way) && nav.segment(at, at - way);
}

bool somebody_near(const People& there, Vec3 at, float least) {
    for (const Ped* one : alive(there))
        if (length(one->position - at) < least) return true;
    return false;
}

// Every few metres of every pavement around.
template <class Each> void along_walks(World& world, Vec3 centre, float radius, Each each) {
    // Calls each() with a slot, its distance from the centre and the number of its stretch. The
    // slot points into world.ped_paths, so it is good only as long as those paths stay as they
    // are.
    const Vec2 c = xz(centre);
    for (const std::vector<Vec2>& path : world.ped_paths) {
        float gone = 0;
        for (size_t k = 0; k < path.size(); ++k) {
            // A path is a ring: its last point leads back to the first.
            const Vec2 a = path[k], way = path[(k + 1) % path.size()] - a;
            // The share of the edge at which it comes nearest to the centre. Two equal points give
            // 0 instead of a division by zero.
            const float far = length(way), share = far > 0 ? std::clamp(dot(c - a, way) / (far * far), 0.0f, 1.0f) : 0;
            // Counted before anything is skipped, so that a stretch keeps its number wherever the
            // centre lies.
            gone += far;
            if (far < 2 || length(c - a - way * share) > radius) continue;
            // An edge of 23 m gets 4 places, 5.75 m apart, the first 2.875 m from its start.
            // Beyond 160 m there are still 32, further apart.
            const int steps = std::min(32, std::max(1, int(far / 5)));
            for (int j = 0; j < steps; ++j) {
                const Vec2 at = a + way * ((float(j) + 0.5f) / float(steps));
                const float away = length(at - c);
                if (away > radius || world.is_road(at.x, at.y) || !world.is_walkable(at.x, at.y)) continue;
                Slot slot;
                slot.path = &path;
                slot.start = int(k);
                slot.pos = {at.x, world.ground_base(at.x, at.y), at.y};
                slot.tangent = way / far;
                // The whole edge is counted already, so all its places share a stretch: one that
                // ends 230 m along the path lies in stretch 2, wherever it began.
                each(slot, away, int(gone / STRETCH));
            }
        }
    }
}

// A pace of 0 gives 50, 10 gives 90, and from 18.75 on it stays at 125.
float soon(const Stroll& stroll) { return std::clamp(50 + 4 * stroll.pace, 50.0f, 125.0f); }         // m ahead he meets people next

// 0 is the spot where he meets people next, and more is worse; stroll.ahead must have length 1.
// Standing still, with that spot 50 m ahead, a place 10 m ahead and 10 m aside costs 0.5 * 40 + 8
// = 28, while one 10 m straight behind him costs 50 + 15 = 65.
float off_his_way(const Stroll& stroll, Vec3 at) {
    const Vec3 way = level(at - stroll.at);
    const float along = dot(way, stroll.ahead), aside = length(way - stroll.ahead * along);
    return (along < 0 ? soon(stroll) - 1.5f * along : 0.5f * std::abs(along - soon(stroll))) + 0.8f * aside;
}

constexpr float ON_HIS_SIDE = 30;                // m by which somebody on his own pavement is nearer

// For him where he is, and for him at the corners that he comes to.
float behind_houses(const World& world, const Stroll& stroll, Vec3 at) {
    // The looks go from where he is to soon() ahead, in four equal steps, and end with the first
    // that gets through. If that is the third, two were hidden and the place costs 18 m; 45 is the
    // most.
    constexpr int LOOKS = 5;
    constexpr float HIDDEN = 9;                  // m for each look that meets a house
    int hidden = 0;
    while (hidden < LOOKS && !world.los(xz(stroll.at + stroll.ahead * (soon(stroll) * float(hidden) / (LOOKS - 1))), xz(at))) ++hidden;
    return HIDDEN * float(hidden);
}

}  // namespace

namespace city_presence_t358 {

// Read at the first call and kept until the program ends, so a changed file shows only after a new
// start.
const Budget& cfg() {
    static const Budget budget = read();
    return budget;
}

// Android is asked before mobile, as a device may be both and has numbers of its own.
std::string profile() { return Settings::android() ? "android" : Settings::mobile() ? "mobile" : Settings::web() ? "web" : "native"; }
// at() throws for an unknown name; read() makes an entry for each of the four, even without a
// file.
const Numbers& own_profile() { return cfg().profiles.at(profile()); }

int budget() {
    constexpr float PACE[] = {1, 0.75f, 0.5f};
    const Numbers& own = own_profile();
    const float density = std::clamp(Settings::get_v("npc") / 100, 0.0f, 1.0f);
    // With a base of 40, the setting at 50 and dyn_level 1 this is 40 * 0.5 * 0.75 = 15. The
    // setting is cut at 100, so it never lifts the crowd above its base.
    return std::min(own.max, int(std::lround(float(own.base) * density * PACE[std::clamp(ScreenFilter::dyn_level, 0, 2)])));
}

// The camera looks along -z. Below -0.12 means more than about 97 degrees from there, so somewhat
// behind the eye and not just beside it.
bool _off_camera(const Camera* camera, Vec3 point) {
    if (!camera) return true;
    const Transform eye = camera->world_place();
    return dot(unit(point - eye.origin), unit(-eye.basis.z)) < -0.12f;
}

bool unseen(const World& world, const Camera* camera, Vec3 foot) {
    constexpr float ROOFS = 5;                   // m above the street from which one looks over houses
    constexpr float ASIDE = 0.7f;                // m to both sides that a house must hide, too
    constexpr float BESIDE_THE_PICTURE = 0.2f;   // cosine: 25 degrees beyond its edge, as round a corner that he comes to
    constexpr float NOT_AT_HIS_SIDE = 25;        // m
    // Has to come first: it also answers for a missing camera, which the lines below use without
    // asking.
    if (_off_camera(camera, foot + UP)) return true;
    const Vec3 eye = camera->world_place().origin;
    const Vec3 way = foot + UP - eye;
    // Two ways to go unnoticed without a house: as far away as FADED, or more than 25 m off and
    // over 78 degrees from where the camera looks.
    if (length(way) >= FADED || (length(way) > NOT_AT_HIS_SIDE && dot(unit(way), unit(-camera->world_place().basis.z)) < BESIDE_THE_PICTURE)) return true;
    // From up there, or from within a block, no house is relied on to hide anybody: the place
    // counts as seen.
    if (eye.y > world.ground_base(eye.x, eye.z) + ROOFS || world.in_block(eye.x, eye.z)) return false;
    const Vec3 head = foot + UP * 1.5f, side = unit(cross(head - eye, UP)) * ASIDE;
    // All three lines must be blocked, so that no shoulder shows beside a corner.
    return world.hides(eye, head) && world.hides(eye, head + side) && world.hides(eye, head - side);
}

std::vector<Slot> plan(World& world, Vec3 centre, int limit, const People& there, const Camera* camera) {
    std::vector<Slot> chosen;
    if (limit <= 0) return chosen;
    const Budget& b = cfg();
    // Dice of its own from the file's seed, not the common luck: the same world, centre and people
    // give the same plan.
    Random dice{uint64_t(b.seed)};
    std::vector<Vec2> shops;
    for (const auto& [point, out] : world.shop_samples)
        if (length(point - centre) < 180) shops.push_back(xz(point));
    if (world.shop_samples.empty())              // no front is dressed yet; the plan knows where shops are
        for (const Layout::Store& store : world.L.stores)
            if (length(store.p - xz(centre)) < 180) shops.push_back(store.p);

    // Null if the centre lies on no pavement; then no slot matches it and none gets the advantage.
    const std::vector<Vec2>* const his = pavement_of(world, centre);
    struct Candidate { Slot slot; int stretch; };
    std::vector<Candidate> all;
    along_walks(world, centre, b.spawn_radius, [&](Slot slot, float away, int stretch) {
        // Without a camera sight is not asked about at all, and people may be placed in full view.
        if (away < LEAST || (camera && !unseen(world, camera, slot.pos))) return;
        slot.near = away < NEAR;
        slot.coast = world.sea_dist(slot.pos.x, slot.pos.z) < 40;
        // The greatest distance that counts: beyond 55 m from any shop all places are equally
        // poor, at a cost of 38.5.
        slot.shop_distance = NEAR;
        for (const Vec2 shop : shops) slot.shop_distance = std::min(slot.shop_distance, length(shop - xz(slot.pos)));
        const float before_him = world.los(xz(centre), xz(slot.pos)) ? 14 : 0;       // the street that he stands in, rather than those behind its houses
        // Lower is better. At 20 m, 10 m from a shop, on his own pavement, in his sight and with
        // dice at 0.5: 7.6 + 7 - 14 - 10 + 4 = -5.4.
        slot.score = 0.38f * away + 0.7f * slot.shop_distance - (slot.coast ? 8 : 0) - before_him - (slot.path == his ? 10 : 0) + 8 * dice.uniform();
        all.push_back({slot, stretch});
    });
    std::stable_sort(all.begin(), all.end(), [](const Candidate& x, const Candidate& y) { return x.slot.score < y.slot.score; });

    PedRoute nav(world);
    // How many were chosen on each stretch of each path: at most 5, or 10 on his own pavement, so
    // that the best street does not take everybody.
    std::map<std::pair<const void*, int>, int> on_stretch;
    int near = 0;
    for (const auto& [slot, stretch] : all) {
        if (int(chosen.size()) >= limit) break;
        int& here = on_stretch[{slot.path, stretch}];
        // Once enough are near, only near places are passed over; those further off still fill up
        // the plan.
        if ((slot.near && near >= own_profile().initial_near_target) || here >= (slot.path == his ? 2 : 1) * TO_A_STRETCH || somebody_near(there, slot.pos, 3)) continue;
        const auto crowds = [&, at = slot.pos](const Slot& other) { return length(other.pos - at) < b.spawn_min_spacing; };
        // walks_there() asks the physics and the routes, so it comes last, for the few that passed
        // everything else.
        if (std::any_of(chosen.begin(), chosen.end(), crowds) || !walks_there(nav, slot)) continue;
        ++here;
        near += slot.near;
        chosen.push_back(slot);
    }
    return chosen;
}

// The person must already walk the slot's path and have a direction of 1 or -1, as recycle() sees
// to; the path may not be empty.
void place(Ped& person, const Slot& slot) {
    person.position = slot.pos;
    const int count = int(person.path.size());
    // The point to head for next, at either end of the slot's edge. On a ring of 6 points and the
    // edge from 5, forward leads to 0 and backward to 5.
    person.idx = person._path_dir > 0 ? (slot.start + 1) % count : slot.start;
    person.mark(marks::CITY_PRESENCE);
    person.mark("presence_spawn_provenance", Provenance{slot.pos, slot.shop_distance, slot.coast});
    const Vec2 way = slot.tangent * float(person._path_dir);
    person._face(heading_of(way));
    person._show_here();
    if (person.hum) person.hum->speed = person.base_spd;
}

// The first walk within 3 m, not the nearest one. The pointer leads into the world's own list;
// null if there is none.
const std::vector<Vec2>* pavement_of(const World& world, Vec3 at) {
    for (const std::vector<Vec2>& walk : world.ped_paths)
        if (length(nearest_on(walk, xz(at)) - xz(at)) < 3) return &walk;
    return nullptr;
}

// The measure by which openings() ranks places, without its share of luck, so a person can be held
// against them. It may be negative: somebody in sight on his own pavement, just where he comes
// next, has -30.
float missed(const World& world, const Stroll& stroll, Vec3 at) {
    const bool on_his_side = stroll.walk && length(nearest_on(*stroll.walk, xz(at)) - xz(at)) < 3;
    return off_his_way(stroll, at) + behind_houses(world, stroll, at) - (on_his_side ? ON_HIS_SIDE : 0);
}

// Without this everybody would end in the quiet yard round the corner, where nobody sees them turn up.
int too_many(const People& there, Vec3 at) {
    // From 0 on the spot is full: 11 people give 0, 8 give -3, which is room for three more.
    constexpr float PART = 28;                   // m around
    constexpr int FIT = 11;
    int near = 0;
    for (const Ped* one : alive(there)) near += length(one->position - at) < PART;
    return near - FIT;
}

// Returns at most count places, best first, and perhaps fewer or none.
std::vector<Slot> openings(World& world, const Stroll& stroll, const Camera* camera, const People& there, int count) {
    constexpr float NEAREST = 30, FARTHEST = 150;            // m
    constexpr size_t LOOKED_AT = 250;            // places worth a closer look
    std::vector<Slot> all, free;
    along_walks(world, stroll.at, FARTHEST, [&](Slot slot, float away, int) {
        if (away < NEAREST) return;
        // Up to 20 m of luck, so that people do not turn up at the same best corner each time.
        slot.score = off_his_way(stroll, slot.pos) + luck.uniform(0, 20) - (slot.path == stroll.walk ? ON_HIS_SIDE : 0);
        all.push_back(slot);
    });
    const auto better = [](const Slot& x, const Slot& y) { return x.score < y.score; };
    std::sort(all.begin(), all.end(), better);
    // behind_houses() may need five lines of sight for each place, so a cheap score first picks
    // the 250 that are worth it. The second sort is needed because it changes their order.
    if (all.size() > LOOKED_AT) all.resize(LOOKED_AT);
    for (Slot& slot : all) slot.score += behind_houses(world, stroll, slot.pos);
    std::sort(all.begin(), all.end(), better);
    PedRoute nav(world);
    int looked_at = 0, tried = 0;
    for (const Slot& slot : all) {
        // A bound on the costly tests: for 3 places at most 24 go to walks_there(), even if none
        // is found.
        if (int(free.size()) >= count || tried >= 8 * count) break;
        ++looked_at;
        const auto crowds = [&](const Slot& other) { return length(other.pos - slot.pos) < 3.5f; };
        if (somebody_near(there, slot.pos, 3.5f) || too_many(there, slot.pos) >= 0 || std::any_of(free.begin(), free.end(), crowds) || !unseen(world, camera, slot.pos)) continue;
        ++tried;
        if (!walks_there(nav, slot)) continue;
        free.push_back(slot);
        // Only for those that are returned, as place() notes it on the person.
        free.back().coast = world.sea_dist(slot.pos.x, slot.pos.z) < 40;
        free.back().looked_at = looked_at, free.back().tried = tried;
    }
    return free;
}

// The order counts: respawn() gives the new path, then the direction is set, and place() needs
// both.
void recycle(Ped& person, const Slot& slot, const World& world, const Camera* camera, const Stroll& stroll) {
    constexpr float MEETS_HIM = 0.7f;            // share of those who walk towards the player
    constexpr float SITS = 0.2f;                 // share of those who are found on a bench, on a lounger or with a guitar
    person.respawn(*slot.path);
    const bool towards = dot(slot.tangent, xz(stroll.at - slot.pos)) > 0;
    // Equal means forward. If forward leads towards the player and he is to be met, or neither is
    // so, it is 1; otherwise -1. So 70 of 100 come towards him, whichever way the ring runs.
    person._path_dir = towards == (luck.uniform() < MEETS_HIM) ? 1 : -1;
    place(person, slot);
    person.mark("last_presence_recycle", Recycled{slot.looked_at, slot.tried});
    if (!person.civ || luck.uniform() >= SITS) return;
    // Asked twice: first only for spots that cost less than 60 by off_his_way(), then for nearly
    // any. If both fail, the person simply goes on walking from the slot.
    for (const float most : {60.0f, 1000.0f})    // rather where the player passes
        if (person.take_spot(camera ? 45 : 6, 140, stroll.at, [&](Vec3 at) { return off_his_way(stroll, at) < most && unseen(world, camera, at); })) return;
}

}  // namespace city_presence_t358

void DynamicCityPresenceT358::setup(Game* of) {
    name = "DynamicCityPresenceT358";
    game = of;
}

void DynamicCityPresenceT358::step(float dt) {
    if (!game || !game->started) return;
    lod_timer -= dt;
    if (lod_timer > 0) return;
    // Set anew rather than added to, so a long frame is not followed by several rounds in a row.
    lod_timer = 0.5f;
    std::vector<std::pair<float, Ped*>> by_distance;
    const Vec3 player = game->player_world_pos();
    // Others than PLAIN get no mark here and take none of the places.
    for (Ped* ped : alive(game->peds))
        if (ped->sort == Ped::PLAIN) by_distance.push_back({length(ped->position - player), ped});
    std::sort(by_distance.begin(), by_distance.end());
    int left = city_presence_t358::own_profile().near_full_rate;
    for (const auto& [far, ped] : by_distance) {
        // With 10 places and 12 people within the distance, the nearest 10 are marked true and the
        // other two false. Anybody beyond it is false and uses up no place.
        const bool full = left > 0 && far < city_presence_t358::cfg().full_rate_distance;
        left -= full;
        // Written for false as well, so that whoever falls behind loses the full rate at the next
        // round.
        ped->mark(marks::PRESENCE_FULL_RATE, full);
    }
}
