#include "diagnostics/settings_trial.h"

#include "city/city_life.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/settings_menu.h"
#include "player/player.h"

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

Image beside(const Image& one, const Image& other) {
    Image both(one.width() * 2, one.height());
    both.put(one, 0, 0, false);
    both.put(other, one.width(), 0, false);
    return both;
}

}  // namespace

Task SettingsTrial::_try_all() {
    while (!game.started) co_await next_frame();
    co_await seconds(1);                         // the loading screen fades away
    game.shot_mode = game.shot_freeze = true;    // nothing else may change the picture
    Camera* const above = game.add<Camera>("Above");
    above->far = 4000;
    above->position = {150, 70, -95};
    above->look_at({-10, 10, 20});
    const auto use = [&](std::string_view key, float value) {
        if (key == "preset") Settings::take_preset(int(value));
        else Settings::d[std::string(key)] = value;
        Settings::apply_global();
        game.apply_settings();
    };
    for (const SettingsMenu::Row& row : SettingsMenu::rows()) {
        if (row.key.empty()) continue;
        const Settings::Store before = Settings::d;
        const auto [least, most] = Settings::range(row.key);
        const float last = row.key == "preset" ? CUSTOM - 1 : most;
        float changed = 0;
        Image shown;                             // before and after, where more changes
        if (row.key == "ascii_cell") Settings::d["filter"] = 2;              // shows in that filter alone,
        const float hour = game.city->tod;
        game.city->tod = row.key == "ssr" ? 21.5f : hour;                         // and this on wet streets
        game.city->_apply();
        for (Camera* const eye : {game.player->cam, above}) {
            eye->look_through();
            use(row.key, least);
            co_await drawn(4);
            const Image plain = view::picture();
            use(row.key, last);
            co_await drawn(4);
            const Image after = view::picture();
            if (const float now = difference(plain, after); now > changed || !shown.width()) changed = now, shown = beside(plain, after);
        }
        say("SETTEST %s %d to %d: %.1f %% of the picture%s", std::string(row.key).c_str(), int(least), int(last), double(changed),
            SettingsMenu::offered(row) ? "" : ", not offered here");
        if (const auto folder = run::option("--outdir=")) shown.save(*folder + "/" + std::string(row.key) + ".png");
        Settings::d = before;
        game.city->tod = hour;
        game.city->_apply();
        game.apply_settings();
    }
    scene::quit();
}
