// What the whole game takes: its start, a busy street to look at, and a campaign that nobody looks at.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/busy_street.h"
#include "frontend/hud.h"
#include "frontend/phone.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/bench.h"
#include "platform/counters.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/task.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

namespace {

using Clock = std::chrono::steady_clock;
double seconds_since(Clock::time_point then) { return std::chrono::duration<double>(Clock::now() - then).count(); }

struct Run : Node {
    Game* game = nullptr;
    std::vector<Handle<Node>> people;

    void entered() override {
        game = add<Game>("Game");
        // This begins before the city is ready, so the measurements below first wait until the
        // game has started.
        _measure();
    }
    virtual Task _measure() = 0;
};

// Sorts its own copy just far enough to put one figure in its place. Of 200 times, 0.95 gives
// index 189, so ten are at least as long, itself included; 0.5 is the median and 1 the longest.
// `times` must not be empty.
float part_of(std::vector<float> times, float part) {
    const auto at = times.begin() + std::ptrdiff_t(float(times.size() - 1) * part);
    std::nth_element(times.begin(), at, times.end());
    return *at;
}

// The game itself, as players start it: another program may not use its saved city.
struct Start : Node {
    void entered() override {
        // The clock starts before the other process does, so its launch counts too. The city is
        // called saved unless a line of its output says otherwise, and that line has to come
        // before the total.
        const auto began = Clock::now();
        FILE* const output = popen(("'" + Bench::game() + "' --headless --size=1280x720 --loadtime").c_str(), "r");
        std::string city = "saved";
        for (char text[500]; output && std::fgets(text, sizeof text, output);) {
            const std::string_view line = text;
            if (line.starts_with("STATIC_CITY")) city = "new";
            if (line.starts_with("LOADTOTAL")) Bench::tell(("start to playable with a " + city + " city, s").c_str(), seconds_since(began), 5);
        }
        // True stands for failure: the program couldn't be started or ended with a status other
        // than 0. The order matters, as pclose must not get a null pointer.
        scene::quit(!output || pclose(output));
    }
};
Bench start("start", "--blind", [] { return std::make_unique<Start>(); });

// Down the street from the hotel, with 11 cars and so many people in view.
struct Busy { const char* what; int people; float ms; int draws, triangles; float texture_mb = 0; };
struct Street : Run {
    const Busy busy;
    explicit Street(const Busy& busy) : busy(busy) {}

    // `all`: ms that a picture takes of all processors together.
    Task _watch(std::vector<float>& times, std::vector<float>& own, double& all) {
        constexpr int PICTURES = 200;
        // This clock adds up the processor time of all threads and can outrun real time: 6 s of it
        // over 200 pictures are 30 ms for each.
        const std::clock_t began = std::clock();
        for (int i = 0; i < PICTURES; ++i) {
            co_await drawn();
            times.push_back(counters().frame_ms), own.push_back(counters().busy_ms);
        }
        all = double(std::clock() - began) * 1000 / CLOCKS_PER_SEC / PICTURES;
    }
    Task _measure() override {
        while (!game->started) co_await next_frame();
        make_busy(*game, busy.people);
        co_await drawn(60);

        std::vector<float> times, own;
        double work = 0;
        co_await _watch(times, own, work);
        // A copy of the last picture's figures, taken before the cars are damaged. Draw calls,
        // triangles and textures come from this one picture, the times from all 200.
        const Counters all = counters();
        const auto tell = [&](const char* unit, double figure, double budget) { Bench::tell(format("%s, %s", busy.what, unit).c_str(), figure, budget); };
        const float median = part_of(times, 0.5f);
        if (busy.ms > 0) {
            tell("ms", double(median), double(busy.ms));
            tell("ms of the main thread", double(part_of(own, 0.5f)), double(busy.ms));
            // A ratio, so it shows uneven pace whatever the speed: 24 ms against a median of 18 is
            // 1.33, within the limit.
            tell("slowest 5 % by the median", double(part_of(times, 0.95f) / median), 1.5);
        }
        tell("draw calls", all.draws, busy.draws), tell("triangles", all.triangles, busy.triangles);
        if (busy.texture_mb > 0) tell("MB of textures", double(all.texture_mb), double(busy.texture_mb));
        if (busy.ms > 0) {
            for (Car* car : alive(std::vector(game->cars))) {
                // Two dents in the front, 0.9 m to the left and right of the middle, both pushed
                // towards the rear.
                for (const float side : {0.9f, -0.9f}) car->dent(car->position + car->fwd() * 2.3f + car->right() * side + UP * 0.5f, -car->fwd(), 0.35f);
                car->crack_glass();
                co_await drawn();                // one a picture, as in play
            }
            std::vector<float> after, its_own;
            double its_work = 0;
            // Lets the work of denting itself pass, so that the second watch measures only what it
            // costs to go on with damaged cars.
            co_await drawn(60);
            co_await _watch(after, its_own, its_work);
            tell("with damaged cars by with whole ones", its_work / work, 1.1);
        }
        scene::quit();
    }
};
// The maker keeps its own copy, since the Busy given here is a temporary that is gone by the time
// the street is built.
auto down_the_street(const Busy& busy) { return [busy] { return std::make_unique<Street>(busy); }; }
// A macro, because the compiler joins only literals that stand side by side; a constant couldn't
// be put before the rest of the options like this.
#define STREET "--headless --film=60 --frames=1000000 --nomusic "
Bench large("street", STREET "--shot=street --q=0 --size=1280x720", down_the_street({"street, Low, 1280 x 720", 20, 20, 450, 150000}));
Bench small("street, small", STREET "--shot=street --q=0 --size=640x360", down_the_street({"street, Low, 640 x 360", 20, 15, 450, 150000}));
Bench crowd("street, crowd", STREET "--shot=street --q=0 --size=640x360", down_the_street({"street, Low, 640 x 360, 60 people", 60, 21, 600, 185000}));
Bench night("street, night", STREET "--shot=night --q=0 --size=640x360", down_the_street({"street, Low, 640 x 360, by night", 20, 16.5f, 450, 150000}));
Bench high("street, High", STREET "--shot=street --fine --q=2 --size=1280x720", down_the_street({"street, High", 20, 0, 1500, 1500000, 120}));

// HUD and map shown and hidden by turns, with 150 signs around the player and a line to somewhere.
struct Screen : Run {
    Task _measure() override {
        while (!game->started) co_await next_frame();
        const Vec3 here = game->player_world_pos();
        // A grid of 15 by 10 signs, 8 m apart, with the player inside it: from -56 to 56 m in x
        // and from -40 to 32 m in z.
        for (int i = 0; i < 150; ++i) game->world->icons.push_back({here + Vec3{float(i % 15 - 7), 0, float(i / 15 - 5)} * 8, "fountain", ""});
        Phone::I->waypoint = here + Vec3{-300, 0, 200};
        co_await drawn(30);
        std::vector<float> without, with;
        // Taking turns spreads any slow change of pace over both lists, which get 150 figures
        // each. The difference of their medians is what HUD and map cost the main thread.
        for (int i = 0; i < 300; ++i) {
            game->hud->visible = i % 2;
            co_await drawn(2);                   // figures are those of the last whole frame
            (i % 2 ? with : without).push_back(counters().busy_ms);
        }
        Bench::tell("HUD and map, ms", double(part_of(with, 0.5f) - part_of(without, 0.5f)), 1);
        scene::quit();
    }
};
Bench screen("hud", "--headless --film=60 --nomusic --q=0 --size=1280x720", [] { return std::make_unique<Screen>(); });

// Across the whole city from the south, low enough to see people.
struct Flight : Run {
    static constexpr float PACE = 60, HEIGHT = 60, SECONDS = 15;         // m/s, m
    Task _measure() override {
        while (!game->started) co_await next_frame();
        Player& pilot = *game->player;
        Car* const plane = game->traffic._add_car({-60, 0, 450}, PI, {1, 1, 1}, "parked", "plane");
        pilot.enter_car(plane);
        pilot.enter_t = 0;
        pilot.cam_yaw = 0;
        std::vector<float> times;
        float flown = 0;
        co_await drawn(30);                      // the start has a line of its own
        // 900 m at 2 m a picture, which makes 450 pictures and fits the 30 a second of the
        // options. The place is set anew for each picture, so the plane follows the same line in
        // every run, whatever its own flying would make of it.
        while (flown < PACE * SECONDS) {
            plane->position = {-60, HEIGHT, 450 - flown};
            plane->spd = PACE, plane->pitch_a = 0, plane->thr_set = 0.85f;
            flown += PACE / 30;
            co_await drawn();
            times.push_back(counters().frame_ms);
        }
        const float median = part_of(times, 0.5f);
        Bench::tell("flight at 60 m/s, Low, 640 x 360, ms", double(median), 29);
        // The longest of all, so a single hitch along the way is enough to break this limit.
        Bench::tell("flight at 60 m/s, longest frame, ms", double(part_of(times, 1)), 50);
        scene::quit();
    }
};
Bench flight("flight", "--headless --film=30 --nomusic --q=0 --size=640x360", [] { return std::make_unique<Flight>(); });

struct Campaign : Run {
    Task _measure() override {
        while (!game->started) co_await next_frame();
        co_await next_frame(300);                // the traffic comes one by one
        co_await _play("campaign, blind", 2, true);
        // Adds just what is lacking: with 22 cars driving, 38 more. They need the wait that
        // follows to turn up before the second measurement.
        game->traffic._defer_ai += 60 - _driving();
        co_await next_frame(120);
        co_await _play("campaign with 60 cars", 4, false);
        scene::quit();
    }
    int _driving() const {
        int found = 0;
        for (const Car* car : alive(game->cars)) found += car->mode == "ai";
        return found;
    }
    Task _play(const char* what, double tick_ms, bool tell_pace) {
        constexpr int FRAMES = 600;
        std::vector<float> ticks;
        const auto began = Clock::now();
        for (int i = 0; i < FRAMES; ++i) {
            co_await next_frame();
            ticks.push_back(counters().tick_ms);
        }
        // 600 ticks are 10 s of play, so if they take 2 s the game runs at 5 times real time. Here
        // more is better, hence the lower limit instead of an upper one.
        if (tell_pace) Bench::tell(format("%s, times real time", what).c_str(), FRAMES / 60.0 / seconds_since(began), 4, Bench::AT_LEAST);
        Bench::tell(format("%s, a tick, ms", what).c_str(), double(part_of(ticks, 0.5f)), tick_ms);
    }
};
Bench campaign("campaign", "--blind --nomusic", [] { return std::make_unique<Campaign>(); });

}  // namespace
