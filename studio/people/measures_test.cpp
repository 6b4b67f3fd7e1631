/*
 * Checks that the rules for finished bodies notice what they are for: one real body is loaded,
 * spoiled in a different way for each row, and run through check_girth, check_cloth and
 * check_dyes, whose complaints broken_by collects. The first row changes nothing and must bring no
 * complaint.
 */
#include "studio/people/measures.h"
#include "studio/studio.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

// The name must be there: what find_if returns is used unasked.
BodyPiece& piece(std::vector<BodyPiece>& body, const std::string& name) {
    return *std::find_if(body.begin(), body.end(), [&](const BodyPiece& one) { return one.name == name; });
}

void repaint(BodyPiece& worn, Color (*how)(Color)) {
    for (int y = 0; y < worn.picture.height(); ++y)
        for (int x = 0; x < worn.picture.width(); ++x) worn.picture.set(x, y, how(worn.picture.at(x, y)));
}

}  // namespace

TEST(People, SlipsOfFinishedBodiesAreNamed) {
    const std::vector<BodyPiece> street = pieces_of("tb_street");
    ASSERT_FALSE(street.empty());
    const struct { const char* named; void (*slip)(std::vector<BodyPiece>& body); } SLIPS[] = {
        {nullptr, [](auto&) {}},
        {"from LeftForeArm to LeftHand", [](auto& body) {                // arms like sticks
            // Beyond 25 cm from the middle, depth shrinks to 30 % and height moves four fifths of
            // the way to a line that falls at 45 degrees: at x = 0.45 a point at 1.15 m goes to
            // 1.11.
            for (BodyPiece& one : body)
                for (Vec3& p : one.points)
                    if (std::abs(p.x) > 0.25f) p.z *= 0.3f, p.y += (1.55f - std::abs(p.x) - p.y) * 0.8f;
        }},
        {"of the girth", [](auto& body) {
            for (BodyPiece& one : body)
                for (Vec3& p : one.points) p.z *= 1.4f, p.x *= 1.4f;
        }},
        {"prints are stretched on 100 % of Street_Shirt", [](auto& body) { for (Vec2& at : piece(body, "Street_Shirt").cloth) at = at * 2.0f; }},
        {"stripes run askew on ", [](auto& body) { for (Vec2& at : piece(body, "Street_Pants").cloth) std::swap(at.x, at.y); }},
        {"Street_Hair is too dark", [](auto& body) { piece(body, "Street_Hair").picture = Image(8, 8, {0.3f, 0.3f, 0.3f, 1}); }},
        {"Street_Sneakers has a colour", [](auto& body) { repaint(piece(body, "Street_Sneakers"), [](Color c) { return Color{c.r, c.g, c.b * 0.8f, 1}; }); }},
        {"Street_Shirt shows neither", [](auto& body) { repaint(piece(body, "Street_Shirt"), [](Color) { return Color{0.9f, 0.9f, 0.9f, 1}; }); }},
    };
    for (const auto& s : SLIPS) {
        // A fresh copy, so that slips don't add up.
        std::vector<BodyPiece> body = street;
        s.slip(body);
        std::string faults;
        for (const std::string& line : broken_by([&] { check_girth("tb_street", body), check_cloth("tb_street", body), check_dyes("tb_street", body); }))
            faults += line + "\n";
        // A slip may break other rules, too; only its own line is asked for.
        if (s.named) EXPECT_NE(faults.find(s.named), faults.npos) << "not named: " << s.named << "\n" << faults;
        else EXPECT_EQ(faults, "");
    }
}
