#pragma once
#include "platform/body.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Car; struct CharacterOpts; class Game; class Humanoid; class PedRoute; class World;

// Everybody on foot but the player. He walks round his block, minds cars and other people, and decides what harm and fright
// do to him. Police, gangs and rivals are made of the same and have steps of their own.
//
//   ped.cpp        what he is made of, and the order of one step: start reading here
//   ped_walk.cpp   along the pavement, and round what stands there       ped_life.cpp    what he does there: acts, roles, chats
//   ped_traffic.cpp  cars: he waits, walks round them, jumps aside       ped_temper.cpp  insults, rage, street fights
//   ped_harm.cpp   blows, bullets, cars; falls and getting up            ped_death.cpp   how he dies, and lies
class Ped : public Node {
public:
    static std::vector<Handle<Ped>> ALL;         // whom setup() has made, in that order

    // Set up by setup(), or by hand by whoever puts somebody on foot
    Humanoid* hum = nullptr;
    World* world = nullptr;
    std::vector<Vec2> path;                      // a closed walk: x, z
    int idx = 0;                                 // the point that he walks to
    float heading = 0;                           // rad
    float spd = 1.3f, base_spd = 1.3f;           // m/s: now, and when nothing is the matter
    float ht = 1.75f;                            // m

    // His state. All times are s left, unless they say otherwise.
    float hp = 40;
    bool dead = false;
    float dead_t = 0;                            // s since then
    float flee = 0, pause_t = 0, pause_in = 10;
    float look_yaw = 0;                          // rad: where he looks in a pause
    float car_cd = 0;                            // until a car can hit him again
    bool police = false, hostile = false, mission = false;     // whom a player has reason to aim at

    // Struck: ped_harm.cpp
    float stun_t = 0, down_t = 0, rag_up_t = 0;
    Vec3 kv;                                     // m/s: knocked back
    float air_y = 0, air_v = 0;                  // m above the ground when a blow has lifted him; m/s
    bool juggle = false;
    Vec3 knock;                                  // m/s: how his body slides on
    bool brawling() const { return stun_t > 0 || down_t > 0 || air_y > 0.01f; }
    bool airborne() const { return air_y > 0.25f && !dead; }

    // What he does in the street: ped_life.cpp, ped_temper.cpp
    bool civ = false, jogger = false, cashed = false, arguing = false;
    std::string act, street_role;
    float act_t = 0, aim_t = 0, react_cd = 0, fight_t = 0, fight_cd = 0, aggro_t = 0, insult_t = 0, chat_cd = 8;
    Vec3 threat;
    Handle<Ped> chat_with;
    Handle<Node> foe, last_hurt_by;              // the player or a person

    Ped* setup(World* world, const std::vector<Vec2>& path, int start, bool female, const CharacterOpts& opts);
    void respawn(const std::vector<Vec2>& path);             // back to life on another walk
    static const std::vector<std::string>& crowd_pool(std::string_view district, bool female);           // kinds, one may be there twice

    // What others do to him. Each kind of person has answers of its own.
    // dir: where the blow drives the body; kind: light, heavy, launch, juggle, sweep, finisher, slam; up: m/s
    virtual void brawl_hit(float damage, Vec3 dir, std::string_view kind, float push = 1, float up = 0);
    virtual void scare(Vec3 from, bool forced = false);
    // push: how hard, 0 for flames; zone: "head", "leg" and so on, if one was met
    virtual void hit(float damage, Vec3 dir, float push = 2.5f, std::string_view zone = "", bool heavy = false);
    virtual void car_hit(float damage, Vec3 launch);
    void step(float dt) override;

protected:
    Game* _game() const;                         // whose child he is; null elsewhere
};
