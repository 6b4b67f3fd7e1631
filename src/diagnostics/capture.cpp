#include "diagnostics/capture.h"

#include "arena/mode_br.h"
#include "city/city_life.h"
#include "city/world.h"

#include "core/game.h"
#include "core/game_mode.h"
#include "core/screen_filter.h"
#include "core/settings.h"

#include "player/player.h"

#include "diagnostics/cost.h"
#include "diagnostics/unattended.h"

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

void look(Camera& eye, Vec3 from, Vec3 at) {
    eye.position = from;
    eye.look_at(at, std::abs(unit(at - from).y) > 0.999f ? Vec3{0, 0, -1} : UP);
}

// What stands behind an option that may be left out, but not be nonsense.
bool read_frames(int& into) {
    const auto text = run::option("--frames=");
    if (!text) return true;
    const std::vector<float> number = numbers(*text);
    if (number.size() == 1 && number[0] >= 1 && text->find_first_not_of("0123456789") == std::string::npos) return into = int(number[0]), true;
    warn("--frames=%s is no whole number from 1 up", text->c_str());
    return false;
}

}  // namespace

Capture::Capture(Game& game) : game(game) { order = unattended::LAST; }

bool Capture::read(const std::string& name) {
    game.shot_mode = true;
    _name = name;
    _at = run::option("--at=").value_or("");
    _outdir = run::option("--outdir=").value_or("shots");
    for (const float frame : numbers(run::option("--capture=").value_or(""))) _extra.push_back(int(frame));
    return read_frames(_last);
}

void Capture::_set_up() {
    Camera* const eye = game.add<Camera>("ShotCam");
    eye->far = 4000;
    eye->fov = 60;
    _eye = eye;
    const bool by_night = _name.starts_with("night") || _name == "looks";          // presets differ most then
    if (CityLife* const city = game.city; city && (game.tod_arg >= 0 || by_night)) {
        city->tod = _name.starts_with("night") || game.tod_arg < 0 ? 21.5f : game.tod_arg;
        city->frozen = true;
        city->_apply();
        city->_cars();
    }
    if (game.mode_node) _mode_shot_setup();
    if (_name == "behind") return;               // as the player sees it
    if (Control* const shown = game.find<Control>("HudLayer")) shown->visible = _name == "player" || _name == "street";
    if (!_takes_itself()) return _look_from(_name);
    _look_from(_at.empty() ? "street" : "free");
    _name == "looks" ? _take_looks() : _take_pause();
}

// In the arena the player stands on the nearest street, looks along it, and has company.
void Capture::_mode_shot_setup() {
    const World& world = *game.world;
    const Vec2 start{world.start_pos.x, world.start_pos.z};
    Vec2 from = start, way{0, 1};
    float least = 1e9f;
    for (const Layout::Edge& road : world.edges)
        for (size_t i = 1; i + 1 < road.pts.size() && road.w >= 9 && road.w <= 22; ++i)
            if (const float far = length(road.pts[i] - start); far < least) least = far, from = road.pts[i], way = unit(road.pts[i + 1] - road.pts[i - 1]);
    Player& player = *game.player;
    player.position = {from.x, world.ground_base(from.x, from.y) + 0.05f, from.y};
    player.velocity = {};
    player.heading = player.rotation.y = std::atan2(way.x, way.y);
    player.cam_yaw = player.heading + PI;
    if (ModeBR* const match = dynamic_cast<ModeBR*>(game.mode_node)) match->shot_setup(player.position, {way.x, 0, way.y});
}

// These views wait for more than a number of frames.
bool Capture::_takes_itself() const {
    return _name == "looks" || _name == "pause" || _name == "settings";
}

// Every filter and every preset on one sheet, wherever the picture was to be taken.
Task Capture::_take_looks() {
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
        game.apply_settings();
        co_await drawn(8);
        put(preset);
    }
    Settings::take_preset(2);
    game.apply_settings();
    for (int filter = 0; filter < int(std::size(ScreenFilter::NAMES)); ++filter) {
        ScreenFilter::I->set_mode(filter, false);
        co_await drawn(2);
        put(CUSTOM + filter);
    }
    _save(sheet, _name, true);
}

Task Capture::_take_pause() {
    game.open_pause();
    for (Button* button : game.pause_layer.get()->all<Button>())
        if (_name == "settings" && button->text == "SETTINGS") button->press();
    co_await drawn(30);                          // it fades in
    _save(view::picture(), _name, true);
}

// A place on the shore, given as x, z and the way out to sea, and perhaps a height and a distance.
void Capture::_look_at_coast(std::vector<float> at) {
    if (at.size() < 4) at = {-72.67f, 577.84f, 0.9701f, 0.2425f};
    const Vec3 q{at[0], 0, at[1]}, n = unit(Vec3{at[2], 0, at[3]}), t = cross(n, UP);
    const Vec3 beach = q - n * 6;
    if (game.player) game.player->position = {beach.x, game.world->ground_base(beach.x, beach.z) + 0.2f, beach.z};
    Camera& eye = *_eye.get();
    if (at.size() >= 6) look(eye, q - n * at[5] + t * 4 + UP * at[4], q + n * 6 - t * 6);
    else if (at.size() == 5) look(eye, q + UP * at[4], q);
    else look(eye, q + n * 16 + t * 10 + UP * 2.2f, q - t * 12 + UP * 0.5f);
}

void Capture::_look_from(const std::string& name) {
    Camera* const eye = _eye.get();
    eye->look_through();
    const std::vector<float> at = numbers(_at);
    if (name == "coast") return _look_at_coast(at);
    if (name == "free" && at.size() >= 6) {      // any place: eye, target, degrees
        look(*eye, {at[0], at[1], at[2]}, {at[3], at[4], at[5]});
        if (at.size() >= 7) eye->fov = std::clamp(at[6], 1.0f, 170.0f);
        return;
    }
    const auto known = std::find_if(std::begin(VIEWS), std::end(VIEWS), [&](const View& view) { return view.name == name; });
    const View& view = known == std::end(VIEWS) ? VIEWS[0] : *known;
    look(*eye, view.eye, view.target);
}

void Capture::step(float) {
    if (!game.started) return;
    if (!_eye) _set_up();
    ++_n;
    static const bool perf = run::flag("--perf"), all = run::flag("--perfall");
    if (perf && (_n == _last - 2 || (all && _n % 10 == 0))) _tell_cost();
    if (_n % 5 == 0) say("frame %d t=%d", _n, int(scene::clock_us() / 1000));
    if (std::find(_extra.begin(), _extra.end(), _n) != _extra.end()) _save_shot(_name + format("_f%d", _n), false);
    if (_n == _last && _name != "game" && !_takes_itself()) _save_shot(_name, true);
}

void Capture::_tell_cost() const {
    const Counters& c = counters();
    say("PERF %s mobile=%s anime=%s draws=%d prims=%d objs=%d lines=%d peds=%d cars=%d", _name.c_str(), Settings::mobile() ? "true" : "false",
        ArtStyle::anime ? "true" : "false", c.draws, c.triangles, c.visuals, ScreenFilter::I ? ScreenFilter::I->render_lines() : -1,
        game.peds.empty() ? -1 : int(game.peds.size()), int(game.cars.size()));
    say("PERFCPU %s process_ms=%.2f physics_ms=%.2f nodes=%d objects=%d mem_mb=%.0f", _name.c_str(), double(c.step_ms), double(c.tick_ms), c.nodes, c.objects,
        double(c.memory_mb));
    if (run::flag("--perfdump")) tell_heaviest(game);
}

// Waits for this very frame to be drawn.
Task Capture::_save_shot(std::string file, bool last) {
    co_await drawn();
    _save(view::picture(), file, last);
}

void Capture::_save(const Image& picture, const std::string& file, bool last) const {
    const std::string path = _outdir + "/" + file + ".png";
    const bool saved = picture.width() && picture.save(path);
    if (!saved) say("SHOT failed %s", path.c_str());
    else if (last) say("SHOT saved %s fps %d", path.c_str(), int(counters().fps));
    if (last || !saved) scene::quit(saved ? 0 : 1);
}
