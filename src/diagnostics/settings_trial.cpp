/*
 * Drives a running game through its settings and reports, row by row, what share of the picture
 * depends on each. _try_all() is one coroutine: it waits until the game has started, holds it
 * still, and for each chosen row lets _use() set a value and _let_it_show() bring about what the
 * row needs to be seen. Three cameras take pictures at the first value, and those at the second
 * are compared with them in the same order. The settings store and the hour are copied before a
 * row and put back after it, so that rows do not build on each other.
 */
#include "diagnostics/settings_trial.h"

#include "city/city_life.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/settings_menu.h"
#include "effects/fx.h"
#include "player/player.h"
#include "rules/population.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/image.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>

namespace {

// The part of the pixels, in %, that anybody could tell apart; grain stays below that.
float difference(const Image& one, const Image& other) {
    constexpr int VISIBLE = 10;
    const int bytes = one.width() * one.height() * 4;
    // Empty pictures or two sizes count as no change, which also keeps the division below from a
    // zero.
    if (!bytes || other.width() != one.width() || other.height() != one.height()) return 0;
    int count = 0;
    for (int k = 0; k < bytes; k += 4)
        for (int channel = 0; channel < 3; ++channel)
            if (std::abs(one.bytes()[k + channel] - other.bytes()[k + channel]) > VISIBLE) {
                // One channel is enough, and the break keeps a pixel from being counted up to
                // three times.
                ++count;
                break;
            }
    // Four bytes make a pixel, hence 400 and not 100: 2304 changed pixels of 640 x 360 are 400 *
    // 2304 / 921600 = 1 %.
    return 400.0f * float(count) / float(bytes);
}

Image beside(const Image& one, const Image& other) {
    Image both(one.width() * 2, one.height());
    both.put(one, 0, 0, false);
    both.put(other, one.width(), 0, false);
    return both;
}

// What the row is tried with: some say most in the middle of their list.
std::pair<float, float> ends(std::string_view key) {
    constexpr float ASCII = 2;
    const auto [least, most] = Settings::range(key);
    return {least, key == "preset" ? CUSTOM - 1 : key == "filter" ? ASCII : most};
}

}  // namespace

void SettingsTrial::_use(std::string_view key, float value) {
    // A preset goes through take_preset() and not into the store as a plain value. Either way the
    // store must be filled before the two calls below, which put it to use.
    if (key == "preset") Settings::take_preset(int(value));
    else Settings::d[std::string(key)] = value;
    Settings::apply_global();
    game.apply_settings();
}

// Some rows only show once something happens.
Task SettingsTrial::_let_it_show(std::string_view key) {
    // The camera looks along its negative z; levelled and brought to length 1, that gives a
    // direction over the ground however far the player looks up or down.
    const Vec3 he = game.player_world_pos(), ahead = unit(level(-game.player->cam->world_place().basis.z));
    if (key == "npc" || key == "traffic") {      // they come and go while nobody looks
        Camera* const away = game.add<Camera>();
        away->position = he + UP * 300;
        away->rotation.x = PI / 2;
        away->look_through();
        // The whole loop runs without a co_await, so 400 steps of 0.5 pass within a single frame.
        // Spawns that were put off are pumped in each step, or they would still be waiting when
        // the picture is taken.
        for (int k = 0; k < 400; ++k) {
            game.population._stream(0.5f), game.population._pump_deferred_spawns();
            game.traffic._pump_deferred_spawns();
        }
        away->retire();
        int driving = 0;
        for (const Car* car : alive(game.cars)) driving += car->mode == "ai";
        say("SETTEST %s: %d people, %d cars on the road", std::string(key).c_str(), int(game.peds.size()), driving);
    }
    // Ten rows of twenty: k / 20 moves a row from 2 to 6.5 ahead in steps of 0.5, and k % 20
    // spreads its marks from -2.375 to 2.375 across.
    if (key == "debris")                         // so many marks, of which the last ones stay
        for (int k = 0; k < 200; ++k) game.fx->_decal(he + ahead * (2 + float(k / 20) * 0.5f) + cross(ahead, UP) * (float(k % 20) - 9.5f) * 0.25f, UP, nullptr, 0.2f);
    if (key == "particles") {
        // Smoke needs time to unfold, so the freeze is lifted for 0.2 s and set again before the
        // pictures are taken.
        game.shot_freeze = false;
        scene::time_scale = 1;
        for (int k = -3; k <= 3; ++k) game.fx->_emit(*game.fx->smoke_tpl, he + ahead * 6 + cross(ahead, UP) * float(k), UP);
        co_await seconds(0.2f);
        game.shot_freeze = true;
    }
}

Task SettingsTrial::_try_all() {
    while (!game.started) co_await next_frame();
    co_await seconds(1);                         // the loading screen fades away
    game.shot_mode = game.shot_freeze = true;    // nothing else may change the picture
    Camera* const above = game.add<Camera>("Above");
    above->far = 4000;
    above->position = {150, 70, -95};
    above->look_at({-10, 10, 20});
    Camera* const street = game.add<Camera>("Street");           // along the beach and its palms
    street->far = 4000;
    street->position = {58, 6, 60};
    street->look_at({-60, 3, 260});
    for (const SettingsMenu::Row& row : SettingsMenu::rows()) {
        // The key is sought as a piece of the whole --settest text, which is never split at its
        // commas.
        if (row.key.empty() || !SettingsMenu::offered(row) || (!_only.empty() && _only.find(row.key) == _only.npos)) continue;
        // The whole store is kept and not just this row's value, since ascii_cell also changes the
        // filter.
        const Settings::Store before = Settings::d;
        const auto [least, most] = ends(row.key);
        // Below any real share, so that even a row that changes 0 % leaves a pair of pictures to
        // save.
        float changed = -1;
        Image shown;                             // before and after, where more changes
        // Set ahead of _use(), whose apply calls then take the filter along with the row's own
        // value.
        if (row.key == "ascii_cell") Settings::d["filter"] = 2;              // shows in that filter alone,
        const float hour = game.city->tod;
        game.city->tod = row.key == "ssr" ? 21.5f : hour;                         // and this on wet streets
        game.city->_apply();
        // One picture for each camera at the least value; k starts at 0 again for the most, so
        // each is compared with the view of the same camera.
        Image plain[3];
        for (const float value : {least, most}) {
            _use(row.key, value);
            co_await _let_it_show(row.key);
            for (int k = 0; Camera* const eye : {game.player->cam, street, above}) {
                eye->look_through();
                // Four frames turn the view by 0.24 in all. The yaw is put back afterwards, so
                // that each camera and each value begins from the same heading.
                const float yaw = game.player->cam_yaw;
                for (int frame = 0; frame < 4; ++frame) {
                    if (row.key == "motion_blur") game.player->cam_yaw += 0.06f;                 // shows while he looks round
                    co_await drawn();
                }
                game.player->cam_yaw = yaw;
                Image now = view::picture();
                if (value == least) {
                    plain[k++] = std::move(now);
                    continue;
                }
                const Image& was = plain[k++];
                if (const float part = difference(was, now); part > changed) changed = part, shown = beside(was, now);
            }
        }
        say("SETTEST %s %d to %d: %.1f %% of the picture", std::string(row.key).c_str(), int(least), int(most), double(changed));
        if (const auto folder = run::option("--outdir=")) shown.save(*folder + "/" + std::string(row.key) + ".png");
        Settings::d = before;
        game.city->tod = hour;
        game.city->_apply();
        game.apply_settings();
    }
    scene::quit();
}
