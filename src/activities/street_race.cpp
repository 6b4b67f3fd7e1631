// A street race: four on the grid, three of them driven by somebody else.
#include "activities/missions.h"
#include "activities/side_content.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "frontend/hud_pen.h"
#include "player/player.h"
#include "rules/mission_route.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

struct RivalDef { const char *name, *kind; Color paint; float top; };            // m/s
// The order is also the order on the grid, from slot 1 to 3. The note in _start_race spells out
// these names and the first prize, so they have to be changed together.
constexpr RivalDef RIVALS[] = {
    {"Viper", "wedge", {0.1f, 0.85f, 0.35f}, 33},
    {"Candy", "coupe", {1, 0.45f, 0.75f},    31.5f},
    {"Sonny", "gt",    {0.25f, 0.45f, 1},    30},
};
// _finish limits the place to the length of this list, so the last prize also goes to anyone
// placed behind it.
constexpr int PRIZES[] = {2500, 1000, 400, 100};             // dollars, by place
constexpr const char *PLACES[] = {"1ST", "2ND", "3RD", "4TH"}, *ORDINALS[] = {"1st", "2nd", "3rd", "4th", "5th"};
constexpr float PANEL = 340;                     // units wide
constexpr float GRID_HOLDS = 2.5f;               // s after the start in which nobody cuts in

}  // namespace

// Takes the race's marks off but leaves ai.racing as it is, which is what lets _roll_out drive the
// car on afterwards.
void SideContent::_let_go(Car& car) {
    car.unmark(marks::RACE_RIVAL), car.unmark(marks::KEEP_CREW);
    car.mark(marks::DYN);
}

// Whoever drives where they will line up goes round the block.
void SideContent::_clear_grid() {
    const Vec2 first = _course().slot_point(0);
    for (Car* car : alive(_game->cars)) {
        // The rivals and the player's own car belong on the grid, and cars that nobody drives
        // through traffic are left where they are.
        if (car->mode != "ai" || car->has_mark(marks::RACE_RIVAL) || car == _game->player->car.get()) continue;
        bool in_way = false;
        for (int slot = 0; slot < 4; ++slot) in_way |= length(_course().slot_point(slot) - xz(car->position)) < 7;
        // A lane is looked for only if the car is within 7 units of one of the four slots. If none
        // is found, the car stays.
        const World::Lane lane = in_way ? _world->random_lane(first, 90, 200, 20) : World::Lane{};
        if (lane) car->clear_occ(), car->ai_respawn_lane(lane.edge, lane.dir, lane.at);
    }
}

// The player must be sitting in a car, for it is used without a test. The race number is set
// first, because _course() takes no argument and has to know which race is meant.
void SideContent::_start_race(int which) {
    race = which, race_cp = 0;
    if (Missions::I) Missions::I->hush();
    // Starts at 3.5 so that the course's name can be read for a while before the numbers come.
    _race_t = _player_prog = 0, _count_t = 3.5f;
    _finish_order.clear();
    _place = 1;
    const RaceCourse& course = _course();
    const auto on_grid = [&](int slot) {
        const Vec2 p = course.slot_point(slot);
        return Vec3{p.x, _world->ground_base(p.x, p.y), p.y};
    };
    Player& player = *_game->player;
    Car& his = *player.car.get();
    his.position = on_grid(0) + UP * 0.05f;
    his.heading = course.heading_at(course.slots[0].first);
    his.rotation = {0, his.heading, 0};
    // Without this he would slide off the grid with the speed and spin he arrived with.
    his.spd = his.lat = his.yaw_w = 0;
    his.moved();
    // The car has jumped to the grid, so its driver has to be moved to the seat's new place as
    // well.
    player.set_world(his.seat_for(*player.hum));
    player.cam_yaw = his.heading + PI;           // he sees the road that he is about to race on
    _clear_grid();
    _rivals.clear();
    for (int k = 0; k < 3; ++k) {
        const RivalDef& def = RIVALS[k];
        const auto& [point, left] = course.slots[size_t(k) + 1];
        Car* const car = _game->traffic._add_car(on_grid(k + 1), course.heading_at(point), def.paint, "parked", def.kind);
        car->mark(marks::RACE_RIVAL), car->mark(marks::KEEP_CREW);
        car->ai = {};
        // Lane, its length and the index k belong together: the length must be that of the copied
        // lane, and k must point into it.
        car->ai.seg = course.lane, car->ai.lane_n = int(course.lane.size()), car->ai.k = point;
        car->ai.speed = 0;
        // The lane after the finish, so that a rival who has crossed the line has somewhere to go
        // on to.
        const World::Lane next = _world->next_lane(course.end_e.first, course.end_e.second);
        car->ai.next_e = next.edge, car->ai.next_dir = next.dir;
        car->ai.off_c = car->ai.off_t = left;
        car->ai.racing = true;
        _rivals.push_back({car, def.name, def.top, course.lcum[size_t(point)], false, false, {*_game, course}});
    }
    // Without a HUD the method ends here, so anything the race itself needs has to stand above
    // this line.
    if (!_game->hud) return;
    _game->hud->banner(course.name, 2.5f);
    _game->hud->note("Street race vs Viper, Candy & Sonny – win for $2500", 4);
}

void SideContent::_race(float dt) {
    const Car* const his = _game->player->car.get();
    if (!his) return _over("You left the car");
    // The rivals move before the player's checkpoint is looked at. If both cross the line in the
    // same step, the rival is placed ahead.
    _drive_rivals(dt);
    if (_count_down(dt)) return;
    _race_t += dt;
    _follow_player();
    const RaceCourse& course = _course();
    _marker->position = course.cps[size_t(race_cp)] + UP * 2;
    _marker->visible = true;
    if (length(level(his->position - course.cps[size_t(race_cp)])) < 10) {
        // If he came to the checkpoint by a way that _follow_player couldn't match to the course,
        // his progress catches up here.
        _player_prog = std::max(_player_prog, course.cpd[size_t(race_cp)]);
        if (Sfx::I) Sfx::I->play_ui("slowmo_in", -14, 2);
        // After the last checkpoint race_cp is one past the end, and _finish has closed the race,
        // so nothing below may run any more.
        if (++race_cp == int(course.cps.size())) return _finish();
    }
    _place = 1;
    bool anybody = false;
    for (const Rival& one : _rivals) {
        anybody |= !one.done && !one.dnf;
        // Adds one for each rival who is home or further on. With one home, one ahead and one out
        // of the race, he is third.
        _place += !one.dnf && (one.done || one.prog > _player_prog);
    }
    // With a par of 60 s the race is called off after 108 s, or after 78 s once no rival is on the
    // road.
    if (_race_t > 1.8f * course.par || (!anybody && _race_t > 1.3f * course.par)) return _over("Too slow - the others went home");
    if (_game->hud) _game->hud->mission = course.name + "  -  follow the yellow checkpoints";
}

bool SideContent::_count_down(float dt) {
    if (_count_t <= 0) return false;
    const int before = int(std::ceil(_count_t));
    _count_t -= dt;
    // Holds his car still in every step of the countdown, however much he accelerates.
    _game->player->car.get()->spd = 0;
    const int now = std::max(int(std::ceil(_count_t)), 0);
    // The banner changes when the rounded-up number does: going from 4 to 3 shows nothing, then
    // come 2, 1 and GO!. The step that shows GO! still returns true, so the race clock starts with
    // the next one.
    if (now != before && before <= 3) {
        if (_game->hud) _game->hud->banner(now == 0 ? "GO!" : std::to_string(now), 0.9f);
        if (Sfx::I) now == 0 ? Sfx::I->play_ui("pickup", -8, 1.6f) : Sfx::I->play_ui("slowmo_in", -8);
    }
    if (_game->hud) _game->hud->mission = _course().name + " - get ready";
    return true;
}

// How far he has come, and never by way of a street that only runs beside.
void SideContent::_follow_player() {
    const RaceCourse& course = _course();
    const Vec3 at = _game->player_world_pos();
    // If no piece of the course is nearer than 45, he keeps the progress he had. Otherwise it may
    // also go down, when he turns back.
    float least = 45, found = _player_prog;
    for (size_t i = 0; i + 1 < course.path.size(); ++i) {
        // Looks only from 40 behind to 160 ahead of his last progress. At 500, pieces that end
        // before 460 or begin after 660 are left out, so another part of the course close by can't
        // make him jump ahead.
        if (course.cum[i + 1] < _player_prog - 40 || course.cum[i] > _player_prog + 160) continue;
        const Vec2 a = course.path[i], b = course.path[i + 1];
        const Vec3 q = closest_on_segment(level(at), {a.x, 0, a.y}, {b.x, 0, b.y});
        if (const float far = length(q - level(at)); far < least) least = far, found = course.cum[i] + length(xz(q) - a);
    }
    _player_prog = found;
}

void SideContent::_drive_rivals(float dt) {
    const RaceCourse& course = _course();
    // Rivals are measured along their lane, the player along the course's path. With a path of
    // 1000 and a lane of 1040 up to the finish, 520 on the lane counts as 500, so both can be
    // compared.
    const float scale = course.len / course.lcum[size_t(course.home)];
    for (Rival& rival : _rivals) {
        if (rival.done || rival.dnf) continue;
        Car* const car = rival.car.get();
        if (!car || car->burnt || car->mode == "wreck" || car->fire_node || !car->ai.racing) {
            // Set once and tested at the top of the loop, so the note appears a single time and he
            // no longer counts for the placing.
            rival.dnf = true;
            if (car) _let_go(*car);
            if (_game->hud) _game->hud->note(rival.name + " is out of the race!", 2.5f);
            continue;
        }
        if (_count_t > 0) {
            car->spd = 0;
            continue;
        }
        const int k = std::clamp(car->ai.k, 0, int(course.lane.size()) - 1);
        rival.prog = course.lcum[size_t(k)] * scale;
        if (k >= course.home) {
            rival.done = true;
            _finish_order.push_back(rival.name);
            _let_go(*car);
            // A copy goes to _home, where _roll_out drives it on; the entry in _rivals stays,
            // because the placing still counts him.
            _home.push_back(rival);
            if (_finish_order.size() == 1 && _game->hud) _game->hud->note(rival.name + " crossed the line first!", 3);
        } else {
            _drive(rival, *car, dt);
        }
    }
}

// He waits a little for a player behind him, and hurries after one who is ahead.
void SideContent::_drive(Rival& rival, Car& car, float dt) {
    const float lead = rival.prog - _player_prog;
    // With a lead of 99 or more he drops to 78 percent of his top speed, and 75 or more behind he
    // rises to 125 percent. For Viper's 33 m/s that is about 25.7 and 41.3; with a lead of 45 it
    // is 29.7.
    const float haste = lead > 0 ? 1 - std::min(lead / 450, 0.22f) : 1 + std::min(-lead / 300, 0.25f);
    rival.mind.drive(car, rival.top * haste, _race_t < GRID_HOLDS, dt);
}

// Whoever has crossed the line brakes on the street behind it, and stays there; so do the others when the race is over.
void SideContent::_roll_out(float dt) {
    // The test also does the driving: it is called once for every car, and true takes that car off
    // the list.
    std::erase_if(_home, [&](Rival& rival) {
        Car* const car = rival.car.get();
        if (!car || car->mode != "ai" || !car->ai.racing) return true;
        rival.mind.drive(*car, rival.top, false, dt);
        // Near the end of the lane he is parked even if he still moves, before the points to
        // follow run out.
        const bool stands = car->spd < 0.5f || car->ai.k >= int(car->ai.seg.size()) - 3;
        if (stands) car->mode = "parked";
        return stands;
    });
}

void SideContent::_finish() {
    const RaceCourse& course = _course();
    // Those who came in earlier are already in the list, so its length gives his place. With two
    // rivals home it is 3, the index is 2 and he earns $400.
    _finish_order.push_back("YOU");
    const size_t place = std::min(_finish_order.size(), std::size(PRIZES)) - 1;
    _game->player->earn(PRIZES[place]);
    const auto known = _best.find(course.name);
    // The first time on a course is a record too. The file is written only when there is a new
    // one.
    const bool record = known == _best.end() || _race_t < known->second;
    if (record) _best[course.name] = _race_t, _save();
    if (_game->hud) {
        _game->hud->banner((place == 0 ? "YOU WIN!  " : std::string(PLACES[place]) + " PLACE  ") + format("%.1f s", double(_race_t)), 4.5f);
        _game->hud->note(format("+$%d%s", PRIZES[place], record ? "   NEW BEST TIME!" : ""), 4);
    }
    if (Sfx::I) Sfx::I->play_ui("pickup", -4, place == 0 ? 1 : 0.8f);
    // An empty reason clears up without a note. It comes last because it resets the race number.
    _over("");
}

void SideContent::_over(const std::string& why) {
    if (!why.empty() && _game->hud) _game->hud->note("Race over: " + why, 3);
    if (_game->hud) _game->hud->mission.clear();
    race = -1;
    _marker->visible = false;
    for (const Rival& rival : _rivals) {
        Car* const car = rival.car.get();
        // Whoever has finished was put into _home when he crossed the line, and must not be driven
        // twice.
        if (!car || rival.done) continue;
        _let_go(*car);
        if (car->mode == "parked") car->coast_t = 1;
        _home.push_back(rival);                  // he races on to the finish
    }
    _rivals.clear();
}

Vec3 SideContent::race_target() const {
    if (!busy()) return NOWHERE;
    // After the last checkpoint race_cp would point past the end, so it is held at the last one.
    return _count_t > 0 ? _course().cps[0] : _course().cps[std::min(size_t(race_cp), _course().cps.size() - 1)];
}

std::vector<Vec2> SideContent::race_path_ahead() const {
    if (!busy()) return {};
    // Begins at the checkpoint he passed last, not at his car: with race_cp at 2, from the
    // distance of checkpoint 1.
    return MissionRoute::_slice(_course().path, race_cp > 0 ? _course().cpd[size_t(race_cp) - 1] : 0, _course().len);
}

std::span<const Vec3> SideContent::checkpoints_ahead() const {
    if (!busy()) return {};
    // Leaves out the checkpoint he is heading for, which race_target gives. The span looks into
    // the course's own list, so it mustn't be kept longer than that; at the last checkpoint it is
    // empty.
    return std::span(_course().cps).subspan(std::min(size_t(race_cp) + 1, _course().cps.size()));
}

std::vector<SideContent::Dot> SideContent::rivals_on_map() const {
    std::vector<Dot> dots;
    for (const Rival& rival : _rivals)
        if (const Car* const car = rival.car.get(); car && !rival.dnf) dots.push_back({xz(car->position), car->paint});
    return dots;
}

// In the middle, or left of health and money.
float SideContent::panel_left(const HudPen& pen) {
    const float screen = pen.screen.x / pen.s;
    // In units, not pixels. 1920 wide puts it in the middle, at 790; from 1320 downwards the 490
    // kept free on the right push it left, so 1200 gives 370 and not 430.
    return std::min((screen - PANEL) / 2, screen - 490 - PANEL);
}

void SideContent::draw_hud(const HudPen& pen) const {
    if (!busy()) return;
    const float s = pen.s, wide = PANEL * s, x = panel_left(pen) * s;
    pen.canvas.rect({{x, 20 * s}, {wide, 74 * s}}, {0, 0, 0, 0.55f}, 6 * s);
    pen.neon({x, 94 * s}, wide);
    // Rivals who are out stay in the list until the race ends, so this number doesn't shrink on
    // the way.
    const int racers = int(_rivals.size()) + 1;
    if (_count_t > 0) return pen.text({x, 66 * s}, format("GRID  •  %d RACERS", racers), 30, pen.GOLD, Align::CENTER, wide);
    const Color color = _place == 1 ? Color{0.4f, 1, 0.5f} : _place == 2 ? pen.GOLD : Color{1, 0.55f, 0.45f};
    pen.text({x + 20 * s, 74 * s}, format("%s/%d", ORDINALS[std::clamp(_place, 1, 5) - 1], racers), 44, color);
    // 83.4 s reads 1:23.4, and the format pads short seconds, so 65.2 s reads 1:05.2.
    const int minutes = int(_race_t / 60);
    pen.text({x + 200 * s, 52 * s}, format("CP %d/%d", race_cp, int(_course().cps.size())), 24, pen.WHITE);
    pen.text({x + 200 * s, 80 * s}, format("%d:%04.1f", minutes, double(_race_t - 60 * float(minutes))), 24, pen.WHITE);
}
