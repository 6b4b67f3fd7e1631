#pragma once
#include "city/layout.h"

#include "platform/body.h"
#include "platform/task.h"

#include <memory>
#include <string>
#include <vector>

struct Air; class Boom; class Camera; class Car; class CityLife; struct CostProfile; class FX; class Hud; class Image; class Light; class LoadingScreen;
class Material; class ModeBase; class Ped; class Player; class Voice; class World;

class CarHarm; class Crime; class Death; class Fleet; class Garages; class Pickups; class Police; class Population; class Projectiles; class Traffic;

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
    float mouse_sens = 0.0028f;        // rad a pixel
    double last_mouse = -10;           // s on the true clock
    Handle<Node> pause_layer;
    bool shot_mode = false, shot_freeze = false;             // a picture is taken; and nothing moves in it
    float tod_arg = -1;                // hour asked for with --tod=

    // Starting, settings, pause: core/
    void entered() override;
    void step(float dt) override;
    bool hear_first(const Event& event) override, hear(const Event& event) override;
    std::string quality_name() const;
    void apply_quality(int preset);
    void apply_settings();
    void open_pause();
    void restart_mode(), to_menu();
    static std::vector<std::string> preload_paths();
    static std::string _warm_mat_key(const Material* material);          // alike for materials that the card draws alike

    // Who is where: rules/queries.cpp
    Vec3 player_world_pos() const;     // of what he drives, while he drives
    bool player_on_foot() const;
    bool nav_los(Vec2 a, Vec2 b) const;          // nothing built between them
    const Layout::Special* _nearest_special(std::string_view type, Vec3 to) const;        // by its door; null without one

private:
    // core/game_start.cpp
    Task _start_up();
    Task _warm_up();                   // core/warm_up.cpp
    void _rehearse();
    Task _take_loading_screen();       // --loadshot=
    Task _await_content();
    bool _read_options();              // false: refused, and the program ends
    Voice* _play_loading_music();      // null: none
    static void _fade_out(Voice* music);
    void _light_up();
    Task _build_world();
    void _load_set(float fraction);    // of the loading bar, which never goes back
    void _sub(const char* name);       // tells how long the step since the last one took
    int64_t _phase_began = 0, _start_began = 0;          // us
    Handle<LoadingScreen> _load_bar;   // none in captures

    void _listen();                    // core/game_frame.cpp

    // core/game_settings.cpp
    void _lower_quality_when_slow();
    void _tell_pace(float dt);         // "PERF", every 5 s
    int _forced_quality = -1;          // --q=
    float _auto_q_t = 0;               // s: no automatic lowering of the quality until then
    float _range_base = 1, _shadow_base = 110;           // of draw distances; m of the sun's shadows
    float _played = 0, _slow_time = 0, _perf_time = 0, _perf_longest = 0;
    int _slow_frames = 0, _slow_windows = 0, _perf_frames = 0;

    // core/game_pause.cpp
    void _close_pause(), _show_controls(), _open_settings(), _toggle_help();

    // diagnostics/capture.cpp
    struct ShotArgs {
        std::string name, at, outdir;
        int frames = 40;               // the last one is saved, then the program ends
        std::vector<int> capture;      // saved on the way
    } shot_args;
    int shot_frames = 0;
    Handle<Camera> shot_cam;
    void _shot_setup(), _shot_tick();
    bool _look_from(const std::string& view);            // false: nobody knows a view of that name
    bool _takes_itself() const;
    void _look_at_coast(std::vector<float> at);
    void _perf_dump(), _cost_step();                     // cost.cpp
    std::shared_ptr<CostProfile> _cost;
    Task _save_shot(std::string file, bool last), _take_looks(), _take_pause(), _try_settings();
    void _save_picture(const Image& picture, const std::string& file, bool last);        // last: the program ends
};
