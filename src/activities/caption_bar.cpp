/*
 * Splits a spoken text into speaker and words, counts down its time and paints it with the HUD's
 * caption. say() fills the fields, step() decides in each frame whether they show, and draw() only
 * reads them.
 */
#include "activities/caption_bar.h"

#include "core/ui_kit.h"
#include "frontend/hud.h"

#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr size_t LONGEST_NAME = 18;

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

// Capitals are a name, "7:30" is none.
bool is_name(std::string_view text) {
    // The cast matters: a negative char, as in UTF-8 text, is undefined for these functions.
    const auto letter = [](char c) { return std::isalpha(static_cast<unsigned char>(c)); };
    return !text.empty() && text.size() <= LONGEST_NAME && std::none_of(text.begin(), text.end(), [](char c) { return std::islower(static_cast<unsigned char>(c)); }) &&
           std::any_of(text.begin(), text.end(), letter);
}

HudPen pen_for(Canvas& canvas, Vec2 size) { return {canvas, size, 0, UiKit::font(), UiKit::font_r(), UiKit::title_font()}; }

}  // namespace

CaptionBar::CaptionBar() {
    constexpr int ABOVE_THE_HUD = 40;
    layer = ABOVE_THE_HUD;
    stops_pointer = false;
    visible = false;
}

void CaptionBar::say(std::string_view text, float seconds) {
    const size_t colon = text.find(':');
    // A colon after lower-case letters stays in the line: "Look: there" has no speaker and is
    // shown whole.
    const bool named = colon != text.npos && is_name(text.substr(0, colon));
    speaker = named ? trimmed(text.substr(0, colon)) : "";
    line = trimmed(named ? text.substr(colon + 1) : text);
    left = seconds;
    visible = true;
    redraw();
}

void CaptionBar::step(float dt) {
    visible = left > 0 && (!hud || (hud->in_sight() && !hud->show_help));         // nobody reads two things at once: the words wait
    // Dividing gives true time back: at scale 0.25 a step of 0.004 s takes off 0.016 s. The floor
    // of 0.05 prevents a division by zero.
    if (visible) left -= dt / std::max(scene::time_scale, 0.05f);
    if (hud) hud->film = visible;
    redraw();                                    // it makes room for phone and speed
}

void CaptionBar::draw(Canvas& canvas) {
    const HudPen pen = pen_for(canvas, area().size);
    hud::caption(pen, speaker, line, hud ? hud->taken(pen) : Edges{});
}
