#include "studio/things/things.h"

#include "pose/gun_grips.h"
#include "studio/studio.h"

#include <algorithm>

// Hands, shoulders and shells look for guns where these rules say. Points are metres in the gun's own space: z to the
// muzzle, y up, x to the shooter's left, the origin in the grip.

namespace {

struct Outline {
    const char* item;
    float butt = 0;              // z of the end that lies in the shoulder; 0: where the game holds it, if at all
    float tip = 0;               // z of the barrel's or the blade's end; 0: anywhere
    Vec3 palm = NOWHERE;         // of the left hand, likewise: wood or steel must be within a hand's thickness
    std::vector<const char*> points;                 // hold points by how their names begin
    bool magazine = false;       // a mesh of its own, for reloads
};
const Outline OUTLINES[] = {
    {"TB_Pistol", 0, 0.126f, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0"}, true},
    {"PistolHQ", 0, 0.126f, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0"}, true},
    {"TB_SMG", -0.368f, 0, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0"}, true},    // a plate aslant: its middle is at -0.355
    {"ZG_Uzi", 0, 0, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0", "Stock_Butt_0"}, true},
    {"TB_Rifle", 0, 0, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0", "Stock_Butt_0", "Fore_L_0"}, true},
    {"RifleHQ", -0.276f, 0.62f, {0, 0.028f, 0.385f}, {"Muzzle", "Eject", "Sight_0", "Mag_0", "Stock_Butt_0", "Fore_L_0"}, true},
    {"ZG_Sniper", 0, 0, NOWHERE, {"Muzzle", "Eject", "Sight_0", "Mag_0", "Stock_Butt_0"}, true},
    {"ZG_RPG", -0.42f, 0, NOWHERE, {"Muzzle", "Sight_0"}},
    {"TB_Shotgun", 0, 0, NOWHERE, {"Muzzle", "Eject", "Sight_0"}},
    {"Bat", -0.072f, 0.75f},
    {"BatHQ", -0.072f, 0.75f},
    {"ZG_Katana", 0, 0.80f},
    {"ZG_Machete", 0, 0.45f},
    {"Pistol", 0, 0.126f},
    {"SMG", -0.368f, 0, {0, 0.012f, 0.13f}},
    {"Phone"},
    {"GrenadeHQ"},
};

Outline as_held(Outline row) {
    for (const GunGrip& grip : GUN_GRIPS) {
        if (grip.item != row.item || grip.support == GunGrip::FIST) continue;
        if (row.butt == 0) row.butt = -grip.stock;
        if (!somewhere(row.palm)) row.palm = grip.fore;
    }
    return row;
}

bool belongs(const gltf::Model& model, int node, int item) {
    while (node >= 0 && node != item) node = model.nodes[node].parent;
    return node == item;
}

}  // namespace

void check_thing(const gltf::Model& model, const std::string& name, float scale, Vec3 moved) {
    const auto row = std::find_if(std::begin(OUTLINES), std::end(OUTLINES), [&](const Outline& row) { return row.item == name; });
    const int item = model.node(name);
    if (row == std::end(OUTLINES) || item < 0) return must(false, "there is no %s, or no rule for it", name.c_str());
    const Outline known = as_held(*row);
    const auto held = [&](Vec3 point) { return point * scale - moved; };

    float back = 9, front = -9, nearest = 9;
    bool magazine = false;
    std::vector<Vec3> corners;
    for (size_t i = 0; i < model.nodes.size(); ++i) {
        const gltf::Node& node = model.nodes[i];
        if (node.mesh < 0 || !belongs(model, int(i), item)) continue;
        magazine |= node.name.find("Mag") != std::string::npos;
        must(!node.name.starts_with("T52"), "%s: names like %s are the game's own", name.c_str(), node.name.c_str());
        for (const gltf::Surface& surface : model.meshes[node.mesh].surfaces)
            for (size_t t = 0; t < surface.indices.size(); t += 3) {
                const Vec3 a = held(surface.points[surface.indices[t]]), b = held(surface.points[surface.indices[t + 1]]),
                           c = held(surface.points[surface.indices[t + 2]]);
                for (const Vec3 p : {a, b, c}) corners.push_back(p), back = std::min(back, p.z), front = std::max(front, p.z);
                for (const Vec3 p : {a, b, c, (a + b) / 2, (b + c) / 2, (c + a) / 2, (a + b + c) / 3})
                    if (somewhere(known.palm)) nearest = std::min(nearest, length(p - known.palm));
            }
    }
    const char* const who = name.c_str();
    if (known.butt != 0) must(std::abs(back - known.butt) < 0.010f, "%s ends at %.3f instead of %.3f", who, back, known.butt);
    if (known.tip != 0) must(std::abs(front - known.tip) < 0.010f, "%s reaches to %.3f instead of %.3f", who, front, known.tip);
    if (somewhere(known.palm)) must(nearest < 0.035f, "%s is %.0f mm away from the left palm", who, nearest * 1000);
    must(magazine || !known.magazine, "%s has no magazine to take out", who);

    for (const char* wanted : known.points) {
        const auto point = std::find_if(model.nodes.begin(), model.nodes.end(),
            [&](const gltf::Node& node) { return node.parent == item && node.name.starts_with(wanted); });
        if (point == model.nodes.end()) { must(false, "%s has no point %s", who, wanted); continue; }
        const Vec3 at = held(point->position);
        const std::string what = wanted;
        if (what == "Muzzle") must(std::abs(at.z - front) < 0.015f || name == "TB_SMG",
            "%s: the muzzle is at %.3f, the barrel ends at %.3f", who, at.z, front);
        if (what == "Eject") must((point->rotation * Vec3{1, 0, 0}).x < -0.99f && at.x < 0, "%s throws its shells to the left", who);
        if (what == "Stock_Butt_0") must(std::abs(at.z - known.butt) < 0.002f || name == "ZG_RPG", "%s: its butt is elsewhere", who);
    }
    check_grasp(model, name, corners, held);
}
