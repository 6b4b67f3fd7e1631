/*
 * Runs a battle royale from the flight to the last one standing. setup() reads the options,
 * chooses the zone, then places the plane, rivals and loot by it; step() then drives the match in
 * a fixed order of flight, zone, damage, loot and end. The zone alternates between waiting and
 * shrinking through PHASES, and its current and next circles are passed on to each living rival.
 * Deaths come back through on_death() and on_player_dead(), which keep the feed, the kills and the
 * final place. Once over is set, step() does nothing beyond the film's tick.
 */
#include "arena/mode_br.h"

#include "arena/fighter.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "frontend/hud.h"
#include "frontend/hud_pieces.h"
#include "player/player.h"
#include "rules/death.h"
#include "rules/shots.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

namespace {

struct Phase { float wait, shrink, radius, dps; };           // s, s, m, hit points a second from then on
// In the first row the zone waits 70 s, shrinks from 300 to 190 m in 40 s, and then costs 3 points
// a second. All rows together last 363 s before scaling. The last radius is 0, so in the end
// nobody is inside.
constexpr Phase PHASES[] = {{70, 40, 190, 3}, {40, 34, 120, 5}, {32, 28, 70, 8}, {25, 24, 36, 11}, {20, 20, 12, 16}, {15, 15, 0, 24}};
constexpr float START_R = 300, LEAVE = 20;       // m; s before the zone shrinks the rivals set out
constexpr float DETOUR = 1.5f;                   // of the straight way to the next zone: with water between, rivals would come too late
constexpr int BOTS_PC = 30, BOTS_WEB = 20;
constexpr const char* NAMES[] = {"Tito", "Cherry", "Jett", "Skip", "Margo", "Ozzie", "Brock", "Nando", "Wade", "Reyes", "Vinnie", "Jezz", "Mitch", "Wanda", "Gus", "Earl", "Rosie",
                                 "Dante", "Maxine", "Flash", "Kiki", "Danny", "Marty", "Lola", "Rex", "Gina", "Biff", "Dolores", "Chico", "Trixie", "Ramon", "Peaches", "Duke", "Vera"};
constexpr std::string_view KINDS[] = {"tb_gang", "tb_street", "tb_hoody", "tb_swat2", "tb_tourist_w", "tb_brute", "tb_tourist", "tb_biz_w"};
constexpr std::string_view FIRST_GUNS[] = {"pistol", "smg", "shotgun", "pistol", "none"};
struct Weight { std::string_view type; int weight; };
constexpr Weight LOOT_W[] = {{"pistol", 5}, {"smg", 3}, {"shotgun", 3}, {"rifle", 2}, {"health", 5}, {"armor", 4}, {"grenade", 2}};
constexpr Color ROSE{1, 0.92f, 1}, STORM{0.45f, 0.75f, 1}, FALLEN{1, 0.35f, 0.4f};
constexpr size_t FEED = 6;

std::string_view draw_loot() {
    // The weights add up to 24, and this bound has to follow if one changes. A draw of 9 leaves 4
    // after the pistol, 1 after the smg and falls below 0 at the shotgun.
    int drawn = luck.whole(1, 24);
    for (const Weight& row : LOOT_W)
        if ((drawn -= row.weight) <= 0) return row.type;
    return "pistol";
}

// Swaps each place, from the end, with a random one at or before it, so all orders are equally
// likely. It draws from luck, so a fixed seed gives the same order again.
template <class List> void shuffle(List& list) {
    for (size_t i = list.size(); i > 1; --i) std::swap(list[i - 1], list[size_t(luck.whole(0, int(i) - 1))]);
}

}  // namespace

ModeBR::ModeBR() = default;
ModeBR::~ModeBR() = default;

void ModeBR::setup(Game* owner) {
    // Has to come first: the game, the world and the navigation grid used below are set there.
    ModeBase::setup(owner);
    _read_options();
    _choose_zone();
    Player& player = *game->player;
    player.health = 100, player.armor = 0;
    // The entries are emptied but not removed, because picking up ammunition looks them up without
    // testing whether they exist.
    for (auto& [gun, rounds] : player.ammo) rounds = {};
    player.select_weapon(0);
    _make_plane();
    _spawn_rivals();
    _spread_loot();
    _make_wall();
    _board();
    if (game->hud) {
        game->hud->mission.clear();
        game->hud->banner("BATTLE ROYALE", 3);
        game->hud->note(format("%d fighters on board. Jump, loot up, stay inside the neon storm!", n_bots + 1), 6);
    }
    say("BR setup bots=%d zone=(%.0f,%.0f) r=%.0f loot=%d ts=%.2f", n_bots, double(zone_c.x), double(zone_c.y), double(zone_r), int(loot.size()), double(_ts));
}

void ModeBR::_read_options() {
    // Scales the waits and the shrinking: the first 70 s become 8.4.
    if (run::flag("--brfast")) _ts = 0.12f;
    _god = run::flag("--brgod");
    n_bots = Settings::web() ? BOTS_WEB : BOTS_PC;
    // Text that is no number reads as 0 and is raised to 1.
    if (const auto bots = run::option("--brbots=")) n_bots = std::clamp(std::atoi(bots->c_str()), 1, 40);
    brfilm_dir = run::option("--brfilm=").value_or("");
    // The fixed seed makes the draws repeat from film to film, so it has to be set before
    // _choose_zone() makes the first one. The film's time scale also replaces that of --brfast.
    if (!brfilm_dir.empty()) _ts = 0.18f, luck = Random(185), n_bots = std::min(n_bots, 10);
}

void ModeBR::_choose_zone() {
    std::vector<Vec3> whole;                     // squares around which the city goes on
    // Two opposite corners are enough to test a square of 400 m.
    for (const Layout::Place& square : world->br_centres)
        if (World::in_bounds(square.pos.x - 200, square.pos.z - 200) && World::in_bounds(square.pos.x + 200, square.pos.z + 200)) whole.push_back(square.pos);
    const Vec3 centre = whole.empty() ? world->start_pos : luck.pick(whole);
    zone_c = xz(centre);
    zone_r = _from_r = START_R;
    phase_t = PHASES[0].wait * _ts;
    next_r = PHASES[0].radius;
    // The next circle is known from the start, as rivals are placed by how well they can walk to
    // it.
    next_c = _pick_next(zone_c, zone_r, next_r);
}

void ModeBR::_spawn_rivals() {
    std::vector<std::string> names(std::begin(NAMES), std::end(NAMES));
    shuffle(names);
    std::vector<Vec2> taken;
    for (int i = 0; i < n_bots; ++i) {
        Vec2 at;
        Dropper dropper;
        // After 30 tries without a good place the last one stands, so the loop ends even on a
        // crowded map.
        for (int tries = 0; tries < 30; ++tries) {
            at = nav.street_point(zone_c, 0.85f * START_R);
            if (std::any_of(taken.begin(), taken.end(), [&](Vec2 other) { return length(other - at) < 16; })) continue;
            dropper = _way_down(at);
            // Landing 200 m from the next zone is accepted if the walk there is shorter than 1.5 *
            // 200 + 80 = 380 m.
            if (dropper.finds_way() && nav.walk(at, next_c) < DETOUR * length(next_c - at) + 80) break;
        }
        taken.push_back(at);
        Fighter* const one = spawn_agent(KINDS[i % int(std::size(KINDS))], at);
        // There are 34 names and up to 40 rivals, so from the 35th on names repeat.
        one->nm = names[size_t(i) % names.size()];
        one->aim_skill = luck.uniform(0.48f, 0.82f);
        // Every fifth rival starts unarmed; the others have one magazine loaded and two in
        // reserve.
        if (const std::string_view gun = FIRST_GUNS[i % 5]; gun != "none") one->take_gun(gun), one->mag = Fighter::magazine(gun), one->reserve = 2 * one->mag;

        dropper.f = one, dropper.chute = _canopy();
        dropper.chute.get()->visible = false;
        // Until he lands he is hidden and takes no steps, but alive_agents() counts him, so the
        // match can't be won too early.
        one->steps = false, one->hum->visible = false;
        one->position = dropper.a;
        _droppers.push_back(dropper);
    }
    _tell_rivals();
}

void ModeBR::_spread_loot() {
    std::vector<Vec2> doors;
    // A step of 1.1 m along the door's normal puts the loot in front of the house.
    for (const Layout::Door& door : world->L.doors)
        if (const Vec2 at = door.p + door.n * 1.1f; length(at - zone_c) < 0.95f * START_R && world->is_walkable(at.x, at.y)) doors.push_back(at);
    shuffle(doors);
    // Cut after shuffling, so the doors that remain are spread at random.
    doors.resize(std::min(doors.size(), size_t(Settings::web() ? 34 : 52)));
    for (const Vec2 at : doors) spawn_loot(draw_loot(), at);
    for (int i = 0; i < (Settings::web() ? 16 : 22); ++i) spawn_loot(draw_loot(), nav.street_point(zone_c, 0.95f * START_R));
    constexpr std::string_view BEST[] = {"rifle", "shotgun", "smg"};
    for (const Layout::Place& square : world->br_centres) {
        // Squares outside the first circle get nothing extra.
        if (length(xz(square.pos) - zone_c) >= START_R) continue;
        const Vec2 at = nav.street_point(xz(square.pos), 10);
        spawn_loot(BEST[luck.whole(0, 2)], at);
        spawn_loot("armor", at + Vec2{1.2f, 0.4f});
    }
}

Vec2 ModeBR::_player_at() const {
    const Vec3 at = game->player_world_pos();
    return xz(at);
}

bool ModeBR::_outside() const { return length(_player_at() - zone_c) > zone_r; }
bool ModeBR::_won() const { return drop != PLANE && !player_dead && alive_agents() == 0 && _droppers.empty(); }

// The order of a match.
void ModeBR::step(float dt) {
    if (!game || !game->started) return;
    // Comes before the test of over, since the film has to run on under the victory page.
    if (!brfilm_dir.empty()) _brfilm_tick(dt);
    if (over) return;
    t += dt;
    hurt_t = std::max(hurt_t - dt, 0.0f);
    for (hud::Fallen& line : _feed) line.left -= dt;
    std::erase_if(_feed, [](const hud::Fallen& line) { return line.left <= 0; });
    // The plane flies on after he has jumped.
    if (_plane) _fly(dt);
    if (drop == FALL || drop == CHUTE) _fall(dt);
    if (drop == PLANE) return;                   // the storm waits for him
    // Starts with the jump, so the time on the closing page leaves out the flight.
    if (!player_dead && !_won()) survive_t += dt;
    _zone(dt);
    _update_wall();
    _harm_outside(dt);
    _loot_tick();
    // Comes last, so a death from the storm in this tick is already counted.
    _end_checks(dt);
}

void ModeBR::_zone(float dt) {
    phase_t -= dt;
    // Also needed after the last phase, when the circles no longer change but the method returns
    // early below.
    _tell_rivals();
    if (phase >= int(std::size(PHASES))) return;
    const Phase& now = PHASES[phase];
    if (!shrinking) {
        if (phase_t > 0) return;
        shrinking = true;
        phase_t = now.shrink * _ts;
        _from_c = zone_c, _from_r = zone_r;
        if (game->hud) game->hud->note("The zone is closing in!", 3);
        if (Sfx::I) Sfx::I->play_ui("whoosh", -8, 0.5f);
        return;
    }
    // With 10 of 40 s left k is 0.75, so a zone going from 300 to 190 m stands at 217.5. The clamp
    // holds it at its start if more time is left than the phase lasts.
    const float k = std::clamp(1 - phase_t / (now.shrink * _ts), 0.0f, 1.0f);
    zone_c = lerp(_from_c, next_c, k);
    zone_r = lerp(_from_r, next_r, k);
    // By now k is 1 and the zone lies exactly on its goal, so the next circle is chosen from where
    // it really is.
    if (phase_t <= 0) {
        shrinking = false;
        dps = now.dps;
        if (++phase < int(std::size(PHASES))) {
            phase_t = PHASES[phase].wait * _ts;
            next_r = PHASES[phase].radius;
            next_c = _pick_next(zone_c, zone_r, next_r);
        }
    }
}

void ModeBR::_tell_rivals() {
    // Time until they should set out, 20 s before the shrinking at full scale: with 70 s to wait
    // it is 50. It goes below 0 once those 20 s have begun.
    const float closes_in = shrinking ? 0 : phase_t - LEAVE * _ts;
    for (Fighter* one : alive(agents)) one->zone_c = zone_c, one->zone_r = zone_r, one->next_c = next_c, one->next_r = next_r, one->closes_in = closes_in;
}

Vec2 ModeBR::_pick_next(Vec2 centre, float radius, float next) const {
    for (int tries = 0; tries < 20; ++tries) {
        // The root spreads the points evenly over the disc; without it they would crowd at the
        // middle. From 300 to 190 m the centre moves at most 93.5, so the new circle's far edge
        // stays at 283.5, inside the old one.
        const float turn = luck.uniform(0, 2 * PI), far = 0.85f * std::max(radius - next, 0.0f) * std::sqrt(luck.uniform());
        const Vec2 at = centre + Vec2{std::cos(turn), std::sin(turn)} * far;
        const float half = 0.3f * next;
        if (world->is_walkable(at.x, at.y) && World::in_bounds(at.x - half, at.y - half) && World::in_bounds(at.x + half, at.y + half)) return at;
    }
    // If no try fits, the zone shrinks around its own centre, which is inside in any case.
    return centre;
}

void ModeBR::_harm_outside(float dt) {
    Player& player = *game->player;
    if (drop == GROUND && !player_dead && !_won() && _outside()) {
        // With _god the storm stops at 50, but the inner minimum keeps it from raising someone who
        // has less: 40 stays 40.
        player.health = std::max(player.health - dps * dt, _god ? std::min(player.health, 50.0f) : 0.0f);
        if (player.health <= 0) game->death.wasted();
    }
    if (_god && !player_dead && player.health < 30) player.health = 100;
    // A death calls back into the mode, so the loop runs over a copy of the list.
    for (Fighter* one : alive(std::vector(agents))) {
        if (one->dead || !one->steps || length(one->pos2() - zone_c) <= zone_r) continue;
        // Taken straight from his health, so armor doesn't help against the storm.
        one->hp -= dps * dt;
        if (one->hp > 0) continue;
        // Names this mode as the source, so on_death() finds neither the player nor a rival and
        // credits the zone. The small hit after it lets him die in the usual way.
        const Fighter::Blame storm(this);
        one->hit(1, UP, 0.5f);
    }
}

void ModeBR::on_death(Fighter& who, Node* source, bool head, std::string_view gun) {
    const bool mine = source == game->player;
    const Fighter* const rival = dynamic_cast<const Fighter*>(source);
    const std::string killer = mine ? "You" : rival ? rival->nm : "The zone";
    // The player counts while he lives: with 3 rivals still up, 4 are left.
    const int rivals = alive_agents(), left = rivals + !player_dead;
    to_zone += !mine && !rival;
    if (mine) {
        ++kills;
        if (rivals == 0) kill_cam(*game->player, &who);
        if (game->hud) game->hud->note(format("You eliminated %s  •  %d left", who.nm.c_str(), left), 3);
    }
    const char* const shot = head ? "  ✦ HEADSHOT" : "";
    // The newest goes in front, so cutting the list to FEED lines drops the oldest.
    _feed.insert(_feed.begin(), {killer + "  ▸  " + who.nm + shot, 6, mine ? UiKit::GOLD : rival ? ROSE : STORM});
    if (_feed.size() > FEED) _feed.resize(FEED);
    if (run::option("--sim=")) say("BR KILL %s -> %s%s  left=%d t=%.0f", killer.c_str(), who.nm.c_str(), shot, left, double(t));
    const float x = luck.uniform(-0.6f, 0.6f), z = luck.uniform(-0.6f, 0.6f);
    // An armed rival always leaves his gun. An unarmed one leaves something in 35% of cases,
    // health or armor with equal chance.
    if (gun != "none") spawn_loot(gun, who.pos2() + Vec2{x, z});
    else if (luck.uniform() < 0.35f) spawn_loot(luck.uniform() < 0.5f ? "health" : "armor", who.pos2());
}

void ModeBR::on_player_dead() {
    if (player_dead) return;
    if (_won()) return void(game->player->health = 1);       // what still flies or burns takes nothing from him
    // Taken at the moment of death, so rivals who die later don't improve it: with 4 alive he is
    // fifth.
    place = alive_agents() + 1;
    _feed.insert(_feed.begin(), {format("You were eliminated  •  #%d", place), 8, FALLEN});
    ModeBase::on_player_dead();
}

void ModeBR::_end_checks(float dt) {
    const int minutes = int(survive_t) / 60, seconds = int(survive_t) % 60;
    if (player_dead) {
        dead_t += dt;
        // Leaves time to see the fall before the page covers it.
        if (dead_t > 2.5f)
            end_screen(format("FLATLINED  •  #%d", place), {1, 0.3f, 0.35f},
                       {format("You placed #%d of %d", place, n_bots + 1), format("Kills: %d   •   Survived %d:%02d", kills, minutes, seconds), "Better luck next drop."});
    } else if (_won() && game->player->kc_t <= 0) {          // the camera shows his last shot first
        end_screen("VICTORY", UiKit::GOLD,
                   {"KING OF CALVESSA", format("#1 of %d  –  last one standing, the city is yours tonight", n_bots + 1), format("Kills: %d   •   Time %d:%02d", kills, minutes, seconds)});
    }
}

std::string ModeBR::sim_extra() const {
    // Indexed by drop, so the order has to match its values.
    constexpr const char* DROPS[] = {"plane", "fall", "chute", "ground"};
    return format(" drop=%s r=%.0f phase=%d dps=%.0f loot=%d", DROPS[drop], double(zone_r), phase, double(dps), int(loot.size()));
}
