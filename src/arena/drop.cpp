// The first seconds of a match: the plane, the fall, the canopy.
#include "arena/mode_br.h"

#include "arena/fighter.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/kit.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "pose/pose_mod.h"

#include "platform/camera.h"
#include "platform/camera_arm.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float PLANE_ALT = 150, PLANE_SPD = 55;             // m, m/s
constexpr float FREEFALL_V = 36, CHUTE_V = 5.5f;             // m/s
// CHUTE_UP is SHOULDERS plus the 3 m between the canopy's rim and the upper end of its harness.
// Whoever changes the mesh has to change this, and the 3 in _steer_canopy, with it.
constexpr float CHUTE_AGL = 60, FLARE_AGL = 5, CHUTE_UP = 4.45f, SHOULDERS = 1.45f;      // m
constexpr float DEPLOY_DUR = 0.75f;              // s
constexpr float LEAVES = 0.92f, LEAVES_SIMULATED = 0.45f;    // part of the way at which he has to jump
constexpr float DRIFTS = 7;                      // m that the plane's speed carries him on

// Used both for choosing the course and for the forced jump, so the spot that _make_plane tests is
// the one where an idle player really gets out.
float leaves() { return run::option("--sim=") ? LEAVES_SIMULATED : LEAVES; }

// Fourteen gores on thin lines, with the harness below.
std::shared_ptr<Mesh> canopy_mesh() {
    constexpr int GORES = 14, RINGS = 6;
    // The cloth stops at 92% of the quarter circle, which leaves a vent of about 0.34 m at the
    // top. RIM is the radius of ring 0, where the lines have to meet the cloth.
    constexpr float REACH = 0.92f * PI / 2, RIM = 2.9f * 0.93f;
    constexpr Color STRIPES[] = {{1, 0.24f, 0.6f}, {0.97f, 0.95f, 0.93f}, {1, 0.24f, 0.6f}, {0.1f, 0.78f, 0.86f}};
    Surface cloth;
    const auto face = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d, Color color) {
        // One normal for the whole face, turned upwards whichever way the corners run, so
        // neighbouring gores are lit alike.
        const Vec3 normal = unit(cross(b - a, c - a));
        for (const Vec3 p : {a, b, c, a, c, d}) cloth.points.push_back(p), cloth.normals.push_back(normal.y < 0 ? -normal : normal), cloth.colors.push_back(color);
    };
    const auto spot = [&](int gore, int ring) {
        const float up = float(ring) / RINGS * REACH, turn = 2 * PI * float(gore) / GORES;
        // The radius bulges by 7% halfway up: the factor is 0.93 at the rim and at the top, and 1
        // at ring 3.
        const float radius = 2.9f * std::cos(up) * (0.93f + 0.07f * std::sin(PI * float(ring) / RINGS));
        return Vec3{radius * std::cos(turn), 1.35f * std::sin(up) / std::sin(REACH), radius * std::sin(turn)};
    };
    const auto strap = [&](Vec3 a, Vec3 b, float wide, Color color) {
        // Two strips crossed at right angles, because a single flat one would vanish when seen
        // edge on.
        for (const Vec3 aside : {Vec3{wide / 2, 0, 0}, Vec3{0, 0, wide / 2}}) face(a - aside, a + aside, b + aside, b - aside, color);
    };
    for (int gore = 0; gore < GORES; ++gore) {
        for (int ring = 0; ring < RINGS; ++ring)
            face(spot(gore, ring), spot(gore + 1, ring), spot(gore + 1, ring + 1), spot(gore, ring + 1), STRIPES[gore % 4] * (0.82f + 0.18f * float(ring) / RINGS));
        const float turn = 2 * PI * float(gore) / GORES;
        const Vec3 rim{RIM * std::cos(turn), 0, RIM * std::sin(turn)};
        // Lines from the left half run to the left shoulder and the others to the right one.
        strap(rim, {rim.x < 0 ? -0.2f : 0.2f, -3, 0}, 0.024f, {0.16f, 0.16f, 0.18f});
    }
    constexpr Color WEB{0.12f, 0.12f, 0.14f};
    constexpr Vec3 CHEST{0, -3.38f, 0.06f};
    for (const float side : {-0.2f, 0.2f}) strap({side, -3, 0}, CHEST, 0.036f, WEB);
    strap({-0.2f, -3.05f, 0.04f}, {0.2f, -3.05f, 0.04f}, 0.036f, WEB);
    return std::make_shared<Mesh>(std::vector<Surface>{cloth});
}

void fly_pose(PoseMod& pose, float diving, float canopy, bool airborne) {
    pose.skydiving = diving, pose.canopy = canopy, pose.airborne = airborne;
    // Either of these left over from before would compete with the flying pose.
    pose.sitting = pose.acro_on = false;
}

}  // namespace

Visual* ModeBR::_canopy() {
    // Mesh and material are built at the first call and shared by all canopies: a change to the
    // material would show on each of them. Only the node is new.
    static const auto mesh = canopy_mesh();
    static const auto cloth = [] {
        auto material = std::make_shared<Material>();
        material->vertex_colors = material->both_sides = true;
        material->rough = 0.75f;
        material->glow = {0.12f, 0.03f, 0.08f};
        return material;
    }();
    Visual* const chute = game->add<Visual>("Canopy");
    chute->mesh = mesh, chute->material = cloth;
    chute->shadow = Visual::NONE;
    return chute;
}

void ModeBR::_make_plane() {
    Vec2 way;
    for (int tries = 0; tries < 40; ++tries) {   // who never jumps isn't put out over the sea
        // The course passes up to 105 m beside the middle of the zone and runs 460 m to either
        // side of it, 920 m in all, which takes 16.7 seconds.
        const float turn = luck.uniform(0, 2 * PI), aside = luck.uniform(-0.35f, 0.35f) * 300;
        way = {std::cos(turn), std::sin(turn)};
        const Vec2 off = right_of(way) * aside;
        _plane_a = zone_c + off - way * 460;
        _plane_b = zone_c + off + way * 460;
        // Tests where someone who never presses anything comes down. The ends are set before the
        // test, so if all 40 tries fail the last course stands.
        if (const Vec2 lands = lerp(_plane_a, _plane_b, leaves()) + way * DRIFTS; world->is_walkable(lands.x, lands.y)) break;
    }
    _plane_y = std::max(world->ground_base(zone_c.x, zone_c.y), 0.0f) + PLANE_ALT;
    Node* const plane = game->add("Plane");
    // Without the model the bare node still flies, and everything that hangs on its position goes
    // on working.
    if (auto model = Kit::load_glb("car_plane")) {
        Node* const body = plane->add(std::move(model));
        body->scale = Vec3{2.4f, 2.4f, 2.4f};
        for (Visual* shown : body->all<Visual>()) shown->shadow = Visual::NONE;
    }
    plane->rotation.y = heading_of(way);
    _plane = plane;
}

void ModeBR::_board() {
    Player& player = *game->player;
    // From here on _fly and _fall move the player themselves; _land gives him back his own steps.
    player.fixed_steps = false;
    player.hum->visible = false;
    player.velocity = {};
    player.cam_pitch = -0.35f;
    const Vec2 way = unit(_plane_b - _plane_a);
    // The camera looks against its yaw, so the reversed way makes it look along the flight, 0.6
    // rad off to one side.
    player.cam_yaw = heading_of(-way) + 0.6f;
    // A step of zero puts plane and player in place and makes the camera snap there instead of
    // gliding. The plane must have been made by now.
    _fly(0);
}

bool ModeBR::hear_first(const Event& event) {
    if (drop == GROUND || over || player_dead || event.kind != Event::KEY || event.key != Key::SPACE) return false;
    // Only a fresh press asks for something. Repeats and the release are answered with true as
    // well, so Space does nothing else in the air. _jump and _fall use up the request.
    if (event.pressed && !event.repeat) _jump_req = true;
    return true;
}

// While the plane is in the air.
void ModeBR::_fly(float dt) {
    Node* const plane = _plane.get();
    if (!plane) return;
    _drop_t += dt;
    // Follows from the time since boarding and not from small additions, so the plane is where
    // _way_down expects it when a dropper's t0 comes.
    _plane_k = std::clamp(_drop_t * PLANE_SPD / length(_plane_b - _plane_a), 0.0f, 1.0f);
    const Vec2 at = lerp(_plane_a, _plane_b, _plane_k);
    plane->position = {at.x, _plane_y, at.y};
    plane->rotation.z = 0.03f * std::sin(0.6f * _drop_t);
    for (Node* one : plane->all<Node>())
        if (one->name.find("Prop") != one->name.npos) one->rotation.z += 40 * dt;
    // Before the player's part, and also after he has jumped: the others may still have to get
    // out.
    _droppers_tick();
    if (drop == PLANE) {
        game->player->position = plane->position - UP * 2;
        _cam_follow(plane->position, 26, dt);
        if (_jump_req || _plane_k >= leaves()) _jump();
    }
    // The droppers are moved from this method, which stops once the plane is gone. It therefore
    // stays until the last of them is down.
    if (_plane_k >= 1 && _droppers.empty()) plane->retire();
}

void ModeBR::_cam_follow(Vec3 at, float away, float dt) {
    Player& player = *game->player;
    const bool snap = dt <= 0;
    // The share is capped at 1, as a frame longer than 0.125 s would otherwise throw the pivot
    // past its goal.
    player.pivot->position = snap ? at : lerp(player.pivot->position, at, std::min(8 * dt, 1.0f));
    player.arm->shows = 0;                       // the canopy fills its whole length
    player.arm->length = snap ? away : lerp(player.arm->length, away, std::min(3 * dt, 1.0f));
    player.pivot->rotation = {player.cam_pitch, player.cam_yaw, 0};
}

void ModeBR::_jump() {
    Player& player = *game->player;
    // Cleared here so that the press that took him out of the plane doesn't open the parachute
    // too.
    _jump_req = false;
    drop = FALL;
    const Vec2 way = unit(_plane_b - _plane_a);
    // He keeps 18 m/s of the plane's way; _fall adds the speed downwards in its first step.
    _fall_v = Vec3{way.x, 0, way.y} * 18;
    player.position = _plane.get()->position - UP * 3;
    player.hum->visible = true;
    fly_pose(*player.hum->pose, 1, 0, true);
    // Below zero means that no canopy is opening.
    _deploy_t = -1;
    if (Sfx::I) Sfx::I->play_ui("whoosh", -6);
    if (game->hud) game->hud->note("Steer with WASD / stick – SPACE / JUMP opens the parachute", 4);
}

// Roofs count, and so does the sea.
float ModeBR::_ground_y(Vec3 at) const {
    // Starts half a metre above his feet, so a roof that he has just sunk into is still hit from
    // above. If the ray finds nothing, the other two heights decide.
    const Hit hit = physics::ray(at + UP * 0.5f, at - UP * 400, C::L_WORLD);
    return std::max({hit ? hit.point.y : -1e9f, world->ground_base(at.x, at.z), C::SEA_Y});
}

void ModeBR::_fall(float dt) {
    Player& player = *game->player;
    PoseMod& pose = *player.hum->pose;
    const float high = player.position.y - _ground_y(player.position);
    // Someone shot in the air goes on falling, but steers no more.
    const Vec3 stick = player_dead ? Vec3{} : player.input_dir();
    Vec3 flat = level(_fall_v);
    if (drop == FALL) {
        // Steering works up to 30 m/s and gains 22 m/s each second, while the speed downwards is a
        // constant 36.
        flat = approach(flat, stick * 30, 22 * dt);
        _fall_v = flat - UP * FREEFALL_V;
        player.hum->rotation.x = lerp(player.hum->rotation.x, 1.2f + 0.18f * length(stick), std::min(4 * dt, 1.0f));
        player.hum->rotation.z = lerp(player.hum->rotation.z, -0.22f * stick.x, std::min(4 * dt, 1.0f));
        fly_pose(pose, 1, 0, true);
        // Comes after _fall_v has been set, because _open_chute replaces its vertical part. Below
        // 60 m it opens without being asked, so nobody reaches the ground in free fall.
        if (high < CHUTE_AGL || (_jump_req && _drop_t > 0.6f)) _open_chute();
    } else {
        flat = approach(flat, stick * 9, 8 * dt);
        const bool flares = high < FLARE_AGL;
        if (flares) flat = flat * (1 - std::min(2.5f * dt, 0.5f));
        // After opening, the 18 m/s left are braked to 5.5 in about 0.3 s. In the last 5 m they go
        // down to 1.6, again in about 0.3 s.
        _fall_v = flat + UP * (flares ? approach(_fall_v.y, -1.6f, 14 * dt) : approach(_fall_v.y, -CHUTE_V, 40 * dt));
    }
    // A press that had no use in this step isn't kept for later.
    _jump_req = false;
    player.slide(level(_fall_v), dt);            // along a house, not into it
    // The height changes without a collision test; the comparison with _ground_y below catches
    // roofs and ground instead.
    player.position.y += _fall_v.y * dt;
    player.velocity = _fall_v;                   // who moves is harder to hit
    // At a crawl the direction means little and he would spin on the spot.
    if (length(flat) > 0.5f) player.heading = turned(player.heading, heading_of(flat), std::min(3 * dt, 1.0f));
    player.rotation = {0, player.heading, 0};
    const Vec2 low = world->L.origin + Vec2{5, 5}, most = world->L.origin + world->L.size_m - Vec2{5, 5};
    // Keeps him 5 m inside the city's bounds, before the ground beneath him is looked up.
    player.position.x = std::clamp(player.position.x, low.x, most.x);
    player.position.z = std::clamp(player.position.z, low.y, most.y);
    if (const float ground = _ground_y(player.position); player.position.y <= ground + 0.05f) {
        player.position.y = ground;
        // Returns at once: _land has reset pose and canopy, and the lines below would set them
        // again.
        return _land();
    }
    if (drop == CHUTE) _steer_canopy(dt, high, stick);
    // Until 0.45 s after opening the view stays as in the fall, then it tips down a little
    // further. In free fall _deploy_t is -1, which counts as well.
    const bool opens = _deploy_t < 0.6f * DEPLOY_DUR;
    player.cam_pitch = lerp(player.cam_pitch, drop == FALL || opens ? -0.22f : -0.32f, std::min(3 * dt, 1.0f));
    _cam_follow(player.position + UP * (drop == CHUTE ? 3.4f : 1.85f), drop == CHUTE ? 12 : 10, dt);
}

void ModeBR::_steer_canopy(float dt, float high, Vec3 stick) {
    Player& player = *game->player;
    Humanoid& body = *player.hum;
    const Vec3 flat = level(_fall_v), ahead = C::fwd(player.heading);
    // The flare grows from 0 at 5 m to 1 at the ground; at 2 m it is 0.6.
    const float along = dot(flat, ahead), across = dot(flat, -C::right(player.heading)), flare = std::clamp(1 - high / FLARE_AGL, 0.0f, 1.0f);
    const float pitch = std::clamp(0.025f * along, -0.3f, 0.3f) - 0.18f * flare;
    // The swing is added after the clamp, so he still sways a little when leaning as far as he
    // can.
    const float bank = std::clamp(std::clamp(-0.03f * across, -0.35f, 0.35f) - 0.28f * stick.x, -0.4f, 0.4f) + 0.05f * std::sin(1.4f * _drop_t);
    _deploy_t = std::min(_deploy_t + dt, DEPLOY_DUR);
    const float open = smoothstep(0, 1, _deploy_t / DEPLOY_DUR);
    fly_pose(*body.pose, 1 - open, open, true);
    const float eased = std::min(5 * dt, 1.0f), level_out = 1 - flare * std::min(6 * dt, 1.0f);
    // As the canopy opens the goal moves from lying flat at 1.2 rad to hanging below it. Near the
    // ground level_out pulls what is left towards zero, so that he lands upright.
    body.rotation.x = lerp(body.rotation.x, lerp(1.2f, 0.55f * pitch, open), eased) * level_out;
    // Blends from his own present roll, so the lean from the fall doesn't snap away when the
    // canopy appears.
    body.rotation.z = lerp(body.rotation.z, lerp(body.rotation.z, 0.55f * bank, open), eased) * level_out;
    Visual* const chute = _chute.get();
    if (!chute) return;
    const float size = 0.12f + 0.88f * open;
    chute->scale = {size, size, size};
    chute->rotation = {pitch, player.heading, bank};
    const Vec3 up = basis(chute->rotation).y;
    // The harness hangs 3 m below the rim, times the size, so the offset along the tilted up axis
    // keeps its straps at his shoulders at any size or lean.
    chute->position = player.position + UP * SHOULDERS + up * (3 * size);
}

void ModeBR::_open_chute() {
    drop = CHUTE;
    // Half the falling speed at one stroke is the jerk of opening; _fall brakes the rest.
    _fall_v.y = -FREEFALL_V / 2;
    _deploy_t = 0;
    _chute = _canopy();
    _chute.get()->scale = {0.12f, 0.12f, 0.12f};
    if (Sfx::I) Sfx::I->play_ui("whoosh", -4, 0.7f);
}

void ModeBR::_land() {
    Player& player = *game->player;
    drop = GROUND;
    if (Visual* const chute = _chute.get()) {    // it sinks beyond him: behind him it would fall through the camera
        const Vec3 beyond = unit(level(player.position - player.cam->world_place().origin));
        const Vec3 from = chute->position, to = player.position + UP * 0.15f + beyond * 4.2f, size = chute->scale;
        // Start, goal and size are copied into the glide, as the method is long over when it runs.
        // The cloth is flat after a third of the glide's course.
        chute->glide(0.9f, Ease::IN, [=](float k) { chute->position = lerp(from, to, k), chute->scale = lerp(size, Vec3{0.8f, 0.05f, 0.8f}, std::min(3 * k, 1.0f)); });
        // Well after the 0.9 s of the glide, so the cloth lies there a moment before it goes.
        chute->after(2.1f, [chute] { chute->retire(); });
    }
    player.hum->rotation = {};
    // This and the lines above hold for a dead player too: his body mustn't stay in the flying
    // pose.
    fly_pose(*player.hum->pose, 0, 0, false);
    _deploy_t = -1;
    player.velocity = player_dead ? Vec3{} : level(_fall_v) * 0.45f;
    if (player_dead) return;                     // shot under his canopy
    player.fixed_steps = true;
    if (!game->hud) return;
    game->hud->banner("LOOT UP!", 2);
    game->hud->note("Weapons lie at doors and in the streets: W on the map", 6);
}

// He leaves the plane where it passes nearest to his place.
ModeBR::Dropper ModeBR::_way_down(Vec2 to) const {
    const Vec2 way = _plane_b - _plane_a;
    // The foot of the perpendicular on the course, moved by up to 8% so that neighbours don't jump
    // together, and kept off both ends.
    const float far = length(way), k = std::clamp(std::clamp(dot(to - _plane_a, way) / (far * far), 0.0f, 1.0f) + luck.uniform(-0.08f, 0.08f), 0.05f, 0.95f);
    const Vec2 out = lerp(_plane_a, _plane_b, k);
    Dropper dropper;
    // Two metres below the plane, where _droppers_tick holds him until t0, so there is no jolt
    // when he lets go.
    dropper.a = {out.x, _plane_y - 2, out.y}, dropper.b = {to.x, world->ground_base(to.x, to.y), to.y};
    dropper.t0 = k * far / PLANE_SPD;
    // Over ground at 0 that is 90 m at 36 m/s and 60 m at 8.8 m/s, so 2.5 + 6.8 = 9.3 seconds.
    dropper.dur = (_plane_y - dropper.b.y - CHUTE_AGL) / FREEFALL_V + CHUTE_AGL / (CHUTE_V * 1.6f);
    return dropper;
}

Vec3 ModeBR::Dropper::at(float k) const {
    // The first 55% of the time covers the free fall and the rest the last 60 m. From 148 m free
    // is 0.59, and at k = 0.55 both branches give just that, so the height has no step.
    const float fall = a.y - b.y, free = (fall - CHUTE_AGL) / std::max(fall, 1.0f), lost = k < 0.55f ? k / 0.55f * free : free + (k - 0.55f) / 0.45f * (1 - free);
    // Sideways he has arrived when k reaches above; after that he only sinks.
    Vec3 at = lerp(a, b, smoothstep(0, above, k));
    at.y = a.y - lost * fall;
    return at;
}

// With a house in his way he is above his place sooner, and sinks straight down to it.
bool ModeBR::Dropper::finds_way() {
    static const Solid with_canopy = Solid::capsule(1.2f, 5);
    constexpr int PARTS = 16;
    constexpr Vec3 MIDDLE = UP * 4;              // of him and his cloth, above what stands in the street
    for (const float sooner : {0.85f, 0.6f}) {
        above = sooner;
        const auto passes = [&](int part) {
            const Vec3 from = at(float(part) / PARTS) + MIDDLE, to = at(float(part + 1) / PARTS) + MIDDLE;
            // Each part of the curve is swept as a straight line, against the world only and not
            // against other droppers.
            return !physics::sweep(with_canopy, {{}, from}, to - from, C::L_WORLD);
        };
        int part = 0;
        while (part < PARTS && passes(part)) ++part;
        if (part == PARTS) return true;
    }
    // above stays at 0.6 here, so at() still gives a way down, only not a free one.
    return false;
}

void ModeBR::_droppers_tick() {
    const Camera* const eye = Camera::current();
    // Backwards, so that erasing one doesn't shift those still to come.
    for (size_t i = _droppers.size(); i-- > 0;) {
        Dropper& dropper = _droppers[i];
        Fighter* const one = dropper.f.get();
        Visual* const chute = dropper.chute.get();
        if (!one) {
            // The fighter is gone, but his canopy is a node of its own and has to be cleared away
            // separately.
            if (chute) chute->retire();
            _droppers.erase(_droppers.begin() + std::ptrdiff_t(i));
            continue;
        }
        if (_drop_t < dropper.t0) {
            if (_plane) one->position = _plane.get()->position - UP * 2;
            continue;
        }
        const float k = std::clamp((_drop_t - dropper.t0) / dropper.dur, 0.0f, 1.0f);
        one->position = dropper.at(k);
        // Further off than 260 m, or without a camera, he moves on all the same but isn't drawn.
        const bool seen = eye && length(eye->world_place().origin - one->position) < 260;
        // The canopy opens between k = 0.5 and 0.62, around the 0.55 at which at() slows the fall;
        // the flare takes the last tenth.
        const float open = std::clamp((k - 0.5f) / 0.12f, 0.0f, 1.0f), flare = std::clamp((k - 0.9f) / 0.1f, 0.0f, 1.0f);
        one->hum->visible = seen;
        fly_pose(*one->hum->pose, k < 1 ? 1 - open : 0, k < 1 ? open * (1 - flare) : 0, k < 1);
        // The index shifts the swing, so that several in view don't sway in step.
        one->hum->rotation = Vec3{lerp(1.2f, 0.0f, smoothstep(0, 1, open)), 0, 0.06f * std::sin(1.3f * _drop_t + float(i))} * (1 - flare);
        if (chute) {
            const float size = (0.12f + 0.88f * open) * (1 - 0.15f * flare);
            chute->visible = seen && open > 0.02f;
            chute->scale = {size, size, size};
            chute->position = one->position + UP * (CHUTE_UP * size);
        }
        if (k < 1) continue;
        one->position = dropper.b;
        one->hum->rotation = {};
        // Down: from here he takes his own steps and is shown whatever the distance was.
        one->hum->visible = one->steps = true;
        one->lod = -1;
        if (chute) chute->retire();
        _droppers.erase(_droppers.begin() + std::ptrdiff_t(i));
    }
}
