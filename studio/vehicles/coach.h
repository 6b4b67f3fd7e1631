#pragma once
#include "studio/vehicles/fittings.h"
#include "studio/vehicles/measures.h"

#include <optional>

// A road car as its maker would draw it: two forms and the lines on them. Everything is the left half; outlines of the
// side are (z, y) with the nose to the right, from above (x, z), from the front and the back (x, y).
struct Coach {
    const RoadMeasures& measures;
    std::string paint = "Paint", door_paint;     // none: as all the rest
    Form lower, cabin;                           // the body up to its belt, and what stands on it
    float soft = 0.03f;                          // how round the two meet

    Outline door, hood, trunk;
    std::optional<Outline> rear_door;
    std::optional<Outline> tail_lid;             // piece of the trunk lid that hangs down the back

    Outline door_pane, windscreen;               // windscreen: from the front
    std::optional<Outline> rear_door_pane, side_pane, rear_pane;
    std::string surround = "Chrome";             // around the panes

    float arch = 0.055f;                         // m between tyre and arch
    float floor = 0.22f;
    float dash_z = 0.62f, bulkhead_z = -1.05f;   // the cabin's room reaches from the one to the other
    std::vector<Zone> details;                   // lamps, strips, grilles: they claim their places first
};

Form whole(const Coach& coach);                  // with the wheel wells cut out
void build(gltf::Model& model, const Coach& coach, const Detail& detail);    // makes Body, doors, panes, cabin; wheels come from the kind

// Outlines as zones want them: only on the side that they are drawn for.
Form on_side(Outline outline);
Form from_above(Outline outline, float above_y);
Form on_front(Outline outline);
Form on_back(Outline outline);
inline Form both(Form a, Form b) { return [=](Vec3 p) { return std::max(a(p), b(p)); }; }
inline Form except(Form a, Form b) { return [=](Vec3 p) { return std::max(a(p), -b(p)); }; }
