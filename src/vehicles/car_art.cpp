/*
 * Turns the bare model of a vehicle into the look, shape and seats of one particular car. The
 * measures of a kind come from one table, which the hulls, lamps, entry points and seat places all
 * read. A loaded model is first unwrapped, then configured, which gives the car its own materials
 * and sorts them into its lists of paint, glass and lamps. Seating works in small corrections:
 * what it learns about a body stays in marks on that body and is taken up again at the next call.
 * The choice of tier likewise starts from the tier that the car has now.
 */
#include "vehicles/car_art.h"

#include "characters/humanoid.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/settings.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_measures.h"

#include "platform/assets.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Those without doors. Cars are as the studio builds them: car_measures.h
const CarArt CRAFT[] = {
    // kind          length  width   belt   seat                   foot                   wheel                   entry             lamp
    {"bike",         1.65f, 0.46f, 0.92f, {0, 1.07f, -0.11f}, {}, {}, {0.90f, 0, -0.11f}, {0, 0.860f, 0.638f}, {0.27f, 1.100f, 0.235f}, {0.115f, 0.415f, -0.17f}, 0.46f, 0.18f, 0.12f},
    {"moto",         2.00f, 0.62f, 1.08f, {0, 0.99f, -0.17f}, {}, {}, {0.90f, 0, -0.10f}, {0, 0.950f, 0.884f}, {0.30f, 1.195f, 0.175f}, {0.230f, 0.465f, -0.22f}, 0.32f, 0.25f},
    {"dirt",         2.08f, 0.62f, 1.09f, {0, 1.13f, -0.13f}, {}, {}, {0.95f, 0, -0.13f}, {0, 1.065f, 0.820f}, {0.36f, 1.305f, 0.215f}, {0.250f, 0.570f,  0.06f}, 0.24f, 0.50f},
    {"boat",         7.12f, 2.36f, 1.02f, {0.420f, 1.20f, -0.62f}, {0.420f, 0.56f, -0.15f}, {0.420f, 1.360f, -0.35f}, {1.480f, 0, -0.62f}, {0.3500f, 0.960f, 2.9000f}},
    {"heli",         8.30f, 1.94f, 2.11f, {0.420f, 0.90f,  0.90f}, {0.380f, 0.76f, 1.68f}, {0.420f, 1.120f, 1.15f}, {1.480f, 0,  0.90f}, {0, 0.770f, 2.2900f}},
    {"plane",        7.85f, 1.48f, 2.10f, {0.300f, 0.92f,  1.05f}, {0.300f, 0.72f, 1.84f}, {0.300f, 1.220f, 1.48f}, {1.180f, 0,  1.05f}, {}},
    {"glider",       2.60f, 1.50f, 1.88f, {0, 0.98f, 0.35f},       {0, 0.58f, 0.85f},      {0, 1.220f, 0.64f},      {1.080f, 0,  0.35f}, {}},
    {"tank",         7.15f, 3.55f, 1.64f, {0.520f, 1.10f,  2.30f}, {0.520f, 0.69f, 2.85f}, {0.520f, 1.360f, 2.72f}, {2.230f, 0,  2.30f}, {1.3000f, 1.400f, 3.4100f}},
};

// Who holds something else than a wheel: left and right hand. A pilot's elbow and knees stay within the helicopter's narrow hull.
constexpr struct { std::string_view kind; Vec3 left, right; } STICKS[] = {{"heli", {0.60f, 1.03f, 0.97f}, {0.42f, 1.12f, 1.18f}}, {"glider", {0.25f, 1.23f, 0.64f}, {-0.25f, 1.23f, 0.64f}}};

// The ambulance's arched roofs, from back to front: how high they are at either end from the side to the middle.
struct Arch { const char* name; float wide, foot, from, to, back[4], front[4]; };        // m
// Each part begins where the one behind it ends: -2.75 to 0.27, to 1.75, to 1.90. The first is
// level along its length; the second falls towards the front, in the middle from 2.4173 to 2.4107.
constexpr Arch AMBULANCE[] = {
    {"RoadModuleHull",      0.975f, 1.15f, -2.75f, 0.27f, {2.2448f, 2.3136f, 2.3449f, 2.3515f}, {2.2448f, 2.3136f, 2.3449f, 2.3515f}},
    {"RoadCabRaisedRoof1",  0.94f, 1.945f,  0.27f, 1.75f, {2.35f, 2.384f, 2.4113f, 2.4173f},    {2.3281f, 2.3733f, 2.4044f, 2.4107f}},
    {"RoadCabRaisedRoof2",  0.94f, 1.945f,  1.75f, 1.90f, {2.08f, 2.08f, 2.08f, 2.08f},         {2.08f, 2.08f, 2.08f, 2.08f}},
};

// A convex hull of 20 points: for each side four heights at both ends, and the foot of the wall at
// both ends. The middle, at 0, comes up once per side, which doesn't change a hull.
Solid arched(const Arch& roof) {
    constexpr float AT[] = {0.94f, 0.85f, 0.55f, 0};
    // m from the middle, in the order of `back` and `front`: the outermost first. The two lists
    // share this index.
    std::vector<Vec3> corners;
    for (const float side : {1.0f, -1.0f}) {
        for (int i = 0; i < 4; ++i) corners.push_back({side * AT[i], roof.back[i], roof.from}), corners.push_back({side * AT[i], roof.front[i], roof.to});
        for (const float z : {roof.from, roof.to}) corners.push_back({side * roof.wide, roof.foot, z});
    }
    return Solid::hull(corners);
}

constexpr float RIM = 0.16f, BOAT_RIM = 0.12f;   // m from the middle of a steering wheel

// A heel that would sink into the wedge's low floor stands higher: left and right, m.
constexpr struct { std::string_view who; float left, right; } SOLES[] = {{"tb_tolv", 0.01f, 0.014f}, {"tb_swat", 0.019f, 0.021f}};

// What stands before the first dot: "Paint.001" gives "Paint". Without a dot, find() returns npos
// and the whole name stays.
std::string plain(const std::string& name) { return name.substr(0, name.find('.')); }

void light_up(Material& lamp, Color color) {
    lamp.glow = color;
    lamp.glow_energy = 0.15f;
}

// Its number plate, one of eight: that whose other bearers are farthest away.
int registration(Car& car) {
    // The number is drawn once and kept as a mark, so a car that is configured again gets the same
    // plate.
    if (!car.has_mark("plate")) {
        std::array<float, 8> nearest;
        // A number that nobody bears keeps this huge distance and so wins over those in use. Among
        // several such numbers max_element takes the first: with 0 and 1 on the road, the next car
        // gets 2.
        nearest.fill(1e9f);
        for (const Car* other : alive(car.game->cars))
            if (other->has_mark("plate")) {
                // The mark is used as an index here, so it has to stay within 0 to 7.
                float& far = nearest[size_t(other->marked("plate", 0))];
                far = std::min(far, length(other->position - car.position));
            }
        car.mark("plate", int(std::max_element(nearest.begin(), nearest.end()) - nearest.begin()));
    }
    return car.marked("plate", 0);
}

// Its own copy of a surface's material, finished by its name.
void finish(Car& car, const std::shared_ptr<Material>& m, const std::string& name, const Surface& surface) {
    if (name == "Paint" || name == "PoliceWhite" || name == "PoliceBlack" || name == "TaxiYellow") {
        static const bool matt = run::env_set("T566_OLDVIS");
        if (matt && car.kind != "wedge") m->metal = m->coat = 0, m->rough = 0.62f;
        // Only "Paint" takes the car's colour. Police and taxi surfaces keep that of the model,
        // yet join the same list.
        if (name == "Paint") m->color = car.paint;
        if (car.kind == "tank") {                // sprayed over, and dirty
            m->detail = load_texture("assets/tex/tank_coat.png");
            m->detail_from = Material::OWN_SPACE;
            m->detail_scale = Vec3{1, 1, 1} / 4;
        }
        // Noted last, when colour and roughness are settled, so that the marks hold the finished
        // values.
        m->mark(marks::C0, m->color), m->mark(marks::R0, m->rough);
        car.paint_mats.push_back(m);
    } else if (name == "Glass") {
        const bool canopy = car.kind == "heli", dark = car.kind == "sports";
        m->way = Material::BLEND;
        m->color = canopy ? Color{0.07f, 0.10f, 0.14f, 0.72f} : dark ? Color{0.10f, 0.13f, 0.16f, 0.48f} : Color{0.65f, 0.82f, 0.86f, 0.19f};
        m->metal = canopy ? 0.2f : 0, m->rough = canopy ? 0.05f : 0.19f;
        m->both_sides = !canopy;
        car.glass_mats.push_back(m);
    } else if (name == "Head" || name == "Warm filament" || name == "Tail" || name == "Amber" || name == "TaxiSign") {
        light_up(*m, name == "Tail" ? Color{1, 0.07f, 0.025f} : name == "Amber" || name == "TaxiSign" ? Color{1, 0.38f, 0.03f} : Color{1, 0.88f, 0.62f});
        car.lamp_mats.push_back(m);
    } else if (name == "Tire") {
        m->rough = 1, m->metal = 0;
    } else if (name == "Plate" && car.game) {    // eight registrations in one picture, two in a row; each model shows one of them
        // The smallest uv corner tells which plate the model shows, in halves across and quarters
        // down; rounding swallows a small margin. A model that shows (0.5, 0.25) is in column 1,
        // row 1. Number 6 is in column 0, row 3, so the picture shifts by (-0.5, 0.5). A car
        // without a game keeps the model's plate, as there are no others to compare with.
        Vec2 shown{1, 1};
        for (const Vec2 uv : surface.uv) shown = {std::min(shown.x, uv.x), std::min(shown.y, uv.y)};
        const int n = registration(car);
        m->uv_shift = {(float(n % 2) - std::round(2 * shown.x)) / 2, (float(n / 2) - std::round(4 * shown.y)) / 4, 0};
    }
}

}  // namespace

// The table is built at the first call and doesn't change afterwards, so the pointer may be kept.
// An unknown kind gives null.
const CarArt* car_art(std::string_view kind) {
    static const std::vector<CarArt> ALL = [] {
        constexpr float BESIDE = 0.58f;          // m that one stands beside a car to get in
        std::vector<CarArt> all(std::begin(CRAFT), std::end(CRAFT));
        // One gets in level with the driver's seat: a car 1.80 m wide puts the entry at 0.90 +
        // 0.58 = 1.48 m from its middle.
        for (const RoadMeasures& m : ROAD) all.push_back({m.kind, m.length, m.width, m.belt, m.seat, m.feet, m.steering, {m.width / 2 + BESIDE, 0, m.seat.z}, m.lamp});
        return all;
    }();
    const auto found = std::find_if(ALL.begin(), ALL.end(), [&](const CarArt& art) { return art.kind == kind; });
    return found == ALL.end() ? nullptr : &*found;
}

// Boxes and hulls in the car's own space. A kind without measures gets an empty list.
std::vector<CarHull> car_hulls(std::string_view kind) {
    std::vector<CarHull> hulls;
    const CarArt* const art = car_art(kind);
    if (!art) return hulls;
    if (car_kind(kind)->family == Family::ROAD) {            // the body from above the ground up to the belt
        // With the belt at 1.0 m the box is 0.8 m high and its middle lies at 0.6, so it reaches
        // from 0.2 up to the belt. It ends 5 cm short of nose and tail.
        const Vec3 size{0.98f * art->width, art->belt - 0.2f, art->length - 0.1f};
        hulls.push_back({"RoadBodyHull", Solid::box(size), {0, 0.2f + size.y / 2, 0}});
    }
    if (kind == "wedge") {
        // Four points of one side, mirrored: the cabin is 2.06 m long at its foot and 0.85 m at
        // its roof. A box would fill the air above the slanting windows.
        std::vector<Vec3> corners;
        for (const float side : {1.0f, -1.0f})
            for (const Vec3 p : {Vec3{0.82f, 0.67f, 0.94f}, {0.69f, 1.17f, 0.2f}, {0.69f, 1.17f, -0.65f}, {0.75f, 0.67f, -1.12f}}) corners.push_back({side * p.x, p.y, p.z});
        hulls.push_back({"RoadCabHull", Solid::hull(corners), {}});
    }
    if (kind == "ambulance")
        for (const Arch& roof : AMBULANCE) hulls.push_back({roof.name, arched(roof), {}});
    for (const Cabin& cabin : CABINS)
        if (cabin.kind == kind) hulls.push_back({cabin.name, Solid::box(cabin.size), cabin.at});
    return hulls;
}

// Makes the node that holds "Body" the new root and drops what was wrapped around it. `root` still
// owns the result. Without a "Body" it returns null and leaves `root` as it was.
Node* car_art_of::unwrap(std::unique_ptr<Node>& root) {
    Node* const body = root->find("Body");
    if (!body) return nullptr;
    Node* const holder = body->parent();
    if (holder && holder != root.get()) {
        // Asked before take_out(), while the parents still count: their offsets go into the node's
        // local place and aren't lost with them.
        const Transform place = holder->world_place();       // the root stands nowhere yet
        std::unique_ptr<Node> inner = holder->take_out();
        inner->set_local(place);
        // This destroys the old wrapper; `inner` has left it by then.
        root = std::move(inner);
    }
    return root.get();
}

void car_art_of::configure(Car& car) {
    // One copy per source material: surfaces that shared a material still share its copy, so it
    // stands in the car's lists once and a change reaches them together. Other cars keep the
    // source untouched.
    std::map<const Material*, std::shared_ptr<Material>> own;
    for (Visual* part : car.model->all<Visual>()) {
        if (!part->mesh) continue;
        if (part->name.starts_with("Wheel")) car.wheels[part->name] = part;
        part->materials.resize(part->mesh->surfaces().size());
        for (size_t i = 0; i < part->materials.size(); ++i) {
            const auto source = part->in_effect(int(i));
            // Materials with a shader of their own stay shared, and get no finish.
            if (!source || source->shader) continue;
            std::shared_ptr<Material>& copy = own[source.get()];
            if (!copy) {
                copy = std::make_shared<Material>(*source);
                // The copy is finished with the first surface that uses it; for a plate, that
                // surface's uv decides the shift.
                finish(car, copy, plain(source->name), part->mesh->surfaces()[i]);
            }
            part->materials[i] = copy;
        }
    }
}

void car_art_of::refit(Car& car) {
    const CarArt* const art = car_art(car.kind);
    if (!art) return;
    // Walks a copy of the list, so that retiring a child can't upset the loop.
    for (Node* child : std::vector(car.children()))
        if (dynamic_cast<Shape*>(child)) child->retire();
    for (const CarHull& hull : car_hulls(car.kind)) car.add_shape(hull.name, hull.solid, hull.at);
    car.hull = {art->width / 2, art->length / 2};
    car.mark(marks::ROAD_HAS_COLLIDERS);
}

// Side 0 is the left, at positive x; any other value mirrors it. The kind must have measures, as
// the pointer isn't checked.
Transform car_art_of::entry(const Car& car, int side) {
    Vec3 at = car_art(car.kind)->entry;
    if (side != 0) at.x = -at.x;
    return car.world_place() * Transform{{}, at};
}

std::vector<Vec3> car_art_of::lights(const Car& car) {
    // The light stands slightly ahead of its lamp. The test below looks at `at`, because `lamp` is
    // no longer zero after this shift.
    const Vec3 at = car_art(car.kind)->lamp, lamp = at + Vec3{0, 0, car_kind(car.kind)->family == Family::ROAD ? 0.08f : 0.04f};
    if (at == Vec3{}) return {};                 // plane and glider fly by day
    // A lamp in the middle, as on two-wheelers, gives one light; mirroring it would put two in the
    // same place.
    if (lamp.x == 0) return {lamp};
    return {lamp, {-lamp.x, lamp.y, lamp.z}};
}

// The place of a body whose hips shall rest on the seat, with hands on the wheel and feet on the floor.
Transform car_art_of::seated(Car& car, Humanoid& body, int slot) {
    const CarArt& art = *car_art(car.kind);
    // Targets go through the model's own place within the car, so hands and feet follow when the
    // model is moved there.
    const Transform model = car.world_place() * car.model->local_place();
    const float side = slot == 0 ? 1.0f : -1.0f;
    Vec3 p = art.seat * Vec3{side, 1, 1};
    // Measured once per body and kept; the last lines need it to get from hips to feet.
    if (!body.has_mark(marks::HIP)) body.mark(marks::HIP, Car::hip_h(body));
    if (body.pose) body.pose->passenger = slot != 0;
    if (PoseMod* const pose = body.pose; pose && art.hand.x > 0) {
        // The crank sets the left foot back and the right one forward by the same length. At 0
        // both feet are level.
        const Vec3 grip = art.hand + Vec3{0, -0.025f, 0.055f}, mirrored{-1, 1, 1}, crank{0, 0, art.crank};
        pose->car_hand_targets = {model * art.hand, model * (art.hand * mirrored)};
        pose->car_bar_centres = {model * grip, model * (grip * mirrored)};
        pose->car_foot_targets = {model * (art.peg - crank), model * (art.peg * mirrored + crank)};
        pose->ride_torso_lean = art.lean;
        pose->ride_knee_out = art.knees;
    } else if (pose && car_kind(car.kind)->family != Family::ROAD) {
        const Vec3 foot = art.foot * Vec3{side, 1, 1}, hands = slot == 0 ? art.wheel : p + Vec3{0, 0.2f, 0.2f}, apart{0.11f, 0, 0};
        // Cleared first, since only the boat's helmsman gets new ones below; otherwise those of an
        // earlier ride would remain.
        pose->car_bar_centres.clear();
        pose->recline = 0;
        pose->car_foot_targets = {model * (foot + apart), model * (foot - apart)};
        pose->car_hand_targets = {model * (hands + apart), model * (hands - apart)};
        if (slot == 0 && car.kind == "boat") pose->car_bar_centres = {model * (hands + Vec3{BOAT_RIM, 0, 0}), model * (hands - Vec3{BOAT_RIM, 0, 0})};
        for (const auto& stick : STICKS)
            if (slot == 0 && stick.kind == car.kind) pose->car_hand_targets = {model * stick.left, model * stick.right};
        if (car.kind == "glider") pose->sitting = car.position.y > car._heli_floor() + 1;    // he stands below his wing until it carries him
    } else if (pose) {
        // Where his bones are costs a whole pose of whoever is out of sight: there he is asked now and then.
        const bool asked = !body.skel || !body.skel->waits() || (scene::ticks() + body.id) % 8 == 0;
        // The seat slides forward, a little a step, until both hands reach the wheel.
        float slide = slot == 0 ? body.marked(marks::SEAT_SLIDE, 0.0f) : 0;
        // The reach counts only once he sits fully: while he is getting in, his hands aren't on
        // their way to the wheel yet.
        if (asked && slot == 0 && !body.has_mark(marks::ENTERING) && pose->sit_k >= 0.999f) {
            const float gap = body.marked(marks::REACH_GAP, 0.0f);
            // A gap of 0.1 m moves the seat 2.5 cm, up to 22 cm in all. It goes back only when
            // there are more than 6 cm to spare; between the two limits it rests, so it doesn't
            // rock to and fro.
            if (gap > 0.005f) slide = std::min(slide + 0.25f * gap, 0.22f);
            else if (gap < -0.06f) slide = std::max(slide - 0.004f, 0.0f);
            body.mark(marks::SEAT_SLIDE, slide);
        }
        pose->car_bar_centres.clear();
        // Who sits further forward sits more upright: at a slide of 6 cm half the recline is left,
        // from 12 cm on none.
        pose->recline = car_kind(car.kind)->recline * (1 - std::clamp(slide / 0.12f, 0.0f, 1.0f));
        float straighten = body.marked(marks::HDX, 0.0f);
        // How far the hips are beside the seat, measured before `p.x` is corrected. In a step when
        // he isn't asked, the stored correction is used unchanged.
        const float off = asked ? (inverse(car.world_place()) * body.bone_pos("Hips")).x - p.x : 0;
        // `off` already contains the correction, so the sum is the pose's own sideways shift; from
        // 0.3 m on he isn't in his seat yet. A shift of 0.1 m is approached step by step: 0.015,
        // then 0.015 + 0.15 * 0.085 = 0.028.
        if (asked && std::abs(off + straighten) < 0.3f) {
            straighten = std::clamp(straighten + 0.15f * off, -0.2f, 0.2f);
            body.mark(marks::HDX, straighten);
        }
        p.x -= straighten;
        const Vec3 foot = art.foot * Vec3{side, 1, 1}, hands = slot == 0 ? art.wheel : p + Vec3{0, 0.19f, 0.2f};
        Vec3 left{0.11f, 0, 0}, right{-0.11f, 0, 0};
        for (const auto& sole : SOLES)
            if (car.kind == "wedge" && body.kind == sole.who) left.y = sole.left, right.y = sole.right;
        pose->car_foot_targets = {model * (foot + left), model * (foot + right)};
        pose->car_hand_targets = {model * (hands + Vec3{0.12f, 0, 0}), model * (hands - Vec3{0.12f, 0, 0})};
        if (slot == 0) pose->car_bar_centres = {model * (hands + Vec3{RIM, 0, 0}), model * (hands - Vec3{RIM, 0, 0})};
        // Added after the targets are set: the hips move forward while wheel and floor stay where
        // they are.
        p.z += slide;
    }
    // Up to here `p` was the place of the hips. A seat at 0.99 m and hips 0.95 m high put the
    // body's origin at 0.04.
    p.y -= body.marked(marks::HIP, 0.95f);
    return model * Transform{{}, p};
}

void car_art_of::update_lod(Car& car, float distance) {
    if (car.burnt || car.damaged() || car.fire_node) return;         // another model would be whole
    const bool light = Settings::web() || Settings::android();
    // Somebody aboard or an open door rules out the "far" model, whatever the distance.
    const bool in_use = car.mode == "player" || car.driver || !car.occ.empty() || car.has_mark(marks::KEEP_CREW) || car.door_k[0] > 0.001f || car.door_k[1] > 0.001f;
    const bool on_duty = (car.kind == "police" || !car.service.empty()) && (car.mode == "police" || car.siren_on);
    // Between two limits the present tier stays, so a car at the edge doesn't swap to and fro. A
    // road car turns "far" beyond 110 m and comes back below 93; it turns "near" below 22 m and
    // stays so up to 30. On web and Android the first pair is 80 and 63, and "near" isn't used.
    std::string tier = car.art_tier;
    if (in_use) tier = car.mode == "player" && !light ? "near" : "base";
    else if (on_duty) tier = car.kind != "police" || distance < 80 ? "base" : distance > 100 ? "far" : tier;
    else if (car_kind(car.kind)->family != Family::ROAD) tier = light || distance > 55 ? "far" : distance < 40 ? "base" : tier;
    else if (const float far = light ? 80 : 110; distance > far) tier = "far";
    else if (distance < far - 17) tier = !light && distance < (car.art_tier == "near" ? 30.0f : 22.0f) ? "near" : "base";
    car.swap_tier(tier);
}
