#pragma once
#include "vehicles/driving.h"
#include "vehicles/way_ahead.h"

#include "platform/body.h"
#include "platform/visual.h"

#include <map>
#include <string>
#include <vector>

class CarDamage; class Cop; class Emitter; class Game; class Humanoid; class Light; class Player; class World;

// Every vehicle of the city, told apart by its kind and driven by its mode:
//
//   car.cpp            what it is made of, and the order of one step: start reading here
//   car_model.cpp      models by distance, paint, lamps       car_traffic.cpp    following lanes
//   car_seats.cpp      seats, doors, crew                     car_junctions.cpp  who goes first
//   car_driving.cpp    the player at the wheel                car_contacts.cpp   collisions
//   car_vertical.cpp   ground, ramps, suspension              car_attitude.cpp   lean, wheels, load
//   car_look_ahead.cpp what a fast car would jump over        car_smoke.cpp      tyres
//   car_flight.cpp     helicopter, plane, glider              car_boat.cpp       floating and sinking
//   car_tank.cpp       turret, guns, tracks
//   car_sleep.cpp      resting and far-away cars              car_jams.cpp       what traffic does when it is stuck
//   car_wreck.cpp      blows, bullets, fire                   car_services.cpp   police, ambulance, fire truck
//   car_damage.h       its parts, and how they come loose
class Car : public Body {
public:
    static constexpr float MAX_HP = 350, MAX_SPD = 34, CRASH_MIN = 9.5f;     // hit points; m/s
    static constexpr float BURN_TIME = 9;        // s from the first flame to the explosion
    static constexpr float DOOR_SWING = 1.18f;   // rad
    static constexpr float TANK_RELOADS = 2.6f;  // s
    static Pedals touch_in;                      // the pedals of the glass, and of scripted drives
    static bool legacy_bike_steer;               // two-wheelers steer like cars, for who compares the two
    static float draw_range;                     // m; 0: seen from everywhere
    static bool kind_dbg;                        // tells of every hit, for who looks for harm that should not be

    World* world = nullptr;
    Game* game = nullptr;

    // What it is
    std::string kind, mode = "parked";           // parked, ai, player, police, wreck
    std::string art_tier = "base";               // near, base, far
    Color paint;
    Node* model = nullptr;
    std::map<std::string, Visual*, std::less<>> wheels;
    std::vector<std::shared_ptr<Material>> paint_mats, glass_mats, lamp_mats;
    Vec2 hull{0.98f, 2.25f};                     // m: half its width and length

    // How it moves
    float heading = 0;                           // rad
    float spd = 0, lat = 0;                      // m/s forward, m/s to the right
    float steer = 0, yaw_w = 0, y_vel = 0;       // rad, rad/s, m/s
    bool air = false, asleep = false;
    float coast_t = 0;                           // s that it rolls on without a driver
    bool lost_rider = false;                     // a two-wheeler that nobody has put on its stand: it falls over
    float hb_k = 0, ax_s = 0, ay_s = 0;
    float rotor = 0;                             // 0 to 1: how fast it turns
    float alt_v = 0, pitch_a = 0, thr_set = 0;   // m/s upwards; rad: the nose of plane and glider; 0 to 1: the plane's gas
    float caught_t = 0;                          // s that something has held an aircraft above the ground
    float drown_t = -1;                          // s since it began to sink; -1: it floats or drives

    // Its state and people
    float hp = MAX_HP;
    float fire_t = 0;                            // s that it burns; at BURN_TIME it explodes
    Handle<Node> fire_node;                      // null: it doesn't burn
    bool burnt = false, glass_broken = false;
    Handle<Player> driver;
    std::vector<Handle<Humanoid>> occ;           // the first one drives
    float door_k[2] = {0, 0};                    // 0 shut to 1 open; left, right
    struct Ai {                                  // a traffic car's mind
        int e = -1, dir = 0, node = -1;          // the street that it follows, and where that ends
        std::vector<Vec2> seg;                   // its way: the rest of the lane, then the turn
        int lane_n = 0, k = 0;                   // points of the lane; the last one reached
        int next_e = -1, next_dir = 0;
        float speed = 9;                         // m/s when nothing is in the way
        bool racing = false;                     // `seg` is a race course: no junction holds it up
        float off_c = 0, off_t = 0;              // m beside its lane, to the left: now, and wanted
        Vec2 offv;
        Handle<Car> pass_car, blk, blk_last;     // being overtaken; in the way
        float pass = 0, jam = 0, ghost = 0, uturn = 0, uturn_cd = 0;         // s
        float back = 0;                          // m that it still reverses before it turns round
        bool ob_prev = false;
        bool at_red = false;                     // it stands at a red light, or behind one who does
        int crosses = -1, came_from = -1;        // the junction that it drives over; the lane that led it there
        float waits = 0;                         // s at a junction
        float line = 0;                          // m from its lane's end to where its middle is when it stands at the line
        float next_room = 0;                     // m for those who queue in the next street
        float flat_t = 0;                        // s that it still rolls on a flat tyre
    } ai;

    // In service
    std::string service;                         // "ambulance", "firetruck"; empty: private
    bool siren_on = false;                       // of a service car; a pursuer's always runs
    float siren_t = 0;                           // s that it has been flashing
    std::vector<Handle<Visual>> siren_m;         // its lenses, and the light that each of them throws
    std::vector<Handle<Light>> siren_l;
    std::shared_ptr<Texture> livery;             // a police car's own
    struct Chase {                               // a pursuer's mind
        float stuck = 0, rev = 0;                // s
        float swings_out = 0;                    // s that it still steers clear of his car after a blow
        Vec2 was;                                // where it stood a tick ago: who pushes against something has a speed, and stays there
        WayAhead way;                            // along the streets; good for way_t s
        float way_t = 0;
        float round = 0, room = 1e9f, look_t = 0;            // rad past what is in its way; m that are free there; s to the next look
        int crew = 2;                            // officers that it carries
        bool army = false;
        float sighted = 0;                       // s that the army's gunner has had him before his gun
        std::vector<Handle<Cop>> cops;           // out on foot; then out_n of them left it, and `boarded` are back
        int out_n = 0, boarded = 0;
        float best = 1e9f, np = 0;               // m: how near it has come; s without getting nearer
    } chase;

    Car();
    ~Car() override;
    Car* setup(World* world, Game* game, Vec3 at, float heading, Color paint, std::string mode = "parked", std::string kind = "");
    static std::string traffic_kind();
    static Color traffic_paint(Color fallback);
    void fixed_step(float dt) override, step(float dt) override;

    Vec3 fwd() const, right() const;
    bool reels() const { return _contact_yaw_t > 0; }        // somebody has just hit it
    float kmh() const { return std::abs(spd) * 3.6f; }
    bool is_police() const;                      // whatever it does: a patrol car, a SWAT van, the army's tank
    float mass() const;                          // kg, with everybody aboard
    const Handling& hd() const;
    float gap_to(const Car& other) const;        // m between their sides, seen from above; less than 0: one is inside the other
    float reach(Vec3 from) const;                // m to get in
    Transform entry_xf(int side = 0) const;
    Vec3 exit_point(int side = 0) const { return entry_xf(side).origin; }
    Transform seat_for(Humanoid& body, int slot = 0);
    static float hip_h(const Humanoid& body);
    void set_door(float k, int side = 0);
    float _heli_floor() const;                   // m: what an aircraft could land on here

    // The tank
    float tank_cd = 0, mg_cd = 0;                // s until cannon and machine gun are loaded
    void tank_aim(float yaw, float elevation, float dt), tank_mg(Vec3 way, Node* shooter);
    bool tank_fire();                            // false: still loading
    Transform tank_muzzle() const;
    Vec3 tank_impact() const;                    // what its cannon would hit
    void spawn_crew(int n), clear_occ();

    void swap_tier(const std::string& tier);
    void ensure_road_detail();                   // before anybody touches it
    void draw_from(float distance);              // m: from afar in one piece     car_whole.cpp
    void mend();                                 // as new, in the same paint
    void repaint(Color color), set_lights(float night, bool real), apply_draw_range();
    void ai_start_lane(int edge, int dir, int idx = 0), ai_respawn_lane(int edge, int dir, int idx = 0);
    void make_service(const std::string& what), make_police(), make_swat(), make_army();     // what it is from now on

    // Harm: car_wreck.cpp
    struct Shot {
        Car* car = nullptr;
        std::string part;                        // "glass_l", "tyre_fr", "hood"; "body": none of them
        Vec3 pos;
        explicit operator bool() const { return car; }
    };
    static Shot shoot_ray(const std::vector<Handle<Car>>& cars, Vec3 from, Vec3 dir, float max_d, float dmg, std::string_view weapon = "pistol",
                          const Player* shooter = nullptr);                  // hits the first one in the way
    void bullet_hit(std::string_view part, Vec3 at, Vec3 dir, float dmg, std::string_view weapon = "pistol");
    void damage(float amount, std::string_view cause = "bullet", std::string_view weapon = "pistol");        // "bullet", "blast", "crash", others
    void dent(Vec3 at, Vec3 dir, float amount);  // m; from 0.05 on parts around suffer, too
    void crack_glass(), lose_part(bool front, Vec3 velocity), on_puncture(), burn_out(), put_out();
    static void rehearse(Node& under, Vec3 at);  // shows every look that driving and damage bring, so that none is prepared in play
    CarDamage& dmg_model();                      // made when first asked for; not for boats, aircraft and tank
    bool damaged() const;                        // it shows
    float past_wall(Vec3 point) const;           // m inside the wall that it has just met; 0 or less: outside
    Vec3 out_of_wall() const { return _wall.normal; }
    void blast_push(Vec3 centre, float k, float power = 1);                  // k: 1 at the centre, 0 at the edge
    void bump(Vec3 over);                        // the corner above it jumps

private:
    bool _load_model(const std::string& kind, const std::string& tier);
    void _lay_shadow();                          // the soft dark below it
    bool _two_wheels() const;
    bool _rest_sleep(float dt);
    float _far_lod(float dt);                    // -1: this step is left out; else the time gathered since the last one
    void _shadow_lod(float dt);
    void _coast(float dt), _drive(float dt), _ai_step(float dt), _police_step(float dt);
    bool _at_controls() const;                   // he sits, and lives
    void _fly(Pedals stick, float dt), _fly_wing(Pedals stick, float dt), _blown_into(const Moved& moved, Vec3& drift), _stay_on_the_map(float top), _settle(float dt),
        _feel_for_hold(float climbs, float height, float dt);
    void _heli_setup_rotors(), _heli_visual(float dt), _wing_visual(float dt);
    bool _boat_beached() const, _boat_blocked() const, _goes_under() const;
    float _afloat() const;
    void _boat_visual(float dt), _wake_tick(), _drown(float dt);
    void _tank_nodes(), _tank_visual(float dt), _army_gunner(float dt);
    Vec3 _bore() const;
    bool _ram(Car& other);
    struct Pursuit;                              // a police car's mind: car_pursuit.cpp
    void _npc_contact_motion(float dt);          // it spins as long as a blow still turns it
    void _ai_plan(int from), _ai_back_up(float dt), _ai_follow_lane(Vec2 here, float dt);
    float _pace_in_bends(Vec2 here) const;
    void _find_lines();
    float _line_of(const std::vector<Vec2>& lane) const;
    bool _next_is_full() const;
    Car* _met_behind_turn(Vec2 here, float stops_in) const;
    float _pace_at_junction(Vec2 here, float dt);
    bool _gives_way(float dt);
    std::vector<Vec2> _way_across() const;
    bool _ai_unjam(bool blocked, float dt), _overtake_clear() const, _pass_room(const Car& other, float offset) const, _try_uturn(),
        _respawn_out_of_sight();
    void _knock_recover(float dt), _give_up();
    void _integrate(float dt), _push_player(Vec3 before);
    bool _pole_sweep(float dt, Vec3 vh), _motion_sweep(float dt, Vec3 vh);
    void _meet_car(Car& other, const Hit& hit, Vec3 n, Vec3& vh, float& impact), _share_momentum(Car& other, Vec3 at, Vec3 n, Vec3& vh),
        _run_into(Car& other);
    void _crash(const Hit& hit, Vec3 n, float impact, Car* other);
    void _turn_by_blow(Vec3 arm, Vec3 impulse);
    void _vertical(float dt), _face_heading(), _ramp_boost(float dt);
    struct Plane { Vec3 normal, middle; float height = 0; bool found = false; };
    Plane _road_plane(float ground);
    struct Slope { float climb = 0, lift = 0; } _slope;      // rad, m: under two wheels
    Slope _slope_below(float dt);
    void _attitude(float dt), _tumble_tick(float dt), _spin_wheels(float dt), _seat_wheels();
    void _occ_update(float dt), _door_tick(float dt), _reseat();
    void _skid_tick(float dt), _eng_smoke_tick(int stage);
    bool _has_parts() const;                     // that come loose: cars and two-wheelers
    bool _stops_flat(float dt);
    void _harm_tick(float dt), _hang_on_flats(), _burn_tick(float dt), _burn(Node& fire, float dt), _dim_fire_light(float in), _wear(float dt), _repair();
    void _remember_wall(Vec3 at, Vec3 normal);
    void _apply_kits(), _bind_sirens(), _unbind_sirens(), _siren(float dt), _siren_off();

    struct Whole; struct Joining;
    std::shared_ptr<Whole> _whole;               // null: it is drawn in parts
    std::shared_ptr<Joining> _joining;           // on its way to that
    void _draw_whole(), _draw_parts(), _shine_from_afar();

    int _sl_cut = 0;                             // the last sudden jump of the camera that it noticed
    float _cam_d = 0, _sl_t = 0, _lod_dt = 0, _rest_t = 0, _rest_chk = 0, _rest_hp = -1, _rest_h = 0;
    int _lod_n = 0;
    bool _rest_near = true, _sl_on = true, _beams = false;
    float _night = 0;                            // 0 to 1: how bright its lamps are
    int64_t _cleared_until = 0;                  // tick: until then what is left of a light thing is no wall
    Vec3 _rest_pos = NOWHERE;
    Motion _motion;                              // what driving keeps from step to step
    float _contact_yaw_t = 0, _crash_cd = 0, _spark_cd = 0, _snd_cd = 0, _kick_p = 0, _kick_r = 0, _boost_t = 0, _ramp_u = -1, _ramp_lip = 0;
    float _held_t = 0;                           // s that what it touches hasn't let it go
    float _gy_prev = 0, _occ_t = 0, _pitch = 0, _roll = 0, _fallen = 0, _sag = 0, _sag_v = 0, _vis_steer = 0, _vis_head = 0, _tyre_t = 0;
    Plane _plane;
    Vec3 _plane_at = NOWHERE;
    float _plane_h = 0;
    Vec2 _tum, _tum_v;                           // rad, rad/s: pitch and roll of a car thrown by a blast
    float _tum_air = 0, _ride_lift = 0, _kick_imp = 0;       // s, m, m/s
    struct Wheel {
        Vec3 rest, felt_at = NOWHERE;            // where its ground was felt last
        float spin = 0, radius = 0.34f, drop = 0, felt = 0;
        float flat = 0;                          // m lower without air
        Handle<Visual> blur_disc;
    };
    float _ground_below(Wheel& wheel, Vec3 hub);
    static std::shared_ptr<Material> _blurred();             // a wheel that turns fast
    void _wheel_blur(Visual& node, Wheel& wheel);
    std::map<std::string, Wheel, std::less<>> _wheel_of;
    std::vector<Light*> _headlights;
    std::vector<Emitter*> _skid_fx;
    Emitter* _eng_fx = nullptr;
    std::unique_ptr<CarDamage> _dmg;             // null: never touched
    struct { Vec3 at, normal; float left = 0; } _wall;           // s that it is still known
    Handle<Light> _fire_light;
    float _dent_cd = 0, _smoke_t = 0, _wear_t = 0, _wear_hp = MAX_HP, _ext_t = 0;          // s, s, hit points, s
    int _lost = 0;                               // bumpers: 1 front, 2 rear
    bool _burn_driven = false;
    std::vector<Emitter*> _wake;
    Vec3 _drift;                                 // m/s: a helicopter's over the ground
    float _surges = 0, _slips = 0, _in_air_t = 0;            // m/s² forward, m/s to the right, s
    float _turns_away = 0, _scrapes_t = 0;       // rad/s: a wing that flies against a wall; s until it is free of it
    Handle<Node> _tur, _gun;
    std::shared_ptr<Material> _trk_mats[2];
    float _trk_off[2] = {0, 0}, _recoil = 0;     // of the tracks' picture; 0 to 0.6
};
