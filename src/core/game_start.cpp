// How a game begins: what the command line asked for, then everything in the order in which it needs each other.
#include "characters/char_blobs.h"
#include "characters/clip_names.h"

#include "city/bg_load.h"
#include "city/city_life.h"
#include "city/static_city.h"
#include "city/world.h"

#include "core/content_pack.h"
#include "core/daylight.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "core/hd_tex_t196.h"
#include "core/lean_scene.h"
#include "core/loading_screen.h"
#include "core/pace_line.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/shader_prewarm.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "core/veg_wind.h"
#include "core/web_music.h"

#include "diagnostics/script.h"
#include "diagnostics/unattended.h"
#include "diagnostics/validator.h"

#include "dressing/crosswalk_t560.h"

#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"

#include "frontend/hud.h"

#include "pedestrians/coastal_birds.h"
#include "pedestrians/ped_anim_lod.h"
#include "player/bullet_time.h"
#include "player/characters.h"
#include "player/player.h"
#include "rules/fleet.h"
#include "rules/pickups.h"
#include "rules/population.h"
#include "rules/traffic.h"

#include "platform/assets.h"
#include "platform/control.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"
#include "platform/web.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <set>

namespace {

// Takes the text only if all of it is one int: "12" gives 12, while "", "12x", " 5" and a number
// too large for an int give nothing. from_chars is content with a good beginning, so the place
// where it stopped has to be compared with the end.
std::optional<int> whole(std::string_view text) {
    int number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    if (text.empty() || end.ec != std::errc() || end.ptr != text.data() + text.size()) return std::nullopt;
    return number;
}

// Films and blind runs make the game's own clock; this one says how long a person waits.
int64_t true_us() {
    using namespace std::chrono;
    // The steady clock is not moved when somebody sets the time, so the difference of two readings
    // is never negative.
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

// A number that may be left out, but not be nonsense.
bool read_whole(const char* option, int least, int& into) {
    // A missing option counts as success and leaves the caller's default in place. A bad one
    // leaves it too, but returns false, which ends the start.
    const auto text = run::option(option);
    if (!text) return true;
    const auto number = whole(*text);
    if (!number || *number < least) {
        warn("%s%s is no whole number from %d up", option, text->c_str(), least);
        return false;
    }
    into = *number;
    return true;
}

// A part that is no whole number becomes 0, so that the others keep their places: "10,x,30" gives
// 10, 0, 30. Empty text gives an empty list, and a comma at the very end adds nothing.
std::vector<int> numbers(std::string_view text) {
    std::vector<int> found;
    while (!text.empty()) {
        const size_t end = std::min(text.find(','), text.size());
        found.push_back(whole(text.substr(0, end)).value_or(0));
        // Behind the last part there is no comma, so end + 1 would lie past the text; the limit
        // makes it empty instead and ends the loop.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return found;
}

}  // namespace

void Game::entered() { _start_up(); }

// Returns false at the first option it cannot use; _start_up then quits with code 1 before
// anything is built.
bool Game::_read_options() {
    mode = GameMode::mode;
    if (const auto name = run::option("--shot=")) {
        shot_mode = true;
        shot_args.name = *name;
    }
    shot_args.at = run::option("--at=").value_or("");
    shot_args.outdir = run::option("--outdir=").value_or("");
    shot_args.capture = numbers(run::option("--capture=").value_or(""));
    if (const auto hour = run::option("--tod=")) {
        char* end = nullptr;
        // strtof leaves end at the first letter it could not use: in "7.5h" that is the h, and the
        // hour is refused. Empty text leaves no letter over, so it needs a test of its own.
        tod_arg = std::strtof(hour->c_str(), &end);
        if (hour->empty() || *end) {
            warn("--tod=%s is no hour", hour->c_str());
            return false;
        }
    }
    if (const auto preset = run::option("--q=")) {
        // The preset may be a number or an exact name. An unknown name ends the search behind the
        // last entry, and the range test below refuses that index, just as it refuses CUSTOM.
        const auto named = std::find(std::begin(Settings::PRESETS), std::end(Settings::PRESETS), *preset);
        _forced_quality = whole(*preset).value_or(int(named - std::begin(Settings::PRESETS)));
        if (_forced_quality < 0 || _forced_quality >= CUSTOM) {
            warn("--q=%s is no preset", preset->c_str());
            return false;
        }
    }
    return read_whole("--frames=", 1, shot_args.frames) && unattended::prepare(*this);
}

// Runs over many frames, since other things go on at each co_await. Until started is set near the
// end, step() returns at once, so no rule meets a half-built game.
Task Game::_start_up() {
    _start_began = _phase_began = true_us();
    scene::time_scale = 1;
    Settings::ensure();
    if (!_read_options()) {
        scene::quit(1);
        co_return;
    }
    const int breath = shot_mode ? 0 : 1;        // frames in which the loading bar moves; captures wait for nobody

    if (!shot_mode) _load_bar = add<LoadingScreen>();
    if (!shot_mode) ShaderPrewarmT195::begin();
    Voice* const music = shot_mode || run::flag("--nomusic") ? nullptr : _play_loading_music();
    if (run::option("--loadshot=")) co_await _take_loading_screen();
    _load_set(0.02f);
    co_await next_frame(breath);

    co_await _await_content();
    _light_up();
    BgLoad::begin(50);                           // first, as everything waits for the city
    if (!run::flag("--nopreload") && !web::here() && run::processors() > 1) assets::want(preload_paths());
    co_await _build_world();
    if (!world) {
        scene::quit(1);
        co_return;
    }
    // The time is counted from the last _load_set, so "world" also holds the wait for the content
    // and the lighting, not the building alone.
    _sub("world");
    _load_set(0.55f);
    co_await next_frame(breath);
    repair_shadow_meshes(world);
    co_await next_frame(breath);
    veg_wind_t559::apply(world);
    co_await next_frame(breath);
    crosswalk_t560::apply(world);
    co_await next_frame(breath);
    shadows_t562::apply(world);
    co_await next_frame(breath);
    mat_dedupe_t196::apply(world);
    shader_trim::apply();
    if (run::flag("--matcount")) {
        std::set<const Material*> worn;
        // Materials are told apart by address, so two that look alike but are separate objects
        // count as two.
        for (const Visual* visual : all<Visual>())
            for (size_t surface = 0; visual->mesh && surface < visual->mesh->surfaces().size(); ++surface)
                worn.insert(visual->in_effect(int(surface)).get());
        say("MATCOUNT %d", int(worn.size()));
        scene::quit();
    }
    _sub("passes");
    _load_set(0.66f);

    fx = add<FX>("FX");
    fx->game = this;
    add<Sfx>("Sfx");
    boom = add<Boom>("Boom");
    boom->game = this;
    player = add<Player>("Player");
    player->setup(this, world, world->start_pos + Vec3{0, 0.25f, 0}, world->start_h);
    add<ScreenFilter>("ScreenFilter");
    Control* const hud_layer = add<Control>("HudLayer");
    hud_layer->layer = 2;
    hud_layer->stops_pointer = false;
    hud = hud_layer->add<Hud>("Hud")->setup(this);
    hud_layer->add<PaceLine>()->game = this;
    add<BulletTime>("BulletTime")->setup(this, hud_layer);
    if (Breakables::I) Breakables::I->fx = fx;
    traffic._spawn_cars();
    if (mode == "free") pickups._spawn_pickups(), pickups._spawn_items(), pickups._spawn_arsenal();
    fleet._spawn_specials();
    _sub("player");
    _load_set(0.7f);
    co_await next_frame(breath);

    Sfx::I->start_ambience();
    city = add<CityLife>("CityLife");
    city->setup(this);
    // Has to wait until player, hud, cars and world are there: it passes the character, the ranges
    // and the densities on to them, and skips without a word a player or world that is still null.
    apply_settings();
    _sub("city life");
    co_await next_tick();                        // from here on everything stands where rays meet it
    population._unstick_ped_paths(), population._unstick_spawns();
    add<PedAnimLodT436>();
    if (mode == "free") {
        co_await population._spawn_peds();
        add<CoastalBirdsT358>()->setup(this);
    }
    _sub("people");

    if (!shot_mode && run::draws() && !run::flag("--nowarmup")) co_await _warm_up();
    if (run::flag("--validate")) {
        co_await next_tick(2);
        Validator::run(this);
        scene::quit();
        co_return;
    }

    _load_set(1);
    say("LOADTOTAL %d ms", int((true_us() - _start_began) / 1000));
    if (run::flag("--loadtime")) scene::quit();
    if (LoadingScreen* const bar = _load_bar.get()) bar->leave();
    if (music) _fade_out(music);
    // _build_world hid the city unless a picture is taken; it comes back now that the rest stands.
    world->visible = true;
    WebMusic::stop();
    // Opens the gate at the top of step(): from the next step on t counts and the rules run.
    started = true;
    if (!shot_mode) LazyPrewarm::begin(this);
    hd_tex_t196::start();
    if (shot_mode) _shot_setup();
    else input::capture_mouse(true);
    if (mode == "free" && !shot_mode) hud->note("Welcome to Calvessa. H shows the controls.", 6);
    if (run::env("ZG_MATCENSUS") == "save") ShaderPrewarmT195::save_kit();
    if (run::flag("--settest")) _try_settings();
    if (const auto text = run::option("--script=")) {
        auto script = std::make_unique<Script>();
        script->game = this;
        script->text = *text;
        // The game owns the script from here on, so its fields are filled in before the move.
        add(std::move(script));
    }
}

// In a page most of the city is still on its way.
Task Game::_await_content() {
    // Content moves the bar over its first 0.4 only: when half has arrived, it stands at 0.2. The
    // loop looks again each frame and lets nothing further begin until all is loaded.
    constexpr float SHARE = 0.4f;                // of the loading bar
    ContentPack::ensure(this);
    while (!ContentPack::loaded()) {
        if (LoadingScreen* const bar = _load_bar.get()) {
            bar->raise(SHARE * ContentPack::progress);
            bar->note = ContentPack::status_text();
        }
        co_await next_frame();
    }
    if (LoadingScreen* const bar = _load_bar.get()) bar->note.clear();
}

// Returns null where WebMusic is available or the file is missing, so the caller has to test
// before it fades anything out.
Voice* Game::_play_loading_music() {
    WebMusic::play({"menu_trailer_theme"});                  // in a page, which goes on playing while the game is busy
    const std::string theme = "assets/audio/menu_trailer_theme.ogg";
    if (WebMusic::available() || !files::exists(theme)) return nullptr;
    Voice* const music = add<Voice>("LoadingMusic");
    music->sound = load_sound(theme);
    music->bus = "music";
    music->reach = 0;
    music->db = -10;
    music->play();
    return music;
}

void Game::_fade_out(Voice* music) {
    // Starts from the same -10 dB at which the music plays, so there is no jump: k = 0.5 gives -30
    // and k = 1 gives -50, where the voice is retired.
    music->glide(1.5f, Ease::IN, [music](float k) {
        music->db = -10 - 40 * k;
        if (k >= 1) music->retire();
    });
}

Task Game::_take_loading_screen() {
    _load_set(0.62f);
    co_await drawn(40);
    // The option is read without a test, so this may be called only when --loadshot= was given, as
    // _start_up makes sure.
    const std::string path = *run::option("--loadshot=");
    const Image picture = view::picture();
    const bool saved = picture.width() && picture.save(path);
    say("%s %s", saved ? "LOADSHOT saved" : "LOADSHOT failed", path.c_str());
    scene::quit(saved ? 0 : 1);
}

void Game::_light_up() {
    sun = Daylight::hang_sun(this);
    // Without --tod= the hour is -1 and counts as day. 18 is still afternoon and 19 is night; dusk
    // is not chosen here.
    const bool dark = tod_arg >= 0 && (tod_arg < 5.8f || tod_arg > 18.4f);
    Daylight::set(sun, dark ? Daylight::NIGHT : Daylight::AFTERNOON);
    if (Settings::compat()) add<CharBlobs>()->setup(this);
}

// The city: restored already behind the title, or now, or built. Without its plan there is no game.
Task Game::_build_world() {
    while (BgLoad::I && !BgLoad::I->over()) co_await next_frame();
    // If nothing is handed over, world stays null and the city is built below.
    if (BgLoad::I) world = BgLoad::I->hand_over(this);
    if (!world) {
        World* const fresh = add<World>("World");
        std::function<void()> bake;
        // The function holds fresh, not world, because world is set only after the building has
        // succeeded. Without --bake it stays empty.
        if (run::flag("--bake")) bake = [fresh] { say("STATIC_CITY %s", StaticCity::save(*fresh) ? "saved" : "could not be saved"); };
        // On failure world stays null, which _start_up takes as the sign to quit with code 1.
        if (!fresh->_build_procedural(bake)) co_return;
        world = fresh;
    }
    world->visible = shot_mode;                  // behind the loading screen it would only take time
}

// What both scenes load in the background: as much as is there.
std::vector<std::string> Game::preload_paths() {
    std::vector<std::string> paths;
    const auto add = [&](const std::string& path) {
        if (files::exists(path)) paths.push_back(path);
    };
    for (const char* layers : {"grounds", "ground_details", "walls", "wall_details", "rooms", "signs", "leaves"}) {
        const std::string folder = format("assets/tex/%s/", layers);
        // The first picture only proves that the set is there; what goes on the list is the
        // folder, with its slash at the end.
        if (files::exists(folder + "0.png") || files::exists(folder + "0.jpg")) paths.push_back(folder);
    }
    const auto model = [&](std::string_view name) { add("assets/models/" + std::string(name) + ".glb"); };
    // The setting is an index into CHARACTERS and is not tested here, so it has to be a valid row.
    model(CHARACTERS[size_t(Settings::get_v("character"))].kind);
    for (const char* things : {"tb_tolv", "tb_guns", "zg_guns", "weapons", "kit"}) model(things);
    for (const char* kind : {"sedan", "taxi", "coupe", "van", "convertible", "sports", "gt", "wedge", "police", "ambulance",
                             "firetruck", "moto", "dirt", "bike", "boat", "heli", "plane", "glider", "tank"}) {
        model(format("car_%s", kind));
        // The near models are left out in a page and on mobile.
        if (!Settings::web() && !Settings::mobile()) model(format("car_%s.near", kind));
    }
    for (const MxClip& clip : MX_CLIPS) add("assets/anim/mx_" + std::string(clip.name) + ".glb");
    return paths;
}

// Also starts the phase clock again, so a _sub that follows measures from here. The bar may be
// missing, as it is when pictures are taken.
void Game::_load_set(float fraction) {
    if (LoadingScreen* const bar = _load_bar.get()) bar->raise(fraction);
    _phase_began = true_us();
}

void Game::_sub(const char* name) {
    const int64_t now = true_us();
    say("LOADSUB %s %d ms", name, int((now - _phase_began) / 1000));
    _phase_began = now;
}
