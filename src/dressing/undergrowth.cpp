// Bushes and sea grapes round the palms, wherever they grow in earth or sand.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "platform/random.h"

namespace {

// Gives each palm two tries at a bush and one at a sea grape, all from one generator with a fixed
// seed. A try draws its place and its luck even where the ground is unfit, so a draw added or left
// out shifts whatever is placed after it. SEA_GRAPES caps the whole city; bushes have no cap.
constexpr int SEA_GRAPES = 160;
constexpr float FROM_WALKS = 1.2f;               // m

}  // namespace

void undergrowth::apply(World& world) {
    Dresser& dresser = *world.dresser;
    Random rng(4242);
    const auto around = [&](Vec2 palm, float away) {
        const float angle = rng.uniform(0, 2 * PI);
        return palm + Vec2{std::cos(angle), std::sin(angle)} * away;
    };
    int grapes = 0;
    for (const Vec2 palm : world.palm_pts) {
        for (int k = 0; k < 2; ++k) {
            const Vec2 at = around(palm, rng.uniform(1.4f, 2.6f));
            const float turn = rng.uniform(0, 2 * PI), scale = rng.uniform(0.8f, 1.25f);
            if (rng.uniform() > 0.55f || !dresser._grass_ok(at.x, at.y) || !dresser._ped_clear(at.x, at.y, FROM_WALKS) || !dresser.room({at, 0, {0.8f, 0.8f}})) continue;
            const Vec3 foot{at.x, world.ground_base(at.x, at.y), at.y};
            world.batch.add("Bush" + std::to_string(rng.whole(0, 2)), {scaled(basis(Vec3{0, turn, 0}), {scale, scale * rng.uniform(0.85f, 1.1f), scale}), foot}, 100, false);
            dresser.count("bushes under palms", at);
        }
        // 4.5 m keeps it at least 1.9 m from this palm's own bushes, which stand at 2.6 m or
        // nearer.
        const Dresser::Foot tree{around(palm, 4.5f), rng.uniform(0, 2 * PI), {0.36f, 0.36f}};
        const bool earth = dresser._grass_ok(tree.at.x, tree.at.y) || world.is_sand(tree.at.x, tree.at.y);
        if (rng.uniform() >= 0.12f || grapes >= SEA_GRAPES || !earth || dresser.taken({tree.at, 0, {3, 3}})) continue;
        // Only what stand gives back goes towards the cap.
        grapes += dresser.stand("SeaGrape", tree, 2, 320, rng.uniform(0.85f, 1.3f));
    }
}
