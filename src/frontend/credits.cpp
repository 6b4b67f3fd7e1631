/*
 * Builds the credits page on an overlay above the given parent. Text lines and a table of
 * libraries go into one column in the order in which they are added, and the table is filled from
 * LIBRARIES, so a new library needs only a new row there.
 */
#include "frontend/credits.h"

#include "core/ui_kit.h"

namespace {

struct Library { const char *name, *does, *licence; };
constexpr Library LIBRARIES[] = {
    {"SDL 2",           "window, keys, gamepads",      "zlib"},
    {"Bullet",          "falling and colliding",       "zlib"},
    {"OpenAL Soft",     "sound in space",              "LGPL 2"},
    {"stb",             "pictures, letters, music",    "MIT"},
    {"JSON for Modern C++", "data files",              "MIT"},
    {"libtheora, libogg", "moving pictures",           "BSD"},
    {"Mesa",            "drawing without a card",      "MIT"},
};

}  // namespace

Control* Credits::open(Control* parent) {
    const UiKit::Overlay page = UiKit::overlay(parent, 0.6f);
    // The labels wrap and get at least 760 units of width for it.
    const auto line = [&](const char* text, int size, Color color) {
        Label* const label = page.column->add(UiKit::label(text, size, color, false));
        label->wraps = true;
        label->least.x = 760;
    };
    page.column->add(UiKit::label("CREDITS", 52, UiKit::PINK));
    line("TOLVGAME is made by a small team and its workshop program, studio. Each model, texture, letter, sound and song, and Calvessa "
         "itself, comes out of studio's own code.", 19, {});
    page.column->add(UiKit::label("IT RUNS ON", 20, UiKit::CYAN));
    Stack* const table = page.column->add<Stack>();
    table->way = Stack::GRID;
    table->columns = 3;
    table->gap = {28, 6};
    // The grid has three columns, so a library must add exactly three labels, or the rows after it
    // would shift.
    for (const Library& library : LIBRARIES) {
        table->add(UiKit::label(library.name, 18, UiKit::GOLD));
        table->add(UiKit::label(library.does, 18, {}, false));
        table->add(UiKit::label(library.licence, 18, {0.88f, 0.82f, 1}, false));
    }
    line("Calvessa, everybody in it, its firms and its cars are made up. Whoever finds himself in them does so by chance.", 16, {1, 1, 1, 0.75f});
    UiKit::add_back(page);
    // The caller gets the layer, which is the whole page, and not just the column.
    return page.layer;
}
