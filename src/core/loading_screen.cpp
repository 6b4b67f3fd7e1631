#include "core/loading_screen.h"

#include "core/ui_kit.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/web.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float FADE = 0.6f;                     // s
constexpr int LAYER = 90;
constexpr float HORIZON = 0.62f;                 // of the height

const char* const HINTS[] = {
    "A hydrant that breaks makes a fountain.",
    "A taxi lets its tail out. A van doesn't.",
    "Roll out of a moving car and let it go on without you.",
    "Nine stations play in every car. Q turns the dial.",
    "Z slows the world down. Not you.",
};

// The sun over the bay, cut into bands by gaps that widen towards the water. What lies below the horizon is left out, as
// all this fades away in the end and would let it shine through.
void draw_sun(Canvas& canvas, Vec2 middle, float radius) {
    constexpr float BANDS[] = {-1, 0.02f, 0.06f, 0.20f, 0.26f, 0.375f};       // from, to, from, to
    constexpr int CORNERS = 24;
    const auto band = [&](float low, float high) {
        std::vector<Vec2> edge;
        for (int side = -1; side <= 1; side += 2)
            for (int k = 0; k <= CORNERS; ++k) {
                const float from = std::asin(low), to = std::asin(high), part = float(k) / CORNERS;
                const float angle = side < 0 ? lerp(from, to, part) : lerp(to, from, part);
                edge.push_back(middle + Vec2{float(side) * std::cos(angle), std::sin(angle)} * radius);
            }
        canvas.polygon(edge, lerp(Color{1, 0.86f, 0.36f}, Color{1, 0.22f, 0.58f}, (low + high + 2) / 4));
    };
    for (size_t k = 0; k + 1 < std::size(BANDS); k += 2) {
        constexpr float FINE = 0.05f;            // each in thin slices, so that it changes colour on the way down
        for (float low = BANDS[k]; low < BANDS[k + 1] - 1e-4f; low += FINE) band(low, std::min(low + FINE + 0.004f, BANDS[k + 1]));
    }
}

// A palm in front of it all, dark.
void draw_palm(Canvas& canvas, Vec2 foot, float height, float lean, float sway) {
    constexpr Color DARK{0.035f, 0.01f, 0.07f};
    const Vec2 top{foot.x + lean + sway, foot.y - height};
    std::vector<Vec2> trunk;
    for (int side = 0; side < 2; ++side)
        for (int k = 0; k <= 8; ++k) {
            const float up = float(side ? 8 - k : k) / 8, bend = up * up;
            const float width = lerp(height * 0.032f, height * 0.014f, up) * (side ? -1.0f : 1.0f);
            trunk.push_back({foot.x + (lean + sway) * bend + width, foot.y - height * up});
        }
    canvas.polygon(trunk, DARK);
    constexpr int FRONDS = 12, STEPS = 14;      // an even number: none stands upright, where it would be a needle
    for (int frond = 0; frond < FRONDS; ++frond) {
        const float way = -PI - 0.35f + (PI + 0.7f) * float(frond) / (FRONDS - 1), long_ = height * (0.36f + 0.05f * float(frond * 7 % 3));
        std::vector<Vec2> blade;
        for (int side = 0; side < 2; ++side)
            for (int k = 0; k <= STEPS; ++k) {
                const float along = float(side ? STEPS - k : k) / STEPS, drop = along * along * long_ * 0.55f;
                const Vec2 spine{top.x + (std::cos(way) * long_ + sway * 2) * along, top.y + std::sin(way) * long_ * along * 0.95f + drop};
                const float feathers = side == 0 ? 0.012f : (k % 2 ? 0.10f : 0.03f);         // they hang from its lower side
                blade.push_back(spine + Vec2{0, (side ? 1.0f : -1.0f) * long_ * feathers * std::sin(along * 2.6f + 0.35f)});
            }
        canvas.polygon(blade, DARK);
    }
}

}  // namespace

LoadingScreen::LoadingScreen() {
    name = "Loading";
    layer = LAYER;
    runs = ALWAYS;
    _first_hint = size_t(std::atoi(run::local_time("%S").c_str()));      // most starts are too short for a second one
}

// A page shows its own progress, a legal notice and links while the game comes over the wire.
void LoadingScreen::entered() {
    if (!web::here()) return;
    web::call("zg-legal.setAttribute", {"style", "display: none"});
    _begun = std::clamp(value_as<float>(web::read("zgLoadProgress")).value_or(0), 0.0f, 0.9f);
    _progress = _shown = _begun;
}

void LoadingScreen::raise(float to) { _progress = std::max(_progress, lerp(_begun, 1.0f, std::clamp(to, 0.0f, 1.0f))); }

void LoadingScreen::leave() {
    _shown = 1;
    stops_pointer = false;
    glide(FADE, Ease::IN_OUT, [this](float k) {
        opacity = 1 - k;
        if (k >= 1) retire();
    });
}

void LoadingScreen::step(float dt) {
    _time += dt;
    _shown = std::max(_shown, lerp(_shown, _progress, std::min(dt * 8, 1.0f)));
    redraw();
}

void LoadingScreen::draw(Canvas& canvas) {
    const Vec2 size = area().size;
    const float horizon = size.y * HORIZON, unit = size.y / 100;
    canvas.gradient({{0, 0}, {size.x, horizon}}, {{0.05f, 0.02f, 0.16f}, {0.20f, 0.04f, 0.30f}, {0.55f, 0.09f, 0.42f}, {0.98f, 0.38f, 0.42f}}, true);
    draw_sun(canvas, {size.x * 0.5f, horizon - unit * 9}, unit * 24);
    canvas.gradient({{0, horizon}, {size.x, size.y - horizon}}, {{0.30f, 0.04f, 0.34f}, {0.07f, 0.01f, 0.13f}, {0.03f, 0, 0.07f}}, true);

    // The road grid of a thousand record sleeves, moving towards the viewer.
    const Color line{1, 0.25f, 0.65f, 0.42f};
    for (int k = -16; k <= 16; ++k)
        canvas.line({{size.x / 2 + float(k) * unit * 4, horizon}, {size.x / 2 + float(k) * unit * 30, size.y}}, line, 1);
    for (int k = 0; k < 12; ++k) {
        const float near = (float(k) + std::fmod(_time * 0.8f, 1.0f)) / 12;
        canvas.line({{0, horizon + near * near * (size.y - horizon)}, {size.x, horizon + near * near * (size.y - horizon)}}, line, 1);
    }
    const float sway = std::sin(_time * 0.9f) * unit * 0.7f;
    draw_palm(canvas, {size.x * 0.13f, size.y * 1.02f}, unit * 78, unit * 9, sway);
    draw_palm(canvas, {size.x * 0.055f, size.y * 1.04f}, unit * 58, -unit * 3, sway * 0.8f);
    draw_palm(canvas, {size.x * 0.91f, size.y * 1.03f}, unit * 68, -unit * 8, -sway);

    const Font& title = *UiKit::title_font();
    const int big = std::max(int(unit * 13), 6);
    const float at = size.y * 0.30f;
    canvas.text({0, at + 4}, "CALVESSA", title, big, {1, 0.20f, 0.62f}, 0, Align::CENTER, size.x + 8);
    canvas.text({0, at}, "CALVESSA", title, big, {1, 0.97f, 0.92f}, 0, Align::CENTER, size.x);

    const Font& small = *UiKit::font();
    const float wide = std::min(size.x * 0.5f, 620.0f), left = (size.x - wide) / 2, down = size.y - unit * 11;
    canvas.frame({{left - 4, down - 4}, {wide + 8, 18}}, {1, 1, 1, 0.85f}, 2);
    canvas.gradient({{left, down}, {std::max(wide * _shown, 1.0f), 10}}, {UiKit::PINK, UiKit::GOLD});
    canvas.text({left, down - 14}, format("%d %%", percent()), small, 18, {1, 1, 1});
    const std::string hint = note.empty() ? HINTS[(_first_hint + size_t(_time / 5)) % std::size(HINTS)] : note;
    canvas.text({0, down + 40}, hint, *UiKit::font_r(), 18, {1, 1, 1, 0.8f}, 0, Align::CENTER, size.x);
}
