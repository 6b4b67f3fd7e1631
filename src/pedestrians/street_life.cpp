/*
 * Fills the city round the player with gang crews and beach strollers, and takes them out again
 * once he is far away. setup must run first: it stores the game and picks the turfs from the
 * world's br_centres. After that step looks once a second, and fills or frees turfs and beach by
 * distance and by what the camera sees. Everyone made here stands both in the game's list of peds
 * and in a list of handles here, and _take_out removes a person from the first before he retires.
 * spawn_crew also serves callers who want a crew of their own, which no turf then owns.
 */
#include "pedestrians/street_life.h"

#include "characters/looks.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/settings.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/gangster.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>

StreetLife* StreetLife::I = nullptr;

namespace {

// The district is the key and must match the text from World::district_at. The kinds are dealt out
// in turn within a crew.
struct Gang { std::string_view district, name; Color shirt; std::string_view kinds[3]; };
constexpr Gang GANGS[] = {
    {"Salsa Quarter", "Los Cuchillos", {0.776f, 0.157f, 0.157f}, {"tb_gang", "tb_street", "tb_brute"}},
    {"Port Lumiere",  "Lumiere Kings", {0.416f, 0.106f, 0.604f}, {"tb_gang", "tb_hoody", "tb_street"}},
    {"Bay Docks",     "Dockside Boys", {0.082f, 0.396f, 0.753f}, {"tb_brute", "tb_hoody", "tb_street"}},
};
constexpr int TURFS_EACH = 4;
// A crew comes between 35 and 130 m but goes only beyond 160 m. The gap keeps it from coming and
// going while the player moves about near one limit.
constexpr float TURFS_APART = 60, COMES_FROM = 35, LEAVES = 160;      // m
constexpr float COMES_TO = 130;                  // m: nobody is drawn so far away, or a turf at the end of a long street would stay empty
constexpr int STROLLERS = 9, STROLLERS_ON_A_PHONE = 5;
constexpr float STROLLER_LEAVES = 120;           // m

// Null for a district without a gang; callers then either skip it or fall back on the first gang.
const Gang* gang_of(std::string_view district) {
    const auto found = std::find_if(std::begin(GANGS), std::end(GANGS), [&](const Gang& gang) { return gang.district == district; });
    return found == std::end(GANGS) ? nullptr : found;
}

}  // namespace

StreetLife* StreetLife::setup(Game* game) {
    I = this;
    _game = game;
    const World& world = *game->world;
    const size_t count = world.br_centres.size();
    for (size_t i = 0; i < count; ++i) {
        // Steps of 37 scatter the choice over the list instead of taking neighbours: with 10
        // centres the order begins 0, 7, 4, 1. Each centre comes up once unless the count is a
        // multiple of 37.
        const Vec3 at = world.br_centres[i * 37 % count].pos;
        const std::string district = world.district_at(at.x, at.z);
        const auto same = std::count_if(turfs.begin(), turfs.end(), [&](const Turf& turf) { return turf.gang == district; });
        // Turfs of all gangs count here, not only those of the same district.
        const bool crowded = std::any_of(turfs.begin(), turfs.end(), [&](const Turf& turf) { return length(turf.pos - at) < TURFS_APART; });
        if (gang_of(district) && same < TURFS_EACH && !crowded) turfs.push_back({world.free_ground(at, 14), district, {}});
    }
    say("STREETLIFE turfs=%d", int(turfs.size()));
    return this;
}

void StreetLife::leaving() {
    // Another StreetLife may have been set up in the meantime, and its pointer has to stay.
    if (I == this) I = nullptr;
}

CharacterOpts StreetLife::clothes(std::string_view district) {
    const Color shirt = (gang_of(district) ? *gang_of(district) : GANGS[0]).shirt;
    CharacterOpts opts{.top = shirt, .bottom = Color{0.12f, 0.12f, 0.14f}};
    for (const char* worn : {"Top", "Shirt", "Hoody"}) opts.fab.push_back({worn, {shirt, Garment::THROUGH}});
    return opts;
}

// weapons must not be empty, since its size divides below. An unknown district gets the first
// gang's name, kinds and colour.
std::vector<Handle<Gangster>> StreetLife::spawn_crew(Vec3 at, std::string_view district, int n, bool hostile, bool mission, const std::vector<std::string>& weapons) {
    const Gang& gang = gang_of(district) ? *gang_of(district) : GANGS[0];
    std::vector<Handle<Gangster>> crew;
    for (int k = 0; k < n; ++k) {
        // Evenly round the centre, with some disorder: three stand near 0, 120 and 240 degrees,
        // each turned on by up to 0.5 rad.
        const float turn = 2 * PI * float(k) / float(n) + luck.uniform(0, 0.5f), far = luck.uniform(1.5f, 3.5f);
        Vec3 place = at + Vec3{std::cos(turn), 0, std::sin(turn)} * far;
        if (!_game->world->is_walkable(place.x, place.z)) place = at;
        CharacterOpts opts = clothes(district);
        opts.height = luck.uniform(1.76f, 1.9f);
        // Kinds and weapons go round separately: with the default weapons a crew of three carries
        // pistol, smg, pistol.
        Gangster* const one = _game->add<Gangster>("Gangster")->spawn_at(*_game, place, gang.kinds[k % 3], opts, weapons[size_t(k) % weapons.size()], gang.name);
        one->hostile = hostile, one->mission = mission;
        _game->peds.push_back(one);
        crew.push_back(one);
    }
    // Only now is the list complete. Set inside the loop above, the first ones would not know
    // those who came later.
    for (Gangster* one : alive(crew)) one->crew = crew;
    return crew;
}

bool StreetLife::_unseen(Vec3 at) const { return city_presence_t358::unseen(*_game->world, Camera::current(), at); }

void StreetLife::_take_out(Ped& person) {
    std::erase_if(_game->peds, [&](const Handle<Ped>& one) { return one.get() == &person; });
    person.retire();
}

// Clearing the list is what lets the turf be filled again, as _mind_turfs asks only whether it is
// empty.
void StreetLife::_free(std::vector<Handle<Gangster>>& crew) {
    for (Gangster* one : alive(crew)) _take_out(*one);
    crew.clear();
}

void StreetLife::step(float dt) {
    _t -= dt;
    // Until the game has started and there is a player, _t stays spent, so the first look comes as
    // soon as both hold.
    if (_t > 0 || !_game->started || !_game->player) return;
    _t = 1;
    const Vec3 player = _game->player_world_pos();
    _mind_turfs(player);
    _mind_the_beach(player);
}

// A crew comes while he is on his way, and stays as it is until he is far away again.
void StreetLife::_mind_turfs(Vec3 player) {
    for (Turf& turf : turfs) {
        const float far = length(turf.pos - player);
        // The handles of the fallen stay in the list, so a beaten crew is not replaced until the
        // player has gone beyond 160 m and comes back.
        if (turf.crew.empty() && far > COMES_FROM && far < COMES_TO && _unseen(turf.pos)) turf.crew = spawn_crew(turf.pos, turf.gang, Settings::mobile() ? 2 : 3);
        else if (far > LEAVES) _free(turf.crew);
    }
}

void StreetLife::_mind_the_beach(Vec3 player) {
    for (Ped* one : alive(std::vector(beach)))
        if (length(one->position - player) > STROLLER_LEAVES || (one->dead && one->dead_t > 20)) _take_out(*one);
    // Drops the handles of those who are gone, so that the size below counts only people still
    // there.
    std::erase_if(beach, [](const Handle<Ped>& one) { return !one; });
    const int wanted = Settings::mobile() ? STROLLERS_ON_A_PHONE : STROLLERS;
    // No newcomers while the player is higher than 30 m; those already there stay.
    if (int(beach.size()) >= wanted || player.y > 30) return;
    // At most one stroller comes per look, so an empty beach takes nine seconds or more to fill
    // with nine.
    for (int tries = 0; tries < 6; ++tries)
        if (_add_stroller(player)) return;
}

// Chooses a random walk and gives up if any point of it doesn't fit; the caller then tries again.
// Nobody is made before all tests have passed, so a failed try leaves nothing behind.
bool StreetLife::_add_stroller(Vec3 player) {
    const World& world = *_game->world;
    const auto fits = [&](Vec2 at) { return world.is_sand(at.x, at.y) && world.is_walkable(at.x, at.y); };
    // He starts 25 to 70 m away, well inside the 120 m at which he would be taken out.
    const float turn = luck.uniform(0, 2 * PI), far = luck.uniform(25, 70);
    std::vector<Vec2> walk{{player.x + std::cos(turn) * far, player.z + std::sin(turn) * far}};
    // Three more points, each within 14 m of the first along x and z, make a walk of four.
    for (int k = 0; k < 3; ++k) {
        const float x = luck.uniform(-14, 14), z = luck.uniform(-14, 14);
        walk.push_back(walk[0] + Vec2{x, z});
    }
    if (!std::all_of(walk.begin(), walk.end(), fits) || !_unseen({walk[0].x, player.y, walk[0].y})) return false;
    const bool woman = luck.uniform() < 0.5f;
    Ped* const one = _game->add<Ped>("Ped");
    one->setup(_game->world, walk, 0, woman, {.height = woman ? luck.uniform(1.6f, 1.7f) : luck.uniform(1.72f, 1.88f)});
    one->base_spd = luck.uniform(0.7f, 1.1f);
    one->mark(marks::DYN);
    _game->peds.push_back(one);
    beach.push_back(one);
    return true;
}
