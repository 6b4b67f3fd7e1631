/*
 * Measures a finished thing against tables of what its holder expects, and reports misses through
 * must with the item's name. It looks at the geometry in three ways: the distance from a spot to
 * the nearest triangle, the bounds of a cut across z, and the hold points under the item's node.
 * corners holds three entries to a triangle, in the same space as the tables. An item without a
 * row in a table isn't measured by that table.
 */
#include "studio/things/things.h"

#include "platform/image.h"
#include "studio/studio.h"

#include <algorithm>

// What fingers, shoulders and eyes meet on a thing: places of solid steel or wood, handles that fill a fist, hold points at
// their heights, edges that cut forward, and pictures that are no brighter than the game's lamps allow.

namespace {

// The distance is taken to the surface, so a spot in the middle of a part needs a wider `within`:
// the pump is 24 mm in radius and gets 26.
struct Spot { const char *item, *what; Vec3 at; float within = 0.010f; };
constexpr Spot SOLID[] = {
    {"TB_SMG", "butt", {0, -0.0727f, -0.3553f}},     {"ZG_Uzi", "butt", {0, 0.030f, -0.291f}},        {"TB_Rifle", "butt", {0, 0.037f, -0.276f}},
    {"RifleHQ", "butt", {0, 0.037f, -0.276f}},       {"ZG_Sniper", "butt", {0, 0, -0.460f}},          {"ZG_RPG", "rest for the shoulder", {0, 0.060f, -0.170f}},
    {"TB_Shotgun", "butt", {0, -0.020f, -0.318f}},   {"TB_Pistol", "end of the grip", {0, -0.095f, -0.034f}}, {"PistolHQ", "end of the grip", {0, -0.095f, -0.034f}},
    {"ZG_RPG", "first handle", {0, 0.020f, 0.010f}, 0.016f}, {"ZG_RPG", "second handle", {0, 0.020f, 0.280f}, 0.016f},
    {"TB_Shotgun", "pump", {0, 0.045f, 0.350f}, 0.026f}, {"Bat", "knob", {0, 0, -0.065f}, 0.024f},    {"BatHQ", "knob", {0, 0, -0.065f}, 0.024f},
    {"ZG_Katana", "guard", {0, 0.036f, 0.070f}},
};

// point is the start of a node's name, so "Sight" covers "Sight_0".
struct Height { const char *item, *point; float y; };
constexpr Height HEIGHTS[] = {
    {"TB_Pistol", "Muzzle", 0.035f}, {"TB_Pistol", "Sight", 0.055f}, {"PistolHQ", "Muzzle", 0.035f}, {"PistolHQ", "Sight", 0.055f},
    {"TB_Rifle", "Muzzle", 0.100f},  {"TB_Rifle", "Sight", 0.135f},  {"RifleHQ", "Muzzle", 0.045f},  {"ZG_Sniper", "Sight", 0.110f},
    {"ZG_RPG", "Muzzle", 0.085f},
};

struct Handle { const char* item; float z, radius; };
constexpr Handle HANDLES[] = {
    {"Bat", 0.090f, 0.0142f},       {"Bat", -0.010f, 0.0142f},     {"BatHQ", 0.090f, 0.0142f},     {"BatHQ", -0.010f, 0.0142f},
    {"ZG_Katana", 0.015f, 0.018f},  {"ZG_Katana", -0.095f, 0.018f}, {"ZG_Machete", -0.045f, 0.019f},
};

constexpr const char* LIT_UP[] = {"TB_Pistol", "TB_SMG", "TB_Rifle", "TB_Shotgun", "ZG_Uzi", "ZG_Sniper", "ZG_RPG"};

Vec3 closest(Vec3 p, Vec3 a, Vec3 b, Vec3 c) {
    // Tries the 91 points of a grid over the triangle, corners included. The result is never
    // nearer than the true closest point, and coarser on big triangles: along a 12 cm edge the
    // points lie 1 cm apart.
    Vec3 best = a;
    constexpr int STEPS = 12;        // fine enough for things of this size
    for (int i = 0; i <= STEPS; ++i)
        for (int j = 0; i + j <= STEPS; ++j)
            if (const Vec3 at = a + (b - a) * (float(i) / STEPS) + (c - a) * (float(j) / STEPS); length(at - p) < length(best - p)) best = at;
    return best;
}

// Where the thing lies in a plane across it.
Box slice(const std::vector<Vec3>& corners, float z) {
    // Starts inside out, so the first crossing sets both ends. If nothing crosses, x and y come
    // out -18 in size, and a handle measured there has radius -9 and is reported.
    Vec3 low{9, 9, z}, high{-9, -9, z};
    for (size_t t = 0; t < corners.size(); t += 3)
        for (int k = 0; k < 3; ++k) {
            const Vec3 a = corners[t + k], b = corners[t + (k + 1) % 3];
            // Skips edges that stay on one side, touch the plane or lie in it; for the rest the
            // division below can't be by zero. From z 0.1 to 0.3, the plane 0.15 is met a quarter
            // of the way along.
            if ((a.z - z) * (b.z - z) >= 0) continue;
            const Vec3 p = lerp(a, b, (a.z - z) / (a.z - b.z));
            low = {std::min(low.x, p.x), std::min(low.y, p.y), z}, high = {std::max(high.x, p.x), std::max(high.y, p.y), z};
        }
    return {low, high - low};
}

// The game lights these guns up by three quarters: a picture must leave it that room, and the colours mean what one sees.
void check_light(const gltf::Model& model, const std::string& name) {
    // About 0.571, so averages from 0.531 to 0.611 pass.
    constexpr float ROOM = 1 / 1.75f;
    for (const gltf::Material& material : model.materials) {
        // Goes by a mesh's first surface, so a mesh whose name starts with the item's must have
        // one.
        const bool worn = std::any_of(model.meshes.begin(), model.meshes.end(), [&](const gltf::Mesh& mesh) {
            return mesh.name.starts_with(name) && mesh.surfaces.front().material == material.name;
        });
        if (!worn) continue;
        const Image picture = read_image(material.picture.bytes, material.name);
        float light = 0;
        // Green stands for brightness: gun_metal writes its light there unscaled.
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) light += picture.at(x, y).g / float(picture.width() * picture.height());
        must(std::abs(light - ROOM) < 0.04f, "%s: the picture of %s is %.2f bright instead of %.2f", name.c_str(), material.name.c_str(), light, ROOM);
        must(material.color == Color(), "%s: %s has a colour that the game will not show", name.c_str(), material.name.c_str());
    }
}

}  // namespace

void check_grasp(const gltf::Model& model, const std::string& name, const std::vector<Vec3>& corners, const std::function<Vec3(Vec3)>& held) {
    const char* const who = name.c_str();
    for (const Spot& spot : SOLID) {
        if (name != spot.item) continue;
        // Nine metres: without triangles the spot is reported as 9000 mm off.
        float off = 9;
        for (size_t t = 0; t < corners.size(); t += 3) off = std::min(off, length(closest(spot.at, corners[t], corners[t + 1], corners[t + 2]) - spot.at));
        must(off < spot.within, "%s: the %s is %.0f mm off", who, spot.what, off * 1000);
    }
    for (const Handle& handle : HANDLES) {
        if (name != handle.item) continue;
        const Box fist = slice(corners, handle.z + 0.0003f);    // corners may lie in that very plane
        // Two diameters averaged, then halved: 28.4 mm both ways gives 14.2.
        const float radius = (fist.size.x + fist.size.y) / 4;
        must(std::abs(radius - handle.radius) < 0.0015f, "%s: the handle is %.1f mm thick at %.3f instead of %.1f", who, radius * 2000, handle.z, handle.radius * 2000);
    }
    const int item = model.node(name);
    for (const gltf::Node& point : model.nodes) {
        if (point.parent != item) continue;
        for (const Height& row : HEIGHTS)
            if (name == row.item && point.name.starts_with(row.point))
                must(std::abs(held(point.position).y - row.y) < 0.002f, "%s: %s is %.3f high instead of %.3f", who, row.point, held(point.position).y, row.y);
        if (!point.name.starts_with("Muzzle")) continue;
        // The slope that submachine_gun builds in; the two constants have to agree.
        const float rises = (name == "TB_SMG" || name == "SMG" ? 13.391647f : 0) * PI / 180;
        // 0.9999 allows about 0.8 degrees off the barrel. The second test finds a roll about the
        // barrel, which the first can't see; the rise alone leaves y at 0.97.
        must(dot(point.rotation * Vec3{0, 0, 1}, {0, std::sin(rises), std::cos(rises)}) > 0.9999f && (point.rotation * UP).y > 0.9f,
            "%s: the muzzle doesn't look along the barrel", who);
    }
    if (name == "ZG_Katana" || name == "ZG_Machete") {               // a blade bulges towards its edge
        // The greatest x of a cut. At 0.33 it must lie beyond the average of the cuts at 0.10 and
        // 0.44, so a blade mirrored in x fails.
        const auto edge = [&](float z) { const Box cut = slice(corners, z); return cut.low.x + cut.size.x; };
        must(edge(0.33f) > (edge(0.10f) + edge(0.44f)) / 2, "%s doesn't cut to the left", who);
    }
    if (name == "TB_Pistol" || name == "PistolHQ") {
        // Accepts 0.18 to 0.20 from end to end.
        const auto [back, front] = std::minmax_element(corners.begin(), corners.end(), [](Vec3 a, Vec3 b) { return a.z < b.z; });
        must(std::abs(front->z - back->z - 0.19f) < 0.010f, "%s is %.3f long instead of 0.19", who, front->z - back->z);
    }
    if (name == "Phone") {                                           // stands upright, its keys look ahead
        const Box hand = slice(corners, 0.0f);
        // More than half of the corners must lie over 10 mm ahead, and the cut at z 0 must be over
        // twice as high as wide.
        const auto ahead = std::count_if(corners.begin(), corners.end(), [](Vec3 p) { return p.z > 0.010f; });
        must(hand.size.y > 2 * hand.size.x && 2 * size_t(ahead) > corners.size(), "%s doesn't stand upright with its keys ahead", who);
    }
    if (std::find(std::begin(LIT_UP), std::end(LIT_UP), name) != std::end(LIT_UP)) check_light(model, name);
}
