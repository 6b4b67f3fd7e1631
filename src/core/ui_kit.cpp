/*
 * Builds the labels, buttons, panels and pages of the menus from one set of colours and fonts. A
 * page starts with overlay(), which hands back the veil and the column to fill; add_back() then
 * ties both Escape and a button to retiring the veil, and everything on it goes along. The makers
 * return unique_ptrs, so a piece belongs to the caller until it is added to a parent. Sounds are
 * put around a button's handlers, which is why the handlers have to be set first.
 */
#include "core/ui_kit.h"

#include "core/sfx.h"

#include <algorithm>

namespace {

constexpr int TITLE_FROM = 44;
constexpr float TITLE_SIZE = 0.62f;
constexpr float FADE_IN = 0.22f;                     // s
constexpr Color DARK{0.035f, 0.01f, 0.06f}, SHADE{0, 0, 0, 0.55f};

struct Row { const char *what, *keys, *pad; };
constexpr Row CONTROLS[] = {
    {"Walk  ·  sprint  ·  jump", "W A S D  ·  SHIFT  ·  SPACE", "left stick  ·  RB  ·  A"},
    {"Look  ·  aim  ·  shoot, throw", "mouse  ·  right  ·  left", "right stick  ·  LT  ·  RT"},
    {"Weapon  ·  reload", "1 – 9, wheel  ·  R", "cross up, down"},
    {"Fists: light  ·  heavy  ·  sweep", "left  ·  right  ·  SHIFT + left", "RT  ·  LT  ·  RB + RT"},
    {"Dodge  ·  flips  ·  dive", "C  ·  V, B  ·  X", "B  ·  X"},
    {"Bullet time", "Z", "LB"},
    {"Into a vehicle, and out", "F", "Y"},
    {"Gas, brake  ·  steer  ·  handbrake", "W S  ·  A D  ·  SPACE", "left stick  ·  A"},
    {"Use  ·  radio  ·  side job", "E  ·  Q  ·  J", "BACK  ·  cross left  ·  BACK"},
    {"All controls  ·  pause", "H  ·  ESC", "BACK  ·  START"},
};

// `fill` leads from DARK at 0 to the accent at 1: 0.55 with a red of 1 gives about 0.57. The
// accent's own alpha is ignored, as the fill gets its alpha after the blend and the edge and glow
// bring theirs.
Look frame(Color accent, float fill, float edge, float glow) {
    Look look;
    look.fill = lerp(DARK, {accent.r, accent.g, accent.b}, fill);
    look.fill.a = 0.82f;
    look.edge = {accent.r, accent.g, accent.b, edge};
    look.border = {2, 2, 2, 2};
    look.inner = {20, 9, 20, 9};
    look.radius = 2;
    look.glow = {accent.r, accent.g, accent.b, glow};
    look.glow_size = glow > 0 ? 12 : 0;
    return look;
}

}  // namespace

// Loaded at the first call and kept in a static, so all callers share one font. The three below
// work the same way.
Font* UiKit::font() {
    static Font* const bold = Font::load("assets/fonts/pixel_bold.ttf");
    return bold;
}
Font* UiKit::font_r() {
    static Font* const regular = Font::load("assets/fonts/pixel.ttf");
    return regular;
}
Font* UiKit::title_font() {
    static Font* const title = Font::load("assets/fonts/title.ttf");
    return title;
}
Font* UiKit::display_font() {
    static Font* const display = Font::load("assets/fonts/display.ttf");
    return display;
}

// Takes the size as it is, while label() shrinks it from TITLE_FROM on.
void UiKit::display_style(Label* label, int size) {
    label->font = display_font();
    label->size = size;
    label->outline = 0;
    label->shadow = PINK;
    label->shadow_at = {2, 2};
}

std::unique_ptr<Label> UiKit::label(std::string_view text, int size, Color color, bool bold, int outline, Color outline_color) {
    auto made = std::make_unique<Label>();
    const bool title = size >= TITLE_FROM;
    made->text = text;
    // 43 stays 43 in the pixel font, but 44 becomes 27 in the title font, where `bold` no longer
    // matters.
    made->size = title ? int(float(size) * TITLE_SIZE) : size;
    made->font = title ? title_font() : bold ? font() : font_r();
    made->color = color;
    // The number given is only a switch: 0 means none, and anything else becomes 2 or 4. This and
    // the shadow go by the size asked for, not by the shrunken one.
    made->outline = outline == 0 ? 0 : size < 26 ? 2 : 4;
    made->outline_color = outline_color;
    made->shadow = SHADE;
    made->shadow_at = size < 26 ? Vec2{1, 1} : Vec2{2, 2};
    return made;
}

// The looks grow stronger from 0 to 3, and only the last two glow.
void UiKit::dress(Button& button, Color accent) {
    button.looks[0] = frame(accent, 0, 0.45f, 0);
    button.looks[1] = frame(accent, 0.16f, 0.9f, 0);
    button.looks[2] = frame(accent, 0.24f, 1, 0.30f);
    button.looks[3] = frame(accent, 0.55f, 1, 0.45f);
}

// Keeps the bold pixel font at every size. It has no handlers yet: set them, then call sound().
std::unique_ptr<Button> UiKit::button(std::string_view text, int size, Color accent) {
    auto made = std::make_unique<Button>();
    made->text = text;
    made->size = size;
    made->font = font();
    made->outline = size < 26 ? 2 : 4;
    made->least.x = 380;
    dress(*made, accent);
    return made;
}

std::unique_ptr<Stack> UiKit::panel() {
    auto made = std::make_unique<Stack>();
    made->look.fill = {DARK.r, DARK.g, DARK.b, 0.86f};
    made->look.edge = PINK;
    made->look.border = {2, 2, 2, 2};
    made->look.inner = {30, 26, 30, 28};
    made->look.radius = 4;
    made->look.glow = {PINK.r, PINK.g, PINK.b, 0.28f};
    made->look.glow_size = 22;
    return made;
}

UiKit::Overlay UiKit::overlay(Node* parent, float dimming) {
    Stack* const layer = parent->add<Stack>("Overlay");
    layer->runs = Node::ALWAYS;
    layer->look.fill = {0.05f, 0, 0.08f, dimming};
    // Starts out invisible; the glide on the next line belongs to the layer itself, which is why
    // it may hold a bare pointer to it.
    layer->opacity = 0;
    layer->glide(FADE_IN, Ease::OUT, [layer](float k) { layer->opacity = k; });

    Stack* const frame = layer->add(panel());
    frame->share = {{0.5f, 0.5f}, {0, 0}};
    frame->stays = {0.5f, 0.5f};
    Stack* const column = frame->add<Stack>("Column");
    column->way = Stack::COLUMN;
    column->gap = {0, 14};
    return {layer, column};
}

void UiKit::sound(Button& button) {
    // The old handler is moved into the new one, so on_press assigned after this would lose the
    // click, and a second call to sound() would click twice. The click comes before press(), which
    // may close the page.
    button.on_press = [press = std::move(button.on_press)] {
        if (Sfx::I) Sfx::I->play_ui("ui_press");
        if (press) press();
    };
    button.on_focus = [tell = std::move(button.on_focus)](bool on) {
        // Only gaining the focus ticks, but the old handler hears of both gain and loss.
        if (on && Sfx::I) Sfx::I->play_ui("ui_move", -14);
        if (tell) tell(on);
    };
}

// Hangs a small node below the page that listens for the key, so it lasts no longer than the page
// does.
void UiKit::on_escape(Node* page, std::function<void()> leave) {
    struct EscapeKey : Node {
        std::function<void()> leave;
        bool hear(const Event& event) override {
            // Repeats of a held key are passed over, or one long press could close several pages
            // in turn.
            if (event.kind != Event::KEY || event.key != Key::ESCAPE || !event.pressed || event.repeat) return false;
            const auto call = leave;             // a copy: it may end this node
            call();
            return true;
        }
    };
    page->add<EscapeKey>()->leave = std::move(leave);
}

void UiKit::add_back(Overlay page) {
    // Key and button share this, and either may come when the layer is already gone. Hence a
    // handle and not a pointer.
    const auto leave = [layer = Handle<Node>(page.layer)] {
        if (Node* const open = layer.get()) open->retire();
    };
    on_escape(page.layer, leave);
    Button* const back = page.column->add(button("BACK", 26));
    back->on_press = leave;
    sound(*back);
    back->focus();
}

Stack* UiKit::controls_page(Node* parent, float dimming) {
    const Overlay page = overlay(parent, dimming);
    page.column->add(label("CONTROLS", 52, PINK));
    page.column->add(controls_box());
    page.column->add(label("On a touch screen the left thumb walks, the right one looks, and the buttons show what they do.", 18, {1, 1, 1, 0.75f}, false));
    // Comes last so that BACK stands below the text in the column.
    add_back(page);
    return page.layer;
}

std::unique_ptr<Stack> UiKit::controls_box() {
    auto table = std::make_unique<Stack>();
    table->way = Stack::GRID;
    table->columns = 3;
    table->gap = {30, 9};
    // The grid has three columns and is filled in the order of adding, so each row must add
    // exactly three labels. The empty head keeps the place above the first column.
    for (const char* const head : {"", "KEYS AND MOUSE", "PAD"}) table->add(label(head, 16, GOLD));
    for (const Row& row : CONTROLS) {
        table->add(label(row.what, 20, {}, false));
        table->add(label(row.keys, 20, CYAN));
        table->add(label(row.pad, 20, {0.88f, 0.82f, 1}, false));
    }
    return table;
}
