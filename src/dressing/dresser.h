#pragma once
#include "platform/body.h"
#include "platform/material.h"
#include "platform/mesh.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class World;
struct SpecialPlace;

// What all passes that furnish the city share: where there is room for a thing, what stands there already, and how many of
// each kind every district has got. World::dresser is there from the first pass to the last.
//
//   if (const Dresser::Foot foot{p, heading, {1.6f, 0.6f}}; dresser.room(foot)) dresser.stand("Bench", foot, 0.8f, 110);
class Dresser {
public:
    explicit Dresser(World& world);

    struct Foot {                                // a thing's place on the plan
        Vec2 at;
        float heading = 0;
        Vec2 size;                               // m across and along its heading
        bool covers(Vec2 p) const;
    };

    // May a solid thing stand there? Its ground is all but level and can be walked on; it is on no carriageway, in no house and in no
    // other thing, and leaves walks, doors, run-ups and the places of people, cars and finds free.
    bool room(const Foot& foot) const { return !why_not(foot); }
    const char* why_not(const Foot& foot, bool walked_over = false, bool on_tarmac = false) const;       // null: it may; walked over: no walk minds it
    Transform on_ground(const Foot& foot) const;                 // where its model stands: no corner hangs in the air

    // Solid things. They are drawn by the city's batcher, keep others off, and stop people and cars.
    bool stand(std::string_view model, const Foot& foot, float height, float range, float scale = 1);          // where there is room
    void solid(std::string_view kind, const Transform& at, Vec3 size, float from = 0);       // a box of what a pass draws by itself
    void solid_as_seen(std::string_view model, const Transform& at, Vec3 size);              // one can get in where the model is open
    void plant(std::string_view kind, const Foot& foot);         // a thing that breaks: effects/breakables_kinds.h
    void keep_free(const Foot& foot) { _note(_kept, foot); }     // for what stands in the air, or comes later
    void open_walk(const std::vector<Vec2>& path);               // a closed one
    void light(Vec3 at, Color color, float energy, float range);
    void lantern(Vec3 foot);                                     // a white globe on a pole, lit by night
    void count(std::string_view kind, Vec2 at) { ++_counts[std::string(kind)][_district(at)]; }

    // The questions one by one, for things that aren't solid or stand elsewhere
    bool _ped_clear(float x, float z, float radius) const;       // no walk passes nearer
    bool _grass_ok(float x, float z) const;
    bool taken(const Foot& foot) const;                          // by a thing that stands
    static Basis _face(Vec3 dir);                                // z that way, y up

    // A mesh of coloured boxes: {middle, size, colour}, and the way of its z if it slants
    struct Piece { Vec3 at, size; Color color; Vec3 along{0, 0, 1}; };
    std::shared_ptr<Mesh> boxes(const std::vector<Piece>& pieces) const;
    std::shared_ptr<Material> _vc_mat;                           // shows the colours of the corners

    // 0 to n - 1 without any order, so that no district uses up what there is: each time the same.
    static std::vector<int> mixed(int n);
    struct Standing { std::string kind; Solid solid; Transform at; };
    const std::vector<Standing>& standing() const { return _solids; }            // all that passes have made solid
    void finish();                                               // makes all solid, and tells what each district got
    int nudged = 0, no_place = 0;                                // of what the plan sets by hand: moved aside a little; left out

    // tallies.cpp
    std::string tally(std::string_view pass);                    // what it has made, to be asked after each one
    void tell_tools() const;                                     // once all is built

private:
    using Cells = std::map<std::pair<int, int>, std::vector<Foot>>;
    struct Step { Vec2 a, b; };

    static void _note(Cells& cells, const Foot& foot);
    static bool _meets(const Cells& cells, const Foot& foot, float apart);
    const std::string& _district(Vec2 at);
    void _keep_drive_free(const SpecialPlace& garage);
    void _claim(std::string_view kind, const Foot& foot, bool too_tall_to_step_on);
    int _made(std::string_view kind) const;

    World& world;
    Cells _standing, _kept;
    std::map<std::pair<int, int>, std::vector<Step>> _walks;
    std::map<std::string, std::map<std::string, int>, std::less<>> _counts;      // by kind and district
    std::map<std::string, int, std::less<>> _told;               // by kind, when a pass was last asked for
    std::map<std::pair<int, int>, std::string> _districts;
    std::vector<Standing> _solids;
};
