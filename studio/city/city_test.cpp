/*
 * Measures the city's plan and its generated shapes against numbers and rules that must still hold
 * after the generators change. The first two tests ask heights(), crossings(), cells() and plan()
 * directly; the one for Shaper builds small forms and adds up their volume. The tests of houses
 * take lots from plan(), and most let builder_of(family) fill the mesh of a Mason, near or far,
 * and search its triangles by texture coordinate or by ray. The last one asks notes_of() for solid
 * blocks instead of a mesh.
 */
#include "studio/city/cells.h"
#include "studio/city/crossings.h"
#include "studio/city/heights.h"
#include "studio/city/mason.h"

#include "platform/geometry.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(CityGround, HeightsWherePeopleWalkAndSwim) {
    struct { const char* where; Vec2 at; float low, high; } const PLACES[] = {
        {"the start",                       {-10, -6.5f},    0.14f, 0.16f},
        {"behind the marina's quay",        {76, -60},       0.45f, 0.51f},
        {"in the middle of a bridge",       {133, 113},      0.49f, 0.51f},
        {"the sand before the water",       {-638, -60},     -0.5f, -0.2f},
        {"the bed of the bay",              {120, 340},      -2.6f, -2.4f},
        {"below the cruise ship",           {-185, -642},    -2.6f, -2.0f},
    };
    for (const auto& place : PLACES) {
        const float h = heights().at(place.at.x, place.at.y);
        EXPECT_TRUE(h >= place.low && h <= place.high) << place.where << ": " << h;
    }
}

TEST(CityStreets, ZebrasLeadFromSidewalkToSidewalk) {
    // An empty list would pass the loop below without a single check, so a least number comes
    // first.
    ASSERT_GT(crossings().size(), 200u);
    for (const Crossing& c : crossings()) {
        // Both ends lie 1.6 m beyond the edge of the road: for a width of 8 m they are 5.6 m to
        // either side of the middle. There the cells must have stopped being road.
        const Vec2 across = right_of(c.way) * (c.width / 2 + 1.6f);
        EXPECT_TRUE(cells().road(c.middle)) << c.middle.x << ", " << c.middle.y;
        EXPECT_TRUE(!cells().road(c.middle + across) && !cells().road(c.middle - across)) << c.middle.x << ", " << c.middle.y;
        // Half the zebra's depth is added because c.middle is its middle: its near edge, too, has
        // to stay farther than ZEBRA_BACK from the node.
        EXPECT_GT(length(c.middle - plan().nodes[size_t(c.node)]), ZEBRA_BACK + ZEBRA_DEPTH / 2);
    }
}

// Triangles of a closed form that look outwards enclose a positive volume.
TEST(Shaper, FormsLookOutwards) {
    // The volumes follow from the measures: the box is 2 x 1 x 2, the beam 5 long by 3, 4, 5. Ball
    // and turned cylinder stay a little under 4.19 and 6.28, as 24 sides cut off the curve. The
    // moulding alone is an open ring, so two slabs close it into 2 x 2 x 1.
    const struct { const char* form; void (*shape)(Shaper& s); float volume; } FORMS[] = {
        {"box",      [](Shaper& s) { s.box({-1, 0, -1}, {1, 1, 1}); }, 4},
        {"beam",     [](Shaper& s) { s.beam({0, 0, 0}, {3, 0, 4}, 1); }, 5},
        {"ball",     [](Shaper& s) { s.ball({5, 5, 5}, 1, 24); }, 4.1f},
        {"turned",   [](Shaper& s) { s.turned({}, {{0, 0}, {1, 0}, {1, 2}, {0, 2}}, 24); }, 6.2f},
        {"moulding", [](Shaper& s) { s.moulding(rectangle(2, 2), {{0, 0}, {0, 1}}, true), s.slab(rectangle(2, 2), 1), s.slab(rectangle(2, 2), 0, false); }, 4},
    };
    for (const auto& f : FORMS) {
        gltf::Model model;
        Shaper shaper(model, f.form);
        f.shape(shaper);
        float volume = 0;
        for (const gltf::Surface& s : shaper.mesh.surfaces)
            for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                const Vec3 a = s.points[s.indices[i]], b = s.points[s.indices[i + 1]], c = s.points[s.indices[i + 2]];
                // Each triangle spans a tetrahedron with the origin, and this is its signed
                // volume. In a closed form the parts outside cancel out, so the ball may lie at 5,
                // 5, 5. A face turned inwards counts with the wrong sign; a box wholly inside out
                // would give -4.
                volume += dot(a, cross(b, c)) / 6;
            }
        EXPECT_NEAR(volume, f.volume, 0.15f) << f.form;
    }
}

// A window that is lit when one stands before the house is lit from afar as well: both versions count it alike, in the same place.
TEST(Houses, FarWindowsStandWhereNearOnesDo) {
    const auto is_window = [](int layer) { return layer >= WINDOWS; };
    for (const std::string family : {"town_shop", "apartment", "deco_hotel", "narrow_shop", "town_wide"}) {
        const Lot& lot = *std::find_if(plan().lots.begin(), plan().lots.end(), [&](const Lot& l) { return l.family == family && l.width > 12; });
        gltf::Model model;
        HouseNotes notes, again;
        Mason near(model, "near", lot, notes), far(model, "far", lot, again);
        builder_of(family)(near, false), builder_of(family)(far, true);

        // Where the far version has the middle of a window: quads are a, b, c, d with uv growing from a to c.
        const auto far_place = [&](Vec2 window) {
            for (const gltf::Surface& s : far.mesh.surfaces)
                for (size_t i = 0; i + 3 < s.points.size(); ++i) {
                    const Vec2 from = s.uv[i], to = s.uv[i + 2];
                    // Point i has to be corner a of a window that looks along +z, with i + 2 as
                    // the opposite corner. Since i moves on by one and not by four, it also starts
                    // at b, which runs to d; that start drops out because u must grow and v must
                    // fall on the way.
                    if (!is_window(s.looks[i].layer) || s.normals[i].z < 0.99f || s.normals[i + 2] != s.normals[i] || to.x <= from.x || to.y >= from.y) continue;
                    // Both differences in y are negative, so v comes out positive: between 1 and
                    // -2, a window at -0.5 gives -1.5 / -3 = 0.5.
                    const float u = (window.x - from.x) / (to.x - from.x), v = (window.y - from.y) / (to.y - from.y);
                    if (u > 0 && u < 1 && v > 0 && v < 1) return Vec3{lerp(s.points[i].x, s.points[i + 2].x, u), lerp(s.points[i].y, s.points[i + 2].y, v), 0};
                }
            return NOWHERE;
        };
        int compared = 0;
        for (const gltf::Surface& s : near.mesh.surfaces)
            for (size_t k = 0; k + 5 < s.indices.size(); k += 3) {
                const uint32_t a = s.indices[k], c = s.indices[k + 2];
                // Indices such as 0, 1, 2, 0, 2, 3 make a quad: the second triangle begins with a
                // and c of the first. The step is one triangle, so k also lands on 0, 2, 3, whose
                // follower begins with another point and is passed over.
                if (s.indices[k + 3] != a || s.indices[k + 4] != c) continue;      // a quad's second triangle, or none
                const Vec3 middle = (s.points[a] + s.points[c]) / 2;
                const bool dormer = 1 - s.uv[a].y > 19;          // only the near version has them
                if (!is_window(s.looks[a].layer) || s.normals[a].z < 0.99f || middle.y < 5 || dormer) continue;
                const Vec3 there = far_place((s.uv[a] + s.uv[c]) / 2);
                ASSERT_TRUE(somewhere(there)) << family << " has no far window for " << middle.x << ", " << middle.y;
                EXPECT_LT(length(Vec2{there.x - middle.x, there.y - middle.y}), 0.9f) << family;
                ++compared;
            }
        // The filters above may leave out every window of a house; then nothing would have been
        // compared, and this fails.
        EXPECT_GT(compared, 3) << family;
    }
}

// Nobody looks into a house through a wall that was left out. Rays run in from all sides, at the height of eyes and of windows.
TEST(Houses, WallsAreClosedAllRound) {
    for (const Lot& lot : plan().lots) {
        if (!lot.built()) continue;
        for (const bool far : {false, true}) {
            gltf::Model model;
            HouseNotes notes;
            Mason m(model, lot.model(), lot, notes);
            builder_of(lot.family)(m, far);
            const auto closed = [&](Vec3 eye, Vec3 way) {
                for (const gltf::Surface& s : m.mesh.surfaces)
                    for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                        const Vec3 a = s.points[s.indices[i]], b = s.points[s.indices[i + 1]], c = s.points[s.indices[i + 2]];
                        // A triangle stops the ray only with its front, whose normal points
                        // against the way. The outer face of the opposite wall looks along the
                        // way, so it can't stand in for a missing one.
                        if (dot(cross(b - a, c - a), way) < 0 && ray_triangle(eye, way, a, b, c) < 1000) return true;
                    }
                return false;
            };
            constexpr float EYES[] = {1.63f, 3.1f}, EACH = 1.37f;    // m
            for (int side = 0; side < 4; ++side) {
                // Sides 0 to 3 look along +z, +x, -z and -x; the second number of these Vec2 is z.
                // Odd sides run along z, so their half length is m.z().
                const Vec2 out = Vec2{std::sin(float(side) * PI / 2), std::cos(float(side) * PI / 2)}, along = left_of(out);
                const float half = side % 2 ? m.z() : m.x();
                // Rays keep 1.2 m from both corners: a half of 5 m gives -3.8, -2.43, -1.06, 0.31,
                // 1.68 and 3.05.
                for (const float high : EYES)
                    for (float at = -half + 1.2f; at < half - 1.2f; at += EACH) {
                        const Vec2 eye = out * 60 + along * at;
                        if (side % 2 && eye.y > m.z() - m.porch - 0.3f) continue;        // porches are open
                        EXPECT_TRUE(closed({eye.x, high, eye.y}, {-out.x, 0, -out.y})) << lot.model() << (far ? " from afar" : "") << ", side " << side << " at " << at << ", " << high << " m up";
                    }
            }
        }
    }
}

// Whoever lands on a roof stands on what he sees, and wings pass beside the upper parts of stepped houses.
TEST(Houses, SolidWhereOneSeesThem) {
    struct { const char* family; Vec3 at; bool solid; } const PLACES[] = {    // parts of half the width, of the height, of half the depth
        {"control_tower", {0.9f, 0.5f, 0.9f}, false}, {"control_tower", {0, 0.5f, 0}, true}, {"control_tower", {0.9f, 0.1f, 0.9f}, true},
        {"house_1", {0.9f, 0.9f, 0.9f}, false},       {"house_1", {0, 0.9f, 0}, true},
        {"hangar", {0.95f, 0.8f, 0}, false},          {"hangar", {0, 0.8f, 0}, true},
        {"motel", {0.5f, 0.1f, 0.97f}, false},        {"motel", {0.5f, 0.9f, 0.97f}, true},
        {"tower", {0.3f, 0.5f, 0.3f}, true},
    };
    for (const auto& place : PLACES) {
        const Lot& lot = *std::find_if(plan().lots.begin(), plan().lots.end(), [&](const Lot& l) { return l.family == place.family; });
        const HouseNotes notes = notes_of(lot);
        // Parts become metres about the middle of the lot: 0.9 on a lot 20 m wide is x = 9, and
        // 0.5 of a height of 30 m is y = 15.
        const Vec3 at{place.at.x * lot.width / 2, place.at.y * lot.height, place.at.z * lot.depth / 2};
        const bool solid = std::any_of(notes.blocks.begin(), notes.blocks.end(), [&](const HouseNotes::Block& b) {
            const Vec2 off = xz(at) - b.middle;
            // A block's size is its full width and depth, hence the halves; from and to are
            // heights, and a point on the border counts as inside.
            return std::abs(off.x) <= b.size.x / 2 && std::abs(off.y) <= b.size.y / 2 && at.y >= b.from && at.y <= b.to;
        });
        EXPECT_EQ(solid, place.solid) << place.family << " at " << at.x << ", " << at.y << ", " << at.z;
    }
}
