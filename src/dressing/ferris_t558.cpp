/*
 * Puts a turning Ferris wheel where the city's still one stood. apply() loads and checks the
 * model, clears the still wheels away, settles the place and has _build() make the parts. From
 * then on step() moves one angle, from which _place() sets both the rim and the cabins, and
 * _shine() follows the night. The cabins are children of the whole and not of the rim, so the
 * turning doesn't tip them over.
 */
#include "dressing/ferris_t558.h"

#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/kit.h"
#include "core/settings.h"

#include "platform/camera.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <optional>

namespace {

// apply() looks for all of these before it changes the world, because _take() uses what it finds
// without asking.
constexpr const char* PARTS[] = {"FerrisBase", "FerrisWheelRot", "FerrisGondola", "FerrisLod"};
constexpr int N_GOND = 20;
constexpr float R_OUT = 9.2f;                    // m from the hub to where a cabin hangs
constexpr float SPEED = 2 * PI / 96;             // rad/s
constexpr float ASLEEP = 420;                    // m from which nobody sees it turn
constexpr Color CABIN_COLS[] = {{0.086f, 0.639f, 0.659f}, {1, 0.435f, 0.569f}, {1, 0.788f, 0.290f}, {0.608f, 0.482f, 1}, {0.310f, 0.820f, 0.545f}};

// Middle and size, seen from the wheel's own origin. A middle at half the height puts the box on
// the ground: 0.8 for 1.6.
constexpr struct { Vec3 at, size; } STANDS[] = { // four feet and the booth for the tickets
    {{7, 0.8f, 2.94f}, {1.6f, 1.6f, 1.6f}},   {{-7, 0.8f, 2.94f}, {1.6f, 1.6f, 1.6f}},    {{7, 0.8f, -2.94f}, {1.6f, 1.6f, 1.6f}},
    {{-7, 0.8f, -2.94f}, {1.6f, 1.6f, 1.6f}}, {{-7.6f, 1.3f, -9.6f}, {2.3f, 2.6f, 1.9f}},
};

// The first is also how the second begins, so a search for STILL finds both.
constexpr std::string_view STILL = "t549_FerrisWheel", STILL_FAR = "t549_FerrisWheelLod";

// Takes away the wheels that stand still, with what they kept people off. Where the first stood the turning one goes.
std::optional<Transform> clear_place(World& world) {
    constexpr float GONE = 0.01f;                // scale of what was hidden before
    std::optional<Transform> place;
    for (Node* node : world.children()) {
        auto* const visual = dynamic_cast<Visual*>(node);
        if (!visual || !node->name.starts_with(STILL)) continue;
        for (Transform& copy : visual->copies) {
            // A copy hidden earlier lies 60 m too deep and must not give the place.
            if (length(copy.basis.x) < GONE) continue;
            if (!place && !node->name.starts_with(STILL_FAR)) place = visual->world_place() * copy;
            // Shrunk to next to nothing and sunk, not erased, so the other copies keep their
            // index.
            copy.basis = scaled(copy.basis, {0.0001f, 0.0001f, 0.0001f});
            copy.origin.y -= 60;
        }
    }
    // Without this people would run into a wheel they can't see.
    for (Shape* shape : world.all<Shape>())
        if (shape->name == "t549:FerrisWheel") shape->retire();
    return place;
}

// For a city where clear_place() found no still wheel: the first "ferris" mark with exactly two
// coordinates, set on the ground there. Nothing if the plan can't be read or has no such mark.
std::optional<Transform> planned_place(const World& world) {
    const Json plan = files::json("data/t549/placements.json");
    if (!plan.is_object()) return {};
    for (const Json& mark : plan.value("landmarks", Json::array())) {
        const auto at = value_as<std::vector<float>>(mark.value("xz", Json())).value_or(std::vector<float>());
        if (mark.value("kind", "") == "ferris" && at.size() == 2)
            return Transform{basis(Vec3{0, mark.value("yaw", 0.0f), 0}), {at[0], world.ground_base(at[0], at[1]), at[1]}};
    }
    return {};
}

}  // namespace

// Null, with a warning, if the model, a part or the place is missing. The model is checked first,
// so that a bad one leaves the still wheels standing.
ferris_t558* ferris_t558::apply(World* world, Game* game) {
    const std::unique_ptr<Node> model = Kit::load_glb("ferris_t558");
    if (!model) return warn("T558 ferris glb missing"), nullptr;
    for (const char* part : PARTS)
        if (!model->find<Visual>(part)) return warn("T558 ferris part missing %s", part), nullptr;
    std::optional<Transform> place = clear_place(*world);
    if (!place) place = planned_place(*world);
    if (!place) return warn("T558 ferris: no T549 wheel found"), nullptr;

    auto* const it = world->add<ferris_t558>("T558_CoralWheel");
    it->game = game;
    it->set_world(*place);
    it->_build(*model);
    say("T558 ferris placed at %.1f, %.1f, %.1f cabins=%d lite=%s", place->origin.x, place->origin.y, place->origin.z, int(it->gondolas.size()),
        Settings::phone_lite() ? "true" : "false");
    return it;
}

void ferris_t558::_build(const Node& model) {
    const bool lite = Settings::phone_lite(), shadow = !lite && !Settings::web();
    const float near = lite ? 220 : 400;
    _take(model, "FerrisBase", near, shadow);
    wheel = _take(model, "FerrisWheelRot", near, shadow);
    hub = wheel->position;
    Visual* const far = _take(model, "FerrisLod", 2200, false);
    // The coarse model begins a little before the fine one ends, at 380 m of 400, or 210 of 220 on
    // light phones, so that there is no gap between them.
    far->from = near - (lite ? 10 : 20);
    far->fade = 12;

    std::map<std::pair<const Material*, int>, std::shared_ptr<Material>> paints;      // cabins of one colour are drawn together
    for (int k = 0; k < N_GOND; ++k) {
        Visual* const cabin = _take(model, "FerrisGondola", lite ? 160 : 320, shadow);
        cabin->name = format("Cabin%02d", k);
        const auto& surfaces = cabin->mesh->surfaces();
        cabin->materials.resize(surfaces.size());
        for (size_t s = 0; s < surfaces.size(); ++s) {
            if (!surfaces[s].material || !surfaces[s].material->name.starts_with("GondolaPaint")) continue;
            const int color = k % int(std::size(CABIN_COLS));
            // One paint for each pair of material and colour: cabins 0, 5, 10 and 15 share the
            // first colour. Surfaces that aren't paint keep an empty slot.
            auto& paint = paints[{surfaces[s].material.get(), color}];
            if (!paint) paint = std::make_shared<Material>(*surfaces[s].material), paint->color = CABIN_COLS[color];
            cabin->materials[s] = paint;
        }
        gondolas.push_back(cabin);
    }
    // Comes after the painting, since it copies the materials then in effect; _place() needs the
    // hub and the cabins.
    _prep_glow();
    _stand();
    _place(0);
}

// Shares the part's mesh and sets it where it was within the model, whatever it hung from there.
// The part must exist.
Visual* ferris_t558::_take(const Node& model, const char* name, float to, bool shadow) {
    const Visual* const part = model.find<Visual>(name);
    Visual* const visual = add<Visual>(name);
    visual->mesh = part->mesh;
    visual->set_local(Kit::_local_to(&model, part));
    visual->to = to;
    visual->shadow = shadow ? Visual::CASTS : Visual::NONE;
    return visual;
}

// Gives bulbs and neon tubes materials of their own, one copy for all surfaces that had the same
// one. So _shine() has few to change and leaves the loaded ones alone. The coarse model is left
// out and keeps its look by day and night.
void ferris_t558::_prep_glow() {
    std::map<const Material*, std::shared_ptr<Material>> own;
    for (Visual* part : all<Visual>()) {
        if (part->name == "FerrisLod") continue;
        const auto& surfaces = part->mesh->surfaces();
        part->materials.resize(surfaces.size());
        for (size_t s = 0; s < surfaces.size(); ++s) {
            const std::shared_ptr<Material> now = part->in_effect(int(s));
            const bool bulb = now && now->name.starts_with("FerrisBulb"), neon = now && now->name.starts_with("FerrisNeon");
            if (!bulb && !neon) continue;
            auto& glowing = own[now.get()];
            if (!glowing) {
                glowing = std::make_shared<Material>(*now);
                // A black glow would stay black at whatever energy, so it takes the material's own
                // colour.
                if (dot(Vec3{glowing->glow.r, glowing->glow.g, glowing->glow.b}, {1, 1, 1}) <= 0) glowing->glow = glowing->color;
                glow_mats.push_back(neon ? Glow{glowing, 0.6f, 5} : Glow{glowing, 0.25f, 3.2f});
            }
            part->materials[s] = glowing;
        }
    }
}

// Feet and booth alone are solid; rim and cabins get no shape. The mask is 0 because a body that
// never moves has nothing to look for.
void ferris_t558::_stand() {
    Body* const body = add<Body>("T558_FerrisCol");
    body->moves = Body::NEVER;
    body->layer = C::L_WORLD;
    body->mask = 0;
    for (const auto& stand : STANDS) body->add_shape("", Solid::box(stand.size), stand.at);
}

void ferris_t558::_place(float time) {
    wheel->rotation.z = ang;
    for (int k = 0; k < int(gondolas.size()); ++k) {
        // Spread evenly from the rim's own angle, 18 degrees apart for 20 cabins, so each stays at
        // its spoke.
        const float a = ang + 2 * PI * float(k) / float(gondolas.size());
        gondolas[size_t(k)]->position = hub + Vec3{std::cos(a), std::sin(a), 0} * R_OUT;
        // A sway of 0.035 rad, about 2 degrees, shifted from cabin to cabin so that they don't
        // swing as one.
        gondolas[size_t(k)]->rotation.z = 0.035f * std::sin(0.9f * time + 1.7f * float(k));
    }
}

void ferris_t558::_shine(float night) {
    // Materials are touched only after the night has changed by more than a hundredth since the
    // last time.
    if (std::abs(night - _shown_night) <= 0.01f) return;
    _shown_night = night;
    for (const Glow& glow : glow_mats) glow.material->glow_energy = lerp(glow.day, glow.night, night);
}

void ferris_t558::step(float dt) {
    if (!wheel) return;
    // From afar the wheel stops, and goes on later from the same angle. With no camera at all it
    // turns.
    if (const Camera* const eye = Camera::current(); eye && length(eye->world_place().origin - world_place().origin) > ASLEEP) return;
    // Kept below a full turn, as a float that grew on and on would lose its fine steps.
    ang = std::fmod(ang + SPEED * dt, 2 * PI);
    // Microseconds become seconds in double first, because a float can't hold so large a count
    // exactly.
    _place(float(double(scene::clock_us()) * 1e-6));
    _shine(game && game->city ? game->city->night : 0);
}
