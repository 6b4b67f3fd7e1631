// Menus and HUD as a player uses them: where things lie, who is pressed, where the focus goes.
#include "platform/control.h"
#include "platform/font.h"
#include "platform/input.h"
#include "platform/scene.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

#include <ostream>

// GoogleTest finds this through the namespace of Rect, so it must stay outside the anonymous one
// below. Failed comparisons then show numbers instead of raw bytes.
void PrintTo(const Rect& r, std::ostream* out) {
    *out << "at " << r.at.x << ", " << r.at.y << " size " << r.size.x << " x " << r.size.y;
}

namespace {

// Each event gets a frame of its own, so a press is dealt with before the release that follows it.
void point(Stage& stage, Vec2 at, bool down, Mouse button = Mouse::LEFT) {
    input::send({.kind = Event::BUTTON, .button = button, .pressed = down, .at = at});
    stage.frame();
}
void click(Stage& stage, Vec2 at) {
    point(stage, at, true);
    point(stage, at, false);
}
// Press and release arrive within the same frame, unlike those of a click.
void tap(Stage& stage, Key key) {
    for (const bool pressed : {true, false}) input::send({.kind = Event::KEY, .key = key, .pressed = pressed});
    stage.frame();
}

// Places a control by plain coordinates: a zero share ties it to the parent's upper left corner,
// the inset moves it from there, and least gives the size.
template <class T> T* put(Node* into, Rect area, const char* name = "") {
    T* const made = into->add<T>(name);
    made->share = {};
    made->inset = {area.at.x, area.at.y, 0, 0};
    made->least = area.size;
    return made;
}

// Counts presses only: a release adds false, which is 0, so a whole tap or click counts once. The
// value after the comma is what hear() returns, whatever came.
struct Ear : Node {
    int heard = 0;
    bool hear(const Event& event) override { return heard += event.pressed, false; }
};

// The screen of a stage is 1280 x 720.
TEST(Control, LiesWhereShareInsetAndStaysSay) {
    // Insets run left, top, right, bottom and count inwards from the shared part. The badge
    // reaches from 1280 - 206 = 1074 to 1280 - 36 = 1244, which is 170. It needs 190, and stays.x
    // = 1 holds its right edge, so it begins at 1244 - 190 = 1054.
    struct { const char* what; Rect share; Edges inset; Vec2 least, stays; Rect area; } const CASES[] = {
        {"fills the screen", {{0, 0}, {1, 1}}, {}, {}, {}, {{0, 0}, {1280, 720}}},
        {"with margins", {{0, 0}, {1, 1}}, {44, 28, 36, 56}, {}, {}, {{44, 28}, {1200, 636}}},
        {"hangs in the middle", {{0.5f, 0.5f}, {0, 0}}, {}, {200, 100}, {0.5f, 0.5f}, {{540, 310}, {200, 100}}},
        {"from the right edge, growing left and up", {{1, 1}, {0, 0}}, {0, 0, 36, 104}, {300, 40}, {1, 1}, {{944, 576}, {300, 40}}},
        {"a badge of 170, growing left when it needs more", {{1, 0}, {0, 0}}, {-206, 60, 36, 0}, {190, 50}, {1, 0}, {{1054, 60}, {190, 50}}},
        {"a strip along the bottom", {{0, 1}, {1, 0}}, {0, -110, 0, 0}, {}, {}, {{0, 610}, {1280, 110}}},
    };
    for (const auto& c : CASES) {
        Stage stage;
        auto* const control = stage.top()->add<Control>();
        control->share = c.share, control->inset = c.inset, control->least = c.least, control->stays = c.stays;
        stage.frame();
        EXPECT_EQ(control->area(), c.area) << c.what;
    }
}

// In the row the second child begins at 10 + 100 + 5 = 115. When it fills, it gets 380 - 2 * 5 -
// 100 - 80 = 190, yet needs() still counts its least width: 100 + 60 + 80 + 10 + 20 = 270. Grid
// columns are as wide as their widest child and rows as high as their highest, so the grid needs
// 100 + 5 + 60 + 20 = 185 by 40 + 3 + 30 + 20 = 93.
TEST(Control, StacksShareTheirRoom) {
    // Three children of 100 x 20, 60 x 40 and 80 x 30 in a box of 400 x 200 with margins of 10.
    struct { const char* what; Stack::Way way; int columns, fills; Vec2 needs; Rect areas[3]; } const CASES[] = {
        {"a pile", Stack::PILE, 1, -1, {120, 60}, {{{10, 10}, {380, 180}}, {{10, 10}, {380, 180}}, {{10, 10}, {380, 180}}}},
        {"a row", Stack::ROW, 1, -1, {270, 60}, {{{10, 10}, {100, 180}}, {{115, 10}, {60, 180}}, {{180, 10}, {80, 180}}}},
        {"a row, the second fills", Stack::ROW, 1, 1, {270, 60}, {{{10, 10}, {100, 180}}, {{115, 10}, {190, 180}}, {{310, 10}, {80, 180}}}},
        {"a column, the last fills", Stack::COLUMN, 1, 2, {120, 116}, {{{10, 10}, {380, 20}}, {{10, 33}, {380, 40}}, {{10, 76}, {380, 114}}}},
        {"a grid", Stack::GRID, 2, -1, {185, 93}, {{{10, 10}, {100, 40}}, {{115, 10}, {60, 40}}, {{10, 53}, {100, 30}}}},
    };
    for (const auto& c : CASES) {
        Stage stage;
        auto* const stack = put<Stack>(stage.top(), {{0, 0}, {400, 200}});
        stack->way = c.way, stack->columns = c.columns, stack->gap = {5, 3}, stack->look.inner = {10, 10, 10, 10};
        const Vec2 sizes[] = {{100, 20}, {60, 40}, {80, 30}};
        std::vector<Control*> children;
        for (int k = 0; k < 3; ++k) {
            children.push_back(stack->add<Control>());
            children.back()->least = sizes[k];
            // With fills at -1 no child matches, and the room left over stays empty.
            children.back()->fills = k == c.fills;
        }
        auto* const hidden = stack->add<Control>();      // takes no room, nor does what floats above
        hidden->visible = false;
        stack->add<Control>()->layer = 1;
        stage.frame();
        EXPECT_EQ(stack->needs(), c.needs) << c.what;
        for (int k = 0; k < 3; ++k) EXPECT_EQ(children[size_t(k)]->area(), c.areas[k]) << c.what << ", child " << k;
    }
}

TEST(Control, TheTopmostOneThereIsPressed) {
    Stage stage;
    Ear* const ear = stage.top()->add<Ear>();
    std::string pressed;
    const auto button = [&](Node* into, Rect area, const char* name, int layer) {
        auto* const made = put<Button>(into, area, name);
        made->layer = layer;
        // The name is captured by value, because the parameter is gone when the button is pressed;
        // the string outlives the stage's frames and is shared by all three buttons.
        made->on_press = [&pressed, name] { pressed += name; };
        return made;
    };
    // Added first and still on top, so the layer has to win over the order of adding. Both cover x
    // from 50 to 100, where the first case points.
    button(stage.top(), {{0, 0}, {100, 100}}, "high ", 2);
    Button* const low = button(stage.top(), {{50, 0}, {100, 100}}, "low ", 0);
    // Its place counts from its parent: 50 + 60 = 110 across and 60 down, so (120, 80) hits it and
    // (120, 50) only the parent.
    button(low, {{60, 60}, {40, 40}}, "inner ", 0);
    stage.top()->add<Control>()->stops_pointer = false;  // covers all, stops nothing
    // Areas come from the layout of a frame, so one has to pass before anything can be pointed at.
    stage.frame();

    struct { const char* where; Vec2 at; const char* pressed; int heard; } const CASES[] = {
        {"both lie there: the higher layer", {75, 50}, "high ", 0},
        {"only the lower one", {120, 50}, "low ", 0},
        {"a child lies over its parent", {120, 80}, "inner ", 0},
        {"nobody: the game hears it", {300, 300}, "", 1},
    };
    for (const auto& c : CASES) {
        pressed.clear(), ear->heard = 0;
        click(stage, c.at);
        EXPECT_EQ(pressed, c.pressed) << c.where;
        EXPECT_EQ(ear->heard, c.heard) << c.where;
    }

    pressed.clear();
    point(stage, {120, 50}, true);
    point(stage, {300, 300}, false);                     // let go elsewhere: changed one's mind
    low->off = true;
    click(stage, {120, 50});
    low->off = false;
    scene::paused = true;
    click(stage, {120, 50});
    low->runs = Node::ALWAYS;
    // Covers three tries at once: released elsewhere, switched off, and paused. Only the click
    // after runs = ALWAYS may get through the pause.
    EXPECT_EQ(pressed, "");
    click(stage, {120, 50});
    EXPECT_EQ(pressed, "low ");
    // The pause is shared by the whole program and would reach into the tests that follow.
    scene::paused = false;
}

// Moving from the card onto its child keeps the card hovered, so the card tells on and off just
// once each. The child tells each change, but nothing when it is retired under the pointer: the
// second "inner on" has no "inner off" after it.
TEST(Control, HoverHoldsAsLongAsSomethingInItIsPointedAt) {
    Stage stage;
    std::string told;
    auto* const card = put<Button>(stage.top(), {{0, 0}, {100, 100}});
    auto* const inner = put<Button>(card, {{10, 10}, {40, 40}});
    card->on_hover = [&](bool on) { told += on ? "card on " : "card off "; };
    inner->on_hover = [&](bool on) { told += on ? "inner on " : "inner off "; };
    const auto move = [&](Vec2 to) {
        input::send({.kind = Event::MOTION, .at = to});
        stage.frame();
    };
    stage.frame();
    move({80, 80}), move({20, 20}), move({80, 80}), move({20, 20});
    inner->retire();
    stage.frame();
    move({20, 20}), move({300, 300});
    EXPECT_EQ(told, "card on inner on inner off inner on card off ");
}

TEST(Control, FocusTravelsToTheNearestOneThatWay) {
    Stage stage;
    //  a b c
    //  d   f      the middle is switched off
    //    h i
    const char* const NAMES = "abcdefghi";
    for (int k = 0; k < 9; ++k) {
        // Leaves a hole at the lower left, so going down from d has to settle for h, which lies
        // aslant.
        if (NAMES[k] == 'g') continue;
        auto* const made = put<Button>(stage.top(), {{float(k % 3) * 100, float(k / 3) * 60}, {90, 50}}, std::string(1, NAMES[k]).c_str());
        made->off = NAMES[k] == 'e';
    }
    stage.frame();
    // Joins the names of all that claim the focus, so two at once would show up as two letters.
    const auto focused = [&] {
        std::string found;
        for (Button* button : stage.top()->all<Button>())
            if (button->focused()) found += button->name;
        return found;
    };
    struct { const char* from; Key key; const char* to; } const CASES[] = {
        {"", Key::DOWN, "a"},         {"a", Key::RIGHT, "b"}, {"a", Key::LEFT, "a"}, {"b", Key::DOWN, "h"},  {"d", Key::RIGHT, "f"},
        {"d", Key::DOWN, "h"},        {"h", Key::UP, "b"},    {"i", Key::UP, "f"},   {"i", Key::TAB, "a"},   {"d", Key::TAB, "f"},
    };
    for (const auto& c : CASES) {
        // A name that finds no button leaves the focus as it is. From b downwards the way leads
        // past e, which is off, to h; TAB from i begins again at a.
        if (Button* from = stage.top()->find<Button>(c.from)) from->focus();
        tap(stage, c.key);
        EXPECT_EQ(focused(), c.to) << "from " << c.from;
    }

    // An overlay keeps the focus to itself. When it closes, the focus is back where it was.
    stage.top()->find<Button>("f")->focus();
    auto* const overlay = stage.top()->add<Control>();
    put<Button>(overlay, {{500, 500}, {90, 50}}, "back")->focus();
    stage.frame();
    // Without the overlay, buttons of the grid would lie in that direction; the focus must not
    // leave for them.
    tap(stage, Key::UP);
    EXPECT_EQ(focused(), "back");
    overlay->retire();
    stage.frame(1 / 60.0f, 2);
    EXPECT_EQ(focused(), "f");
}

// The HUD holds no button, so no key may be used up for moving a focus or pressing: four taps,
// four presses heard.
TEST(Control, KeysBelongToTheGameWhileNothingCanBePressed) {
    Stage stage;
    Ear* const ear = stage.top()->add<Ear>();
    stage.top()->add<Control>("hud")->stops_pointer = false;
    for (const Key key : {Key::SPACE, Key::UP, Key::TAB, Key::ENTER}) tap(stage, key);
    EXPECT_EQ(ear->heard, 4);
}

TEST(Control, ADrawingStaysUntilItIsAskedForAgain) {
    struct Counting : Control {
        int draws = 0;
        void draw(Canvas&) override { ++draws; }
    };
    Stage stage;
    auto* const control = stage.top()->add<Counting>();
    // Several frames each time, so that a control drawn anew in every frame would give 5 instead
    // of 1.
    stage.frame(1 / 60.0f, 5);
    EXPECT_EQ(control->draws, 1);
    // Asking twice before a frame still makes one drawing.
    control->redraw(), control->redraw();
    stage.frame(1 / 60.0f, 5);
    EXPECT_EQ(control->draws, 2);
    control->inset.left = 100;                           // another size is another drawing
    stage.frame(1 / 60.0f, 5);
    EXPECT_EQ(control->draws, 3);
}

TEST(Control, ValuesChangeByHandInStepsAndTellSo) {
    Stage stage;
    std::string told;
    auto* const slider = put<Slider>(stage.top(), {{0, 0}, {218, 22}});      // its knob travels 200 units
    // 200 units of travel for values 50 to 90 make 5 units for 1, or 25 for a step.
    slider->low = 50, slider->high = 90, slider->step = 5;
    slider->on_change = [&](float value) { told += std::to_string(int(value)) + " "; };
    auto* const choice = put<Choice>(stage.top(), {{0, 100}, {300, 30}});
    choice->list = {"Off", "FXAA", "MSAA", "TAA"};
    // Shorter than the list: entries without a flag, here MSAA and TAA, count as open.
    choice->closed = {false, true};
    choice->on_change = [&](int at) { told += choice->list[size_t(at)] + " "; };
    auto* const check = put<Check>(stage.top(), {{0, 200}, {100, 30}});
    check->on_change = [&](bool on) { told += on ? "on " : "off "; };
    slider->value = 60, choice->at = 0, check->on = true;                    // by code: nobody is told
    stage.frame();

    slider->focus();
    tap(stage, Key::RIGHT);
    // 9 is half the knob, as 218 - 200 = 18. The remaining 103 units give 50 + 103 / 5 = 70.6,
    // which goes to the step at 70.
    point(stage, {9 + 100 + 3, 10}, true);
    input::send({.kind = Event::MOTION, .at = {900, 300}});                  // drags on outside
    point(stage, {900, 300}, false);
    // The drag ended far to the right and was held at 90, so this key changes nothing and nothing
    // is told.
    tap(stage, Key::RIGHT);                                                  // at its end already
    click(stage, {200, 110});                                                // passes over what is closed
    click(stage, {20, 110});                                                 // its left end goes back
    // Goes to the choice, which took the focus with the click. From the first entry, left leads
    // round to the last.
    tap(stage, Key::LEFT);
    click(stage, {50, 210});
    // The clicked check has the focus now, so the key turns it on again.
    tap(stage, Key::SPACE);
    EXPECT_EQ(told, "65 70 90 MSAA Off TAA off on ");
}

TEST(Control, FieldsTakeWhatIsTyped) {
    Stage stage;
    auto* const field = put<Field>(stage.top(), {{0, 0}, {200, 30}});
    int entered = 0;
    field->most = 6;
    field->on_enter = [&] { ++entered; };
    field->focus();
    stage.frame();
    const auto type = [&](const char* text) {
        input::send({.kind = Event::TYPED, .typed = text});
        stage.frame();
    };
    // The first text has five letters, so only the e of the second still fits.
    type("Rüdig"), type("er");
    EXPECT_EQ(field->text, "Rüdige");                    // six letters, seven bytes
    // The caret stands behind the ü after two steps. Backspace takes that letter with both its
    // bytes, delete takes the d, and the caret is left behind the R, where the o goes in.
    for (const Key key : {Key::HOME, Key::RIGHT, Key::RIGHT, Key::BACKSPACE, Key::DELETE, Key::ENTER}) tap(stage, key);
    EXPECT_EQ(field->text, "Rige");
    type("o");
    EXPECT_EQ(field->text, "Roige");
    // A fixed field takes neither letters nor deletions.
    field->fixed = true;
    type("x"), tap(stage, Key::BACKSPACE);
    EXPECT_EQ(field->text, "Roige");
    EXPECT_EQ(entered, 1);
}

TEST(Control, AScrollFollowsTheFocusAndCutsWhatIsOutside) {
    Stage stage;
    auto* const scroll = put<Scroll>(stage.top(), {{0, 100}, {300, 200}});
    scroll->way = Stack::COLUMN;
    std::vector<Button*> buttons;
    int pressed = 0;
    for (int k = 0; k < 20; ++k) {
        buttons.push_back(scroll->add<Button>());
        buttons.back()->least = {100, 40};
        buttons.back()->on_press = [&] { ++pressed; };
    }
    stage.frame();
    // Twenty buttons need at least 20 * 40 = 800, but the scroll keeps its own height instead of
    // growing with them.
    EXPECT_EQ(scroll->area().size.y, 200);
    click(stage, {50, 350});                             // a button lies there, but nobody sees it
    EXPECT_EQ(pressed, 0);

    buttons[15]->focus();
    // A second of frames gives the list time to roll. The button must then lie wholly between y =
    // 100 and 300, the edges of the scroll.
    stage.frame(1 / 60.0f, 60);
    EXPECT_GE(buttons[15]->area().at.y, 100);
    EXPECT_LE(buttons[15]->area().at.y + 40, 300);
    // Far more notches than the way back takes, so this also shows that the list stops at its
    // beginning and does not roll beyond it.
    for (int notch = 0; notch < 40; ++notch) point(stage, {50, 150}, true, Mouse::WHEEL_UP);
    stage.frame(1 / 60.0f, 60);
    EXPECT_EQ(buttons[0]->area().at.y, 100);
}

}  // namespace
