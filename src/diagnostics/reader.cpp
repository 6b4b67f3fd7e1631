/*
 * Finds out how long each text stood on the screen. Each step gathers what is shown now, and
 * _see() keeps the old time for a text that was there before. What is missing from the new list
 * has gone and is printed, and then the new list takes the place of the old.
 */
#include "diagnostics/reader.h"

#include "activities/caption_bar.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "rules/guide.h"

#include "platform/print.h"

#include <algorithm>

// A text with numbers that run stays the same text.
void Reader::_see(std::map<std::string, float>& now, const std::string& where, std::string text) const {
    if (text.empty()) return;
    // "30 m" and "29 m" both become "## m", so a running count stays one text.
    if (where == "objective") std::replace_if(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; }, '#');
    const std::string all = where + ": " + text;
    const auto known = _seen.find(all);
    now[all] = known == _seen.end() ? game.t : known->second;
}

void Reader::step(float) {
    if (!game.hud) return;
    std::map<std::string, float> now;
    for (const hud::Note& note : game.hud->notes) _see(now, "note", note.text);
    _see(now, "banner", game.hud->shown_banner());
    _see(now, "objective", game.hud->mission);
    _see(now, "prompt", prompt(game));
    if (const CaptionBar* const bar = game.find<CaptionBar>("Captions"); bar && bar->visible) _see(now, "caption", bar->speaker + ": " + bar->line);
    for (const auto& [text, came] : _seen)
        if (!now.contains(text)) say("READ from %.1f for %.1f s  %s", double(came), double(game.t - came), text.c_str());
    _seen = std::move(now);
}
