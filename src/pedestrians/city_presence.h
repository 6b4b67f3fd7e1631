#pragma once
#include "platform/node.h"

#include <functional>
#include <map>

class Camera;
class Game;
class Ped;
class World;

// How many people the city carries, and where they turn up: on pavements near the player, near shops and the sea, and never
// before his eyes. The numbers come from data/city_presence_t358.json.
namespace city_presence_t358 {
    struct Numbers { int base = 90, max = 90, near_full_rate = 24, birds = 10, initial_near_target = 24; };      // people, people, people, gulls, people
    struct Budget {
        std::map<std::string, Numbers, std::less<>> profiles;          // by machine: android, mobile, web, native
        int seed = 3580;
        float spawn_radius = 140, spawn_min_spacing = 5, full_rate_distance = 45;      // m
    };
    const Budget& cfg();                         // one warning, and sensible numbers, when the file is missing or broken
    std::string profile();
    const Numbers& own_profile();
    int budget();                                // people, by the settings and the pace of the picture

    bool _off_camera(const Camera* camera, Vec3 point);
    bool unseen(const World& world, const Camera* camera, Vec3 foot);         // behind the camera, behind a house, or too far to be drawn
    constexpr float FADED = 125, FADE = 15;      // m from which nobody is drawn, and over which people fade in

    // A place on a pavement for somebody.
    struct Slot {
        const std::vector<Vec2>* path = nullptr;
        int start = 0;                           // the walk's point that begins the stretch
        Vec3 pos;
        Vec2 tangent;
        float score = 0;                         // lower is better
        bool near = false, coast = false;        // within 55 m; within 40 m of the sea
        float shop_distance = -1;                // m, at most 55; -1: not asked
        int looked_at = 0, tried = 0;            // places until this one was found; those of them where it was felt for room
    };
    // What people carry with them for whoever wonders why they are there: the marks "presence_spawn_provenance" and "last_presence_recycle".
    struct Provenance { Vec3 position; float shop_distance; bool coast; };
    struct Recycled { int candidate_checks, physics_candidates; bool off_camera = true; };
    using People = std::vector<Handle<Ped>>;
    std::vector<Slot> plan(World& world, Vec3 centre, int limit, const People& there = {}, const Camera* camera = nullptr);
    void place(Ped& person, const Slot& slot);

    // The player's way: where he is, where he looks or drives, how fast.
    struct Stroll {
        Vec3 at, ahead;
        float pace = 0;
        const std::vector<Vec2>* walk = nullptr;             // the pavement that he is on
    };
    const std::vector<Vec2>* pavement_of(const World& world, Vec3 at);       // null: he is on none
    float missed(const World& world, const Stroll& stroll, Vec3 at);          // how little somebody there adds to what the player will see; about m
    int too_many(const People& there, Vec3 at);  // people above those that fit into one part of a street; negative: there is room

    // The best places that nobody sees, for people who were left behind: first those that the player comes to.
    std::vector<Slot> openings(World& world, const Stroll& stroll, const Camera* camera, const People& there, int count);
    void recycle(Ped& person, const Slot& slot, const World& world, const Camera* camera, const Stroll& stroll);
}

// Twice a second it tells the nearest people to decide in every frame what they do; all others do so eight times a second.
class DynamicCityPresenceT358 : public Node {
public:
    Game* game = nullptr;
    float lod_timer = 0;                         // s
    void setup(Game* game);
    void step(float dt) override;
};
