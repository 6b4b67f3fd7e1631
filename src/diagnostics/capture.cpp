// Unattended pictures of the running game: --shot=NAME stages a view, lets some frames pass, saves it and ends the program.
#include "city/city_life.h"
#include "city/world.h"

#include "core/game.h"
#include "core/game_mode.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/settings_menu.h"

#include "player/player.h"

#include "platform/camera.h"
#include "platform/control.h"
#include "platform/counters.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"

#include <algorithm>

namespace {

struct View { std::string_view name; Vec3 eye, target; };

constexpr View VIEWS[] = {
    {"aerial",     {150, 70, -95},       {-10, 10, 20}},
    {"hotel",      {48, 6, -40},         {-10, 22, 15}},
    {"street",     {-33, 1.7f, -40},     {-36, 4, 30}},
    {"facade",     {-60, 2, -16},        {-60, 6, 0}},
    {"marina",     {70, 6, -20},         {105, 0, -75}},
    {"beach",      {80, 3, 30},          {30, 8, 60}},
    {"player",     {-12.5f, 1.9f, -9.5f}, {-10, 1.1f, -6.5f}},
    {"helipad",    {10, 60, -12},        {-10, 42, 16}},
    {"topdown",    {-4, 88, 52},         {-8, 0, 33}},
    {"map",        {160, 330, 190},      {-175, 0, -45}},
    {"downtown",   {-200, 40, 30},       {-330, 20, -60}},
    {"harbour",    {-150, 30, -300},     {-260, 0, -375}},
    {"rail",       {-90, 14, -150},      {-150, 9, -163}},
    {"hospital",   {-95, 6, -125},       {-110, 8, -95}},
    {"garage",     {-160, 5, 28},        {-160, 3, 50}},
    {"night",      {-33, 1.7f, -40},     {-36, 4, 30}},
    {"nightaerial", {150, 70, -95},      {-10, 10, 20}},
    {"nightdown",  {-200, 40, 30},       {-330, 20, -60}},
};

std::vector<float> numbers(const std::string& text) {
    std::vector<float> found;
    for (const char* at = text.c_str(); *at;) {
        char* end = nullptr;
        const float number = std::strtof(at, &end);
        if (end == at) break;
        found.push_back(number);
        at = *end == ',' ? end + 1 : end;
    }
    return found;
}

// The part of the pixels, in %, that anybody could tell apart; grain stays below that.
float difference(const Image& one, const Image& other) {
    constexpr int VISIBLE = 10;
    const int bytes = one.width() * one.height() * 4;
    if (!bytes || other.width() != one.width() || other.height() != one.height()) return 0;
    int count = 0;
    for (int k = 0; k < bytes; k += 4)
        for (int channel = 0; channel < 3; ++channel)
            if (std::abs(one.bytes()[k + channel] - other.bytes()[k + channel]) > VISIBLE) {
                ++count;
                break;
            }
    return 400.0f * float(count) / float(bytes);
}

void look(Camera& eye, Vec3 from, Vec3 at) {
    eye.position = from;
    eye.look_at(at, std::abs(unit(at - from).y) > 0.999f ? Vec3{0, 0, -1} : UP);
}

}  // namespace

void Game::_shot_setup() {
    Camera* const eye = add<Camera>("ShotCam");
    eye->far = 4000;
    eye->fov = 60;
    shot_cam = eye;
    const bool by_night = shot_args.name.starts_with("night") || shot_args.name == "looks";          // presets differ most then
    if (city && (tod_arg >= 0 || by_night)) {
        city->tod = tod_arg >= 0 ? tod_arg : 21.5f;
        city->frozen = true;
        city->_apply();
        city->_cars();
    }
    if (shot_args.name == "behind") return;      // as the player sees it
    Control* const shown = find<Control>("HudLayer");
    if (shown) shown->visible = shot_args.name == "player" || shot_args.name == "street";
    if (_takes_itself()) {
        _look_from(shot_args.at.empty() ? "street" : "free");
        shot_args.name == "looks" ? _take_looks() : _take_pause();
        return;
    }
    _look_from(shot_args.name);
}

// These views wait for more than a number of frames.
bool Game::_takes_itself() const {
    return shot_args.name == "looks" || shot_args.name == "pause" || shot_args.name == "settings";
}

// Every filter and every preset on one sheet, wherever the picture was to be taken.
Task Game::_take_looks() {
    constexpr int COLUMNS = 4, ROWS = 3;
    Image sheet;
    const auto put = [&](int place) {
        const Image seen = view::picture();
        const int width = seen.width() / 2, height = seen.height() / 2;
        if (!sheet.width()) sheet = Image(width * COLUMNS, height * ROWS);
        sheet.put(seen.resized(width, height), place % COLUMNS * width, place / COLUMNS * height, false);
    };
    for (int preset = 0; preset < CUSTOM; ++preset) {
        Settings::take_preset(preset);
        apply_settings();
        co_await drawn(8);
        put(preset);
    }
    Settings::take_preset(2);
    apply_settings();
    for (int filter = 0; filter < int(std::size(ScreenFilter::NAMES)); ++filter) {
        ScreenFilter::I->set_mode(filter, false);
        co_await drawn(2);
        put(CUSTOM + filter);
    }
    _save_picture(sheet, shot_args.name, true);
}

Task Game::_take_pause() {
    open_pause();
    if (shot_args.name == "settings") _open_settings();
    co_await drawn(30);                          // it fades in
    _save_picture(view::picture(), shot_args.name, true);
}

// --settest: each row of the settings at its least and at its most, and how much of a still picture that changes: what the
// player sees or the city from the air, whichever changes more.
Task Game::_try_settings() {
    co_await seconds(1);                         // the loading screen fades away
    shot_mode = shot_freeze = true;              // nothing else may change the picture
    shot_args.name = "test";
    Camera* const above = add<Camera>("Above");
    above->far = 4000;
    look(*above, VIEWS[0].eye, VIEWS[0].target);
    const auto use = [&](std::string_view key, float value) {
        if (key == "preset") Settings::take_preset(int(value));
        else Settings::d[std::string(key)] = value;
        Settings::apply_global();
        apply_settings();
    };
    for (const SettingsMenu::Row& row : SettingsMenu::rows()) {
        if (row.key.empty()) continue;
        const Settings::Store before = Settings::d;
        const auto [least, most] = Settings::range(row.key);
        const float last = row.key == "preset" ? CUSTOM - 1 : most;
        float changed = 0;
        if (row.key == "ascii_cell") Settings::d["filter"] = 2;              // shows in that filter alone,
        const float hour = city->tod;
        city->tod = row.key == "ssr" ? 21.5f : hour;                         // and this on wet streets
        city->_apply();
        for (Camera* const eye : {player->cam, above}) {
            eye->look_through();
            use(row.key, least);
            co_await drawn(4);
            const Image plain = view::picture();
            use(row.key, last);
            co_await drawn(4);
            changed = std::max(changed, difference(plain, view::picture()));
        }
        say("SETTEST %s %d to %d: %.1f %% of the picture%s", std::string(row.key).c_str(), int(least), int(last), double(changed),
            SettingsMenu::offered(row) ? "" : ", not offered here");
        Settings::d = before;
        city->tod = hour;
        city->_apply();
        apply_settings();
    }
    scene::quit();
}

// A place on the shore, given as x, z and the way out to sea, and perhaps a height and a distance.
void Game::_look_at_coast(std::vector<float> at) {
    if (at.size() < 4) at = {-72.67f, 577.84f, 0.9701f, 0.2425f};
    const Vec3 q{at[0], 0, at[1]}, n = unit(Vec3{at[2], 0, at[3]}), t = cross(n, UP);
    const Vec3 beach = q - n * 6;
    if (player) player->position = {beach.x, world->ground_base(beach.x, beach.z) + 0.2f, beach.z};
    Camera& eye = *shot_cam.get();
    if (at.size() >= 6) look(eye, q - n * at[5] + t * 4 + UP * at[4], q + n * 6 - t * 6);
    else if (at.size() == 5) look(eye, q + UP * at[4], q);
    else look(eye, q + n * 16 + t * 10 + UP * 2.2f, q - t * 12 + UP * 0.5f);
}

bool Game::_look_from(const std::string& name) {
    Camera* const eye = shot_cam.get();
    eye->look_through();
    const std::vector<float> at = numbers(shot_args.at);
    if (name == "coast") {
        _look_at_coast(at);
        return true;
    }
    if (name == "free" && at.size() >= 6) {      // any place: eye, target, degrees
        look(*eye, {at[0], at[1], at[2]}, {at[3], at[4], at[5]});
        if (at.size() >= 7) eye->fov = std::clamp(at[6], 1.0f, 170.0f);
        return true;
    }
    const auto known = std::find_if(std::begin(VIEWS), std::end(VIEWS), [&](const View& view) { return view.name == name; });
    const View& view = known == std::end(VIEWS) ? VIEWS[0] : *known;
    look(*eye, view.eye, view.target);
    return known != std::end(VIEWS);
}

void Game::_shot_tick() {
    ++shot_frames;
    const std::string& name = shot_args.name;
    static const bool perf = run::flag("--perf"), all = run::flag("--perfall"), profile = run::flag("--cpuprof") || run::flag("--cpuprof_tops");
    if (profile) _cost_step();
    if (perf && (shot_frames == shot_args.frames - 2 || (all && shot_frames % 10 == 0))) {
        const Counters& c = counters();
        say("PERF %s mobile=%s anime=%s draws=%d prims=%d objs=%d lines=%d peds=%d cars=%d", name.c_str(), Settings::mobile() ? "true" : "false",
            ArtStyle::anime ? "true" : "false", c.draws, c.triangles, c.visuals,
            ScreenFilter::I ? ScreenFilter::I->render_lines() : -1, peds.empty() ? -1 : int(peds.size()), int(cars.size()));
        say("PERFCPU %s process_ms=%.2f physics_ms=%.2f nodes=%d objects=%d mem_mb=%.0f", name.c_str(), double(c.step_ms), double(c.tick_ms), c.nodes,
            c.objects, double(c.memory_mb));
        if (run::flag("--perfdump")) _perf_dump();
    }
    if (shot_frames % 5 == 0) say("frame %d t=%d", shot_frames, int(scene::clock_us() / 1000));

    const auto& extra = shot_args.capture;
    if (std::find(extra.begin(), extra.end(), shot_frames) != extra.end()) _save_shot(name + format("_f%d", shot_frames), false);
    if (shot_frames == shot_args.frames && name != "game" && name != "test" && !_takes_itself()) _save_shot(name, true);
}

// Waits for this very frame to be drawn.
Task Game::_save_shot(std::string file, bool last) {
    co_await drawn();
    _save_picture(view::picture(), file, last);
}

void Game::_save_picture(const Image& picture, const std::string& file, bool last) {
    const std::string path = (shot_args.outdir.empty() ? "shots" : shot_args.outdir) + "/" + file + ".png";
    const bool saved = picture.width() && picture.save(path);
    if (!saved) say("SHOT failed %s", path.c_str());
    else if (last) say("SHOT saved %s fps %d", path.c_str(), int(counters().fps));
    if (last || !saved) scene::quit(saved ? 0 : 1);
}
