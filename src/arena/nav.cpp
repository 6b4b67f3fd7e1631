/*
 * Keeps the city as a grid of 1 m cells and answers where somebody on foot can stand, see and go.
 * build has to run before the rest: it fills the grid from the city's flags, takes away what
 * stands in the way, and then joins the cells into squares of 2 m. Ways are searched on the
 * squares, while sight, single steps and open places are read from the cells. The searches are
 * const but write to shared scratch memory, so two must not run at the same time.
 */
#include "arena/nav.h"

#include "city/world.h"
#include "core/constants.h"
#include "effects/breakables.h"
#include "vehicles/car.h"

#include <algorithm>
#include <queue>

namespace {

constexpr float SEES = 1500;                     // m
constexpr float SQUARE = 2;                      // m
constexpr float RINGS[] = {1, 2, 3, 5, 8};       // m

}  // namespace

void Nav::build(const World& world, const std::vector<Handle<::Car>>& parked) {
    _world = &world;
    w = World::FW, h = World::FH;
    _grid.resize(size_t(w) * size_t(h));
    for (size_t i = 0; i < _grid.size(); ++i) _grid[i] = world.flags[i] & World::F_WALK ? OPEN : WALL;
    if (Breakables::I)
        for (const auto& [at, wide] : Breakables::I->footprints()) _take(at, std::max(0.3f, wide));
    // Comes before the cars, for look passes over cells that aren't OPEN: one with both a car and
    // a ledge in it would stay CAR, and could be seen over.
    _close_built_over();
    for (const ::Car* car : alive(parked)) _park(*car);
    _across = w / int(SQUARE), _down = h / int(SQUARE);
    _free.assign(size_t(_across) * size_t(_down), 0);
    _spots.assign(_free.size(), {});
    for (int j = 0; j < _down; ++j)
        for (int i = 0; i < _across; ++i) {
            const uint8_t* const row = &_grid[size_t(2 * j) * size_t(w) + size_t(2 * i)];
            _free[size_t(j * _across + i)] = !(row[0] | row[1] | row[w] | row[w + 1]);
        }
    _close_courts();
}

// Ledges, steps, rails and what else the city's plan doesn't tell of: nobody walks with his chest or head in it.
void Nav::_close_built_over() {
    constexpr int PART = 8;                      // m: most parts of the city are empty at this height
    constexpr float LOW = 0.68f, HIGH = 1.57f;   // m above the ground
    const auto built_over = [&](Vec2 middle, float wide, float spare) {
        // Without spare the box reaches from 0.68 to 1.57 m above the ground, which is measured at
        // its middle alone. Wide boxes get 0.3 m more above and below, in case the ground slopes
        // under them.
        const Solid room = Solid::box({wide, HIGH - LOW + 2 * spare, wide});
        return !physics::overlaps(room, {{}, {middle.x, _world->ground_base(middle.x, middle.y) + (LOW + HIGH) / 2, middle.y}}, C::L_WORLD | C::L_PANE | C::L_PROP, 1).empty();
    };
    // Halves the square from 8 m to 4, 2 and 1 for as long as something is in it. An empty 8 m
    // square costs one question to the physics, a thing in a single cell about 1 + 4 + 4 + 4 = 13.
    const std::function<void(int, int, int)> look = [&](int left, int top, int wide) {
        const float half = float(wide) / 2;
        int open = 0;
        for (int j = top; j < top + wide; ++j)
            for (int i = left; i < left + wide; ++i) open += _grid[size_t(j) * size_t(w) + size_t(i)] == OPEN;
        if (!open || !built_over({float(World::OX + left) + half, float(World::OZ + top) + half}, float(wide), wide > 1 ? 0.3f : 0)) return;
        if (wide == 1) {
            _grid[size_t(top) * size_t(w) + size_t(left)] = TAKEN;
            return;
        }
        for (const auto& [i, j] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) look(left + i * wide / 2, top + j * wide / 2, wide / 2);
    };
    for (int top = 0; top + PART <= h; top += PART)
        for (int left = 0; left + PART <= w; left += PART) look(left, top, PART);
}

void Nav::_take(Vec2 at, float radius) {
    const auto cell = [](float v, int origin, int most) { return std::clamp(int(std::floor(v - float(origin))), 0, most - 1); };
    for (int j = cell(at.y - radius, World::OZ, h); j <= cell(at.y + radius, World::OZ, h); ++j)
        for (int i = cell(at.x - radius, World::OX, w); i <= cell(at.x + radius, World::OX, w); ++i) {
            uint8_t& cell = _grid[size_t(j) * size_t(w) + size_t(i)];
            // Cells rise from OPEN over CAR and TAKEN to WALL, and the greater stays, so a wall
            // remains a wall.
            cell = std::max(cell, uint8_t(TAKEN));
        }
}

void Nav::_park(const ::Car& car) {
    constexpr float BESIDE = 0.5f;               // m of room for whoever goes past
    const Vec2 middle = xz(car.position), ahead = xz(car.fwd()), side = right_of(ahead);
    const float reach = length(car.hull) + BESIDE;
    for (float z = std::floor(middle.y - reach) + 0.5f; z < middle.y + reach; ++z)
        for (float x = std::floor(middle.x - reach) + 0.5f; x < middle.x + reach; ++x) {
            const Vec2 off = Vec2{x, z} - middle;
            // _cell gives WALL outside the grid, so asking for OPEN also keeps the index in range,
            // and it leaves walls and things as they are.
            if (_cell({x, z}) == OPEN && std::abs(dot(off, ahead)) < car.hull.y + BESIDE && std::abs(dot(off, side)) < car.hull.x + BESIDE)
                _grid[size_t(z - float(World::OZ)) * size_t(w) + size_t(x - float(World::OX))] = CAR;
        }
}

// Nobody is to land where no way leads out.
void Nav::_close_courts() {
    std::vector<int> part(_free.size(), 0), reached;
    int parts = 0, widest = 0;
    size_t most = 0;
    for (size_t first = 0; first < _free.size(); ++first) {
        if (!_free[first] || part[first]) continue;
        part[first] = ++parts;
        reached.assign(1, int(first));
        for (size_t k = 0; k < reached.size(); ++k) {
            const int at = reached[k], column = at % _across;
            // The column tests keep a step off the end of a row from coming out in the next one.
            // Four neighbours suffice, since _search goes aslant only where both squares beside it
            // are free.
            for (const int next : {column ? at - 1 : -1, column + 1 < _across ? at + 1 : -1, at - _across, at + _across < int(_free.size()) ? at + _across : -1})
                if (next >= 0 && _free[size_t(next)] && !part[size_t(next)]) part[size_t(next)] = parts, reached.push_back(next);
        }
        if (reached.size() > most) most = reached.size(), widest = parts;
    }
    // Routes lead over squares; from them it is a few steps at most to where somebody may stand.
    constexpr int STEPS = 3;
    // Cells to the nearest kept square, -1 where none was reached. A dead end too narrow for
    // squares stays open for its first three cells; what lies deeper becomes TAKEN.
    std::vector<int> steps(_grid.size(), -1);
    reached.clear();
    for (size_t i = 0; i < _free.size(); ++i) {
        _free[i] = _free[i] && part[i] == widest;
        const int first = 2 * (int(i) / _across) * w + 2 * (int(i) % _across);
        for (const int cell : {first, first + 1, first + w, first + w + 1})
            if (_free[i]) steps[size_t(cell)] = 0, reached.push_back(cell);
    }
    for (size_t k = 0; k < reached.size(); ++k) {
        const int at = reached[k], column = at % w;
        for (const int next : {column ? at - 1 : -1, column + 1 < w ? at + 1 : -1, at - w, at + w < int(_grid.size()) ? at + w : -1})
            if (next >= 0 && _grid[size_t(next)] == OPEN && steps[size_t(next)] < 0 && steps[size_t(at)] < STEPS) steps[size_t(next)] = steps[size_t(at)] + 1, reached.push_back(next);
    }
    for (size_t i = 0; i < _grid.size(); ++i)
        if (_grid[i] == OPEN && steps[i] < 0) _grid[i] = TAKEN;
}

uint8_t Nav::_cell(Vec2 at) const {
    const int i = int(std::floor(at.x - World::OX)), j = int(std::floor(at.y - World::OZ));
    return i < 0 || j < 0 || i >= w || j >= h ? uint8_t(WALL) : _grid[size_t(j) * size_t(w) + size_t(i)];
}

bool Nav::blocked(float x, float z) const { return _cell({x, z}) > CAR; }

bool Nav::_clear(Vec2 a, Vec2 b, Cell most) const {
    const float far = length(b - a);
    if (far < 0.5f) return true;
    if (!(far <= SEES)) return false;
    // Looks at least every 0.8 m: 2 m make three parts, with looks at 0.67 and 1.33 m. The ends
    // themselves aren't asked, so whoever stands in a closed cell can still have a clear line out
    // of it.
    const int parts = std::min(int(far / 0.8f) + 1, 1900);
    for (int k = 1; k < parts; ++k)
        if (_cell(lerp(a, b, float(k) / float(parts))) > most) return false;
    return true;
}

// No nook between a wall and a parked car.
bool Nav::_roomy(Vec2 at) const {
    const int x = int((at.x - World::OX) / SQUARE), z = int((at.y - World::OZ) / SQUARE);
    return x >= 0 && z >= 0 && x < _across && z < _down && _free[size_t(z * _across + x)];
}

// The free square at a place, or the nearest; -1: none near.
int Nav::_spot(Vec2 at) const {
    const int x = int((at.x - World::OX) / SQUARE), z = int((at.y - World::OZ) / SQUARE);
    int best = -1;
    float least = 1e9f;
    for (int j = std::max(z - 4, 0); j <= std::min(z + 4, _down - 1); ++j)
        for (int i = std::max(x - 4, 0); i <= std::min(x + 4, _across - 1); ++i)
            if (const float far = std::hypot(float(i - x), float(j - z)); _free[size_t(j * _across + i)] && far < least) least = far, best = j * _across + i;
    return best;
}

// Looks first where it leads nearer: a good way soon, rather than the best one late.
std::vector<int> Nav::_search(int from, int to) const {
    // Taking the rest for 1.4 times its straight length draws the search toward the goal; in
    // return the way may be up to about 1.4 times as long as the shortest.
    constexpr float EAGER = 1.4f;
    constexpr int MOST = 120000;
    if (from < 0 || to < 0) return {};
    const auto rest = [&](int at) { return EAGER * std::hypot(float(at % _across - to % _across), float(at / _across - to / _across)); };
    using Reached = std::pair<float, int>;
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> next;
    // A new number puts the spots of all earlier searches out of date, so nothing needs clearing.
    ++_searches;
    _spots[size_t(from)] = {0, -1, _searches};
    next.push({rest(from), from});
    for (int looked = 0; !next.empty() && looked < MOST; ++looked) {
        const auto [guess, at] = next.top();
        next.pop();
        if (at == to) break;
        const Spot here = _spots[size_t(at)];
        // An entry can't be taken out of the queue when a better way turns up. If a square was
        // reached at 5 and then at 4.4, the older entry is 0.6 too high and is dropped here.
        if (guess > here.way + rest(at) + 0.001f) continue;
        const int x = at % _across, z = at / _across;
        const auto is_free = [&](int i, int j) { return i >= 0 && j >= 0 && i < _across && j < _down && _free[size_t(j * _across + i)]; };
        for (int dz = -1; dz <= 1; ++dz)
            for (int dx = -1; dx <= 1; ++dx) {
                if ((!dx && !dz) || !is_free(x + dx, z + dz) || !is_free(x + dx, z) || !is_free(x, z + dz)) continue;
                Spot& there = _spots[size_t(at + dz * _across + dx)];
                const float way = here.way + (dx && dz ? 1.414f : 1);
                if (there.search == _searches && there.way <= way) continue;
                there = {way, at, _searches};
                next.push({way + rest(at + dz * _across + dx), at + dz * _across + dx});
            }
    }
    std::vector<int> way;
    if (_spots[size_t(to)].search == _searches)
        for (int at = to; at >= 0; at = _spots[size_t(at)].before) way.push_back(at);
    std::reverse(way.begin(), way.end());
    return way;
}

// If the search finds no way, the answer is b alone, just as for a clear line, so a caller can't
// tell the two apart; walk then gives the straight distance.
Nav::Way Nav::route(Vec2 a, Vec2 b) const {
    if (walks(a, b)) return {b};
    Way all, way;
    for (const int at : _search(_spot(a), _spot(b))) all.push_back({World::OX + (float(at % _across) + 0.5f) * SQUARE, World::OZ + (float(at / _across) + 0.5f) * SQUARE});
    // If he can walk straight from here to squares 1 to 4 but not to 5, square 4 becomes a corner,
    // and the next straight line starts there.
    Vec2 from = a;
    for (size_t i = 1; i < all.size(); ++i)      // only the corners
        if (!walks(from, all[i])) way.push_back(from = all[i - 1]);
    way.push_back(b);
    return way;
}

float Nav::walk(Vec2 a, Vec2 b) const {
    float way = 0;
    for (const Vec2 at : route(a, b)) way += length(at - a), a = at;
    return way;
}

Vec2 Nav::step(Vec2 from, Vec2 way, float far, const std::function<bool(Vec2)>& also) const {
    if (length(way) < 0.01f || far <= 0) return from;
    const Vec2 ahead = unit(way);
    const uint8_t here = std::max(_cell(from), uint8_t(CAR));            // who was pushed where one can't be gets out again
    // Tries straight ahead, then about 29, 57 and 86 degrees to either side, never backward. Even
    // for a step of 0.05 m it looks 0.7 m ahead, so that he turns before he touches a wall; `also`
    // is asked about that farther place.
    for (const float turn : {0.0f, 0.5f, -0.5f, 1.0f, -1.0f, 1.5f, -1.5f}) {
        const Vec2 dir{ahead.x * std::cos(turn) - ahead.y * std::sin(turn), ahead.x * std::sin(turn) + ahead.y * std::cos(turn)};
        const Vec2 to = from + dir * far, next = from + dir * std::max(0.7f, far);
        if (_cell(to) <= here && _cell(next) <= here && (!also || also(next))) return to;
    }
    return from;
}

Vec2 Nav::off_walls(Vec2 at) const {
    constexpr float SHOULDER = 0.25f;            // m
    const Vec2 corner{std::floor(at.x), std::floor(at.y)}, middle = corner + Vec2{0.5f, 0.5f};
    if (blocked(at.x, at.y)) return at;
    // A side gets a margin only if the cell next to it is blocked. With a wall on the low side
    // 10.1 becomes 10.25; between two walls 10.25 to 10.75 is left, so the bounds can't cross.
    const Vec2 low{blocked(middle.x - 1, middle.y) ? SHOULDER : 0, blocked(middle.x, middle.y - 1) ? SHOULDER : 0};
    const Vec2 high{blocked(middle.x + 1, middle.y) ? SHOULDER : 0, blocked(middle.x, middle.y + 1) ? SHOULDER : 0};
    return {std::clamp(at.x, corner.x + low.x, corner.x + 1 - high.x), std::clamp(at.y, corner.y + low.y, corner.y + 1 - high.y)};
}

Vec2 Nav::open_near(Vec2 at) const {
    if (open(at)) return at;
    // Goes from the nearest ring outward. After 40 failed tries the place itself comes back, so
    // callers have to ask open again.
    for (const float ring : RINGS)
        for (int side = 0; side < 8; ++side)
            if (const Vec2 near = at + Vec2{std::cos(PI / 4 * float(side)), std::sin(PI / 4 * float(side))} * ring; open(near)) return near;
    return at;
}

Vec2 Nav::street_point(Vec2 centre, float radius, int tries) const {
    Random& chance = luck;
    for (int k = 0; k < tries; ++k) {
        Vec2 at;
        const float turn = chance.uniform(0, 2 * PI), part = chance.uniform();
        if (radius > 0) {
            // The root spreads the places evenly over the disc: a quarter of them fall within half
            // the radius, which holds a quarter of the area.
            at = centre + Vec2{std::cos(turn), std::sin(turn)} * (radius * std::sqrt(part));
        } else {
            const auto& edge = chance.pick(_world->edges);
            at = chance.pick(edge.pts) + Vec2{std::cos(turn), std::sin(turn)} * (part * edge.w / 2);
        }
        at = open_near(at);
        if (!open(at)) continue;
        if (k < tries / 2 && (!_roomy(at) || !(_world->flag(at.x, at.y) & (World::F_ROAD | World::F_PAVED)))) continue;
        // open_near may have moved the place by up to 8 m, so a little more than the radius is
        // allowed, and the last try takes any open place.
        if (radius <= 0 || length(at - centre) <= 1.15f * radius || k == tries - 1) return at;
    }
    return centre;
}
