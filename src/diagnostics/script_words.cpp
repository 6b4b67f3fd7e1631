// Every word that a script knows: what it is called, how it is used, and what it does.
#include "diagnostics/script.h"

#include "activities/missions.h"
#include "characters/gore.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/weapons.h"
#include "diagnostics/crowd_watch.h"
#include "diagnostics/earner.h"
#include "diagnostics/finds.h"
#include "diagnostics/hands.h"
#include "diagnostics/reader.h"
#include "diagnostics/story_player.h"
#include "diagnostics/unattended.h"
#include "effects/boom.h"
#include "pedestrians/ped.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/fleet.h"
#include "rules/guide.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/camera.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// Somebody to shoot at, who stays where he is.
struct Target : Ped {
    // Being scared changes nothing for him: the override is empty, so whatever the base class does
    // on a fright is left out.
    void scare(Vec3, bool) override {}
    void step(float dt) override {
        // Both are set before the base step, on every step: a flight that began since the last one
        // is cleared before Ped::step can act on it, and the pause is wound up to 10 again, so it
        // does not run out between steps.
        flee = 0, pause_t = 10;
        Ped::step(dt);
    }
};

// Takes the place as given and does not look for the ground, so callers add a little height
// themselves. The old velocity is cleared, or he would carry it on from where he was. The camera's
// yaw is half a turn from the heading, and both must be set together for the view to face the same
// way as he does.
void stand(Game& game, Vec3 at, Vec3 looks_at) {
    Player& player = *game.player;
    player.position = at;
    player.velocity = {};
    player.heading = heading_of(looks_at - at);
    player.cam_yaw = player.heading + PI;
}

}  // namespace

// A word does its work at once, or takes its time while the script waits.
struct Script::Words {
    // On the way
    static Task started(Script&, const Said&) {
        while (!running()) co_await next_frame();
    }
    // Without a number this waits 0 seconds, since an absent number reads as 0.
    static Task wait(Script&, const Said& said) { co_await seconds(said.number(1)); }
    static Task look(Script&, const Said& said) {
        // The motion goes in as an input event, by the same way as other input, and the tick after
        // it keeps the next part from coming in the same one.
        input::send({.kind = Event::MOTION, .moved = {said.number(1), said.number(2)}});
        co_await next_tick();
    }
    // Serves both "down" and "up": the word itself, at index 0, tells which. An unknown key gives
    // a warning, and the script goes on.
    static Task down(Script& s, const Said& said) {
        if (!s._hold(said.text(1), said.text(0) == "down")) warn("The script knows no \"%s\"", said.text(1).c_str());
        co_await next_tick();
    }
    // All the words go along, "pad" itself at index 0 included, and they are copied, so the task
    // has its own list for as long as it runs.
    static Task pad(Script& s, const Said& said) { co_await s._press_pad(said.words); }
    // The underscore keeps the name apart from the global generator that it replaces. The seed is
    // read as a float, which holds whole numbers exactly up to 16777216; beyond that, neighbours
    // can fall together.
    static void luck_(Script&, const Said& said) { luck = Random(uint64_t(said.number(1))); }

    // Places
    static Task at(Script& s, const Said& said) {
        Player& player = *s.game->player;
        // With a world he starts at height 3, without one at 0. The half second below is game time
        // that passes before the next part is read.
        player.position = {said.number(1), s.game->world ? 3.0f : 0.0f, said.number(2)};
        player.velocity = {};
        player.heading = said.number(3);
        player.cam_yaw = player.heading + PI;
        co_await seconds(0.5f);
    }
    static Task find(Script& s, const Said& said) {
        const Vec3 thing = find_first(*s.game, said.text(1));
        // A name that is not found ends the word here, before the player or the eye has been
        // moved.
        if (!somewhere(thing)) {
            warn("The city has no \"%s\"", said.text(1).c_str());
            co_return;
        }
        const float far = said.number(2);
        const Player& player = *s.game->player;
        // He leaves any car first, because stand() sets the place of the player and knows nothing
        // of a car.
        s.game->player->exit_car(true);
        stand(*s.game, in_view_of(*s.game, thing, far) + UP * 0.1f, thing);
        // Read after stand(), so these are his new place and heading. The eye is 1.7 m up and 0.6
        // m ahead of him; the aim is lifted by a fiftieth of the distance, so at 30 m it points
        // 0.6 m above the thing.
        s._look(player.position + UP * 1.7f + C::fwd(player.heading) * 0.6f, thing + UP * (0.02f * far), 50);
        co_await seconds(1);
    }
    static Task by(Script& s, const Said& said) {
        // Says how many of that kind to pass over. With "boat 2" the first two boats bring it from
        // 2 to 0 and the third is taken; other kinds do not count, as the test for the kind comes
        // first. If there are too few, neither the player nor the newest car changes.
        int left = int(said.number(2));
        for (Car* const car : alive(s.game->cars)) {
            if (car->kind != said.text(1) || left-- > 0) continue;
            s._car = car;
            // A little further out than the exit point: 30% of its distance from the car's middle
            // is added, so an exit 1.5 m out puts him 1.95 m out.
            Vec3 at = car->exit_point(0) + (car->exit_point(0) - car->position) * 0.3f + UP * 0.2f;
            // A boat that has a quay in the list gets that place instead, at ground height, since
            // the point beside a boat may be water. The quay is a flat pair, so its y is the
            // world's z.
            for (const auto& [boat, quay] : s.game->fleet.boat_spots)
                if (boat.get() == car) at = {quay.x, s.game->world->ground_base(quay.x, quay.y) + 0.2f, quay.y};
            stand(*s.game, at, car->position);
            break;
        }
        co_await seconds(0.5f);
    }
    static Task go(Script& s, const Said& said) {
        // The game owns this helper once it is added; the pointer here only borrows it. It has to
        // stay until the walk is over, and so it is retired after the wait.
        Hands* const he = s.game->add(std::make_unique<Hands>(*s.game));
        co_await he->go({said.number(1), 0, said.number(2)}, 1);
        he->retire();
    }
    static Task ride(Script& s, const Said& said) { co_await s._ride(said.number(1), said.number(2)); }
    static Task stroll(Script& s, const Said& said) { co_await s._stroll(said.number(1), said.number(2)); }
    static void hour(Script& s, const Said& said) {
        // The hour is set before it is applied. Without a city the word does nothing.
        if (s.game->city) s.game->city->tod = said.number(1), s.game->city->_apply(true);
    }

    // Pictures
    static Task from(Script& s, const Said& said) {
        // Words 1 to 3 are the eye, 4 to 6 what it looks at, 7 the angle. An angle left out
        // reaches _look() as 0.
        s._look(said.place(1), said.place(4), said.number(7));
        co_await next_tick();
    }
    static void back(Script& s, const Said&) {
        // Undoes "from", "find" and "beside": the player's own camera is looked through again, and
        // the display comes back.
        s.game->player->cam->look_through();
        unattended::show_display(*s.game, true);
    }
    static Task pic(Script& s, const Said& said) {
        // The picture is taken after drawn() has finished. The name is read after that wait,
        // through a reference, so whoever plays a part must keep its words alive until the task
        // has ended. The same holds for every word here that lasts.
        co_await drawn();
        s._save(view::picture(), said.text(1));
    }
    static Task strip(Script& s, const Said& said) { co_await s._strip(said.text(1), int(said.number(2)), said.number(3)); }
    // Not awaited, unlike "strip": the script goes straight on to its next part while the pictures
    // are being saved.
    static void film(Script& s, const Said& said) { s._film(said.text(1), said.number(2)); }

    // Cars. Most do something to the newest one.
    static bool is_vehicle(const std::string& kind) {
        // Warns and gives false for a kind that is not listed. "car" and "work" then end without
        // doing anything, and the script itself goes on.
        if (!car_kind(kind)) warn("There is no vehicle \"%s\": vehicles/car_kinds.h lists them", kind.c_str());
        return car_kind(kind);
    }
    static Task car(Script& s, const Said& said) {
        if (!is_vehicle(said.text(1))) co_return;
        const Player& player = *s.game->player;
        s._car = s.game->traffic._add_car(player.position + C::right(player.heading) * 2.6f, player.heading, {0.9f, 0.25f, 0.3f}, "parked", said.text(1));
        // The crew comes only if a number was given, so "car van" stands there empty. The mark is
        // set before the crew is made.
        if (Car* const car = said.has(2) ? s._car.get() : nullptr) car->mark(marks::KEEP_CREW), car->spawn_crew(int(said.number(2)));
        co_await next_tick(2);
    }
    static Task traffic(Script& s, const Said& said) {
        // Only adds to a count that the traffic works off. The wait grows with it, by a sixtieth
        // of a second for each car and 0.1 s on top: 9 cars give 0.25 s.
        s.game->traffic._defer_ai += int(said.number(1));
        co_await seconds(said.number(1) / 60 + 0.1f);
    }
    static void wall(Script& s, const Said& said) {
        const Car* const car = s._car.get();
        if (!car) return;
        // No height, or one that is not above 0, gives 2.4 m.
        const float high = said.number(2) > 0 ? said.number(2) : 2.4f;
        Body* const wall = s.game->add<Body>("Wall");
        // The number is the distance from the car's middle to the near face: "wall 12 1" centres a
        // wall 0.4 m thick at 12.2 m, so its face is at 12 m. Half the height lifts it so that it
        // stands on the car's level.
        wall->position = car->position + car->fwd() * (said.number(1) + 0.2f) + UP * (high / 2);
        wall->rotation.y = car->heading;
        wall->layer = C::L_WORLD;
        // This is what things run into; the visual below is only what is seen. Both must keep the
        // same measures, or cars would hit something other than what the pictures show.
        wall->add_shape("", Solid::box({9, high, 0.4f}));
        Visual* const seen = wall->add<Visual>();
        seen->mesh = Mesh::box({9, high, 0.4f});
        seen->material = std::make_shared<Material>();
        seen->material->color = {0.45f, 0.44f, 0.42f};
    }
    static void roll(Script& s, const Said& said) {
        if (Car* const car = s._car.get()) car->spd = said.number(1), car->coast_t = 10;
    }
    static void left(Script& s, const Said& said) {
        if (Car* const car = s._car.get()) car->hp = said.number(1);
    }
    static void siren(Script& s, const Said&) {
        Car* const car = s._car.get();
        if (!car) return;
        // A van and a police car return early, so saying the word again does not switch theirs
        // off. Other kinds are fitted out for their service the first time, while the service is
        // still empty, and are switched over on each call.
        if (car->kind == "van") return car->make_swat();
        if (car->kind == "police") return car->make_police(), car->mode = "parked", void(car->siren_on = true);
        if (car->service.empty()) car->make_service(car->kind);
        car->siren_on = !car->siren_on;
    }
    static Task put(Script& s, const Said& said) {
        const Vec3 goal = said.text(1) == "goal" ? mission_target(*s.game) : NOWHERE;
        // With a goal at x 40, z 100 the car goes to x 40, z 93, and the heading below is 0.
        // Otherwise the place and the heading come from the numbers.
        const Vec2 to = somewhere(goal) ? xz(goal) - Vec2{0, 7} : Vec2{said.number(1), said.number(2)};
        if (Car* const car = s._car.get()) {
            // A boat keeps its own height, because the ground under it is no measure for where it
            // floats. Forward and sideways speed are both cleared, or it would drift on from its
            // new place.
            car->position = {to.x, car->kind == "boat" ? car->position.y : s.game->world->ground_base(to.x, to.y), to.y};
            car->heading = somewhere(goal) ? 0 : said.number(3), car->spd = car->lat = 0;
        }
        co_await next_tick();
    }
    static void paint(Script& s, const Said& said) {
        if (Car* const car = s._car.get()) car->repaint({said.number(1), said.number(2), said.number(3)});
    }
    static void wreck(Script& s, const Said&) {
        // Nothing explodes in this call: with no hit points left and the mark set, the rest is up
        // to the car.
        if (Car* const car = s._car.get()) car->hp = 0, car->mark(marks::INSTANT);
    }
    static Task beside(Script& s, const Said& said) {
        // The places are given in the car's own frame and turned into world places once, now. They
        // are not worked out again when the car drives on.
        if (const Car* const car = s._car.get()) s._look(car->world_place() * said.place(1), car->world_place() * said.place(4), said.number(7));
        co_await next_tick();
    }
    static void shot(Script& s, const Said& said) {
        Car* const car = s._car.get();
        if (!car) return;
        // Both ends go through the car's place first, and the direction is taken between the
        // results, so the same numbers hit the same spot whichever way the car stands. It is the
        // only car in the list given to the ray.
        const Vec3 from = car->world_place() * said.place(1), dir = unit(car->world_place() * said.place(4) - from);
        say("SHOT %s", Car::shoot_ray({car}, from, dir, 40, 40, "rifle").part.c_str());
    }
    static Task drive(Script& s, const Said& said) { co_await s._drive({said.number(1), said.number(2)}, said.number(3, 20)); }
    static Task drives(Script& s, const Said& said) {
        const std::string kind = said.has(3) ? said.text(3) : "sedan";       // not made within the wait: g++ 12 frees such twice
        co_await s._drives(int(said.number(1)), uint64_t(said.number(2)), kind, said.number(4, 160));
    }

    // People
    static void fight(Script& s, const Said& said) {
        if (!said.has(1)) return s._quarrel();
        // They stand 6 m ahead, 1.6 m apart, and the first goes for the second. With one kind
        // given, the other is a "tb_gang".
        s._passer(said.text(1), 6, 0)._start_npc_fight(&s._passer(said.has(2) ? said.text(2) : "tb_gang", 6, 1.6f), 7);
    }
    static void passer(Script& s, const Said& said) {
        Ped& one = s._passer(said.text(1), said.number(2, 3), said.number(3));
        one.pause_t = 20, one.pause_in = 60;
        // Sets where he looks and where his body faces to the same angle, half a turn from the
        // player's heading, so that he faces back towards him.
        one._face(one.look_yaw = s.game->player->heading + PI);
        one._show_here();
        // "struck" and "severed" work on this one, so a later "passer" or "person" takes over from
        // him.
        s._person = &one;
    }
    static void person(Script& s, const Said& said) {
        const Player& player = *s.game->player;
        Target* const one = s.game->add<Target>("Target");
        const Vec3 at = player.position + C::fwd(player.heading) * said.number(2, 7);
        one->world = s.game->world;
        // A path of two points, 1 m apart. He is put on the first and stays there, as Target
        // renews his pause on every step.
        one->path = {xz(at), {at.x, at.z + 1}};
        one->hum = one->add<Humanoid>()->setup(said.text(1));
        one->_stand_at(one->path[0]);
        one->_face(player.heading + PI);
        one->look_yaw = one->heading;
        // Adding him to the scene is not enough: code that goes through the game's people finds
        // him by this list.
        s.game->peds.push_back(one);
        s._person = one;
    }
    static void struck(Script& s, const Said& said) { s._strike(said.text(1), said.number(2), said.number(3), said.number(4)); }
    static void severed(Script& s, const Said& said) {
        // The part is thrown backwards, against the way he faces. With nobody there, the word does
        // nothing.
        if (Ped* const one = s._person.get()) Gore::sever(*one, said.text(1), -C::fwd(one->heading), said.number(2));
    }
    static void crews(Script& s, const Said&) {
        const Player& player = *s.game->player;
        // The two groups are 9 m ahead and 5 m from each other, the first gang to his left, the
        // second to his right.
        for (const float side : {-2.5f, 2.5f})
            StreetLife::I->spawn_crew(player.position + C::fwd(player.heading) * 9 + C::right(player.heading) * side, side < 0 ? "Salsa Quarter" : "Port Lumiere", 3);
    }
    static Task turfs(Script& s, const Said& said) { co_await s._turfs(int(said.number(1))); }
    // Plain "falls" is the same as "falls 40 1 0": forty of them, seed 1, and no single one
    // picked.
    static Task falls(Script& s, const Said& said) { co_await s._falls(int(said.number(1, 40)), uint64_t(said.number(2, 1)), int(said.number(3))); }

    // The player
    static void arm(Script& s, const Said& said) {
        Player& player = *s.game->player;
        if (!said.has(1))
            for (auto& [weapon, has] : player.owned) has = true;
        // Without a number each weapon gets its own magazine, or 9 where gun_of() knows none, and
        // 200 more. With a number all rounds are emptied, and which weapons he owns is left as it
        // was. The pistol's are set after this loop, which would otherwise wipe them.
        for (auto& [weapon, rounds] : player.ammo) rounds = said.has(1) ? Player::Rounds{} : Player::Rounds{gun_of(weapon) ? gun_of(weapon)->mag : 9, 200};
        if (said.has(1)) player.ammo["pistol"].loaded = int(said.number(1));
    }
    static void hurt(Script& s, const Said& said) { s.game->player->damage(said.number(1), C::fwd(s.game->player->heading)); }
    static void boom(Script& s, const Said& said) {
        // The height is the player's own plus 0.5 m, not that of the ground at X and Z.
        s.game->boom->explode({said.number(1), s.game->player->position.y + 0.5f, said.number(2)}, said.number(3, 1));
    }

    // The police
    static void wanted(Script& s, const Said& said) {
        // The number serves twice, as the amount and, cut to a whole, as the level: 2.5 gives 2.5
        // and 2. Zero, less or none at all clears it instead.
        if (said.number(1) > 0) s.game->crime.add_crime(said.number(1), int(said.number(1)), true);
        else s.game->crime.forget();
    }
    // Not awaited, so it goes on beside the parts that follow.
    static void besieged(Script& s, const Said& said) { s._besieged(int(said.number(1))); }
    static void hunt(Script& s, const Said&) { s._tell_hunt(); }
    // Does not move him itself: it makes him wanted, sets the time that he has been held, and
    // gives the police two ticks to act on it.
    static Task arrest(Script& s, const Said&) {
        s.game->crime.add_crime(1, 1, true);
        s.game->police.busted_t = 10;            // as if somebody had held him that long
        co_await next_tick(2);
    }
    static Task flee(Script& s, const Said& said) { co_await s._flee(said.number(1)); }
    static Task getaways(Script& s, const Said& said) { co_await s._getaways(said.text(1), int(said.number(2)), int(said.number(3)), uint64_t(said.number(4)), said.text(5)); }
    static Task hides(Script& s, const Said& said) { co_await s._hides(said.text(1), int(said.number(2)), int(said.number(3)), uint64_t(said.number(4))); }

    // Story and jobs
    static Task mission(Script& s, const Said& said) {
        if (!Missions::I) co_return;
        // Scripts count missions from 1, the game from 0: "mission 4" begins the one at index 3.
        // The giver is read after this, so that it is the one of the new mission.
        Missions::I->begin_with(int(said.number(1)) - 1);
        const Vec3 mark = Missions::I->giver->position;
        stand(*s.game, s.game->world->free_ground(mark - Vec3{0, 0, 6}, 12) + UP * 0.1f, mark);
        co_await seconds(0.5f);
    }
    static Task story(Script& s, const Said& said) {
        StoryPlayer* const plays = s.game->add(std::make_unique<StoryPlayer>(*s.game));
        co_await plays->play(int(said.number(1)), int(said.number(2)), int(said.number(3, 1)));
        // A lost story sets the status, and a later one that is won does not clear it. It has to
        // be read before the player of the story is retired.
        if (!plays->won) s._status = 1;
        plays->retire();
    }
    static Task work(Script& s, const Said& said) {
        if (!is_vehicle(said.text(1))) co_return;
        Earner* const earner = s.game->add(std::make_unique<Earner>(*s.game));
        // At least one job is done, so "work taxi" without a number means once.
        co_await earner->work(said.text(1), std::max(int(said.number(2)), 1));
        earner->retire();
    }
    static Task race(Script& s, const Said& said) {
        Earner* const earner = s.game->add(std::make_unique<Earner>(*s.game));
        const std::string kind = said.has(2) ? said.text(2) : "gt";          // not made within the wait: g++ 12 frees such twice
        // Races count from 1 in the script as well: "race 1" is index 0, in a "gt" unless another
        // kind is named.
        co_await earner->race(int(said.number(1)) - 1, kind);
        earner->retire();
    }

    // What it tells
    static void tell(Script& s, const Said&) { s._tell(); }
    static void people(Script& s, const Said&) { s._tell_people(); }
    static void near(Script& s, const Said& said) { s._tell_near(said.number(1)); }
    static void texts(Script& s, const Said&) { s.game->add(std::make_unique<Reader>(*s.game)); }
    static void watch(Script& s, const Said&) {
        // The old watch goes before the new one comes, so two never count side by side, and the
        // new one starts afresh.
        if (s._watch) s._watch.get()->retire();
        auto watch = std::make_unique<CrowdWatch>();
        // Set before the move below, which leaves this pointer empty; from then on the game owns
        // the watch and _watch only refers to it.
        watch->game = s.game;
        s._watch = s.game->add(std::move(watch));
    }
    static void watched(Script& s, const Said&) {
        // Telling does not end the watch: it counts on, and can be asked again.
        if (s._watch) s._watch.get()->tell();
    }
};

const std::vector<Script::Word>& Script::words() {
    using W = Words;
    // Built once, on the first call. The return type of the function picks the constructor: void
    // works at once, Task lasts. Only the second takes the last `true`, so a word for the menu
    // must return a Task, and as there may be no game then, its function must not use s.game. The
    // texts are views and not copies, so they must outlive the table, as literals do.
    static const std::vector<Word> ALL{
        {"started", "", "waits until the game runs", W::started, true},
        {"wait", "2", "so many seconds of game time", W::wait, true},
        {"look", "200 -30", "moves the mouse by pixels", W::look, true},
        {"down", "W+SHIFT", "holds these keys", W::down, true},
        {"up", "W+SHIFT", "and lets them go", W::down, true},
        {"pad", "A+RT 0.5", "holds buttons and triggers of a pad; without a time: a tap. pad left 0 -1 tilts a stick until it is told otherwise; pad off unplugs it, pad on plugs it in", W::pad, true},
        {"luck", "7", "from here on chance falls as this number has it", W::luck_},

        {"at", "X Z H", "puts the player there, facing H", W::at},
        {"find", "w_uzi 30", "looks at the city's first one from so many metres; the kinds stand in finds.h", W::find},
        {"by", "boat 2", "puts the player beside the third boat that waits somewhere, which is the newest car from now on", W::by},
        {"go", "X Z", "gets there on foot, or takes a car where it is far", W::go},
        {"ride", "2000 15", "carries the player so many metres along the streets, at that many m/s", W::ride},
        {"stroll", "90 5", "the same along his pavement", W::stroll},
        {"hour", "20", "of the clock", W::hour},

        {"from", "X Y Z  X Y Z", "looks from the first place at the second, without the display; a seventh number is the angle of view", W::from},
        {"back", "", "as the player sees it", W::back},
        {"pic", "NAME", "saves NAME.png", W::pic, true},
        {"strip", "NAME 12 0.1", "saves 12 small pictures 0.1 s apart as one", W::strip, true},
        {"film", "NAME 2", "from here on saves NAME-001.png, NAME-002.png and so on every so many seconds, whatever else goes on", W::film},

        {"car", "KIND 2", "stands one to his right, with so many people in it", W::car},
        {"traffic", "9", "adds so many cars that follow lanes", W::traffic},
        {"put", "X Z H", "puts the newest car there, facing H; put goal: 7 m before where the gold line leads", W::put},
        {"roll", "15", "lets it go at 15 m/s", W::roll},
        {"wall", "12 1", "across its way, so many m ahead and high", W::wall},
        {"siren", "", "on or off; a van turns into SWAT's", W::siren},
        {"left", "80", "leaves it 80 hit points", W::left},
        {"wreck", "", "blows it up", W::wreck},
        {"paint", "0.2 0.4 0.9", "mends it", W::paint},
        {"shot", "X Y Z  X Y Z", "fires a rifle from the first place at the second, seen from the car: x to its left, z ahead", W::shot},
        {"beside", "X Y Z  X Y Z", "looks from there to there, likewise", W::beside},
        {"drive", "X Z 32", "follows the gold line to there in the car that he sits in, by W, A, S and D, at up to 32 m/s (else 20)", W::drive},
        {"drives", "20 7 moto 40", "so many drives across the city, each in a new one; another second number: other places; by somebody who looks 40 m ahead", W::drives},

        {"fight", "KIND KIND", "two passers-by before him come to blows; without kinds: two of those who walk there, and looks at them", W::fight},
        {"passer", "KIND 3 1", "stands a passer-by so many metres before him and to his right, who answers as he likes", W::passer},
        {"person", "KIND 1.3", "stands one so many metres before him (else 7), to be shot at", W::person},
        {"struck", "heavy 9 4", "the last one, by a fist, with damage and push; struck upper 12 3: by a bullet there; struck blast 60 6; struck car 39 4.7 5.4: by a car from his left, m/s along its way and up", W::struck},
        {"severed", "LeftArm 7", "comes off the dead, with so much force", W::severed},
        {"crews", "", "stands three men each of two gangs before him, side by side", W::crews},
        {"turfs", "3", "walks through a gang's turf, unarmed and then with a drawn gun; without a number through each", W::turfs},
        {"falls", "40 7", "knocks so many people down all over the city, by vehicles, and tells what no body can do; another second number: other places; falls 40 7 13: only the thirteenth, with the eye on him. Even pictures tell the truth, so add --blind", W::falls},

        {"arm", "", "gives him every weapon and rounds for it; arm 17: leaves him so many for the pistol and none for the rest, as an arrest does", W::arm},
        {"hurt", "40", "takes hit points from him", W::hurt},
        {"boom", "X Z 0.3", "something explodes there; the last number makes it small", W::boom},

        {"wanted", "3", "so many stars; 0: they have lost him", W::wanted},
        {"besieged", "3", "from here on so many stars that never cool, but nobody can arrest or kill him, or wreck his car", W::besieged},
        {"arrest", "", "he is taken to the station, wherever he is", W::arrest},
        {"hunt", "", "prints who is after him", W::hunt},
        {"flee", "120", "shakes the police off, for so many seconds at most, and tells whether they have lost him", W::flee},
        {"getaways", "van 10 2 7", "flees ten times from level 2, each time in a van and from somewhere else, and counts how often he gets away. getaways foot 10 3 7 respray: on foot until he has found a car, and with money for a garage; bribes: by what lies about", W::getaways},
        {"hides", "foot 10 2 7", "stands still in ten back yards, two minutes each, and counts how often level 2 loses him; hides van: at the wheel", W::hides},

        {"mission", "4", "makes this the next one, and puts the player before its mark", W::mission},
        {"story", "6 6 5", "plays the missions from the first number to the second by keys and mouse, in at most so many tries", W::story},
        {"work", "taxi 10", "does that vehicle's side job so many times, as far as he gets, and tells what a minute of it pays", W::work},
        {"race", "1 gt", "drives the city's first race in that car", W::race},

        {"tell", "", "prints where he is, how fast, where the gold line leads, what he has left, and how much the last frame held", W::tell},
        {"people", "", "prints where everybody is and what he does, and how many people and cars are in view", W::people},
        {"near", "60", "prints where each vehicle and each person is within so many metres, where it faces, and how fast it is", W::near},
        {"texts", "", "from here on prints whatever the screen says, and for how long", W::texts},
        {"watch", "", "from here on counts what is odd about people", W::watch},
        {"watched", "", "tells it", W::watched},
    };
    return ALL;
}

void Script::help() {
    say("Parts end with a semicolon. Keys are held by their names: W+SHIFT 2 for two seconds, SPACE for a tap; LEFT, RIGHT and MIDDLE are the mouse's.\n");
    // The views need not end in a zero, which %s relies on, so each is made into a string that
    // lives until the line is printed. The widths pad short entries and do not cut long ones.
    for (const Word& word : words()) say("  %-9s %-17s %s", std::string(word.word).c_str(), std::string(word.example).c_str(), std::string(word.help).c_str());
}
