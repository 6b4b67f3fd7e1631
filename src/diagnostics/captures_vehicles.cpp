// Vehicles side by side, people in their seats, scripted drives and flights, and what blows up.
#include "diagnostics/capture.h"

#include "activities/collectibles.h"
#include "activities/mission_table.h"
#include "activities/missions.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "diagnostics/cost.h"
#include "diagnostics/dummies.h"
#include "diagnostics/unattended.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "rules/projectiles.h"
#include "rules/shots.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"

#include "platform/body.h"
#include "platform/event.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr Color PINK{1, 0.23f, 0.42f}, TEAL{0.18f, 0.77f, 0.71f}, YELLOW{1, 0.82f, 0.25f};

using unattended::text;

// Sends a single edge of a key, so a full keystroke takes two calls, one with true and one with
// false. A key that has been pressed counts as held until the matching release is sent.
void tap(Key key, bool down) { input::send({.kind = Event::KEY, .key = key, .pressed = down}); }

// ---- on foot

Task on_the_move(Capture& c) {                   // batswing, runbare, walkgun, walkpistol, walkbare
    // Five captures share this scene and the name decides the rest: batswing takes weapon slot 1,
    // walkgun 8, walkpistol 2, and the two bare-handed ones slot 0. A new name without its own
    // case walks with slot 0.
    arm(c);
    Player& player = *c.game.player;
    const bool runs = c.name == "runbare", swings = c.name == "batswing";
    player.select_weapon(swings ? 1 : c.name == "walkgun" ? 8 : c.name == "walkpistol" ? 2 : 0);
    player.shot_fwd = !swings, player.force_sprint = runs;
    // Forward for the player is the camera yaw plus half a turn, the same convention by which the
    // street scenes set cam_yaw to the heading plus PI.
    const Vec3 p = player.position, f = C::fwd(player.cam_yaw + PI), s = cross(UP, f);
    // The camera is placed once from the starting position and doesn't follow. The runner covers
    // more ground, so both the eye and the target are moved 6 m ahead along his path.
    if (runs) c.look(p + s * 6 + f * 6 + UP * 1.2f, p + f * 6 + UP, 45);
    else c.look(p + s * (swings ? 6 : 6.5f) + UP * 1.2f, p + UP, 45);
    for (; c.frame < c.last; co_await next_frame())
        if (swings && c.frame % 15 == 0) player.force_fire = true;
    // The bat swinger isn't told to walk, so he passes without moving. The others must end more
    // than half a metre from where they began, height left out.
    c.expect(swings || length(level(player.position - p)) > 0.5f, "he stays where he is");
}

// He sprints down a street at a wall 9 m ahead, and each frame is watched for a vault. At frame
// 110 he must be beyond the wall and is then sent into a slide, so the capture has to last well
// past that frame to show both moves.
Task parkour(Capture& c) {
    Player& player = *c.game.player;
    const Capture::Street s = c._road_view(c.start());
    c.stand(s.at, s.heading());
    c.clear(s.at, 60, 60);
    player.cam_yaw = s.heading() + PI;
    player.shot_fwd = player.force_sprint = true;
    const Vec3 d{s.way.x, 0, s.way.y}, r = right_of(d), foot = c.ground(s.at + s.way * 9);
    Body* const wall = c.game.add<Body>("Wall");
    // The box is centred on its body, so raising it by half its height of 1 puts its underside on
    // the ground. Solid and mesh get the same measurements, so he meets the wall where it is
    // drawn.
    wall->position = foot + UP * 0.5f;
    wall->rotation = {0, s.heading(), 0};
    wall->add_shape("", Solid::box({3, 1, 0.4f}));
    wall->add<Visual>()->mesh = Mesh::box({3, 1, 0.4f});
    bool vaulted = false;
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 p = player.position;
        c.look(p + r * 2.6f - d * 4.8f + UP * 1.9f, p + d * 0.5f + UP * 0.9f);
        // Kept as a latch, because the vault is long over when the check after the loop asks for
        // it.
        vaulted |= player.vault_t >= 0;
        // The offset from the foot of the wall is projected on the running direction: 2 m beyond
        // gives +2, 2 m short gives -2. The slide starts whether or not the check passes.
        if (c.frame == 110) c.expect(dot(p - foot, d) > 0, "the wall has stopped him"), player.start_slide();
        if (c.frame % 3 == 0) co_await c.save(format("pk_%03d.png", c.frame));
    }
    c.expect(vaulted, "he doesn't leap over the wall");
}

// Films the player running down a street while gathering how far apart his legs are, and the same
// for pedestrians nearby as a yardstick. The averages are printed at the end, but only the
// player's ankles are checked.
Task runs_by(Capture& c) {                           // --front, --sprint
    Player& player = *c.game.player;
    const Capture::Street s = c._road_view(c.start());
    c.stand(s.at, s.heading());
    c.clear(s.at, 60);
    player.shot_fwd = true, player.force_sprint = run::flag("--sprint");
    // Measuring has to be switched on for each pose whose legs_w is read below. The player's is
    // done once here, the pedestrians' inside the loop, since new ones may turn up during the run.
    player.hum->pose->measure_on = true;
    const Vec3 d{s.way.x, 0, s.way.y}, r = right_of(d);
    // One sample holds ankles in x, knees in y and hips in z, as the report below prints them. The
    // maximum follows the ankles alone.
    struct Legs {                                // m apart
        Vec3 sum;
        float most = 0;
        int n = 0;
        void add(Vec3 w) { sum += w, most = std::max(most, w.x), ++n; }
        // With no samples the divisor becomes 1 and the mean is zero, so the report can be printed
        // even when no pedestrian qualified.
        Vec3 mean() const { return sum / float(std::max(n, 1)); }
    } his, theirs;
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 p = player.position;
        // Set again each frame so that he keeps to the line of the street.
        player.cam_yaw = s.heading() + PI;
        if (run::flag("--front")) c.look(p + d * 4.6f + UP * 0.9f, p + UP * 0.8f);
        else c.look(p + r * 4.2f + d + UP * 1.1f, p + UP * 0.95f + d * 0.4f);
        for (const Ped* one : alive(c.game.peds)) {
            PoseMod* const pose = one->hum ? one->hum->pose : nullptr;
            if (!pose || one->dead) continue;
            pose->measure_on = true;
            // Counts only pedestrians who are really walking, in sight and within 60 m. A hip
            // width of zero is left out, as it would drag the mean down. The first 25 frames are
            // skipped here and for the player, so the start from standing doesn't colour the
            // figures.
            if (c.frame > 25 && one->hum->speed > 0.8f && one->hum->in_sight() && length(one->position - p) < 60 && pose->legs_w.z > 0) theirs.add(pose->legs_w);
        }
        if (c.frame > 25) his.add(player.hum->pose->legs_w);
        // The sampling above runs each frame; only the printed line is thinned to one frame in
        // five.
        if (c.frame % 5) continue;
        const Vec3 torso = player.hum->pose->_wpos("Neck") - player.hum->pose->_wpos("Hips");
        constexpr double DEGREES = 180 / double(PI);
        // The torso angle comes from the line from hips to neck: its share along the heading
        // against its height. Upright gives 0; 0.1 m forward over 0.5 m of height gives about 11
        // degrees, and leaning back turns it negative.
        say("LEAN f=%d spd=%.2f lean_x=%.1fdeg lean_z=%.1fdeg torso=%.1fdeg", c.frame, double(length(level(player.velocity))), double(player.hum->rotation.x) * DEGREES,
            double(player.hum->rotation.z) * DEGREES, double(std::atan2(dot(torso, C::fwd(player.heading)), torso.y)) * DEGREES);
    }
    const Vec3 own = his.mean(), others = theirs.mean();
    say("LEGS char=%s ankles avg=%.3f max=%.3f knees avg=%.3f hips=%.3f | peds n=%d ankles avg=%.3f max=%.3f hips=%.3f", player.hum->kind.c_str(), double(own.x), double(his.most),
        double(own.y), double(own.z), theirs.n, double(others.x), double(theirs.most), double(others.z));
    // The sample count is part of the check because an empty mean is 0 and would otherwise pass as
    // a narrow stance.
    c.expect(his.n > 0 && own.x < 0.25f, "his ankles are %.2f m apart", double(own.x));
}

// ---- line-ups

Task line_up(Capture& c) {                       // aircraft, vehicles, carshow_KIND[_rear]
    // Three kinds of still picture: a row of craft, a row of vehicles, or one car seen from the
    // front or the rear. Each branch parks its models, puts the player out of the way, sets the
    // camera once and ends.
    const Vec2 s = c.start();
    const Vec3 at = c.world->start_pos;
    if (c.name == "aircraft") {
        int i = 0;
        c.stand(s + Vec2{-25, 6}, 0);
        c.clear(s + Vec2{9, -12}, 0, 20);
        // The counter spaces the row 10.5 m apart, so the three stand at x offsets -1, 9.5 and 20.
        // The yaw of 0.6 shows some of their flanks.
        for (const auto& [kind, paint] : {std::pair{"glider", YELLOW}, {"plane", TEAL}, {"boat", PINK}}) c.park(kind, s + Vec2{-1.0f + 10.5f * float(i++), -14}, 0.6f, paint);
        co_return c.look(at + Vec3{8, 5, 4}, at + Vec3{8.5f, 1, -14});
    }
    if (c.name == "vehicles") {
        int i = 0;
        for (const std::string kind : {"moto", "bike", "ambulance", "firetruck", "taxi", "sports"}) {
            // Six vehicles 4.2 m apart run from x offset -1 to 20. Their middle is 9.5, which is
            // the x used below for the cleared area and the camera; a longer row needs those moved
            // too.
            Car* const car = c.park(kind, s + Vec2{-1 + 4.2f * float(i), -14}, 0, i < 2 ? PINK : YELLOW);
            if (kind == "ambulance" || kind == "firetruck") car->make_service(kind);
            ++i;
        }
        c.clear(s + Vec2{9.5f, -11}, 0, 16);
        c.stand(s + Vec2{-25, 6}, 0);
        co_return c.look(at + Vec3{9.5f, 4, 0}, at + Vec3{9.5f, 0.8f, -14});
    }
    const bool rear = c.name.ends_with("_rear");
    std::string kind = c.after("carshow_");
    // Cuts the five characters of "_rear", so "carshow_convertible_rear" parks a "convertible".
    if (rear) kind.resize(kind.size() - 5);
    const Vec2 there = s + Vec2{4, 4};
    c.clear(there, 25, 14);
    Car* const car = c.park(kind, there, 0, {0.7f, 0.12f, 0.1f});
    car->fixed_steps = false;
    c.stand(there + Vec2{30, 30}, 0);
    // The sign of z alone picks the end of the car. The target shifts 8 percent the same way,
    // about 0.42 m towards the camera.
    const float z = rear ? -5.2f : 5.2f;
    c.look(car->position + Vec3{3.2f, 1.5f, z}, car->position + Vec3{0, 0.55f, 0.08f * z}, 40);
}

// Six of them along the kerb: cars, night, impacts, explosion, throw
Task kerbside(Capture& c) {
    const Capture::Rig r = c._shot_road();
    // The row's line lies 1.3 m in from the edge of the road: on a road 8 m wide that is 2.7 m
    // from its middle.
    const Vec3 k = r.middle + r.side * (r.width / 2 - 1.3f);
    c.clear(xz(k), 40, 12);
    Player& player = *c.game.player;
    std::vector<Car*> cars;
    // The throwing scene needs open ground and leaves the list of cars empty, so code that indexes
    // it must stay in branches the throw doesn't reach.
    if (c.name != "throw") {
        constexpr std::pair<const char*, Color> ROW[] = {{"convertible", PINK}, {"sedan", TEAL}, {"sports", YELLOW}, {"taxi", YELLOW}, {"police", {0, 0, 0}}, {"van", {0.96f, 0.95f, 0.87f}}};
        for (int i = 0; i < 6; ++i) {
            // Steps of 6.2 m from -15.5 place the six evenly about the middle, at -15.5, -9.3,
            // -3.1, 3.1, 9.3 and 15.5. The indices used below follow this order: 2 is the sports
            // car, 3 the taxi, 4 the police car.
            const Vec3 at = k + r.way * (-15.5f + 6.2f * float(i));
            cars.push_back(c.park(ROW[i].first, xz(at), heading_of(-r.way), ROW[i].second));
        }
        cars[4]->make_police();
        if (c.name == "explosion") cars[2]->hp = 18;
    }
    if (c.name == "night") {                     // driving, as far as their lamps know
        c.look({-33, 1.7f, -40}, {-36, 4, 30});
        for (Car* car : cars) car->mode = "ai_shot";
        c.hour(21.5f);
    }
    if (c.name == "cars") c.look(k - r.way * 18 - r.side * 5.5f + UP * 1.5f, k + r.way * 2 + UP * 0.7f);
    if (c.name == "explosion") {
        c.look(k - r.way * 20 - r.side * 6 + UP * 2.2f, k + r.way * 3 + UP * 2);
        // The blast is held back until two frames before the end, so the picture catches it while
        // it is fresh. Emptying the taxi's health and marking it INSTANT come together, and two
        // frames later it must be a wreck.
        co_await c.until(c.last - 2);
        cars[3]->hp = 0;
        cars[3]->mark(marks::INSTANT);
        co_await next_frame(2);
        c.expect(cars[3]->mode == "wreck", "the taxi is no wreck but \"%s\"", cars[3]->mode.c_str());
    }
    if (c.name == "throw") {
        c.look(k - r.way * 14 - r.side * 9 + UP * 3.5f, k + UP);
        arm(c);
        c.stand(xz(k - r.way * 4), r.way.x == 0 && r.way.z == 0 ? 0 : heading_of(r.way));
        // Three throws follow by two routes: a grenade and a molotov launched straight through
        // boom with given velocities, and one more molotov through the player's projectiles.
        co_await c.until(3);
        player.select_weapon(5);
        c.game.boom->throw_("grenade", player.position + UP * 1.5f, r.way * 7 + UP * 4, &player);
        c.game.boom->throw_("molotov", player.position + UP * 1.5f, r.way * 6 + UP * 3, &player);
        c.game.projectiles.throw_item(player, "molotov");
    }
    if (c.name != "impacts") co_return;
    c.look(k - r.way * 14 - r.side * 4.5f + UP * 1.7f, k + UP);
    // Shots are fired only four frames before the end, so that sparks and dust are still in the
    // air when the picture is taken.
    co_await c.until(c.last - 4);
    const Vec3 from = k - r.way * 6 - r.side * 9 + UP * 1.5f;
    int met = 0;
    // Five shots each go at cars 1 to 3, the sedan, the sports car and the taxi. The aim is
    // scattered at random, so the check below asks for 11 hits of 15 and not for all of them.
    for (size_t i = 0; i < 3; ++i)
        for (int shot = 0; shot < 5; ++shot) {
            const Vec3 at = cars[i + 1]->position + Vec3{luck.uniform(-0.8f, 0.8f), luck.uniform(0.4f, 1.3f), 0};
            // The ray runs half as far again as the aimed point: 9 m away means 13.5 m of ray. A
            // point just short of the bodywork can thus still end in a hit. Only the car layer is
            // tested.
            if (const Hit hit = physics::ray(from, from + (at - from) * 1.5f, C::L_CAR)) on_shot(player, from, hit.point, hit, 10), ++met;
        }
    c.expect(met > 10, "%d of 15 shots met a car", met);
    int walls = 0;
    for (int shot = 0; shot < 10; ++shot) {
        // These shots cross the road towards the near kerb's side and fan out along it, tilted
        // mostly upwards to find house fronts. What lies there varies with the street, so a single
        // hit is enough.
        const Vec3 way = r.side * 60 + r.way * luck.uniform(15, 80) + UP * luck.uniform(-1, 4);
        if (const Hit hit = physics::ray(from, from + way, C::L_WORLD)) c.game.fx->impact_surface(hit.point, hit.normal, "concrete"), ++walls;
    }
    c.expect(walls > 0, "no shot met a wall");
    c.game.fx->muzzle({{{1, 0, 0}, UP, unit(k - from)}, from}, true);
}

// ---- in their seats

Task seated(Capture& c) {                        // incar[_KIND][_lean], mount_KIND_SHARE
    // Everything is read from the name: "incar_moto_lean" gives a leaning moto, a plain "incar" a
    // sedan, and "mount_moto_0.5" a moto with the rider halfway through getting on. Without a
    // number the share is 1.
    const bool mounts = c.name.starts_with("mount_"), leans = c.name.ends_with("_lean");
    std::string kind = mounts ? c.after("mount_") : c.name.size() > 6 ? c.after("incar_") : "sedan";
    if (leans) kind.resize(kind.size() - 5);
    const size_t line = kind.find('_');
    const float share = mounts && line != std::string::npos ? std::strtof(kind.c_str() + line + 1, nullptr) : 1;
    kind = kind.substr(0, line);
    const Vec2 at = c.start() + Vec2{4, 4};
    c.clear(at, 12, 6);
    Player& player = *c.game.player;
    Car* const car = c.park(kind, at, 0, PINK);
    const Vec3 p = car->position;
    if (mounts) {
        c.stand(at + Vec2{1.6f, 0}, 0);
        player.enter_car(car);
        c.look(p + Vec3{5.5f, 1.5f, 1.5f}, p + Vec3{0.4f, 0.9f, 0}, 40);
        // Written anew each frame, which freezes getting in at the wanted share. At 0.5 half of
        // the duration is left, and at 1 only 0.0001, so the timer is held just short of zero.
        for (; c.frame < c.last; co_await next_frame()) player.enter_t = player.enter_dur * (1 - share) + 0.0001f;
        co_return;
    }
    c.seat(*car);
    c.look(p + (leans ? Vec3{0, 1.3f, 7} : Vec3{5, 1.6f, 0}), p + UP * 0.9f, kind == "moto" || kind == "dirt" || kind == "bike" ? 40 : 60);
    // After frame 20 the lean is imposed each frame on the model and on the rider's pose by the
    // same -0.55 rad, so that the two tilt together.
    for (; c.frame < c.last; co_await next_frame())
        if (leans && c.frame > 20) car->steps = car->fixed_steps = false, car->model->rotation.z = -0.55f, player.hum->pose->ride_lean = -0.55f;
    c.expect(player.car.get() == car, "nobody sits in it");
    say("SEATCHK %s steer_z %.2f seat %s", kind.c_str(), double(car_art(kind)->wheel.z), text(car_art(kind)->seat).c_str());
    // The hips are taken from world space into the car's own space, where the seat is given, so
    // the distance doesn't depend on where the car stands. A leaning rider is shifted on purpose
    // and is exempt from the limit.
    const Vec3 off = inverse(car->world_place()) * player.hum->pose->_wpos("Hips") - car_art(kind)->seat;
    c.expect(leans || length(off) < 0.25f, "he sits %.2f m beside his seat", double(length(off)));
}

// ---- drives and flights

Car* first_of(Capture& c, std::string_view kind, bool last = false) {
    // Without the flag the first living car of the kind is kept; with it each later match replaces
    // the former, so the last one wins. When none exists, one is parked 10 m from the start.
    Car* found = nullptr;
    for (Car* car : alive(c.game.cars))
        if (car->kind == kind && (!found || last)) found = car;
    if (!found) found = c.park(std::string(kind), c.start() + Vec2{0, 10}, 0, PINK);
    return found;
}

// Seats the player in a craft and drives it by a timetable of frame numbers, logging its state on
// the way. The name picks craft, camera, timetable and final checks. Exact names and prefixes are
// both used: "heli" alone is one scene, while anything beginning with it flies a helicopter.
Task flies(Capture& c) {                         // planefly, glidefly, helifly, helikeys, heli, boat, boatdrive, heliside, tankfire
    const auto is = [&](const char* what) { return c.name == what; };
    const bool heli = c.name.starts_with("heli"), boat = c.name.starts_with("boat");
    Car* const car = first_of(c, heli ? "heli" : boat ? "boat" : c.name.starts_with("tank") ? "tank" : is("planefly") ? "plane" : "glider", is("heli"));
    Player& player = *c.game.player;
    const Vec3 from = car->position;
    // This one is a picture of the parked machine, so it leaves before the player is seated.
    if (is("heliside")) co_return c.look(from + car->right() * 7.5f + car->fwd() * 2 + UP * 2.2f, from + UP * 1.2f);
    c.seat(*car);
    co_await next_frame(2);
    if (is("heli")) car->position.y += 25, car->spd = 25;
    if (heli) car->rotor = 1;
    Car::kind_dbg = is("planefly") || is("glidefly");
    if (is("glidefly")) car->position.y += 30, car->spd = 12;
    const float tank_yaw = car->heading + PI - 0.7f;
    float highest = 0, far = 0;
    // The pedals are static and outlive this scene. They are cleared before the loop and again
    // after it, otherwise the last input would go on working the next vehicle.
    Car::touch_in = {};
    for (; c.frame < c.last; co_await next_frame()) {
        const int f = c.frame;
        const Vec3 p = car->position;
        const float back = is("planefly") || is("glidefly") ? 16 : is("heli") ? 14 : 13;
        if (c.name.starts_with("tank")) c.look(p + car->right() * 11 + car->fwd() * 6 + UP * 4, p + UP * 1.5f + car->fwd() * 2);
        else if (is("boat")) c.look(p - car->fwd() * 11 + car->right() * 5 + UP * 4, p);
        else if (is("glidefly")) c.look(p - car->fwd() * back + car->right() * 9 + UP * 8, p + UP);            // from straight behind its sail is a line
        else c.look(p - car->fwd() * back + UP * 5, is("heli") ? p : p + UP);
        // The maxima are kept instead of the final values, so a craft that has landed or circled
        // back by the end is still credited with its climb and distance.
        highest = std::max(highest, p.y - from.y), far = std::max(far, length(level(p - from)));
        // Both get full throttle up to frame 399 and a turn after 700, but the third input,
        // between 420 and 600, is for the plane alone. A capture shorter than these frames plays
        // only the first part.
        if (is("planefly") || is("glidefly")) Car::touch_in = {f < 400 ? 1.0f : 0, f > 700 ? 0.3f : 0, is("planefly") && f > 420 && f < 600};
        // Third input from frame 11 to 49, forward from 50 to 149, then backward, with a slight
        // turn throughout.
        if (is("helifly")) Car::touch_in = {f >= 50 && f < 150 ? 1.0f : f >= 150 ? -1.0f : 0, 0.2f, f > 10 && f < 50};
        // The integer division flips the rudder each 200 frames: 0.35 for frames 0 to 199, -0.2
        // for 200 to 399.
        if (is("boatdrive")) Car::touch_in = {f > 10 ? 1.0f : 0, f / 200 % 2 == 0 ? 0.35f : -0.2f, false};
        if (is("helikeys")) {
            // Here the controls go through real key events. The first frame of each pair presses
            // and the second releases: W is held from 11 to 70, SPACE from 11 to 60 and A from 40
            // to 70, while Z is struck briefly at 75 and 105.
            if (f == 11 || f == 70) tap(Key::W, f == 11);
            if (f == 11 || f == 60) tap(Key::SPACE, f == 11);
            if (f == 40 || f == 70) tap(Key::A, f == 40);
            if (f == 75 || f == 105) tap(Key::Z, true), tap(Key::Z, false);
        }
        if (c.name.starts_with("tank")) {
            // The view is held 0.7 rad off the hull's heading each frame, so by the shot at frame
            // 96 the aim has long been steady.
            player.cam_yaw = tank_yaw, player.cam_pitch = -0.1f;
            if (f == 96) c.expect(car->tank_fire(), "the cannon isn't loaded");
        }
        const double floor = heli ? double(car->_heli_floor()) : 0;
        if (f % 60 == 0 && (is("planefly") || is("glidefly")))
            say("WTEST %s f=%d pos=(%.0f,%.1f,%.0f) spd=%.1f thr=%.2f pitch=%.2f floor=%.1f hp=%.0f", car->kind.c_str(), f, double(p.x), double(p.y), double(p.z), double(car->spd),
                double(car->thr_set), double(car->pitch_a), double(car->_heli_floor()), double(car->hp));
        if (f % 10 == 0 && is("helikeys"))
            say("KTEST f=%d pos=(%.1f,%.1f,%.1f) spd=%.1f head=%.2f floor=%.1f ts=%.2f bt=%s", f, double(p.x), double(p.y), double(p.z), double(car->spd), double(car->heading), floor,
                double(scene::time_scale), BulletTime::I && BulletTime::I->active ? "true" : "false");
        if (is("boatdrive") || is("helifly")) {
            if (f % 10 == 0)
                say("VTEST t=%d %s f=%d pos=(%.0f,%.1f,%.0f) spd=%.1f water=%s walk=%s floor=%.1f", int(scene::clock_us() / 1000), car->kind.c_str(), f, double(p.x), double(p.y), double(p.z),
                    double(car->spd), c.world->is_water(p.x, p.z) ? "true" : "false", c.world->is_walkable(p.x, p.z) ? "true" : "false", floor);
            if (f == 185 && run::flag("--perf")) tell_groups(c.game);
            // Until 30 frames before the end this goes on to the next frame; the loop's step still
            // awaits it. Then the pedals are released before the player gets out, and the loop is
            // left.
            if (f != c.last - 30) continue;
            Car::touch_in = {};
            player.exit_car();
            say("VTEST exit -> in_vehicle=%s", player.car ? "true" : "false");
            break;
        }
    }
    Car::touch_in = {};
    // Scenes that are lifted by hand at the start, heli and glidefly, aren't checked for height,
    // as they would pass without flying.
    if (is("planefly") || is("helifly") || is("helikeys")) c.expect(highest > 2, "it has risen %.1f m", double(highest));
    if (is("boatdrive") || is("planefly")) c.expect(far > 30, "it came %.1f m far", double(far));
}

Task steering(Capture& c) {                      // steertest_KIND: how sharply it turns at three speeds, on the runway, seen from above; with _legacy a two-wheeler steers like a car
    std::string kind = c.after("steertest_").empty() ? "moto" : c.after("steertest_");
    const bool legacy = kind.ends_with("_legacy");
    if (legacy) kind.resize(kind.size() - 7);
    const auto mark = std::find_if(c.world->L.marks.begin(), c.world->L.marks.end(), [](const Layout::Mark& m) { return m.k == "runway" && m.pts.size() > 1; });
    c.expect(mark != c.world->L.marks.end(), "the plan has no runway");
    // The failed check above only records the failure, so the task has to leave by itself before
    // it reads the mark.
    if (mark == c.world->L.marks.end()) co_return;
    const Vec2 a = mark->pts.front(), way = unit(mark->pts.back() - a);
    c.clear(a + way * 150, 200, 200);
    Car* const car = c.park(kind, a + way * 30, heading_of(way), PINK);
    c.seat(*car);
    // Pedals and camera are set together before each tick. Looking straight down, the usual up
    // vector would be parallel to the view, so north, -z, is given as the top of the picture.
    const auto go = [&](Pedals pedals) {
        Car::touch_in = pedals;
        c.look(car->position + UP * 30, car->position, 60, {0, 0, -1});
    };
    Car::legacy_bike_steer = legacy;
    constexpr float TICK = 1 / 60.0f, GRAVITY = 22, ROOM = 90;   // s; m/s²; m for the turn
    for (const float target : {15.0f, 25.0f, 38.0f}) {
        // Each run begins at the same spot with speed, sideways slip and turning rate at zero, so
        // nothing from the faster or slower run before it colours the result.
        car->position = c.ground(a + way * 30), car->heading = heading_of(way);
        car->spd = car->lat = car->yaw_w = 0;
        const auto left = [&] { return length(mark->pts.back() - xz(car->position)); };        // m of the runway
        // Full throttle ends at the target speed, after 12 s, or with 90 m of runway left. A slow
        // vehicle may therefore begin its turn below the target, which is why the report also
        // gives the speed at the end.
        for (float t = 0; t < 12 && car->spd < target && left() > ROOM; t += TICK) go({1, 0, false}), co_await next_tick();
        std::vector<float> turns;
        // The turning rate is read after the tick, so it already holds the effect of these pedals.
        // Two seconds give about 120 samples.
        for (float t = 0; t < 2; t += TICK) go({0.35f, 1, false}), co_await next_tick(), turns.push_back(std::abs(car->yaw_w));
        const float yaw = turns.back(), speed = std::abs(car->spd);
        // The last sample counts as the settled rate, and the first to reach 90 percent of it
        // marks the response time; index 11 means 12 ticks, or 0.2 s. The search finds something
        // at the latest in the last sample itself.
        const auto there = std::find_if(turns.begin(), turns.end(), [&](float turn) { return turn >= 0.9f * yaw; });
        // Radius is speed over turning rate and sideways load is their product over gravity: 15
        // m/s at 0.5 rad/s gives 30 m and 0.34. The floor of 0.01 keeps a vehicle that won't turn
        // from dividing by zero.
        say("STEER %s %s v=%.0f yaw=%.2f rad/s t90=%.2f s radius=%.1f m spd_end=%.1f lat_g=%.2f", kind.c_str(), legacy ? "legacy" : "new", double(target), double(yaw),
            double(float(there - turns.begin() + 1) * TICK), double(speed / std::max(yaw, 0.01f)), double(speed), double(speed * yaw / GRAVITY));
        c.expect(yaw > 0.15f, "at %.0f m/s it turns by only %.2f rad/s", double(target), double(yaw));
        for (float t = 0; t < 6 && car->spd > 1; t += TICK) go({-1, 0, false}), co_await next_tick();
    }
    Car::touch_in = {}, Car::legacy_bike_steer = false;
    say("STEERDONE");
    // The table allows 3000 frames as an upper bound; this ends the capture once the three speeds
    // are done.
    c.ends_in(2);
}

// ---- sparks, a dive, the story's mark, and the game by itself

Task sparks(Capture& c) {
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 q = c.game.player->position + Vec3{0, 0, 3};
        c.look(q + Vec3{2.4f, 1.2f, -2.6f}, q + UP * 0.7f);
        // The camera follows from the start, but the effects are spawned only in the last eight
        // frames, since they fade quickly.
        if (c.frame < c.last - 8) continue;
        for (int i = 0; i < 3; ++i)
            c.game.fx->sparks(q + Vec3{luck.uniform(-1.2f, 1.2f), luck.uniform(0.3f, 1.2f), 0}, unit(Vec3{luck.uniform(-0.4f, 0.4f), 0.5f, -1}), 1.6f);
        c.game.fx->tyre_smoke(q + Vec3{1.5f, 0.1f, 0.5f});
    }
}

Task dives(Capture& c) {
    arm(c);
    Player& player = *c.game.player;
    player.select_weapon(2);
    player.force_aim = true;
    for (; c.frame < c.last; co_await next_frame()) {
        c.look(player.position + Vec3{3.2f, 1.4f, 2.4f}, player.position + UP * 0.9f);
        // The dive starts 14 frames before the end, so at the check he should still be in the air
        // or landing. Moving it earlier could let both timers run out first.
        if (c.frame == c.last - 14) player.shootdodge();
    }
    c.expect(player.sd_t > 0 || player.sd_land > 0, "he doesn't dive");
}

Task mission(Capture& c) {
    c.expect(Missions::I, "there is no story");
    if (!Missions::I) co_return;
    co_await c.until(20);
    // Puts him straight onto the mark of the mission giver, after 20 frames for the game to get
    // going. The mission must then start by his standing there, as nothing here starts it.
    c.game.player->position = Missions::I->giver->world_place().origin - UP * 1.4f;
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 p = c.game.player->position;
        c.look(p + Vec3{4, 2.5f, 4}, p + UP);
        // The mission table is indexed only while a mission is active, and the counters are read
        // only if collectibles exist; otherwise empty text is printed.
        if (c.frame == 60)
            say("MT active=%s name=%s hud=%s counters=%s", Missions::I->active() ? "true" : "false", Missions::I->active() ? std::string(M[size_t(Missions::I->cur)].name).c_str() : "",
                c.game.hud->mission.c_str(), Collectibles::I ? Collectibles::I->counts().c_str() : "");
    }
    c.expect(Missions::I->active(), "the mark starts no mission");
}

// Both names hand control to the player's normal view. "game" stops there, while "test" commits a
// crime and then reports on the police each 30 frames without end.
Task by_itself(Capture& c) {                     // game, test: until the program is closed
    c.as_player();
    if (c.name != "test") co_return;
    co_await c.until(2);
    c.stand({-60, -35}, 0);
    c.game.crime.add_crime(2.5f);
    while (true) {
        co_await next_frame(30);
        // Stays at 1e9 when no police unit is alive, so that figure in the log means nobody is
        // near.
        float nearest = 1e9f;
        for (const Car* unit : alive(c.game.police.units)) {
            nearest = std::min(nearest, length(unit->position - c.game.player_world_pos()));
            say("   cop %s spd=%.1f st=%.2f ai={ stuck: %.1f, rev: %.1f, crew: %d, out: %d }", text(unit->position, 1).c_str(), double(unit->spd), double(unit->steer),
                double(unit->chase.stuck), double(unit->chase.rev), unit->chase.crew, unit->chase.out_n);
        }
        say("DBG wanted=%d police=%d mind=%.1f hp=%.0f pos=%s car=%s", c.game.crime.wanted, int(c.game.police.units.size()), double(nearest), double(c.game.player->health),
            text(c.game.player->position, 1).c_str(), c.game.player->car ? "true" : "false");
    }
}

}  // namespace

// Each row ties a name to its length in frames and its scene; a star leaves the rest of the name
// to the scene, and the last text lists endings for it. The frame numbers in the scenes depend on
// these lengths: parkour acts at 110, tankfire at 96 and planefly up to 700, so shortening a row
// can cut off what its checks wait for.
const Captures VEHICLE_CAPTURES = {
    {"batswing", 60, on_the_move}, {"runbare", 60, on_the_move}, {"walkgun", 60, on_the_move}, {"walkpistol", 60, on_the_move}, {"walkbare", 60, on_the_move},
    {"parkour", 160, parkour},     {"run", 100, runs_by},            {"aircraft", 40, line_up},    {"vehicles", 40, line_up},
    {"carshow_*", 40, line_up, "wedge convertible_rear"},
    {"cars", 40, kerbside},        {"night", 40, kerbside},      {"explosion", 40, kerbside},  {"throw", 90, kerbside},      {"impacts", 40, kerbside},
    {"incar*", 60, seated, "_sedan _wedge _moto _moto_lean _van"},
    {"mount_*", 40, seated, "moto_0.5 sedan_0.5"},
    {"steertest*", 3000, steering, "_moto _sedan"},
    {"planefly", 900, flies},      {"glidefly", 400, flies},     {"helifly", 250, flies},      {"helikeys", 120, flies},        {"heli", 40, flies},
    {"heliside", 40, flies},       {"boat", 40, flies},          {"boatdrive", 400, flies},    {"tankfire*", 100, flies, "_"},
    {"sparks", 40, sparks},        {"shootdodge", 60, dives},    {"mission", 120, mission},    {"game", 0, by_itself},          {"test", 0, by_itself},
};
