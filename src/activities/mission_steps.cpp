// The rule of each kind of step: what it puts into the city, when it is done, when it fails, and what the player reads.
#include "activities/bag.h"
#include "activities/caption_bar.h"
#include "activities/flight.h"
#include "activities/missions.h"
#include "activities/unloading.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "pedestrians/gangster.h"
#include "pedestrians/street_life.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float SPEAKS = 4, SPEAKS_FAST = 0.1f;  // s a line
constexpr float LOADS = 1.2f, STANDS = 0.8f;     // s, m/s
constexpr float STOPS = 5;                       // m/s: those who wait for what he brings see that he does
constexpr float NOTICES = 25;                    // m: whom he hunts sees him come on foot

struct VehicleName { std::string_view kind, shown; };
constexpr VehicleName VEH_NAMES[] = {{"boat", "speedboat"}, {"heli", "helicopter"}, {"plane", "plane"}, {"glider", "hang glider"}, {"sports", "sports car"}, {"van", "van"}};

std::string shown(std::string_view kind) {
    for (const VehicleName& name : VEH_NAMES)
        if (name.kind == kind) return std::string(name.shown);
    return std::string(kind);
}

std::string text_of(const MissionStep& s, const std::string& otherwise) { return s.txt.empty() ? otherwise : std::string(s.txt); }

// A step's own goal comes before its gang's district. The waves at the hotel have both and are
// fought at safe:Seaview; the boss has a gang alone, which gives dist:Downtown Calvessa.
std::string place_of(const MissionStep& s) { return !s.at.empty() ? std::string(s.at) : "dist:" + std::string(s.gang.empty() ? "Downtown Calvessa" : s.gang); }

// A null car counts as lost, too. _steal, _relay and _goto take this as failure, _hunt as success.
bool is_lost(const Car* car) { return !car || car->mode == "wreck" || car->hp <= 0; }

// Hit points of whom he hunts: the courier's car has seen better days.
float whole(const MissionStep& s) { return Car::MAX_HP * (s.t == "chase" ? 0.7f : 1); }

// Both directions are flattened to length 1, so along is the cosine of the angle between them, and
// 0.7 is about 45 degrees. A ring 30 degrees off gives 0.87 and is ahead; one 60 degrees off gives
// 0.5 and goes to the side test.
const char* side_of_you(Vec3 off, Vec3 ahead) {
    const Vec3 way = unit(level(off)), eyes = unit(level(ahead));
    const float along = dot(way, eyes);
    return along > 0.7f ? "ahead of you" : along < -0.7f ? "behind you" : dot(way, cross(eyes, UP)) > 0 ? "to your right" : "to your left";
}

}  // namespace

// step() looks the rule up by name each frame and calls it through the member pointer. A type
// without a row makes at() throw, so a new kind of step needs one here.
Missions::Rule Missions::_rule(std::string_view type) {
    static const std::map<std::string_view, Rule> RULES{
        {"say", &Missions::_say},          {"car", &Missions::_car},         {"vehicle", &Missions::_vehicle}, {"steal", &Missions::_steal},
        {"relay_pickup", &Missions::_relay}, {"relay_deliver", &Missions::_relay}, {"goto", &Missions::_goto},  {"escort", &Missions::_escort},
        {"checkpoints", &Missions::_checkpoints}, {"defend", &Missions::_fight}, {"kill", &Missions::_fight},  {"boss", &Missions::_fight},
        {"heat", &Missions::_heat},        {"escape", &Missions::_escape},   {"weapon", &Missions::_weapon},   {"chase", &Missions::_hunt},
        {"wreck", &Missions::_hunt},
    };
    return RULES.at(type);
}

void Missions::_show_goal(Vec3 ground, float above) {
    goal->position = ground + UP * above;
    goal->visible = true;
}

// Metres around the goal, on the level. A vehicle that fails the road car test gets 30 m at a
// district's middle and 8 m elsewhere. Steps without a place to reach get 0, and as _at_goal asks
// for less than that, it stays false for them.
float Missions::_reach(const MissionStep& s) const {
    if (s.t.starts_with("relay_")) return 4.5f;
    if (s.t == "checkpoints") return 6;
    if (s.t == "escort") return 8;
    if (s.t != "goto") return 0;
    if (!_game->player->car) return 2.5f;
    return _radio_road_car() ? 4.0f : s.at.starts_with("dist:") ? 30.0f : 8.0f;
}

bool Missions::_at_goal() const { return length(level(_player() - goal->position)) < _reach(_now()); }

// For a car that flees, the kerb has to point it away from the player: a dot product above 0.3 is
// within about 72 degrees of straight away. The car becomes target_car, which _steal and _hunt
// watch.
Car* Missions::_bring_car(Vec3 near, Color paint, std::string_view kind, bool flees) {
    const auto leads_away = [&](const Kerb& kerb) { return dot(C::fwd(kerb.heading), unit(level(kerb.at - _player()))) > 0.3f; };
    const Kerb kerb = flees ? _kerb_near(near, kind, leads_away) : _kerb_near(near, kind);
    Car* const car = _game->traffic._add_car(kerb.at, kerb.heading, paint, "parked", std::string(kind));
    target_car = car;
    return car;
}

// If nobody could be spawned, _vip stays as it was and nothing is reported here. _escort notices
// an empty _vip and fails the mission.
void Missions::_bring_client(Vec3 at) {
    if (!StreetLife::I) return;
    const auto crew = StreetLife::I->spawn_crew(at, "Salsa Quarter", 1, false, true, {"pistol"});
    Gangster* const client = crew.empty() ? nullptr : crew.front().get();
    if (!client) return;
    client->escort = true;
    client->hum->set_weapon("none");             // under his coat
    client->max_hp = client->hp = 120;
    _vip = client;
}

// _next calls this after _clear_step_actors, so a branch starts with the goal hidden and no target
// car, crew or drops left over. One that has a goal must show it.
void Missions::_set_up(const MissionStep& s) {
    timer = s.time;
    if (s.t == "say") {
        // The first line waits until the caption still on show has run out, so the mission's intro
        // isn't cut short.
        _say_i = 0, _say_t = std::max(_captions->left, 0.0f);
        if (const auto& steps = M[size_t(cur)].steps; step_ + 1 < int(steps.size()) && steps[size_t(step_) + 1].t == "escort") _bring_client(_out_of_sight(_player()));
    } else if (s.t == "vehicle") {
        const Car* nearest = nullptr;
        for (const Car* car : alive(_game->cars))
            if (car->kind == s.kind && (!nearest || length(car->position - _player()) < length(nearest->position - _player()))) nearest = car;
        if (nearest) _show_goal(nearest->position, 3);
    } else if (s.t == "steal") {
        Car* const car = _bring_car(_player() + Vec3{25, 0, 18}, s.kind == "sports" ? Color{0.95f, 0.15f, 0.2f} : Color{0.85f, 0.8f, 0.2f}, s.kind);
        car->mark(marks::MISSION_STEAL);
        _show_goal(car->position, 2.5f);
    } else if (s.t == "relay_pickup" || s.t == "relay_deliver") {
        _show_goal(_radio_position(s.at));
        _carry = s.t == "relay_deliver";
        if (!_carry) return;
        // Has to be set before _save, which writes it. In the first mission step_ is 3 here, equal
        // to RELAY in missions.cpp, the one value that is taken up again after loading.
        checkpoint_step = step_;
        _save();
        _game->crime.add_crime(0.2f, 1);
        if (_game->hud) _game->hud->note("RELAY LOADED — 3 minutes. Radio traffic has drawn police attention. Checkpoint saved at Nina's zone.", 6);
    } else if (s.t == "goto") {
        _show_goal(_pos(s.at));
        _carry = s.carry;
        if (_carry) _satchel = add_bag(*_game, goal->position - UP * 1.5f, {0.35f, 0.18f, 0.08f});
        // _clear_step_actors has just marked the stolen car as one that may go. If that weren't
        // taken back, it could vanish while he is away from it, and _goto would fail the mission.
        if (Car* const car = _brings.get()) car->unmark(marks::DYN);           // it waits for him
    } else if (s.t == "escort") {
        constexpr float BESIDE = 20;             // m
        _escort_to = _pos(s.at);
        _show_goal(_escort_to);
        if (const Gangster* const client = _vip.get(); !client || length(level(client->position - _player())) > BESIDE) _bring_client(_world->free_ground(_player() + Vec3{4, 0, 3}, 10, true));
    } else if (s.t == "checkpoints") {
        for (int k = 0; k < s.n; ++k) {
            const auto& squares = _world->br_centres;
            // The squares follow from the mission's index and k alone, so a retry picks the same
            // ones. With cur = 6 and 20 squares, k = 0, 1, 2 gives 42, 47, 52 and so squares 2, 7,
            // 12.
            const Vec3 at = _world->free_ground(squares.empty() ? _world->start_pos : squares[size_t(7 * cur + 5 * k) % squares.size()].pos, 14, true);
            _cps.push_back(xz(at));
        }
        if (!_cps.empty()) _show_goal({_cps[0].x, _world->ground_base(_cps[0].x, _cps[0].y), _cps[0].y});
    } else if (s.t == "defend" || s.t == "kill" || s.t == "boss") {
        const std::string place = place_of(s);
        _kill_at = place.starts_with("safe:") ? _world->free_ground(_pos(place) + Vec3{18, 0, 10}, 14, true) : _world->free_ground(_pos(place), 20);
        _show_goal(_kill_at);
    } else if (s.t == "chase" || s.t == "wreck") {
        constexpr float AWAY = NOTICES + 20;     // m
        const Vec3 there = _world->free_ground(_player() + Vec3{55, 0, 35}, 40, true);
        Vec3 waits = there;
        // Looks for a lane at least 45 m from the player, beyond the 25 m at which he is noticed
        // on foot. After 20 tries the last spot found is taken, even if it is nearer; if no try
        // finds a lane, the car waits at there.
        for (int tries = 0; tries < 20 && (tries == 0 || length(level(waits - _player())) < AWAY); ++tries)
            if (const World::Lane lane = _world->random_lane(xz(there), 0, 90, 120)) {
                const Vec2 on = _world->lane(lane.edge, lane.dir)[size_t(lane.at)];
                waits = {on.x, 0, on.y};
            }
        Car* const car = _bring_car(waits, {0.9f, 0.08f, 0.1f}, s.kind, true);
        car->mark(marks::KEEP_CREW);
        // Must be the value _hunt compares with: anything below whole(s) counts there as a hit and
        // starts the flight.
        car->hp = whole(s);
        _show_goal(car->position, 2.5f);
    } else if (s.t == "escape" && _game->crime.wanted > 0 && _game->hud) {
        _game->hud->note("Stay away from the police until the stars are gone, or respray at a garage: G on the map, $250", 7);
    }
}

// The step ends when the timer has run out and no line is left, so the last line gets its full
// time, too. With 6 s of intro still on show, two lines come at 6 s and 10 s, and the next step at
// 14 s.
std::string Missions::_say(const MissionStep& s, float dt) {
    _say_t -= dt;
    if (_say_t > 0) return "...";
    // _next runs before the text is returned. step() sees that the step has changed and drops the
    // text, and the other rules rely on that as well.
    if (_say_i >= s.lines.size()) return _next(), "...";
    caption(s.lines[_say_i++], SPEAKS);
    _say_t = tested ? SPEAKS_FAST : SPEAKS;
    return "...";
}

std::string Missions::_car(const MissionStep& s, float) {
    if (_game->player->car && (!s.road_only || _radio_road_car())) _next();
    return text_of(s, "Get a car");
}

std::string Missions::_vehicle(const MissionStep& s, float) {
    if (const Car* const car = _game->player->car.get(); car && car->kind == s.kind) _next();
    return text_of(s, "Get a " + shown(s.kind));
}

std::string Missions::_steal(const MissionStep& s, float) {
    const Car* const car = target_car.get();
    const std::string text = text_of(s, "Steal the marked " + shown(s.kind));
    // Has to stand before the comparison below: with the marked car gone and the player on foot
    // both pointers are null, and would match as if he had stolen it.
    if (is_lost(car)) return _fail("The marked car is gone"), text;
    // _brings is set before _next, because that empties target_car. The goto step that follows
    // asks for this very car.
    if (_game->player->car.get() == car) return _brings = target_car, _next(), text;
    _show_goal(car->position, 2.5f);
    return text;
}

// Whoever has stopped short of the ring, or rolled over it, can't see it for his own car.
void Missions::_point_to_ring(const Car& car, float dt) {
    constexpr float NEAR = 18, AFTER = 1, AGAIN = 5;         // m, s
    const Vec3 off = level(goal->position - car.position);
    // The clock runs while he is within 18 m, as the distance is tested first. A hint sets it back
    // to -4 s, so the first comes after 1 s of standing and the next 5 s later.
    if (length(off) > NEAR || (_beside_t += dt) < AFTER) return;
    _beside_t = AFTER - AGAIN;
    if (_game->hud) _game->hud->note(format("Stop inside the golden ring: it is %s", side_of_you(off, car.fwd())), 4);
}

// He may change cars on the way. _brings follows the road car he sits in and is dropped when he
// leaves it, so a car left behind can't fail the mission. The loss is tested before the drop,
// which still catches a car destroyed in the frame he gets out.
std::string Missions::_relay(const MissionStep& s, float dt) {
    const Car* const car = _radio_road_car() ? _game->player->car.get() : nullptr;
    if (car) _brings = _game->player->car;
    if (_brings && is_lost(_brings.get())) return _fail("Your transport was destroyed"), "";
    if (!car && _brings) {                       // he got out in time, and took the relay along
        _brings = {};
        if (_carry && _game->hud) _game->hud->note("You still have the relay: any road vehicle will do", 5);
    }
    // _at_goal ignores height, so a bridge over the ring would count without the second test.
    const bool inside = _at_goal() && std::abs(_player().y - (goal->position.y - 1.5f)) < 2;
    const bool stands = car && std::abs(car->spd) < STANDS;
    if (inside && car && std::abs(car->spd) < STOPS && _crew_waits) _crew_waits.get()->come(*_game->player->car.get());
    // Goes back to zero when he moves or leaves the ring, so the 1.2 s must be in one piece. At
    // 0.6 s the text below shows 50%.
    _radio_stop_t = inside && stands ? _radio_stop_t + dt : 0;
    if (_radio_stop_t >= LOADS) return _brings = {}, _next(), "";
    if (!inside) {
        if (stands) _point_to_ring(*car, dt);
        return std::string(s.txt);
    }
    const std::string work = s.t == "relay_pickup" ? "Loading relay" : "Broadcast crew unloading";
    return stands ? work + format("... %d%%", int(100 * _radio_stop_t / LOADS)) : work + " — stop your road vehicle";
}

std::string Missions::_goto(const MissionStep& s, float) {
    if (step_ > 0 && M[size_t(cur)].steps[size_t(step_) - 1].t == "steal") {       // he comes with what he has stolen, or not at all
        constexpr float BESIDE = 12;             // m from the goal
        const Car* const car = _brings.get();
        if (is_lost(car)) return _fail("Your transport was destroyed"), "";
        const Vec3 to = _pos(s.at);
        // Away from the stolen car the beam leads back to it and the step can't end. Once the car
        // is within 12 m of the goal he may walk the rest. _at_goal measures from the beam, so the
        // beam is put back on the goal before that test.
        if (_game->player->car.get() != car && length(level(car->position - to)) > BESIDE) return _show_goal(car->position, 2.5f), std::string(s.txt);
        _show_goal(to);
    }
    if (_at_goal()) {
        if (_carry && _game->hud) _game->hud->note("Got it!", 2);
        _next();
    }
    return std::string(s.txt);
}

std::string Missions::_escort(const MissionStep& s, float) {
    const Gangster* const client = _vip.get();
    const std::string text(s.txt);
    if (!client) return _fail("The client didn't make it"), text;
    if (client->dead || client->hp <= 0) return _fail("The client was hit"), text;
    if (length(level(client->position - _player())) > 45) return _fail("You left the client behind"), text;
    // Returns before the goal is tested, so arriving without him doesn't count. Getting more than
    // 45 m away from him has already failed the mission above.
    if (_game->player->car && !client->rides()) return "Wait for the client to get in";
    if (_at_goal() && length(level(client->position - _escort_to)) < 14) _next();
    return text;
}

std::string Missions::_checkpoints(const MissionStep& s, float) {
    const std::string text = std::string(s.txt) + format("  (%d left)", int(_cps.size()));
    if (!_at_goal()) return text;
    _cps.erase(_cps.begin());
    _thank();
    if (Sfx::I) Sfx::I->play_ui("slowmo_in", -14, 2);
    if (_cps.empty()) _next();
    else _show_goal({_cps[0].x, _world->ground_base(_cps[0].x, _cps[0].y), _cps[0].y});
    return text;
}

// Attackers, victims or a boss: they come when he is near enough to meet them.
std::string Missions::_fight(const MissionStep& s, float) {
    const bool boss = s.t == "boss";
    const std::string_view gang = s.gang.empty() ? "Downtown Calvessa" : s.gang;
    if (!_sent) {
        if (!StreetLife::I || length(level(_player() - _kill_at)) >= (boss ? 70 : 75)) return "Go to the marked area";
        _sent = true;
        const Vec3 from = _out_of_sight(_kill_at);
        if (boss) {
            _crew = StreetLife::I->spawn_crew(from, gang, 1, true, true, {"smg"});
        } else {                                 // from two sides
            // With n = 5 the first group has 3 and the second 2. The weapons are turned by 3 % 2 =
            // 1, so pistol, smg, pistol goes on with smg, pistol. The list mustn't be empty, or
            // the remainder divides by zero.
            const int half = s.n / 2;
            _crew = StreetLife::I->spawn_crew(from, gang, s.n - half, true, true, s.weapons);
            std::vector<std::string> others = s.weapons;
            std::rotate(others.begin(), others.begin() + (s.n - half) % std::ssize(others), others.end());
            const auto rest = StreetLife::I->spawn_crew(_out_of_sight(_kill_at, from), gang, half, true, true, others);
            _crew.insert(_crew.end(), rest.begin(), rest.end());
        }
        goal->visible = false;
        if (boss) {
            for (Gangster* one : alive(_crew)) one->max_hp = one->hp = s.hp;
            if (BulletTime::I) BulletTime::I->auto_(2);
            if (_game->hud) _game->hud->note("BULLET TIME — finish him", 3);
        }
    }
    int left = 0;
    const Gangster* last = nullptr;
    // Bodies can still be in the list, so the dead are left out. A crew that came out empty counts
    // as beaten and ends the step in the same frame.
    for (const Gangster* one : alive(_crew))
        if (!one->dead) ++left, last = one;
    if (left == 0) {
        if (_game->hud) _game->hud->note(boss ? "Lieutenant down" : "Area clear", 2.5f);
        _next();
        return std::string(s.txt);
    }
    if (!boss) return std::string(s.txt) + format("  (%d left)", left);
    if (BulletTime::I && !BulletTime::I->slow() && length(last->position - _player()) < 25) BulletTime::I->auto_(1.4f);
    return std::string(s.txt) + format("  (HP %d)", int(last->hp));
}

std::string Missions::_heat(const MissionStep& s, float) {
    // With n = 2 this passes 2.4 and 2. It comes before _next, because setting up an escape step
    // reads the stars to decide on its hint.
    _game->crime.add_crime(float(s.n) * 1.2f, s.n, true);
    _next();
    return "";
}

std::string Missions::_escape(const MissionStep&, float) {
    const int stars = _game->crime.wanted;
    if (stars == 0) _next();
    return format("Lose the police (%d stars)", stars);
}

std::string Missions::_weapon(const MissionStep& s, float) {
    const Player& player = *_game->player;
    if (player.has_weapon(s.w) || (!s.alt.empty() && player.has_weapon(s.alt))) {
        if (_game->hud) _game->hud->note("Armed. Let's go.", 2);
        _next();
    }
    return text_of(s, "Get a weapon");
}

// He waits at the kerb until somebody comes after him, so that whoever is on foot can find one, too.
std::string Missions::_hunt(const MissionStep& s, float dt) {
    Car* const car = target_car.get();
    if (!is_lost(car)) {
        // He flees from a player in a car at whatever distance, from one on foot within 25 m, and
        // after damage. Once made, the flight goes on even if the player gets out again.
        const bool comes = _game->player->car || length(car->position - _player()) < NOTICES || car->hp < whole(s);
        if (comes && !_flight) _flight = std::make_unique<Flight>(*_game, *car);
        if (_flight) _flight->step(dt);
        _show_goal(car->position, 2.5f);
        return std::string(s.txt);
    }
    if (_game->hud) _game->hud->note("Target destroyed", 2.5f);
    _next();
    return std::string(s.txt);
}
