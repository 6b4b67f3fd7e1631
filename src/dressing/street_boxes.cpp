// Boxes for newspapers and letters, and parking meters: small things along the kerbs of every street.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include <algorithm>

namespace {

constexpr float SHORTEST = 30, EVERY = 26;       // m of street
constexpr float SEEN = 85;                       // m
constexpr float FROM_KERB = 1.3f, APART = 14;    // m
constexpr Color DARK{0.16f, 0.17f, 0.18f}, PAPERS[] = {{0.78f, 0.12f, 0.1f}, {0.12f, 0.3f, 0.62f}, {0.95f, 0.75f, 0.15f}};
constexpr const char* CORE[] = {"Downtown Calvessa", "Salsa Quarter", "Port Lumiere", "Neon Point", "Coral Beach"};      // where parking costs

class StreetBoxes {
public:
    // Each box is built to one side of the origin, 0.43 m left or right, so that the joined pieces
    // form one mesh with a red and a blue box side by side.
    explicit StreetBoxes(World& world) : world(world), dresser(*world.dresser) {
        std::vector<Dresser::Piece> both = _news_box(PAPERS[0], -0.43f), other = _news_box(PAPERS[1], 0.43f);
        both.insert(both.end(), other.begin(), other.end());
        _two_papers = dresser.boxes(both), _paper = dresser.boxes(_news_box(PAPERS[2], 0));
    }

    void along(int edge) {
        const Layout::Edge& street = world.edges[size_t(edge)];
        if (street.pts.size() < 2 || street.len < SHORTEST) return;
        // Starting from the street's number makes neighbouring streets begin with different
        // things. The count then runs on over all pieces of the street.
        int k = edge;
        for (size_t i = 1; i < street.pts.size(); ++i) {
            const Vec2 a = street.pts[i - 1], b = street.pts[i], way = unit(b - a);
            // The first place lies 11 to 23 m along, depending on the street: for edge 9 it is 15
            // m, then 41 and 67. It is measured anew on each straight piece, so one shorter than
            // its first place gets nothing.
            for (float s = 11 + 2 * float(edge % 7); s < length(b - a); s += EVERY) {
                // The side changes with every step and the kind repeats after five, so within ten
                // steps each kind comes up on both sides.
                const float side = ++k % 2 ? -1.0f : 1.0f;
                const Vec2 out = right_of(way) * side;
                _at(a + way * s + out * (street.w / 2 + FROM_KERB), heading_of(-out), k);
            }
        }
    }

private:
    // The remainder of k picks the kind. With 4 nothing is set, and with 2 only where parking
    // costs. A place is remembered only if something really stands there, so a failed try doesn't
    // keep others away.
    void _at(Vec2 p, float heading, int k) {
        if (std::any_of(_used.begin(), _used.end(), [&](Vec2 q) { return length(q - p) < APART; })) return;
        bool stands = false;
        if (k % 5 == 0) stands = _box("newsboxes", _two_papers, {p, heading, {1.4f, 0.48f}}, 1);
        if (k % 5 == 3) stands = _box("newsbox", _paper, {p, heading, {0.54f, 0.48f}}, 1);
        if (k % 5 == 1) stands = _box("mailbox", _mail, {p, heading, {0.52f, 0.54f}}, 1.1f);
        if (k % 5 == 2 && std::count(std::begin(CORE), std::end(CORE), world.district_at(p.x, p.y))) stands = _meters(p, heading);
        if (stands) _used.push_back(p);
    }

    bool _box(const std::string& kind, const std::shared_ptr<Mesh>& mesh, const Dresser::Foot& foot, float height) {
        if (!dresser.room(foot)) return false;
        const Transform at = dresser.on_ground(foot);
        world.batch.add_mesh("CD_" + kind, mesh, at, SEEN, false);
        dresser.solid(kind, at, {foot.size.x, height, foot.size.y});
        return true;
    }

    // One meter in the middle and one 6 m to either side along the kerb, each tested by itself.
    // One that fits is enough to count the place as used.
    bool _meters(Vec2 p, float heading) {
        const Vec2 along{std::cos(heading), -std::sin(heading)};
        bool any = false;
        for (const float off : {0.0f, -6.0f, 6.0f}) {
            const Dresser::Foot foot{p + along * off, heading, {0.22f, 0.18f}};
            if (!dresser.room(foot)) continue;
            world.batch.add_mesh("CD_meter", _meter, dresser.on_ground(foot), SEEN, false);
            dresser.keep_free(foot);             // too thin to stop anybody
            dresser.count("meter", foot.at);
            any = true;
        }
        return any;
    }

    // Heights are measured from the ground: the feet reach from 0 to 0.2 m and the body from there
    // to 0.9. x shifts the whole box, which lets two share a mesh.
    static std::vector<Dresser::Piece> _news_box(Color c, float x) {
        return {{{x, 0.55f, 0}, {0.52f, 0.7f, 0.44f}, c}, {{x, 0.62f, 0.225f}, {0.4f, 0.3f, 0.02f}, {0.82f, 0.84f, 0.82f}}, {{x, 0.93f, 0}, {0.54f, 0.06f, 0.46f}, c * 0.75f},
                {{x + 0.2f, 0.1f, 0}, {0.05f, 0.2f, 0.38f}, DARK}, {{x - 0.2f, 0.1f, 0}, {0.05f, 0.2f, 0.38f}, DARK}};
    }

    World& world;
    // Members are set up in the order they are declared. _mail and _meter call the dresser in
    // their initialisers, and _mail uses _blue too, so both have to stay above them.
    Dresser& dresser;
    std::vector<Vec2> _used;
    std::shared_ptr<Mesh> _two_papers, _paper;
    const Color _blue{0.13f, 0.25f, 0.58f};
    const std::shared_ptr<Mesh> _mail = dresser.boxes({{{0, 0.62f, 0}, {0.5f, 0.75f, 0.52f}, _blue}, {{0, 1.04f, 0}, {0.44f, 0.1f, 0.52f}, lerp(_blue, {1, 1, 1}, 0.08f)},
                                                       {{0, 0.92f, 0.27f}, {0.3f, 0.06f, 0.02f}, {0.75f, 0.75f, 0.72f}},
                                                       {{0.21f, 0.12f, 0.21f}, {0.05f, 0.24f, 0.05f}, DARK}, {{-0.21f, 0.12f, 0.21f}, {0.05f, 0.24f, 0.05f}, DARK},
                                                       {{0.21f, 0.12f, -0.21f}, {0.05f, 0.24f, 0.05f}, DARK}, {{-0.21f, 0.12f, -0.21f}, {0.05f, 0.24f, 0.05f}, DARK}});
    const std::shared_ptr<Mesh> _meter = dresser.boxes({{{0, 0.6f, 0}, {0.07f, 1.2f, 0.07f}, {0.3f, 0.32f, 0.34f}}, {{0, 1.32f, 0}, {0.22f, 0.3f, 0.16f}, {0.55f, 0.57f, 0.6f}},
                                                        {{0, 1.36f, 0.085f}, {0.14f, 0.1f, 0.01f}, {0.85f, 0.88f, 0.8f}}});
};

}  // namespace

void street_boxes::apply(World& world) {
    // One object serves all streets, because its list of used places is what keeps things 14 m
    // apart across corners as well.
    StreetBoxes boxes(world);
    for (int edge = 0; edge < int(world.edges.size()); ++edge) boxes.along(edge);
}
