/*
 * Thins a triangle mesh by moving one site at a time onto a neighbour, the cheapest move first,
 * until few enough triangles are left. Points are first welded into sites, and each site gathers
 * the planes of its triangles, which price a move by how far it leaves the old surface. A queue
 * holds at most one valid offer per site; offers go stale as their surroundings change and are
 * checked when they come up. No point is made or moved, so the result is a shorter index list for
 * the same points. Apart from that, tidied splits points at which separate pieces of surface
 * touch.
 */
#include "studio/people/thin.h"

#include <cmath>
#include <cstring>
#include <queue>
#include <unordered_map>

namespace {

// It multiplies the fourth power of the length, the same unit as area times squared distance, so
// the balance holds at any scale of the mesh.
constexpr float EVEN = 2.5e-4f;          // how much long edges count beside bent ones; keeps rings around arms and legs

// The sum of squared distances to planes, weighted by the area of the triangles that lie in them.
struct Planes {
    // The upper half of a symmetric 4 x 4 matrix, row by row: xx xy xz xw, yy yz yw, zz zw, ww.
    // Sums of planes are sums of these numbers, so a merged site remembers all its planes at no
    // extra size.
    double a[10] = {};
    void add(const Planes& other) { for (int i = 0; i < 10; ++i) a[i] += other.a[i]; }
    // `n` must have length 1, or the result is no distance. One plane z = 0 with area 2 gives 2 *
    // 3 * 3 = 18 for a point 3 above it.
    void add(Vec3 n, Vec3 at, double area) {
        const double x = n.x, y = n.y, z = n.z, w = -(double(n.x) * at.x + double(n.y) * at.y + double(n.z) * at.z);
        const double q[10] = {x * x, x * y, x * z, x * w, y * y, y * z, y * w, z * z, z * w, w * w};
        for (int i = 0; i < 10; ++i) a[i] += q[i] * area;
    }
    double at(Vec3 p) const {
        const double x = p.x, y = p.y, z = p.z;
        // Large terms cancel near the surface, and rounding could leave a little less than zero.
        return std::max(0.0, a[0] * x * x + 2 * a[1] * x * y + 2 * a[2] * x * z + 2 * a[3] * x + a[4] * y * y +
                                 2 * a[5] * y * z + 2 * a[6] * y + a[7] * z * z + 2 * a[8] * z + a[9]);
    }
};

// Points that share a place are one site; a triangle knows its sites and, for the pictures, its points.
class Thinner {
public:
    Thinner(const std::vector<Vec3>& points, const std::vector<uint32_t>& indices, const Thinning& how)
        : _points(points), _how(how), _corner(indices) {
        struct Hash {
            size_t operator()(const std::array<uint32_t, 3>& k) const { return k[0] * 73856093u ^ k[1] * 19349663u ^ k[2] * 83492791u; }
        };
        std::unordered_map<std::array<uint32_t, 3>, int, Hash> known;
        std::vector<int> site(points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            std::array<uint32_t, 3> bits;
            // Places are compared bit by bit: points weld only if they are exactly equal, and 0
            // and -0 count as different.
            std::memcpy(bits.data(), &points[i], sizeof bits);
            // A new place gets the next free number; that this number equals the size of _place
            // tells below that it is new.
            site[i] = known.try_emplace(bits, int(_place.size())).first->second;
            if (site[i] == int(_place.size())) _place.push_back(points[i]);
        }
        const size_t sites = _place.size();
        _planes.resize(sites), _around.resize(sites), _stamp.resize(sites), _gone.resize(sites), _stuck.resize(sites),
            _fine.resize(sites, 1);
        // The fifth power makes small differences count: a fineness of 2 makes moves 32 times as
        // dear.
        if (how.fine)
            for (size_t i = 0; i < sites; ++i) _fine[i] = std::pow(how.fine(_place[i]), 5.0f);
        for (size_t i = 0; i < indices.size(); ++i) _site.push_back(site[indices[i]]);
        _left = indices.size() / 3;
        for (size_t t = 0; t < _left; ++t) {
            const Vec3 a = _at(t, 0), n = cross(_at(t, 1) - a, _at(t, 2) - a);
            const float twice = length(n);
            for (int k = 0; k < 3; ++k) {
                // The cross product's length is twice the area. A triangle without area has no
                // normal and adds no plane, but it is still listed around its sites.
                if (twice > 0) _planes[_site[t * 3 + k]].add(n / twice, a, twice / 2);
                _around[_site[t * 3 + k]].push_back(int(t));
            }
        }
        _dead.resize(_left);
        // Comes last, since it reads sites, places and triangles and adds to the planes.
        _keep_borders();
    }

    // May end with more triangles than asked, when no move is allowed any more, or with one fewer,
    // as a move inside a surface takes away two at once.
    std::vector<uint32_t> run(size_t triangles) {
        for (size_t i = 0; i < _place.size(); ++i) _offer(int(i));
        while (_left > triangles && !_offers.empty()) {
            const Offer offer = _offers.top();
            _offers.pop();
            // Offers cannot be taken out of the queue; a newer one raises the site's stamp, and
            // the old one is dropped here.
            if (_gone[offer.from] || offer.stamp != _stamp[offer.from]) continue;
            // Moves nearby may have made this one dearer since it was offered. Up to 15 % is let
            // pass: an offer of 10 that now costs 11 goes ahead, at 12 it is made anew and queues
            // again.
            if (_gone[offer.to] || _cost(offer.from, offer.to) > offer.cost * 1.15) _offer(offer.from);    // things have changed
            else _merge(offer.from, offer.to);
        }
        std::vector<uint32_t> out;
        for (size_t t = 0; t < _dead.size(); ++t)
            if (!_dead[t]) out.insert(out.end(), {_corner[t * 3], _corner[t * 3 + 1], _corner[t * 3 + 2]});
        return out;
    }

private:
    struct Offer {
        double cost;
        int from, to, stamp;
        // Turned round, because a priority queue hands out its largest element first. The site
        // number decides between equal costs, so that the order is always the same.
        bool operator<(const Offer& other) const { return cost != other.cost ? cost > other.cost : from > other.from; }
    };

    // An open border is held by planes that stand on it.
    void _keep_borders() {
        std::unordered_map<uint64_t, int> edges;
        const auto key = [&](size_t t, int k) {
            const uint64_t a = uint64_t(_site[t * 3 + k]), b = uint64_t(_site[t * 3 + (k + 1) % 3]);
            // The smaller site goes first, so both triangles beside an edge find the same key
            // whichever way they run.
            return std::min(a, b) << 32 | std::max(a, b);
        };
        for (size_t t = 0; t < _dead.size(); ++t)
            for (int k = 0; k < 3; ++k) ++edges[key(t, k)];
        _rim.resize(_place.size());
        for (size_t t = 0; t < _dead.size(); ++t)
            for (int k = 0; k < 3; ++k) {
                // An edge counted once has a triangle on one side only.
                if (edges[key(t, k)] != 1) continue;
                _rim[_site[t * 3 + k]] = _rim[_site[t * 3 + (k + 1) % 3]] = true;
                const Vec3 a = _at(t, k), b = _at(t, (k + 1) % 3);
                // Contains the edge and stands upright on its triangle: sliding along a straight
                // border is free, leaving it costs. The weight is the edge's squared length, which
                // is an area like the other weights.
                const Vec3 wall = unit(cross(b - a, cross(_at(t, 1) - _at(t, 0), _at(t, 2) - _at(t, 0))));
                const double area = double(dot(b - a, b - a));
                for (int site : {_site[t * 3 + k], _site[t * 3 + (k + 1) % 3]}) _planes[site].add(wall, a, area);
            }
    }

    Vec3 _at(size_t t, int k) const { return _place[_site[t * 3 + k]]; }
    int _chart(uint32_t point) const { return _how.chart.empty() ? 0 : _how.chart[point]; }
    bool _has(int t, int site) const { return _site[t * 3] == site || _site[t * 3 + 1] == site || _site[t * 3 + 2] == site; }

    // Two triangles that share all corners but one each.
    bool _same_but(int a, int own_a, int b, int own_b) const {
        for (int k = 0; k < 3; ++k)
            if (_site[a * 3 + k] != own_a && (!_has(b, _site[a * 3 + k]) || _site[a * 3 + k] == own_b)) return false;
        return true;
    }

    // The point that stands at a site for a chart; -1 without one.
    int64_t _point_of(int site, int chart) const {
        for (int t : _around[site])
            for (int k = 0; k < 3; ++k)
                if (_site[t * 3 + k] == site && _chart(_corner[t * 3 + k]) == chart) return _corner[t * 3 + k];
        return -1;
    }

    // Tells whether the move keeps the surface sound. `loose` waives the rules on borders, doubled
    // triangles, pinching and charts, but not the one on turning over and thinness.
    bool _may(int from, int to) const {
        int shared = 0;
        std::vector<int> near_from, near_to;
        for (int t : _around[from]) {
            // Triangles with both sites vanish in the move, so their shape need not be tested.
            if (_has(t, to)) { ++shared; }
            for (int k = 0; k < 3; ++k) near_from.push_back(_site[t * 3 + k]);
            if (_has(t, to)) continue;
            // No triangle may turn over or grow thin.
            Vec3 was[3], then[3];
            for (int k = 0; k < 3; ++k) was[k] = _at(t, k), then[k] = _site[t * 3 + k] == from ? _place[to] : was[k];
            const Vec3 a = cross(was[1] - was[0], was[2] - was[0]), b = cross(then[1] - then[0], then[2] - then[0]);
            // Refuses a turn of more than about 75 degrees and, as 0 <= 0 holds, a triangle that
            // has no area before or after.
            if (dot(a, b) <= 0.25f * length(a) * length(b)) return false;
            const float around = dot(then[1] - then[0], then[1] - then[0]) + dot(then[2] - then[1], then[2] - then[1]) +
                                 dot(then[0] - then[2], then[0] - then[2]);
            // For an equal-sided triangle the ratio is about 0.29. A thin one is refused only if
            // it also loses more than a sixth of its area, so that triangles which were thin
            // before don't block every move.
            if (length(b) < 0.06f * around && length(b) * 1.2f < length(a)) return false;
        }
        if (_rim[from] && shared != 1 && !_how.loose) return false;    // a border shortens only along itself
        for (int t : _around[from])    // nor may two triangles end up back to back, but for crumbs that nobody misses
            if (!_has(t, to) && !_how.loose)
                for (int other : _around[to])
                    if (!_has(other, from) && _same_but(t, from, other, to)) return false;
        for (int t : _around[to])
            for (int k = 0; k < 3; ++k) near_to.push_back(_site[t * 3 + k]);
        const auto unique = [](std::vector<int>& list) {
            std::sort(list.begin(), list.end());
            list.erase(std::unique(list.begin(), list.end()), list.end());
        };
        unique(near_from), unique(near_to);
        std::vector<int> both;
        std::set_intersection(near_from.begin(), near_from.end(), near_to.begin(), near_to.end(), std::back_inserter(both));
        // Both lists hold `from` and `to` themselves, hence the 2. Inside a surface the two
        // triangles at the edge give 4 common sites, and 4 - 2 = 2 fits. On a tube of three sites
        // around, the third is common as well: 5 - 2 = 3 does not fit, and the tube stays open.
        if (int(both.size()) - 2 != shared && !_how.loose) return false;    // would pinch the surface

        if (_how.chart.empty() || _how.loose) return true;
        // Each chart at `from` needs a point at `to`, or a triangle would take its picture from
        // another chart. A site on a seam of two charts can thus only move to one that has both.
        for (int t : _around[from])
            for (int k = 0; k < 3; ++k)
                if (_site[t * 3 + k] == from && _point_of(to, _chart(_corner[t * 3 + k])) < 0) return false;
        return true;
    }

    // The merged site stands at `to` and inherits both sets of planes, so both are asked there.
    // The cost of the opposite move is usually different.
    double _cost(int from, int to) const {
        const Vec3 way = _place[to] - _place[from];
        const double far = dot(way, way);
        return (_planes[from].at(_place[to]) + _planes[to].at(_place[to]) + EVEN * far * far) * std::max(_fine[from], _fine[to]);
    }

    void _offer(int from) {
        // Comes before anything else, so that older offers of this site die even if no new one is
        // found.
        ++_stamp[from];
        std::vector<std::pair<double, int>>& ways = _ways;
        ways.clear();
        for (int t : _around[from])
            for (int k = 0; k < 3; ++k) {
                const int to = _site[t * 3 + k];
                if (to == from || std::any_of(ways.begin(), ways.end(), [&](const auto& way) { return way.second == to; })) continue;
                ways.push_back({_cost(from, to), to});
            }
        // Sorted first, because _may is the slow part: it is asked only until one move passes.
        std::sort(ways.begin(), ways.end());
        for (size_t i = 0; i < ways.size(); ++i)
            if (_may(from, ways[i].second)) {
                _stuck[from] = false;
                return _offers.push({ways[i].first, from, ways[i].second, _stamp[from]});
            }
        // A stuck site has nothing in the queue and would never be tried again if _merge didn't
        // wake it.
        _stuck[from] = true;
    }

    void _merge(int from, int to) {
        // The offer was allowed when it was made, but neighbours may have changed since.
        if (!_may(from, to)) return _offer(from);
        // Collected before anything is written, since _point_of searches the very corners that
        // change below.
        std::vector<std::pair<int, uint32_t>> moved;    // corner and its point from now on
        for (int t : _around[from])
            for (int k = 0; k < 3; ++k)
                if (_site[t * 3 + k] == from) {
                    int64_t point = _point_of(to, _chart(_corner[t * 3 + k]));
                    // Happens with `loose` only; otherwise _may has made sure of a point for each
                    // chart.
                    if (point < 0) point = _any_point(to);
                    moved.push_back({t * 3 + k, uint32_t(point)});
                }
        std::vector<int> beside;
        for (int t : _around[from])
            for (int k = 0; k < 3; ++k)
                if (_site[t * 3 + k] != from) beside.push_back(_site[t * 3 + k]);
        for (const auto& [corner, point] : moved) _corner[corner] = point, _site[corner] = to;
        for (int t : _around[from]) {
            const int *s = &_site[t * 3];
            // A triangle that held both sites now names one twice and is flat; the others pass to
            // `to`.
            if (s[0] == s[1] || s[1] == s[2] || s[2] == s[0]) {
                if (!_dead[t]) _dead[t] = true, --_left;
            } else _around[to].push_back(t);
        }
        _planes[to].add(_planes[from]);
        // Half the care moves along, so fine regions fade out instead of spreading: 32 becomes 16,
        // then 8.
        _fine[to] = std::max(_fine[to], _fine[from] * 0.5f);
        _gone[from] = true;
        _around[from].clear();
        // Lists must hold living triangles only, as _may counts them to judge the surface.
        // `beside` includes `to` through the triangles they shared.
        for (int site : beside) std::erase_if(_around[site], [&](int t) { return _dead[t]; });
        _offer(to);
        for (int t : _around[to])    // what was in the way may be gone
            for (int k = 0; k < 3; ++k)
                if (const int site = _site[t * 3 + k]; site != to && _stuck[site]) _offer(site);
    }

    uint32_t _any_point(int site) const {
        for (int t : _around[site])
            for (int k = 0; k < 3; ++k)
                if (_site[t * 3 + k] == site) return _corner[t * 3 + k];
        return 0;
    }

    const std::vector<Vec3>& _points;
    const Thinning& _how;
    std::vector<uint32_t> _corner;       // points of the triangles
    std::vector<int> _site, _stamp;      // sites of the triangles; version of each site's offer
    std::vector<Vec3> _place;
    std::vector<Planes> _planes;
    std::vector<std::vector<int>> _around;
    std::vector<char> _gone, _dead, _stuck, _rim;
    std::vector<float> _fine;
    std::priority_queue<Offer> _offers;
    std::vector<std::pair<double, int>> _ways;    // kept, for speed alone
    size_t _left = 0;
};

}  // namespace

// `indices` holds three per triangle, and `chart`, if given, one entry per point. The result keeps
// the triangles' order and the numbers of the points.
std::vector<uint32_t> thinned(const std::vector<Vec3>& points, const std::vector<uint32_t>& indices, size_t triangles,
                              const Thinning& how) {
    return Thinner(points, indices, how).run(triangles);
}

// Gives each fan of triangles around a point a point of its own. Triangles belong to one fan if
// they are linked by edges that exactly two triangles share, so pieces that merely touch at a
// corner, or along an edge with four triangles, come apart.
Form tidied(const Form& form) {
    const auto key = [](uint32_t a, uint32_t b) { return uint64_t(std::min(a, b)) << 32 | std::max(a, b); };
    std::unordered_map<uint64_t, int> edges;    // how many triangles share it
    std::vector<std::vector<int>> around(form.points.size());
    const int count = int(form.indices.size() / 3);
    for (int t = 0; t < count; ++t)
        for (int k = 0; k < 3; ++k) {
            ++edges[key(form.indices[t * 3 + k], form.indices[t * 3 + (k + 1) % 3])];
            around[form.indices[t * 3 + k]].push_back(t);
        }

    Form out;
    out.indices = form.indices;
    for (uint32_t point = 0; point < form.points.size(); ++point) {
        std::vector<int>& left = around[point];
        for (int fan = 0; !left.empty(); ++fan) {
            std::vector<int> here{left.back()};
            left.pop_back();
            // `here` grows while it is searched: each triangle found brings in its own neighbours,
            // until the fan is complete.
            for (size_t i = 0; i < here.size(); ++i)
                std::erase_if(left, [&](int t) {
                    for (int k = 0; k < 3; ++k)
                        for (int j = 0; j < 3; ++j) {
                            const uint32_t corner = form.indices[here[i] * 3 + k];
                            if (corner == point || corner != form.indices[t * 3 + j] || edges[key(point, corner)] != 2) continue;
                            here.push_back(t);
                            return true;
                        }
                    return false;
                });
            Vec3 at = form.points[point];
            if (fan) {    // a hair's breadth apart, so that nobody takes them for one place
                const uint32_t* i = &form.indices[here[0] * 3];
                // The first fan stays in place; the second moves by 3e-5 against the normal of its
                // first triangle, the third by 6e-5. Without that the Thinner would weld them
                // again.
                at -= unit(cross(form.points[i[1]] - form.points[i[0]], form.points[i[2]] - form.points[i[0]])) * (3e-5f * fan);
            }
            for (int t : here)
                for (int k = 0; k < 3; ++k)
                    if (form.indices[t * 3 + k] == point) out.indices[t * 3 + k] = uint32_t(out.points.size());
            // Points are numbered anew, and those without triangles drop out, while triangles keep
            // their order and number.
            out.points.push_back(at);
            if (!form.normals.empty()) out.normals.push_back(form.normals[point]);
        }
    }
    return out;
}
