// The houses bring their shops along: windows, doors, names and awnings. Here they get the small neon signs that stand out into the
// street and show from afar what is sold, and the crowd learns where shops are.
#include "dressing/passes.h"

#include "city/world.h"
#include "dressing/city_paint.h"
#include "dressing/dresser.h"

#include "platform/print.h"

#include <algorithm>
#include <set>

namespace {

constexpr float NEAR = 2.5f;                     // m from a shop to the open stretch of wall that is its front
constexpr size_t SAMPLES = 400;                  // fronts that the crowd looks at
constexpr int EVERY = 3, MOST = 260;             // shops with a sign
constexpr float APART = 9, SEEN = 160;           // m
constexpr float SIGN = 0.86f, OUT = 0.22f;       // m: its sides, and how far from the wall it begins
constexpr float HANGS = 3.32f;                   // m up to its middle: people and vans pass below
constexpr float TO_THE_PILASTER = 0.27f, EDGE = 0.08f;   // m from the end of an awning, and from that of the wall, to the middle of what carries the sign

// A box on an arm, and a picture on either side of it.
void hang(CityPaint& paint, Vec3 middle, Vec3 out, int which) {
    const Basis turned = Dresser::_face(out);
    const Color dark{0.08f, 0.08f, 0.10f};
    paint.box({turned, middle}, {0.09f, SIGN + 0.06f, SIGN + 0.06f}, dark);
    paint.box({turned, middle - out * (SIGN / 2 + OUT / 2)}, {0.05f, 0.05f, OUT}, dark);
    constexpr int ACROSS = CityPaint::TRADES_ACROSS, DOWN = CityPaint::TRADES_DOWN;
    const Vec2 one{1.0f / ACROSS, 1.0f / DOWN}, from{one.x * float(which % ACROSS), one.y * float(which / ACROSS % DOWN)};
    for (const float side : {-1.0f, 1.0f})
        paint.picture(middle + turned.x * (side * 0.05f), out * (-side * SIGN / 2), UP * (SIGN / 2), CityPaint::TRADE + which / (ACROSS * DOWN), 255, from, from + one);
}

}  // namespace

void shop_fronts::apply(World& world) {
    CityPaint paint;
    std::set<std::tuple<int, std::string, int>> fronts;
    std::vector<Vec3> signs;
    for (size_t k = 0; k < world.L.stores.size(); ++k) {
        const Layout::Store& store = world.L.stores[k];
        const World::Wall wall = world.shop_wall(store.p.x, store.p.y, store.a);
        if (!wall || wall.shop || wall.run < 0 || wall.rd > NEAR) continue;          // a diner, or a club: it is a sign itself
        const Vec3 foot{store.p.x, wall.y, store.p.y}, out{wall.n.x, 0, wall.n.y}, along{wall.t.x, 0, wall.t.y};
        if (fronts.insert({wall.bi, wall.side, wall.run}).second && world.shop_samples.size() < SAMPLES) world.shop_samples.push_back({foot + UP * 2, out});

        if (k % EVERY != EVERY - 1 || signs.size() >= MOST || k >= world.L.awnings.size()) continue;
        const float side = wall.u == 0 ? (fronts.size() % 2 ? -1.0f : 1.0f) : std::copysign(1.0f, wall.u);        // towards the end of the house
        const Vec2 run = wall.runs[size_t(wall.run)];
        const float at = std::clamp(wall.u + side * (world.L.awnings[k].len / 2 + TO_THE_PILASTER), run.x + EDGE, run.y - EDGE);
        const Vec3 middle = Vec3{wall.base.x, wall.y, wall.base.y} + along * at + out * (OUT + SIGN / 2) + UP * HANGS;
        const auto near = [&](Vec3 other) { return length(other - middle) < APART; };
        if (std::any_of(signs.begin(), signs.end(), near) || world._bld_hit(xz(middle), wall.bi)) continue;
        hang(paint, middle, out, store.sign);
        signs.push_back(middle);
        world.dresser->count("neon sign", store.p);
    }
    paint.show(world, "ShopSigns", 100, SEEN);
    say("shop fronts: %d shops, %d fronts, %d signs", int(world.L.stores.size()), int(fronts.size()), int(signs.size()));
}
