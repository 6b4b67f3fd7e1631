// Each district has its own stone under people's feet, and the square where the game begins a sun of coloured terrazzo.
#include "dressing/passes.h"

#include "city/world.h"

#include "core/constants.h"

#include "platform/assets.h"
#include "platform/image.h"
#include "platform/material.h"

void paving::apply(World& world) {
    constexpr float AHEAD = 20;                  // m before whoever starts the game
    constexpr Vec2 STAR{45, -634};               // round the fountain of Place des Etoiles
    Material::everywhere("stones", load_texture("data/qk/paving.png"));
    Material::everywhere("floors", texture(load_image("data/qk/floors.png"), false));        // smaller steps would mix ways
    Material::everywhere("terrazzo_star", STAR);
    const Vec3 sun = world.start_pos + C::fwd(world.start_h) * AHEAD;
    world.terrazzo_sun = {sun.x, sun.z};
    Material::everywhere("terrazzo_sun", world.terrazzo_sun);
}
