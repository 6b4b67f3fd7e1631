/*
 * Draws staged moments of the HUD over still pictures, saves each as a PNG and reports what the
 * HUD costs in time. scenes() lists them as functions that call the HUD's pieces with invented
 * values in place of a running game. HudSheet::_take() goes through the list: for each scene it
 * adds a Stage, draws frames with and without the HUD in turn, prints the fastest times and saves
 * the last frame. Backdrops and ways come from the folder given by --over, and the pictures go to
 * the one given by --outdir. When the list is done the program quits.
 */
#include "diagnostics/hud_sheet.h"

#include "core/ui_kit.h"
#include "frontend/hud_map.h"
#include "frontend/hud_pieces.h"
#include "frontend/weapon_icons.h"

#include "platform/control.h"
#include "platform/files.h"
#include "platform/image.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <map>

namespace {

// Where backdrops and ways are read from; the working directory if the option is not given.
std::string over() { return run::option("--over=").value_or("."); }

std::shared_ptr<Texture> icon_of(std::string_view weapon) {
    // Each icon is drawn once and then kept for the whole run. The scenes pass bare pointers from
    // .get() into the HUD, and these stay valid only because this map goes on owning the textures.
    // A weapon without a row gives null.
    static std::map<std::string_view, std::shared_ptr<Texture>> made;
    for (const WeaponIcon& row : WEAPON_ICONS)
        if (row.weapon == weapon && !made[weapon]) made[weapon] = texture(row.draw());
    return made[weapon];
}

// x z, x z, ... of a way along the streets
std::vector<Vec2> way_in(const std::string& file) {
    std::vector<Vec2> way;
    const std::string text = files::read(over() + "/" + file).value_or("");
    const char* at = text.c_str();
    for (char* end = nullptr; *at; at = end) {
        const float x = std::strtof(at, &end);
        // strtof leaves `end` where it began when it finds no number, so this ends the loop at the
        // first thing that isn't one; without it the loop would stand still there.
        if (end == at) break;
        way.push_back({x, std::strtof(end, &end)});
    }
    return way;
}

void cover(Canvas& canvas, const Texture& picture, Vec2 screen) {
    // Fills the screen without distortion by cutting off what is too much, equally on both sides.
    // A 4:3 picture on a 16:9 screen: 1.33 / 1.78 = 0.75 of its height is shown, starting at
    // 0.125.
    const float wide = screen.x / screen.y, is = picture.size.x / picture.size.y;
    const Vec2 part = wide > is ? Vec2{1, is / wide} : Vec2{wide / is, 1};
    canvas.picture(picture, {{0, 0}, screen}, {(Vec2{1, 1} - part) * 0.5f, part}, {});
}

// `name` is what --only looks in and the name of the saved file; `picture` is the backdrop. `draw`
// runs many times for one saved picture, so it has to give the same result each time.
struct Scene {
    std::string name, picture;
    std::function<void(const HudPen&)> draw;
};

void map(const HudPen& pen, Vec2 at, float look, float heading, const std::vector<Vec2>& way, const std::function<void(HudMap&)>& more = {}) {
    // Loaded at the first call and shared by all scenes.
    static const std::shared_ptr<Texture> city = texture(load_image("data/qk/map.png"));
    HudMap map{pen, at, look};
    map.ground(*city);
    // What a scene adds comes after the ground and before way, rim and arrow. An empty way leaves
    // out both the line and the target, which is otherwise the way's last point.
    if (more) more(map);
    if (!way.empty()) {
        map.way(way, {1, 0.82f, 0.18f}, 3.2f);
        map.target(way.back());
    }
    map.rim();
    map.north();
    map.arrow(heading);
}

// Where the touch controls are, as their Part has it.
void buttons(const HudPen& pen, bool drives) {
    // Sizes follow the shorter side of the screen, within limits: at 1920 x 1080 k is 1.5 * 1.1 =
    // 1.65 and r is 89 pixels. Everything is placed from the right edge, and from the top or the
    // bottom.
    const float W = pen.screen.x, H = pen.screen.y, k = std::clamp(std::min(W, H) / 720, 0.55f, 2.0f) * 1.1f, r = 54 * k, rs = 40 * k, bx = W - 90 * k, by = H - 90 * k;
    struct Spot { const char* label; Vec2 at; float radius; };
    // Filled up to ten entries like the table for walking. The loop chooses between the two with
    // ?:, which keeps them arrays only if both have the same length; the entries with radius 0 are
    // skipped.
    const Spot driving[] = {{"II", {W - 46 * k, 46 * k}, 30 * k}, {"GAS", {bx, by - 30 * k}, 1.15f * r}, {"BRAKE", {bx - 135 * k, by + 10 * k}, r}, {"DRIFT", {bx - 120 * k, by - 125 * k}, 1.1f * rs},
                            {"HORN", {bx, by - 175 * k}, rs}, {"EXIT", {bx - 230 * k, by - 40 * k}, rs}, {"RADIO", {W - 140 * k, 46 * k}, 30 * k}, {"", {}, 0}, {"", {}, 0}, {"", {}, 0}};
    const Spot walking[] = {{"II", {W - 46 * k, 46 * k}, 30 * k}, {"FIRE", {bx, by - 30 * k}, 1.2f * r}, {"JUMP", {bx - 150 * k, by + 10 * k}, rs}, {"ROLL", {bx - 255 * k, by + 25 * k}, 0.85f * rs},
                            {"RUN", {bx - 250 * k, by - 170 * k}, 0.8f * rs}, {"GUN >", {W - 140 * k, 46 * k}, 30 * k}, {"SLOW-MO", {W - 250 * k, 46 * k}, 30 * k}, {"CAR", {bx - 120 * k, by - 260 * k}, 1.1f * rs},
                            {"AIM", {bx - 10 * k, by - 185 * k}, 1.05f * rs}, {"DIVE", {bx - 135 * k, by - 120 * k}, rs}};
    for (const Spot& b : drives ? driving : walking) {
        if (!b.radius) continue;
        pen.canvas.disc(b.at, b.radius, {0.06f, 0, 0.1f, 0.4f});
        pen.canvas.arc(b.at, b.radius, 2.5f * pen.s, {1, 0.75f, 0.95f, 0.75f});
        // The text's field is four radii wide and starts two to the left, so its middle is that of
        // the button. Buttons under 35 * k get the smaller letters, such as RUN with 0.8 * 40 =
        // 32.
        pen.text({b.at.x - b.radius * 2, b.at.y + 7 * pen.s}, b.label, b.radius < 35 * k ? 17 : 22, {1, 1, 1, 0.95f}, Align::CENTER, b.radius * 4);
    }
}

// The functions are called long after this one has returned, so they and the helpers they use
// capture by value; a reference to `corner` or `meter` would dangle.
std::vector<Scene> scenes() {
    using namespace hud;
    // In HUD units, not pixels: with 1.5 pixels a unit, a screen 1920 wide has 1280 units and the
    // corner begins at 790.
    const auto corner = [](const HudPen& pen) { return pen.screen.x / pen.s - 490; };          // where the player's state begins
    const auto on_foot = [](const HudPen& pen, float top) {
        State of{icon_of("pistol").get(), "17-85", "Pistol", "11:24", 62, 35, 78, 35, 12480, 3, true, false, 1};
        state(pen, of, top);
    };
    const auto meter = [](const HudPen& pen, float energy) {       // bullet time: 30, 318 from below, 170 x 9
        pen.bar({{30 * pen.s, pen.screen.y - 318 * pen.s}, Vec2{170, 9} * pen.s}, energy, energy, {0.3f, 0.95f, 0.75f});
    };
    std::vector<Scene> all;
    // The names and numbers are fixed, so two runs can be compared picture by picture.
    all.push_back({"foot_day", "sand.png", [=](const HudPen& pen) {
        on_foot(pen, 28);
        map(pen, {505.7f, 152.2f}, 0.3f, 0.3f, way_in("sand.way"), [](HudMap& map) {
            map.icon({461.2f, 101.1f}, "gunmart"), map.icon({344.6f, 193.1f}, "hospital"), map.icon({200, -191}, "garage");
            map.icon({470, 190}, "cop"), map.icon({455, 150}, "cop"), map.icon({520, 110}, "weapon"), map.icon({490, 120}, "health");
            map.cash({530, 170});
            map.name({470, 170}, "Coral Key");
        });
        finds(pen, "Stashes 3/26    Jumps 1/10    Mayhem 0/9");
        help_hint(pen);
        meter(pen, 0.6f);
        notes(pen, {{"Pistol +34 rounds (key 3)  •  Shotgun shells (key 8)", 4, 1}, {"Body armor +50", 3, 1}, {"You stole a car!", 0.55f, 1}}, 40, corner(pen));
        objective(pen, "Red Mirror: Lose the police");
    }});
    all.push_back({"wheel_night", "drive.png", [=](const HudPen& pen) {
        state(pen, {icon_of("uzi").get(), "32-96", "Micro SMG", "21:18", 100, 100, 100, 100, 86350, 2, true, true, 0});
        map(pen, {-33.3f, -178.9f}, 3.14f, 3.14f, way_in("drive.way"), [](HudMap& map) {
            map.icon({-47.7f, -179}, "clothes"), map.icon({-45.8f, -262.5f}, "robbery"), map.icon({-101.7f, -229.7f}, "fire");
            map.icon({-112, -95.5f}, "hospital"), map.icon({284, -339}, "police"), map.icon({177, -191}, "garage"), map.icon({-38, -122}, "cop");
            map.name({0, -200}, "Palmetto Beach");
        });
        finds(pen, "Stashes 3/26    Jumps 1/10    Mayhem 0/9");
        help_hint(pen);
        meter(pen, 0.6f);
        speed(pen, 156, 0.74f);
        notes(pen, {{"Pier Lights FM", 3, 1}}, 40, corner(pen));
        objective(pen, "Borrowed Thunder: Bring it to Coral Beach   96 s");
        banner(pen, "\"Borrowed Thunder\"", 2, 1);
    }});
    all.push_back({"phone_night", "phone.png", [=](const HudPen& pen) {
        state(pen, {icon_of("phone").get(), "", "Phone", "21:31", 88, 0, 88, 0, 940, 0, true, false, 1.5f});
        map(pen, {-36, 60}, 3.14f, 3.14f, way_in("phone.way"), [](HudMap& map) {
            map.icon({-160, 51}, "garage"), map.icon({-112, -95.5f}, "hospital"), map.icon({-285, -164}, "police"), map.icon({-6, 18}, "prop_sale"), map.icon({-70, 95}, "sprace");
            map.name({10, 40}, "Palmetto Beach");
        });
        finds(pen, "Stashes 3/26    Jumps 1/10    Mayhem 0/9");
        help_hint(pen);
        meter(pen, 0.6f);
        phone(pen, {{"Marty – next story job", -1}, {"Street race", 48}, {"Gun Locker / Gunmart", 402}, {"Hospital", 173}, {"Paintworks garage", 124}, {"Safehouse / property", 51}, {"Clear GPS", -1}}, 3, false);
        notes(pen, {{"Phone: GPS → Hospital  (173 m) – follow the gold line on the map", 4, 1}}, 40, corner(pen));
        prompt(pen, "E – take the elevator");
    }});
    all.push_back({"royale_dusk", "br3.png", [=](const HudPen& pen) {
        state(pen, {icon_of("rifle").get(), "24-60", "Assault Rifle", "18:42", 46, 80, 46, 80, 0, 0, false, false, 1}, 292);
        // No way to follow here. The two rings are drawn through `more`, so they come before the
        // rim.
        map(pen, {228.6f, -252}, 0, 0, {}, [](HudMap& map) {
            map.icon({213, -230}, "health"), map.icon({250, -262}, "weapon"), map.icon({190, -220}, "armor"), map.icon({260, -200}, "weapon");
            map.name({240, -300}, "Neon Point");
            map.ring({250, -230}, 36, {1, 1, 1, 0.9f}, 1.6f);
            map.ring({270, -215}, 70, {0.3f, 0.6f, 1}, 3.2f);
        });
        help_hint(pen);
        meter(pen, 0.6f);
        notes(pen, {{"You eliminated Vinnie  •  11 left", 3, 1}, {"The zone is closing in!", 2, 1}}, 128, corner(pen));
        pills(pen, {{"ALIVE", "12", {1, 0.35f, 0.7f}}, {"KILLS", "4", {1, 0.8f, 0.3f}}, {"ZONE", "CLOSING 18", {0.35f, 0.7f, 1}}});
        feed(pen, {{"You  ▸  Vinnie  ✦ HEADSHOT", 6, {1, 0.8f, 0.3f}}, {"Trixie  ▸  Duke", 5, {1, 0.92f, 1}}, {"The zone  ▸  Gus", 3, {0.45f, 0.75f, 1}}, {"You  ▸  Biff", 0.6f, {1, 0.8f, 0.3f}}});
        outside(pen, 8, 14, 1);
    }});
    // Shared by "touch_wheel" and "caption". With touch it leaves out the help hint, moves state,
    // speed and objective, and draws the buttons last.
    const auto wheel = [=](const HudPen& pen, bool touch) {
        // The scale of buttons() divided by pen.s, because the pieces below take HUD units while
        // the buttons are placed in pixels. Both formulas have to change together.
        const float k = std::clamp(std::min(pen.screen.x, pen.screen.y) / 720, 0.55f, 2.0f) * 1.1f / pen.s;      // units a unit of the buttons
        // The top row of buttons has its middle at 46 * k and a radius of 30 * k, so it ends at 76
        // * k; the state begins 14 units below that.
        state(pen, {icon_of("smg").get(), "30-120", "SMG", "10:32", 92, 60, 92, 60, 3200, 1, true, false, 0}, touch ? 76 * k + 14 : 28);
        map(pen, {-33.3f, -135}, 3.14f, 3.14f, way_in("drive.way"), [](HudMap& map) {
            map.icon({-47.7f, -179}, "clothes"), map.icon({-45.8f, -262.5f}, "robbery"), map.icon({-101.7f, -229.7f}, "fire");
            map.icon({-112, -95.5f}, "hospital"), map.icon({284, -339}, "police"), map.icon({177, -191}, "garage");
        });
        finds(pen, "Stashes 3/26    Jumps 1/10    Mayhem 0/9");
        meter(pen, 0.8f);
        if (!touch) help_hint(pen);
        // EXIT reaches furthest in from the right edge: 90 + 230 + 40 = 360 * k. The 380 * k + 16
        // lies beyond that.
        speed(pen, 92, 0.9f, touch ? 380 * k + 16 : 30);
        notes(pen, {{"Chrome Avenue", 4, 1}}, 40, corner(pen));
        objective(pen, "Deadline Dash: Deliver to the Seaview   74 s", touch ? 186 : 46);
        if (touch) buttons(pen, true);
    };
    all.push_back({"touch_wheel", "wide_drive.png", [=](const HudPen& pen) { wheel(pen, true); }});
    all.push_back({"touch_phone", "phone_day.png", [=](const HudPen& pen) {
        const float k = std::clamp(std::min(pen.screen.x, pen.screen.y) / 720, 0.55f, 2.0f) * 1.1f / pen.s;
        state(pen, {icon_of("phone").get(), "", "Phone", "12:04", 92, 60, 92, 60, 3200, 5, true, false, 1}, 76 * k + 14);
        map(pen, {-36, 60}, 3.14f, 3.14f, way_in("phone.way"));
        finds(pen, "Stashes 3/26    Jumps 1/10    Mayhem 0/9");
        meter(pen, 0.8f);
        phone(pen, {{"Marty – next story job", 210}, {"Street race", 48}, {"Gun Locker / Gunmart", 402}, {"Hospital", 173}, {"Paintworks garage", 124}, {"Safehouse / property", 1024}, {"Clear GPS", -1}}, 5, true);
        // At 1280 units of width this is 370 instead of the corner's 790: further left, as the
        // right side holds the buttons.
        notes(pen, {{"Phone: GPS → Safehouse / property  (1024 m) – follow the gold line on the map", 4, 1}}, 40, (pen.screen.x / pen.s - 520) / 2 - 10);
        objective(pen, "Deadline Dash: Deliver to the Seaview   74 s", 186);
        prompt(pen, "E – take the elevator");
        buttons(pen, false);
    }});
    all.push_back({"caption", "drive2.png", [=](const HudPen& pen) {
        film_bars(pen);
        // A long text on purpose, to show how the panel grows. The margins are in pixels, hence
        // the factor pen.s, and keep 330 units free on the left and on the right.
        caption(pen, "MARTY", "The words of the story, as long as they come: the panel grows upwards with them and leaves the map and the speed alone.", {330 * pen.s, 0, 330 * pen.s, 0});
        wheel(pen, false);
    }});
    all.push_back({"crowded", "drive.png", [=](const HudPen& pen) {            // what the bench asks for
        state(pen, {icon_of("smg").get(), "30-120", "SMG", "10:32", 92, 60, 92, 60, 3200, 5, true, false, 1});
        map(pen, {-33.3f, -178.9f}, 3.14f, 3.14f, way_in("drive.way"), [](HudMap& map) {
            // A grid of 15 by 10 icons around the player, 9 apart across and 12 down. The first
            // lies at -33.3 - 63 = -96.3 and -178.9 - 60 = -238.9. Every third is a cinema, the
            // others are weapons.
            for (int k = 0; k < 150; ++k) map.icon({-33.3f + float(k % 15 - 7) * 9, -178.9f + float(k / 15 - 5) * 12}, k % 3 ? "weapon" : "cinema");
        });
        speed(pen, 92, 0.9f);
        notes(pen, {{"Chrome Avenue", 4, 1}}, 40, corner(pen));
        objective(pen, "Deadline Dash: Deliver to the Seaview   74 s");
    }});
    all.push_back({"icons", "sand.png", [=](const HudPen& pen) {
        // All weapon icons in rows of seven, boxes of 140 at steps of 160, so 20 units stay
        // between them. The ninth (k = 8) is second in the second row, at 200, 200.
        for (size_t k = 0; k < std::size(WEAPON_ICONS); ++k)
            weapon_box(pen, {Vec2{40 + float(k % 7) * 160, 40 + float(k / 7) * 160} * pen.s, Vec2{140, 140} * pen.s}, icon_of(WEAPON_ICONS[k].weapon).get(), "");
    }});
    return all;
}

// One scene's screen. It only points to the scene, so the list in _take() must outlive it, and it
// keeps the shortest drawing time seen so far.
class Stage : public Control {
public:
    const Scene* scene = nullptr;
    std::shared_ptr<Texture> picture;
    float best_us = 1e9f;

    void draw(Canvas& canvas) override {
        const Vec2 screen = area().size;
        if (picture) cover(canvas, *picture, screen);
        else canvas.gradient({{0, 0}, screen}, {{0.96f, 0.9f, 0.76f}, {0.96f, 0.9f, 0.76f}, {0.06f, 0.02f, 0.14f}, {0.06f, 0.02f, 0.14f}});     // sand and night
        const HudPen pen{canvas, screen, 0.15f, UiKit::font(), UiKit::font_r(), UiKit::title_font()};
        const auto before = std::chrono::steady_clock::now();
        // The backdrop is already drawn, so frames with and without a scene differ by the HUD
        // alone.
        if (!scene) return;
        scene->draw(pen);
        // The time spent in the HUD's own calls, not that of the whole frame. The minimum drops
        // runs that something else held up.
        best_us = std::min(best_us, std::chrono::duration<float, std::micro>(std::chrono::steady_clock::now() - before).count());
    }
};

}  // namespace

void HudSheet::entered() { _take(); }

Task HudSheet::_take() {
    const std::string only = run::option("--only=").value_or(""), folder = run::option("--outdir=").value_or("shots") + "/";
    const std::vector<Scene> all = scenes();
    for (const Scene& scene : all) {
        // Any part of a name will do: --only=touch takes "touch_wheel" and "touch_phone".
        if (scene.name.find(only) == scene.name.npos) continue;
        Stage* const stage = add<Stage>();
        // A missing backdrop is no error: the Stage then draws its gradient.
        if (files::exists(over() + "/" + scene.picture)) stage->picture = texture(load_image(over() + "/" + scene.picture), false);
        float frame_ms[2] = {1e9f, 1e9f};        // the fastest without the HUD, and with it
        for (int k = 0; k < 160; ++k) {
            // Even frames without the HUD, odd ones with it, so that slow changes in the machine's
            // speed touch both alike. The count must stay even: the last frame, 159, is the one
            // that gets saved, and it has to show the HUD.
            stage->scene = k % 2 == 0 ? nullptr : &scene;
            stage->redraw();
            // Measured from the request to the end of the frame, 80 times for each kind.
            const int64_t before = scene::clock_us();
            co_await drawn();
            frame_ms[k % 2] = std::min(frame_ms[k % 2], float(scene::clock_us() - before) / 1000);
        }
        // The first number is the time of the drawing calls, the second the difference between the
        // two fastest frames. As that compares two measurements, a cheap scene can come out at
        // about zero or just below.
        say("HUD %s drawn in %.2f ms, adds %.2f ms to a frame", scene.name.c_str(), double(stage->best_us / 1000), double(frame_ms[1] - frame_ms[0]));
        view::picture().save(folder + scene.name + ".png");
        stage->retire();
        // Lets a frame pass after the old stage is retired, before the next scene adds its own and
        // starts measuring.
        co_await drawn();
    }
    scene::quit();
}
