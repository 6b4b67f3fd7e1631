// What a body carries: every item hangs hidden below it, and the pose layer puts the one in hand where the hands are.
#include "characters/humanoid.h"

#include "core/constants.h"
#include "core/kit.h"
#include "core/weapons.h"
#include "pose/pose_mod.h"

#include "platform/assets.h"
#include "platform/body.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <cctype>

namespace {

constexpr float HQ_PISTOL_NATIVE_LEN = 0.2362f, HQ_PISTOL_TARGET_LEN = 0.19f;        // m

// Finer models that take the place of others where their files exist.
constexpr struct { const char *weapon, *file, *node; } HQ_WEAPONS[] = {
    {"pistol",  "wpn_pistol_hq",  "ZG_PistolHQ"},
    {"rifle",   "wpn_rifle_hq",   "ZG_RifleHQ"},
    {"bat",     "wpn_bat_hq",     "ZG_BatHQ"},
    {"grenade", "wpn_grenade_hq", "ZG_GrenadeHQ"},
};

constexpr float PHONE_SEEN = 30;                 // m
constexpr float LIES_FOR = 25;                   // s until a dropped item is gone

bool on_disk(std::string_view file) { return files::exists("assets/models/" + std::string(file) + ".glb"); }

// One copy of a material for all bodies.
std::shared_ptr<Material> brightened(const std::shared_ptr<Material>& look) {
    static std::map<const Material*, std::pair<std::shared_ptr<Material>, std::shared_ptr<Material>>> known;      // keeps the key alive
    if (!look) return look;
    auto& entry = known[look.get()];
    if (!entry.first) {
        entry = {look, std::make_shared<Material>(*look)};
        // Only the alpha of the old colour survives; any tint it had is replaced.
        entry.second->color = {1.75f, 1.75f, 1.75f, look->color.a};
        entry.second->shine = 0.6f;
    }
    return entry.second;
}

// Guns are drawn brighter than their pictures.
void gun_mats(Node& gun) {
    for (Visual* part : gun.all<Visual>()) {
        if (!part->mesh) continue;
        part->shadow = Visual::CASTS;
        const size_t surfaces = part->mesh->surfaces().size();
        // One slot per surface has to exist before the loop writes into it by index.
        part->materials.resize(surfaces);
        for (size_t i = 0; i < surfaces; ++i) part->materials[i] = brightened(part->in_effect(int(i)));
    }
}

std::shared_ptr<Material> plain(Color color, float rough, float metal) {
    auto look = std::make_shared<Material>();
    look->color = as_light(color);
    look->rough = rough;
    look->metal = metal;
    return look;
}

// Returns the part so that the caller can still change it, as make_grenade does with the scale of
// its ball.
Visual* add_part(Node& to, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> look, Vec3 at, float pitch = 0) {
    Visual* const part = to.add<Visual>();
    part->mesh = std::move(mesh);
    part->material = std::move(look);
    part->position = at;
    part->rotation.x = pitch;
    return part;
}

std::unique_ptr<Node> make_grenade() {
    // Static, so all grenades share their meshes and materials, and only the nodes are made anew.
    static const auto BODY = Mesh::ball(0.045f), CAP = Mesh::tube(0.016f, 0.018f, 0.03f, 12), LEVER = Mesh::box({0.012f, 0.008f, 0.08f});
    static const auto GREEN = plain({0.22f, 0.26f, 0.14f}, 0.6f, 0.3f), STEEL = plain({0.6f, 0.6f, 0.58f}, 0.3f, 0.9f);
    auto item = std::make_unique<Node>();
    add_part(*item, BODY, GREEN, {})->scale = {1, 1.1f, 1.2f};
    add_part(*item, CAP, STEEL, {0, 0, 0.06f}, PI / 2);
    add_part(*item, LEVER, STEEL, {0, 0.04f, 0.02f});
    return item;
}

std::unique_ptr<Node> make_molotov() {
    static const auto BOTTLE = Mesh::tube(0.016f, 0.036f, 0.24f, 12), RAG = Mesh::tube(0.02f, 0.015f, 0.07f, 8);
    static const auto GLASS = [] {
        auto look = plain({0.32f, 0.42f, 0.18f, 0.75f}, 0.08f, 0.2f);
        look->way = Material::BLEND;
        return look;
    }();
    static const auto CLOTH = [] {
        auto look = plain({0.9f, 0.85f, 0.75f}, 1, 0);
        look->glow = as_light({1.0f, 0.45f, 0.1f});
        look->glow_energy = 1.5f;
        return look;
    }();
    auto item = std::make_unique<Node>();
    add_part(*item, BOTTLE, GLASS, {0, 0, 0.04f}, PI / 2);
    add_part(*item, RAG, CLOTH, {0, 0, 0.19f}, PI / 2);
    return item;
}

// The file's first node with everything that hangs on it, its hold points as direct children.
std::unique_ptr<Node> make_fine(const char* file, bool pistol) {
    const std::unique_ptr<Node> loaded = Kit::load_glb(std::string("hq_weapons/") + file + "_lod0");
    if (!loaded || loaded->children().empty()) return nullptr;
    // 0.19 / 0.2362 makes the pistol about 0.804 of its size in the file. Other weapons keep
    // theirs.
    const float size = pistol ? HQ_PISTOL_TARGET_LEN / HQ_PISTOL_NATIVE_LEN : 1;
    const Vec3 shift = pistol ? Vec3{0, -0.03f * size, 0} : Vec3{};
    // Taken out of the loaded tree, which is destroyed on return and would take the node with it.
    std::unique_ptr<Node> source = loaded->children().front()->take_out();
    auto item = std::make_unique<Node>();
    // The children leave their parent and lose its transform, so size and shift are applied to
    // each by hand: a pistol point at y 0.05 ends at 0.05 * 0.804 - 0.024 = 0.016. The parent
    // follows after the loop, when it has no children left that would be scaled a second time.
    while (!source->children().empty()) {
        std::unique_ptr<Node> part = source->children().front()->take_out();
        part->position = part->position * size + shift;
        part->scale *= size;
        item->add(std::move(part));
    }
    source->position = shift;
    source->scale *= size;
    item->add(std::move(source));
    for (Visual* part : item->all<Visual>()) part->shadow = Visual::CASTS;
    return item;
}

// Finds a child by the beginning of its name. Null if there is no item or no such child.
Node* child_named(const Handle<Node>& item, const char* beginning) {
    return item ? item.get()->child(std::string(beginning) + "*") : nullptr;
}

}  // namespace

// Fills weapons in three rounds: nodes from the weapon files, the two home-made throwables, then
// finer models that replace entries of the same name. Everything new starts hidden, so set_weapon
// has to follow before anything shows. skel must exist by then.
void Humanoid::give_weapons() {
    PosedThings* carried = child<PosedThings>("Carried");
    if (!carried) carried = add<PosedThings>("Carried");
    carried->skeleton = skel;
    // Ignores a missing item. For a name already in use it only overwrites the handle; the old
    // node still hangs below Carried until somebody retires it.
    const auto put = [&](std::string_view weapon, std::string_view node, std::unique_ptr<Node> item) {
        if (!item) return;
        item->name = node;
        item->visible = false;
        weapons[std::string(weapon)] = carried->add(std::move(item));
    };
    // Loads each file once for all weapons in it. A failed load is remembered as null and not
    // tried again.
    std::map<std::string_view, std::unique_ptr<Node>> open;
    for (const Weapon& weapon : WEAPONS) {
        if (!weapon.file) continue;
        if (!open.contains(weapon.file)) open[weapon.file] = Kit::load_glb(weapon.file);
        Node* const file = open[weapon.file].get();
        Node* const found = file ? file->find(weapon.node) : nullptr;
        if (!found) {
            if (file) warn("%s lacks %s", weapon.file, weapon.node);
            continue;
        }
        // Moved out and not copied, so a node of a file can serve one row of WEAPONS.
        std::unique_ptr<Node> item = found->take_out();
        // Where the item lay among the others in its file must not become an offset from the hand.
        item->position = {};
        if (weapon.kind == Weapon::SHOT) gun_mats(*item);
        if (weapon.name == "phone")
            for (Visual* part : item->all<Visual>()) part->to = PHONE_SEEN;
        put(weapon.name, weapon.node, std::move(item));
    }
    put("grenade", "Grenade", make_grenade());
    put("molotov", "Molotov", make_molotov());

    for (const auto& fine : HQ_WEAPONS) {
        if (!on_disk(std::string("hq_weapons/") + fine.file + "_lod0")) continue;
        std::unique_ptr<Node> item = make_fine(fine.file, std::string_view(fine.weapon) == "pistol");
        if (!item) continue;
        char_layer(item.get());
        // Must be read before put, which overwrites the handle.
        Node* const before = weapons.contains(fine.weapon) ? weapons[fine.weapon].get() : nullptr;
        const bool in_hand = before && pose && pose->held.get() == before;
        put(fine.weapon, fine.node, std::move(item));
        // The pose layer would otherwise go on holding the node that is retired below, and the
        // hand would turn up empty.
        if (in_hand) {
            pose->held = weapons[fine.weapon];
            pose->held.get()->visible = true;
        }
        if (before) before->retire();
    }
}

// Shows the one item of that name, hides the rest and tells the pose layer. A name without an
// item, such as "none", leaves the hands empty but still sets stance and hold.
void Humanoid::set_weapon(std::string_view name) {
    Node* in_hand = nullptr;
    for (const auto& [weapon, handle] : weapons) {
        Node* const item = handle.get();
        if (!item) continue;
        item->visible = weapon == name;
        if (item->visible) in_hand = item;
    }
    const Weapon* const row = weapon_of(name);
    // Names outside the weapon table stand for their own hold. Smg, rifle and shotgun share the
    // rifle stance; anything else but a pistol is "un" and walks with the unarmed gaits.
    const std::string_view held_as = row ? row->held_as : name;
    stance = held_as == "pistol" ? "pistol" : held_as == "smg" || held_as == "rifle" || held_as == "shotgun" ? "rifle" : "un";
    if (!pose) return;
    if (Node* const second = pose->held2.get()) second->visible = false;
    pose->weapon = held_as;
    pose->held = in_hand;
    pose->start_switch(nullptr);                 // what was still being put away is gone
    skel->pose_again();                          // he may shoot before the next picture
}

// It falls onto its side and lies there for a while.
void Humanoid::drop_held() {
    if (!pose) return;
    if (Node* const second = pose->held2.get()) second->visible = false;
    Node* const item = pose->held.get();
    // What has been dropped or put away is hidden already, so a second call lets nothing fall.
    if (!item || !item->visible) return;
    // The item itself stays in weapons and can be shown again by set_weapon. What falls is a copy
    // that belongs to the scene, not to the body.
    item->visible = false;
    if (!scene::current()) return;

    std::unique_ptr<Node> copy = copy_of(*item);
    copy->visible = true;
    copy->set_local(item->world_place());
    Node* const falling = scene::current()->add(std::move(copy));
    const Vec3 from = falling->position, turned_from = falling->rotation;
    // Starts a little above, so that an item held at or just below the surface still finds its
    // ground.
    const Hit ground = physics::ray(from + UP * 0.2f, from - UP * 3, C::GROUND);
    const float floor = ground ? ground.point.y + 0.04f : from.y - 1;
    // Time of a free fall: one metre takes about 0.45 s. The lower limit keeps an item close to
    // the ground from snapping down.
    const float lasts = std::max(0.12f, std::sqrt(2 * std::max(0.0f, from.y - floor) / 9.8f));
    // Levelled, rolled a quarter turn onto its side, and turned by up to 0.6 rad either way so
    // that dropped items don't all lie alike.
    const Vec3 turned_to{0, turned_from.y + luck.uniform(-0.6f, 0.6f), PI / 2};
    falling->glide(lasts, Ease::IN, [=](float k) {
        falling->position.y = lerp(from.y, floor, k);
        falling->rotation = lerp(turned_from, turned_to, k);
    });
    falling->after(LIES_FOR, [=] { falling->retire(); });
}

Node* Humanoid::muzzle() const { return pose ? child_named(pose->held, "Muzzle") : nullptr; }
Node* Humanoid::eject() const { return pose ? child_named(pose->held, "Eject") : nullptr; }

// The point's position within the item, not in the world, or NOWHERE if the item or the point is
// lacking. The name must go on with an underscore after the word.
Vec3 Humanoid::socket(const Node* item, std::string_view word) {
    const Node* const point = item ? item->child(std::string(word) + "_*") : nullptr;
    return point ? point->position : NOWHERE;
}
