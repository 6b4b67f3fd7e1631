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

// Who a shot or a blow has met, and where.
struct PersonHit {
    Ped* ped = nullptr;
    float t = 0;                       // m along the ray
    std::string zone;                  // head, neck, upper, lower, pelvis, arm, leg
    Vec3 pos;
    bool surface_first = false;        // something solid lies in front of the person
    explicit operator bool() const { return ped; }
};

// The root of the running game. It owns the city, the player and everything that lives while a game runs, and whoever
// needs one of them holds a Game* and asks it. Any member may be null; then the step that needs it is skipped.
//
// The start, the frame, settings and the pause menu are in core/game*.cpp; the rules that it applies while the game runs
// (people and cars around the player, shots, crime, police, pickups, death) have a room each in src/rules/.
class Game : public Node {
public:
    // What it owns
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

    // Crime, police, death (rules/)
    float heat = 0, crime_t = 0, lvl_t = 999;
    int wanted = 0;
    float police_cd = 0, army_cd = 0, wasted_t = 0, busted_t = 0, player_car_cd = 0, garage_cd = 0;
    int mission_stage = 0;             // 0 helipad open, 1 stash hunt, 2 done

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
    int sim_frames = 0;
    std::string car_test;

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
    bool nav_los(Vec2 a, Vec2 b) const;

    // Shots and blows: rules/shots.cpp, rules/melee.cpp
    PersonHit ray_bodies(Vec3 from, Vec3 dir, float reach, const Ped* skip = nullptr);
    void on_shot(Player* shooter, Vec3 from, Vec3 to, const Hit& surface, float damage, const PersonHit& person = {},
                 int passed = 0, Vec3 dir = {});
    void kill_cam(Node* victim);
    void melee(Player* who, float damage, bool finisher = false);
    void throw_item(Player* who, const std::string& kind);     // "grenade", "molotov"
    void fire_rocket(Node* shooter, Vec3 from, Vec3 dir, float power = 1.2f, float speed = 75);
    struct Rocket { Handle<Node> node; Vec3 dir; float age = 0; Handle<Node> shooter; float power = 1.2f, speed = 75; };
    std::vector<Rocket> rockets;

    // Vehicles: rules/traffic.cpp, rules/car_entry.cpp, rules/car_harm.cpp
    bool obstacle_ahead(Car* asking, Vec3 from, Vec3 dir, float reach);
    Car* at_bumper(const Car& asking, float ahead);            // whom it touches within so many m; null: nobody
    bool try_enter_car();
    void eject_all(Car* car, const std::string& manner);
    void on_crash(Car* car, float impact), on_car_fire(Car* car), on_car_drowned(Car* car);
    void _remove_car(Car* car);
    long _defer_ai = 0;                // traffic cars still to come, one a frame
    Car* _add_car(Vec3 at, float heading, Color paint, const std::string& mode, const std::string& kind);    // an empty kind: chosen by the place

    // Crime, death: rules/crime.cpp, rules/death.cpp
    void add_crime(float amount, int least_level = 0, bool instant = false);
    void wasted();

    // What lies about: rules/pickups.cpp
    void _drop_cash(Vec3 at);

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

    // rules/
    void _spawn_cars(), _apply_density(), _pump_deferred_spawns(), _stream(float dt), _ob_build();
    std::vector<Vec3> _defer_park;     // x, heading, z of cars still to be parked
    float stream_cd = 0;
    int64_t _ob_frame = -1;
    std::map<std::pair<int, int>, std::vector<Car*>> _ob_cars;           // by 24 m cells, of this tick
    std::map<std::pair<int, int>, std::vector<Ped*>> _ob_peds;
    void _shot_through(Player* shooter, Vec3 at, Vec3 dir, Vec3 old_to, float damage, int passed);
    void _rockets_update(float dt);
    void _live_and_die(float dt);      // death, the hospital, slow healing
    void _run_over(float dt);          // by a car
    void _sim_tick();
    void _car_test_step(float dt);     // diagnostics/test_drive.cpp
    struct TestDrive;
    std::shared_ptr<TestDrive> _ct;
    int _sim_n = 0, _sim_slow = 0;
    int64_t _sim_last = 0;             // us
    float _sim_max_ms = 0;
};
