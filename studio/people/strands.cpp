/*
 * Turns falls, which are sets of functions that say how hair lies, into sheets of triangles over
 * the head. swept_back and big fill in the falls; comb keeps them in a callback, and the sheets
 * are built only when that is called with a model. There, spread walks trial strands to find where
 * the real ones must stand, each of these is walked again by run, and add_strands lays a grid over
 * them. The walk runs down a distance field of the skull in equal strides, so a point's number in
 * a path also gives its centimetres from the root.
 */
#include "studio/people/strands.h"

namespace {

// Texture coordinates are centimetres divided by these, so the picture keeps its scale on every
// sheet: 13 cm from the edge is u = 0.5.
constexpr float PICTURE_WIDE = 26, PICTURE_LONG = 30;    // cm of hair that the picture shows

// The head without ears and face, and the neck below it: what hair lies on.
float skull(const Figure& body, Vec3 p) {
    // Squeezing the point widens the head: at a width of 1.1 the side that lies at 7.3 cm is found
    // at 8.03.
    p.x /= body.build.face.wide * lerp(1.0f, 0.97f, body.build.woman);
    float d = ball(p - Vec3{0, 3.2f, -1.4f}, {7.3f, 8.3f, 9.5f});
    d = join(d, ball(p - Vec3{0, 2.4f, 3.0f}, {6.2f, 6.6f, 5.7f}), 2.5f);
    d = join(d, ball(folded(p) - Vec3{6.6f, -0.4f, -1.6f}, {0.9f, 2.6f, 1.9f}), 1.2f);    // over the ears
    d = join(d, tube(p, {0, -4, -1.6f}, {0, -16, -3.2f}, 5.3f), 2.0f);
    // The torso is asked only below the neck's upper part. Taking off 0.6 moves its surface out by
    // 0.6 cm, so hair on the shoulders stays clear of it.
    return p.y < -10 ? join(d, body.torso(body.from_face(p)) / body.cm - 0.6f, 2.0f) : d;
}

constexpr float STRIDE = 0.5f;                           // cm
constexpr float EDGE = -0.5f;                            // cm: the sheet's edges go under the skin, so that nobody looks below it

// Walks one strand from its root. Each round first corrects the distance to the skull, then keeps
// the point, then bends the direction and steps on; the next round repairs whatever the step did
// to the distance.
std::vector<Vec3> run(const Figure& body, const Fall& fall, float across) {
    const Field head = [&](Vec3 p) { return skull(body, p); };
    // 0 at the sheet's two edges, 1 from 0.84 inwards: the outer strands sink to EDGE and the
    // others keep their lift.
    const float closed = step_up(0, 0.16f, 1 - std::abs(across));
    const float far = fall.length(across);
    Vec3 p = onto(head, fall.root(across), 4), way = fall.way(across);
    std::vector<Vec3> path;
    // One stride more than the length, so that whoever interpolates between two points has a next
    // one at the end.
    for (float along = 0; along <= far + STRIDE; along += STRIDE) {
        // The noise changes fast across and slowly along, so neighbours move in and out together
        // as locks. The shift gives each sheet locks of its own.
        const float lock = noise({across * 9 + fall.shift * 31, along * 0.045f, 3}) + 0.5f * noise({across * 21, along * 0.07f, 5});
        const float stand = lerp(EDGE, fall.lift(across, along) + fall.locks * lock * step_up(0.5f, 5, along), closed) - 0.15f * step_up(1, 0, along);
        Vec3 out = unit(slope_of(head, p, 0.2f));
        const float gap = head(p) - stand;
        // A strand that is too deep is pushed out all the way; one that is too high is drawn in by
        // a part only, and not at all from 3 cm on, where it hangs free. With a cling of 0.4, a
        // gap of -0.3 moves it out by 0.3 and a gap of 0.4 moves it in by 0.16.
        p -= out * (gap < 0 ? gap : gap * fall.cling * step_up(3.0f, 0.5f, gap));
        path.push_back(p);
        // The first 6 cm are exempt, so even a strand that starts below its cut gets some length.
        // Noise makes the ends uneven, and paths therefore differ in their number of points.
        if (along > 6 && p.y < fall.cut(across) + 2.5f * fall.locks * noise({across * 8, 2, fall.shift * 17})) break;
        // Most of the part that points into or away from the skull goes, so the strand slides
        // along it; the pull downwards comes after that and adds up from stride to stride.
        way = unit(way - out * (dot(way, out) * 0.85f));
        way = unit(way + Vec3{0, -fall.drop, 0});
        p += way * STRIDE;
    }
    // Done after the walk, or the corrections there would flatten the curls. One turn takes about
    // 12 cm (6.28 / 0.52).
    for (size_t k = 0; k < path.size() && fall.wave > 0; ++k) {          // curls: each strand turns round the way it hangs
        const float along = k * STRIDE, turn = along * 0.52f + 2.6f * noise({across * 5, 1, fall.shift * 9}), wide = fall.wave * step_up(2, 10, along);
        // The tiny x keeps the side direction defined where the skull faces straight up and the
        // cross product is zero.
        const Vec3 out = unit(slope_of(head, path[k], 0.2f)), side = unit(cross(out, UP) + Vec3{1e-5f, 0, 0});
        path[k] += out * (wide * std::sin(turn)) + side * (wide * 0.8f * std::cos(turn));
    }
    return path;
}

// Where strands must stand so that they are equally far apart, and how many cm each is from the sheet's edge.
struct Place { float across, wide; };
// Walks four trial strands per column, adds up the mean distances between neighbours and reads
// that running sum backwards. Equal steps of `across` would crowd strands at some places and leave
// gaps at others.
std::vector<Place> spread(const Figure& body, const Fall& fall) {
    const int tries = fall.columns * 4;
    std::vector<float> wide{0};
    std::vector<Vec3> before = run(body, fall, -1);
    for (int i = 1; i <= tries; ++i) {
        std::vector<Vec3> path = run(body, fall, 2.0f * i / tries - 1);
        // Neighbours may end at different heights; only strides that both have can be compared.
        const size_t shared = std::min(path.size(), before.size());
        float sum = 0;
        for (size_t k = 0; k < shared; ++k) sum += length(path[k] - before[k]);
        wide.push_back(wide.back() + sum / shared);
        before = std::move(path);
    }
    std::vector<Place> places;
    // `wanted` only grows, so `at` never goes back, and it stops one short of the last trial so
    // that at + 1 exists. The first place comes out as -1, the last as 1.
    for (int i = 0, at = 0; i <= fall.columns; ++i) {
        const float wanted = wide.back() * i / fall.columns;
        while (at + 2 <= tries && wide[at + 1] < wanted) ++at;
        places.push_back({2 * (at + clamped((wanted - wide[at]) / (wide[at + 1] - wide[at]))) / tries - 1, wanted});
    }
    return places;
}

}  // namespace

// `back` is laid flat on the skull at `from` before it is turned, so it must not point straight
// along the line from the skull's centre to `from`.
Vec3 set_out(Vec3 from, Vec3 back, float angle) {
    const Vec3 out = unit(from - Vec3{0, 3.2f, -1.4f}), straight = unit(back - out * dot(back, out));
    return turn_about(out, angle) * straight;
}

static void add_strands(gltf::Model& model, const Figure& body, const std::vector<Fall>& falls, const std::string& name, Color color) {
    gltf::Material& material = model.material(name);
    material.shader = "hair", material.way = gltf::Material::CUT, material.both_sides = true, material.rough = 0.7f, material.color = color;

    gltf::Surface s;
    s.material = name;
    s.coarser.resize(2);
    const uint16_t head = uint16_t(rig_bone("Head"));
    for (const Fall& fall : falls) {
        const uint32_t first = uint32_t(s.points.size());
        const int wide = fall.columns + 1, high = fall.rows + 1;
        std::vector<Vec3> grid;
        for (const auto& [across, from_edge] : spread(body, fall)) {
            const std::vector<Vec3> path = run(body, fall, across);
            // A strand cut off early has fewer points: with 41 of them it ends at 20 cm, whatever
            // its length allows.
            const float far = std::min(fall.length(across), (path.size() - 1) * STRIDE);
            for (int k = 0; k < high; ++k) {
                // Half way down the rows, t = 0.5 lies at 0.39 of the length. The 1.001 keeps the
                // point after int(at) inside the path.
                const float t = float(k) / fall.rows, l = far * lerp(t * t, t, 0.55f), at = std::min(l / STRIDE, float(path.size()) - 1.001f);    // denser at the roots
                grid.push_back(body.from_face(lerp(path[int(at)], path[int(at) + 1], at - std::floor(at))));
                // Alpha falls to 0 at both ends of the strand, over `roots` and `tips`
                // centimetres.
                const float ends = clamped((far - l) / fall.tips), begins = clamped(l / fall.roots);
                const float light = fall.light * lerp(0.72f, 1.0f, step_up(0, 3, l)) * lerp(1.0f, 0.65f, step_up(24, 34, l));
                s.uv.push_back({from_edge / PICTURE_WIDE + fall.shift, l / PICTURE_LONG});
                s.colors.push_back({light, light, light, std::min(ends, begins)});
            }
        }
        for (int i = 0; i < wide; ++i)
            for (int k = 0; k < high; ++k) {
                const auto at = [&](int x, int y) { return grid[std::clamp(x, 0, wide - 1) * high + std::clamp(y, 0, high - 1)]; };
                // Differences between the neighbours on both sides; at the sheet's border the
                // clamping leaves the one side there is.
                const Vec3 normal = unit(cross(at(i, k + 1) - at(i, k - 1), at(i + 1, k) - at(i - 1, k)));
                s.points.push_back(at(i, k)), s.normals.push_back(normal);
                s.bones.push_back({head, 0, 0, 0}), s.weights.push_back({1, 0, 0, 0});
            }
        const auto weave = [&](std::vector<uint32_t>& indices, int step_x, int step_y) {
            for (int i = 0; i < wide - 1; i += step_x)
                for (int k = 0; k < high - 1; k += step_y) {
                    // The grid is stored strand by strand, so + high is the next strand and + 1
                    // the next row. The limits keep the last row and strand in coarser versions:
                    // 36 columns in steps of 7 end with 35 to 36.
                    const uint32_t a = first + i * high + k, b = first + i * high + std::min(k + step_y, high - 1);
                    const uint32_t over = (std::min(i + step_x, wide - 1) - i) * high, c = a + over, d = b + over;
                    indices.insert(indices.end(), {a, b, c, c, b, d});
                }
        };
        // The coarser versions share the points and differ in their indices alone. A fall needs at
        // least 5 columns and 3 rows, since a step of 0 would never end the loop.
        weave(s.indices, 1, 1), weave(s.coarser[0], 2, 2), weave(s.coarser[1], fall.columns / 5, fall.rows / 3);
    }
    const int mesh = int(model.meshes.size());
    model.meshes.push_back({.name = name});
    model.meshes.back().surfaces.push_back(std::move(s));
    model.nodes.push_back({.name = name, .parent = 1, .mesh = mesh, .skin = 0});
}

// The person must have a part marked as hair: its mesh name passes to the sheets before the part
// is erased. The callback holds copies, so it may outlive the arguments.
void comb(Person& person, Body body, std::vector<Fall> falls, Color color) {
    const auto solid = std::find_if(person.parts.begin(), person.parts.end(), [](const Part& part) { return part.hair; });
    // Material colours in glTF are linear, so the gamma is taken out: 0.5 becomes about 0.22.
    const Color light{std::pow(color.r, 2.2f), std::pow(color.g, 2.2f), std::pow(color.b, 2.2f), 1};
    person.comb = [=, name = solid->mesh](gltf::Model& model) { add_strands(model, *body, falls, name, light); };
    person.parts.erase(solid);
}

std::vector<Fall> swept_back(const Hair& style, float fine) {
    // 0 from a length of 9 upwards, 2.5 at 6.5, and the full 5 at 4 or less.
    const float shorn = 5 * clamped((9 - style.length) / 5);         // cm above the collar
    const Vec3 brow{0, 3.6f, 8.4f};
    const auto root = [=](float across) {                // the hairline, seen from the brow
        constexpr Vec3 MIDDLE{0, 3.2f, -1.4f}, SIZE{7.3f, 8.3f, 9.5f};
        Vec3 p = brow, way = set_out(p, {0, 1, 0}, across * 1.75f);
        // Climbs from the brow in steps of 0.2 cm until the scalp begins, and gives up after 60
        // steps, or about 12 cm.
        for (int k = 0; k < 60 && scalp(style, p) < 0.5f; ++k) {
            // Each step leaves the ellipsoid a little: this puts the point back on it, and the
            // lines below turn the direction along the surface again.
            p = MIDDLE + unit((p + way * 0.2f - MIDDLE) / SIZE) * SIZE;
            const Vec3 out = unit((p - MIDDLE) / SIZE / SIZE);
            way = unit(way - out * dot(way, out));
        }
        return p;
    };
    Fall nape{.columns = 20, .rows = 5};                 // below the ears and over the collar
    nape.root = [](float across) { return Vec3{-7.0f * std::sin(across * 1.45f), 0.5f - 1.0f * across * across, -2.5f - 7.0f * std::cos(across * 1.45f)}; };
    nape.way = [](float across) { return Vec3{0.12f * across, -1, 0}; };
    nape.length = [](float) { return 20.0f; };
    nape.cut = [=](float across) { return lerp(-9.2f, -7.2f, std::pow(std::abs(across), 4.0f)) + 0.6f * shorn; };
    nape.lift = [](float, float along) { return 0.55f + 0.25f * step_up(5, 10, along); };
    nape.light = 0.8f, nape.tips = 3, nape.shift = 0.37f, nape.cling = 0.9f, nape.locks = 0.1f;

    Fall top{.columns = int(18 * fine) * 2, .rows = 14};
    top.root = root;
    top.way = [=](float across) { return set_out(root(across), {0, 0.3f, -1}, 0); };
    top.length = [](float) { return 60.0f; };
    top.cut = [=](float across) { return lerp(-7.6f, -4.5f, std::abs(across)) + shorn; };
    // With a style.lift of 1 the middle stands 0.3 cm off at the root, 1.8 at 5 cm and 1.1 from 20
    // cm on.
    top.lift = [=](float across, float along) {
        const float side = std::abs(across);
        return 0.3f + style.lift * (0.8f + 0.7f * step_up(20, 5, along) * step_up(0.8f, 0.3f, side)) * step_up(0, 4.5f, along) * lerp(1.0f, 0.8f, side * side);
    };
    top.drop = 0.085f, top.tips = 7, top.locks = 0.35f;
    return {top, nape};
}

std::vector<Fall> big(const Hair& style, float fine) {
    const float part = style.part > 50 ? 1.8f : style.part;
    // Rounded down to an even number, so that the half grid with its steps of 2 comes out whole:
    // 36 at a fineness of 0.7 gives 24.
    const auto columns = [=](float usual) { return int(usual * fine / 2) * 2; };
    // Both halves of the sheet start on the same line: `across` runs from the forehead back to the
    // crown at 0 and forward again. Only the sign of the angle in `way` parts them to the left and
    // right.
    const auto root = [=](float across) {                // along the parting, from the crown to the forehead
        const float ahead = step_up(0.12f, 0.95f, std::abs(across));
        return Vec3{part * (0.5f + 0.5f * ahead), lerp(11.3f, style.line + 1.2f, ahead * ahead), lerp(-4.5f, 7.2f, ahead)};
    };
    const auto way = [=](float across) { return set_out(root(across), {0, 0, -1}, across * 1.75f); };
    // `more` raises a whole layer above another once it has left the parting, so that the two
    // don't cut through each other.
    const auto lift = [=](float more) {
        return [=](float across, float along) {          // only at the forehead one sees the parting
            const float side = std::abs(across), start = lerp(0.75f, 0.12f, step_up(0.45f, 0.9f, side));
            const float rises = step_up(0, 5, along), low = step_up(24, 34, along);
            return 0.2f + (style.lift * lerp(start, 1.0f, rises) + more * rises) * lerp(1.0f, 0.75f, side) * lerp(1.0f, 0.35f, low);
        };
    };
    const float low = 4 - style.length;
    Fall outer{.columns = columns(36), .rows = int(16 * fine)};
    outer.root = root, outer.way = way, outer.lift = lift(0);
    outer.length = [](float) { return 60.0f; };
    outer.cut = [=](float across) { return low + 5.0f * std::pow(std::abs(across), 2.0f); };
    outer.roots = 0.2f, outer.locks = 0.5f, outer.wave = style.curl * 1.2f, outer.tips = 8, outer.drop = 0.075f, outer.cling = 0.015f;

    Fall top = outer;                                    // the upper layer ends at the chin, behind the face
    top.columns = columns(28), top.rows = int(9 * fine);
    // Three quarters of the parting, so this layer stops short of the forehead; the angle shrinks
    // alike (1.75 * 0.75 is about 1.3), and its strands run along those below.
    top.way = [=](float across) { return set_out(root(across * 0.75f), {0, 0, -1}, across * 1.3f); };
    top.root = [=](float across) { return root(across * 0.75f); };
    top.lift = lift(0.8f);
    top.length = [](float across) { return 24 - 3 * std::abs(across); };
    top.tips = 11, top.shift = 0.41f, top.light = 1.15f;

    Fall under{.columns = 16, .rows = 5};                // closes the view to the neck
    under.root = [](float across) { return Vec3{-7.0f * std::sin(across * 1.15f), 0.0f, -2.5f - 7.5f * std::cos(across * 1.15f)}; };
    under.way = [](float) { return Vec3{0, -1, 0}; };
    under.length = [](float) { return 60.0f; };
    under.lift = [](float, float) { return 0.35f; };
    under.cut = [=](float) { return low + 4; };
    under.light = 0.6f, under.shift = 0.73f, under.locks = 0.15f, under.cling = 0.1f;
    return {outer, top, under};
}
