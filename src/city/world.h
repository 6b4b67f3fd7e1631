#pragma once
#include "city/layout.h"

#include "core/constants.h"
#include "core/kit.h"

#include "platform/body.h"
#include "platform/geometry.h"
#include "platform/random.h"

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class Task;

// The city: ground, streets, houses and sea, and every question that the game asks about a place.
// Plan points are (x, z).
class World : public Node {
public:
    // The grid of 1 m cells; row by row, cell (i, j) begins at (OX + i, OZ + j).
    static constexpr int OX = -728, OZ = -840, FW = 1456, FH = 1680;
    enum Flags : uint8_t { F_WALK = 1, F_ROAD = 2, F_SAND = 4, F_WATER = 8, F_BLDG = 16, F_PAVED = 32, F_GRASS = 64 };
    static constexpr float QUAY_TOP = C::SEA_Y + 0.85f;
    std::vector<uint8_t> flags;
    std::vector<float> heights;                     // 728 x 840 samples, 2 m apart; the sea's bed under water
    std::map<int, float> quay_h;                    // by cell: tops of quays and footbridges above the heights

    // The plan, and lists that the game may change. Their order is part of saved games.
    Layout L;
    std::vector<Vec2> nodes;
    std::vector<float> node_r;                      // m: the junction's radius
    std::vector<std::vector<int>> adj;              // edges at each node
    std::vector<Layout::Edge> edges;
    std::vector<std::vector<Vec2>> ped_paths;       // closed walks
    std::vector<Layout::Place> spawns, items, br_centres;
    std::vector<SpecialPlace> specials;
    std::vector<Layout::Icon> icons;
    std::vector<Layout::Parking> park_spots;
    std::vector<Layout::Ramp> ramps;
    std::vector<Vec3> pickups_pos, zombie_pts;
    std::vector<std::pair<std::string, Vec2>> district_labels;
    Vec3 start_pos, respawn, helipad, elevator_down, elevator_up;
    float start_h = 0, hotel_top = 0;

    // Houses
    struct Building {
        float x = 0, z = 0, w = 0, d = 0, a = 0, h = 0;       // w along u, d along v
        Vec2 u, v;                                            // u: the way the front faces
        Color color, accent;
        bool has_accent = false;
        std::string model;                                    // "shop_row@217"; tables and captures know the part before the @
        Transform xf;
        int lot = -1;
    };
    std::vector<Building> buildings;
    struct Yard { Vec3 centre; Vec2 u, v; float w = 0, d = 0; int lot = -1; std::string tag; };
    std::vector<Yard> yard_lots;                    // lots without a house
    struct Side { std::string name; float d = 0, gf = 0, lip = 0; bool shop = false; std::vector<Vec2> runs; };
    std::map<std::string, std::vector<Side>, std::less<>> _bld_gf;                    // ground floors by model
    std::map<std::string, std::vector<std::array<float, 6>>, std::less<>> _bld_col;   // x, z, w, d, solid from and to, by model

    // What the dressing notes down for others
    std::vector<std::pair<Vec3, Vec3>> shop_samples;          // 2 m above a shop front, and the way out of it
    std::vector<Vec2> palm_pts;
    std::vector<Layout::Prop> more_props;           // things that break, beside those of the plan: Breakables::plant
    std::map<std::string, std::pair<Vec3, Vec3>> r9_pts;      // "bus", "lifeguard": one to look at, and where it faces
    std::vector<Vec3> lg_pts, street_furn_pts;      // towers of the lifeguards; bus stops and phone booths
    std::shared_ptr<class Dresser> dresser;         // where there is room, while the passes run: dressing/dresser.h

    Batcher batch;
    Random rng{1986};
    Vec2 terrazzo_sun;                             // the middle of the picture in the first square
    std::shared_ptr<Material> ground_mat;           // streets, pavements, lawns and sand, by the picture of the ground
    std::shared_ptr<Material> facade_mat;           // walls of houses

    // Building it: world_build.cpp. Both are false when the city can't stand without a file that is missing or broken.
    bool load();                                    // plan, grids and tables alone
    bool _build_procedural(const std::function<void()>& save = {});       // all of it; `save` is called when all that a file can keep stands
    Task _adopt_restored();                         // after load(), when the saved nodes have come back
    void step(float dt) override;
    void leaving() override;
    struct Pass { const char* name; void (*apply)(World&); };
    static std::vector<Pass> passes;                // what furnishes it before it is saved, in this order

    // What is here? world_ground.cpp
    uint8_t flag(float x, float z) const;           // outside the grid: water
    bool is_walkable(float x, float z) const { return flag(x, z) & F_WALK; }
    bool is_road(float x, float z) const { return flag(x, z) & F_ROAD; }
    bool is_sand(float x, float z) const { return flag(x, z) & F_SAND; }
    bool is_water(float x, float z) const { return flag(x, z) & F_WATER; }
    bool in_block(float x, float z) const { return flag(x, z) & F_BLDG; }
    static bool in_bounds(float x, float z);
    float terrain_h(float x, float z) const;
    float ground_base(float x, float z) const;      // with ramps, quays and the paving at kerbs: where things stand
    static float ramp_curve(float u);
    struct OnRamp { int i = -1; float u = 0; Vec2 d; float h = 0, len = 0; explicit operator bool() const { return i >= 0; } };
    OnRamp ramp_at(float x, float z, float pad = 0) const;
    bool in_ramp_lane(float x, float z, float pad = 3) const;
    float sea_dist(float x, float z) const;
    float lift_at(float x, float z) const;          // top of a house's plinth
    Vec3 free_ground(Vec3 point, float radius = 10, bool roads = false) const;
    std::string district_at(float x, float z) const;
    bool los(Vec2 a, Vec2 b) const;                 // no house between them
    bool hides(Vec3 eye, Vec3 at) const;            // a wall between them, not just the border of a lot
    static bool is_terrain(const Body* body, const Shape* shape);         // the ground itself, not something on it
    static bool is_terrain(const Hit& hit) { return is_terrain(hit.body, hit.shape); }

    // Streets: world_roads.cpp. A lane is an edge driven in direction 0 (a to b) or 1.
    int nearest_node(Vec2 point) const;
    int edge_between(int a, int b) const;
    float edge_angle_at(int edge, int node) const;
    const std::vector<float>& graph_dist(int target) const;
    std::vector<int> graph_path(int a, int b) const;
    float lane_offset(int edge) const;
    int lane_end_node(int edge, int dir) const { return dir == 0 ? edges[edge].b : edges[edge].a; }
    const std::vector<Vec2>& lane(int edge, int dir) const;
    struct Lane { int edge = -1, dir = 0, at = 0; explicit operator bool() const { return edge >= 0; } };
    Lane next_lane(int edge, int dir);
    Lane random_lane(Vec2 centre, float least, float most, int tries = 60);
    static std::vector<Vec2> turn_curve(const std::vector<Vec2>& a, const std::vector<Vec2>& b);
    float road_edge_dist(float x, float z) const;   // negative on the carriageway
    bool on_road(float x, float z) const;

    // Walls: world_facades.cpp
    bool _bld_hit(Vec2 point, int skip = -1) const;
    bool _facade_ok(float x, float z, float a) const;
    float _facade_off(float x, float z, float a) const;
    struct Wall {
        int bi = -1; std::string side; float gap = 0; Vec2 base, n, t; float u = 0; std::vector<Vec2> runs;
        int run = -1; float rd = 0, gf = 0; bool shop = false; std::string model; float y = 0;
        explicit operator bool() const { return bi >= 0; }
    };
    Wall shop_wall(float x, float z, float a) const;

    // What stands still: one body for each 128 m cell
    Body* _body(Vec3 point);
    Shape* _shape(Vec3 point, const Solid& solid, const Transform& at);       // at: seen from that body
    void _stand(std::string_view name, const Solid& solid, const Transform& place);        // the same by its place in the world

    // For meshes made here: world_meshes.cpp
    static bool _cw(Vec3 a, Vec3 b, Vec3 c, Vec3 want);       // these corners face that way
    static void _quad(Surface& into, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 normal, float u = 1);
    static void _tbox(Surface& into, Vec3 centre, Vec3 a, Vec3 b, float half_a, float half_height, float half_b, Color color);
    static void _pad(Surface& into, Vec3 centre, Vec3 u, Vec3 v, float w, float d, float height, Color color);
    Visual* _show(const std::string& name, Surface surface, std::shared_ptr<Material> material);     // null: nothing in it
    // What lies flat all over the city, in squares of `size` that are drawn up to `to` metres; says how many.
    int _show_pieces(const std::string& name, Node* parent, const Surface& all, const std::shared_ptr<Material>& material, float size, float to,
                     Visual::Shadow shadow = Visual::NONE);

private:
    // In the order of building
    bool _read_files();
    void _gather_graph(), _gather_places(), _gather_quays(), _gather_buildings();
    void _terrain(), _ocean(), _quay(), _buildings(), _bld3d(), _scenery(), _hotel();   // world_terrain.cpp, world_quays.cpp, world_houses.cpp
    std::vector<float> _ground_without_shores() const;
    float _room_behind(Vec2 shore, Vec2 out) const;
    bool _beach_at(Vec2 end_of_a_quay) const;
    void _finish();
    auto _noted();                                            // what the passes may add to or change: saved with the city
    void _find_house_cells(), _show_houses(Vec3 eye), _hide_behind_houses(), _hang_awnings();

    struct Shore { std::vector<Vec2> line, out; };            // out: towards the water, one for each point
    std::vector<Shore> _shores;                               // quays and the sides of bridges
    std::map<std::string, float, std::less<>> _roofs;         // m, by model
    struct HouseCell { Box ground; Handle<Node> houses, far; };
    std::vector<HouseCell> _house_cells_far;                  // see world_houses.cpp

    std::vector<int> _houses_near(Vec2 point) const;          // within two cells of 32 m

    struct RoadSide { Vec2 a, b; float half; };
    mutable std::map<std::pair<int, int>, std::vector<RoadSide>> _road_sides;         // by 32 m cells
    mutable std::map<std::pair<int, int>, std::vector<int>> _house_cells;             // by 32 m cells
    mutable std::map<std::pair<int, int>, std::vector<Vec2>> _lanes;
    mutable std::map<int, std::vector<float>> _distances;
    std::map<std::pair<int, int>, Handle<Body>> _bodies;
};
