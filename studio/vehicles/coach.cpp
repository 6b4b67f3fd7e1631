#include "studio/vehicles/coach.h"

#include <algorithm>

Form on_side(Outline outline) { return [=](Vec3 p) { return std::max(outline(side(p)), 0.35f - std::abs(p.x)); }; }
Form from_above(Outline outline, float above_y) { return [=](Vec3 p) { return std::max(outline(above(p)), above_y - p.y); }; }
Form on_front(Outline outline) { return [=](Vec3 p) { return std::max(outline(front(p)), -p.z); }; }
Form on_back(Outline outline) { return [=](Vec3 p) { return std::max(outline(front(p)), p.z); }; }

namespace {

Form wells(const RoadMeasures& m, float arch) {
    return [=](Vec3 p) {
        const float inner = m.wheel_x - m.wheel_width / 2 - 0.10f, r = m.wheel_radius;
        const float front = disc(side(p), {m.front_z, r}, r + arch), rear = disc(side(p), {m.rear_z, r}, r + arch);
        return std::max(std::min(front, rear), inner - std::abs(p.x));
    };
}

}    // namespace

Form whole(const Coach& coach) {
    const Form well = wells(coach.measures, coach.arch);
    return [=, lower = coach.lower, cabin = coach.cabin, soft = coach.soft](Vec3 p) {
        return std::max(joined(lower(p), cabin(p), soft), -well(p));
    };
}

void build(gltf::Model& model, const Coach& coach, const Detail& detail) {
    const RoadMeasures& m = coach.measures;
    const Form form = whole(coach), well = wells(m, coach.arch);
    const Box room{{-0.05f, 0.02f, -m.length / 2 - 0.1f}, {m.width / 2 + 0.15f, m.roof + 0.1f, m.length + 0.2f}};
    const float GAP = detail.plain() ? 0 : 0.005f;
    constexpr float FRAME = 0.024f, RUBBER = 0.011f;

    model.add("Body");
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
    zones.push_back({"Underside", [=](Vec3 p) { return std::max(well(p) - 0.004f, -0.25f + p.y - 1); }});
    zones.push_back({"Underside", [=, low = coach.floor](Vec3 p) { return p.y - low; }});
    const auto pane = [&](const Form& where, Part part, const std::string& node) {
        const float gap = node == "Body" ? 0 : GAP;
        zones.push_back({"Glass", where, part, node, -0.003f, gap});
        if (detail.far()) return;
        if (detail.near()) zones.push_back({"Trim", [=](Vec3 p) { return where(p) - RUBBER; }, PLAIN, node, 0.001f, gap});
        if (coach.surround != "Trim") zones.push_back({coach.surround, [=](Vec3 p) { return where(p) - FRAME; }, PLAIN, node, 0.004f, gap});
    };
    pane(on_side(coach.door_pane), GLASS_L, "DoorL");
    if (coach.rear_door_pane) pane(on_side(*coach.rear_door_pane), PLAIN, "DoorRL");
    if (coach.side_pane) pane(on_side(*coach.side_pane), GLASS_L, "Body");
    pane(on_front(coach.windscreen), GLASS_FRONT, "Body");
    if (coach.rear_pane) pane(on_back(*coach.rear_pane), GLASS_REAR, "Body");
    for (const Zone& zone : coach.details) {
        // What runs along the side belongs to each door that it crosses.
        if (zone.node == "Body" && zone.part == PLAIN && !detail.plain()) {
            zones.push_back(zone), zones.back().where = both(zone.where, front_door), zones.back().node = "DoorL", zones.back().gap = GAP;
            if (coach.rear_door)
                zones.push_back(zone), zones.back().where = both(zone.where, back_door), zones.back().node = "DoorRL", zones.back().gap = GAP;
        }
        zones.push_back(zone);
    }
    zones.push_back({door_paint, front_door, PLAIN, "DoorL", 0, GAP});
    if (coach.rear_door) zones.push_back({door_paint, back_door, PLAIN, "DoorRL", 0, GAP});
    zones.push_back({coach.paint, from_above(coach.hood, coach.floor + 0.3f), HOOD, "Body", 0, GAP});
    Form trunk = from_above(coach.trunk, coach.floor + 0.4f);
    if (coach.tail_lid) trunk = [top = trunk, back = on_back(*coach.tail_lid)](Vec3 p) { return std::min(top(p), back(p)); };
    zones.push_back({coach.paint, trunk, TRUNK, "Body", 0, GAP});
    zones.push_back({coach.paint, [](Vec3) { return -1.0f; }});
    panel(model, form, room, zones, detail);

    // The cabin from within: the same form from 4.5 cm further in, turned inside out. Doors take their cards along.
    if (detail.plain()) {    // from afar a dark floor below the windows does
        const float low = coach.bulkhead_z - 0.3f, high = coach.dash_z + 0.4f;
        return slab(model, {"Dash", "Body", PLAIN, false}, {0, m.belt - 0.04f, (low + high) / 2}, {m.width - 0.3f, 0.04f, high - low});
    }
    constexpr float THICK = 0.045f;
    const Form inside = [=, low = coach.floor, front = coach.dash_z + 0.42f, back = coach.bulkhead_z](Vec3 p) {
        const float ahead = std::min(p.z - front, m.belt + 0.02f - p.y), behind = std::min(back - p.z, m.belt + 0.03f - p.y);
        return -std::max({form(p) + THICK, low + 0.03f - p.y, ahead, behind});
    };
    const auto hole = [](Form where) { return [=](Vec3 p) { return where(p) - 0.004f; }; };
    std::vector<Zone> lining;
    lining.push_back({"", hole(on_side(coach.door_pane))});
    if (coach.rear_door_pane) lining.push_back({"", hole(on_side(*coach.rear_door_pane))});
    if (coach.side_pane) lining.push_back({"", hole(on_side(*coach.side_pane))});
    lining.push_back({"", hole(on_front(coach.windscreen))});
    if (coach.rear_pane) lining.push_back({"", hole(on_back(*coach.rear_pane))});
    const auto deep = [&](const Form& where) {    // only what lies close to the skin moves with a door
        return [=](Vec3 p) { return std::max(where(p), std::abs(form(p) + THICK) - 0.01f); };
    };
    lining.push_back({"Interior", deep(front_door), PLAIN, "DoorL", 0, GAP, THICK * 0.55f});
    if (coach.rear_door) lining.push_back({"Interior", deep(back_door), PLAIN, "DoorRL", 0, GAP, THICK * 0.55f});
    lining.push_back({"Interior", [](Vec3) { return -1.0f; }, PLAIN, "Body", 0, 0, THICK * 0.55f});
    Detail plain = detail;
    plain.cell = 0.025f, plain.off = detail.near() ? 0.004f : 0.014f, plain.longest = 0.8f;
    panel(model, inside, room, lining, plain);
}
