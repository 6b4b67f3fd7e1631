#pragma once
#include "platform/files.h"
#include "platform/math.h"

#include <string>
#include <vector>

// A shop, a station, a hospital or a garage, and where its cars stand.
struct SpecialPlace {
    std::string type, title;
    Vec3 pos, door, pad;
    float pad_h = 0;
    std::vector<Vec3> cars;                      // x, z, heading
};

// What the city's plan says: streets, lots, shops, and every place that the game uses. Read from data/qk/layout.json,
// which the studio makes. Plan points are (x, z); headings in radians.
struct Layout {
    using Special = SpecialPlace;
    struct Lot { Vec2 c; float a = 0, w = 0, d = 0, h = 0; std::string dist, model, name; Color col, accent; bool has_accent = false; };
    struct Edge { int a = 0, b = 0; std::vector<Vec2> pts; float w = 0, len = 0; bool ai = true; std::string name; };
    struct Store { Vec2 p; float a = 0; int b = -1; std::string name; int sign = 0; };       // sign: of its trade, in neon
    struct Awning { Vec2 p; float a = 0, len = 0, d = 0; int b = -1; Color col; std::string name; };
    struct Door { Vec2 p, n; };                              // n points out of the house
    struct Mark { std::string k; std::vector<Vec2> pts; float w = 0; };
    struct Crossing { Vec2 p, u; float w = 0, d = 0; };      // stop lines: d 0
    struct Prop { std::string kind; Vec2 p; float h = 0; int edge = -1, node = -1; };      // signals: whom they stop, and where
    struct Place { Vec3 pos; std::string title, type; };
    struct Icon { Vec3 pos; std::string kind, title; };
    struct Parking { float x = 0, z = 0, h = 0; std::string title; };
    struct Ramp { Vec2 p, d; float len = 0, wid = 0, h = 0; std::string title; };
    struct Structure { std::string kind, name; Vec2 xz; float yaw = 0; Vec3 size; };
    struct Berth { Vec2 p; float h = 0; };
    struct Runway { Vec2 p; float h = 0, len = 0, w = 0; };
    struct Skyrail { std::vector<Vec2> line, pillars; std::vector<Store> stations; float deck_y = 0, deck_w = 0, pillar_r = 0; };

    Vec2 origin, size_m;
    std::vector<Vec2> nodes;
    std::vector<Edge> edges;
    std::vector<Lot> lots, car_parks;                        // car parks: rows of stalls along w
    std::vector<Store> stores;
    std::vector<Awning> awnings;
    std::vector<Door> doors;
    std::vector<Mark> marks;
    std::vector<Crossing> cross, stop;
    std::vector<Vec2> manholes;
    std::vector<std::vector<Vec2>> rails, fences, ped_paths;
    std::vector<Prop> props;
    std::vector<Place> spawns, items, br;
    std::vector<Vec3> pickups_pos, zombie_pts;
    std::vector<Special> specials;
    std::vector<Icon> icons;
    std::vector<Parking> park_spots;
    std::vector<Ramp> ramps;
    std::vector<Structure> structures;
    std::vector<Berth> berths;
    Runway runway;
    Skyrail skyrail;
    Vec3 start_pos, respawn, helipad, elevator_down, elevator_up;
    float start_h = 0, hotel_top = 0;

    static std::vector<Crossing> crossings(const Json& list);
    bool load();                                             // false, with a warning that names the file
};
