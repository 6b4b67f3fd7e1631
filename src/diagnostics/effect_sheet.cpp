/*
 * Renders named effects into one contact sheet each, the upper half by day and the lower by night.
 * The table pairs a name with the part of the scene to frame and a function that sets the effect
 * off; effects gives out the names, and _effect takes one of them. For each half it builds a fresh
 * stage with floor and wall, lets the view settle, starts the effect and copies the pictures that
 * follow. FX and Boom reach each other through a Game that exists only for that half.
 */
#include "diagnostics/sheet.h"

#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/yard.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"

#include "platform/body.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

// Film strips of effects in front of a wall, a picture every 1/30 s:
//   tolvgame --headless --film=30 --sheet=fx_sparks --outdir=shots        --every=3 skips two of three

namespace {

constexpr int ACROSS = 5;                        // pictures in a row
constexpr Vec3 AT{0, 1.2f, 0}, OUT{0, 0, 1};     // on the wall; the way out of it
const Transform GUN{basis(Vec3{0, PI / 2, 0}), {-0.6f, 1.2f, 0.8f}};

// What a boat or a skidding car leaves behind itself.
void drive_by(FX& fx, std::unique_ptr<Emitter> trail) {
    // fx owns the emitter from here on, and the plain pointer is only for moving it.
    Emitter* const moving = fx.add(std::move(trail));
    moving->emitting = true;
    // From x = -4 to 4 in 1.2 s, an even 6.7 m/s, as the trail only shows behind something that
    // moves.
    moving->glide(1.2f, Ease::LINEAR, [moving](float k) { moving->position = {8 * k - 4, 0.05f, 3}; });
}

// at and size are what the camera frames, not where the effect happens; show sets its own places.
// It is a plain function pointer, so the entries can't capture anything.
struct Effect { const char* name; Vec3 at; float size; void (*show)(FX& fx, Boom& boom); };
const Effect EFFECTS[] = {
    {"fx_muzzle", {-0.3f, 1.2f, 0.8f}, 1.2f, [](FX& fx, Boom&) { fx.muzzle(GUN), fx.shell(GUN, OUT), fx.tracer(GUN.origin, GUN.origin + Vec3{9, 0, 0}, "rifle"); }},
    {"fx_muzzle_big", {-0.3f, 1.2f, 0.8f}, 1.6f, [](FX& fx, Boom&) { fx.muzzle(GUN, true, 1.6f), fx.backblast(GUN.origin, {-1, 0, 0}); }},
    {"fx_concrete", AT, 1.0f, [](FX& fx, Boom&) { fx.impact_surface(AT, OUT, "concrete"); }},
    {"fx_metal", AT, 1.0f, [](FX& fx, Boom&) { fx.impact_surface(AT, OUT, "metal"); }},
    {"fx_glass", AT, 1.0f, [](FX& fx, Boom&) { fx.impact_surface(AT, OUT, "glass"), fx._emit(*fx.glass_fall_tpl, AT, OUT); }},
    {"fx_wood", AT, 1.0f, [](FX& fx, Boom&) { fx.impact_surface(AT, OUT, "wood"); }},
    {"fx_flesh", {0, 0.9f, 0.4f}, 1.4f, [](FX& fx, Boom&) { fx.impact(AT + OUT * 0.5f, OUT, true), fx.corpse_hit({0.6f, 0.3f, 0.7f}, UP); }},
    {"fx_sparks", AT, 1.4f, [](FX& fx, Boom&) { fx.sparks(AT, OUT, 1.5f); }},
    {"fx_tyre_smoke", {0, 0.7f, 1}, 2.0f, [](FX& fx, Boom&) { fx.tyre_smoke({0, 0.1f, 1}, {-1, 0.4f, 0}, 1.5f); }},
    {"fx_splash", {0, 0.6f, 2}, 2.4f, [](FX& fx, Boom&) { fx.splash({0, 0, 2}); }},
    {"fx_fountain", {0, 1.8f, 2}, 6.0f, [](FX& fx, Boom&) { fx.fountain({0, 0, 2}, 2); }},
    {"fx_wake", {0, 0.2f, 3}, 7.0f, [](FX& fx, Boom&) { drive_by(fx, fx.make_wake_emitter()); }},
    {"fx_skid", {0, 0.7f, 3}, 7.0f, [](FX& fx, Boom&) { drive_by(fx, fx.make_skid_emitter()); }},
    {"fx_explosion", {0, 2.6f, 4}, 12.0f, [](FX&, Boom& boom) { boom.explode({0, 0.2f, 4}); }},
    {"fx_molotov", {0, 1.2f, 3}, 7.0f, [](FX&, Boom& boom) { boom._molotov({0, 0.1f, 3}); }},
    {"fx_grenade", {0, 2, 4}, 12.0f, [](FX&, Boom& boom) { boom.throw_("grenade", {-4, 1.6f, 4}, {4, 4, 0}, nullptr); }},
    {"fx_cannon", {0.5f, 1.5f, 2}, 7.0f, [](FX&, Boom& boom) { boom.muzzle_blast({-2, 1.5f, 2}, {1, 0, 0}); }},
};

}  // namespace

std::vector<std::string> Sheet::effects() {
    std::vector<std::string> names;
    for (const Effect& effect : EFFECTS) names.push_back(effect.name);
    return names;
}

Task Sheet::_effect(std::string name) {
    // The name has to be one that effects gives, as the result is used without a check.
    const Effect* const effect = std::find_if(std::begin(EFFECTS), std::end(EFFECTS), [&](const Effect& e) { return e.name == name; });
    // Text that is no number reads as 0 and becomes 2 pictures here, and 1 for every below.
    const int pictures = std::clamp(std::atoi(run::option("--frames=").value_or("10").c_str()), 2, 24);
    const int every = std::max(std::atoi(run::option("--every=").value_or("1").c_str()), 1);
    Image sheet;
    for (int row = 0; row < 2; ++row) {
        Node* const stage = add("Stage");
        Body* const solid = stage->add<Body>();
        solid->moves = Body::NEVER;
        solid->add_shape("", Solid::box({40, 1, 40}), {0, -0.5f, 0});
        // The wall's front lies at z = 0 and the floor's top at y = 0, so AT is right on the
        // surface.
        solid->add_shape("", Solid::box({3, 3, 0.3f}), {0, 1.5f, -0.15f});
        Visual* const wall = stage->add<Visual>();
        wall->mesh = Mesh::box({3, 3, 0.3f});
        wall->position = {0, 1.5f, -0.15f};
        wall->material = std::make_shared<Material>();
        wall->material->color = {0.90f, 0.66f, 0.62f};
        FX* const fx = stage->add<FX>();
        Boom* const boom = stage->add<Boom>();
        Game game;                               // nobody plays; it only knows the effects
        game.fx = fx;
        boom->game = fx->game = &game;

        _yard->night(row == 1);
        const float size = effect->size;
        _yard->frame({effect->at - Vec3{size, size * 0.6f, size * 0.2f} / 2, {size, size * 0.6f, size * 0.2f}}, 0.5f, 0.12f);
        // The stage is drawn before the effect starts, so that the first frames of a short one
        // aren't lost.
        co_await drawn(3);
        effect->show(*fx, *boom);
        for (int k = 0; k < pictures; ++k) {
            co_await drawn(every);
            const Image seen = view::picture();
            // Rounded up: 10 pictures need (10 + 4) / 5 = 2 rows, and 11 need 3.
            const int width = seen.width() / 4, height = seen.height() / 4, rows = (pictures + ACROSS - 1) / ACROSS;
            // Made with the first picture, since its size isn't known earlier, and with room for
            // both halves.
            if (!sheet.width()) sheet = Image(width * ACROSS, height * rows * 2);
            sheet.put(seen.resized(width, height), k % ACROSS * width, (row * rows + k / ACROSS) * height, false);
        }
        // The stage lives a little longer than the local Game, so the pointers are cleared before
        // it goes.
        boom->game = fx->game = nullptr;
        stage->retire();
        co_await drawn(1);
    }
    _save(sheet, name);
}
