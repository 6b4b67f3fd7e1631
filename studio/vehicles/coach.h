#pragma once
#include "studio/vehicles/fittings.h"
#include "vehicles/car_measures.h"

#include <optional>

// The body up to its belt: three lines along the car, and how the sides lean between them.
struct Hull {
    Curve width, top, low;                       // over z: half the width, upper and lower edge
    float crease;                                // m up: the line along the side, where it is widest
    Vec2 above{0.10f, 0.55f}, below{-0.03f, 0.22f};    // how far it leans in, for a metre of height and for its square
    float nose, tail;                            // z of both ends at their foremost
    float nose_bow = 0.05f, tail_bow = 0.05f;    // how round they are, seen from above
    Vec2 nose_lean{0.62f, 0.06f}, tail_lean{0.70f, 0.10f};    // above that height they lean in by so much a metre
    float crown = 0.035f;                        // hood and trunk are higher in the middle
    float soft = 0.055f, soft_ends = 0.08f;
    float flare = 0;                             // m that the arches stand out
    Vec2 haunches{};                             // m that the fenders rise over the front and the rear wheels
};

// What stands on it: two flat panes that lean towards each other, leaning sides, and a roof that bends as little as it must.
struct Greenhouse {
    float belt, half, lean;                      // m up; half the width there; m narrower for each metre up
    float roof, roof_z, bow = 0.03f;             // the highest place, and how the roof falls off from there
    Vec2 screen_foot, screen_top, back_foot, back_top;        // (z, y) in the middle of the car
    float screen_bow = 0.11f, back_bow = 0.09f, crown = 0.06f, soft = 0.075f;
};
Form greenhouse(const Greenhouse& house);
Form screen_plane(const Greenhouse& house);      // the windscreen's outer face alone; negative behind it

// A road car as its maker would draw it: two forms and the lines on them. Everything is the left half; outlines of the
// side are (z, y) with the nose to the right, from above (x, z), from the front and the back (x, y).
struct Coach {
    const RoadMeasures& measures;
    std::string paint = "Paint", door_paint;     // none: as all the rest
    Hull hull;                                   // the body up to its belt
    Form cabin;                                  // what stands on it
    float soft = 0.03f;                          // how round the two meet

    Outline door;
    std::optional<Outline> rear_door, hood, trunk;
    std::optional<Outline> tail_lid;             // piece of the trunk lid that hangs down the back

    std::optional<Outline> open_top;             // from above: no roof, and no lid over this
    Outline windscreen;                          // from the front
    std::optional<Outline> door_pane, rear_door_pane, side_pane, rear_pane;
    std::string surround = "Chrome";             // around the panes

    float arch = 0.055f;                         // m between tyre and arch
    float dash_z = 0.62f, bulkhead_z = -1.05f;   // the cabin's room reaches from the one to the other
    float shelf = 0;                             // m up: where one looks over the bulkhead; none: the belt
    bool wall = false;                           // the bulkhead goes up to the roof
    std::vector<Zone> details;                   // lamps, strips, grilles: they claim their places first
};

inline float floor_of(const RoadMeasures& m) { return m.feet.y - 0.09f; }    // where the soles stand
Form lower_of(const Coach& coach);               // the body without its house
Form whole(const Coach& coach);                  // with the wheel wells cut out
void build(gltf::Model& model, const Coach& coach, const Detail& detail);    // makes Body, doors, panes, cabin; wheels come from the kind

// What every road car has and nobody should have to write twice: wheels, mirrors, plates, seats, dashboard.
struct FitOut {
    Rim rim;
    Vec3 mirror_foot;
    Vec3 plate_front, plate_rear;
    int plate;                                   // one of eight; below 0: the police car's own
    float seat_width = 0.50f, dash_width = 0.76f, dash_top = 0.87f, wheel_lean = 0.42f, seat_lean = 0.30f;
    std::optional<float> bench_z{};              // a bench in the back
};
void fit_out(gltf::Model& model, const Coach& coach, const FitOut& with, const Detail& detail);

// Lamps are set in a little, and their frames stand out.
void add_lamp(Coach& coach, const Detail& detail, const char* material, Part part, const Form& where, const char* frame = "Chrome");

// Outlines as zones want them: only on the side that they are drawn for.
Form on_side(Outline outline);
Form from_above(Outline outline, float above_y);
Form on_front(Outline outline, float beyond = 0);     // m ahead of the car's middle
Form on_back(Outline outline, float beyond = 0);      // m behind it
inline Form both(Form a, Form b) { return [=](Vec3 p) { return std::max(a(p), b(p)); }; }
