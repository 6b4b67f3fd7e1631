/*
 * Writes the graphics quality, the frame rate and the lines of the 3D picture into a label in
 * every step while its setting is on, with the HD pack's state in front during a download or after
 * an error.
 */
#include "core/pace_line.h"

#include "core/game.h"
#include "core/hd_pack.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/ui_kit.h"

#include "platform/counters.h"
#include "platform/print.h"

PaceLine::PaceLine() {
    name = "PaceLine";
    runs = ALWAYS;                               // while the settings are changed, too
    share = {{1, 0}, {0, 0}};
    stays = {1, 0};
    inset = {0, 14, 18, 0};
    font = UiKit::font_r();
    size = 17;
    outline = 2;
    visible = false;
}

void PaceLine::step(float) {
    visible = Settings::on("show_fps");
    if (!visible || !game) return;
    // Without a screen filter the lines read 0.
    text = format("Graphics: %s  •  %d FPS  •  3D %dp", game->quality_name().c_str(), int(counters().fps), ScreenFilter::I ? ScreenFilter::I->render_lines() : 0);
    if (HdPack::state == "downloading" || HdPack::state == "error") text = HdPack::status_text() + "   •   " + text;
}
