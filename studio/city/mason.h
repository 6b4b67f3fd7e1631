#pragma once
#include "studio/city/house.h"
#include "studio/city/lettering.h"
#include "studio/city/shaper.h"

// The tools that all houses share: walls with windows set into them, roofs, balconies, neon. What the game must know of the
// house goes into `notes` on the way.

struct Opening {
    float width, low, high;                          // m; in the middle of its bay, heights above the floor
    int layer;
    float deep = 0.22f;                              // how far the glass sits behind the wall
    int panes = 1;                                   // side by side in one frame
};

enum Gable { STRAIGHT, STEPPED, ROUND };

struct Storeys { float ground, each; int count; float top() const { return ground + each * float(count); } };

class Mason : public Shaper {
public:
    const Lot& lot;
    HouseNotes& notes;
    Color wall_color, trim_color, neon_color;
    int wall_layer = STUCCO;
    float porch = 0;                                 // m at the front that people can walk into, under a roof

    Mason(gltf::Model& model, std::string_view name, const Lot& lot, HouseNotes& notes);

    float x() const { return lot.width / 2; }        // half the front
    float z() const { return lot.depth / 2; }        // the front stands there
    float luck(int what) const;                      // 0 to 1, the same for this house every time
    Storeys storeys(float ground, float each, float parapet) const;      // so that the roof's edge is as high as the plan has it

    Mason& wall(float open = 1);
    Mason& trim(float open = 1);

    // A straight wall from a to b (outside on the right), all floors at once. `first` numbers its windows.
    void windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, Opening opening, int first, float open = 1);
    // The same wall in one rectangle whose picture holds wall and window: for far versions and backyards.
    void flat_windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, int layer, int first, int row = 0);
    static Opening town_opening(float bay, float storey);    // as in the picture TOWN_FAR
    void plain(Vec2 a, Vec2 b, float from, float to, float open = 1);
    // A long wall without windows: a painted base, pilasters, and an advert high up where many people see it.
    void low_wall(Vec2 a, Vec2 b, float top, bool far);      // the ground floor beside and behind a house; with windows where people see it
    void back_wall(Vec2 a, Vec2 b, float top, bool far);     // all of such a side
    void long_wall(Vec2 a, Vec2 b, float top, bool far);
    void pieced(Vec2 a, Vec2 b, float from, float to, int set, float each, int first, int row = 0);   // a blank wall with what its set has, some `each` m wide
    int side_of(Vec2 a, Vec2 b) const;
    bool on_a_lane(Vec2 a, Vec2 b) const;            // the next house stands so near that whoever passes has this wall before his eyes
    void lane_wall(Vec2 a, Vec2 b, float top);       // there doors, pipes and flower boxes are built, not painted
    void mural(Vec2 a, Vec2 b, float foot, float high, int which);   // in the middle of that wall
    void advert(Vec2 a, Vec2 b, float foot, float high);     // painted on a wall that people see from afar
    void ribbon(const Path& curve, float foot, float storey, int floors, Opening opening, int first);

    // A whole box of a house above its ground floor: windows towards the street, painted ones at the sides and behind.
    // Between the houses the ground floor is a blank wall.
    void body(const Storeys& s, bool far, float bay, Opening opening, int flat_layer);
    void cornice(float y, float out, float high);
    // The ground floor towards the street
    void shops(float from, float to, float height, bool far);
    void shop_front(const Shop& shop, float from, float to, float height);
    void shops(float height, bool far);              // all along the front, and their light on the sidewalk
    void far_shop(const Shop& shop, float from, float to, float height);
    void gable(Gable kind, float middle, float half, float y, bool far);     // over the roof's front edge
    void roof_cover(const Path& outline, float y);
    void flat_roof(const Path& outline, float top, float parapet, bool far);
    void roof_board(float y, const Shop& shop, float width, bool far);   // neon that stands on the front edge
    void shop_sign(const Shop& shop, Vec3 middle, float width, bool far);    // what it sells, in neon; half as high as wide
    void note_roof(float y, float inset);            // where the game may put tanks, antennas and billboards
    void solid(Vec2 low, Vec2 high, float to, float from = 0) { notes.blocks.push_back({(low + high) / 2, high - low, to, from}); }
    void solid_slope(Vec2 half, Vec2 ridge, float low, float high, bool round = false);      // a roof, in steps that one can climb
    bool in_view(Vec2 a, Vec2 b) const;              // a street or a square lies before that wall
    float round_the_corner(int side, float height, bool far);    // the shop goes on there, if people see it; m of the side that it takes
    void balcony(float from, float to, float y, float deep, bool solid);

    void neon(const Path& path, float out, float y, float thick, bool closed, bool lamps = true);
    void letters(const Lines& lines, Vec3 origin, float yaw, Color c, float thick = 0.07f, bool from_behind = true);     // free tubes
    void name(const std::string& text, Vec2 at, float high, float width, Color c, float thick, bool far, float out = 0.1f);     // before the front
    void board(Vec3 middle, float yaw, float width, int picture, int glow = 255, float height = 0);      // 2:1, or of that height
    void light(Vec3 at, Color c, float energy) { notes.lights.push_back({at, c, energy}); }

private:
    void _machines(float y, bool far);               // a tank on the hut; beside it what cools a large house
    Vec2 _hut{0, -1000};                             // on the roof; nothing else stands there
};

constexpr const char* FRONT_ALONE = "xXyYz";         // faces that a box seen from afar can do without
int bays(float wall, float each);                    // as many as fit, at least one
constexpr Color WARM{1, 0.82f, 0.56f};               // light bulbs
