// How the menu fits screens of every shape: phones and towers, notches and fingers.
#include "frontend/menu.h"
#include "frontend/title_picture.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float SHORT = 600;                     // points: a lower window on its side lays the entries out flat
constexpr float FINGER = 44;                     // points
constexpr float WIDE = 600, HALF = 294, QUARTER = 250;
constexpr float GAP = 12;
constexpr float FREE = 0.64f;                    // of the width: from there on the hero stands

}  // namespace

void Menu::_register_menu_target(Button* button, bool primary) {
    _targets.push_back({button, primary, button->least.y > 0 ? button->least.y : 48});
    if (_fitted.x > 0) _menu_reflow();           // else the menu is still being built
}

void Menu::_menu_reflow() {
    const Vec2 screen = _fitted = view::size();
    const bool flat = screen.x > 1.05f * screen.y && screen.y < title::points(SHORT), compact = screen.y < 800;
    const Edges safe = run::safe_area();
    Edges& margin = _root->look.inner;
    margin = flat ? Edges{std::max(24.0f, title::points(18)), std::max(14.0f, title::points(8)), 36, std::max(16.0f, title::points(10))} : Edges{44, 28, 36, compact ? 36.0f : 56.0f};
    margin = {std::trunc(margin.left + safe.left), std::trunc(margin.top + safe.top), std::trunc(margin.right + safe.right), std::trunc(margin.bottom + safe.bottom)};

    const float gap = compact ? 6 : 10, quarter = std::clamp((FREE * screen.x - margin.left - 3 * GAP) / 4, 180.0f, QUARTER);
    _column->gap = {0, gap};
    _primaries->way = flat ? Stack::ROW : Stack::COLUMN;
    _primaries->gap = {GAP, gap};
    _grid->columns = flat ? 4 : 2;
    _grid->gap = {GAP, gap};
    _head->size = compact ? 20 : 24;
    _body->size = compact ? 18 : 22;
    _body->least.x = std::clamp(FREE * screen.x - margin.left, 560.0f, 840.0f);      // few lines, so that the entries keep their room
    for (const auto& [stack, width] : {std::pair{_primaries, flat ? (4 * quarter + 3 * GAP - 2 * GAP) / 3 : WIDE}, {_grid, flat ? quarter : HALF}})
        for (Button* entry : stack->all<Button>()) entry->least.x = width;
    std::erase_if(_targets, [](const Target& target) { return !target.button; });
    for (const Target& target : _targets) {
        Button* const button = target.button.get();
        button->least.y = std::max(target.min_h, std::ceil(title::points(FINGER)));
        button->size = target.primary ? std::max(26, int(std::ceil(title::points(18)))) : std::max(20, int(std::ceil(title::points(14))));
    }

    // What is too high loses the caption first, then the logo shrinks twice; what is left rolls.
    _logo->fit(screen);
    if (flat) _logo->least = _logo->least * (0.12f * screen.y / _logo->least.y);
    _caption->visible = true;
    const float have = screen.y - margin.top - margin.bottom - _root->gap.y - std::max(_card->needs().y, compact ? 64.0f : 76.0f);
    int passes = 0;
    for (; passes < 3 && _column->needs().y > have + 1; ++passes) {
        const float over = _column->needs().y - have, high = _logo->least.y;
        if (passes == 0) _caption->visible = false;
        else _logo->least = _logo->least * std::max(0.5f, (high - over) / high);
    }
    say("MENUFIT win=%dx%d logical=%dx%d short=%d need=%d have=%d pass=%d", int(screen.x * view::ui_scale), int(screen.y * view::ui_scale), int(screen.x), int(screen.y), flat,
        int(_column->needs().y), int(have), passes);
}
