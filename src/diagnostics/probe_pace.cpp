// How long frames take, and why one took too long.
#include "diagnostics/probes.h"

#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "effects/boom.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/emitter.h"
#include "platform/event.h"
#include "platform/input.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Measures how long frames take and looks for what made one long. One task runs a fixed tour of
// turning, driving and leaping about the city, another plays scripted input phase by phase, and a
// third watches without end, naming what was added, came into sight or was built shortly before a
// long frame. The first two gather their times in Frames, one entry after each awaited frame.
// Audits of materials, meshes and seats run alongside and write to the same log.
void press(Key key, bool down) { input::send({.kind = Event::KEY, .key = key, .pressed = down}); }
void click(bool down) { input::send({.kind = Event::BUTTON, .button = Mouse::LEFT, .pressed = down}); }

// ms between frames on the true clock, and what went on meanwhile
struct Frames {
    // Kept in the order drawn; the warm-up cut and the list of phases in hitch_test depend on it.
    std::vector<std::pair<float, std::string>> all;
    // Reads the counter of the frame just finished, so call it once after each next_frame: twice
    // would count a frame double.
    void take(const std::string& phase) { all.push_back({counters().frame_ms, phase}); }
    // Sorts a copy, shortest first, so that callers can pick percentiles by index and find the
    // longest at the back.
    std::vector<float> sorted() const {
        std::vector<float> ms;
        for (const auto& [took, phase] : all) ms.push_back(took);
        std::sort(ms.begin(), ms.end());
        return ms;
    }
};

void tell_segment(const char* name, Frames& frames) {
    const std::vector<float> ms = frames.sorted();
    const size_t n = ms.size();
    if (n < 2) return say("SCEN %s frames=%d", name, int(n));
    double sum = 0;
    for (const float one : ms) sum += double(one);
    // The rate is frames over total time, not a mean of rates: frames of 10 and 30 ms give 2 *
    // 1000 / 40 = 50. The percentiles are plain indices: of 200 frames p95 is ms[190], and the
    // index stays below n.
    say("SCEN %s frames=%d secs=%.1f avg_fps=%.1f avg_ms=%.1f p95=%.1f p99=%.1f max=%.0f over100=%d", name, int(n), sum / 1000, double(n) * 1000 / sum, sum / double(n),
        double(ms[size_t(double(n) * 0.95)]), double(ms[size_t(double(n) * 0.99)]), double(ms.back()), int(std::count_if(ms.begin(), ms.end(), [](float one) { return one > 100; })));
    // The same Frames serves the next segment, which must start empty.
    frames.all.clear();
}

std::string map_of(const std::map<std::string, int>& counts) {
    std::string text;
    for (const auto& [what, count] : counts) text += format("%s\"%s\": %d", text.empty() ? "" : ", ", what.c_str(), count);
    return "{ " + text + " }";
}

// All of its numbers and pictures: who has the same could be the same.
std::string look_of(const Material& m) {
    // Starts with the key that audit_materials counts as a config, then adds the values, so one
    // config can split into several looks.
    std::string key = Game::_warm_mat_key(&m);
    const auto add = [&](const auto& value) {
        // Plain values go in as raw bytes, shared ones as the address they point to. Two pictures
        // with the same content but in separate objects therefore differ, and the key is neither
        // readable text nor of use in another run.
        if constexpr (std::is_trivially_copyable_v<std::decay_t<decltype(value)>>) key.append(reinterpret_cast<const char*>(&value), sizeof value);
        else key += format("%p", static_cast<const void*>(value.get()));
    };
    for (const Color& color : {m.color, m.glow}) add(color);
    for (const float number : {m.glow_energy, m.rough, m.metal}) add(number);
    for (const auto& map : {m.picture, m.normals}) add(map);
    for (const Vec3 uv : {m.uv_scale, m.uv_shift}) add(uv);
    for (const auto& [name, value] : m.values) key += "|" + name, std::visit(add, value);
    return key;
}

// Which materials there are, and how many of them are alike.
void audit_materials(const Game& game) {
    std::map<std::string, int> kinds, features;
    // A material shared by many visuals counts once, under the kind of the first visual that shows
    // it.
    std::set<const Material*> all;
    std::set<std::string> alike, equal;
    for (const Visual* visual : game.all<Visual>()) {
        // The car is asked for first, so a visual with a skeleton counts as car if it hangs below
        // one.
        const std::string kind = visual->above<Car>() ? "car" : visual->skeleton ? "char" : "world";
        for (int i = 0; visual->mesh && i < int(visual->mesh->surfaces().size()); ++i)
            for (auto material = visual->in_effect(i); material; material = material->next)
                if (all.insert(material.get()).second) {
                    const Material& m = *material;
                    ++kinds[kind], alike.insert(Game::_warm_mat_key(&m)), equal.insert(look_of(m));
                    // Adding false still creates the entry, so a feature that no material uses is
                    // listed with 0.
                    for (const auto& [feature, has] : {std::pair{"transp", m.way != Material::SOLID}, {"vcol", m.vertex_colors}, {"normals", bool(m.normals)}, {"glow", bool(m.glow_map)},
                                                       {"rim", m.rim > 0}, {"coat", m.coat > 0}, {"skin", m.skin > 0}, {"detail", bool(m.detail)}})
                        features[feature] += has;
                }
    }
    const int count = int(all.size());
    say("MATAUDIT bycat=%s", map_of(kinds).c_str());
    // Duplicates are those beyond the first of each look: 10 materials with 7 looks give 3.
    say("MATAUDIT materials=%d configs=%d config+params=%d dup_materials=%d features=%s", count, int(alike.size()), int(equal.size()), count - int(equal.size()), map_of(features).c_str());
}

// Nobody sits on anybody. The nearest car with people in it, but for the player's.
Car* check_seats(Probe& p, const Car& own) {
    int crewed = 0, bad = 0;
    Car* nearest = nullptr;
    say("SCEN occ=%d driver=%s mode=%s", int(own.occ.size()), own.driver ? "true" : "false", own.mode.c_str());
    for (Car* car : alive(p.game.cars)) {
        std::vector<Vec3> seats;
        for (const Humanoid* one : alive(car->occ)) {
            const Vec3 at = one->world_place().origin;
            // Compares with the people already seen in this car: closer than 0.2 counts as the
            // same seat. Three on one spot give 2, for the second and the third.
            bad += std::any_of(seats.begin(), seats.end(), [&](Vec3 other) { return length(other - at) < 0.2f; });
            seats.push_back(at);
        }
        // A car with its driver set must have nobody in occ; both at once counts as one more bad
        // seat.
        bad += car->driver && !seats.empty();
        crewed += !seats.empty();
        // The player's car is checked like the others but never returned. With no other crewed car
        // the result is null, which the caller must test.
        if (!seats.empty() && car != &own && (!nearest || length(car->position - own.position) < length(nearest->position - own.position))) nearest = car;
    }
    say("SCEN occcheck cars=%d crewed=%d bad=%d", int(p.game.cars.size()), crewed, bad);
    p.expect(bad == 0, "%d seats are taken twice", bad);
    return nearest;
}

// Who sits in it, through the side window: the camera rides along.
Task show_seats(Probe& p, Car& car, std::string path) {
    // Held as handles because frames pass before they are used again. If the car goes, its child
    // camera can go too, so nothing after the waits touches car itself.
    const Handle<Camera> before = Camera::current();
    const Handle<Camera> eye = car.add<Camera>("SeatEye");
    eye.get()->position = {3.2f, 1.6f, 0.6f};
    eye.get()->look_at(car.position + UP * 0.9f);
    eye.get()->look_through();
    unattended::show_display(p.game, false);
    co_await drawn();
    co_await p.picture(path);
    if (eye) eye.get()->retire();
    if (before) before.get()->look_through();
    unattended::show_display(p.game, true);
}

}  // namespace

Task performance_scenario(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    co_await seconds(3);
    audit_materials(game);
    say("SCEN begin");
    Frames frames;
    // The turn is scaled by the frame's time, so a full circle takes 8 s at whatever rate: a frame
    // of 20 ms turns 1/400 of it.
    for (float t = 0; t < 8; t += counters().frame_ms / 1000) player.cam_yaw += 2 * PI / 8 * counters().frame_ms / 1000, co_await next_frame(), frames.take("turn");
    tell_segment("rot360", frames);

    // Reseeded after the turn, so the draws that follow don't depend on how many were made before.
    luck = Random(196);
    const Vec2 start = xz(game.world->start_pos);
    auto made = std::make_unique<Car>();
    Car* const car = game.add(std::move(made))->setup(game.world, &game, {}, 0, {0.23f, 0.55f, 1}, "parked", "wedge");
    game.cars.push_back(car);
    // Puts the car on a random lane near the target, trying a wider circle if the first has none.
    // If that fails too, the car stays where it is.
    const auto leap = [&](Vec2 to, float within = 150) {
        World::Lane lane = game.world->random_lane(to, 0, within);
        if (!lane) lane = game.world->random_lane(to, 0, 400);
        if (lane) car->ai_respawn_lane(lane.edge, lane.dir, lane.at);
    };
    leap(start, 120);
    player.position = car->position + UP;
    player.enter_car(car);
    // Cuts the time for getting in to almost nothing, but never lengthens it. The three frames
    // after it let the entry finish before the car is set driving.
    player.enter_t = std::min(player.enter_t, 0.01f);
    co_await next_frame(3);
    car->ai.speed = car->spd = 15, car->mode = "ai";
    bool looked = false;
    for (float t = 0; t < 15; t += counters().frame_ms / 1000) {
        co_await next_frame();
        frames.take("drive");
        // Lets one frame through, the first at 5 s or later. Before that the exchange isn't
        // reached, so looked stays false.
        if (t < 5 || std::exchange(looked, true)) continue;
        Car* const other = check_seats(p, *car);
        const std::string path = run::env("ZG_SCEN_SHOT"), end = ".png";
        if (path.empty()) continue;
        if (other) {
            say("SCEN occ_traffic kind=%s occ=%d", other->kind.c_str(), int(other->occ.size()));
            // Turns "a.png" into "a_traffic.png", so the other car's picture doesn't land on that
            // of his own.
            const std::string its = path.ends_with(end) ? path.substr(0, path.size() - end.size()) + "_traffic" + end : path;
            co_await show_seats(p, *other, its);
        }
        // Frames drawn while the pictures are made are not taken, as only the loop itself records.
        co_await show_seats(p, *car, path);
    }
    tell_segment("drive", frames);
    // Offsets count from start, not from the last place, so the leaps don't drift. One target lies
    // about 368 or more from the next, so new parts of the city come up each time.
    for (const Vec2 off : {Vec2{260, 0}, {0, 260}, {-260, 0}, {0, -260}}) {
        leap(start + off);
        for (float t = 0; t < 4; t += counters().frame_ms / 1000) co_await next_frame(), frames.take("leap");
    }
    tell_segment("travel", frames);
    say("SCEN done");
}

Task hitch_test(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    Frames frames;
    std::set<std::string> done;
    // True only the first time for a given name. It lets a phase that runs every frame do a thing
    // once; a name used twice would silence the second.
    const auto once = [&](const char* what) { return done.insert(what).second; };
    // The script's clock advances by 0.1 s at most per frame, so one of 2 s can't jump over a
    // phase. A run with long frames thus lasts longer than 31 s.
    for (float t = 0; t < 31; t += std::min(counters().frame_ms / 1000, 0.1f)) {
        TouchControls::shown = true;
        std::string phase = "idle";
        if (t > 2 && t < 5) {
            phase = "walk";
            if (once("w")) press(Key::W, true);
        } else if (t >= 5 && t < 8) {
            phase = "look";
            if (once("w0")) press(Key::W, false);
            input::send({.kind = Event::MOTION, .moved = {14, 0}});
        } else if (t >= 8 && t < 14) {
            // Two seconds for each slot: t = 8 gives slot 1, t = 11 slot 2, t = 13 slot 3. The
            // phases are called weapon2 to weapon4, one above the slot.
            const int slot = int((t - 8) / 2) + 1;
            phase = format("weapon%d", slot + 1);
            if (once(phase.c_str())) player.select_weapon(slot);
            // Sent every frame: down for the first half of each 0.3 s, up for the second.
            click(std::fmod(t, 0.3f) < 0.15f);
        } else if (t >= 14 && t < 18) {
            phase = "explode";
            // The last weapon frame may have left the button down.
            if (once("lmb0")) click(false);
            // The camera looks along its negative z axis, so this is 14 ahead of him, with the
            // view's tilt taken out.
            const Vec3 there = player.position - unit(level(Camera::current()->world_place().basis.z)) * 14;
            if (once("b1")) game.boom->explode(there);
            if (t > 16 && once("b2")) game.boom->_molotov(there + Vec3{3, 0, 0});
        } else if (t >= 18 && t < 25) {
            phase = "car";
            if (once("car")) {
                Car* nearest = nullptr;
                for (Car* car : alive(game.cars))
                    if (car->mode != "wreck" && (!nearest || length(car->position - player.position) < length(nearest->position - player.position))) nearest = car;
                if (nearest) player.position = nearest->position + Vec3{2, 0.2f, 0}, player.enter_car(nearest);
                // W stays down until the night phase lets go of it, so he drives on through the
                // steering.
                press(Key::W, true);
            }
            if (t > 21 && once("steer")) press(Key::A, true);
            if (t > 23 && once("steer0")) press(Key::A, false);
        } else if (t >= 25) {
            phase = "night";
            if (once("n0")) press(Key::W, false);
            if (once("n1")) game.city->skip(10);
            if (t > 28 && once("n2")) game.city->skip(3);
        }
        co_await next_frame();
        // The phase was set before the frame was awaited, so the time goes to the phase whose
        // actions the frame had to carry.
        frames.take(phase);
    }
    // Drops up to ten frames of warm-up; the min keeps the range valid when there are fewer.
    frames.all.erase(frames.all.begin(), frames.all.begin() + std::min<long>(10, long(frames.all.size())));
    const std::vector<float> ms = frames.sorted();
    p.expect(!ms.empty(), "no frame was drawn");
    if (ms.empty()) co_return p.end();
    const size_t n = ms.size(), worst = std::max<size_t>(1, n / 100);
    // The greater of two bounds, so that small wobbles at high rates don't count. A median of 10
    // ms gives 35, from the added 25; one of 20 gives 50, from the factor.
    const float median = ms[n / 2], hitch = std::max(2.5f * median, median + 25);
    double sum = 0, low = 0;
    // low adds up the slowest hundredth, at least one frame, from the sorted end. 18 frames of 900
    // ms together make a 1% low of 1000 * 18 / 900 = 20.
    for (size_t i = 0; i < n; ++i) sum += double(ms[i]), low += i >= n - worst ? double(ms[i]) : 0;
    const int hitches = int(std::count_if(ms.begin(), ms.end(), [&](float one) { return one > hitch; }));
    say("HITCH frames=%d avg_ms=%.1f median=%.1f p99=%.1f 1%%low_fps=%.1f max=%.0f hitches=%d draws=%d", int(n), sum / double(n), double(median),
        double(ms[size_t(0.99 * double(n))]), 1000 * double(worst) / low, double(ms.back()), hitches, counters().draws);
    auto longest = frames.all;
    // Works on a copy, as the phases below are listed in the order they first came. Of equally
    // long frames the earlier stays first.
    std::stable_sort(longest.begin(), longest.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    for (size_t i = 0; i < std::min<size_t>(12, n); ++i) say("HITCH spike %.0f ms during %s (median %.1f)", double(longest[i].first), longest[i].second.c_str(), double(median));
    std::vector<std::string> phases;
    for (const auto& [took, phase] : frames.all)
        if (std::find(phases.begin(), phases.end(), phase) == phases.end()) phases.push_back(phase);
    for (const std::string& phase : phases) {
        int count = 0;
        double all = 0, most = 0;
        for (const auto& [took, of] : frames.all)
            if (of == phase) ++count, all += double(took), most = std::max(most, double(took));
        // count can't be 0 here, since the names come from these same frames.
        say("HITCH phase %-9s frames=%d avg=%.1f max=%.0f", phase.c_str(), count, all / count, most);
    }
    p.end();
}

namespace {

constexpr float LIMIT = 250;                     // ms from frame to frame

std::string path_of(const Node& node) {
    const std::string path = node.tree_path(), game = "/root/Game/";
    return path.starts_with(game) ? path.substr(game.size()) : path;
}

std::string about(const Node& node) {
    std::string text = node.class_name() + " " + path_of(node);
    if (const Light* const light = dynamic_cast<const Light*>(&node)) text += light->shadow ? " sh=true" : " sh=false";
    if (const Visual* const visual = dynamic_cast<const Visual*>(&node)) {
        // A material for the whole visual hides those of its surfaces, so it is listed alone,
        // marked ov:, and the loop doesn't run.
        std::string keys = visual->material ? "ov:" + Game::_warm_mat_key(visual->material.get()) : "";
        for (int i = 0; !visual->material && visual->mesh && i < int(visual->mesh->surfaces().size()); ++i)
            if (const auto material = visual->in_effect(i)) keys += (keys.empty() ? "" : ",") + Game::_warm_mat_key(material.get());
        text += format(" cs=%d mats=[%s]", int(visual->shadow), keys.c_str());
    }
    return text;
}

// Meshes whose plainer form for shadows has other surfaces, and things that wear too many materials or too few.
void audit_meshes(const Game& game) {
    std::set<const Mesh*> known;
    int wrong = 0;
    for (const Visual* visual : game.all<Visual>()) {
        const Mesh* const mesh = visual->mesh.get();
        // Each mesh is looked at once, through the first visual that has it.
        if (!mesh || !known.insert(mesh).second) continue;
        const int surfaces = int(mesh->surfaces().size()), worn = int(visual->materials.size());
        if (const Mesh* const shadow = mesh->shadow.get(); shadow && int(shadow->surfaces().size()) != surfaces && shadow->surfaces().size() != 1) {        // one for all is plainest
            ++wrong;
            say("MESHAUDIT shadow_mismatch mesh=%d shadow=%d name=%s path=%s node=%s", surfaces, int(shadow->surfaces().size()), mesh->name.c_str(), mesh->path.c_str(), path_of(*visual).c_str());
        }
        // An empty list means that nothing is overridden, and a material for the whole visual
        // makes the list's length irrelevant.
        if (worn && worn != surfaces && !visual->material) say("MESHAUDIT override_mismatch ov=%d mesh=%d node=%s", worn, surfaces, visual->tree_path().c_str());
    }
    say("MESHAUDIT done meshes=%d shadow_mismatch=%d", int(known.size()), wrong);
}

bool worth_watching(Node* node) { return dynamic_cast<Light*>(node) || dynamic_cast<Emitter*>(node) || dynamic_cast<Visual*>(node); }

}  // namespace

Task hitch_probe(Probe& p) {
    // seen is the state as of the last look, so that only the change from hidden to visible is
    // noted.
    struct Watched { Handle<Node> node; bool seen; };
    std::vector<Watched> watched;
    std::vector<std::pair<int, std::string>> recent;         // frame, and what turned up in it
    int frame = 0;
    // Text without a number gives 0, and then the whole frame time is held against LIMIT. With "8"
    // the busy time is held against 8 ms instead.
    const float most = float(std::atof(p.value.c_str()));    // of the main thread's own work
    for (Node* node : p.game.all<Node>())
        if (worth_watching(node)) watched.push_back({node, node->in_sight()});
    // The callback writes to the locals of this task, so they must live as long as it can be
    // called; the loop below never returns.
    scene::on_added(&p, [&](Node* node) {
        if (!worth_watching(node)) return;
        watched.push_back({node, node->in_sight()});
        recent.push_back({frame, "ADD " + about(*node)});
    });
    std::set<std::pair<uint64_t, std::string>> programs;
    // Programs that exist already are entered silently, so only those made from now on are
    // reported.
    for (const view::Program& known : view::programs()) programs.insert({known.parts, known.shader});
    say("HPROBE on watch=%d", int(watched.size()));
    audit_meshes(p.game);
    while (true) {
        co_await next_frame();
        ++frame;
        // Has to come before the loops below, which use the handles without testing them.
        std::erase_if(watched, [](const Watched& one) { return !one.node; });
        for (Watched& one : watched) {
            const bool seen = one.node.get()->in_sight();
            // The exchange stores the new state either way. A node added in plain sight starts as
            // seen, so it gives an ADD but no SHOW as well.
            if (!std::exchange(one.seen, seen) && seen) recent.push_back({frame, "SHOW " + about(*one.node.get())});
        }
        for (const view::Program& made : view::programs())
            if (programs.insert({made.parts, made.shader}).second)
                recent.push_back({frame, format("MADE a program of parts %llx and %d letters", static_cast<unsigned long long>(made.parts), int(made.shader.size()))});
        const float took = most > 0 ? counters().busy_ms : counters().frame_ms;
        if (took > (most > 0 ? most : LIMIT) && frame > 1) {
            std::string lights;                  // D the sun, O lamps, S beams; s: with shadows
            // Without a camera no distance can be taken and the list stays empty. Otherwise it
            // names the lights in sight within 60 of it, such as "Ds,O".
            const Camera* const eye = Camera::current();
            for (const Watched& one : watched)
                if (const Light* const light = dynamic_cast<const Light*>(one.node.get()); light && one.seen && eye && length(light->world_place().origin - eye->world_place().origin) <= 60)
                    lights += format("%s%c%s", lights.empty() ? "" : ",", "DOS"[light->kind], light->shadow ? "s" : "");
            say("HPROBE hitch f=%d ms=%d t=%.1f lights_near=%s", frame, int(took), double(run::age()), lights.c_str());
            for (const auto& [when, what] : recent)
                if (when >= frame - 3) say("HPROBE   %s", what.c_str());
        }
        // Runs after the report and keeps the list short. Entries age by one before the next
        // report, so that one still tests them itself.
        std::erase_if(recent, [&](const auto& one) { return one.first < frame - 3; });
    }
}
