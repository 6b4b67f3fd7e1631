// What somebody does in the street: he phones, smokes, leans on a wall, waves, chats.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/material.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float SOCIAL = 3.4f;                   // m: whom he heeds
constexpr float PUSH = 1.35f;                    // m: as far as he makes room

// These acts have no time of their own: _civ_process ends them with the pause or when he flees.
// Cower and film run on act_t instead.
bool lasts_a_pause(std::string_view act) { return act == "smoke" || act == "crossed" || act == "wave" || act == "phone"; }

void add_box(Node* to, Vec3 size, Vec3 at, Color color, float glow = 0) {
    auto look = std::make_shared<Material>();
    look->color = color;
    if (glow > 0) look->glow = Color{1, 0.35f, 0.05f} * glow;
    Visual* const box = to->add<Visual>("Box");
    box->mesh = Mesh::box(size);
    box->material = look;
    box->position = at;
    box->to = 60;
}

void build_guitar(Node* prop) {
    constexpr const char* MODEL = "assets/models/illustrated_guitar.glb";
    if (files::exists(MODEL)) return void(prop->add(load_model(MODEL)));
    constexpr Color WOOD{0.72f, 0.42f, 0.18f}, DARK{0.25f, 0.14f, 0.07f};
    add_box(prop, {0.36f, 0.09f, 0.26f}, {0, 0, -0.1f}, WOOD);
    add_box(prop, {0.28f, 0.09f, 0.2f}, {0, 0, 0.1f}, WOOD);
    add_box(prop, {0.05f, 0.03f, 0.46f}, {0, 0.02f, 0.42f}, DARK);
    add_box(prop, {0.08f, 0.03f, 0.12f}, {0, 0.02f, 0.69f}, DARK);
    add_box(prop, {0.09f, 0.095f, 0.09f}, {0, 0.003f, 0}, DARK);
}

void build_cigarette(Node* prop) {
    add_box(prop, {0.012f, 0.012f, 0.075f}, {0, 0, 0.03f}, {0.95f, 0.95f, 0.92f});
    add_box(prop, {0.014f, 0.014f, 0.012f}, {0, 0, 0.07f}, {1, 0.45f, 0.1f}, 2);
}

}  // namespace

void Ped::civ_init() {
    civ = true;
    const Vec2 next = path[size_t(idx)];
    // The district of the path point he is at decides the odds: a draw of 0.2 makes a jogger on
    // the beach, but not elsewhere. path must not be empty here.
    if (luck.uniform() >= (beach(world->district_at(next.x, next.y)) ? 0.3f : 0.14f)) return;
    jogger = true;
    base_spd = spd = luck.uniform(2.6f, 3.2f);
    if (had_phone) _put_phone_away();
    // had_phone also tells _clear_act what to put into his hand, so left true it would give the
    // phone back to a jogger.
    had_phone = false;
}

void Ped::_set_act(std::string_view name, float seconds) {
    act = name;
    act_t = seconds;
    // Sets just the wish; _act_tick brings the pose in. The phase is drawn anew only for another
    // act, so repeating the same one doesn't make it jump.
    if (hum && hum->pose && hum->pose->act != name) hum->pose->act_ph = luck.uniform(0, 10);   // neighbours don't move in step
}

void Ped::_clear_act(bool snap) {
    if (hum && (act == "film" || act == "phone")) hum->set_weapon(had_phone ? "phone" : "none");
    act.clear();
    act_t = 0;
    if (lean != 0) rotation.x = lean = 0;
    // Without snap the work ends here and _act_tick fades the pose out. With snap weight, sink and
    // prop go at once.
    if (!snap || !hum || !hum->pose) return;
    hum->pose->act.clear();
    hum->pose->act_w = 0;
    _sink = 0;
    if (Node* const thing = prop.get()) thing->visible = false;
}

// Every frame: poses come and go smoothly, however seldom he thinks.
void Ped::_act_tick(float dt) {
    // At most once a frame, however many callers there are; a second pass would fade twice as
    // fast.
    if (_acted_in == scene::frames() || !hum || !hum->pose) return;
    _acted_in = scene::frames();
    PoseMod& pose = *hum->pose;
    // The phone is shown as a weapon in his hand, not as a pose, so here it counts as no act.
    const std::string_view shown = act == "phone" ? std::string_view() : std::string_view(act);
    if (shown.empty()) {
        if (pose.act.empty()) return;
        pose.act_w = approach(pose.act_w, 0, 3 * dt);
        if (pose.act_w <= 0) pose.act.clear();
    } else if (pose.act != shown && pose.act_w > 0.05f) {
        // One pose is blended at a time, so the old one fades to 0.05 before the name changes.
        // From full weight that takes 0.95 / 5 = 0.19 s, and the switch is hardly seen.
        pose.act_w = approach(pose.act_w, 0, 5 * dt);
    } else {
        pose.act = shown;
        pose.act_w = approach(pose.act_w, 1, (shown == "hands_up" ? 6.0f : 3.0f) * dt);
    }
    // Scaled by his height and the weight: a man of 1.75 m halfway into a cower sinks by 0.15 m.
    _sink = (pose.act == "cower" ? -0.3f : pose.act == "sit" ? -0.4f : 0) * ht / 1.75f * pose.act_w;
    if (Node* const thing = prop.get()) {
        // Goes by the pose that is shown, not by act, so the thing stays in his hand while the
        // pose fades and vanishes below a quarter of its weight.
        thing->visible = (pose.act == "smoke" || pose.act == "strum" || pose.act == "carry") && pose.act_w > 0.25f;
        pose.act_prop = thing;
    }
}

void Ped::_ensure_prop(std::string_view kind) {
    Node* thing = prop.get();
    // The mark on the node tells what it was built as, so the same kind is used again and another
    // kind is built afresh. Any kind but "guitar" gives a cigarette.
    if (!thing || thing->marked<std::string>(marks::KIND) != kind) {
        if (thing) thing->retire();
        thing = add<Node>("Prop");
        thing->mark(marks::KIND, std::string(kind));
        kind == "guitar" ? build_guitar(thing) : build_cigarette(thing);
        prop = thing;
    }
    thing->visible = true;
    if (hum && hum->pose) hum->pose->act_prop = thing;
}

void Ped::_put_phone_away() {
    if (hum && hum->pose && hum->pose->weapon == "phone") hum->set_weapon("none");
}

bool Ped::_mouth_cigar() const { return hum && hum->kind == "tb_boss"; }
bool Ped::_chatty() const { return !jogger && street_role.empty() && aim_t <= 0 && (act.empty() || act == "talk") && !_on_road(); }

// What he does in the pause that has just begun.
void Ped::_pick_pause() {
    if (jogger || !street_role.empty()) {
        pause_t = 0;
        return;
    }
    const auto smoke = [&] {
        if (_mouth_cigar()) return _set_act("crossed");      // he has his own between his teeth
        _ensure_prop("cig");
        _set_act("smoke");
    };
    // One draw shares out the pause: 20% phone, 18% smoke, 17% wall, 11% wave. The remaining 34%,
    // and those who find no wall or car, just stand for the pause_t they already had.
    const float r = luck.uniform();
    if (r < 0.2f) {
        if (!hum->weapons.contains("phone")) hum->give_weapons();
        hum->set_weapon("phone");
        act = "phone";
        pause_t = luck.uniform(6, 14);
    } else if (r < 0.38f) {
        smoke();
        pause_t = luck.uniform(9, 18);
    } else if (r < 0.55f) {
        for (int k = 0; k < 6; ++k) {
            // Six rays, 60 degrees apart and 2.2 m long, starting a quarter turn from his heading.
            // The first wall that fits is taken, not the nearest.
            const Vec3 eye = position + UP * 1.1f, way = C::fwd(heading + PI / 2 + float(k) * PI / 3);
            const Hit wall = physics::ray(eye, eye + way * 2.2f, C::L_WORLD);
            // A normal that points up or down by more than 0.3 belongs to a slope or a ledge,
            // which is nothing to lean on.
            if (!wall || std::abs(wall.normal.y) > 0.3f) continue;
            const Vec3 out = unit(level(wall.normal)), at = wall.point + out * 0.3f;
            if (!world->is_walkable(at.x, at.z) || world->is_road(at.x, at.z)) continue;
            _stand_at(xz(at));
            // He faces along the wall's normal, so his back is to it; look_yaw takes the same
            // angle.
            _face(look_yaw = heading_of(out));
            lean = -0.09f;
            if (luck.uniform() < 0.6f || _mouth_cigar()) _set_act("crossed");
            else smoke();
            pause_t = luck.uniform(8, 18);
            return;
        }
    } else if (r < 0.66f) {
        const Game* const game = _game();
        for (const Car* car : alive(game ? game->cars : std::vector<Handle<Car>>())) {
            if (car->mode != "ai" || length(car->position - position) >= 24) continue;
            look_yaw = heading_of(car->position - position);
            _set_act("wave");
            pause_t = luck.uniform(2.5f, 4);
            return;
        }
    }
}

// A civilian's own life. What comes first wins.
bool Ped::_civ_process(float dt) {
    react_cd = std::max(0.0f, react_cd - dt);
    fight_cd -= dt;
    Game* const game = _game();
    if (game && _at_gunpoint(*game, dt)) return true;
    // Both hold him still until act_t runs out. Afterwards whoever cowered runs and whoever filmed
    // goes on.
    if (act == "cower" || act == "film") {
        act_t -= dt;
        if (act == "film") _turn_to(heading_of(threat - position), 4, dt);
        spd = 0;
        if (act_t > 0) return true;
        // Read before the calls below: _clear_act() empties act, and the old _cornered is put back
        // after _flee_from().
        const bool runs = act == "cower", cornered = _cornered;
        _clear_act();
        if (runs) _flee_from(threat), _cornered = cornered;
        return true;
    }
    if (!street_role.empty()) return _hold_role(game, dt);
    if (lasts_a_pause(act) && (pause_t <= 0 || flee > 0)) _clear_act();
    // After the line above, because _clear_act() sets lean to 0 and he must not stay tilted for
    // another step.
    rotation.x = lean;
    return _chat(dt);
}

// Talk comes in turns. An argument may end in blows.
bool Ped::_chat(float dt) {
    Ped* const other = chat_with.get();
    if (other && flee <= 0) {
        // Turns of 2.4 s, shifted by id. At t = 3 somebody with id 2 has 5 / 2.4 = 2.08, an even
        // turn, and talks; with id 1 it is 4 / 2.4 = 1.67, and he is silent.
        const bool talks = hum && hum->pose && int((hum->pose->t + float(id % 7)) / 2.4f) % 2 == 0;
        const std::string_view wanted = arguing ? "argue" : talks ? "talk" : "";
        if (act != wanted && (act.empty() || act == "talk" || act == "argue")) {
            if (wanted.empty()) act.clear();
            else _set_act(wanted);
        }
        // Blows can fall only in the last 4 s of the pause. The draw comes last, so it is made
        // only when all else fits; at 0.012 a call, 60 calls make it about 52%.
        if (arguing && fight_t <= 0 && fight_cd <= 0 && pause_t > 0 && pause_t < 4 && FIGHT_CD <= 0 && _fight_room() && luck.uniform() < 0.012f)
            _start_npc_fight(other, 7);
    } else {
        if (act == "talk" || act == "argue") act.clear();
        arguing = false;
    }
    return fight_t > 0 && _npc_fight_tick(dt);
}

// He keeps his distance, stops for the player, and falls into talk.
void Ped::_social(float dt, Vec2 p) {
    // The push wears off by 0.4 m/s and keeps its direction. A length of 0 is caught before the
    // division.
    push = push * (length(push) > 0 ? std::max(0.0f, 1 - 0.4f * dt / length(push)) : 0);
    chat_cd -= dt;
    sep_t -= dt;
    if (sep_t > 0) return;
    // The search for neighbours is spread out: the random part keeps people from all looking in
    // the same frame.
    sep_t = 0.25f + luck.uniform(0, 0.05f);
    if (const Game* const game = _game()) {
        const Vec2 to_player = xz(game->player_world_pos()) - p;
        if (const float far = length(to_player); far > 0.01f && far < 1.8f) {
            push += to_player * (-0.5f / far);
            if (!chat_with && pause_t <= 0 && luck.uniform() < 0.3f) {
                pause_t = 0.8f;
                look_yaw = heading_of(to_player);
            }
        }
    }
    for (Ped* other : alive(ALL)) {
        const Vec2 apart = p - xz(other->position);
        // The box test spares most of the square roots; the exact distance is taken after it.
        if (other == this || other->dead || std::abs(apart.x) > SOCIAL || std::abs(apart.y) > SOCIAL) continue;
        if (const float far = length(apart); far < SOCIAL) _meet(*other, apart, far);
    }
    if (const float far = length(push); far > PUSH) push = push * (PUSH / far);
}

void Ped::_meet(Ped& other, Vec2 apart, float far) {
    constexpr float SIDES[] = {1, -1, 0.65f};    // people who meet don't all step the same way
    if (far > 0.001f && far < 2.8f) {
        const Vec2 away = apart / far;
        // At 1.3 m this adds 0.7 m away from the other, and with id % 3 == 0 the next line adds
        // 0.45 m sideways. Past 2.3 m the factor is negative and draws him slightly closer.
        push += away * ((2.3f - far) * 0.7f);
        push += right_of(away) * (SIDES[id % 3] * 0.5f * std::max(2.2f - far, 0.0f));
    }
    const bool free = !chat_with && flee <= 0 && chat_cd <= 0 && _chatty() && !is_double_of(other);
    if (free && far > 1.4f && far < 2.2f && !other.chat_with && other.flee <= 0 && other.chat_cd <= 0 && other._chatty() && luck.uniform() < 0.12f) {
        const bool quarrel = civ && other.civ && luck.uniform() < (_is_tough() || other._is_tough() ? 0.28f : 0.16f);
        const float lasts = luck.uniform(4, 10) + (quarrel ? 4 : 0);
        // A new pair is tied from both sides in one go, and both get the same pause, so neither
        // leaves early on that account.
        chat_with = &other, other.chat_with = this;
        for (Ped* one : {this, &other}) one->pause_t = lasts, one->chat_cd = 30, one->arguing = quarrel;
    } else if (free && far < 2.2f && other.chat_with && other.chat_with.get() != this && !other.arguing && luck.uniform() < 0.06f) {
        // A third joins on his side only: the pair keep each other as partners, and his pause
        // lasts at least as long as that of the one he joined.
        chat_with = &other;
        pause_t = std::max(other.pause_t, 4.0f);
        chat_cd = 30;
    }
    const auto calm = [](const Ped& one) { return one.civ && one.flee <= 0 && one.fight_t <= 0 && one.aggro_t <= 0; };
    if (far >= 1.05f || !calm(*this) || !calm(other) || FIGHT_CD > 0 || !_fight_room()) return;
    const auto faces = [](const Ped& one, Vec2 way) { return dot(way, Vec2{std::sin(one.heading), std::cos(one.heading)}) > 0.05f; };
    const bool rivals = _is_tough() && other._is_tough() && hum && other.hum && hum->kind != other.hum->kind;
    // apart leads from the other to him, so each is tested against the way to his opposite.
    // Strangers come to blows only when both face each other; rivals needn't.
    const float chance = rivals ? 0.22f : faces(*this, -apart) && faces(other, apart) ? 0.1f : 0;
    if (chance > 0 && luck.uniform() < chance) _start_npc_fight(&other, rivals ? 7 : 5.5f);
}
