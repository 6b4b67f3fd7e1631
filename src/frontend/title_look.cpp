/*
 * Makes the title menu's controls and paints those that no plain look can describe. Buttons and
 * hero cards get their frames from the same helper, so a change there shows in both. The factories
 * hand ownership to the caller, who puts the control into the tree. What draws itself measures by
 * area() or least at that moment, so it follows a new size without being told; only the logo has
 * to be fitted to the screen by a call.
 */
#include "frontend/title_look.h"

#include "core/ui_kit.h"

#include "platform/image.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Color VIOLET{0.04f, 0, 0.09f}, TEAL{0.06f, 0.3f, 0.4f};
constexpr float SWELLS = 0.12f, SWOLLEN = 1.04f;             // s, times its size
constexpr int SPARKS = 36;

Color with(Color c, float alpha) { return {c.r, c.g, c.b, alpha}; }
Color toned(Color c, float r, float g, float b, float alpha) { return {c.r * r, c.g * g, c.b * b, alpha}; }

// A centred frame has an edge on all four sides, another one just the bar on the left and a thin
// line. No glow also means no glow size.
Look frame(Color fill, Color edge, float left, float glow, bool centred) {
    Look look;
    look.fill = fill;
    look.edge = edge;
    look.border = centred ? Edges{left, 2, 2, 2} : Edges{left, 0, 0, 1};
    look.inner = {28, 9, 26, 9};
    look.glow = with(edge, glow);
    look.glow_size = glow > 0 ? 12 : 0;
    return look;
}

// Clamps first, so callers may pass values outside 0 to 1, and then eases with no slope at either
// end: 0.25 gives about 0.16, 0.5 stays 0.5.
float smooth(float k) { return k = std::clamp(k, 0.0f, 1.0f), k * k * (3 - 2 * k); }

// All shades in one small picture: the card smooths it over the screen.
std::shared_ptr<Texture> dark_picture(Vec2 screen) {
    constexpr int W = 128, H = 72;
    Image shade(W, H, {0.02f, 0, 0.05f, 1});
    struct Stop { float at, dark; };
    constexpr Stop LEFT[] = {{0, 0.80f}, {0.22f, 0.58f}, {0.42f, 0.18f}, {0.58f, 0}};
    for (int j = 0; j < H; ++j)
        for (int i = 0; i < W; ++i) {
            // Half a pixel is added to sample at pixel centres, which keeps the shade symmetrical.
            const float x = (float(i) + 0.5f) / W, y = (float(j) + 0.5f) / H;
            float left = 0;
            // Finds the pair of stops around x and blends between them: x = 0.11 lies halfway from
            // 0 to 0.22 and gives 0.69. Right of the last stop no pair matches and left stays 0.
            for (size_t k = 0; k + 1 < std::size(LEFT); ++k)
                if (x >= LEFT[k].at && x < LEFT[k + 1].at) left = lerp(LEFT[k].dark, LEFT[k + 1].dark, smooth((x - LEFT[k].at) / (LEFT[k + 1].at - LEFT[k].at)));
            // Starts 0.32 from the middle and is full at 0.70; the corners, about 0.71 away, get
            // the whole 0.38.
            const float corner = 0.38f * smooth((length(Vec2{x - 0.5f, y - 0.5f}) - 0.32f) / 0.38f);
            // The band is 110 units deep whatever the screen's height, hence the factor screen.y.
            // At 1080 high, y = 0.05 is 54 units from the edge and gives about 0.31.
            const float band = 0.60f * std::max(0.0f, 1 - std::min(y, 1 - y) * screen.y / 110);
            // Multiplies the light that each shade lets through instead of adding the shades, so
            // the sum can't pass 1: 0.8, 0.38 and 0.6 together make 0.95.
            shade.set(i, j, {0.02f, 0, 0.05f, 1 - (1 - left) * (1 - corner) * (1 - band)});
        }
    return texture(shade, false);
}

}  // namespace

// With a pixel ratio of 2 and a scale of 1.6, 44 points become 55 units. The lower bound prevents
// a division by zero.
float title::points(float many) { return many * run::pixel_ratio() / std::max(view::ui_scale, 0.01f); }

void title::style(Button& entry, Color accent, bool centred) {
    const Color light = lerp(accent, {1, 1, 1}, 0.25f);
    entry.looks[0] = frame(with(VIOLET, 0.72f), with(accent, 0.9f), 4, 0, centred);
    entry.looks[1] = frame(toned(accent, 0.62f, 0.22f, 0.58f, 0.92f), light, 8, 0.6f, centred);
    entry.looks[2] = frame(toned(accent, 0.6f, 0.14f, 0.55f, 0.88f), UiKit::CYAN, 8, 0.5f, centred);
    entry.looks[3] = frame(with(TEAL, 0.9f), UiKit::CYAN, 8, 0.6f, centred);
    entry.icon_tint = {1, 1, 1, 0.92f};
    // Reads entry.size, so the size has to be set before style is called.
    UiKit::display_style(&entry, entry.size);
    if (centred) entry.align = Align::CENTER;
    // The callbacks hold the button by reference, so it must keep its address after styling;
    // behind a unique_ptr it does.
    const auto swell = [&entry](bool) {
        // Starts from the present zoom, so a change in the middle of a glide doesn't jump. A
        // button that loses the pointer but keeps the focus stays swollen.
        const float from = entry.zoom, to = entry.hovered() || entry.focused() ? SWOLLEN : 1;
        // The sine is 0 at both ends, so the zoom lands exactly on its goal. In between it hurries
        // ahead: k = 0.5 gives 0.85, and near 0.85 it passes the goal slightly.
        entry.glide(SWELLS, Ease::OUT, [&entry, from, to](float k) { entry.zoom = lerp(from, to, k + 0.35f * std::sin(k * PI)); });
    };
    entry.on_hover = entry.on_focus = swell;
}

std::unique_ptr<Button> title::entry(std::string_view text, bool primary, Color accent) {
    auto made = std::make_unique<Button>();
    made->text = text;
    made->size = primary ? 26 : 20;
    made->least = {primary ? 600.0f : 294.0f, 48};
    style(*made, accent);
    return made;
}

title::Caption::Caption(int size, bool centred) {
    text = "CALVESSA  •  1986";
    UiKit::display_style(this, size);
    if (centred) align = Align::CENTER;
}

title::Logo::Logo() : _mark(texture(load_image("assets/logo/tolvgame_logo_chrome_cut.png"))) {
    stops_pointer = false;
    share = {{0, 0}, {0, 0}};
}

// Later tests override earlier ones: a wide screen 450 high goes from 0.26 over 0.20 to 0.16 when
// not centred, and portrait has the last word. The width limit can shrink the logo further, and
// the height is then derived from the width to keep its proportions.
void title::Logo::fit(Vec2 screen) {
    const bool portrait = screen.y > 1.05f * screen.x;
    float part = centred ? 0.40f : 0.26f;
    if (screen.y < 800) part = centred ? 0.30f : 0.20f;
    if (screen.y < 500) part = centred ? 0.24f : 0.16f;
    if (portrait) part = centred ? 0.36f : 0.24f;
    // A picture without a height gets a fixed aspect, since the division below needs one.
    const float high = std::clamp(std::round(screen.y * part), 72.0f, 480.0f), aspect = _mark->size.y > 0 ? _mark->size.x / _mark->size.y : 1400.0f / 1766;
    const float widest = screen.x * (portrait ? 0.78f : 0.42f), wide = widest > 40 ? std::min(high * aspect, widest) : high * aspect;
    least = {wide, wide / aspect};
}

void title::Logo::draw(Canvas& canvas) {
    if (_mark->size.x > 0) canvas.picture(*_mark, {{0, 0}, area().size});
}

std::unique_ptr<Control> title::neon_rule(float width) {
    struct Rule : Control {
        void draw(Canvas& canvas) override {
            std::vector<Color> line, glow;
            for (int k = 0; k <= 5; ++k) {
                // Stops 0 to 3 run from pink to cyan, then cyan fades: alpha 0.5 at stop 4 and 0
                // at stop 5. The glow takes 0.22 of the same alpha and so fades along.
                const Color c = k <= 3 ? lerp(UiKit::PINK, UiKit::CYAN, float(k) / 3) : with(UiKit::CYAN, 1 - float(k - 3) / 2);
                line.push_back(c), glow.push_back(with(c, c.a * 0.22f));
            }
            canvas.gradient({{0, 0}, {least.x, 14}}, glow);
            canvas.gradient({{0, 5}, {least.x, 4}}, line);
        }
    };
    auto made = std::make_unique<Rule>();
    made->least = {width, 14};
    made->stops_pointer = false;
    return made;
}

std::unique_ptr<Stack> title::card() {
    auto made = std::make_unique<Stack>();
    made->way = Stack::COLUMN;
    made->gap = {0, 2};
    made->least.x = 600;
    made->share = {{0, 0}, {0, 0}};
    made->stops_pointer = false;
    made->look.fill = with(VIOLET, 0.66f);
    made->look.edge = UiKit::GOLD;
    made->look.border = {6, 0, 0, 0};
    made->look.inner = {22, 9, 18, 10};
    return made;
}

std::unique_ptr<Stack> title::badge() {
    auto made = std::make_unique<Stack>();
    made->name = "TolvTokenBadge";
    made->way = Stack::COLUMN;
    made->share = {{1, 0}, {0, 0}};
    made->stays = {1, 0};
    made->inset = {0, 60, 36, 0};
    made->least.x = 170;
    made->stops_pointer = false;
    made->look.fill = {0.10f, 0.02f, 0.18f, 0.82f};
    made->look.edge = UiKit::PINK;
    made->look.border = {2, 2, 2, 2};
    made->look.inner = {14, 8, 14, 9};
    made->look.radius = 10;
    made->look.glow = with(UiKit::PINK, 0.35f);
    made->look.glow_size = 12;
    for (const auto& [text, size, color] : {std::tuple{"$TOLV", 30, Color{0.75f, 0.98f, 1}}, {"COMING SOON", 15, UiKit::PINK}}) {
        Label* const line = made->add(UiKit::label(text, size, color));
        line->align = Align::CENTER;
    }
    return made;
}

void title::Shades::draw(Canvas& canvas) {
    const Vec2 screen = area().size;
    canvas.picture(*dark_picture(screen), {{0, 0}, screen});
}

title::Sparkles::Sparkles() { stops_pointer = false, layer = 6; }

title::Sparkles::Spark title::Sparkles::_new(bool anywhere) const {
    const Vec2 screen = area().size.x < 2 ? Vec2{1920, 1080} : area().size;
    Spark spark;
    spark.at.x = luck.uniform(0, screen.x);
    // The first sparks are scattered over the screen; later ones start just below its lower edge
    // and rise, as y grows downwards.
    spark.at.y = anywhere ? luck.uniform(0, screen.y) : screen.y + 8;
    spark.way.x = luck.uniform(-12, 12);
    spark.way.y = -luck.uniform(6, 18);
    spark.radius = luck.uniform(1.4f, 3);
    spark.color.g = luck.uniform(0.55f, 0.92f);
    spark.color.a = luck.uniform(0.28f, 0.62f);
    return spark;
}

void title::Sparkles::step(float dt) {
    const Vec2 screen = area().size;
    // Without a real size the sparks would be spread over an assumed screen, so none are made
    // until the layout is done.
    if (screen.x < 2) return;
    while (_sparks.size() < SPARKS) _sparks.push_back(_new(true));
    for (Spark& spark : _sparks) {
        spark.at += spark.way * dt;
        // The lower edge isn't tested, because new sparks begin beyond it. Each lost spark is
        // replaced in place, so their number stays the same.
        if (spark.at.y < -10 || spark.at.x < -20 || spark.at.x > screen.x + 20) spark = _new(false);
    }
    redraw();
}

void title::Sparkles::draw(Canvas& canvas) {
    for (const Spark& spark : _sparks) canvas.disc(spark.at, spark.radius, spark.color);
}

void title::HeroCard::show(bool as_chosen) {
    chosen = as_chosen;
    const Color cyan = UiKit::CYAN;
    const Look look = chosen ? frame(toned(cyan, 0.6f, 0.14f, 0.55f, 0.88f), cyan, 8, 0.5f, true) : frame(with(VIOLET, 0.72f), with(cyan, 0.9f), 4, 0, true);
    // All looks are the same, so pointer and focus don't change the frame; only being chosen does.
    std::fill(std::begin(looks), std::end(looks), look);
    redraw();
}

void title::HeroCard::draw(Canvas& canvas) {
    // The button must paint its frame without its text, which is drawn further down in the card's
    // own way. It is put back right after, because that drawing reads it.
    const std::string shown = std::exchange(text, "");
    Button::draw(canvas);
    text = shown;
    const Edges in = looks[0].inner;
    // The 44 units at the bottom are kept for the name.
    const Rect room{{in.left, in.top}, area().size - Vec2{in.left + in.right, in.top + in.bottom + 44}};
    canvas.rect(room, {0.10f, 0.02f, 0.16f});
    const Color lit = chosen ? Color{1, 1, 1} : Color{0.62f, 0.56f, 0.72f};
    if (picture && cut_out) {
        // The smaller ratio lets the whole figure fit: 400 x 800 in a room of 300 x 400 becomes
        // 200 x 400, with 50 free on either side.
        const Vec2 size = picture->size * std::min(room.size.x / picture->size.x, room.size.y / picture->size.y);
        canvas.picture(*picture, {room.at + (room.size - size) / 2, size}, {{0, 0}, {1, 1}}, lit);
    } else if (picture) {                        // covers its room
        const float wide = room.size.x / room.size.y, is = picture->size.x / picture->size.y;
        // Picks the part of the picture that has the room's shape. For a square room and a picture
        // twice as wide as high, that is the middle half. A picture too high for its room loses
        // its lower end, so the top stays in view.
        const Vec2 part = wide > is ? Vec2{1, is / wide} : Vec2{wide / is, 1};
        canvas.picture(*picture, room, {{(1 - part.x) / 2, 0}, part}, lit);
    }
    // The left tube is 3 wide, so 11 on the left and 8 on the right leave equal gaps.
    for (const float x : {room.at.x - 11, room.at.x + room.size.x + 8}) {            // two tubes light whoever is chosen
        const Rect tube{{x, room.at.y + 8}, {3, room.size.y - 16}};
        if (chosen) canvas.halo(tube, with(UiKit::PINK, 0.55f), 9, 1);
        canvas.gradient(tube, chosen ? std::vector<Color>{{1, 0.8f, 0.92f}, UiKit::PINK, {1, 0.8f, 0.92f}} : std::vector<Color>{with(UiKit::PINK, 0.22f), with(UiKit::PINK, 0.22f)}, true);
    }
    if (chosen) canvas.gradient({room.at + Vec2{0, room.size.y * 0.72f}, {room.size.x, room.size.y * 0.28f}}, {with(UiKit::PINK, 0), with(UiKit::PINK, 0.42f)}, true);
    canvas.gradient({room.at + Vec2{0, room.size.y}, {room.size.x, 3}}, {UiKit::PINK, UiKit::CYAN});
    const Vec2 name{0, area().size.y - in.bottom - 8};
    // Shadow, dark ground and pink are painted in this order, each over the one before.
    canvas.text(name + Vec2{2, 2}, text, *UiKit::font(), 30, {0, 0, 0, 0.7f}, 0, Align::CENTER, area().size.x);
    canvas.text(name, text, *UiKit::font(), 30, {0.04f, 0, 0.06f}, 4, Align::CENTER, area().size.x);
    canvas.text(name, text, *UiKit::font(), 30, UiKit::PINK, 0, Align::CENTER, area().size.x);
}
