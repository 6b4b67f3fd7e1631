/*
 * Runs one staged capture inside the game. The options are read first; the first step after the
 * game has started finds the name in the tables and launches its coroutine, which goes on beside
 * the frame counter. The two share `frame` and `last`: step counts and takes the final picture
 * when they meet, while a capture can bring the end nearer. Expectations that fail and pictures
 * that a capture can't save add up in `_wrong`, and the final picture turns that into the exit
 * code.
 */
#include "diagnostics/capture.h"

#include "arena/mode_br.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "diagnostics/cost.h"
#include "diagnostics/unattended.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/image.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

const Captures* const FAMILIES[] = {&VIEW_CAPTURES, &CITY_CAPTURES, &PEOPLE_CAPTURES, &VEHICLE_CAPTURES, &FIGHT_CAPTURES, &PLAY_CAPTURES, &HOLD_CAPTURES};

// Null when no entry fits, so the caller needs something to fall back on.
const NamedCapture* known(std::string_view name) {
    const NamedCapture* best = nullptr;          // the longest beginning: "houseclose" before "house"
    for (const Captures* family : FAMILIES)
        for (const NamedCapture& one : *family) {
            const bool fits = one.name.ends_with('*') ? name.starts_with(one.name.substr(0, one.name.size() - 1)) : name == one.name;
            // Both lengths include the star, so comparing them compares the beginnings: "house*"
            // has 6, "houseclose*" has 11 and wins. At equal length the earlier entry stays.
            if (fits && (!best || !best->name.ends_with('*') || one.name.size() > best->name.size())) best = &one;
            // An exact name ends the search, whatever beginnings fitted before it.
            if (one.name == name) return &one;
        }
    return best;
}

// A name with a star can't be asked for as it stands, so it is told once for each word of its
// examples: "vclose_*" with "sedan heli_side" gives vclose_sedan and vclose_heli_side. Without
// examples it is not told.
void tell_all() {
    for (const Captures* family : FAMILIES)
        for (const NamedCapture& one : *family) {
            if (!one.name.ends_with('*')) {
                say("CAPTURE %s %d", std::string(one.name).c_str(), one.frames);
                continue;
            }
            std::string_view rest = one.examples;
            while (!rest.empty()) {
                const size_t end = std::min(rest.find(' '), rest.size());
                say("CAPTURE %s%s %d", std::string(one.name.substr(0, one.name.size() - 1)).c_str(), std::string(rest.substr(0, end)).c_str(), one.frames);
                // The last word has no space behind it, and remove_prefix must not go beyond the
                // end. With "sedan heli_side" the first round drops 6 characters; the second finds
                // 9 left and drops 9, not 10.
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
        }
}

// Whole numbers from 1 up, with commas between them; empty when it is nonsense.
std::vector<int> numbers(const std::string& text) {
    std::vector<int> found;
    for (const char* at = text.c_str(); *at;) {
        char* end = nullptr;
        const long number = std::strtol(at, &end, 10);
        // "5,10" gives 5 and 10. One bad part empties the whole list: "5,,10" has no digits at the
        // second comma, "5x" stops at a letter, and 0 is too small. Callers therefore take an
        // empty list for an error.
        if (end == at || number < 1 || (*end && *end != ',')) return {};
        found.push_back(int(number));
        at = *end ? end + 1 : end;
    }
    return found;
}

}  // namespace

Capture::Capture(Game& game) : game(game) {
    order = unattended::LAST;
    runs = ALWAYS;                               // the pause menu has its picture, too
}

// False, after a warning, when an option makes no sense. Without --frames, `last` keeps its
// default.
bool Capture::read(const std::string& asked) {
    game.shot_mode = true;
    name = asked;
    _outdir = run::option("--outdir=").value_or("shots");
    if (const auto text = run::option("--capture=")) {
        _extra = numbers(*text);
        if (_extra.empty()) return warn("--capture=%s is no list of frames", text->c_str()), false;
    }
    const auto frames = run::option("--frames=");
    if (!frames) return true;
    // For "all" the number of frames isn't known yet: _set_up takes it from the table once the
    // capture is found. A list such as "12,20" is refused here, as only one frame can be the last.
    _all = *frames == "all";
    const std::vector<int> number = numbers(*frames);
    if (number.size() == 1) last = number[0];
    if (_all || number.size() == 1) return true;
    warn("--frames=%s is neither \"all\" nor a whole number from 1 up", frames->c_str());
    return false;
}

void Capture::_set_up() {
    // Set before anything else, because the early returns below must not lead to a second round in
    // the next step.
    _set = true;
    world = game.world;
    if (name == "list") return tell_all(), scene::quit();
    // Comes before the capture is staged, so a capture that sets an hour of its own overrides the
    // one asked for.
    if (game.tod_arg >= 0) hour(game.tod_arg);
    // With a game mode running, the name only serves for the file: the stage is the arena's, and
    // no table is searched.
    if (game.mode_node) return void(_in_the_arena());
    const NamedCapture* one = known(name);
    if (!one) {
        say("SHOT there is no capture %s: this is the city from the air", name.c_str());
        // "aerial" has to stay in one of the tables, since the result is used below without
        // another test for null.
        one = known("aerial");
    }
    if (_all) last = one->frames > 0 ? one->frames : 1 << 30;
    // A capture that never ends gets 1 << 30 even when --frames named a number. It has to finish
    // by itself, through ends_in or save_as_last.
    if (one->frames == 0) last = 1 << 30;
    one->play(*this);
}

// In the arena the player stands on the nearest street, looks along it, and has company.
Task Capture::_in_the_arena() {
    const Street street = _road_view(start());
    stand(street.at, street.heading());
    if (ModeBR* const match = dynamic_cast<ModeBR*>(game.mode_node)) match->shot_setup(game.player->position, {street.way.x, 0, street.way.y});
    while (true) turn_view(street.heading() + PI, -0.12f), co_await next_frame();
}

void Capture::step(float) {
    // Frames before the start don't count, so the capture is staged in frame 1, when the world and
    // the player can be used.
    if (!game.started) return;
    ++frame;
    if (!_set) _set_up();
    static const bool perf = run::flag("--perf"), all = run::flag("--perfall");
    // With 40 frames the cost is told in frame 38. --perfall adds every tenth frame, but does
    // nothing without --perf.
    if (perf && (frame == last - 2 || (all && frame % 10 == 0))) _tell_cost();
    if (frame % 5 == 0) {
        const ModeBase* const arena = game.mode_node;
        const std::string rivals = arena ? format(" agents=%d alive=%d hp=%g", int(arena->agents.size()), arena->alive_agents(), double(game.player->health)) : "";
        say("frame %d t=%d%s", frame, int(scene::clock_us() / 1000), rivals.c_str());
    }
    if (frame % 20 == 0 && name.starts_with("tb_")) _tell_player();
    // --shot=hotel with --capture=5,10 gives hotel_f5 and hotel_f10. The run goes on after them
    // unless one can't be saved.
    if (std::find(_extra.begin(), _extra.end(), frame) != _extra.end()) {
        _save_shot(name + format("_f%d", frame), false);
        if (const Car* const car = game.player->car.get()) _tell_rotors(*car);
    }
    // Only equality ends the run, so `last` must lie ahead whenever it is changed: once passed, it
    // would never be met.
    if (frame == last) _save_shot(name, true);
}

// ---- for the captures

Camera& Capture::eye() {
    // Made when first asked for, so a capture that never calls this keeps the player's camera. The
    // game holds the node; later calls get the same one, with whatever was changed on it.
    if (!_eye) {
        Camera* const made = game.add<Camera>("ShotCam");
        made->far = 4000;
        _eye = made;
    }
    return *_eye.get();
}

void Capture::look(Vec3 from, Vec3 at, float fov, Vec3 up) {
    Camera& camera = eye();
    camera.position = from;
    camera.fov = fov;
    // A camera can't be levelled by an `up` that lies along its line of sight. Within about 2.6
    // degrees of it (cosine above 0.999), as when looking straight down with the default UP,
    // negative z takes its place.
    camera.look_at(at, std::abs(dot(unit(at - from), up)) > 0.999f ? Vec3{0, 0, -1} : up);
    camera.look_through();
    show_display(false);
}

void Capture::as_player(bool with_display) {
    game.player->cam->look_through();
    show_display(with_display);
}

void Capture::turn_view(float yaw, float pitch) {
    game.player->cam_yaw = yaw, game.player->cam_pitch = pitch;
    // In seconds, hence the division of microseconds. Looking as if the mouse had just moved keeps
    // the game from turning the view back for a while; a capture that needs it longer calls this
    // in each frame.
    game.last_mouse = double(scene::clock_us()) / 1e6;
}

void Capture::show_display(bool on) {
    unattended::show_display(game, on);
    unattended::show_signs(game, on);            // one hangs over what stands at the start
}

// The hour is stored before _apply and _cars are called, so that light and cars follow it at once.
// Without a city nothing happens.
void Capture::hour(float of_day) {
    if (!game.city) return;
    game.city->tod = of_day;
    game.city->frozen = true;
    game.city->_apply();
    game.city->_cars();
}

// Counts from the start of the capture, not from now, and returns at once when that frame has
// passed. For a wait from now on there is next_frame.
Task Capture::until(int then) {
    while (frame < then) co_await next_frame();
}

Task Capture::chk_save(std::string of) {
    co_await save("chk_" + of + ".png");
    say("CHK saved %s", of.c_str());
}

// A failure here is counted and the capture goes on, whereas _save ends the program at once. When
// nothing is drawn there is no picture to miss, and that is no failure. The name is taken by value
// because the coroutine outlives the caller's temporary string.
Task Capture::save(std::string file) {
    co_await drawn();                            // this very frame
    if (!run::draws()) co_return;
    const Image picture = view::picture();
    if (picture.width() && picture.save(_outdir + "/" + file, 0.88f)) co_return;
    say("SHOT failed %s/%s", _outdir.c_str(), file.c_str());
    ++_wrong;
}

// Never later than already planned: in frame 30 with `last` at 40, ends_in(2) makes it 32 and
// ends_in(20) leaves 40.
void Capture::ends_in(int frames) { last = std::min(last, frame + frames); }

void Capture::save_as_last(const Image& picture) { _save(picture, name, true); }

// Doesn't stop the capture, so one run can tell several wrongs; a caller that can't go on has to
// return by itself.
void Capture::expect(bool right, const char* what, ...) {
    if (right) return;
    va_list more;
    va_start(more, what);
    say("WRONG %s: %s", name.c_str(), formatted(what, more).c_str());
    va_end(more);
    ++_wrong;
}

// A place on the map has x and y, and its y is the world's z. Needs `world`, so it can't be used
// before _set_up.
Vec3 Capture::ground(Vec2 at, float above) const { return {at.x, world->ground_base(at.x, at.y) + above, at.y}; }

// Puts him slightly above the ground and takes his speed away, so that he doesn't slide on from
// where he was. The heading is kept in two fields that must agree, and the camera goes behind him.
void Capture::stand(Vec2 at, float heading) {
    Player& player = *game.player;
    player.position = ground(at, 0.05f);
    player.velocity = {};
    player.heading = player.rotation.y = heading;
    player.cam_yaw = heading + PI;
    player.cam_pitch = -0.05f;
}

Car* Capture::park(const std::string& kind, Vec2 at, float heading, Color paint, const std::string& mode) {
    return game.traffic._add_car(ground(at), heading, paint, mode, kind);
}

void Capture::seat(Car& car) {
    game.player->position = car.position + UP;
    game.player->enter_car(&car);
    // Shortens what enter_car has just begun, so it has to follow that call; a time that is
    // shorter still is kept.
    game.player->enter_t = std::min(game.player->enter_t, 0.0001f);
}

void Capture::clear(Vec2 around, float cars, float people) {
    const auto within = [&](const Node& one, float far) { return length(xz(one.position) - around) < far; };
    // Walks over a copy, because removing a car may change game.cars under the loop. People are
    // only moved, by 80 along both axes, so their list stays as it is. With the default radius of
    // 0 no distance is small enough, and nobody moves.
    for (Car* car : alive(std::vector(game.cars)))
        if (within(*car, cars)) game.traffic._remove_car(car);
    for (Ped* ped : alive(game.peds))
        if (within(*ped, people)) ped->_stand_at({ped->position.x + 80, ped->position.z + 80}), ped->_show_here();
}

Humanoid* Capture::body(const std::string& kind, float height, const std::string& holds, Vec3 at, float heading) {
    Humanoid* const made = game.add<Humanoid>()->setup(kind, {.height = height});
    made->position = at;
    made->rotation.y = heading;
    // A body without a pose is returned placed but unarmed.
    if (!made->pose) return made;
    made->give_weapons();
    made->set_weapon(holds);
    return made;
}

// ---- places

float Capture::Street::heading() const { return heading_of(way); }
Vec2 Capture::start() const { return xz(world->start_pos); }

// The label must match exactly. An unknown one gives the start, which a caller can compare with to
// notice it.
Vec2 Capture::_district(std::string_view wanted) const {
    for (const auto& [label, at] : world->district_labels)
        if (label == wanted) return at;
    return start();
}

// Rates points along the streets by what lies ahead of them, in both directions. At 7 steps of 9
// it looks for houses at two depths on either side, so 28 is the most; a step off the road costs
// 2, which is how bends lose, and distance from the centre costs 0.01 each. A fully lined street
// 100 away gets 27. If nothing gets above -1, the centre itself comes back with the default
// direction and width.
Capture::Street Capture::_street_view(Vec2 centre, float radius) const {
    Street best{centre};
    float most = -1;
    for (const Layout::Edge& edge : world->edges) {
        if (edge.w < 9 || edge.w > 22) continue;
        // Starts at 1 and stops before the last point, because the direction is taken from the
        // neighbours on both sides. Streets of two points are therefore left out.
        for (size_t i = 1; i + 1 < edge.pts.size(); i += 3) {
            const Vec2 at = edge.pts[i], t = unit(edge.pts[i + 1] - edge.pts[i - 1]);
            if (length(at - centre) > radius) continue;
            for (const Vec2 way : {t, -t}) {
                const Vec2 right = right_of(way);
                float score = -0.01f * length(at - centre);
                for (int k = 1; k <= 7; ++k) {
                    const Vec2 there = at + way * float(9 * k);
                    for (const float side : {1.0f, -1.0f})
                        for (const float off : {7.0f, 14.0f}) {
                            const Vec2 house = there + right * (side * (edge.w / 2 + off));
                            score += world->in_block(house.x, house.y);
                        }
                    score -= world->is_road(there.x, there.y) ? 0 : 2;
                }
                if (score > most) most = score, best = {at, way, edge.w};
            }
        }
    }
    return best;
}

// Simply the nearest inner point of a street that is wide enough, without regard to houses or
// bends. When none fits, the centre comes back with the default direction and width.
Capture::Street Capture::_road_view(Vec2 centre, float least_width) const {
    Street best{centre};
    float least = 1e9f;
    for (const Layout::Edge& edge : world->edges)
        for (size_t i = 1; i + 1 < edge.pts.size() && edge.w >= least_width && edge.w <= 22; ++i)
            if (const float far = length(edge.pts[i] - centre); far < least) least = far, best = {edge.pts[i], unit(edge.pts[i + 1] - edge.pts[i - 1]), edge.w};
    return best;
}

Capture::Rig Capture::_shot_road() {
    Rig rig{world->start_pos, {0, 0, -1}, {1, 0, 0}, world->start_pos};
    float most = -1;
    for (const Layout::Edge& edge : world->edges) {
        if (edge.pts.size() < 2) continue;
        const Vec2 a = edge.pts.front(), way = edge.pts.back() - a, middle = a + way * 0.5f, right = unit(right_of(way));
        const float straight = length(way);
        // The straight line between the ends must be at least 97% of the street's own length: 100
        // against 103 passes, 100 against 105 is too bent. The max keeps a length of zero from
        // dividing.
        if (length(middle - start()) > 220 || straight < 40 || straight / std::max(1.0f, edge.len) < 0.97f) continue;
        bool dry = true;
        // Nine places from end to end, each 14 to both sides: one in water rules the street out.
        for (int k = 0; k <= 8 && dry; ++k)
            for (const float off : {-14.0f, 14.0f}) {
                const Vec2 at = a + way * (float(k) / 8) + right * off;
                dry &= !world->is_water(at.x, at.y);
            }
        // Length counts in full, distance by a quarter: 120 long and 80 away gives 100, and loses
        // to 110 long and 20 away with 105.
        const float score = straight - 0.25f * length(middle - start());
        if (!dry || score <= most) continue;
        most = score;
        const Vec2 t = way / straight;
        // `side` is the way turned by a quarter: for (0, -1) it is (1, 0), just as in the default
        // above. The end is the junction, if the street has a valid one, else its last point.
        rig = {ground(middle), {t.x, 0, t.y}, {-t.y, 0, t.x}, ground(edge.b >= 0 && edge.b < int(world->nodes.size()) ? world->nodes[size_t(edge.b)] : edge.pts.back()), edge.w};
    }
    say("SHOTROAD (%g, %g, %g) t (%g, %g, %g) w %g", double(rig.middle.x), double(rig.middle.y), double(rig.middle.z), double(rig.way.x), double(rig.way.y),
        double(rig.way.z), double(rig.width));
    return rig;
}

// ---- what is saved and told

void Capture::_tell_cost() const {
    // Where -1 is told, there was nothing to count: no screen filter, or no people at all.
    const Counters& c = counters();
    say("PERF %s mobile=%s anime=%s draws=%d prims=%d objs=%d lines=%d peds=%d cars=%d", name.c_str(), Settings::mobile() ? "true" : "false",
        ArtStyle::anime ? "true" : "false", c.draws, c.triangles, c.visuals, ScreenFilter::I ? ScreenFilter::I->render_lines() : -1,
        game.peds.empty() ? -1 : int(game.peds.size()), int(game.cars.size()));
    say("PERFCPU %s process_ms=%.2f physics_ms=%.2f nodes=%d objects=%d mem_mb=%.0f", name.c_str(), double(c.step_ms), double(c.tick_ms), c.nodes, c.objects,
        double(c.memory_mb));
    if (run::flag("--perfdump")) tell_heaviest(game);
}

void Capture::_tell_player() const {
    const Player& player = *game.player;
    // A weapon without an entry is told with default rounds; find is used because [] would add
    // one, and can't on a const player.
    const auto rounds = player.ammo.find(player.weapon());
    const Player::Rounds has = rounds == player.ammo.end() ? Player::Rounds() : rounds->second;
    const auto fallen = std::count_if(game.peds.begin(), game.peds.end(), [](const Handle<Ped>& one) { return one && one.get()->name == "Dummy" && one.get()->dead; });
    say("TB %s f=%d w=%s ammo=[%d, %d] pitch=%.3f kick=%.2f dead=%d", name.c_str(), frame, std::string(player.weapon()).c_str(), has.loaded, has.reserve, double(player.cam_pitch),
        double(player.hum->pose->kick), int(fallen));
}

// Do its parts turn?
void Capture::_tell_rotors(const Car& car) const {
    // A missing part reads as no rotation, so a car without rotors tells zeros instead of failing.
    // Each part is read about the axis it turns on: y, z or x.
    const auto part = [&](const char* called) {
        const Node* const found = car.model ? car.model->find(called) : nullptr;
        return found ? found->rotation : Vec3();
    };
    say("CAPTURE f=%d %s rotor=%.2f main_yaw=%.2f prop=%.2f wheel=%.2f", frame, car.kind.c_str(), double(car.rotor), double(part("RotorMain").y), double(part("Prop").z),
        double(car.wheels.empty() ? 0 : car.wheels.begin()->second->rotation.x));
}

// Waits for this very frame to be drawn.
Task Capture::_save_shot(std::string file, bool last_one) {
    co_await drawn();
    // Without drawing, an empty image is passed on, and _save then counts it as saved.
    _save(run::draws() ? view::picture() : Image(), file, last_one);
}

void Capture::_save(const Image& picture, const std::string& file, bool last_one) {
    const std::string path = _outdir + "/" + file + ".png";
    const bool saved = !run::draws() || (picture.width() && picture.save(path));
    if (!saved) say("SHOT failed %s", path.c_str());
    else if (last_one && run::draws()) say("SHOT saved %s fps %d", path.c_str(), int(counters().fps));
    // The final picture ends the run, and so does any picture that fails here. The code is 0 only
    // if this one was saved and nothing went wrong before: one failed expectation gives 1 even
    // with a good picture.
    if (last_one || !saved) scene::quit(saved && !_wrong ? 0 : 1);
}
