/*
 * Harms cars on an otherwise empty stage through hits, dents and punctures, and checks what comes
 * out: named outcomes, triangles left in the meshes, printed text and the numbers that driving
 * gets. Before a test the fixture seeds the shared random source and clears the touch input that
 * belongs to the whole Car class, so that nothing carries over from the test before. Tests that
 * compare points or triangles call show() or stage.frame() first, so that the damage is in the
 * meshes they read.
 */
#include "vehicles/car_damage.h"

#include "core/game.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"

#include "platform/background.h"
#include "platform/random.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

// One car in an empty place, and what is done to it.

namespace {

class CarDamageTest : public testing::Test {
protected:
    void SetUp() override {
        luck = Random(196);
        Car::touch_in = {};
    }
    Car& car(const char* kind) {
        Car* const made = stage.top()->add<Car>(kind);
        made->setup(nullptr, nullptr, {}, 0, {0.9f, 0.2f, 0.3f}, "parked", kind);
        return *made;
    }
    Stage stage;
};

// Triangles of a part that a mesh still shows, at any distance.
int left_of(const Visual& node, int id) {
    int count = 0;
    for (const Surface& s : node.mesh->surfaces()) {
        // The coarser lists index the same points as the finest one, so they are counted together:
        // a part cut from the near view but left in a far one still gives more than zero.
        std::vector<std::vector<uint32_t>> lists = s.coarser;
        lists.push_back(s.indices);
        // A triangle whose first two corners are the same point has no area and counts as removed.
        // The part's number sits in uv2.x in steps of 1/64 and is read at the first corner:
        // 0.171875 * 64 = 11, which is glass_front further down.
        for (const auto& list : lists)
            for (size_t i = 0; i + 2 < list.size(); i += 3) count += list[i] != list[i + 1] && int(s.uv2[list[i]].x * 64) == id;
    }
    return count;
}

}  // namespace

// A part keeps its state between hits, so a row is one history and its order matters. At 30 a time
// the hood has taken 60 when it dents, 120 when it is loose and 150 when it comes off.
TEST_F(CarDamageTest, PartsGiveWayStepByStep) {
    struct { const char* part; float dmg; std::vector<std::string_view> outcomes; } const CASES[] = {
        {"hood", 30, {"hit", "dent", "hit", "loose", "off", "gone"}},
        {"glass_front", 10, {"crack", "crack2", "shatter", "gone"}},
        {"glass_rl", 10, {"crack", "crack2", "shatter", "gone"}},
        {"head_l", 1, {"smash", "gone"}},
        {"tyre_fl", 40, {"puncture", "flat"}},
        {"hubcap_rr", 1, {"pop", "gone"}},
        {"sail", 9, {""}},
    };
    Car& sedan = car("sedan");
    ASSERT_TRUE(sedan.model) << "the studio has made no models yet: build/studio make";
    for (const auto& c : CASES)
        for (const std::string_view outcome : c.outcomes) EXPECT_EQ(sedan.dmg_model().hit_part(c.part, c.dmg, {0, 0, 1}), outcome) << c.part;
    sedan.burnt = true;
    EXPECT_EQ(sedan.dmg_model().hit_part("trunk", 30, {0, 0, 1}), "");
}

TEST_F(CarDamageTest, TellsWhoHarmedIt) {
    Car& sedan = car("sedan");
    Car::kind_dbg = true;
    testing::internal::CaptureStdout();
    sedan.damage(12, "crash");
    const std::string said = testing::internal::GetCapturedStdout();
    // The flag belongs to the class, so left on it would make the cars of later tests print, too.
    Car::kind_dbg = false;
    EXPECT_EQ(said.find("CARDMG sedan 12.0 crash "), 0u) << said;
    EXPECT_EQ(std::count(said.begin(), said.end(), '['), 2) << "two calls: " << said;
}

// A row's second point gives only a direction: the ray may run 30 from the first point and can
// meet a part before or beyond the second. Left is +x and front is +z, so a shot from x = 6 finds
// glass_l and one from x = -6 finds glass_r.
TEST_F(CarDamageTest, AShotMeetsWhatIsInItsWay) {
    struct { const char* kind; Vec3 from, at; const char* part; } const CASES[] = {
        {"sedan", {6, 1.15f, 0.2f}, {0.4f, 1.1f, 0.2f}, "glass_l"},          {"sedan", {-6, 1.15f, 0.2f}, {-0.4f, 1.1f, 0.2f}, "glass_r"},
        {"sedan", {6, 1.15f, -0.5f}, {0.4f, 1.1f, -0.5f}, "glass_rl"},       {"sedan", {6, 0.6f, 0.3f}, {0, 0.6f, 0.3f}, "door_l"},
        {"sedan", {0, 1.4f, 8}, {0.3f, 1.1f, 0.3f}, "glass_front"},          {"sedan", {0, 1.4f, -8}, {0.3f, 1.15f, -0.9f}, "glass_rear"},
        {"sedan", {6, 0.3f, 1.42f}, {0, 0.3f, 1.42f}, "tyre_fl"},            {"sedan", {0, 1.5f, 6}, {0, 0.9f, 1.8f}, "hood"},
        {"sedan", {0.57f, 0.58f, 8}, {0.57f, 0.58f, 0}, "head_l"},           {"sedan", {0, 0.4f, 8}, {0, 0.4f, 0}, "bumper_f"},
        {"wedge", {6, 0.95f, 0}, {0.3f, 0.9f, 0}, "glass_l"},                {"van", {6, 1.5f, 1.2f}, {0.4f, 1.45f, 1.2f}, "glass_l"},
        {"sedan", {6, 2.2f, 0}, {0, 2.2f, 0}, ""},
    };
    for (const auto& c : CASES) EXPECT_EQ(car(c.kind).dmg_model().ray_part(c.from, unit(c.at - c.from), 30).part, c.part) << c.kind << " from " << c.from.x << " " << c.from.y << " " << c.from.z;
}

TEST_F(CarDamageTest, WhatIsGoneIsGoneAtEveryDistance) {
    for (const char* kind : {"sedan", "police", "sports", "van", "convertible"}) {
        Car& it = car(kind);
        CarDamage& damage = it.dmg_model();
        const Visual& body = *it.model->child<Visual>("Body");
        for (const auto& [part, id] : {std::pair{"hood", 1}, {"trunk", 2}, {"bumper_f", 3}, {"glass_front", 11}, {"head_r", 8}}) {
            if (!damage.has_part(part)) continue;
            // Without this check a wrong number would find no triangles before or after the hits,
            // and the zero below would prove nothing.
            EXPECT_GT(left_of(body, id), 0) << kind << " " << part;
            for (int i = 0; i < 3; ++i) damage.hit_part(part, 200, {0, 0, -1}, "crash");
            damage.show();
            EXPECT_TRUE(damage.is_gone(part)) << kind << " " << part;
            EXPECT_EQ(left_of(body, id), 0) << kind << " " << part;
        }
        car_art_of::update_lod(it, 300);
        EXPECT_EQ(it.art_tier, "base") << kind << ": another model would be whole";
        it.repaint({0.2f, 0.4f, 0.9f});
        EXPECT_EQ(it.damaged(), std::string_view(kind) == "police") << kind;
    }
}

TEST_F(CarDamageTest, LettersLieOnTheMetalThatADentHasBent) {
    Car& van = car("van");
    ASSERT_TRUE(van.model);
    const auto* const letters = van.model->child<Visual>("LiveryDelivery");
    const auto* const body = van.model->child<Visual>("Body");
    ASSERT_TRUE(letters && body);
    const std::vector<Vec3> before = letters->mesh->surfaces().front().points;
    for (int i = 0; i < 4; ++i) van.dent({0.98f, 1.4f, -0.9f}, {-1, 0, 0}, 0.08f);
    stage.frame();
    const Surface& s = letters->mesh->surfaces().front();
    ASSERT_GT(s.points.size(), before.size()) << "cut finely";
    int seen = 0, sunk = 0;
    float deepest = 0;
    // Takes the middle of the lettering triangles near the dent, with z from -1.7 to -0.1, and
    // looks for metal between it and a point 0.3 further out. Metal found there would cover the
    // letter.
    for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
        const Vec3 middle = (s.points[s.indices[i]] + s.points[s.indices[i + 1]] + s.points[s.indices[i + 2]]) / 3;
        if (middle.x < 0.5f || std::abs(middle.z + 0.9f) > 0.8f) continue;
        ++seen;
        deepest = std::max(deepest, 0.98f - middle.x);
        const Vec3 from = middle + Vec3{0.3f, 0, 0};
        for (const Surface& metal : body->mesh->surfaces())
            for (size_t k = 0; k + 2 < metal.indices.size(); k += 3) {
                const Vec3 a = metal.points[metal.indices[k]], b = metal.points[metal.indices[k + 1]], c = metal.points[metal.indices[k + 2]], n = cross(b - a, c - a);
                if (std::abs(n.x) < 1e-9f) continue;
                // The line runs along x, so moving x by dot(from - a, n) / n.x is enough to reach
                // the triangle's plane. A plane with n.x near zero runs along the line and would
                // mean dividing by almost nothing, so it was skipped.
                const Vec3 on = from - Vec3{dot(from - a, n) / n.x, 0, 0};
                // v and w are the point's shares of the two edges from a; inside the triangle
                // neither is negative and their sum is at most 1.
                const float v = dot(cross(on - a, c - a), n) / dot(n, n), w = dot(cross(b - a, on - a), n) / dot(n, n);
                if (v >= 0 && w >= 0 && v + w <= 1 && on.x > middle.x && on.x < from.x) { ++sunk; break; }
            }
    }
    EXPECT_GT(seen, 100);
    EXPECT_GT(deepest, 0.05f) << "the dent is there";
    // This is a whole-number division: 150 triangles seen give a limit of 3, so at most 2 may be
    // covered. As seen must be above 100, the limit is 2 or more.
    EXPECT_LT(sunk, seen / 50) << "of " << seen;
}

TEST_F(CarDamageTest, DentsStayShallowAndOutOfTheWall) {
    Car& sedan = car("sedan");
    // Holding the pointer keeps the undamaged mesh, as the bent car has to get one of its own.
    // Points are compared by index below, which needs their order to stay the same.
    const std::shared_ptr<Mesh> before = sedan.model->child<Visual>("Body")->mesh;
    for (int i = 0; i < 8; ++i) sedan.dent({0.3f, 0.5f, 2.4f}, {0, 0, -1}, 0.2f), sedan.dent({0.95f, 0.6f, 0.2f}, {-1, 0, 0}, 0.2f);
    sedan.dmg_model().show();
    float deepest = 0;
    const Visual& body = *sedan.model->child<Visual>("Body");
    ASSERT_NE(body.mesh, before);
    for (size_t k = 0; k < before->surfaces().size(); ++k)
        for (size_t i = 0; i < before->surfaces()[k].points.size(); ++i) deepest = std::max(deepest, length(body.mesh->surfaces()[k].points[i] - before->surfaces()[k].points[i]));
    EXPECT_GT(deepest, 0.1f);
    EXPECT_LE(deepest, 0.161f);
    EXPECT_NE(sedan.model->child<Visual>("DoorL")->mesh, car("sedan").model->child<Visual>("DoorL")->mesh) << "doors bend with the body";
}

TEST_F(CarDamageTest, FromAfarACarIsOnePieceWithAllItsDamage) {
    Car &sedan = car("sedan"), &other = car("sedan");
    const auto parts = [](Car& car) {
        int shown = 0;
        for (const Visual* part : car.model->all<Visual>()) shown += part->mesh && part->in_sight() && part->opacity > 0;
        return shown;
    };
    sedan.crack_glass();
    sedan.dent({0.3f, 0.5f, 2.4f}, {0, 0, -1}, 0.05f);
    sedan.dmg_model().show();
    const int near = parts(sedan);
    for (Car* it : {&sedan, &other}) it->draw_from(30);
    // The single piece is made in the background, so the loop lets some of that work finish and
    // asks again until both cars have theirs.
    while (!sedan.model->child<Visual>("Whole") || !other.model->child<Visual>("Whole")) {       // put together beside the game
        background::finish_some();
        for (Car* it : {&sedan, &other}) it->draw_from(30);
    }
    EXPECT_EQ(parts(sedan), parts(other));
    EXPECT_LT(parts(sedan), near / 2);
    EXPECT_NE(sedan.model->child<Visual>("Whole")->mesh, other.model->child<Visual>("Whole")->mesh) << "the other one has no scratch";
    sedan.dmg_model().hit_part("glass_l", 1000, {1, 0, 0}, "crash");
    // No draw_from() comes between the hit and this count, so the hit itself has to bring the
    // separate parts back.
    EXPECT_GT(parts(sedan), near / 2) << "what breaks now shows at once";
}

// With true, puncture() empties the tyre at once, so the numbers can be read without a frame
// passing. For the moto front is 1 and rear 0: grip_f = 1 - 0.22 = 0.78, top_k = 1 - 0.18 = 0.82,
// pitch_off = 0.05 / 1.4 = 0.035714, sink = 0.05 * 0.5 = 0.025.
TEST_F(CarDamageTest, FlatTyresPullAndSlow) {
    struct { const char* kind; std::vector<const char*> flat; float grip_f, grip_r, top_k, pull, roll, pitch, sink; } const CASES[] = {
        {"sedan", {"WheelFL"}, 0.82f, 1, 0.91f, 0.011f, -0.06875f, 0.019643f, 0.0275f},
        {"sedan", {"WheelFL", "WheelFR", "WheelRL", "WheelRR"}, 0.64f, 0.68f, 0.64f, 0, 0, 0, 0.11f},
        {"moto", {"WheelF"}, 0.78f, 1, 0.82f, 0, 0, 0.035714f, 0.025f},
    };
    for (const auto& c : CASES) {
        CarDamage& damage = car(c.kind).dmg_model();
        for (const char* wheel : c.flat) damage.puncture(wheel, true);
        const float is[] = {damage.grip_f, damage.grip_r, damage.top_k, damage.pull, damage.roll_off, damage.pitch_off, damage.sink};
        const float wanted[] = {c.grip_f, c.grip_r, c.top_k, c.pull, c.roll, c.pitch, c.sink};
        for (int i = 0; i < 7; ++i) EXPECT_NEAR(is[i], wanted[i], 0.0001f) << c.kind << " with " << c.flat.size() << ", number " << i;
    }
}

TEST_F(CarDamageTest, ServicesKnowTheirOwnCars) {
    // Two cars with the same number would leave a set smaller, so a size of 8 at the end means
    // that all of them differ.
    std::set<int> units, plates;
    for (int i = 0; i < 8; ++i) {
        Car& patrol = car(i == 0 ? "moto" : "police");
        patrol.make_police();
        EXPECT_EQ(patrol.kind, "police");
        EXPECT_EQ(patrol.siren_m.size(), 2u);
        const int unit = patrol.marked("t511_unit", 0);
        EXPECT_NE(unit, 7);
        units.insert(unit), plates.insert(patrol.marked("t511_plate", 0));
        patrol.repaint({1, 0, 0}), patrol.swap_tier("near");
        EXPECT_EQ(patrol.marked("t511_unit", 0), unit) << "kept for life";
    }
    EXPECT_EQ(units.size(), 8u);
    EXPECT_EQ(plates.size(), 8u);

    Car& swat = car("van");
    swat.make_swat();
    EXPECT_EQ(swat.siren_m.size(), 2u);
    for (Node* part : swat.model->all<Node>()) {
        if (part->name.starts_with("KitSWAT")) { EXPECT_TRUE(part->visible); }
        if (part->name.starts_with("LiveryDelivery")) { EXPECT_FALSE(part->visible); }
    }
    Car& truck = car("firetruck");
    truck.make_service("firetruck");
    EXPECT_EQ(truck.siren_m.size(), 2u);
}
