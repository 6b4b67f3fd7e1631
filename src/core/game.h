#pragma once
#include "platform/node.h"

#include <string>
#include <vector>

class Boom; class Car; class CityLife; class FX; class Hud; class Light; class Material; class ModeBase; class Ped; class Player; class World;

class CarHarm; class Crime; class Death; class DrawRange; class Fleet; class Garages; class Pace; class Pickups; class Police; class Population;
class Projectiles; class Traffic;

struct SpecialPlace;

// The root of the running game. It owns the city, the player and everything that lives while a game runs, and whoever
// needs one of them holds a Game* and asks it. What happens by which rule stands in src/rules/.
class Game : public Node {
public:
    Game();

    // Its rules. They are always there, in the arena and in pictures too; one that has no say is silent.
    Traffic& traffic;                  // cars on the road, and who is in whose way
    Population& population;            // people in the street
    Fleet& fleet;                      // vehicles that wait in places of their own
    Projectiles& projectiles;          // rockets and thrown things
    CarHarm& car_harm;                 // whom cars hit, and what becomes of burning ones
    Crime& crime;                      // wanted stars
    Police& police;                    // who comes for them
    Death& death;                      // the player's, and the hospital
    Pickups& pickups;                  // cash, things to take, shops
    Garages& garages;                  // repairs and new paint

    // How much of it is drawn, and how fast
    DrawRange& draw_range;             // how far things are seen
    Pace& pace;                        // lowers the quality of whoever plays on a slow machine

    // What it owns. A pointer may be null; then the step that needs it is skipped.
    World* world = nullptr;
    Player* player = nullptr;
    Hud* hud = nullptr;
    FX* fx = nullptr;
    Boom* boom = nullptr;
    CityLife* city = nullptr;          // the clock
    Light* sun = nullptr;
    std::string mode = "free";         // "free" or "br"
    ModeBase* mode_node = nullptr;     // only in "br"

    // Who is here. Everybody who makes a car or a person adds it below the game and to its list.
    std::vector<Handle<Car>> cars;
    std::vector<Handle<Ped>> peds;     // everybody but the player, living and dead

    // The state of the run
    bool started = false;              // gates input, rules, people and gulls
    float t = 0;                       // s of scene time
    int quality = 2;                   // 0 Low to 3 Ultra, 4 Custom
    int forced_quality = -1;           // asked for with --q=, whatever the settings say; -1: nothing was
    float mouse_sens = 0.0028f;        // rad a pixel
    double last_mouse = -10, cap_req_t = -10;    // s on the true clock: it was moved; a click asked for it
    Handle<Node> pause_layer;
    bool shot_mode = false, shot_freeze = false;             // a picture is taken; and nothing moves in it
    float tod_arg = -1;                // hour asked for with --tod=

    // The frame: game/frame.cpp. Keys: game/keys.cpp
    void entered() override, step(float dt) override;
    bool hear_first(const Event& event) override, hear(const Event& event) override;

    // Settings: game/apply_settings.cpp
    std::string quality_name() const;
    void apply_quality(int preset);
    void apply_settings();

    // The pause menu, and the ways out: game/pause.cpp
    void open_pause();
    void restart_mode(), to_menu();

    // Who is where: rules/queries.cpp
    Vec3 player_world_pos() const;     // of what he drives, while he drives
    bool player_on_foot() const;
    bool nav_los(Vec2 a, Vec2 b) const;          // nothing built between them
    const SpecialPlace* _nearest_special(std::string_view type, Vec3 to) const;        // by its door; null without one

    // What is prepared before it is seen: game/preload.cpp, game/warm_up.cpp
    static std::vector<std::string> preload_paths();
    static std::string _warm_mat_key(const Material* material);          // alike for materials that the card draws alike
};
