// Bus stops with posters that glow, and phone booths: one beside the middle of every longer street.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "platform/assets.h"

#include <algorithm>

namespace {

// The first is a street's length, the second the distance from other street furniture.
constexpr float SHORTEST = 45, APART = 30;       // m
constexpr int STOPS = 70, BOOTHS = 90;

// Two posters back to back in the side wall of a stop; the picture has four beside each other.
std::shared_ptr<Mesh> posters(const std::shared_ptr<Material>& material, int pair) {
    // The posters fill the upper 208 of the picture's 256 rows, so v ends at 0.8125.
    constexpr float LOW = 0.4f, HIGH = 2, WIDE = 0.49f, USED = 208.0f / 256;       // m; part of the picture's height
    Surface both;
    both.material = material;
    for (const float side : {1.0f, -1.0f}) {
        // The outer face gets the even panel and the inner one the odd: pair 1 shows panels 2 and
        // 3.
        const float x = side > 0 ? 1.964f : 1.836f, panel = float(2 * pair + (side < 0));
        // The small margin keeps the neighbouring poster from showing at the edge. Panel 2 runs
        // from 0.504 to 0.746.
        const float left = 0.25f * panel + 0.004f, right = 0.25f * (panel + 1) - 0.004f;
        const size_t first = both.points.size();
        World::_quad(both, {x, LOW, WIDE * side}, {x, LOW, -WIDE * side}, {x, HIGH, -WIDE * side}, {x, HIGH, WIDE * side}, {side, 0, 0});
        // Which corner is which follows from its place. Multiplying by side swaps left and right
        // on the inner face, so that its poster is not mirrored.
        for (size_t k = first; k < both.points.size(); ++k)
            both.uv[k] = {both.points[k].z * side > 0 ? left : right, both.points[k].y > 1 ? 0 : USED};
    }
    return std::make_shared<Mesh>(std::vector<Surface>{std::move(both)});
}

}  // namespace

void bus_stops::apply(World& world) {
    Dresser& dresser = *world.dresser;
    const auto poster = std::make_shared<Material>();
    poster->name = "bus posters";
    // The poster serves as its own glow map, so its bright parts shine and its dark ones stay
    // dark.
    poster->picture = poster->glow_map = load_texture("data/qk/bus_ads.png");
    poster->glow = {1, 1, 1};
    poster->glow_energy = 0.35f;
    poster->rough = 0.35f;
    const std::shared_ptr<Mesh> ads[] = {posters(poster, 0), posters(poster, 1)};

    int stops = 0, booths = 0;
    for (const int edge : Dresser::mixed(int(world.edges.size()))) {
        const Layout::Edge& street = world.edges[size_t(edge)];
        // A street's number decides: 0, 3, 6 may have a stop, 1, 4, 7 a booth, and 2, 5, 8
        // nothing.
        const bool stop = edge % 3 == 0 && stops < STOPS, booth = edge % 3 == 1 && booths < BOOTHS;
        if (street.pts.size() < 2 || street.len < SHORTEST || !(stop || booth)) continue;
        // The middle by number of points, not by length: of five points, the piece between the
        // second and the third.
        const size_t m = street.pts.size() / 2;
        const Vec2 a = street.pts[m ? m - 1 : 0], b = street.pts[std::min(m, street.pts.size() - 1)], way = unit(b - a);
        const Vec3 size = stop ? Vec3{4, 2.6f, 1.6f} : Vec3{1, 2.2f, 0.8f};
        for (const float side : {1.0f, -1.0f}) {
            const Vec2 out = right_of(way) * side;
            // Measured from the street's axis: with a width of 8 m a stop stands at 6.6 m and a
            // booth at 5.9 m, both facing the street.
            const Dresser::Foot foot{lerp(a, b, 0.5f) + out * (street.w / 2 + (stop ? 2.6f : 1.9f)), heading_of(-out), xz(size)};
            const bool crowded = std::any_of(world.street_furn_pts.begin(), world.street_furn_pts.end(),
                                             [&](Vec3 p) { return length(xz(p) - foot.at) < APART; });
            // If the right side is taken the left one is tried.
            if (crowded || !dresser.room(foot)) continue;
            const Transform at = dresser.on_ground(foot);
            if (stop) {
                world.batch.add("BusStop", at, 300);
                world.batch.add_mesh(stops % 2 ? "BusAd1" : "BusAd0", ads[stops % 2], at, 110, false);
                // Just the back wall is solid, so that people can stand under the roof; the whole
                // place is therefore reserved in the next line.
                dresser.solid("bus stops", {at.basis, at * Vec3{0, 0, -0.68f}}, {4, 2.6f, 0.2f});
                dresser.keep_free(foot);
                // Keeps the first stop that was placed.
                world.r9_pts.try_emplace("bus", at.origin, at.basis.z);
                ++stops;
            } else {
                world.batch.add("PhoneBooth", at, 220);
                dresser.solid("phone booths", at, size);
                ++booths;
            }
            // Later streets see this place too and keep 30 m from it.
            world.street_furn_pts.push_back(at.origin);
            // One side is enough.
            break;
        }
    }
}
