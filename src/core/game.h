#pragma once
#include "city/layout.h"

#include "platform/body.h"
#include "platform/task.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct Air; class Boom; class Camera; class Car; class CityLife; class Collectibles; struct CostProfile; class FX; class Hud;
class Light; class LoadingScreen; class Material; class Missions; class ModeBase; class Ped; class Player; class Sfx; class SideJobs; class Voice; class World; class Image; struct Font;

class CarHarm; class Crime; class Death; class Projectiles; class Traffic;

// The root of the running game. It owns the city, the player and everything that lives while a game runs, and whoever
// needs one of them holds a Game* and asks it.
class Game : public Node {
public:
    Game();

    // Its rules, each in src/rules/. They are always there, in the arena and in pictures too; one that has no say is silent.
    Traffic& traffic;                  // cars on the road, and who is in whose way
    Projectiles& projectiles;          // rockets and thrown things
    CarHarm& car_harm;                 // whom cars hit
    Crime& crime;                      // wanted stars
    Death& death;                      // the player's, and the hospital

    // What it owns. A pointer may be null; then the step that needs it is skipped.
    World* world = nullptr;
    Player* player = nullptr;
    Hud* hud = nullptr;
    FX* fx = nullptr;
    Sfx* sfx = nullptr;
    Boom* boom = nullptr;
    CityLife* city = nullptr;
    Air* env = nullptr;                // light from all around, fog, tones, the sky
    Light* sun = nullptr;
    Missions* missions = nullptr;
    Collectibles* collect = nullptr;
    SideJobs* jobs = nullptr;
    std::string mode = "free";         // "free" or "br"
    ModeBase* mode_node = nullptr;     // only in "br"

    // Who is here. Every list is shared: activities, police and the arena add to them and take from them.
    std::vector<Handle<Car>> cars, police;                     // police units are in both
    std::vector<Handle<Ped>> peds;                             // everybody but the player, living and dead
    struct Pickup { Vec3 pos; int val = 0; Handle<Node> node; bool small = false; };
    std::vector<Pickup> pickups;                               // cash
    struct Item { Vec3 pos; std::string type, title; Handle<Node> node; float t = 0; };
    std::vector<Item> items;                                   // t > 0: s until it lies there again

    // The state of the run
    bool started = false;              // gates input, rules, people and gulls
    float t = 0;                       // s of scene time
    int quality = 2;                   // 0 Low to 3 Ultra, 4 Custom
    float auto_q_t = 0;                // s: no automatic lowering of the quality until then
    float mouse_sens = 0.0028f;        // rad a pixel
    double last_mouse = -10, cap_req_t = -10;                  // s on the true clock: last look, last wish to capture the mouse
    Handle<Node> pause_layer;
    Handle<LoadingScreen> load_bar;    // none in captures
    Font* bfont = nullptr;             // of everything that is written over the game
    std::string prompt;                // what the player could do here, "E – take the elevator"
    static const char* const CAR_COLS[10];

    // Captures and self-tests (diagnostics/)
    bool shot_mode = false, shot_freeze = false;
    struct ShotArgs {
        std::string name, at, outdir;
        int frames = 40;               // the last one is saved, then the program ends
        std::vector<int> capture;      // saved on the way
    } shot_args;
    int shot_frames = 0;
    Handle<Camera> shot_cam;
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
    const Layout::Special* _nearest_special(std::string_view type, Vec3 to) const;       // by its door; null without one
    Vec3 player_world_pos() const;
    bool player_on_foot() const;

    // Getting into a vehicle: rules/car_entry.cpp
    bool try_enter_car();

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

    void _listen();                    // core/game_frame.cpp

    // core/game_settings.cpp
    void _lower_quality_when_slow();
    void _tell_pace(float dt);         // "PERF", every 5 s
    int _forced_quality = -1;          // --q=
    float _range_base = 1, _shadow_base = 110;           // of draw distances; m of the sun's shadows
    float _played = 0, _slow_time = 0, _perf_time = 0, _perf_longest = 0;
    int _slow_frames = 0, _slow_windows = 0, _perf_frames = 0;

    // core/game_pause.cpp
    void _close_pause(), _show_controls(), _open_settings(), _toggle_help();

    // diagnostics/capture.cpp
    void _shot_setup(), _shot_tick();
    bool _look_from(const std::string& view);            // false: nobody knows a view of that name
    bool _takes_itself() const;
    void _look_at_coast(std::vector<float> at);
    void _perf_dump(), _cost_step();                     // cost.cpp
    std::shared_ptr<CostProfile> _cost;
    Task _save_shot(std::string file, bool last), _take_looks(), _take_pause(), _try_settings();
    void _save_picture(const Image& picture, const std::string& file, bool last);        // last: the program ends
};
