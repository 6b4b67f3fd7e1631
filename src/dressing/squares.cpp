// Rings of benches and planters on the big squares, and signs and bollards at some corners. All of it breaks.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"
#include "effects/breakables_kinds.h"

#include <algorithm>

namespace {

constexpr Vec2 SQUARES[] = {{-130.8f, -581}, {-128, -592}, {-128, -604}, {30.7f, 710.3f}, {28.6f, 722}, {32, 732}, {22, 726}, {-307.7f, -687.4f}, {-380.1f, -94.3f}};
// The numbers of places are even, so that benches and planters still alternate where a ring
// closes.
constexpr struct { float radius; int places; } RINGS[] = {{7.5f, 8}, {13, 12}, {19.5f, 14}};
constexpr float APART = 4.5f;                    // m between two things of the rings

constexpr Vec2 CORNERS[] = {{148.2f, 754.1f}, {125.8f, 753.4f}, {103.4f, 744.8f}, {247, 599.2f}, {256.8f, 606.4f}, {30.9f, 712.4f}, {-128.4f, -579.2f}, {-4.2f, 436.8f},
                            {6.4f, 546.8f}, {-40.1f, 693.8f}, {372.4f, 616.6f}, {-352.2f, -528.4f}, {62.8f, -331.5f}, {-172.2f, 290.4f}, {311, 34.2f}, {-445, 235}};
constexpr float STEP = 1.2f;                     // m between two places that are tried round a corner
constexpr int TRIES = 5;                         // to either side
constexpr float FURTHEST = 7;                    // m

Dresser::Foot foot(const char* kind, Vec2 at, float heading) {
    const Vec3 size = breakable_kind(kind).solid;
    return {at, heading, xz(size)};
}

// Places that are too near to others or not free are left out and not shifted, so a ring may have
// gaps. placed is shared by all squares: some middles lie only about 12 m apart, and their rings
// cross.
void ring(Dresser& dresser, Vec2 middle, std::vector<Vec2>& placed) {
    for (int k = 0; k < int(std::size(RINGS)); ++k)
        for (int i = 0; i < RINGS[k].places; ++i) {
            // Each ring is turned 0.17 rad further than the one inside it, so that their things
            // don't stand in line.
            const float angle = 2 * PI * float(i) / float(RINGS[k].places) + 0.17f * float(k);
            const Vec2 out{std::cos(angle), std::sin(angle)}, at = middle + out * RINGS[k].radius;
            const char* const kind = (i + k) % 2 ? "Planter" : "Bench";
            const Dresser::Foot here = foot(kind, at, heading_of(-out));
            // Neighbours in one ring pass this by themselves: 8 places at 7.5 m lie 5.7 m apart.
            // It bites where rings of different squares meet.
            if (std::any_of(placed.begin(), placed.end(), [&](Vec2 p) { return length(p - at) < APART; }) || !dresser.room(here)) continue;
            dresser.plant(kind, here);
            placed.push_back(at);
        }
}

// The nearest free place.
void corner(Dresser& dresser, Vec2 at, const char* kind, float heading) {
    std::vector<Vec2> places;
    // Eleven by eleven offsets reach 6 m along each axis. The limit of 7 m cuts off the far
    // corners of that grid, which would be 8.5 m away.
    for (int i = -TRIES; i <= TRIES; ++i)
        for (int j = -TRIES; j <= TRIES; ++j)
            if (const Vec2 off = Vec2{float(i), float(j)} * STEP; length(off) < FURTHEST) places.push_back(off);
    // The first offset is zero, the corner itself. Equally distant ones keep their order from the
    // loops, so the choice among them is the same each time. If none is free, nothing is planted.
    std::stable_sort(places.begin(), places.end(), [](Vec2 a, Vec2 b) { return dot(a, a) < dot(b, b); });
    for (const Vec2 off : places)
        if (const Dresser::Foot here = foot(kind, at + off, heading); dresser.room(here)) return dresser.plant(kind, here);
}

}  // namespace

void squares::apply(World& world) {
    std::vector<Vec2> placed;
    for (const Vec2 square : SQUARES) ring(*world.dresser, square, placed);
    for (int i = 0; i < int(std::size(CORNERS)); ++i) corner(*world.dresser, CORNERS[i], i % 2 ? "Bollard" : "StreetSign", 0.7f * float(i));
}
