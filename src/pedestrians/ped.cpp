// What somebody is made of, and the order of one step.
#include "pedestrians/ped.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped_route.h"
#include "pose/pose_mod.h"

#include "platform/random.h"

#include <algorithm>

// setup_as enters people and leaving takes them out. Handles may go empty in between, so it is
// read through alive.
std::vector<Handle<Ped>> Ped::ALL;
// The last two kinds that setup has chosen, whoever they were for.
std::vector<std::string> Ped::_recent;

namespace {

constexpr float SLOW_STEP = 0.125f;              // s between two steps of somebody calm and far
constexpr float BODY_R = 0.32f, BODY_H = 1.55f;  // m of what the player bumps into

// Who walks where. Twice in a row is twice as likely.
using Kinds = std::vector<std::string>;
const Kinds BEACH_W{"tb_beach_w", "tb_beach_w", "tb_tourist_w", "tb_biz_w", "female"}, BEACH_M{"tb_tourist", "tb_tourist", "tb_street", "tb_hoody", "tb_boss"},
    GANG_W{"tb_tourist_w", "tb_tourist_w", "female", "tb_beach_w"}, GANG_M{"tb_gang", "tb_gang", "tb_street", "tb_hoody", "tb_brute"},
    TOWN_W{"tb_biz_w", "tb_biz_w", "tb_tourist_w", "tb_tourist_w"}, TOWN_M{"tb_business", "tb_business", "tb_boss", "tb_tourist", "tb_street"};

}  // namespace

Ped::Ped() = default;
Ped::~Ped() = default;

// Null if his parent is not a Game; callers have to check.
Game* Ped::_game() const { return dynamic_cast<Game*>(parent()); }

bool Ped::beach(std::string_view district) {
    return district == "Coral Beach" || district == "Palmetto Beach" || district == "Neon Point" || district == "Coral Key" || district == "Studio Key";
}

bool Ped::gangland(std::string_view district) { return district == "Salsa Quarter" || district == "Port Lumiere"; }

const Kinds& Ped::crowd_pool(std::string_view district, bool female) {
    // A district in neither list counts as town. The pools live as long as the program, so the
    // reference may be kept.
    if (beach(district)) return female ? BEACH_W : BEACH_M;
    if (gangland(district)) return female ? GANG_W : GANG_M;
    return female ? TOWN_W : TOWN_M;
}

std::vector<std::string> Ped::crowd_kinds() {
    std::vector<std::string> all;
    for (const Kinds* pool : {&BEACH_W, &BEACH_M, &GANG_W, &GANG_M, &TOWN_W, &TOWN_M}) all.insert(all.end(), pool->begin(), pool->end());
    // unique drops only equal neighbours, hence the sorting first.
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end()), all.end());
    return all;
}

Ped* Ped::setup(World* city, const std::vector<Vec2>& walk, int start, bool female, const CharacterOpts& asked) {
    const Kinds& pool = crowd_pool(city->district_at(walk[size_t(start)].x, walk[size_t(start)].y), female);
    std::string kind = luck.pick(pool);
    // Six more draws, then a repeat is accepted. The limit is needed: TOWN_W holds only two kinds,
    // and once both are among the recent ones no draw could ever succeed.
    for (int again = 0; again < 6 && std::find(_recent.begin(), _recent.end(), kind) != _recent.end(); ++again) kind = luck.pick(pool);
    _recent.push_back(kind);
    if (_recent.size() > 2) _recent.erase(_recent.begin());
    return setup_as(kind, city, walk, start, asked);
}

Ped* Ped::setup_as(const std::string& kind, World* city, const std::vector<Vec2>& walk, int start, const CharacterOpts& asked) {
    world = city;
    path = walk;
    idx = start;
    // Read from the kind alone, since setup hands on no more than that. A new kind of woman needs
    // the ending _w or a place in this line.
    const bool female = kind == "female" || kind.ends_with("_w") || kind == "tb_woman";
    std::vector<const Humanoid*> others;
    // He joins ALL only further down, so at his first setup he is not compared with himself.
    for (const Ped* one : alive(ALL))
        if (one->hum) others.push_back(one->hum);
    // A top, an authored look or a seed from 0 up means that the caller has settled the look, and
    // it is taken as it is. Otherwise one is sought that differs from the others.
    CharacterOpts opts = asked.top || asked.authored || asked.seed >= 0 ? asked : Looks::unlike(kind, asked, others, {walk[size_t(start)].x, city->ground_base(walk[size_t(start)].x, walk[size_t(start)].y), walk[size_t(start)].y});
    if (kind == "tb_brute") opts.height = luck.uniform(1.86f, 1.98f);
    if (kind == "tb_boss") opts.height = luck.uniform(1.7f, 1.82f);
    // A height of 0 or less means none was given.
    ht = opts.height > 0 ? opts.height : 1.75f;
    _m195_female = female;
    hum = add<Humanoid>("Humanoid")->setup(kind, opts);

    base_spd = spd = luck.uniform(1, 1.7f);
    if (luck.uniform() < 0.5f) _path_dir = -1;
    lane = luck.uniform(-0.8f, 0.8f);
    pause_in = luck.uniform(6, 30);
    ALL.push_back(this);
    // Uses idx as the place to stand on; only afterwards does it move on to the point he walks to.
    _stand_at(path[size_t(idx)]);
    idx = _next(1);
    if (!female && luck.uniform() < 0.25f) {
        hum->give_weapons();
        hum->set_weapon("phone");
        had_phone = true;
    }
    // Setting up the same person again keeps the body he has.
    if (!_char_body) {
        Body* const body = add<Body>("PedBody");
        body->layer = body->mask = C::L_CHAR;
        body->add_shape("PedShape", Solid::capsule(BODY_R, BODY_H), {0, 0.85f, 0});
        _char_body = body;
    }
    _show_here();
    return this;
}

// Nobody is his own double, and without a humanoid on both sides there is nothing to compare.
bool Ped::is_double_of(const Ped& other) const { return &other != this && hum && other.hum && Looks::doubles(*hum, *other.hum); }

bool Ped::meets_double(Vec3 at) const {
    constexpr float BESIDE = 16;                 // m
    for (const Ped* one : alive(ALL))
        if (length(one->position - at) < BESIDE && is_double_of(*one)) return true;
    return false;
}

void Ped::leaving() {
    // Clears out handles that have gone empty along with his own.
    std::erase_if(ALL, [&](const Handle<Ped>& one) { return !one || one.get() == this; });
    _drop_aggro();
}

void Ped::respawn(const std::vector<Vec2>& walk) {
    _leave_role();                               // first, for it leads him to a walk of its own
    _clear_act(true);
    _reset_route();
    path = walk;
    // The new walk must hold at least one point, for with none the range would be 0 to -1.
    idx = luck.whole(0, int(path.size()) - 1);
    _stand_at(path[size_t(idx)]);
    idx = _next(1);
    _revive();
    flee = pause_t = 0;
    spd = base_spd;
    chat_with = {};
    push = {};
    // The quarrels and the robbed state of a civilian end here; others keep these fields as they
    // are.
    if (civ) {
        aim_t = fight_t = 0;
        cashed = arguing = false;
        _drop_aggro();
    }
    _show_here();
}

// He stops the player and other people while he stands; who gets up is in nobody's way yet.
void Ped::_char_body_live() {
    Body* const body = _char_body.get();
    if (!body) return;
    // Somebody on the ground turns solid again for the last 0.35 s of down_t, provided that he is
    // neither limp nor still getting up.
    const bool stands = !dead && rag_up_t <= 0 && down_t <= 0.35f && hum && !hum->ragdoll;
    // Layer 0 lets everybody through. _separate_chars reads the same layer on others to tell who
    // stands, so the two must go together.
    const uint32_t layer = stands ? C::L_CHAR : 0;
    if (body->layer != layer) body->layer = layer;
    if (stands && !_seated()) _separate_chars();
}

// The player pushes him by _player_sep.
void Ped::_separate_chars() {
    constexpr float MOST = 0.28f;                // m a frame
    constexpr float TOUCH = 2 * BODY_R + 0.03f;  // m: he gives way as far as he must, or people would twitch
    const Game* const game = _game();
    if (!game) return;
    Vec3 aside;
    for (const Ped* other : alive(game->peds)) {
        Vec3 apart = position - other->position;
        // A cheap box test spares the length for nearly everybody in a crowd. Differences in
        // height beyond a body's are another level.
        if (std::abs(apart.x) > TOUCH || std::abs(apart.z) > TOUCH || std::abs(apart.y) > BODY_H || other == this) continue;
        const Body* const body = other->_char_body.get();
        if (!body || !body->layer) continue;     // he lies, or is getting up
        apart = level(apart);
        float far = length(apart);
        // On the same spot there is no direction to part in, so the ids choose opposite ones for
        // the two.
        if (far < 0.001f) apart = {id < other->id ? 1.0f : -1.0f, 0, 0}, far = 0.001f;
        // He makes up the whole lack himself: touch is at 0.67 m, so at 0.5 m this adds 0.17.
        // Neighbours on both sides cancel out.
        if (far < TOUCH) aside += unit(apart) * (TOUCH - far);
    }
    const float far = length(aside);
    if (far < 0.001f) return;
    // The sum keeps its direction but is cut to 0.28 m, so a tight crowd does not fling anyone
    // out.
    const Vec3 to = position + aside * (std::min(far, MOST) / far);
    const Vec2 from = xz(position), there = xz(to);
    // Kerb, walls and vehicles each can forbid the move; then he stays, overlap and all, and tries
    // again in the next frame.
    if (!_off_kerb(from, there) && _move_ok(to) && !_car_blocks(from, there)) _stand_at(there);
}

// Only civilians in a started game can be slowed down; anybody else steps in every frame.
bool Ped::_managed(const Game* game) const { return civ && game && game->started && marked(marks::CITY_PRESENCE); }

// Each state here must be answered at once. A new timer that matters from frame to frame belongs
// in this list, or it will run in jolts of an eighth of a second.
bool Ped::_urgent() const {
    return dead || flee > 0 || brawling() || rag_up_t > 0 || act_t > 0 || aim_t > 0 || aggro_t > 0 || fight_t > 0 || insult_t > 0 || _m195_punch_t > 0 ||
           (hum && hum->pose && hum->pose->hit_stun_t > 0);
}

// Calm people far away decide eight times a second what they do. Whoever is in a hurry does so in every frame.
void Ped::step(float dt) {
    const Game* const game = _game();
    _lag_behind(dt);
    _act_tick(dt);
    _char_body_live();
    _player_sep();
    if (_managed(game) && _urgent()) {
        // Time saved up while he was calm is dropped, not made up for, so his first hurried step
        // is no longer than the frame.
        _presence_accum = _presence_clock = 0;
        _presence_step(dt);
    } else {
        // The first sums up the time he still has to live through, the second only says when the
        // next step is due.
        _presence_accum += dt;
        _presence_clock += dt;
        const bool waits = _managed(game) && !marked(marks::PRESENCE_FULL_RATE, true);
        if (!waits || _presence_clock + 0.000001f >= SLOW_STEP) {
            // The remainder is kept so that the rate holds. At 60 frames a second the first step
            // comes after 8 frames, 0.133 s, and leaves 0.008; the next needs 7 more, which make
            // exactly 0.125. The tiny addition keeps rounding from missing that frame.
            _presence_clock = waits ? std::max(0.0f, std::fmod(_presence_clock + 0.000001f, SLOW_STEP)) : 0;
            // He gets all the time since his last step at once, so he walks as far as he would
            // have in single frames.
            _presence_step(std::exchange(_presence_accum, 0.0f));
        }
    }
    _follow_place(dt);
}

// What he does, first come first served.
void Ped::_presence_step(float dt) {
    Game* const game = _game();
    _last_step = dt;
    _since_step = 0;
    car_cd = std::max(0.0f, car_cd - dt);
    _m195_punch_tick(dt);
    if (!_m195_vary_done && hum && hum->tb && hum->tree) _m195_vary();
    // Before the game starts only the small timers above run, and nobody walks.
    if (game && !game->started) return;
    if (dead) return _dead_process(dt);
    if (!hum || !hum->ragdoll) rag_up_t = 0;     // others needed it more
    if (rag_up_t > 0 && _rag_process(dt)) return;
    // A brawl takes the whole step whatever its process returns. The other handlers let the next
    // one have its turn when they return false.
    if (brawling()) return void(_brawl_process(dt));
    if (_car_dodge(dt)) return;
    if ((aggro_t > 0 || insult_t > 0) && _aggro_process(dt)) return;
    if (civ && _civ_process(dt)) return;
    // Reached only if nothing above took the step, so fear does not run down here during a brawl
    // or a leap from a car.
    flee = std::max(0.0f, flee - dt);
    const Vec2 p = xz(position);
    _social(dt, p);
    _walk_on(dt, p);
}
