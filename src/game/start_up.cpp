#include "game/start_up.h"

#include "activities/collectibles.h"
#include "activities/missions.h"
#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "arena/mode_br.h"
#include "characters/char_blobs.h"
#include "characters/gore.h"
#include "characters/humanoid.h"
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
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "core/shader_prewarm.h"
#include "core/ui_kit.h"
#include "core/veg_wind.h"
#include "core/web_music.h"
#include "diagnostics/unattended.h"
#include "dressing/crosswalk_t560.h"
#include "dressing/ferris_t558.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/coastal_birds.h"
#include "pedestrians/ped_anim_lod.h"
#include "pedestrians/street_life.h"
#include "player/bullet_time.h"
#include "player/gamepad.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "rules/fleet.h"
#include "rules/pickups.h"
#include "rules/population.h"
#include "rules/traffic.h"

#include "platform/assets.h"
#include "platform/camera.h"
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

std::optional<int> whole(std::string_view text) {
    int number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    if (text.empty() || end.ec != std::errc() || end.ptr != text.data() + text.size()) return std::nullopt;
    return number;
}

// Films and blind runs make the game's own clock; this one says how long a person waits.
int64_t true_us() {
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace

bool StartUp::_read_options() {
    game.mode = GameMode::mode;
    if (const auto hour = run::option("--tod=")) {
        char* end = nullptr;
        game.tod_arg = std::strtof(hour->c_str(), &end);
        if (hour->empty() || *end) {
            warn("--tod=%s is no hour", hour->c_str());
            return false;
        }
    }
    if (const auto preset = run::option("--q=")) {
        const auto named = std::find(std::begin(Settings::PRESETS), std::end(Settings::PRESETS), *preset);
        game.forced_quality = whole(*preset).value_or(int(named - std::begin(Settings::PRESETS)));
        if (game.forced_quality < 0 || game.forced_quality >= CUSTOM) {
            warn("--q=%s is no preset", preset->c_str());
            return false;
        }
    }
    return unattended::prepare(game);
}

Task StartUp::_run() {
    _start_began = _phase_began = true_us();
    scene::time_scale = 1;
    Settings::ensure();
    if (!_read_options()) {
        scene::quit(1);
        co_return;
    }
    game.apply_settings();                       // so that pictures are read as large as he wants them
    const bool watched = !game.shot_mode;
    const int breath = watched ? 1 : 0;          // frames in which the loading bar moves; captures wait for nobody

    if (watched) _load_bar = game.add<LoadingScreen>();
    if (watched) ShaderPrewarmT195::begin();
    Voice* const music = watched && !run::flag("--nomusic") ? _play_loading_music() : nullptr;
    if (run::option("--loadshot=")) co_await _take_loading_screen();
    _load_set(0.02f);
    co_await next_frame(breath);

    co_await _await_content();
    _light_up();
    BgLoad::begin(50);                           // first, as everything waits for the city
    if (!run::flag("--nopreload") && !web::here() && run::processors() > 1) assets::want(Game::preload_paths());
    co_await _build_world();
    World* const world = game.world;
    if (!world) {
        scene::quit(1);
        co_return;
    }
    _sub("world");
    _load_set(0.55f);
    co_await next_frame(breath);
    repair_shadow_meshes(world);
    ferris_t558::apply(world, &game);
    co_await next_frame(breath);
    veg_wind_t559::apply(world);
    co_await next_frame(breath);
    crosswalk_t560::apply(world);
    co_await next_frame(breath);
    shadows_t562::apply(world);
    co_await next_frame(breath);
    mat_dedupe_t196::apply(world);
    shader_trim::apply();
    if (run::flag("--matcount")) _count_materials();
    _sub("passes");
    _load_set(0.66f);

    _people_it();
    _sub("player");
    _load_set(0.7f);

    Sfx::I->start_ambience();
    game.city = game.add<CityLife>("CityLife");
    game.city->setup(&game);
    game.apply_settings();                       // before anything is drawn: other settings, other shaders
    Material::everywhere("wet", 1.0f);           // and what mirrors in the streets by night
    co_await next_frame(breath);
    // That one picture tells what the warm-up has to prepare. From now on the scene would be drawn for nobody, behind the loading screen.
    const Handle<Camera> eye = Camera::current();
    if (watched && run::draws()) {
        Camera* const shut = game.add<Camera>("Shut");
        shut->look_through();
        shut->retire();
    }
    if (game.shot_mode) game.traffic._bring_all();
    _sub("city life");
    co_await next_tick();                        // from here on everything stands where rays meet it
    Population& population = game.population;
    population._unstick_ped_paths(), population._unstick_spawns();
    game.add<PedAnimLodT436>();
    if (game.mode == "free") {
        co_await population._spawn_peds();
        game.add<CoastalBirdsT358>()->setup(&game);
    } else {
        game.mode_node = game.add<ModeBR>("Mode");
        game.mode_node->setup(&game);
    }
    while (game.shot_mode && population._pump_deferred_spawns()) {}      // pictures have everybody from their first frame on
    _sub("people");

    if (watched && !run::flag("--nowarmup")) {
        _rehearse();                             // the last that asks for their form
        for (const char* models : {"houses/", "far_city", "scenery"}) assets::only_drawn(std::string("assets/models/") + models);
        assets::only_drawn(*world);
        if (run::draws()) co_await _warm_up();
    }
    if (Camera* const open = eye.get()) open->look_through();
    world->visible = true;
    if (watched && ScreenFilter::I) ScreenFilter::I->punch(0.3f);         // the flash of a kill has a program of its own, which takes a while to make
    co_await next_frame(3 * breath);             // houses come up by where he looks from, and all is drawn once, before the loading picture goes
    if (watched && run::draws()) {
        Material::everywhere("wet", 1.0f);       // what mirrors in the streets once it rains, too; the weather dries them in the next frame
        co_await next_frame();
        for (Visual* visual : game.all<Visual>())              // people and what they hold come nearer, and fade, in the rain as well
            if (visual->mesh && visual->above<Humanoid>()) view::warm(*visual);
    }
    for (const Handle<Node>& model : _models)
        if (Node* const one = model.get()) one->retire();
    assets::forget_unseen("assets/ui/");         // the menu's
    run::pages_for_large_pieces(false);
    run::give_back_memory();
    co_await next_frame(breath);                 // all that was work for the loading picture: the first of the game is one like any other
    _load_set(1);
    say("LOADTOTAL %d ms", int((true_us() - _start_began) / 1000));
    if (run::flag("--loadtime")) scene::quit();
    if (LoadingScreen* const bar = _load_bar.get()) bar->leave();
    if (music) _fade_out(music);
    WebMusic::stop();
    game.started = true;
    if (watched) LazyPrewarm::begin(&game);
    hd_tex_t196::start();
    if (watched) input::capture_mouse(true);
    if (game.mode == "free" && watched) game.hud->note(TouchControls::on() ? "Welcome to Calvessa. II leads to the controls." : "Welcome to Calvessa. H shows the controls.", 6);
    if (run::env("ZG_MATCENSUS") == "save") ShaderPrewarmT195::save_kit();
    retire();
}

// In this order: each may ask those before it.
void StartUp::_give_him_something_to_do() {
    game.add<Missions>("Missions")->setup(&game);
    game.add<Collectibles>("Collectibles")->setup(&game);
    game.add<SideJobs>("SideJobs")->setup(&game);
    game.add<StreetLife>("StreetLife")->setup(&game);
    game.add<SideContent>("SideContent")->setup(&game);
}

// Whoever plays, and what he hears, sees and breaks.
void StartUp::_people_it() {
    FX* const fx = game.fx = game.add<FX>("FX");
    Gore::fx_node = fx;
    fx->game = &game;
    game.add<Sfx>("Sfx");
    game.boom = game.add<Boom>("Boom");
    game.boom->game = &game;
    game.player = game.add<Player>("Player");
    game.player->setup(&game, game.world, game.world->start_pos + Vec3{0, 0.25f, 0}, game.world->start_h);
    game.add<ScreenFilter>("ScreenFilter");
    Control* const hud_layer = game.add<Control>("HudLayer");
    hud_layer->layer = 2;
    hud_layer->stops_pointer = false;
    game.hud = hud_layer->add<Hud>("Hud")->setup(&game);
    game.add<BulletTime>("BulletTime")->setup(&game, hud_layer);
    game.add(std::make_unique<TouchControls>(&game));
    game.add(std::make_unique<Gamepad>(game));
    if (game.mode == "free") _give_him_something_to_do();
    if (Breakables::I) Breakables::I->fx = fx;
    game.traffic._spawn_cars();
    if (game.mode == "free") game.pickups._spawn_pickups(), game.pickups._spawn_items(), game.pickups._spawn_arsenal();
    game.fleet._spawn_specials([this](const char* done) { _sub(done); });
}

void StartUp::_count_materials() {
    std::set<const Material*> worn;
    for (const Visual* visual : game.all<Visual>())
        for (size_t surface = 0; visual->mesh && surface < visual->mesh->surfaces().size(); ++surface)
            worn.insert(visual->in_effect(int(surface)).get());
    say("MATCOUNT %d", int(worn.size()));
    scene::quit();
}

// In a page most of the city is still on its way.
Task StartUp::_await_content() {
    constexpr float SHARE = 0.4f;                // of the loading bar
    ContentPack::ensure(&game);
    while (!ContentPack::loaded()) {
        if (LoadingScreen* const bar = _load_bar.get()) {
            bar->raise(SHARE * ContentPack::progress);
            bar->note = ContentPack::status_text();
        }
        co_await next_frame();
    }
    if (LoadingScreen* const bar = _load_bar.get()) bar->note.clear();
}

Voice* StartUp::_play_loading_music() {
    if (Voice* const song = scene::root()->child<Voice>("LoadingMusic")) {       // the menu's goes on
        song->move_to(&game);
        return song;
    }
    WebMusic::play({"menu_trailer_theme"});                  // in a page, which goes on playing while the game is busy
    const std::string theme = "assets/audio/menu_trailer_theme.ogg";
    if (WebMusic::available() || !files::exists(theme)) return nullptr;
    Voice* const music = game.add<Voice>("LoadingMusic");   // plays on into the game
    music->sound = load_sound(theme);
    music->bus = "music";
    music->reach = 0;
    music->db = -10;
    music->play();
    return music;
}

void StartUp::_fade_out(Voice* music) {
    music->glide(1.5f, Ease::IN, [music](float k) {
        music->db = -10 - 40 * k;
        if (k >= 1) music->retire();
    });
}

Task StartUp::_take_loading_screen() {
    _load_set(0.62f);
    co_await drawn(40);
    const std::string path = *run::option("--loadshot=");
    const Image picture = view::picture();
    const bool saved = picture.width() && picture.save(path);
    say("%s %s", saved ? "LOADSHOT saved" : "LOADSHOT failed", path.c_str());
    scene::quit(saved ? 0 : 1);
}

void StartUp::_light_up() {
    game.sun = Daylight::hang_sun(&game);
    const bool dark = game.tod_arg >= 0 && (game.tod_arg < 5.8f || game.tod_arg > 18.4f);
    Daylight::set(game.sun, dark ? Daylight::NIGHT : Daylight::AFTERNOON);
    if (Settings::compat()) game.add<CharBlobs>()->setup(&game);
}

// The city: restored already behind the title, or now, or built. Without its plan there is no game.
Task StartUp::_build_world() {
    while (BgLoad::I && !BgLoad::I->over()) co_await next_frame();
    if (BgLoad::I) game.world = BgLoad::I->hand_over(&game);
    if (!game.world) {
        World* const fresh = game.add<World>("World");
        std::function<void()> bake;
        if (run::flag("--bake")) bake = [fresh] { say("STATIC_CITY %s", StaticCity::save(*fresh) ? "saved" : "could not be saved"); };
        if (!fresh->_build_procedural(bake)) co_return;
        game.world = fresh;
    }
    game.world->visible = game.shot_mode;                  // behind the loading screen it would only take time
}

void StartUp::_load_set(float fraction) {
    if (LoadingScreen* const bar = _load_bar.get()) bar->raise(fraction);
    _phase_began = true_us();
}

void StartUp::_sub(const char* name) {
    const int64_t now = true_us();
    say("LOADSUB %s %d ms", name, int((now - _phase_began) / 1000));
    _phase_began = now;
}
