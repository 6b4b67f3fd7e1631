// The hunt, from the first patrol car to the handcuffs.
#include "rules/police.h"

#include "activities/missions.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/marks.h"
#include "game/played_game.h"
#include "pedestrians/cop.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include <algorithm>

// Plays short scenes in the running game and checks who comes, gets out, arrests him, gives up or
// leaves. A scene usually puts the player somewhere, hands him stars through add_crime, places a
// unit with spawn_police_at, lets time pass with play and then looks at the result. Fields such as
// police_cd, busted_t and crime_t are set by hand to keep everything else out of the scene. The
// game is shared, so a scene has to end by forgetting the crime, dismissing the police and
// removing its cars, or the next one starts with them.
class PoliceTest : public PlayedGame {
protected:
    static void clear_the_road() {
        // Goes through a copy, because _remove_car changes game->cars.
        for (Car* car : alive(std::vector(game->cars)))
            if (car->mode != "player" && car->mode != "police") game->traffic._remove_car(car);
    }
};

TEST_F(PoliceTest, OfficersGetOutAndInAgain) {
    put({-33, 0.2f, -40}, 0);
    game->crime.add_crime(2, 2, true);
    // 20 m behind him, as heading 0 looks along +z. That is within GETS_OUT, so the crew may get
    // out as soon as the car is slow.
    Car* const unit = game->police.spawn_police_at({-33, 0, -60}, 0);
    play(4);
    ASSERT_EQ(unit->chase.out_n, 2) << "it stops short of him, and its crew gets out";
    EXPECT_GT(length(unit->position - me().position), 4);
    EXPECT_GT(me().health, 0);
    // Without stars _call_back recalls everybody. At 20 m the car is nearer than GOES_HOME and
    // isn't given up meanwhile.
    game->crime.forget();                        // the chase is over
    play(9);
    EXPECT_EQ(unit->chase.out_n, 0);
    EXPECT_EQ(unit->occ.size(), 2u) << "both sit in it again";
    EXPECT_LT(std::abs(unit->spd), 0.1f) << "and it has come to rest";
    game->police.dismiss();
}

TEST_F(PoliceTest, OfficersWhoLostTheirCarArrestHimOrWalkOff) {
    // With a star the two must arrest him without their car; without one they must leave him
    // alone.
    for (const bool hunted : {true, false}) {
        put({-33, 0.2f, -40}, 0);
        me().cash = 100;
        game->crime.add_crime(1, 1, true);
        game->police.police_cd = 100;            // nobody else comes
        // A handle, because the arrest dismisses the police and the car may be gone by the end.
        const Handle<Car> unit = game->police.spawn_police_at({-33, 0, -60}, 0);
        while (unit.get()->chase.out_n == 0) play(0.1f);
        // A copy for the same reason: the list in the car doesn't outlast it.
        const std::vector<Handle<Cop>> crew = unit.get()->chase.cops;
        // _police_update drops the wreck from units, so nobody calls the officers back. hunts
        // still holds for it while there is a star, and so does their grip on him.
        unit.get()->mode = "wreck";
        if (!hunted) game->crime.forget();
        play(10);
        // One arrest costs a fifth, 100 / 5 = 20.
        EXPECT_EQ(me().cash, hunted ? 80 : 100);
        // After an arrest dismiss has retired them, so this looks above all at the officers of the
        // second round.
        for (const Cop* officer : alive(crew)) {
            EXPECT_EQ(officer->hum->pose->weapon, "none") << "nobody stands there with a drawn gun";
            EXPECT_GT(officer->spd, 0.5f);
        }
        game->police.dismiss();
        if (unit) game->traffic._remove_car(unit.get());
    }
}

TEST_F(PoliceTest, OneComesToTheDoorOfWhoSitsStill) {
    put({-37, 0.2f, -40}, 0);
    Car* const his = game->traffic._add_car({-37, 0, -40}, 0, {1, 1, 1}, "parked", "sedan");
    me().enter_car(his);
    // More than one star, so that an officer at the door can't hold him before STORM has passed.
    game->crime.add_crime(3, 3, true);
    // Three crews in a row behind him, so that there are others who could crowd the door as well.
    for (const float far : {20.0f, 28.0f, 36.0f}) game->police.spawn_police_at({-37, 0, -40 - far}, 0);
    int at_door = 0, close = 0;                  // seconds, and officers
    for (int seconds = 0; seconds < 40; ++seconds) {
        // Set back every second, so that neither death nor arrest, which needs 3 s at the wheel,
        // nor cooling heat ends the scene early.
        me().health = 100, his->hp = Car::MAX_HP, game->police.busted_t = game->crime.crime_t = 0, game->police.police_cd = 10;
        clear_the_road();
        play(1);
        for (const Ped* one : alive(game->peds))
            if (one->sort == Ped::COP) at_door += length(one->position - his->exit_point()) < 0.7f, close += length(one->position - his->position) < 3.2f;
    }
    // Of the 40 s the first 12 are STORM, then he has to walk there; more than 10 must remain.
    EXPECT_GT(at_door, 10);
    // What is left over are the officers near the car but not at its door.
    EXPECT_LT(close - at_door, 10) << "the others keep him covered";
    game->crime.forget();
    game->police.dismiss();
    me().exit_car(true);
    game->traffic._remove_car(his);
}

TEST_F(PoliceTest, WhoCannotShootFromHisCarComesOut) {
    put({-33, 0.2f, -40}, 0);
    game->crime.add_crime(2, 2, true);
    game->police.police_cd = 100;
    Car* const unit = game->police.spawn_police_at({-33, 0, -60}, 0);
    while (unit->chase.out_n == 0) play(0.1f);
    // Nearer to him than to the police car, and placed only once they are out, so the truck bars
    // their line of fire from there.
    const Vec3 between = lerp(unit->position, me().position, 0.6f);
    Car* const truck = game->traffic._add_car(between, PI / 2, {1, 1, 1}, "parked", "firetruck");
    // Full armour, so that any loss shows that a shot has found him.
    const float armour = me().armor = 100;
    play(15);
    // Either will do: an arrest forgets the crime, and wanted is 0.
    EXPECT_TRUE(me().armor < armour || game->crime.wanted == 0) << "they shoot or arrest him";
    game->crime.forget();
    game->police.dismiss();
    game->traffic._remove_car(truck);
}

TEST_F(PoliceTest, AnOfficerWhoWasThrownGetsUp) {
    put({-33, 0.2f, -40}, 0);
    game->crime.add_crime(2, 2, true);
    game->police.police_cd = 100;
    Car* const unit = game->police.spawn_police_at({-33, 0, -60}, 0);
    while (unit->chase.out_n == 0 || unit->chase.cops[0].get()->state == "exit") play(0.1f);
    // Taken once he has left the state "exit", so that the throw doesn't catch him between car and
    // street.
    const Handle<Cop> officer = unit->chase.cops[0];
    officer.get()->car_hit(5, {3, 3, -8});
    ASSERT_TRUE(officer.get()->hum->ragdoll);
    play(0.5f);
    // Half a second after the throw he must have lowered his weapon.
    EXPECT_LT(officer.get()->hum->pose->aim_w, 0.1f) << "nobody shoots while he lies there";
    play(7);
    // He must still be in the game before the next lines may follow the handle.
    ASSERT_TRUE(officer);
    EXPECT_FALSE(officer.get()->hum->ragdoll);
    EXPECT_FALSE(officer.get()->brawling());
    game->crime.forget();
    game->police.dismiss();
}

TEST_F(PoliceTest, ADeadOfficerLiesThereWhileThePlayerIsAbout) {
    put({-33, 0.2f, -40}, 0);                    // he looks the other way
    // Set up through traffic and not as a unit, so no hunt moves this car or its officer.
    Car* const unit = game->traffic._add_car({-33, 0, -60}, 0, {1, 1, 1}, "parked", "police");
    const Handle<Cop> officer = game->add<Cop>("Cop")->spawn_from(*game, *unit, 0);
    game->peds.push_back(officer.get());
    play(2);
    officer.get()->hit(999, {0, 0, 1});
    // Puts his death well into the past, so that from here on it is the player's distance that
    // decides.
    officer.get()->dead_t = 31;
    play(1);
    EXPECT_TRUE(officer);
    // From 20 m to 50 m away, and now he may vanish.
    put({-33, 0.2f, -10}, 0);
    play(1);
    EXPECT_FALSE(officer);
    game->traffic._remove_car(unit);
}

TEST_F(PoliceTest, CutsOffWhoRunsDownTheStreet) {
    put({-35, 0.2f, 40}, PI);
    game->crime.add_crime(2, 2, true);
    // 35 m behind him and facing the same way, so it starts outside GETS_OUT and has to catch up
    // first.
    Car* const unit = game->police.spawn_police_at({-35, 0, 75}, PI);
    press(Key::W, true), press(Key::SHIFT, true);
    // At most 25 s, and over as soon as somebody is out. Other traffic is removed each tenth so
    // that it can't hold up the chase.
    for (int tenths = 0; tenths < 250 && unit->chase.out_n == 0; ++tenths) clear_the_road(), play(0.1f);
    press(Key::W, false), press(Key::SHIFT, false);
    EXPECT_EQ(unit->chase.out_n, 2) << "a car that rolls along behind him never lets anybody out";
    game->crime.forget();
    game->police.dismiss();
}

TEST_F(PoliceTest, AnArrestTakesAFifthAndMostRounds) {
    // 1234 loses 246; a fifth of 4 rounds down to nothing.
    struct { int cash, left; } const CASES[] = {{1234, 988}, {4, 4}};
    for (const auto& c : CASES) {
        put({-33, 0.2f, -40}, 0);
        me().cash = c.cash;
        me().ammo["pistol"] = {5, 99}, me().ammo["smg"] = {30, 90}, me().ammo["grenade"] = {3, 0};
        // He starts with something in his hands, otherwise the check for "none" below would prove
        // nothing.
        me().select_weapon(3);
        game->crime.add_crime(1, 1, true);
        Missions::I->cur = 2, Missions::I->step_ = 1;            // "Lose the police"
        game->police.spawn_police_at({-33, 0, -52}, 0);
        // At most 15 s. The arrest itself ends the wait, since it forgets the crime.
        for (int tenths = 0; tenths < 150 && game->crime.wanted > 0; ++tenths) play(0.1f);
        const SpecialPlace* const station = game->_nearest_special("police", me().position);
        EXPECT_EQ(me().fixed_steps && me().hears, true) << "and free to go";
        ASSERT_TRUE(station);
        EXPECT_LT(length(me().position - station->door), 3) << "taken to the station";
        EXPECT_EQ(me().cash, c.left);
        // Fails if _busted forgets the crime before it tells the missions.
        EXPECT_EQ(Missions::I->done, 0) << "whoever is caught hasn't lost them";
        EXPECT_FALSE(Missions::I->active());
        EXPECT_EQ(me().ammo["pistol"].loaded, 17);
        EXPECT_EQ(me().ammo["pistol"].reserve + me().ammo["smg"].loaded + me().ammo["smg"].reserve, 0);
        // Only smg, shotgun and rifle are emptied, so the grenades stay.
        EXPECT_EQ(me().ammo["grenade"].loaded, 3);
        EXPECT_EQ(me().weapon(), "none");
        EXPECT_TRUE(game->police.units.empty());
    }
}

TEST_F(PoliceTest, WhoIsCaughtWhileHeGetsOutIsTakenToTheStation) {
    put({-33, 0.2f, -40}, 0);
    Car* const car = game->traffic._add_car({-33, 0, -40}, 0, {1, 1, 1}, "parked", "sedan");
    me().enter_car(car);
    play(4);
    me().exit_car();
    // Short enough that he is still getting out, which the next line makes sure of.
    play(0.2f);
    ASSERT_GT(me().exit_t, 0);
    game->crime.add_crime(1, 1, true);
    // Far above both limits. It drains by only 1 a second, so after these 2 s it would still be 8,
    // and the arrest must come in between.
    game->police.busted_t = 10;
    play(2);
    EXPECT_EQ(game->crime.wanted, 0);
    EXPECT_LT(length(me().position - game->_nearest_special("police", me().position)->door), 3);
    game->traffic._remove_car(car);
}

TEST_F(PoliceTest, AnOfficerBesideHimLetsHimIntoNoCar) {
    for (const bool beside : {true, false}) {
        put({-33, 0.2f, -40}, 0);
        Car* const car = game->traffic._add_car({-31, 0, -37}, 0, {1, 1, 1}, "parked", "sedan");
        // 2.5 m behind him or 20 m; only the first officer is held at his side.
        Car* const unit = game->traffic._add_car({-33, 0, beside ? -42.5f : -60.0f}, PI / 2, {1, 1, 1}, "parked", "police");
        Cop* const officer = game->add<Cop>("Cop")->spawn_from(*game, *unit, 0);
        game->peds.push_back(officer);
        game->crime.add_crime(1, 1, true);
        me().enter_car(car);
        // 600 frames, ten seconds. enter_t falls to 0 when he sits or when the attempt is broken
        // off.
        for (int tick = 0; tick < 600 && me().enter_t > 0; ++tick) {
            // Moved along each frame, 1 m from him and so within ARM, however he walks round the
            // car.
            if (beside) officer->position = me().position + Vec3{1, 0, 0};
            stage->frame();
        }
        // With the officer beside him he is arrested on the way and never sits in it; alone he
        // gets in and keeps his star.
        EXPECT_EQ(me().car.get() == car, !beside);
        EXPECT_EQ(game->crime.wanted, beside ? 0 : 1);
        game->crime.forget(), game->police.dismiss();
        if (me().car) me().exit_car(true);
        officer->retire();
        game->traffic._remove_car(unit), game->traffic._remove_car(car);
        play(0.5f);
    }
}

TEST_F(PoliceTest, GivesUpWhoIsOutOfReach) {
    // 18 m is within GETS_OUT and below the 20 m from which patience runs, so the crew gets out
    // and the unit stays. At 30 m nobody gets out, and after 10 s without gain it is given up.
    struct { float far; int out, left; } const CASES[] = {{18, 2, 1}, {30, 0, 0}};           // m; officers on foot; units after 11 s
    for (const auto& c : CASES) {
        put({-33, 0.2f, -40}, 0);
        game->crime.add_crime(2, 2, true);
        game->police.police_cd = 100;            // nobody else comes
        const Handle<Car> unit = game->police.spawn_police_at({-33, 0, -40 - c.far}, 0);
        // As if it had been that near already, so its patience runs from the first frame.
        unit.get()->chase.best = c.far;
        const Vec3 held = unit.get()->position;  // as by a wall
        for (int tenths = 0; tenths < 110; ++tenths) {
            // Neither shots nor an arrest may end the scene before the 11 s are over.
            me().health = 100, game->police.busted_t = 0;
            play(0.1f);
            Car* const there = unit.get();       // until it has given up, and nobody sees it
            // Only while nobody is out; once the crew is on foot the car needs no holding.
            if (there && there->chase.out_n == 0) there->position = held, there->spd = 0;
            // After about 4 s, time enough to get out but well before PATIENCE.
            if (tenths == 40) {
                ASSERT_TRUE(there) << c.far;
                EXPECT_EQ(there->chase.out_n, c.out) << c.far;
            }
        }
        EXPECT_EQ(int(game->police.units.size()), c.left) << c.far;
        game->crime.forget();
        game->police.dismiss();
    }
}

TEST_F(PoliceTest, BarsAStreetAheadOfHimBeforeHeSeesIt) {
    const Vec3 from{-37, 0.2f, -50};             // a long straight street to the south, with others off it
    put(from, 0);
    int tries = 0;
    while (!game->police._spawn_roadblock_at(from + Vec3{0, 0, 55}, 0)) ASSERT_LT(++tries, 600) << "ten seconds";
    int there = 0;
    for (const Car* car : alive(game->cars)) {
        // Picks the cars of the roadblock out of the traffic: siren on and two in the seats.
        if (!car->siren_on || car->occ.size() != 2) continue;
        ++there;
        EXPECT_LT(length(car->position - from - Vec3{0, 0, 55}), 43);
        // However far it had to shift from the 55 m asked for, it must not land right before him.
        EXPECT_GT(car->position.z - from.z, 29);
        EXPECT_FALSE(game->traffic.in_sight(car->position));
    }
    EXPECT_EQ(there, 2);
    for (Car* car : alive(std::vector(game->cars)))
        if (car->siren_on && car->mode == "parked") game->traffic._remove_car(car);
}

TEST_F(PoliceTest, SomebodyComesFromAheadOfWhoRacesAway) {
    const Vec3 from{-37, 0.2f, -50};
    put(from, 0);
    Car* const his = game->traffic._add_car(from, 0, {1, 1, 1}, "parked", "gt");
    me().enter_car(his);
    play(3);
    // Speed in m/s, then lvl_t, then the bounds for how many of 100 come from ahead. Only the
    // first case meets _cuts_him_off: 999 s is longer than he has been alone, and 3 m/s is below
    // RACES. Without it the place is left to chance, hence at most 65.
    struct { const char* when; float speed, star; int least, most; } const CASES[] = {{"a new star", 28, 0, 75, 100}, {"he has been met since", 28, 999, 0, 65}, {"he is slow", 3, 0, 0, 65}};
    for (const auto& c : CASES) {
        int ahead = 0;
        for (int k = 0; k < 100; ++k) {
            game->crime.add_crime(2, 2, true);
            game->crime.lvl_t = c.star;
            his->spd = c.speed;
            // A round without a place counts as not ahead, and the least number has room for a few
            // of these.
            if (!game->police._spawn_police()) continue;         // chance found no place
            const Vec3 off = game->police.units.back().get()->position - his->position;
            // 89 to 176 m: COMES_FROM to COMES_TO with a metre to spare on both sides.
            EXPECT_NEAR(length(off), 132.5f, 43.5f);
            // Above 0 means somewhere in the half before his bonnet.
            ahead += dot(off, his->fwd()) > 0;
            // A unit left over would count as one on its way, and the next round would no longer
            // be cut off.
            game->police.dismiss();
        }
        EXPECT_GE(ahead, c.least) << c.when;
        EXPECT_LE(ahead, c.most) << c.when;
    }
    game->crime.forget();
    his->spd = 0;
    me().exit_car(true);
    game->traffic._remove_car(his);
}

TEST_F(PoliceTest, HeatCoolsOnceNoPoliceVehicleIsNear) {
    // On either side of NEAR, 45 m. The second has 7 m to spare, more than the car gains in 0.3 s.
    struct { const char* when; float far; bool cools; } const CASES[] = {{"a car comes down the street", 40, false}, {"it is farther off", 52, true}};
    for (const auto& c : CASES) {
        put({-33, 0.2f, -40}, 0);
        game->crime.add_crime(1, 1, true);
        // The crime lies far enough back for the heat to fall at once, if nobody is near.
        game->crime.crime_t = 13;
        game->police.police_cd = 10;             // nobody else comes
        game->police.spawn_police_at({-33, 0, -40 - c.far}, 0);
        play(0.3f);
        EXPECT_EQ(game->crime.heat < 1, c.cools) << c.when;
        game->crime.forget();
        game->police.dismiss();
    }
}

TEST_F(PoliceTest, NothingLiesInTheWayOfWhoFlies) {
    struct { const char* kind; bool barred; } const CASES[] = {{"heli", false}, {"boat", false}, {"sedan", true}};
    for (const auto& c : CASES) {
        put({-37, 0.2f, -50}, 0);
        Car* const his = game->traffic._add_car({-37, 0, -50}, 0, {1, 1, 1}, "parked", c.kind);
        me().enter_car(his);
        bool barred = false;
        // The place is partly chance, so the sedan gets many tries; for the others every one of
        // the 600 must fail.
        for (int tries = 0; tries < 600 && !barred; ++tries) barred = game->police._spawn_roadblock();
        EXPECT_EQ(barred, c.barred) << c.kind;
        EXPECT_EQ(game->police._spawn_spike_strip(), c.barred) << c.kind;
        me().exit_car(true);
        game->traffic._remove_car(his);
    }
    for (Car* car : alive(std::vector(game->cars)))
        if (car->siren_on && car->mode == "parked") game->traffic._remove_car(car);
}

TEST_F(PoliceTest, TheHelicopterComesFromBehindWhereverHeLooks) {
    // The four looks along the axes ask for different quarter turns of the helicopter's offset.
    for (const float heading : {0.0f, PI / 2, PI, -PI / 2}) {
        put({-33, 0.2f, -40}, heading);
        // Gives the camera time to turn behind him, as the side is chosen by it and not by his
        // heading.
        play(0.5f);
        EXPECT_TRUE(game->police._ensure_police_heli()) << heading;
        // Also clears _pheli, without which the next heading would be refused.
        game->police.dismiss();
    }
}

TEST_F(PoliceTest, TheHelicopterComesAndGoes) {
    put({-33, 0.2f, -40}, 0);
    game->crime.add_crime(4, 4, true);
    std::string seen;                            // h: it is there, -: it isn't; one letter each 2 s, from when it came
    // 90 s at most, longer than the 40 s that an earlier helicopter can leave in _heli_cd. Twenty
    // letters then cover about 40 s from the first sight.
    for (int k = 0; k < 45 && seen.size() < 20; ++k) {       // the last chase may have had one a moment ago
        me().health = 100, game->police.busted_t = game->crime.crime_t = 0, game->police.police_cd = 10;
        play(2);
        bool there = false;
        // Looks in units alone, so a helicopter that was given up counts as gone although it may
        // still be flying off.
        for (const Car* unit : alive(game->police.units)) there |= unit->has_mark(marks::PHELI);
        if (there || !seen.empty()) seen += there ? 'h' : '-';
    }
    const size_t gone = seen.find("h-");
    EXPECT_NE(gone, seen.npos) << "it gets no nearer, and is given up: " << seen;
    // For instance "hhhhhh--------------" passes. A new 'h' within these letters would mean that
    // it came back before its 40 s were over.
    EXPECT_EQ(seen.find("-h", gone), seen.npos) << "the next one takes its time: " << seen;
    game->crime.forget();
    game->police.dismiss();
}

TEST_F(PoliceTest, BrakesForWhoComesTowardsIt) {
    put({-37, 0.2f, -60}, 0);
    Car* const his = game->traffic._add_car({-37, 0, -60}, 0, {1, 1, 1}, "parked", "sedan");
    me().enter_car(his);
    play(3);
    clear_the_road();
    struct { int stars; float speed; } const CASES[] = {{1, 15}, {1, 4}, {3, 15}};
    // Fast and slow towards a patrol with one star, and fast with three, where the police may
    // drive harder.
    for (const auto& c : CASES) {
        his->position = {-37, his->position.y, -60}, his->heading = 0;
        game->mode = "free";
        game->crime.add_crime(float(c.stars), c.stars, true);
        game->mode = "br";                       // nobody else drives here meanwhile
        // 90 m ahead of him and facing him.
        Car* const unit = game->police.spawn_police_at({-37, 0, 30}, PI);
        // His speed is set anew each frame, so he neither brakes nor rolls out. 400 frames are
        // about 6.7 s, in which he covers just 27 m at 4 m/s, and the unit must do the rest.
        for (int ticks = 0; ticks < 400 && length(unit->position - his->position) > 9; ++ticks) his->spd = c.speed, play(1 / 60.0f);
        // Tells a meeting from a loop that merely ran out.
        EXPECT_LT(length(unit->position - his->position), 10) << "they have met";
        EXPECT_LT(unit->spd, 9) << c.stars << " stars, at " << c.speed << " m/s";
        game->crime.forget();
        game->police.dismiss();
    }
    me().exit_car(true);
    game->traffic._remove_car(his);
}

TEST_F(PoliceTest, ComesInNumbersAndNeverBeforeHisEyes) {
    put({-33, 0.2f, -40}, 0);
    game->crime.add_crime(4, 4, true);
    game->police.police_cd = 0;
    size_t most = 0;
    // Only compared, never followed, so it doesn't matter if a car has gone.
    std::vector<const Car*> known;
    for (int tenths = 0; tenths < 150; ++tenths) {
        me().health = 100;
        play(0.1f);
        most = std::max(most, game->police.units.size());
        for (const Car* unit : alive(game->police.units)) {
            // Each is measured within a tenth of a second of its coming; later it may be as near
            // as it likes.
            if (std::find(known.begin(), known.end(), unit) != known.end()) continue;
            known.push_back(unit);
            // The helicopter may appear 27 m off, behind his back.
            if (!unit->has_mark(marks::PHELI)) {
                EXPECT_GT(length(unit->position - me().position), 60) << "it comes from afar";
            }
        }
    }
    EXPECT_GE(most, 5u);
    // Four stars allow seven, and the helicopter may come on top of them, since its call doesn't
    // look at that number.
    EXPECT_LE(most, 8u);
    game->crime.forget();
    game->police.dismiss();
}
