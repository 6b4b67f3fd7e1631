#pragma once
#include "platform/body.h"

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class Car; struct CharacterOpts; class Game; class Humanoid; class PedRoute; class Player; class Ragdoll; struct StreetSpot; class World;

// Everybody on foot but the player. He walks round his block, minds cars and other people, and decides what harm and fright
// do to him. Police, gangs and rivals are made of the same and have steps of their own.
//
//   ped.cpp          what he is made of, and the order of one step: start reading here
//   ped_walk.cpp     along the pavement, and round what stands there      ped_temper.cpp  insults, rage, street fights
//   ped_traffic.cpp  cars: he waits, walks round them, jumps aside        ped_harm.cpp    blows, bullets, cars; falls and getting up
//   ped_life.cpp     what he does there: acts, pauses, chats              ped_death.cpp   how he dies, and lies
//   ped_spots.cpp    benches, loungers, shop doors and who is there       ped_fright.cpp  threats, hold-ups, crashes
//   ped_shown.cpp    the body that one sees follows the place at a walk
class Ped : public Node {
public:
    static std::vector<Handle<Ped>> ALL;         // whom setup() has made, in that order
    enum Sort { PLAIN, COP, GANGSTER, FIGHTER } sort = PLAIN;        // said by the classes made of this one, once

    // Set up by setup(), or by hand by whoever puts somebody on foot
    Humanoid* hum = nullptr;
    World* world = nullptr;
    std::vector<Vec2> path;                      // a closed walk: x, z
    int idx = 0, _path_dir = 1;                  // the point that he walks to; 1 or -1: which way round
    float heading = 0;                           // rad
    float spd = 1.3f, base_spd = 1.3f;           // m/s: now, and when nothing is the matter
    float lane = 0;                              // m beside the line of his walk
    float ht = 1.75f;                            // m

    // His state. All times are s left, unless they say otherwise.
    float hp = 40;
    bool dead = false;
    float dead_t = 0;                            // s since then
    float flee = 0, pause_t = 0, pause_in = 10;
    float look_yaw = 0;                          // rad: where he looks in a pause
    float car_cd = 0;                            // until a car can hit him again
    bool police = false, hostile = false, mission = false;     // whom a player has reason to aim at

    Ped();
    ~Ped() override;
    Ped* setup(World* world, const std::vector<Vec2>& path, int start, bool female, const CharacterOpts& opts);
    Ped* setup_as(const std::string& kind, World* world, const std::vector<Vec2>& path, int start, const CharacterOpts& opts);
    void respawn(const std::vector<Vec2>& path);             // back to life on another walk
    bool is_double_of(const Ped& other) const, meets_double(Vec3 at) const;              // whom one would take for his twin; one of those around that place
    static const std::vector<std::string>& crowd_pool(std::string_view district, bool female);           // kinds, one may be there twice
    static std::vector<std::string> crowd_kinds();           // all of them, each once
    static bool beach(std::string_view district), gangland(std::string_view district);

    // What others do to him. Each kind of person has answers of its own.
    // dir: where the blow drives the body; kind: light, heavy, launch, juggle, sweep, finisher, slam; up: m/s
    virtual void brawl_hit(float damage, Vec3 dir, std::string_view kind, float push = 1, float up = 0);
    virtual void scare(Vec3 from, bool forced = false);
    // push: how hard, 0 for flames; zone: "head", "leg" and so on, if one was met; "car"
    virtual void hit(float damage, Vec3 dir, float push = 2.5f, std::string_view zone = "", bool heavy = false);
    virtual void car_hit(float damage, Vec3 launch);         // launch: m/s
    void step(float dt) override;
    void leaving() override;

    // The order of a step: ped.cpp. The classes made of this one call what they need of it.
    void _char_body_live();                      // his solid body is there while he stands; nobody stands in anybody
    void _presence_step(float dt);
    int _next(int steps) const;                  // index of the point so many further on his way

    // Along the pavement: ped_walk.cpp
    void prepare_path_spawn();                   // out of what stands at the start
    void _reset_route();
    void _walk_on(float dt, Vec2 p), _follow_sidewalk(float dt, Vec2 p);
    bool _move_ok(Vec3 to);                      // he fits there, and all the way
    PedRoute& _route_query();
    Vec2 _peer_avoid_goal(Vec2 p, Vec2 goal), _round_peers(Vec2 p, Vec2 np), _player_clear(Vec2 p, Vec2 np, PedRoute& nav) const;
    const Player* _player_on_foot() const;       // null while he drives, or on another floor
    bool _crowds_player() const;                 // nearer to him than people stop
    void _player_sep();
    bool _retreat_on_path(Vec2 p);
    void _unbury(float dt);                      // a body slides out from under a car
    Vec2 _on_pavement(Vec2 p, Vec2 np);          // np, or beside it, where that lies on the carriageway
    bool _on_road() const;                       // nobody lingers there
    bool _off_kerb(Vec2 from, Vec2 to) const;    // from a pavement onto the carriageway
    void _stand_at(Vec2 p);                      // on the ground there
    void _turn_to(float yaw, float rate, float dt);
    void _face(float yaw);                       // at once, upright

    // Cars: ped_traffic.cpp
    bool _car_dodge(float dt);                   // true: he jumps
    bool _car_blocks(Vec2 a, Vec2 b) const;
    bool _beside_car(const Car& car) const;      // a step from its metal
    Vec2 _car_avoid(Vec2 p, Vec2 np, Vec2 goal, float dt);   // infinite: he stands
    bool _flee_crossing_blocked(Vec2 p, Vec2 t);

    // The body that one sees: ped_shown.cpp. A step may set him aside at once; hum follows at a walk.
    void _show_here();                           // the body jumps too: only where nobody looks
    void _follow_place(float dt);                // last in a step; sets hum->speed
    void _stay_shown();                          // after the steps of all
    void _clear_view(Vec3 eye);                  // likewise

    // Struck: ped_harm.cpp
    float stun_t = 0, down_t = 0, rag_up_t = 0;
    Vec3 kv;                                     // m/s: knocked back
    float air_y = 0, air_v = 0;                  // m above the ground when a blow has lifted him; m/s
    bool juggle = false;
    std::string down_clip;                       // the fall that he has yet to get up from
    float brk_cd = 0;                            // until he smashes things again
    std::string _melee_kind, _walk_before;       // kind of a deadly blow, while hit() deals with it; his walk before he was hurt
    int _blk_n = 0;                              // blows blocked in a row
    float _hp0 = 0;                              // his health when whole; 0: not known yet
    bool _m195_hurt = false, _m195_female = false, _m195_vary_done = false;
    bool brawling() const { return stun_t > 0 || down_t > 0 || air_y > 0.01f || rag_up_t > 0; }
    bool airborne() const { return air_y > 0.25f && !dead; }
    static float kb_speed(float far, float up, float gravity = 18);              // m/s that carry a body so far
    void _m195_vary();                           // a walk and a way to stand of his own; once
    void _m195_hurt_check();                     // he limps, or no longer
    void _m195_fall(std::string_view clip);
    bool _brawl_process(float dt);               // stunned, down or in the air
    bool _rag_process(float dt);                 // alive and limp; true: that was his step

    // Dead: ped_death.cpp
    Vec3 knock;                                  // m/s: how his body slides on
    float fall = 0, fall_v = 0, twist = 0;       // the body without clips: 0 stands, 1 lies; 1/s; rad
    float rag_wait = 0;                          // until he goes limp
    Vec3 rag_vel;                                // m/s
    bool _m195_rag_blend = false;                // out of the clip, limb by limb
    float dragged_t = 0;                         // s that a car has pushed his limp body along
    void _die(Vec3 dir, float push, std::string_view zone, bool heavy), _die_by_car(Vec3 launch);
    void _dead_process(float dt);
    void _revive();                              // ends all that death and blows have left

    // What he does in the street: ped_life.cpp
    bool civ = false, jogger = false, had_phone = false;
    std::string act;                             // "" none; smoke, crossed, wave, phone, talk, argue, film, cower, hands_up, sit, lie, strum, carry
    float act_t = 0;                             // of a timed act
    float lean = 0;                              // rad: back against a wall
    Handle<Node> prop;                           // cigarette or guitar, marked "kind"
    Handle<Ped> chat_with;
    float chat_cd = 8, sep_t = 0;
    Vec2 push;                                   // m beside his way: room for others
    void civ_init();
    void _set_act(std::string_view name, float seconds = 0), _clear_act(bool snap = false);
    void _act_tick(float dt);                    // heard once a frame; step() calls it first
    void _ensure_prop(std::string_view kind);
    void _pick_pause();
    bool _civ_process(float dt);                 // true: that was his step
    void _social(float dt, Vec2 p);
    void _put_phone_away();

    // Places in the street: ped_spots.cpp
    static std::vector<std::shared_ptr<StreetSpot>> SPOTS;
    std::string street_role;                     // "" none; shopkeeper, bench, sunbather, musician, waiting
    std::shared_ptr<StreetSpot> spot;
    static void build_spots(const World& world);
    bool take_spot(float least, float most, Vec3 from, const std::function<bool(Vec3)>& allowed = {});   // m; a free one within them
    void stay_at(const std::shared_ptr<StreetSpot>& place);
    void _leave_role();
    bool _seated() const;                        // on a bench or a lounger: nobody pushes him off it

    // Frightened: ped_fright.cpp
    bool cashed = false;                         // has handed his money over
    float aim_t = 0, aim_rel = 0;                // s since a gun points at him, and since it no longer does
    float react_cd = 0;
    Vec3 threat = NOWHERE;
    Vec3 _flee_src = NOWHERE, _flee_also = NOWHERE;          // what he ran from last; a second danger
    static Handle<Ped> force_aimed;              // counts as aimed at; tests set it
    static void alarm(Vec3 at, std::string_view kind = "crash");     // people look, film or run
    static void see_fire(Vec3 at);               // nobody strolls past it
    static void _world_scan(Game& game, float dt);           // once a frame: crashes, guns pointed at the police
    void _flee_from(Vec3 from), _turn_back(Vec2 p), _stops_to_look(Vec3 at);
    bool _keeps_clear(Vec2 p, float dt);         // of what he runs from; true: that was his step
    static void run_from(Vec3 danger, float within);         // whoever isn't busy with worse
    void _start_film(Vec3 from);

    // Tempers: ped_temper.cpp
    static int FIGHTS;                           // people who rage or fight
    static float FIGHT_CD;                       // until another street fight may begin
    float fight_t = 0, fight_cd = 0;             // of a street fight; until his next punch
    bool arguing = false;
    float aggro_t = 0, insult_t = 0;
    Handle<Node> foe, last_hurt_by;              // the player or a person
    bool _aggro_counted = false;                 // one of FIGHTS
    float _m195_punch_t = -1;                    // until his punch lands; -1: none on its way
    Handle<Node> _m195_punch_tgt;
    float temperament() const;                   // 0 meek to 0.92
    bool _is_tough() const;
    static bool _fight_room();
    void _on_recover(float flee_s);              // back on his feet: he strikes back, shouts or runs
    bool _try_fight_scare(Vec3 from, bool forced);           // true: he turns on the player
    bool _held_up(Node* by);                     // the first moment at gunpoint; true: he rages or shouts instead
    bool _enrage(Node* who, float seconds = 8);
    void _drop_aggro();
    void _insult(Node* who);
    bool _aggro_process(float dt);               // true: that was his step
    void _throw_punch(Node* at), _m195_punch_tick(float dt);
    void _start_npc_fight(Ped* with, float seconds);
    bool _npc_fight_tick(float dt);              // true: that was his step
    static void watch_fight(Ped* a, Ped* b);

protected:
    Game* _game() const;                         // whose child he is; null elsewhere
    void _join_nearest_walk();                   // from where he stands onto the pavement, and on along it

private:
    bool _managed(const Game* game) const, _urgent() const;
    void _separate_chars();
    Handle<Body> _char_body;
    float _presence_accum = 0, _presence_clock = 0;          // s
    static std::vector<std::string> _recent;     // kinds handed out last

    // ped_walk.cpp, ped_traffic.cpp
    bool _stuck(Vec2 p, Vec2 t, float dt), _squeezes_out(Vec2 p, float dt);
    Vec2 _wedged_at;
    float _wedged_t = 0;                         // s that he has walked there without getting on
    void _find_way(Vec2 p, Vec2 t2);
    std::unique_ptr<PedRoute> _ped_nav;
    std::vector<Vec2> _nav_points;               // round something, next point first
    int _nav_idx = -1, _progress_idx = -1;
    float _aside = 0;                            // m beside his goal, to let others pass
    float _nav_retry = 0, _nav_stall = 0, _progress_best = 0, _progress_t = 0;
    float _car_side = 0, _car_wait = 0, _car_chk = 0;
    float _dg_t = 0, _dg_chk = 0, _ub_t = 0;
    Vec2 _dg_v;                                  // m/s
    Vec3 _ub_dir;

    // ped_shown.cpp
    void _lag_behind(float dt);
    void _put_body(), _be_where_seen();          // the second: his place becomes the body's
    Vec3 _beside_others(Vec3 at) const;          // nobody runs through anybody
    Vec3 _seen_at, _put_for;                     // where the body stands, in the world; his place at that time
    Vec3 _lags;                                  // m that the body of who falls is behind
    float _seen_yaw = 0, _seen_pitch = 0;        // rad
    bool _seen = false, _fell = false;           // the places above hold; he was falling in the last frame
    float _sink = 0;                             // m lower, for who sits or cowers
    int64_t _acted_in = -1;                      // the frame of the last _act_tick
    Vec3 _gait;                                  // m/s
    float _last_step = 0, _since_step = 0;       // s that the last step was about, and since then

    // ped_harm.cpp
    bool _m195_try_block(float damage, Vec3 f, std::string_view kind);
    void _live_hit(float damage, Vec3 dir, float push, std::string_view zone, bool heavy);
    void _goes_down(std::string_view clip, float seconds);
    void _slide_on(float dt), _lie_and_rise(float dt);

    // ped_death.cpp
    std::string_view _m195_death_pick(std::string_view zone, bool in_front, float push) const;
    Vec3 _thrown_by(Vec3 dir, float push, bool big) const;   // m/s
    void _slide_dead(float dt), _is_found();
    std::set<int64_t> _found_by;                 // ids of those who have seen him lie there

    bool _civ_react(Vec3 from), _bolts(Vec2 p, float dt);    // ped_fright.cpp
    Vec2 _bolt;                                  // where he runs off his walk
    float _bolt_t = 0, _turned_t = 0;            // s that he does; until he may turn back
    bool _cornered = false;                      // every way led back to what he runs from: now he takes his chance
    bool _aimed_at(const Game& game) const, _at_gunpoint(Game& game, float dt);          // true: that was his step
    bool _hold_role(Game* game, float dt), _follows_spot(float dt);      // ped_spots.cpp
    void _shop_orient();
    struct WayBack { float far; const std::vector<Vec2>* path; int next; Vec2 on; };       // m to a walk, its next point, where he comes onto it
    std::vector<WayBack> _ways_back(Vec2 p) const;
    bool _reaches(Vec2 p, const WayBack& way);
    bool _leads_back(StreetSpot& from);
    Vec2 _beside(Vec2 seat, float yaw);          // where he stands up
    bool _chatty() const, _mouth_cigar() const, _chat(float dt);     // ped_life.cpp
    void _meet(Ped& other, Vec2 apart, float far);

    Node* _guess_attacker() const;               // ped_temper.cpp
    void _m195_land_punch(Node* at), _count_as_fighting(), _settle_fight(Ped& other);
    void _close_in(Vec3 there, float far, float speed, float dt);
    void _calm_down();
    bool _shouts(float dt);
};
