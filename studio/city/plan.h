#pragma once
#include "platform/files.h"
#include "platform/math.h"

#include <string>
#include <vector>

// What was planned for Calvessa: plan/plan.json as the makers of the city read it. plan/README.md tells what the fields mean.
// Metres; a Vec2 is a place on the ground, x to the east and y (the game's z) to the south.

using Outline = std::vector<Vec2>;

Color color(const std::string& html);                // "#ff4fa3"
inline Vec2 forward(float heading) { return {std::sin(heading), std::cos(heading)}; }

// A place on a line, counted in metres from its beginning.
struct Station { Vec2 at, way; };
float length(const Outline& line);
Station along(const Outline& line, float metres);
Outline part_of(const Outline& line, float from, float to);
float distance(const Outline& line, Vec2 point, bool closed = false);
Outline in_a_curve(const Outline& line);             // through the same points, without corners

// Ground with a building on it, or an open square (height 0). The house looks along `facing`; its model has the front at
// +z and its middle at the origin.
struct Lot {
    int number;
    Vec2 middle;
    float facing, width, depth, height;              // rad; m along the front, m behind it, m
    std::string district, family, name;
    Color wall;

    bool built() const { return height > 0; }
    std::string model() const;                       // "shop_row@217"
    Vec2 at(Vec2 in_model) const;                    // x and z of the model
    Vec2 out(Vec2 direction_in_model) const;
};

struct Street {
    int from, to;                                    // nodes
    std::string name;
    float width;
    bool traffic;
    Outline line;
};

struct District {
    std::string name;
    std::vector<Color> neon;
};

struct Plan {
    std::vector<Vec2> nodes;
    std::vector<std::vector<int>> streets_at;        // by node
    std::vector<Street> streets;
    std::vector<Lot> lots;
    std::vector<District> districts;
    const District& district(const std::string& name) const;
};

const Plan& plan();
const Json& plan_json();                             // the file itself, for what goes on as it stands
Vec2 point(const Json& xz);
Outline outline(const Json& points);
Json json_of(float number);                          // rounded to millimetres, so that files stay short
Json json_of(Vec2 place);
Json json_of(const Outline& line);
