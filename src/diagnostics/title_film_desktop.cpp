/*
 * Sets up a still scene of one figure and a parked car, takes a picture of it and records a film
 * that can be repeated without a visible cut. _take() waits for the game to start, has
 * _set_stage() clear the place and put up figure, lamps and camera, and then poses, draws and
 * reads back one frame after the other. The pose follows from the number of the frame and not from
 * the time that passes, so slow drawing doesn't change the film. If a picture can't be saved, the
 * program quits with 1.
 */
#include "diagnostics/title_film.h"

#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/camera.h"
#include "platform/film_writer.h"
#include "platform/light.h"
#include "platform/mixer.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int FPS = 24, SECONDS = 8, LAPS = FPS; // frames in which the end goes over into the beginning
constexpr int SHORT_SIDE = 720;                  // pixels of the film
constexpr int BITS = 3'600'000;                  // a second
constexpr float QUALITY = 0.88f;                 // of the stills
constexpr float HOUR = 18.95f;

// The bay behind, the left part dark and quiet for the menu's entries.
struct View { Vec3 from, at; float fov; };
constexpr View WIDE{{51.9f, 0.8f, -12.1f}, {75, 4.1f, 0}, 60}, TALL{{51.4f, 0.9f, -12.6f}, {72.5f, 4, 4.5f}, 74};
constexpr Vec2 CAR{55.3f, -7.5f}, HERO{53.25f, -10.05f};
constexpr float CAR_HEADING = 3.19f, HERO_HEADING = -2.45f;

// A lamp for his face, and the signs of two bars for his edges.
struct Lamp { float beside, above, away; Color color; float energy; };       // rad from where he looks, m, m
constexpr Lamp LAMPS[] = {{0.5f, 2.1f, 2.0f, {1, 0.82f, 0.66f}, 0.7f}, {2.3f, 1.6f, 1.4f, {0.1f, 0.8f, 1}, 2.5f}, {-2.2f, 1.6f, 1.4f, {1, 0.12f, 0.5f}, 2.5f}};

// `k` of the first, the rest of the second
Image mixed(const Image& first, const Image& second, float k) {
    Image all = second;
    const size_t bytes = size_t(all.width()) * size_t(all.height()) * 4;
    for (size_t i = 0; i < bytes; ++i) all.bytes()[i] = uint8_t(lerp(float(second.bytes()[i]), float(first.bytes()[i]), k) + 0.5f);
    return all;
}

}  // namespace

// Nobody waits for the task here; it goes on by itself over the following frames.
void TitleFilm::entered() { _take(); }

Task TitleFilm::_take() {
    while (!game.started) co_await next_frame();
    _set_stage();
    co_await seconds(2);
    // The pose has to stand before the wait for the drawing, or the picture would show the one
    // before.
    _pose(0);
    co_await drawn();
    const Image still = view::picture();
    // An empty picture has no width. Then nothing is saved, the loop below is skipped and the run
    // ends as failed.
    bool good = still.width() && _save_still(still);

    // Multiplied first, because these are whole numbers: 1920 * 720 / 1080 is 1280, whereas 1920 /
    // 1080 would be cut to 1. The inner max keeps an empty picture from dividing by 0.
    const int width = still.width() * SHORT_SIDE / std::max(std::min(still.width(), still.height()), 1);
    const int height = still.height() * SHORT_SIDE / std::max(std::min(still.width(), still.height()), 1);
    // Set after the still was taken, which so keeps its full size. With a short side of 1080 the
    // scale is two thirds.
    view::quality.scale = float(SHORT_SIDE) / float(std::min(still.width(), still.height()));       // as fine as the film is
    FilmWriter film(width, height, FPS, BITS);
    std::vector<Image> before;                   // what the last frames go over into
    // Draws 216 frames for a film of 192: the first 24 are held back, and frame 24 is the first
    // one written.
    for (int frame = 0; good && frame < LAPS + SECONDS * FPS; ++frame) {
        if (frame % FPS == 0) say("TITLE %d of %d seconds", frame / FPS, SECONDS + LAPS / FPS);
        _pose(frame);
        co_await drawn();
        Image seen = view::picture().resized(width, height, false);
        if (frame < LAPS) {
            before.push_back(std::move(seen));
            continue;
        }
        const int into = frame - SECONDS * FPS;
        // Frame 192 takes 1/25 of the first held-back picture, frame 215 takes 24/25 of the last.
        // What follows that one is frame 24, with which the film begins, so the repeat goes on
        // smoothly.
        if (into >= 0) seen = mixed(before[size_t(into)], seen, float(into + 1) / float(LAPS + 1));
        film.add(seen, frame + 1 == LAPS + SECONDS * FPS);
    }
    const char* const path = _tall ? "assets/menu_loop/menu_bg_9x16.ogv" : "assets/menu_loop/menu_bg_16x9.ogv";
    good = good && files::write(path, film.file);
    say("TITLE %s %s, %.1f MB", good ? "saved" : "failed", path, double(film.file.size()) / 1e6);
    scene::quit(good ? 0 : 1);
}

bool TitleFilm::_save_still(const Image& seen) const {
    if (!seen.save(_tall ? "assets/ui/menu_bg_notv_9x16.jpg" : "assets/ui/menu_bg_notv_16x9.jpg", QUALITY)) return false;
    // The wide form also gives a second picture of half the size; the tall one is finished with
    // the first.
    return _tall || seen.resized(seen.width() / 2, seen.height() / 2, false).save("assets/ui/calvessa_title.jpg", QUALITY);
}

void TitleFilm::_set_stage() {
    const Vec2 screen = view::size();
    // _take() and _save_still() choose their paths by this, so the stage has to be set before
    // them.
    _tall = screen.y > screen.x;
    unattended::show_display(game, false);
    game.player->visible = false;
    // _take() has already passed its wait for this flag, so clearing it doesn't hold up the film.
    game.started = false;                        // nobody else comes, and who is here goes: the bay is his alone
    for (Ped* ped : alive(game.peds)) ped->retire();
    for (Car* car : alive(game.cars)) car->retire();
    game.city->tod = HOUR;
    game.city->frozen = true;
    game.city->_apply();

    // The second number of a place on the map is z in the world; the height comes from the ground
    // there.
    const auto ground = [&](Vec2 at) { return Vec3{at.x, game.world->ground_base(at.x, at.y), at.y}; };
    _car = game.traffic._add_car(ground(CAR), CAR_HEADING, {0.86f, 0.07f, 0.10f}, "parked", "wedge");

    auto loaded = load_model("assets/models/tb_tolv.glb"), lender = load_model("assets/anim/mx_idle_cool.glb");
    Skeleton* const bones = loaded ? loaded->find<Skeleton>("*") : nullptr;
    const Skeleton* const from = lender ? lender->find<Skeleton>("*") : nullptr;
    // If a model or its clips are missing, figure and lamps are left out. The film is still made,
    // and _pose() then sets just the lights of the car.
    if (bones && from && from->clips && !from->clips->empty()) {
        bones->clips = from->clips;
        Node* const hero = game.add(std::move(loaded));
        hero->position = ground(HERO);
        hero->rotation.y = HERO_HEADING;
        Mixer* const mixer = bones->add<Mixer>();
        // The time in the clip is set by _pose() for each frame.
        mixer->by_hand = true;
        mixer->output(mixer->clip("shown", bones->clips->begin()->first));
        _hero = mixer;
        _pose(0);
        for (const Lamp& lamp : LAMPS) {
            Light* const light = game.add<Light>();
            // The angle is counted from the direction of the figure, so the lamps turn along if
            // HERO_HEADING changes. The first stands at -1.95 rad, which puts it about 1.86 m and
            // 0.74 m towards negative x and z.
            const float to = HERO_HEADING + lamp.beside;
            light->position = hero->position + Vec3{std::sin(to) * lamp.away, lamp.above, std::cos(to) * lamp.away};
            light->color = lamp.color;
            light->energy = lamp.energy;
            light->range = 3;
        }
    }

    const View& view = _tall ? TALL : WIDE;
    Camera* const eye = game.add<Camera>("TitleEye");
    eye->far = 4000;
    eye->fov = view.fov;
    eye->position = view.from;
    // Needs the position from the line before, as the direction is worked out from there.
    eye->look_at(view.at);
    eye->look_through();
}

// He breathes a whole number of times in the film, so that he needs no going over.
void TitleFilm::_pose(int frame) {
    if (Car* const car = _car.get()) car->set_lights(1, true);       // the city puts out those of parked ones
    Mixer* const mixer = _hero.get();
    if (!mixer) return;
    Mixer::Part* const shown = mixer->part("shown");
    const auto* const bones = mixer->above<Skeleton>();
    // A clip of 3 s fits 2.67 times into 8 s and is played 3 times, a little faster. One of 20 s
    // would round to 0, so it's played at least once.
    const float length = bones->clips->begin()->second->length, times = std::max(std::round(float(SECONDS) / length), 1.0f);
    // With that clip frame 192 comes to 9 s, and the remainder by 3 is 0, the same pose as in
    // frame 0. The remainder also keeps the time inside the clip.
    mixer->seek(shown, std::fmod(float(frame) / FPS * times * length / float(SECONDS), length));
    // A step of 0 leaves the time where seek() has put it.
    mixer->advance(0);
}
