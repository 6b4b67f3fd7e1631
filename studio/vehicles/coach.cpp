/*
 * Shapes a car as functions of a point, negative inside and positive outside, where max cuts, min
 * unites and a minus sign turns inside out. whole() joins the lower body to the cabin and cuts the
 * wheel wells away. build() lays a list of zones over that surface, in which the earlier zone
 * wins, then does the same for a lining further in. fit_out() adds wheels, mirrors and, at closer
 * detail, plates, seats and controls, and finds the place of the door handles on the same shape. x
 * runs to the left, y up and z ahead.
 */
#include "studio/vehicles/coach.h"

#include <algorithm>

// The second term keeps out whatever lies within 0.35 m of the middle, so an outline drawn in the
// side view takes hold on both flanks but not between them.
Form on_side(Outline outline) { return [=](Vec3 p) { return std::max(outline(side(p)), 0.35f - std::abs(p.x)); }; }
Form from_above(Outline outline, float above_y) { return [=](Vec3 p) { return std::max(outline(above(p)), above_y - p.y); }; }
Form on_front(Outline outline, float beyond) { return [=](Vec3 p) { return std::max(outline(front(p)), beyond - p.z); }; }
// `beyond` counts backwards here: 2 keeps only what lies behind z = -2.
Form on_back(Outline outline, float beyond) { return [=](Vec3 p) { return std::max(outline(front(p)), p.z + beyond); }; }

namespace {

// Negative within a well. Over most of the wheel's width the well ends at 2 * r + 0.035, even if
// the arch reaches higher; further out the -1 lets the arch alone decide. With r = 0.32 and an
// arch of 0.06 that makes 0.675 inside and 0.70 at the rim.
Form wells(const RoadMeasures& m, float arch) {
    return [=](Vec3 p) {
        const float inner = m.wheel_x - m.wheel_width / 2 - 0.10f, r = m.wheel_radius;
        const float front = disc(side(p), {m.front_z, r}, r + arch), rear = disc(side(p), {m.rear_z, r}, r + arch);
        const float roof = std::abs(p.x) < m.wheel_x + m.wheel_width / 2 - 0.05f ? p.y - 2 * r - 0.035f : -1;    // low fenders stay whole
        return std::max({std::min(front, rear), inner - std::abs(p.x), roof});
    };
}

// The three sheets that the body up to its belt is bent from, before their edges are rounded.
struct Sheets { float flank, top, low; };
// Both lean terms vanish at the crease, so the flanks above and below meet there whatever their
// slopes. A lean of {0.1, 0.5} draws the flank in by 0.1 * 0.2 + 0.5 * 0.04 = 4 cm at 20 cm above
// it. Below, `off` is negative, so there a positive lean.x widens the car.
Sheets sheets(const Hull& h, const RoadMeasures& m, Vec3 p) {
    const float x = std::abs(p.x), off = p.y - h.crease;
    const Vec2 lean = off > 0 ? h.above : h.below;
    const auto lip = [&](float z) { return smoothstep(0.24f, 0.05f, disc(side(p), {z, m.wheel_radius}, m.wheel_radius)); };
    const float flare = h.flare > 0 ? h.flare * (lip(m.front_z) + lip(m.rear_z)) : 0;
    // Haunches fade out 58 cm before and behind the wheel and leave the middle of the car alone,
    // up to 42 cm from the centre line.
    const auto over = [&](float wheel) { return smoothstep(0.58f, 0.0f, std::abs(p.z - wheel)) * smoothstep(0.42f, 0.70f, x); };
    const float rise = h.haunches.x * over(m.front_z) + h.haunches.y * over(m.rear_z);
    return {x - (h.width(p.z) + flare - lean.x * off - lean.y * off * off), (p.y - (h.top(p.z) + rise - h.crown * x * x)) * 0.95f, h.low(p.z) - p.y};
}

constexpr float SILL = 0.05f;            // m: how round the lower edge is

}    // namespace

// The form keeps a reference to coach.measures, so the coach must outlive it and whatever is made
// from it, whole() included.
Form lower_of(const Coach& coach) {
    return [h = coach.hull, &m = coach.measures](Vec3 p) {
        const float x = std::abs(p.x);
        const auto [flank, top, low] = sheets(h, m, p);
        // The ends bend away with the square of x and lean only above the height in nose_lean.x or
        // tail_lean.x. A bow of 0.1 sets the nose back by 6.4 cm at x = 0.8.
        const float nose = p.z - (h.nose - h.nose_bow * x * x - h.nose_lean.y * std::max(0.0f, p.y - h.nose_lean.x));
        const float tail = h.tail - p.z + h.tail_bow * x * x + h.tail_lean.y * std::max(0.0f, p.y - h.tail_lean.x);
        float d = common(flank, top, h.soft);
        d = common(d, std::max(nose, tail), h.soft_ends);
        d = common(d, low, SILL);
        return d;
    };
}

namespace {

// Distance from the plane through foot and top, both given as z and height. For (0, 0) and (0, 1)
// `across` is (1, 0), so with `out` = 1 the value grows forwards. The bow draws the sides of the
// pane towards the cabin, at either end of the car.
Form slanted(Vec2 foot, Vec2 top, float bow, float out) {      // `out`: 1 looks ahead, -1 back
    const Vec2 way = unit(top - foot), across = Vec2{way.y, -way.x} * out;
    return [=](Vec3 p) { return dot(Vec2{p.z + out * bow * p.x * p.x, p.y} - foot, across); };
}

}    // namespace

Form screen_plane(const Greenhouse& g) { return slanted(g.screen_foot, g.screen_top, g.screen_bow, 1); }

Form greenhouse(const Greenhouse& g) {
    const Form screen = screen_plane(g), back = slanted(g.back_foot, g.back_top, g.back_bow, -1);
    return [=](Vec3 p) {
        const float x = std::abs(p.x), z = p.z - g.roof_z;
        const float roof = p.y - (g.roof - g.bow * z * z - g.crown * x * x);
        // The root turns the sideways measure into the distance square to the leaning flank.
        const float flank = (x - (g.half - g.lean * std::max(p.y - g.belt, 0.0f))) / std::sqrt(1 + g.lean * g.lean);
        float d = common(roof, flank, g.soft);
        d = common(d, common(screen(p), back(p), 0.02f), 0.06f);
        // The house ends 6 cm below a line between the two feet, so it dips into the lower body
        // rather than ending on top of it. Feet at 0.95 behind and 0.85 ahead put the cut halfway
        // at 0.84.
        const float foot = lerp(g.back_foot.y, g.screen_foot.y, (p.z - g.back_foot.x) / (g.screen_foot.x - g.back_foot.x));
        return std::max(d, foot - 0.06f - p.y);
    };
}

// The lamp must come before its frame: the frame's zone is the lamp's grown by 13 mm, so as the
// later one it keeps only the rim.
void add_lamp(Coach& coach, const Detail& detail, const char* material, Part part, const Form& where, const char* frame) {
    coach.details.push_back({material, where, part, "Body", -0.010f});
    if (!detail.plain()) coach.details.push_back({frame, [=](Vec3 p) { return where(p) - 0.013f; }, part, "Body", 0.004f});
}

void fit_out(gltf::Model& model, const Coach& car, const FitOut& with, const Detail& detail) {
    const RoadMeasures& m = car.measures;
    for (const float side : {1.0f, -1.0f}) {
        const char* end = side > 0 ? "L" : "R";
        const WheelSize size{m.wheel_radius, m.wheel_width, with.rim};
        wheel(model, std::string("WheelF") + end, {side * m.wheel_x, m.wheel_radius, m.front_z}, size, detail);
        wheel(model, std::string("WheelR") + end, {side * m.wheel_x, m.wheel_radius, m.rear_z}, size, detail);
    }
    mirror(model, with.mirror_foot, car.door_paint.empty() ? car.paint : car.door_paint, detail);
    if (detail.far()) return;
    number_plate(model, with.plate_rear, true, with.plate);
    number_plate(model, with.plate_front, false, with.plate);
    seat(model, m.seat + Vec3{0, 0, m.slide}, with.seat_width, floor_of(m), detail, true, with.seat_lean);
    seat(model, m.seat * Vec3{-1, 1, 1}, with.seat_width, floor_of(m), detail, true, with.seat_lean);
    if (detail.plain()) return;
    const float between_arches = 2 * (m.wheel_x - m.wheel_width / 2 - 0.12f);
    const Form form = whole(car);
    const float grip = m.belt - 0.08f;           // where a hand reaches for it, on all doors alike
    for (const auto& [door, outline] : {std::pair{"DoorL", std::optional(car.door)}, std::pair{"DoorRL", car.rear_door}}) {
        if (!outline) continue;
        const Form leaf = on_side(*outline);
        // Starts at the rear end of the outline and creeps forward by 1 cm until the point 9.5 cm
        // behind z lies 1.5 cm inside the door. At x = 0.5 the middle cut of on_side() gives
        // -0.15, so the outline alone decides. The door has to reach the height of the grip, as
        // nothing else ends the loop.
        float z = outline->around().at.x;
        while (leaf({0.5f, grip, z - 0.095f}) > -0.015f) z += 0.01f;
        door_handle(model, form, door, grip, z, detail);
    }
    if (with.bench_z) seat(model, {0, m.seat.y + 0.01f, *with.bench_z}, std::min(2 * with.dash_width - 0.22f, between_arches), floor_of(m), detail, false);
    // This depth, dash_z + 0.42, is also where build() closes the cabin ahead; change both
    // together.
    dashboard(model, m.steering, with.dash_width, with.dash_top, car.dash_z + 0.42f, detail);
    steering_wheel(model, m.steering, with.wheel_lean, detail);
}

// The wells are cut after the smooth joint, so its rounding cannot fill them.
Form whole(const Coach& coach) {
    const Form well = wells(coach.measures, coach.arch);
    return [=, lower = lower_of(coach), cabin = coach.cabin, soft = coach.soft](Vec3 p) {
        return std::max(joined(lower(p), cabin(p), soft), -well(p));
    };
}

void build(gltf::Model& model, const Coach& coach, const Detail& detail) {
    const RoadMeasures& m = coach.measures;
    const Form form = whole(coach), well = wells(m, coach.arch);
    // Spans the left half only, from 5 cm beyond the centre line; the zones below likewise name
    // just the left doors.
    const Box room{{-0.05f, 0.02f, -m.length / 2 - 0.1f}, {m.width / 2 + 0.15f, m.roof + 0.1f, m.length + 0.2f}};
    const float GAP = detail.plain() || !detail.joints ? 0 : detail.near() ? 0.010f : 0.012f;
    constexpr float FRAME = 0.024f, RUBBER = 0.011f;

    model.add("Body");
    // A door's node sits at its hinge, the front edge, since the door turns about it. Rear doors
    // hinge 2 cm behind the end of the front ones.
    model.add("DoorL", {m.width / 2 - 0.05f, 0.6f, m.hinge_z});
    model.add("DoorR", {-m.width / 2 + 0.05f, 0.6f, m.hinge_z});
    if (coach.rear_door) {
        model.add("DoorRL", {m.width / 2 - 0.05f, 0.6f, m.door_end_z - 0.02f});
        model.add("DoorRR", {-m.width / 2 + 0.05f, 0.6f, m.door_end_z - 0.02f});
    }
    const Form front_door = on_side(coach.door);
    const Form back_door = coach.rear_door ? on_side(*coach.rear_door) : Form([](Vec3) { return 1.0f; });

    const std::string door_paint = coach.door_paint.empty() ? coach.paint : coach.door_paint;

    // The outside. Earlier zones win.
    std::vector<Zone> zones;
    // Below 0.5 m a surface counts if its normal points within about 37 degrees of straight down,
    // where the unit slope's y is under -0.8. Higher up nothing does, and the slope need not be
    // computed.
    const auto looks_down = [=](Vec3 p) { return p.y > 0.5f ? p.y - 0.5f : unit(slope(form, p)).y + 0.8f; };
    zones.push_back({"Underside", [=](Vec3 p) { return std::min(well(p) - 0.004f, looks_down(p)); }});
    for (const Zone& zone : coach.details) {
        // What runs along the side belongs to each door that it crosses.
        if (zone.node == "Body" && zone.part == PLAIN && !detail.plain()) {
            zones.push_back(zone), zones.back().where = both(zone.where, front_door), zones.back().node = "DoorL", zones.back().gap = GAP;
            if (coach.rear_door)
                zones.push_back(zone), zones.back().where = both(zone.where, back_door), zones.back().node = "DoorRL", zones.back().gap = GAP;
        }
        // The whole zone follows its door copies and so keeps only what they leave to the body.
        zones.push_back(zone);
    }
    // Glass, rubber and surround use the same outline, grown by 0, 11 and 24 mm. Pushed in this
    // order, each wider one shows only as a ring around the one before.
    const auto pane = [&](const Form& drawn, Part part, const std::string& node) {
        const Form where = [=, house = coach.cabin](Vec3 p) { return std::max(drawn(p), house(p) - 0.02f); };    // never on a fender
        const float gap = node == "Body" ? 0 : GAP;
        zones.push_back({"Glass", where, part, node, -0.003f, gap});
        if (detail.far()) return;
        if (detail.near()) zones.push_back({"Trim", [=](Vec3 p) { return where(p) - RUBBER; }, PLAIN, node, 0.001f, gap});
        if (coach.surround != "Trim") zones.push_back({coach.surround, [=](Vec3 p) { return where(p) - FRAME; }, PLAIN, node, 0.004f, gap});
    };
    // An empty Form means a closed roof, which the tests of `top` rely on. The opening reaches
    // from 15 cm below the belt to 5 cm above it, so the windscreen's upper part is not touched.
    const Form top = !coach.open_top ? Form() : [cut = from_above(*coach.open_top, m.belt - 0.15f), high = m.belt + 0.05f](Vec3 p) { return std::max(cut(p), p.y - high); };
    if (top) zones.push_back({"", top});
    if (coach.door_pane) pane(on_side(*coach.door_pane), GLASS_L, "DoorL");
    if (coach.rear_door_pane) pane(on_side(*coach.rear_door_pane), GLASS_RL, "DoorRL");
    if (coach.side_pane) pane(on_side(*coach.side_pane), GLASS_L, "Body");
    pane(on_front(coach.windscreen), GLASS_FRONT, "Body");
    if (coach.rear_pane) pane(on_back(*coach.rear_pane), GLASS_REAR, "Body");
    // Metal is parted along the crease, so that light breaks there in a clean line.
    const auto metal = [&](const Zone& zone) {
        const auto along = [&](float (*line)(const Sheets& s), float off) {
            zones.push_back(zone);
            zones.back().where = [=, h = coach.hull, &m, where = zone.where](Vec3 p) { return std::max(where(p), line(sheets(h, m, p)) - off); };
        };
        if (detail.lines) {
            // Along a sharp shoulder also where the house rises, along a broad one also in its middle.
            const float soft = coach.hull.soft;
            if (soft < 0.04f) {
                zones.push_back(zone);
                zones.back().where = [=, where = zone.where, lower = lower_of(coach), house = coach.cabin](Vec3 p) { return std::max(where(p), house(p) - lower(p)); };
            }
            // Offsets must rise, as each copy takes what lies below its line and was not taken
            // before. A softness of 0.10 parts the shoulder at -4.5, 0 and 4.5 cm, one of 0.06
            // only at -2.7 and 2.7 cm.
            for (const float at : {-0.45f, 0.0f, 0.45f})
                if (at != 0 || soft > 0.08f) along([](const Sheets& s) { return s.flank - s.top; }, at * soft);
            along([](const Sheets& s) { return s.flank - s.low; }, 0.6f * SILL);
        }
        if (!detail.plain()) {
            zones.push_back(zone);
            zones.back().where = [where = zone.where, crease = coach.hull.crease](Vec3 p) { return std::max(where(p), crease - p.y); };
        }
        zones.push_back(zone);
    };
    metal({door_paint, front_door, PLAIN, "DoorL", 0, GAP});
    if (coach.rear_door) metal({door_paint, back_door, PLAIN, "DoorRL", 0, GAP});
    if (coach.hood) zones.push_back({coach.paint, from_above(*coach.hood, floor_of(m) + 0.27f), HOOD, "Body", 0, GAP});
    Form trunk = !coach.trunk ? Form([](Vec3) { return 1.0f; }) : from_above(*coach.trunk, floor_of(m) + 0.37f);
    // Without a trunk outline the first form is 1 everywhere, so min leaves the tail lid alone to
    // decide; with both, the lid wraps over the edge.
    if (coach.tail_lid) trunk = [top = trunk, back = on_back(*coach.tail_lid, m.length / 2 - 0.25f)](Vec3 p) { return std::min(top(p), back(p)); };
    zones.push_back({coach.paint, trunk, TRUNK, "Body", 0, GAP});
    if (detail.dents) {
        const Form roof = [=](Vec3 p) { return p.y < OVERHEAD ? OVERHEAD - p.y : 0.8f - unit(slope(form, p)).y; };
        zones.push_back({coach.paint, roof}), zones.back().stiff = true;
    }
    // Holds at every point, so it must stay last: a zone pushed after it would get nothing.
    metal({coach.paint, [](Vec3) { return -1.0f; }});
    panel(model, form, room, zones, detail);

    // The cabin from within: the same form from 4.5 cm further in, turned inside out. Doors take their cards along.
    if (detail.plain()) {    // from afar a dark floor below the windows does
        const float low = coach.bulkhead_z - 0.3f, high = coach.dash_z + 0.4f;
        return slab(model, {"Dash", "Body", PLAIN, false}, {0, m.belt - 0.04f, (low + high) / 2}, {m.width - 0.3f, 0.04f, high - low});
    }
    // The lining lies 45 mm inside the skin and thins to 18 mm between 20 and 9 cm below the
    // roof's height.
    const auto thick = [high = m.roof](Vec3 p) { return 0.045f - 0.027f * smoothstep(high - 0.20f, high - 0.09f, p.y); };    // little above the heads
    const float shelf = coach.shelf > 0 ? coach.shelf : m.belt + 0.03f;
    const Form inside = [=, lower = lower_of(coach), house = coach.cabin, low = floor_of(m), front = coach.dash_z + 0.42f, back = coach.bulkhead_z, wall = coach.wall](Vec3 p) {
        const float upper = house({p.x, std::max(p.y, m.belt + 0.07f), p.z});      // nothing parts the house from what it stands on
        // Adding a thickness moves the surface inwards by that much. Near the floor it is 2 cm,
        // and the wells bulge into the cabin by their own lining.
        const float skin = std::max(std::min(lower(p), upper), -well(p)) + (p.y < low + 0.05f ? 0.02f : thick(p));
        // min closes the cabin ahead only where a point is both past the dashboard and below the
        // belt, so the space up to the windscreen stays open. Behind, a wall closes the full
        // height, while a shelf leaves the space above it open.
        const float ahead = std::min(p.z - front, m.belt + 0.02f - p.y), behind = wall ? back - p.z : std::min(back - p.z, shelf - p.y);
        return -std::max({skin, low - p.y, ahead, behind});
    };
    const auto hole = [](Form where) { return [=](Vec3 p) { return where(p) - 0.004f; }; };
    std::vector<Zone> lining;
    if (top) lining.push_back({"", top});
    if (coach.door_pane) lining.push_back({"", hole(on_side(*coach.door_pane))});
    if (coach.rear_door_pane) lining.push_back({"", hole(on_side(*coach.rear_door_pane))});
    if (coach.side_pane) lining.push_back({"", hole(on_side(*coach.side_pane))});
    lining.push_back({"", hole(on_front(coach.windscreen))});
    if (coach.rear_pane) lining.push_back({"", hole(on_back(*coach.rear_pane))});
    // On the lining form(p) is about -thick(p), so the sum is near 0 and the point may go with the
    // door. Floor 30 cm inside the skin gives 0.245 and stays with the body.
    const auto deep = [&](const Form& where) {    // only what lies close to the skin moves with a door
        return [=](Vec3 p) { return std::max(where(p), std::abs(form(p) + thick(p)) - 0.01f); };
    };
    lining.push_back({"Interior", deep(front_door), PLAIN, "DoorL", 0, GAP, 0.01f});
    if (coach.rear_door) lining.push_back({"Interior", deep(back_door), PLAIN, "DoorRL", 0, GAP, 0.01f});
    lining.push_back({"Interior", [](Vec3) { return -1.0f; }, PLAIN, "Body", 0, 0, 0.01f});
    Detail plain = detail;
    plain.cell = 0.025f, plain.off = detail.near() ? 0.004f : detail.joints ? 0.020f : 0.03f, plain.longest = detail.joints ? 0.8f : 3;
    panel(model, inside, room, lining, plain);
}
