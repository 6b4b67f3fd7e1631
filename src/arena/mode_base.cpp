/*
 * Keeps what a match needs whatever its rules: it spawns rivals and loot, hands loot out, and
 * handles the player's death and the closing page. A derived mode calls setup() first, as that
 * builds the navigation grid, and then fills the agents and loot lists that the other methods
 * read. Loot passes through take_loot(), which asks either the player's or the rival's rules
 * whether it is used and only then marks it taken; _loot_tick() later removes what is marked. The
 * flags player_dead and over make the death and the closing page happen once.
 */
#include "arena/mode_base.h"

#include "arena/fighter.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/kit.h"
#include "core/mats.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "frontend/hud.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/pickup_looks.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr std::string_view FEMALE[] = {"tb_beach_w", "tb_biz_w", "tb_tourist_w"};
constexpr float SEEN = 150, FADES = 20, TURNS = 70;          // m; nearer than the last they turn and bob
// Loot floats 0.7 m above the ground, so the ring lies 0.08 m above it.
constexpr float RING_BELOW = 0.62f;              // m
constexpr float STILL_FIGHTS = 1;                // s in which his keys mean the fight, not the last page

// What a find looks like from afar: the colour of its ring.
struct Ring { std::string_view type; Color color; const char *file, *node; float scale; };
// Rows without a file get only the ring here; spawn_loot() builds their shape from simple meshes.
// The scale evens out the sizes of the two model files.
constexpr Ring RINGS[] = {
    {"health",  {1, 0.25f, 0.3f},   nullptr, nullptr, 1},
    {"armor",   {0.3f, 0.6f, 1},    nullptr, nullptr, 1},
    {"grenade", {0.6f, 1, 0.3f},    nullptr, nullptr, 1},
    {"shotgun", {1, 0.4f, 0.15f},   "tb_guns", "TB_Shotgun", 1.5f},
    {"rifle",   {0.95f, 0.3f, 1},   "tb_guns", "TB_Rifle",   1.5f},
    {"pistol",  {1, 0.85f, 0.3f},   "weapons", "Pistol",     2.2f},
    {"smg",     {1, 0.55f, 0.2f},   "weapons", "SMG",        2.2f},
};

void part(Visual* shown, const std::shared_ptr<Mesh>& mesh, std::shared_ptr<Material> material, Vec3 at = {}) {
    shown->mesh = mesh, shown->material = std::move(material);
    shown->position = at;
    shown->to = SEEN, shown->fade = FADES;
}

// One model of each gun serves for all copies that lie about.
const Node* gun_model(const Ring& ring) {
    // Keyed by the node's name alone, so two rows with the same name would share a model. A load
    // that fails leaves an empty entry, and the next call tries again.
    static std::map<std::string_view, std::unique_ptr<Node>> models;
    auto& model = models[ring.node];
    if (!model)
        if (const auto file = Kit::load_glb(ring.file))
            if (Node* const found = file->find(ring.node)) model = found->take_out();
    return model.get();
}

}  // namespace

void ModeBase::setup(Game* owner) {
    using namespace std::chrono;
    game = owner, world = owner->world;
    const auto began = steady_clock::now();
    nav.build(*world, owner->cars);
    say("NAV grid %dx%d built in %d ms", nav.w, nav.h, int(duration_cast<milliseconds>(steady_clock::now() - began).count()));
}

std::vector<Node*> ModeBase::combatants() const {
    std::vector<Node*> all;
    for (Fighter* one : alive(agents))
        if (!one->dead && one->steps) all.push_back(one);
    if (!player_dead && game->player) all.push_back(game->player);
    return all;
}

int ModeBase::alive_agents() const {
    int count = 0;
    for (const Fighter* one : alive(agents)) count += !one->dead;
    return count;
}

// Enters the new rival in both the mode's list and the game's list of peds. One height is drawn
// whatever the kind, so the number of draws from luck doesn't depend on it.
Fighter* ModeBase::spawn_agent(std::string_view kind, Vec2 at) {
    const bool woman = std::find(std::begin(FEMALE), std::end(FEMALE), kind) != std::end(FEMALE);
    const float height = kind == "tb_brute" ? luck.uniform(1.9f, 2) : woman ? luck.uniform(1.62f, 1.72f) : luck.uniform(1.72f, 1.86f);
    Fighter* const one = game->add<Fighter>("Fighter")->spawn(this, kind, at, height);
    agents.push_back(one);
    game->peds.push_back(one);
    return one;
}

ModeBase::Item ModeBase::spawn_loot(std::string_view type, Vec2 at) {
    // Built on the first call and shared by all loot after that.
    static const auto box = Mesh::box({0.5f, 0.5f, 0.5f}), upright = Mesh::box({0.14f, 0.4f, 0.53f}), across = Mesh::box({0.4f, 0.14f, 0.53f}),
                      vest = Mesh::tube(0.32f, 0.25f, 0.46f, 6), ball = Mesh::capsule(0.16f, 0.36f), disc = Mesh::tube(0.75f, 0.75f, 0.02f, 24);
    auto item = std::make_shared<Loot>();
    item->p2 = at, item->type = type;
    // Where the ground lies below the sea, the loot floats over the water instead of sinking.
    item->y = std::max(world->ground_base(at.x, at.y), C::SEA_Y) + 0.7f;
    Node* const thing = game->add("Loot");
    thing->position = {at.x, item->y, at.y};
    item->node = thing;
    for (const Ring& ring : RINGS) {
        if (ring.type != type) continue;
        part(pickup_looks::mark(*thing), disc, Mats::neon(ring.color * 1.5f), {0, -RING_BELOW, 0});
        if (!ring.file) break;
        // Without a model the loot shows only its ring, but can be picked up all the same.
        if (const Node* const model = gun_model(ring)) {
            Node* const gun = thing->add(copy_of(*model));
            // The model keeps the place it had in its file, which would set it off from the ring.
            gun->position = {};
            gun->scale = Vec3{1, 1, 1} * ring.scale;
            for (Visual* shown : gun->all<Visual>()) shown->to = SEEN, shown->fade = FADES;
        }
    }
    if (type == "health") {
        part(thing->add<Visual>(), box, Mats::color({0.95f, 0.95f, 0.95f}, 0.4f));
        // The bars are 0.53 deep and the box 0.5, so the cross stands out 0.015 m on either side
        // and doesn't flicker against its faces.
        for (const auto& bar : {upright, across}) part(thing->add<Visual>(), bar, Mats::neon({3, 0.2f, 0.2f}));
    }
    if (type == "armor") part(thing->add<Visual>(), vest, Mats::color({0.15f, 0.3f, 0.7f}, 0.35f, 0.5f, {0.2f, 0.4f, 1}));
    if (type == "grenade") part(thing->add<Visual>(), ball, Mats::color({0.3f, 0.38f, 0.18f}));
    // The list and the caller share the item, so whoever still holds it after it leaves the list
    // can see by its taken flag that it is gone.
    loot.push_back(item);
    return item;
}

void ModeBase::_loot_tick() {
    const Player& player = *game->player;
    // From a car he can't get as close, so the reach is wider.
    const float reach = player.car ? 2.6f : 1.4f;
    for (const Item& item : loot) {
        const float far = length(item->p2 - xz(player.position));
        Node* const node = item->node.get();
        if (far < TURNS && node) {
            node->rotation.y = 1.8f * t;
            // Measured from the item's resting height, so nothing adds up over time. The x
            // position shifts the phase, so neighbours don't bob in step.
            node->position.y = item->y + 0.1f * std::sin(2.5f * t + item->p2.x);
        }
        // The distance is measured flat, so the height is tested apart; otherwise he would collect
        // things from a roof above them.
        if (!player_dead && far < reach && std::abs(player.position.y - item->y) < 2.5f) take_loot(*item, nullptr);
    }
    // Done after the loop, since removing inside it would upset the iteration. What rivals took
    // since the last tick goes too.
    std::erase_if(loot, [](const Item& item) { return item->taken; });
}

bool ModeBase::take_loot(Loot& item, Fighter* who) {
    // The rules apply their effect while answering, so the taken flag has to be tested first or
    // one find would count twice. A refused item stays where it lies.
    if (item.taken || !(who ? _rival_takes(item.type, *who) : _player_takes(item.type))) return false;
    item.taken = true;
    if (Node* const node = item.node.get()) node->retire();
    return true;
}

bool ModeBase::_player_takes(std::string_view type) {
    Player& player = *game->player;
    const auto note = [&](const char* text, float seconds = 2.5f) {
        if (game->hud) game->hud->note(text, seconds);
        if (Sfx::I) Sfx::I->play_ui("whoosh", -10);
        return true;
    };
    // At 100 it answers no and changes nothing; otherwise it adds 50 up to the limit, so 80
    // becomes 100.
    const auto more = [](float& of) { return of < 100 && (of = std::min(of + 50, 100.0f), true); };
    // An empty magazine is filled first.
    const auto rounds = [&](std::string_view gun, int magazine, int then, int else_) {
        // The gun must already have an entry, even an empty one. For the gun picked up both ways
        // give the same total: an empty shotgun gets 6 loaded and 12 in reserve, a loaded one 18
        // in reserve.
        Player::Rounds& held = player.ammo.find(gun)->second;
        if (held.loaded == 0) held.loaded = magazine, held.reserve += then;
        else held.reserve += else_;
    };
    // Changes weapon only if he holds one of the lesser ones named, so a pistol found never
    // replaces a rifle in his hands.
    const auto take_up = [&](int slot, std::initializer_list<std::string_view> instead_of) {
        if (std::find(instead_of.begin(), instead_of.end(), player.weapon()) != instead_of.end()) player.select_weapon(slot);
    };
    // At full health the result is false, so the find stays for later.
    if (type == "health") return more(player.health) && note("Health +50", 2);
    if (type == "armor") return more(player.armor) && note("Body armor +50", 2);
    if (type == "pistol") {
        rounds("pistol", 17, 17, 34), rounds("shotgun", 6, 0, 8);
        take_up(2, {"none", "bat"});
        return note("Pistol +34 rounds (key 3)  •  Shotgun shells (key 8)");
    }
    if (type == "smg") {
        rounds("smg", 30, 30, 60), rounds("rifle", 30, 0, 30);
        take_up(3, {"none", "bat", "pistol"});
        return note("SMG +60 rounds (key 4)  •  Rifle +30 (key 9)");
    }
    if (type == "shotgun") {
        rounds("shotgun", 6, 12, 18);
        take_up(7, {"none", "bat", "pistol"});
        return note("Shotgun +18 shells (key 8)");
    }
    if (type == "rifle") {
        rounds("rifle", 30, 30, 60);
        take_up(8, {"none", "bat", "pistol", "smg"});
        return note("Rifle +60 rounds (key 9)");
    }
    // Whatever type wasn't handled above ends here and counts as grenades.
    player.ammo["grenade"].loaded += 2;
    return note("Grenades +2 (key 6)");
}

// Accepts everything, even what does him no good; it is nearest_loot() that keeps him from walking
// to such things.
bool ModeBase::_rival_takes(std::string_view type, Fighter& who) {
    if (type == "health") who.hp = std::min(who.hp + 50, who.max_hp);
    else if (type == "armor") who.armor = std::min(who.armor + 50, 100.0f);
    else if (const int rank = Fighter::rank(type); rank > 0) {
        const int magazine = Fighter::magazine(type);
        // A better gun replaces his and comes with one magazine loaded and one in reserve. A
        // second one of his own adds two magazines, any other gun just 20 rounds.
        if (rank > Fighter::rank(who.gun)) who.take_gun(type), who.mag = who.reserve = magazine;
        else who.reserve += type == who.gun ? 2 * magazine : 20;
    }
    return true;
}

// Here most is first the limit and then the distance of the best so far, so it only shrinks. The
// result is null if nothing useful lies within it.
ModeBase::Item ModeBase::nearest_loot(Vec2 from, const Fighter& who, float most) const {
    Item best;
    for (const Item& item : loot) {
        const float far = length(item->p2 - from);
        const int rank = Fighter::rank(item->type);
        // Health is passed over above 80% of his maximum, armor above 60, and a lesser gun while
        // he has more than 30 rounds in reserve.
        const bool useless = (item->type == "health" && who.hp > 0.8f * who.max_hp) || (item->type == "armor" && who.armor > 60) ||
                             (rank > 0 && rank < Fighter::rank(who.gun) && who.reserve > 30);
        if (!item->taken && !useless && far < most) most = far, best = item;
    }
    return best;
}

void ModeBase::on_player_hit(Fighter& by, float) { hurt_t = HURT, hurt_from = by.pos2(); }

void ModeBase::on_player_dead() {
    if (player_dead) return;
    player_dead = true;
    dead_t = 0;
    Player& player = *game->player;
    // The car is stopped before he leaves it, or it would drive on without him.
    if (Car* const car = player.car.get()) car->spd = 0, player.exit_car(true);
    constexpr const char* FALLS[] = {"death_rifle_front", "death_shot_back", "death_fall_forward"};
    player.hum->set_weapon("none");
    player.hum->die(FALLS[luck.whole(0, 2)]);
    player.fixed_steps = false;
    player.velocity = {};
    player.start_death_cam();
    // It toggles, so calling it while inactive would switch slow motion on.
    if (BulletTime::I && BulletTime::I->active) BulletTime::I->toggle();
}

std::vector<std::pair<Vec3, std::string>> ModeBase::map_icons() const {
    std::vector<std::pair<Vec3, std::string>> icons;
    const Vec3 player = game->player->position;
    for (const Item& item : loot)
        if (std::abs(item->p2.x - player.x) < 160 && std::abs(item->p2.y - player.z) < 160)
            icons.push_back({{item->p2.x, 0, item->p2.y}, item->type == "health" || item->type == "armor" ? item->type : "weapon"});
    return icons;
}

void ModeBase::end_screen(const std::string& title, Color color, const std::vector<std::string>& lines) {
    if (over) return;
    over = true;
    // A simulation needs only the result, so it prints one line and opens no page.
    if (run::option("--sim=")) {
        std::string all;
        for (const std::string& line : lines) all += (all.empty() ? "" : ", ") + line;
        return say("SIM END %s [%s] t=%.1f", title.c_str(), all.c_str(), double(t));
    }
    const auto [layer, column] = UiKit::overlay(game, 0.45f);
    layer->layer = 60;
    column->add(UiKit::label(title, 64, color, true, 12));
    for (const std::string& line : lines) column->add(UiKit::label(line, 24, {1, 0.95f, 1}, false, 5));
    column->add<Control>()->least = {1, 12};
    Button* const again = column->add(UiKit::button("RESTART", 28, UiKit::PINK));
    again->on_press = [this] { game->restart_mode(); };
    Button* const leave = column->add(UiKit::button("MAIN MENU", 28, UiKit::CYAN));
    leave->on_press = [this] { game->to_menu(); };
    again->off = leave->off = true;
    // The focus comes with the enabling, so a key still pressed from the fight can't start a new
    // match.
    layer->after(STILL_FIGHTS, [again, leave] {
        again->off = leave->off = false;
        again->focus();
    });
    if (BulletTime::I && BulletTime::I->active) BulletTime::I->toggle();
    // A pause would stop the film before it reaches its end and quits, so the page appears over a
    // running scene.
    if (game->shot_mode || run::option("--brfilm=")) return;
    input::capture_mouse(false);
    scene::paused = true;
}
