// The left hand draws the magazine, fetches a new one at the belt and seats it. Shotguns take their shells one by one.
#include "pose/long_way.h"

#include "characters/humanoid.h"

#include "platform/visual.h"

#include <algorithm>
#include <array>
#include <cctype>

namespace {

// Leads the left hand along a path set by p.reload_k and puts a loose magazine or shell into its
// palm for part of the way. While a loose magazine is out, the gun's own magazine parts are hidden
// and a cover closes the well; _free_loose turns both back. _reload_support has to run on after
// the reload too, because the call that finds none under way is what clears up.
struct Block { Vec3 size; Color color; };
constexpr Block PISTOL_MAG{{0.022f, 0.085f, 0.032f}, {0.18f, 0.18f, 0.16f}}, MAG{{0.028f, 0.095f, 0.04f}, {0.12f, 0.13f, 0.14f}};
constexpr Color SHELL{1.85f, 1.25f, 0.35f};
constexpr struct { std::string_view weapon; Block cover; } WELLS[] = {
    {"pistol",  {{0.018f, 0.005f, 0.026f}, {0.22f, 0.23f, 0.25f}}},
    {"shotgun", {{0.016f, 0.005f, 0.022f}, {0.18f, 0.14f, 0.1f}}},
    {"smg",     {{0.02f, 0.006f, 0.028f}, {0.16f, 0.16f, 0.17f}}},
    {"rifle",   {{0.02f, 0.006f, 0.03f}, {0.2f, 0.18f, 0.14f}}},
};

std::shared_ptr<Material> painted(Color color, bool unlit) {
    auto made = std::make_shared<Material>();
    made->color = color;
    made->unlit = unlit;
    if (!unlit) made->metal = 0.45f, made->rough = 0.48f;
    return made;
}

// The word "image" contains "mag" and has to be shut out. Names with "t52" in front are shut out
// as well, which leaves the cover T528_MagWell to its own rule. The cast is needed because
// std::tolower is undefined for negative values.
bool is_magazine(const Node& part) {
    std::string name = part.name;
    std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return name.find("mag") != std::string::npos && name.find("muzzle") == std::string::npos && name.find("image") == std::string::npos && !name.starts_with("t52");
}

// From one place to the next, each until its own share of the way.
Vec3 along(float k, std::initializer_list<std::pair<float, Vec3>> stops) {
    auto from = stops.begin();
    for (auto to = from + 1; to != stops.end(); from = to++)
        if (k < to->first) return lerp(from->second, to->second, (k - from->first) / (to->first - from->first));
    return from->second;
}

}  // namespace

Vec3 LongWay::_mag_well_local() const {
    const Vec3 own = Humanoid::socket(p.held.get(), "Mag");
    if (somewhere(own)) return own;
    return p.weapon == "pistol" ? Vec3{0, -0.08f, 0} : p.weapon == "shotgun" ? Vec3{0, -0.07f, 0.08f} : Vec3{0, -0.1f, 0.04f};
}

void LongWay::_reload_support() {
    if (p.reload_k < 0 || p.sitting || p.riding > 0) return _free_loose();
    const Gun g = gun();
    const bool shells = p.weapon == "shotgun";
    const Vec3 well = g * _mag_well_local(), out = well - g.x * 0.13f - g.y * 0.1f + g.z * 0.02f;
    const Vec3 belt = at(p._hips) + fw * 0.1f - rt * 0.18f + UP * 0.04f;
    const Vec3 port = g.place.origin + g.z * 0.08f - g.y * 0.07f - g.x * 0.02f, below = port - g.y * 0.08f - g.x * 0.08f;
    // A shotgun goes through its path four times in a reload: at 0.3 the product is 1.2, so the
    // second shell is 0.2 of the way.
    const float k = shells ? 4 * p.reload_k - std::floor(4 * p.reload_k) : p.reload_k;
    const Vec3 hand = shells ? along(k, {{0, belt}, {0.45f, below}, {0.7f, port}, {1, belt}})
                             : along(k, {{0, well}, {0.18f, well}, {0.36f, out}, {0.5f, belt}, {0.68f, out}, {0.86f, well}, {1, well}});
    reach(left, hand, -UP - rt * 0.5f - fw * 0.2f);
    p._weapon_orient_palm(left, g.z * 0.4f - g.x * 0.7f + g.y * 0.2f, g.y * 0.3f - g.x * 0.5f + g.z * 0.4f);

    // The magazine changes between gun and hand at 0.16 and 0.88, while the hand rests at the
    // well, so the exchange happens in place. A shell vanishes just after reaching the port at
    // 0.7, and the hand goes back to the belt empty.
    if (shells ? k >= 0.72f : k <= 0.16f || k >= 0.88f) return _free_loose();
    if (!_loose_mag) {
        const Block& looks = p.weapon == "pistol" ? PISTOL_MAG : MAG;
        Visual* const loose = p.hum->add<Visual>("T525_LooseMag");
        loose->free_standing = true;
        loose->mesh = shells ? Mesh::tube(0.01f, 0.011f, 0.065f, 8) : Mesh::box(looks.size);
        loose->material = painted(shells ? SHELL : looks.color, true);
        _loose_mag = loose;
        if (!shells) _set_baked_mag_visible(false);
    }
    _loose_mag.get()->set_world({{g.x, g.y, g.z}, palm_of(left) - g.y * 0.04f + g.z * 0.01f});
}

void LongWay::_free_loose() {
    if (!_loose_mag) return;
    _loose_mag.get()->visible = false;           // it may be drawn once more
    _loose_mag.get()->retire();
    _set_baked_mag_visible(true);
}

// Without its magazine the gun shows a closed well.
void LongWay::_set_baked_mag_visible(bool on) {
    Node* const item = p.held.get();
    if (!item) return;
    for (Node* part : item->all())
        if (part != item && is_magazine(*part)) part->visible = on;
    Visual* cover = item->child<Visual>("T528_MagWell");
    // The cover is made when a magazine is first hidden, then stays on the gun and is only shown
    // or hidden.
    if (!cover && !on) {
        cover = item->add<Visual>("T528_MagWell");
        for (const auto& well : WELLS)
            if (well.weapon == p.weapon) cover->mesh = Mesh::box(well.cover.size), cover->material = painted(well.cover.color, false);
        cover->position = _mag_well_local() + Vec3{0, 0.012f, 0};
    }
    if (cover) cover->visible = !on;
}
