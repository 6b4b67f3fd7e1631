// People in the street, as the player meets them.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/marks.h"
#include "core/settings.h"
#include "diagnostics/crowd_watch.h"
#include "effects/breakables.h"
#include "game/played_game.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/coastal_birds.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_anim_lod.h"
#include "pedestrians/ped_route.h"
#include "pedestrians/street_spot.h"
#include "rules/car_harm.h"
#include "rules/pickups.h"
#include "rules/population.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

// The tests borrow people from the running city through walker(), bend their path, timers or
// surroundings, let the game play and look at the result. The city runs on between tests, so what
// one of them leaves behind can reach the next: hence settings are put back, added cars and
// watchers are taken out, and a borrowed man mostly ends with respawn().
class Crowd : public PlayedGame {
protected:
    // Counts those who carry the city presence mark, so people whom a test or another part of the
    // game has added to the list don't weigh against the budget.
    static int there() {
        int count = 0;
        for (const Ped* ped : alive(game->peds)) count += ped->marked(marks::CITY_PRESENCE);
        return count;
    }
    // Somebody calm, on the pavement, near the player: sooner or later one comes by.
    static Ped* walker(float least = 0) {
        // Looks first and plays a second afterwards, so a suitable man who is there already costs
        // no time. The distances are measured from SQUARE and not from the player, and after 60
        // looks it gives up.
        for (int seconds = 0; seconds < 60; ++seconds, play(1))
            for (Ped* ped : alive(game->peds))
                if (ped->civ && !ped->jogger && !ped->dead && ped->street_role.empty() && ped->act.empty() && ped->flee <= 0 && !ped->brawling() && !ped->chat_with &&
                    ped->hum->kind.find("tourist") != std::string::npos && length(ped->position - SQUARE) > least && length(ped->position - SQUARE) < 80)
                    return ped;
        // Tests that take a walker assert on him at once, because a street without anybody
        // suitable gives null.
        return nullptr;
    }
};

}  // namespace

TEST_F(Crowd, LivesWithoutOddities) {
    EXPECT_EQ(there(), city_presence_t358::budget()) << "as many as the settings ask for, from the first moment";
    CrowdWatch* const watch = game->add<CrowdWatch>();
    watch->game = game;
    play(75);
    watch->tell();
    // Each kind of oddity must not occur at all, except for steps on the road, which grow with the
    // length of the watch: 10000 looks allow two. The comparison goes through string_view so that
    // it compares the text and not the pointers.
    for (const char* what : {"in a wall", "in a car", "on the road", "stuck", "jumped", "appeared", "vanished", "twins were put there", "a car appeared", "a car vanished", "ran through somebody", "ran through the player"})
        EXPECT_LE(watch->count(what), what == std::string_view("on the road") ? watch->looks / 5000 : 0) << what;
    EXPECT_GT(watch->in_view, 7) << "people around the player";
    watch->retire();
}

TEST_F(Crowd, FollowsTheSettingAtOnce) {
    const float before = Settings::get_v("npc");
    for (const float percent : {40.0f, 100.0f}) {
        // The value is written straight into the table, so the population has to be told by hand
        // in the next line.
        Settings::d["npc"] = percent;
        game->population._apply_density();
        // Eight turns of 45 degrees with half a second after each lead the camera once round in 4
        // s, so every direction is out of his sight for a while and people can be added or removed
        // there.
        for (int i = 0; i < 8; ++i) me().cam_yaw += PI / 4, play(0.5f);     // nobody comes or goes before his eyes
        EXPECT_NEAR(there(), city_presence_t358::budget(), 13) << percent << " %";
    }
    // Later tests compare the crowd with the same setting.
    Settings::d["npc"] = before;
}

// The checks follow his timetable: hands up after 1 s, the money on the ground after 3.5 s, and
// off he goes when the aim is lifted after 6 s.
TEST_F(Crowd, HandsUpMoneyAndAwayAtGunpoint) {
    Ped* const man = walker();
    ASSERT_TRUE(man);
    put(man->position + Vec3{0, 0.2f, 8}, PI);   // whoever is far and unseen may walk elsewhere by now
    game->pickups.cash.clear();                  // what others have dropped may be gone in the middle of it
    // Stands in for the player's aim. It is shared by all pedestrians, so it has to be cleared
    // again before the test ends.
    Ped::force_aimed = man;
    play(1);
    EXPECT_EQ(man->act, "hands_up");
    play(2.5f);
    EXPECT_EQ(game->pickups.cash.size(), 1u);
    play(2.5f);
    Ped::force_aimed = {};
    EXPECT_TRUE(man->flee > 0 || man->act == "cower");
    // Half a second more, in which a second bundle would show.
    play(0.5f);
    EXPECT_EQ(game->pickups.cash.size(), 1u) << "only once";
    game->pickups.cash.clear();
}

TEST_F(Crowd, LooksWhenACarCrashes) {
    Ped* const man = walker();
    ASSERT_TRUE(man);
    Car* const car = game->traffic._add_car(man->position + Vec3{0, 0, 9}, 0, {1, 0, 0}, "parked", "sedan");
    // The short play before and after puts the loss of 20 hp between two moments of the running
    // game, with the car already standing there.
    play(0.1f);
    car->hp -= 20;
    play(0.1f);
    EXPECT_TRUE(man->pause_t > 0 || man->act == "film") << "he stops and looks, or films";

    // He starts afresh, so that the accident below is judged apart from his reaction to the crash.
    man->respawn(man->path);
    Ped* const victim = game->add<Ped>("Victim");
    victim->position = man->position + Vec3{4, 0, 0};
    game->peds.push_back(victim);
    // Half the car's length and 0.2 m more behind the victim, so the bumper is just short of him
    // and the car drives at him.
    car->position = victim->position - car->fwd() * (car->hull.y + 0.2f);
    car->spd = 8;
    // Called by hand and without a frame in between, so what the next line sees in the man comes
    // from this call alone.
    game->car_harm.run_over(0);
    EXPECT_TRUE(man->flee > 0 || man->act == "cower" || man->aggro_t > 0) << "somebody is run over beside him";
    man->respawn(man->path);                     // or he goes for the player in the next test
    victim->retire();
    game->traffic._remove_car(car);
}

TEST_F(Crowd, SitsUntilTheBenchBreaksOrAFrightComes) {
    Ped* const man = walker();
    // Only a bench within 5 m of some pavement will do, as the test later expects him to find a
    // pavement near it.
    const auto by_a_walk = [&](Vec2 p) {
        const auto& walks = game->world->ped_paths;
        return std::any_of(walks.begin(), walks.end(), [&](const std::vector<Vec2>& walk) { return length(nearest_on(walk, p) - p) < 5; });
    };
    // The filter is handed no more than a position, so the spot is looked up by it. The comparison
    // is exact, which works as long as the position is the spot's own and not a computed one.
    ASSERT_TRUE(man && man->take_spot(0, 150, SQUARE, [&](Vec3 at) {
        for (const auto& spot : Ped::SPOTS)
            if (spot->pos == at) return spot->role == "bench" && by_a_walk(xz(at));
        return false;
    }));
    const Vec3 seat = man->position;
    // Half a metre away is nearer than he would let the player come on a walk; a man who sits must
    // stay where he is all the same.
    put(seat + Vec3{0, 0.2f, 0.5f}, 0);
    Ped::FIGHT_CD = 30;                          // he would get up to watch one
    play(3);
    EXPECT_EQ(man->position, seat) << "nobody pushes him off";
    // The figure's place is relative to the pedestrian, so a value below zero means that the body
    // is lowered while he himself stays at the seat.
    EXPECT_LT(man->hum->position.y, -0.3f) << "he sits";
    put(seat + Vec3{0, 0.2f, 8}, 0);             // out of his way
    man->scare(seat, true);
    EXPECT_TRUE(man->street_role.empty());
    const Vec2 bench = xz(seat);
    // His path must have been replaced: the one that he walked before he sat down may be as much
    // as 150 m away.
    EXPECT_LT(length(nearest_on(man->path, bench) - bench), 30) << "to a pavement close by, not back to his old one";
    play(8);                                     // he may cower for 4 s first
    EXPECT_GT(length(level(man->position - seat)), 5) << "he has run";
}

TEST_F(Crowd, KeepsAStepAwayFromThePlayer) {
    Ped* const man = walker();
    ASSERT_TRUE(man);
    put(SQUARE, 0);
    for (Ped* other : alive(game->peds))         // he would make room for them, too
        if (other != man && length(other->position - SQUARE) < 15) other->retire();
    const Vec2 here = xz(me().position);
    // Gives him a straight walk of 14 m with the player in its middle and sends him to its far
    // end. The route is reset after the path is changed, since what was worked out for the old one
    // no longer fits.
    const auto walks_from = [&](Vec2 at) {       // over the square and back, through where the player stands
        man->path = {here - Vec2{0, 7}, here + Vec2{0, 7}}, man->idx = 1, man->lane = 0;
        man->_reset_route();
        man->_stand_at(at);
        man->_show_here();
    };
    walks_from(here + Vec2{0.8f, 0});
    // With a pause of 20 s he has no reason of his own to move, so any distance that he gains in 3
    // s comes from making room.
    man->pause_t = 20;
    play(3);
    EXPECT_GT(length(xz(man->position) - here), 1.3f) << "he doesn't stand at his elbow";

    walks_from(here - Vec2{0, 5});
    // No pause and no chat for 60 s, which is longer than the 20 s that the walk below may take.
    man->pause_t = 0, man->pause_in = man->chat_cd = 60;
    float nearest = 9;
    // Samples ten times a second and stops once he is 2 m past the player. The second coordinate
    // of a Vec2 is the world's z, hence position.z against here.y.
    for (int k = 0; k < 200 && man->position.z < here.y + 2; ++k) play(0.1f), nearest = std::min(nearest, length(xz(man->position) - here));
    EXPECT_GT(man->position.z, here.y + 2) << "he gets past";
    EXPECT_GT(nearest, 0.9f) << "with room between them";
    // His path was made up for this test, so he goes back to one of the city's and not to his own.
    man->respawn(game->world->ped_paths.front());
}

TEST_F(Crowd, FadesBeforeTheLens) {
    Ped* const man = walker();
    ASSERT_TRUE(man);
    // Measured from the figure and not from the pedestrian, as it is the figure that would fill
    // the picture.
    const Vec3 head = man->hum->world_place().origin + UP * 1.6f;
    // Invisible at half a metre, half faded at one, solid at two. The camera's place is passed in
    // directly, so no frame has to run.
    for (const auto& [away, shown] : {std::pair{0.5f, 0.0f}, {1.0f, 0.5f}, {2.0f, 1.0f}}) {
        man->_clear_view(head + Vec3{away, 0, 0});
        EXPECT_NEAR(man->hum->all<Visual>().front()->opacity, shown, 0.01f) << away << " m";
    }
}

TEST_F(Crowd, JumpsOutOfTheWay) {
    int jumped = 0;
    for (int i = 0; i < 8; ++i) {
        Ped* const man = walker();
        ASSERT_TRUE(man);
        // The same place each time, so that all eight have the same room to jump.
        man->_stand_at({SQUARE.x + 16, SQUARE.z - 12});
        man->_show_here();
        Car* const car = game->traffic._add_car(man->position - Vec3{0, 0, 8}, 0, {1, 0, 0}, "parked", "sedan");
        car->spd = 10;
        // The car starts 8 m behind him at 10 m/s and would reach him in less than a second. Its
        // speed is set again after every frame, because a parked car would not keep it by itself.
        for (int k = 0; k < 20 && man->flee <= 0; ++k) stage->frame(), car->spd = 10;
        jumped += man->flee > 0;
        game->traffic._remove_car(car);
        man->respawn(man->path);
    }
    EXPECT_GE(jumped, 3) << "but for those who see it too late, or have no room";
}

TEST_F(Crowd, NobodyStaysBesideACarThatPushesOnAlongAWall) {
    for (int number = 0; number < 4; ++number) {
        Ped* const man = walker();
        ASSERT_TRUE(man);
        Car* const car = game->traffic._add_car({42.4f, 0.2f, 40}, 4.04f, {1, 0, 0}, "parked", "gt");
        stage->frame();
        // The player is put at the driver's door before he gets in, and clearing enter_t spares
        // the wait for the animation.
        put(car->exit_point(0) + UP * 0.1f, 0);
        me().enter_car(car);
        me().enter_t = 0;
        man->_stand_at({44.8f, 39.5f}), man->_show_here();
        // Odd numbers are angry at the player and want to stay near him, even ones merely stand
        // there; both have to give way.
        if (number % 2) man->_enrage(&me(), 9);  // even if he is angry
        else man->pause_t = 20;
        press(Key::W, true);
        play(4);
        // The key has to come up again, or the next car would drive off by itself.
        press(Key::W, false);
        EXPECT_TRUE(length(man->position - car->position) > 5 || man->act == "cower") << number;
        // The player leaves the car before it is removed.
        me().exit_car(true);
        game->traffic._remove_car(car);
        man->respawn(man->path);
    }
}

TEST_F(Crowd, RunsFromDangerWithoutTurningBackAndForth) {
    struct { const char* what; bool crossfire, parked; } const CASES[] = {{"shots from both sides", true, false}, {"a car in its way", false, true}};
    for (const auto& c : CASES)
        for (int number = 0; number < 8; ++number) {
            // A fixed seed for each number makes a failure repeatable, and both cases run through
            // the same eight.
            luck = Random(uint64_t(number));
            Ped* const man = walker();
            ASSERT_TRUE(man);
            const Vec3 from = man->position, ahead = C::fwd(man->heading);
            put(from + Vec3{0, 0.2f, 25}, PI);
            // The taxi stands 3.5 m ahead and across his way, turned half a radian further with
            // each number, so that he meets it at different angles.
            Car* const taxi = c.parked ? game->traffic._add_car(from + ahead * 3.5f, man->heading + PI / 2 + float(number) * 0.5f, {1, 0.8f, 0}, "parked", "taxi") : nullptr;
            std::vector<Vec3> way{from};
            for (int shot = 0; shot < 12; ++shot) {
                // In the crossfire even shots fall 12 m behind him and odd ones 12 m ahead, each
                // pushing him the other way. In the other case only the first shot falls, and the
                // taxi is what could turn him.
                if (c.crossfire || !shot) man->scare(from + ahead * (shot % 2 ? 12.0f : -12.0f), true);
                play(0.5f);
                way.push_back(man->position);
            }
            int turns = 0;
            // Compares each half second with the one before. Both must have moved him more than
            // half a metre, so that shuffling doesn't count, and the directions must differ by
            // more than 120 degrees: a right-angled corner gives a product of 0 and stays out.
            for (size_t k = 2; k < way.size(); ++k) {
                const Vec3 was = level(way[k - 1] - way[k - 2]), is = level(way[k] - way[k - 1]);
                turns += length(was) > 0.5f && length(is) > 0.5f && dot(unit(was), unit(is)) < -0.5f;         // a street corner is none
            }
            EXPECT_LE(turns, 3) << c.what << ", " << number;
            man->respawn(man->path);
            if (taxi) game->traffic._remove_car(taxi);
        }
}

TEST_F(Crowd, NobodyWalksOnTheSpotAgainstACar) {
    const Vec2 street{-200, -145};               // between houses and flower tubs
    const auto& paths = game->world->ped_paths;
    const auto off = [&](const std::vector<Vec2>& path) { return length(nearest_on(path, street) - street); };
    // The pavement that passes closest to the chosen street. It is a reference into the world's
    // own list, so the test changes only the man's copy of it.
    const std::vector<Vec2>& walk = *std::min_element(paths.begin(), paths.end(), [&](const auto& a, const auto& b) { return off(a) < off(b); });
    const Vec2 from = nearest_on(walk, street);
    // Finds the stretch that the starting point lies on. The path is closed, so the last point is
    // joined to the first by the modulo, and the search ends because the point was taken from one
    // of these stretches.
    size_t at = 0;
    while (length(nearest_on(walk[at], walk[(at + 1) % walk.size()], street) - from) > 0.01f) ++at;
    const size_t after = (at + 1) % walk.size();
    put({street.x, 0.2f, street.y + 18}, PI);
    Ped* const man = walker();
    ASSERT_TRUE(man);
    for (const int number : {2, 21, 61}) {      // of 80 taxis across his way, those that held him up longest
        luck = Random(uint64_t(number));
        // Odd numbers walk in the order of the points, even ones against it; direction, next point
        // and the way ahead all have to follow from the same choice.
        const bool on = number % 2;
        const Vec2 ahead = unit(walk[after] - walk[at]) * (on ? 1.0f : -1.0f);
        man->path = walk;
        man->_reset_route();
        man->_path_dir = on ? 1 : -1;
        man->idx = int(on ? after : at);
        man->flee = man->pause_t = 0, man->pause_in = 60;
        man->_stand_at(from), man->_show_here();
        // The taxi stands 5 m ahead, up to 2 m to either side and up to one radian askew. The
        // draws come from the seeded generator, so another draw before them or another order would
        // give other taxis than the chosen ones.
        const Vec2 there = from + ahead * 5 + right_of(ahead) * luck.uniform(-2, 2);
        Car* const taxi = game->traffic._add_car({there.x, 0.2f, there.y}, heading_of(ahead) + luck.uniform(-1, 1), {1, 0.8f, 0}, "parked", "taxi");
        constexpr size_t WINDOW = 15;            // tenths of a second
        std::vector<Vec3> way;
        std::vector<float> steps;                // m that his feet went
        int on_the_spot = 0;
        for (int k = 0; k < 150; ++k) {
            play(0.1f);
            way.push_back(man->hum->world_place().origin);
            // A running sum of what the legs show, so that the distance over any window is one
            // subtraction.
            steps.push_back((steps.empty() ? 0 : steps.back()) + man->hum->speed * 0.1f);
            // A sample counts when the legs went more than 0.6 m in the last 1.5 s while the body
            // came less than 0.25 m along. The first comparison is possible with the 16th sample,
            // which leaves 135 of the 150.
            if (way.size() > WINDOW) on_the_spot += steps[way.size() - 1] - steps[way.size() - 1 - WINDOW] > 0.6f && length(level(way.back() - way[way.size() - 1 - WINDOW])) < 0.25f;
        }
        EXPECT_LE(on_the_spot, 8) << number;
        game->traffic._remove_car(taxi);
    }
    man->respawn(walk);
}

TEST_F(Crowd, WhoIsCorneredCowersForAMomentOnly) {
    const Vec2 corner{-189.2f, 287.5f};          // his walk leads back to where the shot fell, both ways round
    put({corner.x + 12, 0.2f, corner.y}, 0);
    Ped* const man = walker();
    ASSERT_TRUE(man);
    // The points run out along a line and back over the same ones, so either direction round the
    // path ends up at the same far point.
    man->path = {{-193, 287.2f}, {-192.1f, 285}, {-193.5f, 272.8f}, {-194.8f, 260.5f}, {-193.5f, 272.8f}, {-192.1f, 285}};
    man->_reset_route();
    man->idx = 0, man->_path_dir = -1;
    man->_stand_at(corner), man->_show_here();
    man->_flee_from({-206.5f, 0, 284.2f});
    int cowers = 0;
    // One look a second for 40 s: he must be seen cowering at least once, but in no more than ten
    // of the looks.
    for (int seconds = 0; seconds < 40; ++seconds, play(1)) cowers += man->act == "cower";
    EXPECT_GE(cowers, 1);
    EXPECT_LE(cowers, 10);
    man->respawn(game->world->ped_paths.front());
}

TEST_F(Crowd, KeepsAwayFromAGunman) {
    put({-251, 0.2f, 235}, 0);
    // Gives the crowd time to form round the player's new place before anybody is watched.
    play(5);
    CrowdWatch* const watch = game->add<CrowdWatch>();
    watch->game = game;
    play(0.2f);
    for (int shot = 0; shot < 20; ++shot) {
        // The running cooldown makes the player look like somebody who has just fired, and the
        // fright is then passed to everybody by hand, so no bullet is needed.
        me().fire_cd = 0.2f;
        for (Ped* ped : alive(game->peds)) ped->scare(me().position, true);
        play(1);
    }
    // One is let through: somebody may already have been on his way.
    EXPECT_LE(watch->count("came to the gunman"), 1);
    watch->retire();
}

TEST_F(Crowd, NobodyStrollsPastABurningCar) {
    for (int number = 0; number < 6; ++number) {
        Ped* const man = walker();
        ASSERT_TRUE(man);
        put(man->position + Vec3{0, 0.2f, 16}, PI);    // whoever is far and unseen may be elsewhere by now
        // The car is made anywhere and then moved, because its place depends on the point that the
        // man is walking to.
        Car* const car = game->traffic._add_car({}, 0, {1, 0, 0}, "parked", "sedan");
        const Vec2 next = man->path[size_t(man->idx)], on = unit(next - xz(man->position));
        car->position = man->position + Vec3{on.x, 0, on.y} * 13;        // on his way
        car->hp = 60;
        man->threat = NOWHERE;                   // he has not seen one there before
        bool heeded = false;
        float nearest = 99;
        for (int k = 0; k < 80; ++k) {
            play(0.1f);
            heeded |= man->flee > 0 || man->pause_t > 0 || !man->act.empty();
            // Only the time in which he is calm counts. Whoever runs in fright may pass closer to
            // the car, but nobody may stroll up to it.
            if (man->flee <= 0 && man->act.empty()) nearest = std::min(nearest, length(man->position - car->position));
        }
        EXPECT_TRUE(heeded) << number;
        EXPECT_GT(nearest, 5) << number;
        man->respawn(man->path);
        game->traffic._remove_car(car);
    }
}

TEST_F(Crowd, StopsBeforeABodyAndWalksRoundIt) {
    int found = 0;
    // Goes on until three men have really come upon the body, with 15 tries at most, as some turn
    // off before they reach it.
    for (int number = 0; number < 15 && found < 3; ++number) {
        Ped* const man = walker();
        ASSERT_TRUE(man);
        put(man->position + Vec3{0, 0.2f, 16}, PI);
        const Vec2 on = unit(man->path[size_t(man->idx)] - xz(man->position));
        // The body is entered by hand in both the game's list and the pedestrians' own, so that a
        // search through either of them finds it.
        Ped* const fallen = game->add<Ped>("Fallen");
        game->peds.push_back(fallen);
        Ped::ALL.push_back(fallen);
        fallen->position = man->position + Vec3{on.x, 0, on.y} * 11;
        fallen->dead = true;
        man->threat = NOWHERE, man->pause_in = man->chat_cd = 60;
        int looks = 0;
        float nearest = 99;
        bool looked = false, in_view = false;    // not behind the next corner
        for (int k = 0; k < 200; ++k) {
            play(0.1f);
            const bool now = man->pause_t > 0 || man->act == "film";
            // Counts the moments at which a look begins, so a pause of 3 s is one look and not
            // thirty.
            looks += now && !looked;
            looked = now;
            // From his eyes to just above the body, with only the world in the way. One clear view
            // in the 20 s is enough.
            in_view |= !physics::ray(man->position + UP * 1.6f, fallen->position + UP * 0.5f, C::L_WORLD);
            nearest = std::min(nearest, length(man->position - fallen->position));
        }
        // Only somebody who came within 6 m and could see the body is expected to stop. That he
        // must not walk through it holds for everybody, in the line after this block.
        if (nearest < 6 && in_view) {
            ++found;
            EXPECT_GE(looks, 1) << number;
        }
        EXPECT_GT(nearest, 0.5f) << number;
        man->respawn(man->path);
        fallen->retire();
    }
    EXPECT_EQ(found, 3) << "some turn off before";
}

TEST_F(Crowd, FallsWithTheLoungerUnderIt) {
    Ped* const man = walker();
    // The search reaches 900 m from the square, so the player has to be brought to him afterwards.
    ASSERT_TRUE(man && man->take_spot(0, 900, SQUARE, [&](Vec3 at) {
        return std::any_of(Ped::SPOTS.begin(), Ped::SPOTS.end(), [&](const auto& spot) { return spot->pos == at && spot->role == "sunbather"; });
    }));
    put(man->position + Vec3{0, 0.2f, 6}, 0);
    play(0.5f);
    // All later heights are compared with the hips of the lying figure, so the test doesn't depend
    // on how high the ground is there.
    const float lay = man->hum->bone_pos("Hips").y;
    Breakables::I->damage(man->spot->item, 999, {60, 20, 0}, man->position);
    // Long enough to drop and too short to get up: the hips must be lower, and the head not much
    // above where the hips were.
    play(0.8f);
    EXPECT_LT(man->hum->bone_pos("Hips").y, lay - 0.15f) << "nobody sits on air";
    EXPECT_LT(man->hum->bone_pos("Head").y, lay + 0.3f);
    play(8);
    EXPECT_GT(man->hum->bone_pos("Head").y, lay + 0.7f) << "on her feet again";
    man->respawn(man->path);
}

// Pure numbers, so it runs without a played game.
TEST(CrowdPieces, NumbersOfTheBudget) {
    const float before = Settings::get_v("npc");
    Settings::d["npc"] = 50;
    EXPECT_EQ(city_presence_t358::budget(), 45);
    Settings::d["npc"] = before;

    // The rates change exactly at the limit: in view at 30, 50 and 80 m, out of view already at 12
    // m and then straight to the coarsest one.
    struct { float away; bool in_view; int rate; } const RATES[] = {{29.9f, true, 1}, {30, true, 2}, {50, true, 3}, {80, true, 4}, {11.9f, false, 1}, {12, false, 4}};
    for (const auto& c : RATES) EXPECT_EQ(PedAnimLodT436::rate_at(c.away, c.in_view), c.rate) << c.away;

    EXPECT_EQ(Ped::crowd_pool("Port Lumiere", false).back(), "tb_brute");
    EXPECT_EQ(Ped::crowd_pool("", true).front(), "tb_biz_w");
    const CoastalBirdsT358::Bird gull{0, 12, 9, 0.3f, 0, false};
    // The same bird at two moments: it beats its wings at one second, and at five they are held at
    // exactly zero.
    EXPECT_NE(CoastalBirdsT358::wing_angle(gull, 1), 0);
    EXPECT_EQ(CoastalBirdsT358::wing_angle(gull, 5), 0) << "it glides";
}
