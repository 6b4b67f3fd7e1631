/*
 * Searches the city for places where players, cars or props would be stuck, blocked or in mid-air,
 * and writes a report. Validation waits for the game to start, calls Validator::run() and ends the
 * program. run() lets one function after the other look at props, standing places, parking spots,
 * ramp ends and live cars; each gives back a line of text or a record per problem, and Report adds
 * them up. Most tests ask the physics what a shape would overlap and pass over terrain, so ground
 * under a thing is no fault.
 */
#include "diagnostics/validator.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "diagnostics/unattended.h"
#include "effects/breakables.h"
#include "vehicles/car.h"

#include "platform/files.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <chrono>
#include <set>

namespace {

constexpr uint32_t SOLID_THINGS = C::L_WORLD | C::L_PROP;
constexpr float OVERHEAD = 2;                    // m: lamp heads and the like are in nobody's way
constexpr float OFF_THE_GROUND = 1;              // m: roofs and bridges count as places of their own

std::string text(Vec3 p) { return unattended::text(p, 1); }

// The form is the index, so the names have to stand in the order of Solid::Form, and a new form
// needs one here.
const char* name_of(Solid::Form form) {
    constexpr const char* NAMES[] = {"box", "sphere", "capsule", "cylinder", "hull", "mesh", "heights"};
    return NAMES[form];
}

struct Stand { std::string label; Vec3 at; };

std::vector<Stand> places_to_stand(const World& world, int& on_paths) {
    std::vector<Stand> all{{"player_start", world.start_pos}};
    for (const auto& spawn : world.spawns) all.push_back({"spawn " + spawn.title, spawn.pos});
    for (const auto& item : world.items) all.push_back({"item " + item.type + " " + item.title, item.pos});
    for (const Vec3 p : world.pickups_pos) all.push_back({"package", p});
    for (const auto& special : world.specials) all.push_back({"door " + special.title, special.door});
    for (const Vec3 p : world.zombie_pts) all.push_back({"zombie", p});
    all.push_back({"elevator_down", world.elevator_down});
    all.push_back({"elevator_up", world.elevator_up});
    // What is added after this are path samples, which lets on_paths be told as a difference.
    const size_t fixed = all.size();
    // Every third point is enough: a path of 7 points gives numbers 0, 3 and 6. Paths are flat, so
    // the height comes from the ground.
    for (const std::vector<Vec2>& path : world.ped_paths)
        for (size_t k = 0; k < path.size(); k += 3) all.push_back({"ped path", {path[k].x, world.ground_base(path[k].x, path[k].y), path[k].y}});
    on_paths = int(all.size() - fixed);
    return all;
}

// Why nobody can stand there; empty when somebody can.
std::string stuck(const World& world, Vec3 p) {
    const float ground = world.ground_base(p.x, p.z);
    // A place up to 1 m above the ground is put down on it; a higher one, such as 4 m over a
    // street, is tested at its own height.
    const bool raised = p.y > ground + OFF_THE_GROUND;
    // Half of the body's 1.8 m and 7 cm more, so that it doesn't touch the floor it stands on.
    const Transform body{{}, {p.x, (raised ? p.y : ground) + 0.97f, p.z}};
    std::string cause;
    // With several obstacles the last one met gives the cause; a place is still one problem.
    for (const Hit& hit : physics::overlaps(Solid::capsule(0.35f, 1.8f), body, SOLID_THINGS, 8)) {
        if (World::is_terrain(hit)) continue;
        const int prop = Validator::_owner_item(hit.shape);
        // A prop is told by its kind; anything else by body, shape, form and place, as it has no
        // entry among the items.
        if (prop >= 0 && Breakables::I) cause = Breakables::I->items[size_t(prop)].kind;
        else cause = format("%s/%s %s at %s", hit.body->name.c_str(), hit.shape ? hit.shape->name.c_str() : "?",
                            hit.shape ? name_of(hit.shape->solid.form) : "?", hit.shape ? text(hit.shape->world_place().origin).c_str() : "");
    }
    // Walkability is asked by x and z alone and says nothing about a roof above, so raised places
    // skip it.
    if (cause.empty() && !raised && !world.is_walkable(p.x, p.z)) cause = format("not walkable (flag %d)", world.flag(p.x, p.z));
    return cause;
}

// What it found, a line for each thing.
class Report {
public:
    std::vector<std::string> lines, details;
    int total = 0;

    void line(std::string text) { lines.push_back(std::move(text)); }
    // The total takes all that was found, the details only the first few: 70 found with 60 shown
    // add 70 to the total and 60 lines.
    void count(const std::vector<std::string>& found, size_t shown) {
        total += int(found.size());
        details.insert(details.end(), found.begin(), found.begin() + long(std::min(shown, found.size())));
    }
};

// The counts differ in kind: pairs has a line for two props however often they touch, walls one
// for each overlap of a shape, roads one for each prop.
struct PropFaults {
    std::vector<std::string> pairs, walls, roads;
    int tested = 0;
};

// Tests each low collider of each prop against the world and the other props, and its footprint
// against the roads.
PropFaults look_at_props(const World& world, const Breakables& props) {
    PropFaults faults;
    std::set<std::pair<int, int>> known;
    for (int i = 0; i < int(props.items.size()); ++i) {
        const Breakables::Item& item = props.items[size_t(i)];
        bool on_road = false;
        for (const Shape* shape : alive(item.shapes)) {
            // Leaves out the road test too, so a lamp's arm may reach over a street.
            if (Validator::_bottom(*shape, item.base.y) >= OVERHEAD) continue;
            ++faults.tested;
            for (const Hit& hit : physics::overlaps(shape->solid, shape->world_place(), SOLID_THINGS, 32)) {
                if (World::is_terrain(hit)) continue;
                const int other = Validator::_owner_item(hit.shape);
                // The shapes of one prop may overlap each other.
                if (other == i) continue;
                // Below zero the shape belongs to no prop. Otherwise the two numbers are sorted,
                // so that 7 meeting 12 and 12 meeting 7 are both {7, 12} and only the first is
                // told.
                if (other < 0) faults.walls.push_back(format("  PB %s at %s vs %s", item.kind.c_str(), text(item.base).c_str(), hit.body->name.c_str()));
                else if (const auto [a, b] = std::minmax(i, other); known.insert({a, b}).second)
                    faults.pairs.push_back(format("  PP %s x %s at %s", props.items[size_t(a)].kind.c_str(), props.items[size_t(b)].kind.c_str(),
                                                  text(props.items[size_t(a)].base).c_str()));
            }
            // Gathered over all low shapes, to give one line for the prop after the loop.
            for (const Vec2 p : Validator::_footprint(*shape)) on_road |= world.is_road(p.x, p.y);
        }
        if (on_road) faults.roads.push_back(format("  ROAD %s at %s", item.kind.c_str(), text(item.base).c_str()));
    }
    return faults;
}

std::vector<std::string> look_at_parking(const World& world, int& spots) {
    std::vector<Vec3> all;                       // x, z, heading
    for (const auto& spot : world.park_spots) all.push_back({spot.x, spot.z, spot.h});
    for (const auto& special : world.specials) all.insert(all.end(), special.cars.begin(), special.cars.end());
    spots = int(all.size());
    std::vector<std::string> bad;
    for (const auto& [x, z, heading] : all) {
        const Vec3 ground{x, world.ground_base(x, z), z};
        // The box is 0.95 m tall with its middle 0.95 m up, so it spans about 0.48 to 1.43 m above
        // the ground and kerbs don't count.
        const auto met = physics::overlaps(Solid::box({1.95f, 0.95f, 4.5f}), {basis(Vec3{0, heading, 0}), ground + UP * 0.95f}, SOLID_THINGS, 8);
        if (std::any_of(met.begin(), met.end(), [](const Hit& hit) { return !World::is_terrain(hit); })) bad.push_back("  CAR at " + text(ground));
    }
    return bad;
}

std::vector<std::string> look_at_ramps(const World& world) {
    std::vector<std::string> bad;
    // Without breakables the list is empty; decltype only names the type and calls nothing.
    const auto props = Breakables::I ? Breakables::I->footprints() : decltype(Breakables::I->footprints())();
    // The run-up is tested 1.5 m before the ramp and the landing 4 m behind it, measured from its
    // middle: for a length of 10 these are -6.5 and 9.
    for (const Layout::Ramp& ramp : world.ramps)
        for (const auto& [end, away] : {std::pair{"start", -ramp.len / 2 - 1.5f}, {"landing", ramp.len / 2 + 4}}) {
            const Vec2 p = ramp.p + ramp.d * away;
            // Each prop is a circle here, a place and a radius, and gets 1 m of room around it.
            const bool blocked = std::any_of(props.begin(), props.end(), [&](const auto& prop) { return length(prop.first - p) < prop.second + 1; });
            if (blocked || !world.is_walkable(p.x, p.y) || world.in_block(p.x, p.y))
                bad.push_back(format("  RAMP %s %s at (%g, %g)", ramp.title.c_str(), end, double(p.x), double(p.y)));
        }
    return bad;
}

}  // namespace

// Gives back the number of problems, including those whose lines were cut from the report. Without
// breakables the prop tests are left out and count as zero.
int Validator::run(Game* game) {
    const auto began = std::chrono::steady_clock::now();     // the scene's clock stands still in here
    const World& world = *game->world;
    const Breakables* const props = Breakables::I;
    const PropFaults faults = props ? look_at_props(world, *props) : PropFaults{};

    // Filled by places_to_stand() and look_at_parking(), so those have to run before the report is
    // written.
    int on_paths = 0, spots = 0;
    const std::vector<Stand> places = places_to_stand(world, on_paths);
    std::vector<std::string> unable;
    for (const Stand& place : places)
        if (const std::string cause = stuck(world, place.at); !cause.empty())
            unable.push_back("  STUCK " + place.label + " in " + cause + " at " + text(place.at));
    const std::vector<std::string> parked = look_at_parking(world, spots), ramps = look_at_ramps(world);

    std::vector<std::string> floating;
    for (const Floating& car : floating_cars(game))
        floating.push_back(format("  FLOAT %s (%s) at %s, %.1f m above ground", car.kind.c_str(), car.mode.c_str(), text(car.pos).c_str(), double(car.height)));

    Report report;
    // The order of these calls is the order of the details. All have to come before the TOTAL
    // line, which reads the sum.
    report.count(faults.pairs, 15);
    report.count(faults.walls, 15);
    report.count(faults.roads, 40);
    report.count(unable, 60);
    report.count(parked, 10);
    report.count(ramps, 10);
    report.count(floating, 20);
    report.line("=== TOLVGAME VALIDATOR ===");
    report.line(format("props: %d  (ground-level collider shapes tested, bottom < 2 m: %d)   buildings: %d   ramps: %d",
                props ? int(props->items.size()) : 0, faults.tested, int(world.buildings.size()), int(world.ramps.size())));
    report.line(format("%-29s%d", "prop-vs-prop overlaps:", int(faults.pairs.size())));
    report.line(format("%-29s%d", "prop-vs-building overlaps:", int(faults.walls.size())));
    report.line(format("%-29s%d", "props on roads:", int(faults.roads.size())));
    report.line(format("%-29s%d / %d points (incl. %d ped path samples)", "characters stuck:", int(unable.size()), int(places.size()), on_paths));
    report.line(format("%-29s%d / %d parking + police spots", "cars in geometry:", int(parked.size()), spots));
    // Each ramp has two ends tested, so 3 ramps make 6.
    report.line(format("%-29s%d / %d ends", "ramp ends not walkable:", int(ramps.size()), 2 * int(world.ramps.size())));
    report.line(format("%-29s%d / %d live vehicles", "vehicles floating mid-air:", int(floating.size()), int(game->cars.size())));
    report.line(format("TOTAL problems: %d   (%d ms)", report.total, int(std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - began).count())));

    std::string whole;
    // First the summary, then the details, with a line break between lines and none at the end;
    // the file gets its last one below.
    for (const auto* part : {&report.lines, &report.details})
        for (const std::string& line : *part) whole += (whole.empty() ? "" : "\n") + line;
    say("%s", whole.c_str());
    if (!files::write("shots/validator.txt", whole + "\n")) scene::quit(1);
    return report.total;
}

// Finds cars at least 1 m above the ground with nothing solid close beneath them.
std::vector<Validator::Floating> Validator::floating_cars(Game* game) {
    constexpr float HIGH = 1;                    // m that is more than a bump
    std::vector<Floating> found;
    for (const Car* car : alive(game->cars)) {
        // A drown_t of zero or more means the car is sinking, and its height tells nothing.
        if (!car->in_scene() || car->drown_t >= 0) continue;
        const Vec3 at = car->position;
        const float ground = game->world->ground_base(at.x, at.z);
        // A boat is measured from the sea's surface where the bed lies deeper, or each one on deep
        // water would seem to float in the air.
        const float height = at.y - (car->kind == "boat" ? std::max(ground, C::SEA_Y) : ground);
        const bool flies = car->kind == "heli" || car->kind == "plane" || car->kind == "glider";
        // Only the player's own aircraft is excused for flying; one that hangs in the air in
        // another mode is still looked at.
        if (height < HIGH || (flies && car->mode == "player") || (car->air && car->fixed_steps)) continue;
        // Something solid from 0.5 m above to 1.5 m below its position means it stands on a roof
        // or a bridge. The car itself is left out, or the ray could meet it.
        if (physics::ray(at + UP * 0.5f, at - UP * 1.5f, SOLID_THINGS, {car})) continue;
        found.push_back({car->kind, car->mode, at, height});
    }
    return found;
}

bool Validator::_is_terrain(const Body* body, const Shape* shape) { return World::is_terrain(body, shape); }

// The shape's mark is its prop's index in Breakables::items; -1 stands for no shape or no mark.
int Validator::_owner_item(const Shape* shape) { return shape ? shape->marked(marks::BRK, -1) : -1; }

// Height of the shape's lower end over the prop's base: a box 0.4 m tall with its middle 5 m up
// gives 4.8. The comparison relies on box, sphere, capsule and cylinder coming first in the enum;
// later forms are measured from their origin. Tilt is not considered.
float Validator::_bottom(const Shape& shape, float base) {
    const Solid& solid = shape.solid;
    const float half = solid.form <= Solid::CYLINDER ? solid.size.y / 2 : 0;
    return shape.world_place().origin.y - half - base;
}

// For a box half the diagonal, so 3 by 4 m give 2.5; for other simple forms half the width; for
// hulls, meshes and heights a fixed 0.3 m.
float Validator::_xz_radius(const Shape& shape) {
    const Solid& solid = shape.solid;
    if (solid.form == Solid::BOX) return length(xz(solid.size)) / 2;
    return solid.form <= Solid::CYLINDER ? solid.size.x / 2 : 0.3f;
}

// Points that stand for the ground a shape covers: its middle, then nine on a box's underside or
// eight on a circle around any other form.
std::vector<Vec2> Validator::_footprint(const Shape& shape) {
    const Transform place = shape.world_place();
    const Vec3 half = shape.solid.size * 0.5f;
    std::vector<Vec2> points{xz(place.origin)};
    if (shape.solid.form == Solid::BOX) {
        for (const float x : {-half.x, 0.0f, half.x})
            for (const float z : {-half.z, 0.0f, half.z}) {
                // Taken through the shape's transform, so the points turn with the box.
                const Vec3 p = place * Vec3{x, -half.y, z};
                points.push_back(xz(p));
            }
        return points;
    }
    for (int k = 0; k < 8; ++k) {
        // Steps of 45 degrees.
        const float angle = float(k) * PI / 4;
        points.push_back(points[0] + Vec2{std::cos(angle), std::sin(angle)} * _xz_radius(shape));
    }
    return points;
}

// Lets two ticks pass after the start before it looks. The search itself runs in one go, without
// giving the game a turn.
Task Validation::_look() {
    while (!game.started) co_await next_frame();
    co_await next_tick(2);
    Validator::run(&game);
    scene::quit();
}
