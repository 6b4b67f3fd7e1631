// Scenes of play: windows and crews, police that get out and shoot, burning cars, gore, blasts, and thumbs on the glass.
#include "characters/gore.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "diagnostics/dummies.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "pedestrians/cop.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/event.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/view.h"

#include <algorithm>

namespace {

constexpr Color PINK{1, 0.23f, 0.42f}, TEAL{0.18f, 0.77f, 0.71f};

// Puts a ground point at height zero, so callers add the height themselves.
Vec3 flat(Vec2 v) { return {v.x, 0, v.y}; }

// The nearest house round a place, and the way to it.
struct Wall { Vec2 way{0, 1}; float far = -1; };
// Tries 24 directions, 15 degrees apart, in steps of half a metre, and keeps the shortest way into
// a block. With 59 steps it reaches 29.5 m. far stays -1 if nothing is met, and callers must test
// that. On a tie the earlier direction wins.
Wall wall_near(const Capture& c, Vec2 from, int steps) {
    Wall best;
    for (int i = 0; i < 24; ++i) {
        const Vec2 d{std::cos(float(i) * PI / 12), std::sin(float(i) * PI / 12)};
        for (int k = 1; k <= steps; ++k) {
            const Vec2 at = from + d * (0.5f * float(k));
            if (!c.world->in_block(at.x, at.y)) continue;
            if (best.far < 0 || 0.5f * float(k) < best.far) best = {d, 0.5f * float(k)};
            // Later steps on this ray could only be farther away.
            break;
        }
    }
    return best;
}

// One long sequence on one stretch of street: windows by day and night, crews in cars, officers
// getting out, burning cars, then the aiming arm. The parts share cars and player state, so their
// order matters: the convertibles parked for the driver pictures are the ones that burn later.
Task check(Capture& c) {                         // qk_check
    const Capture::Street s = c._street_view(c.start());
    const Vec2 p = s.at, t = s.way, n = s.right();
    const float w = s.width, g = c.ground(p).y;
    // Heights are given over the ground at p, one level for the whole street, not over the ground
    // under each point.
    const auto see = [&](Vec2 from, float up, Vec2 to, float at) { c.look(flat(from) + UP * (g + up), flat(to) + UP * (g + at)); };
    // For a street 10 wide the eye is 4 to the left of p and the target 13 to the right, 8 beyond
    // the edge, where the fronts are.
    const auto windows = [&] { see(p - n * (w / 2 - 1), 1.7f, p + n * (w / 2 + 8) + t * 6, 7); };
    const auto from_afar = [&] { see(p - t * 30 + n * 2, 9, p + t * 40 + n * (w / 2 + 6), 10); };
    Player& player = *c.game.player;
    const auto picture = [&](const char* name) { return c.chk_save(name); };

    for (const bool night : {false, true}) {
        c.hour(night ? 21.5f : 16);
        windows();
        co_await next_frame(25);
        co_await picture(night ? "win_night" : "win_day_close");
        from_afar();
        co_await next_frame(25);
        co_await picture(night ? "win_night_far" : "win_day_far");
        // The same distant view once more, five frames later and by day only.
        if (!night) co_await next_frame(5), co_await picture("win_day");
    }

    c.hour(15.5f);
    c.clear(p, 16);
    Car* const open = c.park("convertible", p + t * 4 - n * 2.5f, s.heading(), TEAL);
    open->mark(marks::KEEP_CREW), open->spawn_crew(1);
    Car* const own = c.park("convertible", p - t * 3.5f - n * 2.5f, s.heading(), PINK);
    c.seat(*own);
    see(p + t * 6 + n * 3.2f, 2.3f, p + t * 3 - n * 2.5f, 0.9f);
    co_await next_frame(39);
    co_await picture("driver");
    c.expect(!open->occ.empty(), "nobody sits in the convertible");
    Car* const unit = c.game.police.spawn_police_at(c.ground(p + t * 11 - n * 2.5f), s.heading());
    unit->mark(marks::KEEP_CREW);
    see(p + t * 14 + n * 3.2f, 2, p + t * 10 - n * 2.5f, 1);
    co_await next_frame(19);
    co_await picture("driver_police");

    // He still sits in the pink convertible and has to be out before he is put on the pavement.
    player.exit_car(true);
    const Vec3 stands = c.world->free_ground(flat(p + t * 12 + n * (w / 2 + 2)), 6);
    c.stand(xz(stands), s.heading());
    c.game.crime.add_crime(2.5f, 2, true);
    // The officers are sent out directly, so the pictures don't have to wait for the police to
    // decide on it.
    c.game.police._deploy_cops(*unit);
    see(p + t * 2 + n, 2, p + t * 11 - n, 1.1f);
    int out = 0;
    float harm = 0;
    for (int i = 0; i < 110; ++i) {
        harm = std::max(harm, 1e5f - player.health);
        // Filled up again on each pass, so 110 frames under fire don't kill him. It is set back to
        // 100 after the loop.
        player.health = 1e5f;
        // Each of these passes comes one before a picture at 19, 76 or 96. The minimum leaves a
        // cooldown that is already below zero as it is.
        if (i == 18 || i == 75 || i == 95)       // they fire for the pictures
            for (Cop* cop : alive(unit->chase.cops)) cop->fire_cd = std::min(cop->fire_cd, 0.0f);
        if (i == 19) co_await picture("cops_exit");
        if (i == 76) co_await picture("cops_shoot");
        if (i == 83) see(p + t * 18 - n * 4, 1.8f, p + t * 11 - n * 2.5f, 1);
        if (i == 96) co_await picture("cops_shoot2");
        // The highest count is kept, since the list may be shorter again by the last pass.
        out = std::max(out, int(unit->chase.cops.size()));
        co_await next_frame();
    }
    c.expect(out > 0, "no officer got out");
    // Crime and police are cleared first, so that nobody shoots during the remaining pictures.
    c.game.crime.forget();
    c.game.police.dismiss();
    player.health = 100;
    // The two cars lie on either side of the point where burning starts: 24 percent of the points
    // must burn, 45 percent must not.
    open->hp = 0.24f * Car::MAX_HP;
    own->hp = 0.45f * Car::MAX_HP;
    see(p + t * 9 + n * 3.5f, 2.2f, p + t * 4 - n * 2.5f, 0.9f);
    co_await next_frame(50);
    co_await picture("burn");
    c.expect(bool(open->fire_node), "a car with a quarter of its points doesn't burn");
    c.expect(!own->fire_node, "a car with nearly half of its points burns");

    arm(c);
    player.select_weapon(2);
    player.force_aim = true;
    const Vec3 q = c.world->free_ground(flat(p - t * 20), 8);
    constexpr Vec2 POSES[] = {{0, 0}, {0, 0.45f}, {0, -0.45f}, {0.9f, 0}, {-0.9f, 0}, {1.6f, 0.2f}, {-1.6f, -0.2f}};      // yaw, pitch
    const float base = s.heading();
    // Both directions come from the street's heading, not from the pose, so the camera stays put
    // while he turns through the seven poses.
    const Vec3 left{std::cos(base), 0, -std::sin(base)}, ahead{std::sin(base), 0, std::cos(base)};
    for (int i = 0; i < 7; ++i) {
        for (int k = 0; k < 13; ++k) {
            // He is put back on the same spot for all 13 frames of a pose, so that no drift shows
            // between pictures.
            c.stand(xz(q), base + POSES[i].x);
            player.cam_pitch = POSES[i].y;
            c.look(q + left * 2.6f + ahead * 1.2f + UP * 1.6f, q + UP * 1.25f + ahead * 0.4f);
            co_await next_frame();
        }
        co_await picture(format("arm_%d", i).c_str());
    }
    const Wall wall = wall_near(c, xz(q), 59);
    say("CHK wall dist %g", double(wall.far));
    if (wall.far > 0) {
        // The found distance overshoots the wall by up to half a metre, so stopping 0.75 short
        // leaves him between 0.25 and 0.75 from it, near enough for the wall to matter to his arm.
        c.stand(xz(q) + wall.way * (wall.far - 0.75f), heading_of(wall.way));
        const Vec3 at = player.position, d = flat(wall.way);
        player.cam_pitch = 0;
        c.look(at + left_of(d) * 2.4f - d * 1.2f + UP * 1.6f, at + UP * 1.3f);
        co_await next_frame(15);
        co_await picture("arm_wall");
    }
    c.ends_in(2);
}

// Shotgun, severed limbs, shootdodge, chips and blast follow each other on one street. The other
// capture table has a gun() too; both are in unnamed namespaces and don't clash.
Task gun(Capture& c) {                           // qk_gun
    const Capture::Street s = c._street_view(c.start());
    const Vec2 p = s.at, t = s.way, n = s.right();
    const float g = c.ground(p).y, base = s.heading();
    c.hour(15.5f);
    c.clear(p, 30, 12);
    arm(c);
    Player& player = *c.game.player;
    player.select_weapon(7);
    constexpr Vec2 AT[] = {{0, 4}, {1.3f, 5.2f}, {-1.4f, 6}};
    constexpr const char* WHO[] = {"tb_hoody", "tb_tourist", "tb_business"};
    std::vector<Ped*> victims;
    // In AT, y counts along the street and x to the right, so the three stand 4, 5.2 and 6 ahead,
    // turned towards him.
    for (int i = 0; i < 3; ++i) victims.push_back(dummy(c, WHO[i], p + t * AT[i].y + n * AT[i].x, base + PI));
    c.stand(p, base);
    player.cam_pitch = -0.08f;
    player.force_aim = true;
    c.as_player();
    co_await c.until(30);
    player.fire_cd = 0, player.force_fire = true;
    co_await next_frame(2);
    co_await c.chk_save("gun_shotgun_fire");
    // The real shot is judged here, before the code below kills whoever is left.
    c.expect(std::any_of(victims.begin(), victims.end(), [](const Ped* one) { return one->hp < 40; }), "the shotgun has hit nobody");
    const Vec3 d = unit(Vec3{t.x, 0.15f, t.y});
    for (Ped* one : victims) {
        if (!one->dead) one->hit(500, d, 6, "upper", true);
        Gore::heal(one->hum);                    // the shot may have taken something off already
    }
    // Runs after all three are dead and whole again. The second victim loses two parts, so a
    // sever() must also work on a body that has already lost one.
    for (const auto& [who, bone] : {std::pair{0, "Head"}, {1, "LeftArm"}, {1, "RightUpLeg"}, {2, "RightForeArm"}}) {
        const bool off = Gore::sever(*victims[size_t(who)], bone, d, 7);
        say("CHK sever %s -> %s", bone, off ? "true" : "false");
        c.expect(off, "%s stays on", bone);
    }
    c.look(flat(p + t * 2 + n * 4.5f) + UP * (g + 2.2f), flat(p + t * 5.5f) + UP * (g + 0.7f));
    co_await next_frame(12);
    co_await c.chk_save("gun_gore_1");
    co_await next_frame(60);
    co_await c.chk_save("gun_gore_2");

    player.select_weapon(2);
    c.stand(p - t * 8, base);
    co_await next_frame(3);
    // The push to the side is there just for the shootdodge() call and is cleared before the next
    // frame, so it doesn't go on steering him.
    player.force_inp = {1, 0};
    player.shootdodge();
    player.force_inp = {};
    // The camera is fixed from where the dive begins and doesn't follow him.
    const Vec3 q = player.position, left{std::cos(base), 0, -std::sin(base)};
    c.look(q - flat(t) * 5 + UP * 1.4f - left, q + UP * 0.9f + left * 2);
    for (int i = 0; i < 45; ++i) {
        // A shot is forced on every sixth pass, so the first picture, at 11, comes five passes
        // after one.
        if (i % 6 == 0) player.fire_cd = 0, player.force_fire = true;
        if (i == 11) co_await c.chk_save("gun_shootdodge");
        if (i == 35) co_await c.chk_save("gun_shootdodge_land");
        co_await next_frame();
    }
    player.force_aim = false;
    const Wall wall = wall_near(c, p, 79);
    c.expect(wall.far > 0, "no house near the street");
    say("CHK blast wall dist %g", double(wall.far));
    // The chips and the blast both need a wall; a negative distance would place them on the wrong
    // side of p.
    if (wall.far < 0) co_return;
    // The blast lies 2.5 short of the wall, and the rays for the chips start from there as well.
    const Vec2 house = p + wall.way * wall.far, blast = house - wall.way * 2.5f, aside = left_of(wall.way);
    c.stand(p - t * 30, base);
    int chips = 0;
    // Up to 40 rays are tried until six have hit. Their height cycles from 1 to 2.25 in quarters,
    // and they start up to 5 to either side.
    for (int k = 0; k < 40 && chips < 6; ++k) {             // some go through windows, or past the corner
        const Vec3 from = c.ground(blast, 1 + 0.25f * float(k % 6)) + flat(aside) * luck.uniform(-5, 5);
        const Hit hit = physics::ray(from, from + flat(wall.way) * 8, C::L_WORLD);
        if (!hit) continue;
        c.game.fx->impact_surface(hit.point, hit.normal, "concrete"), ++chips;
        // Moved with each hit, so the picture shows the last chip from 2 off the wall.
        c.look(hit.point + hit.normal * 2 + UP * 0.2f, hit.point);
    }
    c.expect(chips > 2, "%d of 40 shots met the wall", chips);
    co_await next_frame(3);
    co_await c.chk_save("gun_chips");
    // The camera is set before the explosion, 11.5 from the wall and 4 to the side, so both
    // pictures share one view: 6 frames after the blast and about 30 later.
    c.look(c.ground(blast - wall.way * 9 + aside * 4, 2.5f), c.ground(house, 1.5f));
    c.game.boom->explode(c.ground(blast, 0.3f));
    co_await next_frame(6);
    co_await c.chk_save("gun_blast");
    co_await next_frame(30);
    co_await c.chk_save("gun_blast_after");
    c.ends_in(2);
}

Task crews(Capture& c) {                         // qk_cars: from the side, and from below
    constexpr const char* KINDS[] = {"sedan", "sports", "convertible", "taxi", "police", "van"};
    const Capture::Street s = c._street_view(c.start());
    c.hour(13);
    c.clear(s.at, 60, 30);
    c.stand(s.at + s.right() * 12 + s.way * 40, 0);
    std::vector<Car*> cars;
    // The cars stand 9 apart along the street, from 20 behind its middle point to 25 ahead.
    for (int i = 0; i < 6; ++i) {
        Car* const car = c.park(KINDS[i], s.at + s.way * (9.0f * float(i) - 20), s.heading(), {0.85f, 0.2f, 0.25f});
        car->mark(marks::KEEP_CREW), car->spawn_crew(2);
        cars.push_back(car);
    }
    co_await next_frame(30);
    int k = 0;
    for (const Car* car : cars) {
        const Vec3 at = car->position, z = car->fwd(), x = -car->right();
        c.expect(car->occ.size() == 2, "%d people sit in the %s", int(car->occ.size()), car->kind.c_str());
        for (const char* view : {"side", "under"}) {
            // Both views are from the car's left, as x is the reverse of right(). The second eye
            // is a mere 0.08 above the car's position and looks slightly up.
            if (view[0] == 's') c.look(at + x * 4.6f + z * 0.6f + UP * 0.55f, at + UP * 0.6f);
            else c.look(at + x * 3.2f - z * 1.5f + UP * 0.08f, at + z * 0.4f + UP * 0.28f);
            co_await next_frame(12);
            // k counts pictures, not cars: the sedan gets 0 and 1, the sports car 2 and 3.
            co_await c.chk_save(format("cars_%d_%s_%s", k++, car->kind.c_str(), view));
        }
    }
    c.ends_in(2);
}

// ---- thumbs

void finger(int which, Vec2 at, bool down) { input::send({.kind = Event::TOUCH, .finger = which, .pressed = down, .at = at}); }
// The position is where the finger is now and by is the way since the last event. Callers keep the
// two in step.
void drag(int which, Vec2 at, Vec2 by) { input::send({.kind = Event::DRAG, .finger = which, .at = at, .moved = by}); }

// Looked up at the time of each press, because the buttons may differ on foot and in a car. Gives
// (-1, -1) if there are no controls or no such button.
Vec2 button(const char* id) {
    if (TouchControls::I)
        for (const TouchControls::Button& one : TouchControls::I->buttons())
            if (one.id == id) return one.centre;
    return {-1, -1};
}

// The id is taken by value because the coroutine still exists after its wait, when a caller's
// temporary could be gone. The place is looked up once, so the finger lifts where it came down
// even if the button has vanished meanwhile.
Task press(Capture& c, int which, std::string id, int frames) {
    const Vec2 at = button(id.c_str());
    c.expect(at.x >= 0, "no button \"%s\" is there", id.c_str());
    finger(which, at, true);
    co_await next_frame(frames);
    finger(which, at, false);
}

// Plays through walking, looking, shooting, driving and diving with sent touches alone for the
// controls. Each step starts from the state the last one left, so one early failure can cause
// later ones.
Task touch_test(Capture& c) {
    arm(c);
    c.as_player();
    Player& player = *c.game.player;
    const Vec2 size = view::size(), thumb{150, size.y - 150};
    co_await c.until(5);
    const Vec3 p0 = player.position;
    const float yaw0 = player.cam_yaw;
    const auto yes = [](bool so) { return so ? "true" : "false"; };
    say("TT shown=%s on=%s mobile=%s lines=%d", yes(TouchControls::shown), yes(TouchControls::I), yes(Settings::mobile()), ScreenFilter::I ? ScreenFilter::I->render_lines() : -1);
    finger(0, thumb, true);
    // The thumb moves up by 10 a frame for nine frames and then rests at 90 with no further
    // movement, holding the stick until frame 54 of the loop.
    for (int i = 1; i < 55; ++i) drag(0, thumb - Vec2{0, float(std::min(90, 10 * i))}, {0, i < 10 ? -10.0f : 0}), co_await next_frame();
    finger(0, thumb - Vec2{0, 90}, false);
    const float walked = length(level(player.position - p0));
    say("TT walk moved=%.2f", double(walked));
    c.expect(walked > 0.8f, "the stick moves him %.2f m", double(walked));

    const Vec2 eye{0.6f * size.x, 0.4f * size.y};
    finger(1, eye, true);
    for (int i = 1; i < 10; ++i) drag(1, eye + Vec2{20.0f * float(i), 0}, {20, 0}), co_await next_frame();
    finger(1, eye + Vec2{200, 0}, false);
    say("TT look dyaw=%.3f", double(player.cam_yaw - yaw0));
    c.expect(std::abs(player.cam_yaw - yaw0) > 0.1f, "the view turns %.3f rad", double(player.cam_yaw - yaw0));

    player.select_weapon(2);
    co_await next_frame(40);
    // A copy, so the shot can't change it. The 40 frames before it give the weapon change time to
    // finish.
    const Player::Rounds before = player.ammo["pistol"];
    co_await press(c, 2, "shoot", 6);
    co_await next_frame(2);
    const Player::Rounds left = player.ammo["pistol"];
    say("TT fire pistol ammo before/after [%d, %d] -> [%d, %d] weapon=%s", before.loaded, before.reserve, left.loaded, left.reserve, std::string(player.weapon()).c_str());
    c.expect(left.loaded < before.loaded, "no shot");

    player.select_weapon(0);
    Car* const car = c.park("sedan", xz(player.position) + Vec2{-2.2f, 0}, 0, PINK);
    // He is placed from where the car really is, not from the spot asked for, so that he stands
    // beside it.
    player.position = car->position + Vec3{2.2f, 0.3f, 0};
    co_await next_frame(5);
    co_await press(c, 3, "enter", 2);
    co_await next_frame(43);
    say("TT in car=%s", yes(bool(player.car)));
    // Compared with this very car, since another one nearby would not prove the button right.
    c.expect(player.car.get() == car, "he is not in the car");
    co_await press(c, 4, "gas", 70);
    const float fast = car->kmh();
    say("TT gas kmh=%.1f", double(fast));
    c.expect(fast > 10, "GAS brings %.1f km/h", double(fast));
    co_await press(c, 5, "brake", 35);
    say("TT braked kmh=%.1f", double(car->kmh()));
    c.expect(car->spd * 3.6f < fast - 5, "BRAKE leaves %.1f of %.1f km/h", double(car->spd * 3.6f), double(fast));
    // Lets the car roll out with empty touch input until it is below 2 km/h, for 90 frames at
    // most, before he tries to get out.
    for (int i = 0; i < 90 && car->kmh() > 2; ++i) Car::touch_in = {}, co_await next_frame();
    co_await press(c, 7, "enter", 2);
    co_await next_frame(60);
    say("TT exited=%s", yes(!player.car));
    c.expect(!player.car, "he can't get out");
    player.select_weapon(2);
    co_await next_frame(40);
    co_await press(c, 6, "dive", 2);
    co_await next_frame(2);
    say("TT dive sd_t=%.2f slow=%s", double(player.sd_t), yes(BulletTime::I && BulletTime::I->slow()));
    c.expect(player.sd_t > 0, "he doesn't dive");
    co_await c.save("report/touch_overlay_dive.png");
    c.ends_in(2);
}

Task touch_overlay(Capture& c) {                 // qk_touch
    // Set before anything else, so the controls are asked for whatever the device.
    TouchControls::shown = true;
    c.as_player();
    c.hour(16);
    co_await c.until(69);
    co_await c.chk_save("touch_foot");
    Car* const car = c.park("sedan", xz(c.game.player->position) + Vec2{2, 0}, 0, PINK);
    c.seat(*car);
    co_await next_frame(60);
    co_await c.chk_save("touch_car");
    // The pedal is looked for once he is seated, as proof that the overlay has changed over to
    // driving.
    c.expect(button("gas").x >= 0, "no pedal in the car");
    c.ends_in(2);
}

}  // namespace

const Captures PLAY_CAPTURES = {
    {"qk_check", 700, check}, {"qk_gun", 400, gun}, {"qk_cars", 250, crews}, {"touchtest", 700, touch_test}, {"qk_touch", 170, touch_overlay},
};
