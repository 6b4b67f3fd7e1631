// Wooden piers in the harbour districts, with yachts beside them and a stair down to the water on each yacht's open side.
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "core/mats.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

// Compared letter by letter with what district_at() returns, so a renamed district has to be
// renamed here as well.
constexpr const char* MARINA[] = {"Bay Docks", "Port Lumiere", "Studio Key", "Coral Key", "Neon Point", "Palmetto Beach", "Salsa Quarter"};
// Seven districts with three each would allow 21, so the total is a limit of its own.
constexpr int PIERS = 16, IN_A_DISTRICT = 3;
constexpr float APART = 110, LOOK_EVERY = 3;     // m
constexpr float LENGTH = 20, WIDTH = 2.6f, HEAD = 10, HEAD_DEEP = 3;         // m; the head is the cross piece at its end
constexpr float THICK = 0.24f;
constexpr Color WOOD{0.56f, 0.52f, 0.48f}, PILE{0.34f, 0.30f, 0.27f};         // over a picture of brown planks

// Equals the top of the hull's box below: 0.725 + 2.05 / 2 = 1.75. The stair and the walkable deck
// rely on it.
constexpr float HULL_DECK = 1.75f;               // m over the yacht's origin
// Three boxes stacked without gaps: hull up to 1.75 m, cabin up to 2.85, upper deck up to 3.7.
constexpr struct { Vec3 at, size; } YACHT[] = {{{0, 0.725f, 0}, {4, 2.05f, 13.5f}}, {{0, 2.3f, -1.02f}, {3.3f, 1.1f, 7.16f}}, {{0, 3.275f, -1.56f}, {2.6f, 0.85f, 4.06f}}};

// Its stair, on the side of +x: a landing over the water, five steps, a walkway along the deck.
constexpr Color TEAK{0.56f, 0.38f, 0.22f}, WHITE{0.93f, 0.94f, 0.95f}, CHROME{0.78f, 0.8f, 0.83f};
// The numbers hang together: 0.55 + 5 * 0.24 = 1.75, so the last step arrives at HULL_DECK. MIDDLE
// puts the landing's inner edge at 2.06 m, just outside the hull's side at 2.
constexpr float LAND_Y = 0.55f, RISE = 0.24f, RUN = 0.3f, MIDDLE = 2.51f;    // m
constexpr int STEPS = 5;

Vec3 ground(Vec2 p, float y = 0) { return {p.x, y, p.y}; }

class Marina {
public:
    explicit Marina(World& world) : world(world), dresser(*world.dresser) {}

    void build() {
        std::vector<Vec2> shores;
        for (float z = World::OZ + 6; z < World::OZ + World::FH - 6; z += LOOK_EVERY)
            for (float x = World::OX + 6; x < World::OX + World::FW - 6; x += LOOK_EVERY)
                if (_shore({x, z})) shores.push_back({x, z});
        // Shore points are tried in mixed order, so that the limits are not used up in the corner
        // where the scan began.
        for (const int k : Dresser::mixed(int(shores.size()))) {
            const Vec2 p = shores[size_t(k)];
            const bool alone = std::none_of(_piers.begin(), _piers.end(), [&](Vec2 other) { return length(other - p) < APART; });
            if (_piers.size() == PIERS || !alone) continue;
            const std::string district = world.district_at(p.x, p.y);
            // A successful _try() adds one, a failed one adds nothing, so a district's quota is
            // spent on piers that stand.
            if (std::count(std::begin(MARINA), std::end(MARINA), district) && _built[district] < IN_A_DISTRICT) _built[district] += _try(p);
        }
        world._show_pieces("CD_Piers", &world, _wood, Mats::pbr("brown_planks_03", {1.6f, 1.6f, 1.6f}, 0.4f, true, true), APART, 700, Visual::CASTS);
    }

private:
    bool _water(Vec2 p) const { return world.is_water(p.x, p.y); }

    // Walkable ground that is neither road, sand nor water, with water 3 m away in at least one of
    // eight directions.
    bool _shore(Vec2 p) const {
        const uint8_t here = world.flag(p.x, p.y);
        if (!(here & World::F_WALK) || here & (World::F_ROAD | World::F_SAND | World::F_WATER)) return false;
        bool wet = false;
        for (int k = 0; k < 8 && !wet; ++k) wet = _water(p + Vec2{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)} * 3);
        return wet;
    }

    // Takes the first of eight directions that has open water up to 36 m out and 9 m to either
    // side. The pier ends 19 m from p, so 17 m stay free beyond it.
    bool _try(Vec2 p) {
        for (int k = 0; k < 8; ++k) {
            const Vec2 out{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)}, side = right_of(out);
            bool open = _water(p + out * 3);
            for (const float away : {5.0f, 10.0f, 16.0f, 22.0f, 28.0f, 36.0f})      // no canal: its own boats must get past
                for (const float aside : {-9.0f, 0.0f, 9.0f}) open = open && _water(p + out * away + side * aside);
            const float heading = heading_of(out);
            // Two footprints: the way in lies on land behind p, the start covers the first metres
            // of the deck.
            const Dresser::Foot way_in{p - out * 1.5f, heading, {WIDTH, 2.4f}}, start{p + out * 1.5f, heading, {WIDTH, 5}};
            if (open && !dresser.taken(start) && !dresser.why_not(way_in, true)) return _pier(p, out, side), true; // no railing bars it
        }
        return false;
    }

    void _wooden(Vec3 middle, Vec2 side, Vec2 out, Vec3 size, Color color) {
        World::_tbox(_wood, middle, ground(side), ground(out), size.x / 2, size.y / 2, size.z / 2, color);
    }

    void _pier(Vec2 p, Vec2 out, Vec2 side) {
        // The pier begins a metre inland, and distances along it count from here: its far end, at
        // 20, is 19 m from p.
        const Vec2 a = p - out;
        // The higher of the two levels, so that the deck does not end up below the ground it
        // starts from.
        const float top = std::max(World::QUAY_TOP + 0.12f, world.ground_base(p.x, p.y) + 0.05f), bed = C::SEA_Y - 2;
        // Local z looks out over the water and local x is the opposite of side, which is why
        // _yacht() has to find out where its own x points.
        const Basis turn{ground(-side), UP, ground(out)};
        // A berth stays empty where its number divides by 3. For |x + y| = 96 the numbers are 31
        // and 33, so one yacht comes. They differ by 2, so both berths are never left out by this
        // rule. The hull reaches from 3.15 to 16.65 m along, just short of the cross piece at 17.
        for (const float beside : {-1.0f, 1.0f})           // before the pier's own cells are no longer water
            if ((int(std::abs(p.x + p.y)) / int(LOOK_EVERY) + int(beside)) % 3) _yacht(a + out * 9.9f + side * (beside * 4.3f), turn, side * beside, out);
        const struct { float along, wide, deep; } DECKS[] = {{LENGTH / 2, WIDTH, LENGTH}, {LENGTH - HEAD_DEEP / 2, HEAD, HEAD_DEEP}};
        for (const auto& deck : DECKS) {
            const Vec3 middle = ground(a + out * deck.along, top - THICK / 2);
            _wooden(middle, side, out, {deck.wide, THICK, deck.deep}, WOOD);
            world._stand("Pier", Solid::box({deck.wide, 0.3f, deck.deep}), {turn, ground(a + out * deck.along, top - 0.15f)});
            // The product is 0.5 for a diagonal pier and about 0 for a straight one; it is
            // compared with 0.1 because rounded sines are not exactly 0. A diagonal pier cuts
            // across the cells, so a narrower strip is opened: 1.2 m instead of 2.2.
            const float sure = std::abs(out.x * out.y) > 0.1f ? 1.4f : 0.4f;           // m: of cells only those that lie on the deck
            footbridges::open_to_walkers(world, ground(a + out * (deck.along - deck.deep / 2 + 0.2f)), ground(out), deck.deep - 0.4f, deck.wide - sure, top);
        }
        // Reaches from the bed to high, so its middle is halfway between them.
        const auto pile = [&](Vec2 at, float thick, float high) { _wooden(ground(at, (bed + high) / 2), side, out, {thick, high - bed, thick}, PILE); };
        // Six pairs, from 2 to 17 m, standing 0.3 m above the deck. Those under the cross piece's
        // corners end level with it.
        for (float along = 2; along <= 17; along += 3)
            for (const float aside : {-1.15f, 1.15f}) pile(a + out * along + side * aside, 0.28f, top + 0.3f);
        for (const float aside : {-4.7f, 4.7f}) pile(a + out * 18.5f + side * aside, 0.32f, top);
        for (const float aside : {-3.0f, 3.0f})
            world.batch.add_mesh("CD_cleat", _cleat, {turn, ground(a + out * 18.5f + side * aside, top)}, 120, false);

        dresser.lantern(ground(a + out * (LENGTH - 1.2f) + side * (HEAD / 2 - 1.2f), top));
        _piers.push_back(p);
        dresser.count("piers", p);
        // Keeps the landward end clear for whoever walks on and off.
        dresser.keep_free({p - out * 1.5f, heading_of(out), {WIDTH + 1, 5}});
    }

    // Every test comes before the first thing is added, so a berth without enough water leaves
    // nothing half built.
    void _yacht(Vec2 middle, const Basis& turn, Vec2 away, Vec2 out) {
        for (const float along : {-6.0f, 0.0f, 6.5f})
            for (const float aside : {-1.6f, 2.0f})
                if (!_water(middle + out * along + away * aside)) return;
        const Transform at{turn, ground(middle, C::SEA_Y + 0.05f)};
        // The model's +x may look towards the pier, depending on the berth. The sign moves stair
        // and ladder to the open side.
        const float side = dot(turn.x, ground(away)) > 0 ? 1.0f : -1.0f;       // away from the pier
        for (const Vec3 p : {Vec3{4, 0, 0}, {4.5f, 0, -1.2f}, {3.4f, 0, -3.5f}, {5.6f, 0, -1.2f}})          // room for its ladder
            if (const Vec3 there = at * Vec3{p.x * side, 0, p.z}; !_water(xz(there))) return;
        // A yacht is made of several meshes, all drawn with the same transform.
        for (const auto& [name, mesh] : Kit::meshes())
            if (name.starts_with("yacht:")) world.batch.add(name, at, 450);
        for (const auto& part : YACHT) world._stand("Yacht", Solid::box(part.size), {turn, at * part.at});
        footbridges::open_to_walkers(world, at * Vec3{0, 0, -6}, ground(out), 12, 2.8f, at.origin.y + HULL_DECK);
        dresser.count("yachts", middle);
        _ladder(at, side);
    }

    // Written for the side of +x and mirrored at the end. Flipping the positions is enough,
    // because each box is symmetric and the slanted rail has no x in its direction.
    std::vector<Dresser::Piece> _stair(float side) const {
        std::vector<Dresser::Piece> all{{{MIDDLE, 0.49f, -1.225f}, {0.9f, 0.12f, 1.35f}, TEAK}, {{MIDDLE, 0.38f, -1.225f}, {0.94f, 0.1f, 1.39f}, WHITE},
                                        {{2.45f, 1.69f, -5}, {1.02f, 0.12f, 3.2f}, TEAK},       {{MIDDLE, 1.57f, -5}, {0.9f, 0.12f, 3.2f}, WHITE}};
        for (int i = 0; i < STEPS; ++i) {
            // Step i has its upper face at LAND_Y + RISE * (i + 1) + 0.01: 0.80 m for the first,
            // 1.76 m for the last.
            const float y = LAND_Y + RISE * float(i), z = -2.05f - RUN * float(i);
            all.push_back({{MIDDLE, y + RISE - 0.08f, z}, {1.1f, 0.18f, 0.36f}, TEAK});
            all.push_back({{MIDDLE, y + 0.1f, z}, {1.06f, 0.24f, 0.34f}, WHITE});
        }
        // One post more than there are steps, since both ends of the flight need one.
        for (int i = 0; i <= STEPS; ++i) all.push_back({{2.92f, LAND_Y + RISE * float(i) + 0.475f, -1.9f - RUN * float(i)}, {0.04f, 0.95f, 0.04f}, CHROME});
        all.push_back({{2.92f, 2.2f, -6.55f}, {0.04f, 0.95f, 0.04f}, CHROME});
        all.push_back({{2.92f, 2.7f, -4.97f}, {0.05f, 0.05f, 3.2f}, CHROME});
        const Vec3 slope{0, RISE * STEPS, -RUN * STEPS};
        // The handrail joins the tops of the first and last post: 1.2 m up over 1.5 m gives a
        // length of 1.92 m.
        all.push_back({Vec3{2.92f, LAND_Y + 0.95f, -1.9f} + slope * 0.5f, {0.05f, 0.05f, length(slope)}, CHROME, unit(slope)});
        for (Dresser::Piece& piece : all) piece.at.x *= side;
        return all;
    }

    void _ladder(const Transform& at, float side) {
        // A reference to the slot for this side, so that the mesh is built once and shared by
        // later yachts.
        std::shared_ptr<Mesh>& mesh = _stairs[side > 0];
        if (!mesh) mesh = dresser.boxes(_stair(side));
        world.batch.add_mesh(side > 0 ? "YachtStairR" : "YachtStairL", mesh, at, 220, false);

        const auto body = [&](const char* name, uint32_t layer, uint32_t mask) {
            Body* const it = world.add<Body>(name);
            it->moves = Body::NEVER, it->layer = layer, it->mask = mask;
            it->set_local(at);
            return it;
        };
        const auto box = [&](Body* to, Vec3 p, Vec3 size) { to->add_shape("", Solid::box(size), {p.x * side, p.y, p.z}); };
        Body* const ladder = body("YachtLadder", C::L_WORLD, 0);
        box(ladder, {MIDDLE, 0.49f, -1.225f}, {0.9f, 0.12f, 1.35f});
        box(ladder, {2.45f, 1.65f, -5}, {1.26f, 0.22f, 3.4f});
        box(ladder, {2.92f, 1.95f, -4.25f}, {0.08f, 2.4f, 4.7f});
        const Vec3 low{MIDDLE * side, LAND_Y, -1.9f}, high{MIDDLE * side, HULL_DECK, -3.4f}, way = unit(high - low), right = unit(cross(UP, way)), up = cross(way, right);
        // A slanted slab through the steps, from the landing to the deck, partly fills the corners
        // between them. It is lowered by 0.08 m along its own normal, which leaves its face 0.06 m
        // above the line from low to high.
        ladder->add_shape("", Solid::box({1.26f, 0.28f, length(high - low) + 0.16f}))->set_local({{right, up, way}, (low + high) * 0.5f - up * 0.08f});
        // The same sizes and places as the steps in _stair(). Change both together, or feet and
        // picture part.
        for (int i = 0; i < STEPS; ++i) {
            const float y = LAND_Y + RISE * float(i), z = -2.05f - RUN * float(i);
            box(ladder, {MIDDLE, y + RISE - 0.08f, z}, {1.1f, 0.18f, 0.36f}), box(ladder, {MIDDLE, y + 0.1f, z}, {1.06f, 0.24f, 0.34f});
        }
        ladder->mark(marks::YACHT_BOARDING);
        ladder->mark(marks::PAD, at * Vec3{MIDDLE * side, LAND_Y, -1.225f});

        Body* const falls = body("YachtLadderRag", C::L_RAGDOLL, C::L_RAGDOLL);          // whoever tumbles down it
        // Coarser boxes, 0.4 m thick, whose upper faces meet the stair's own levels: 0.35 + 0.2 =
        // 0.55 for the landing, 1.55 + 0.2 = 1.75 for the walkway.
        box(falls, {MIDDLE, 0.35f, -1.225f}, {1.22f, 0.4f, 1.51f});
        for (int i = 0; i < STEPS; ++i) box(falls, {MIDDLE, LAND_Y + RISE * float(i + 1) - 0.2f, -2.05f - RUN * float(i)}, {1.22f, 0.4f, 0.4f});
        box(falls, {MIDDLE, 1.55f, -5}, {1.3f, 0.4f, 3.4f});
        dresser.count("yacht stairs", xz(at.origin));
    }

    World& world;
    Dresser& dresser;
    Surface _wood;
    std::vector<Vec2> _piers;
    std::map<std::string, int> _built;           // by district
    std::shared_ptr<Mesh> _stairs[2];
    // Its initialiser uses dresser, so it must stay declared after it.
    const std::shared_ptr<Mesh> _cleat = dresser.boxes({{{0, 0.08f, 0}, {0.4f, 0.16f, 0.12f}, {0.3f, 0.32f, 0.33f}}});
};

}  // namespace

void marina::apply(World& world) { Marina(world).build(); }
