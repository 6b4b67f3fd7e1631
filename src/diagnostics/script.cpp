/*
 * Plays a written script against the game: semicolons part the steps, blanks part the words, and
 * the first word is a command or else the keys to press. _play() takes the steps in order, waits
 * for those that last and quits with _status, which a failure sets to 1. The other methods stage
 * people, cars, police and pictures and print what came of it. They share the last car, driver,
 * camera and pad, and most need the running game that _play() looks up before each step. _drive()
 * and _flee() leave their results in _status and _free for the series that call them.
 */
#include "diagnostics/script.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/crowd_watch.h"
#include "diagnostics/driver.h"
#include "diagnostics/getaway.h"
#include "diagnostics/hands.h"
#include "diagnostics/unattended.h"
#include "pedestrians/cop.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/guide.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/image.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/virtual_pad.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <vector>

namespace {

// Either the key or the button is set and the other stays empty. send() looks at the button first.
struct Named { std::string_view name; Key key; Mouse button; };
constexpr Named NAMED[] = {
    {"SPACE", Key::SPACE, {}},  {"SHIFT", Key::SHIFT, {}}, {"CTRL", Key::CTRL, {}},      {"ALT", Key::ALT, {}},          {"ENTER", Key::ENTER, {}},
    {"ESC", Key::ESCAPE, {}},   {"TAB", Key::TAB, {}},     {"CAPS", Key::CAPS_LOCK, {}}, {"MINUS", Key::MINUS, {}},      {"EQUALS", Key::EQUALS, {}},
    {"UP", Key::UP, {}},        {"DOWN", Key::DOWN, {}},   {"LEFT", {}, Mouse::LEFT},    {"RIGHT", {}, Mouse::RIGHT},    {"MIDDLE", {}, Mouse::MIDDLE},
    {"WHEELUP", {}, Mouse::WHEEL_UP}, {"WHEELDOWN", {}, Mouse::WHEEL_DOWN},
};

// Letters and digits are counted from the first of their row, so "C" is Key::A + 2; small letters
// aren't known. The table is asked last. In it LEFT and RIGHT are mouse buttons, while UP and DOWN
// are keys. Gives false for a name that it can't send.
bool send(std::string_view name, bool pressed) {
    Named what{name, {}, {}};
    if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z') what.key = Key(int(Key::A) + name[0] - 'A');
    if (name.size() == 1 && name[0] >= '1' && name[0] <= '9') what.key = Key(int(Key::N1) + name[0] - '1');
    if (name == "0") what.key = Key::N0;
    for (const Named& known : NAMED)
        if (known.name == name) what = known;
    if (what.button != Mouse::NONE) input::send({.kind = Event::BUTTON, .button = what.button, .pressed = pressed});
    else if (what.key != Key::NONE) input::send({.kind = Event::KEY, .key = what.key, .pressed = pressed});
    else return false;
    return true;
}

// The words between the separators, empty ones left out.
std::vector<std::string> split(const std::string& text, char separator) {
    // Begins with one empty part, so that back() is valid from the first letter on. "a;;b" makes
    // three parts, and the empty one in the middle is erased below.
    std::vector<std::string> parts(1);
    for (const char letter : text)
        if (letter == separator) parts.emplace_back();
        else parts.back() += letter;
    std::erase(parts, "");
    return parts;
}

}  // namespace

// Null while another scene such as the menu is shown, and also while a game is there but hasn't
// started.
Game* Script::running() {
    Game* const game = dynamic_cast<Game*>(scene::current());
    return game && game->started ? game : nullptr;
}

void Script::entered() {
    name = "Script";
    if (parent() != scene::root() && scene::root()->child("Script")) return retire();      // the one that began in the menu goes on
    runs = ALWAYS;                               // the game may be paused by what it presses
    _play();
}

Script::Script() = default;
Script::Script(Game&) {}
Script::~Script() = default;

// Sends all names of a combination such as "SHIFT+W". The &= doesn't stop at the first failure as
// && would, so the names after an unknown one are sent as well.
bool Script::_hold(const std::string& keys, bool pressed) {
    bool all = true;
    for (const std::string& name : split(keys, '+')) all &= send(name, pressed);
    return all;
}

// Runs the steps one after the other. An unknown word, or a command that needs a game before one
// runs, breaks off the rest, and the program quits with status 1.
Task Script::_play() {
    while (parent() != scene::root() && !running()) co_await next_frame();        // in the menu it begins at once
    const std::vector<std::string> parts = split(_text, ';');
    for (const std::string& part : parts) {
        const Said said{split(part, ' ')};
        if (said.words.empty()) continue;
        const std::string& what = said.words[0];
        // Looked up anew for each step, because the step before may have started a game or left
        // it.
        game = running();
        // Commands are looked up before keys, so a command with the name of a key would hide that
        // key.
        const auto word = std::find_if(words().begin(), words().end(), [&](const Word& one) { return one.word == what; });
        const bool known = word != words().end();
        if (known && !game && !word->anywhere) {
            warn("No game runs yet for \"%s\"", what.c_str());
            _status = 1;
            break;
        }
        if (known && word->at_once) word->at_once(*this, said);
        else if (known) co_await word->lasts(*this, said);
        else if (_hold(what, true)) {
            // "W 2" holds the key for 2 s, "W" alone for two ticks.
            if (said.has(1)) co_await seconds(said.number(1));
            else co_await next_tick(2);
            _hold(what, false);
            // A tick with the keys up, so that the same key in the next step counts as a new
            // press.
            co_await next_tick();
        } else {
            warn("The script knows no \"%s\": --script=help prints all that it knows", what.c_str());
            _status = 1;
            break;
        }
    }
    scene::quit(_status);
}

// Somebody with a will of his own, so many metres before the player and beside that.
Ped& Script::_passer(const std::string& kind, float far, float aside) {
    const Player& player = *game->player;
    // Negative numbers put him behind the player or on his left.
    const Vec3 at = player.position + C::fwd(player.heading) * far + C::right(player.heading) * aside;
    // His route has three corners: where he stands, 4 m on along x, and 4 m on along z.
    Ped* const one = game->add<Ped>("Passer")->setup_as(kind, game->world, {xz(at), {at.x + 4, at.z}, {at.x, at.z + 4}}, 0, {});
    one->civ = true;
    // Adding him to the game doesn't put him into this list, and the loops over people here go
    // through the list.
    game->peds.push_back(one);
    return *one;
}

// Two of those who happen to be there, where most see them.
void Script::_quarrel() {
    // Weighs every pair of bold people near the player, starts a fight between the best two and
    // turns the camera to them. If no pair is found, nothing happens.
    Ped *one = nullptr, *other = nullptr;
    float best = -1000;
    const auto free = [&](const Ped* ped) { return ped->civ && !ped->dead && ped->flee <= 0 && ped->street_role.empty() && !ped->jogger; };
    const auto bold = [&](const Ped* ped) { return free(ped) && ped->temperament() > 0.45f; };
    for (Ped* const a : alive(game->peds))
        for (Ped* const b : alive(game->peds)) {
            // Comparing the ids takes each pair once and nobody with himself. Only the first of
            // the two has to be within 60 m of the player.
            if (a->id >= b->id || !bold(a) || !bold(b) || length(a->position - game->player_world_pos()) > 60) continue;
            // Each metre between them costs 2, and each free person within 12 m of the first adds
            // 1. A pair 1 m apart with 8 around scores 6 and beats one 3 m apart with 10, which
            // scores 4. The first counts himself in every pair, which changes no order.
            float worth = -2 * length(a->position - b->position);
            for (const Ped* const onlooker : alive(game->peds)) worth += free(onlooker) && length(onlooker->position - a->position) < 12;
            if (worth > best) best = worth, one = a, other = b;
        }
    if (!one) return;
    one->_start_npc_fight(other, 7);
    const Vec3 at = (one->position + other->position) / 2;
    say("FIGHT at %.1f %.1f", double(at.x), double(at.z));
    _look(at + Vec3{3, 2.2f, 7}, at + UP * 0.9f, 50);
}

void Script::_strike(const std::string& how, float damage, float push, float up) {
    // He may be gone since he was chosen. Then the blow is dropped without a word.
    Ped* const ped = _person.get();
    if (!ped) return;
    // Points away from where he faces, so most blows push him backwards as if they came from the
    // front. Only the car throws him to his side.
    const Vec3 back = -C::fwd(ped->heading);
    if (how == "car") ped->car_hit(damage, C::right(ped->heading) * push + UP * up);
    else if (how == "blast") ped->hit(damage, unit(back + UP * 0.5f), push);
    else if (how == "light" || how == "heavy" || how == "sweep" || how == "finisher" || how == "launch" || how == "juggle") ped->brawl_hit(damage, back, how, push, up);
    else ped->hit(damage, back, push, how);
}

void Script::_look(Vec3 from, Vec3 at, float fov) {
    // Made again when the last one has gone, for instance together with its game.
    if (!_eye) _eye = game->add<Camera>("Eye");
    Camera* const eye = _eye.get();
    eye->far = 4000;
    // Zero or less stands for the usual 60 degrees.
    eye->fov = fov > 0 ? fov : 60;
    eye->position = from;
    eye->look_at(at);
    eye->look_through();
    unattended::show_display(*game, false);
}

// Puts a series of pictures on one sheet, four in a row and each at a third of its size. Ten
// pictures need (10 + 3) / 4 = 3 rows, and the sixth, k = 5, goes into the second row and second
// column.
Task Script::_strip(std::string name, int pictures, float apart) {
    constexpr int ACROSS = 4;
    pictures = std::clamp(pictures, 1, 40);
    Image sheet;
    for (int k = 0; k < pictures; ++k) {
        if (k > 0) co_await seconds(apart);
        co_await drawn();
        const Image seen = view::picture();
        const int width = seen.width() / 3, height = seen.height() / 3, rows = (pictures + ACROSS - 1) / ACROSS;
        // The size of a picture is known only once the first has been taken, so the sheet is made
        // then.
        if (!sheet.width()) sheet = Image(width * ACROSS, height * rows);
        sheet.put(seen.resized(width, height), k % ACROSS * width, k / ACROSS * height, false);
    }
    _save(sheet, name);
}

// Saves numbered pictures, from "-001" to "-300" at most. Drawing and saving take time as well, so
// two pictures lie at least the given time apart, not exactly.
Task Script::_film(std::string name, float apart) {
    constexpr int MOST = 300;
    for (int k = 1; k <= MOST; ++k) {
        co_await drawn();
        _save(view::picture(), name + format("-%03d", k));
        co_await seconds(apart);
    }
}

Task Script::_press_pad(std::vector<std::string> words) {
    constexpr std::pair<std::string_view, uint32_t> BUTTONS[] = {
        {"A", Pad::A}, {"B", Pad::B}, {"X", Pad::X}, {"Y", Pad::Y}, {"LB", Pad::LEFT_SHOULDER}, {"RB", Pad::RIGHT_SHOULDER}, {"BACK", Pad::BACK},
        {"START", Pad::START}, {"UP", Pad::UP}, {"DOWN", Pad::DOWN}, {"LEFT", Pad::LEFT}, {"RIGHT", Pad::RIGHT}};
    // Outlives the call, so a stick that one step tilts stays tilted while later steps press
    // buttons.
    static Pad held;
    // Missing words become empty and read as 0, so "left" without numbers lets the left stick go
    // back to the middle.
    words.resize(4);
    const std::string& what = words[1];
    if (what == "off") {
        _pad.reset();
        co_await next_tick(2);
        co_return;
    }
    if (!_pad) {
        _pad = std::make_unique<VirtualPad>();
        co_await next_frame(2);                  // until it is found
    }
    const auto tilt = [&] { return Vec2{std::strtof(words[2].c_str(), nullptr), std::strtof(words[3].c_str(), nullptr)}; };
    if (what == "left") held.left = tilt();
    else if (what == "right") held.right = tilt();
    else if (what != "on") {
        // Buttons are added to what is held and taken back afterwards by restoring this copy. The
        // sticks keep their tilt during the press.
        const Pad before = held;
        for (const std::string& name : split(what, '+')) {
            if (name == "LT") held.left_trigger = 1;
            if (name == "RT") held.right_trigger = 1;
            for (const auto& [known, button] : BUTTONS)
                if (known == name) held.buttons |= button;
        }
        _pad->set(held);
        // Without a time the press lasts three ticks; with one, that many seconds.
        if (words[2].empty()) co_await next_tick(3);
        else co_await seconds(std::strtof(words[2].c_str(), nullptr));
        held = before;
    }
    // Sends the released buttons or the new tilt. For "on" it only passes on what was held
    // already.
    _pad->set(held);
    co_await next_tick(2);
}

// Drives to a goal and tells how it went. It gives up after 300 s or when the player has no car
// any more, and that sets _status to 1, which _drives() reads.
Task Script::_drive(Vec2 goal, float fastest) {
    constexpr float PATIENCE = 300;              // s
    if (!_driver) _driver = game->add(std::make_unique<Driver>(*game));
    Driver& driver = *_driver.get();
    driver.fastest = fastest;
    if (!driver.set_out(goal)) {
        say("DRIVE no street leads to (%.0f, %.0f)", double(goal.x), double(goal.y));
        co_return;
    }
    while (!driver.arrived && driver.took < PATIENCE && game->player->car.get()) co_await next_tick();
    // Kept before the driver is stopped, because both the line and the status below depend on it.
    const bool there = driver.arrived;
    driver.stop();
    say("DRIVE %s (%.0f, %.0f) %.0f m in %.0f s, stuck %d times", there ? "arrived at" : "gave up on the way to", double(goal.x), double(goal.y),
        double(driver.way), double(driver.took), driver.stuck);
    if (!there) _status = 1;
}

// Lets the hands try to lose the police until nobody wants him, he is dead or the patience is used
// up. The result goes into _free, where _getaways() picks it up.
Task Script::_flee(float patience) {
    constexpr float TAKEN_AWAY = 20, CLOSE = 40;             // m: within a tick, to the station; from a unit
    const Player& player = *game->player;
    Hands* const he = game->add(std::make_unique<Hands>(*game));
    he->lose_police();
    std::set<int64_t> met, drove;                // units that came near; his cars
    // Time is counted in ticks of 1/60 s. The last one stays at -1 when no unit ever came near,
    // and is printed like that.
    float took = 0, near = 0, alone = -1;        // s; the last: until the first of them met him
    Vec3 was = game->player_world_pos();
    bool arrested = false;
    for (; took < patience && game->crime.wanted > 0 && player.health > 0; took += 1 / 60.0f) {
        if (const Car* const his = player.car.get()) drove.insert(his->id);
        bool close = false;
        // Measured from his place at the end of the last tick. Helicopters don't count, and the
        // set keeps a unit once however often it comes back.
        for (const Car* unit : alive(game->police.units))
            if (unit->kind != "heli" && length(unit->position - was) < CLOSE) close = true, met.insert(unit->id);
        near += close ? 1 / 60.0f : 0;
        if (close && alone < 0) alone = took;
        co_await next_tick();
        // Compares this tick with the one before. A move of 20 m in 1/60 s would be 1200 m/s,
        // which no car does, so it means he was taken to the station. The value holds for one
        // tick, so it counts only when the loop ends with that same tick.
        arrested = length(game->player_world_pos() - std::exchange(was, game->player_world_pos())) > TAKEN_AWAY;
    }
    he->retire();
    _free = player.health > 0 && !arrested && game->crime.wanted == 0;
    say("FLEE %s after %.0f s, %.0f of them with police within 40 m, first after %.0f s, health=%.0f wanted=%d; met %d units, drove %d cars, has $%d", player.health <= 0 ? "dead" : arrested ? "arrested" : _free ? "rid of them" : "still hunted",
        double(took), double(near), double(alone), double(player.health), game->crime.wanted, int(met.size()), int(drove.size()), player.cash);
}

// Runs _flee() many times from random streets and counts how often he gets free. The same seed
// gives the same choices. Cash, health, crime and police are set again for each try, so that no
// try profits from the one before.
Task Script::_getaways(std::string kind, int many, int level, uint64_t seed, std::string means) {
    Random chance(seed);
    int free = 0;
    for (int k = 0; k < many; ++k) {
        const bool walks = kind == "foot";
        // The bribes can be had at once when they are the means to be tried. In other runs their
        // wait is set to 1e9, so none comes back to help him.
        for (Pickups::Item& item : game->pickups.items)
            if (item.type == "bribe") item.wait = means == "bribes" ? 0.0f : 1e9f;
        const std::vector<Vec2>& street = chance.pick(game->world->edges).pts;
        // Leaves room for the next point, which gives the heading: with 5 points the highest index
        // is 3 and its neighbour is 4.
        const size_t there = size_t(chance.whole(0, int(street.size()) - 2));
        _put_into(walks ? "bike" : kind, street[there], chance);
        // Takes the place of the random heading from _put_into(), so the car stands along the
        // street.
        _car.get()->heading = heading_of(street[there + 1] - street[there]);
        // Somebody on foot gets a bike as well, since _put_into() brings him to the street. He
        // gets off before it is removed.
        if (walks) game->player->exit_car(true), game->traffic._remove_car(_car.get());
        // Only a run by respray gives him money.
        game->player->cash = means == "respray" ? 500 : 0, game->player->health = 100;
        co_await seconds(2);
        while (game->player->enter_t > 0) co_await next_tick();
        if (!walks) _car.get()->spd = 15;            // he is under way
        // The old crime and its units go first, so the new crime alone sets the level.
        game->crime.forget(), game->police.dismiss();
        game->crime.add_crime(float(level), level, true);
        co_await _flee(180);
        free += _free;
        while (game->death.wasted_t > 0) co_await next_tick();
    }
    say("GETAWAYS %s, level %d%s%s: %d of %d", kind.c_str(), level, means.empty() ? "" : ", by ", means.c_str(), free, many);
}

// Puts him into a back yard and leaves him there without moving, to see whether the police find
// him within 120 s. Each try is told by itself, and the sum at the end.
Task Script::_hides(std::string kind, int many, int level, uint64_t seed) {
    constexpr float PATIENCE = 120;              // s
    Random chance(seed);
    int free = 0;
    for (int k = 0; k < many; ++k) {
        const Vec2 yard = back_yard(*game->world, chance);
        if (kind == "foot") game->player->position = {yard.x, game->world->ground_base(yard.x, yard.y) + 0.1f, yard.y}, game->player->velocity = {};
        else _put_into(kind, yard, chance);
        co_await seconds(2);
        game->crime.forget(), game->police.dismiss();
        game->crime.add_crime(float(level), level, true);
        float took = 0;
        // Nothing is bought while he hides, so less cash than these 1000 is read as an arrest.
        const int cash = game->player->cash = 1000;
        while (took < PATIENCE && game->crime.wanted > 0 && game->death.wasted_t <= 0) took += 1 / 60.0f, co_await next_tick();
        // Death and arrest are asked first. The wanted level alone can't tell an escape from an
        // arrest that wiped it out.
        const bool taken = game->death.wasted_t > 0 || game->player->cash < cash, rid = !taken && game->crime.wanted == 0;
        say("HIDES at %.0f %.0f: %s after %.0f s", double(yard.x), double(yard.y), rid ? "rid of them" : game->death.wasted_t > 0 ? "dead" : taken ? "arrested" : "still hunted", double(took));
        if (!taken) _tell_hunt();
        free += rid;
        while (game->death.wasted_t > 0) co_await next_tick();
    }
    say("HIDES %s, level %d: %d of %d", kind.c_str(), level, free, many);
}

// Keeps a hunt at one level for as long as it runs, by setting level, health and arrest time back
// on every tick. It has no end of its own, so whoever waits for it never gets any further.
Task Script::_besieged(int level) {
    for (;;) {
        // Half a step above the level, such as 3.5 for 3, so a small loss of heat within the tick
        // doesn't reach the lower one.
        game->crime.heat = float(level) + 0.5f, game->crime.wanted = level, game->crime.crime_t = 0;
        game->player->health = 100, game->police.busted_t = 0;
        // The car is mended only below half of its strength, so damage can be seen until then. The
        // fire is put out first, or it would go on burning on a whole car.
        if (Car* const his = game->player->car.get(); his && his->hp < Car::MAX_HP / 2) {
            if (Node* const fire = his->fire_node.get()) fire->retire();
            his->fire_t = 0, his->hp = Car::MAX_HP;
            his->repaint(his->paint);
        }
        co_await next_tick();
    }
}

// A car of that kind there, and him in it.
void Script::_put_into(const std::string& kind, Vec2 at, Random& chance) {
    Player& player = *game->player;
    // He gets out before the old car is removed, so he is never left in a car that is gone. Thus
    // there is one car of the script at a time.
    if (Car* const last = _car.get()) player.exit_car(true), game->traffic._remove_car(last);
    _car = game->traffic._add_car({at.x, 0, at.y}, chance.uniform(-PI, PI), {0.9f, 0.25f, 0.3f}, "parked", kind);
    player.position = _car.get()->position + UP;
    player.enter_car(_car.get());
}

// Drives between random places and counts the arrivals. The driver is the same one that _drive()
// uses, so the sight that is set here holds for these drives and later ones.
Task Script::_drives(int many, uint64_t seed, std::string kind, float sees) {
    if (!_driver) _driver = game->add(std::make_unique<Driver>(*game));
    _driver.get()->sees = sees;
    Random chance(seed);
    int arrived = 0;
    for (int k = 0; k < many; ++k) {
        _put_into(kind, chance.pick(chance.pick(game->world->edges).pts), chance);
        const Vec2 from = xz(_car.get()->position);
        // Starts at distance 0, so the loop below draws at least once and goes on until the goal
        // is 250 m or more away in a straight line.
        Vec2 to = from;
        while (length(to - from) < 250) to = chance.pick(chance.pick(game->world->edges).pts);
        const int before = _status;
        // _drive() reports through _status, so it is cleared for each drive and joined with its
        // old value afterwards. A failure before this drive is kept even when the drive itself
        // succeeds.
        _status = 0;
        // The shorter the sight, the slower he may go: 40 allows 14, while 60 would allow 21 and
        // is cut to 20.
        co_await _drive(to, std::min(20.0f, 0.35f * sees));
        arrived += _status == 0;
        if (_status) say("DRIVES from (%.0f, %.0f)", double(from.x), double(from.y)), _tell();
        _status |= before;
    }
    say("DRIVES %d of %d arrived", arrived, many);
}

// Writes nothing and reports no failure when the program runs without drawing. An empty picture
// counts as failed.
void Script::_save(const Image& picture, const std::string& name) {
    if (!run::draws()) return;
    const std::string path = run::option("--outdir=").value_or("shots") + "/" + name + ".png";
    const bool saved = picture.width() && picture.save(path);
    say("PICTURE %s %s", saved ? "saved" : "failed", path.c_str());
    if (!saved) _status = 1;
}

// Carries him along the lanes from the nearest crossing. The rest is checked between two
// stretches, so the last one is finished: 100 m over stretches of 30 m become 120.
Task Script::_ride(float metres, float speed) {
    World& world = *game->world;
    const int node = world.nearest_node(xz(game->player->position));
    World::Lane lane{world.adj[size_t(node)].front(), 0, 0};
    // Direction 0 leads away from the edge's end a. The crossing may be either end, and he has to
    // leave it, not arrive at it.
    lane.dir = world.edges[size_t(lane.edge)].a == node ? 0 : 1;
    for (; metres > 0; lane = world.next_lane(lane.edge, lane.dir)) {
        const std::vector<Vec2> way = world.lane(lane.edge, lane.dir);
        for (size_t i = 0; i + 1 < way.size() && metres > 0; ++i) {
            co_await _carry(way[i], way[i + 1], speed);
            metres -= length(way[i + 1] - way[i]);
        }
    }
    // _carry() leaves him with the speed of the last stretch, and without this he would go on with
    // it.
    game->player->velocity = {};
}

Task Script::_stroll(float metres, float speed) {
    const Player& player = *game->player;
    const Vec2 from = xz(player.position), ahead{C::fwd(player.heading).x, C::fwd(player.heading).z};
    std::vector<Vec2> walk;
    size_t k = 0;                                // he is between this point and the next
    float least = 1e9f;
    for (const std::vector<Vec2>& one : game->world->ped_paths)
        for (size_t i = 0; i < one.size(); ++i) {
            const Vec2 a = one[i], b = one[(i + 1) % one.size()];
            // The distance to the stretch, less up to 1 m when it leads where he looks, and up to
            // 1 m more when it leads back. One that is 0.5 m away and straight ahead scores -0.5
            // and beats one underfoot that runs across, with 0. A stretch that he has already
            // reached the end of gets 1 m more.
            const float off = length(nearest_on(a, b, from) - from) - dot(unit(b - a), ahead) + (length(b - from) < 0.1f ? 1.0f : 0.0f);
            if (off < least) least = off, walk = one, k = i;
        }
    for (Vec2 at = from; metres > 0; at = walk[k]) {
        // The paths are closed, so after the last point he goes on to the first.
        k = (k + 1) % walk.size();
        const float far = length(walk[k] - at);
        // The last stretch is cut to what is left: 3 m of a 10 m stretch end at 0.3 of the way.
        // The small minimum avoids a division by zero between two equal points.
        co_await _carry(at, lerp(at, walk[k], std::min(1.0f, metres / std::max(far, 0.01f))), speed);
        metres -= far;
    }
    game->player->velocity = {};
}

// Sets him on by hand, tick by tick, at the height of the ground; at 3 m/s that is 0.05 m a tick.
// For two equal points the loop doesn't run, so nothing is divided by a length of zero.
Task Script::_carry(Vec2 from, Vec2 to, float speed) {
    Player& player = *game->player;
    const Vec2 step = to - from;
    const float far = length(step);
    for (float on = 0; on < far; on += speed / 60) {
        const Vec2 at = from + step * (on / far);
        player.position = {at.x, game->world->ground_base(at.x, at.y), at.y};
        // The step is divided by its length, so the velocity is just as fast as the speed asked
        // for and fits the way he is moved.
        player.velocity = Vec3{step.x, 0, step.y} * (speed / far);
        player.heading = turned(player.heading, heading_of(step), 0.08f);
        player.cam_yaw = player.heading + PI;
        co_await next_tick();
    }
}

void Script::_tell_people() const {
    const Camera* const eye = Camera::current();
    const Vec3 player = game->player_world_pos();
    int there = 0, near = 0, in_view = 0, close = 0;
    for (const Ped* ped : alive(game->peds)) {
        const float far = length(ped->position - player);
        // The cheap tests come first and the line of sight last, as it runs for everybody in the
        // list. Without a camera nobody counts as seen.
        const bool seen = eye && far < 100 && eye->sees(ped->position + UP) && game->nav_los(xz(eye->world_place().origin), xz(ped->position));
        ++there, near += far < 60, in_view += seen, close += seen && far < 40;
        say("P %.1f %.1f %s %s spd=%.1f pause=%.1f %s%s%s", double(ped->position.x), double(ped->position.z), ped->hum ? ped->hum->kind.c_str() : "-", seen ? "seen" : "-", double(ped->spd),
            double(ped->pause_t), ped->act.c_str(), ped->street_role.empty() ? "" : " role=", ped->street_role.c_str());
    }
    say("PEOPLE %d, %d within 60 m, in view %d within 100 m and %d within 40 m", there, near, in_view, close);
    int drive = 0, parked = 0, around = 0;
    for (const Car* car : alive(game->cars)) {
        const float far = length(car->position - player);
        around += far < 150;
        if (!eye || far > 120 || !eye->sees(car->position + UP) || game->world->hides(eye->world_place().origin, car->position + UP)) continue;
        // Whatever isn't steered by the traffic counts as standing, the player's own car included.
        ++(car->mode == "ai" ? drive : parked);
    }
    say("CARS %d within 150 m, in view %d that drive and %d that stand within 120 m", around, drive, parked);
}

void Script::_tell_near(float far) const {
    const Vec3 player = game->player_world_pos();
    // Keeps the test of the distance in one place for cars and people. The player's own car and
    // the dead are left out by the loops below.
    const auto tell = [&](const char* kind, Vec3 at, float heading, float speed) {
        if (length(at - player) < far) say("NEAR %s %.1f %.1f heading=%.2f spd=%.1f", kind, double(at.x), double(at.z), double(heading), double(speed));
    };
    for (const Car* car : alive(game->cars))
        if (car != game->player->car.get()) tell(car->kind.c_str(), car->position, car->heading, car->spd);
    for (const Ped* ped : alive(game->peds))
        if (!ped->dead) tell("person", ped->position, ped->heading, ped->spd);
}

void Script::_tell_hunt() const {
    const Vec3 player = game->player_world_pos();
    say("HUNT wanted=%d heat=%.2f units=%d busted=%.1f health=%.0f", game->crime.wanted, double(game->crime.heat), int(game->police.units.size()),
        double(game->police.busted_t), double(game->player->health));
    for (const Car* unit : alive(game->police.units))
        say("U %s %.1f %.1f far=%.0f spd=%.1f out=%d crew=%d seated=%d stuck=%.1f rev=%.1f hp=%.0f", unit->kind.c_str(), double(unit->position.x), double(unit->position.z),
            double(length(unit->position - player)), double(unit->spd), unit->chase.out_n, unit->chase.crew, int(unit->occ.size()), double(unit->chase.stuck),
            double(unit->chase.rev), double(unit->hp));
    // The sort is asked before the cast, because static_cast doesn't check whether this person
    // really is a cop.
    for (const Ped* ped : alive(game->peds))
        if (const Cop* const cop = ped->sort == Ped::COP ? static_cast<const Cop*>(ped) : nullptr)
            say("C %s %.1f %.1f far=%.1f hp=%.0f%s", cop->state.c_str(), double(cop->position.x), double(cop->position.z), double(length(cop->position - player)), double(cop->hp),
                cop->dead ? " dead" : "");
}

// Prints where the player is and how he fares. CAR appears only when he has a car and GOAL only
// when the mission has a place, so whoever reads these lines can't count on either.
void Script::_tell() const {
    const Player& p = *game->player;
    const Vec3 at = game->player_world_pos();
    if (const Car* const car = p.car.get())
        say("CAR %s spd=%.2f lat=%.2f steer=%.2f yaw=%.2f heading=%.2f y=%.2f hp=%.0f enter=%.2f", car->kind.c_str(), double(car->spd), double(car->lat),
            double(car->steer), double(car->yaw_w), double(car->heading), double(car->position.y), double(car->hp), double(p.enter_t));
    say("AT %.2f %.2f %.2f heading=%.2f speed=%.2f up=%.2f health=%.0f armor=%.0f cash=%d weapon=%s swim=%.1f t=%.2f", double(at.x), double(at.y), double(at.z),
        double(p.heading), double(length(level(p.velocity))), double(p.velocity.y), double(p.health), double(p.armor), p.cash, std::string(p.weapon()).c_str(),
        double(p.swim_t), double(game->t));
    if (const Vec3 goal = mission_target(*game); somewhere(goal)) say("GOAL %.1f %.1f", double(goal.x), double(goal.z));
    std::string rounds;
    // Guns without any rounds are left out. "12+24" means 12 loaded and 24 in reserve, and without
    // rounds the line still comes, with nothing behind its name.
    for (const auto& [gun, left] : p.ammo)
        if (left.loaded + left.reserve > 0) rounds += format(" %s %d+%d", gun.c_str(), left.loaded, left.reserve);
    say("ROUNDS%s", rounds.c_str());
    say("COUNTS nodes=%d visuals=%d triangles=%d cars=%d shaders=%d", counters().nodes, counters().visuals, counters().triangles, int(game->cars.size()),
        int(view::programs().size()));
}
