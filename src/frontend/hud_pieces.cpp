/*
 * Draws the single pieces of the HUD, from the corner with health and money to the help page, the
 * phone and the hints. Each function takes a pen and the values to show, draws at once and
 * remembers nothing, so movement and fading come only from the ages, clocks and remaining times
 * that are passed in. Later calls lie over earlier ones, which fixes the order of ground, picture
 * and text inside a function. Most layout is in units of `pen.s`, but `Edges` and the measured
 * widths are canvas units already and must not be scaled again. `film_bars` gives back its height
 * in units, which is the form `banner` takes.
 */
#include "frontend/hud_pieces.h"

#include "platform/image.h"
#include "platform/print.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <utility>

namespace {

constexpr Color HEALTH{0.95f, 0.16f, 0.24f}, FAINT{1, 0.72f, 0.78f}, ARMOR{0.22f, 0.52f, 1}, CASH{0.5f, 1, 0.6f}, AMBER{1, 0.68f, 0.16f};
constexpr Color SUN_TOP{1, 0.82f, 0.34f}, SUN_LOW{1, 0.22f, 0.55f}, NIGHT{0.12f, 0.03f, 0.22f};
// Shared by `film_bars` and `caption`; the caption counts on the full height, even while the bars
// are still opening.
constexpr float FILM_BAR = 0.11f;                // of the screen's height
constexpr size_t SHOUT = 3;                      // letters: a countdown is read at the edge of one's eye
constexpr float SLIDES_IN = 0.18f, OPENS = 0.28f;            // s

// Quick at first and slow at the end: 0 gives 0, 0.5 gives 1 - 0.125 = 0.875, and 1 or more gives
// 1.
float eased(float k) {
    k = 1 - std::clamp(k, 0.0f, 1.0f);
    return 1 - k * k * k;
}

// The sun of the logo, going down behind the weapon.
void sun(const HudPen& pen, Vec2 middle, float radius, float alpha) {
    constexpr int BANDS = 9;
    for (int k = 0; k < BANDS; ++k) {
        // The upper four bands touch each other. From the fifth on, each loses a growing share of
        // its height at the bottom: 0.075 for k = 4, 0.375 for k = 8.
        const float top = -radius + 2 * radius * float(k) / BANDS, gap = k < 4 ? 0 : float(k - 3) * 0.075f;
        const float bottom = top + 2 * radius / BANDS * (1 - gap);
        std::vector<Vec2> band;
        for (int i = 0; i <= 4; ++i) {
            const float y = lerp(top, bottom, float(i) / 4);
            // The right half of the outline follows the circle. At its very top the difference can
            // round to just below zero, which `max` keeps away from the root.
            band.push_back(middle + Vec2{std::sqrt(std::max(radius * radius - y * y, 0.0f)), y});
        }
        // The left half is the mirror of the right one, taken from bottom to top, so that the
        // outline goes round once instead of crossing itself.
        for (int i = 4; i >= 0; --i) band.push_back({2 * middle.x - band[size_t(i)].x, band[size_t(i)].y});
        pen.canvas.polygon(band, faded(lerp(SUN_TOP, SUN_LOW, float(k) / (BANDS - 1)), alpha));
    }
}

}  // namespace

// Without a weapon the sun stands alone in the box, and empty `rounds` write nothing.
void hud::weapon_box(const HudPen& pen, Rect box, const Texture* weapon, std::string_view rounds) {
    const float s = pen.s;
    pen.canvas.gradient(box, {{NIGHT.r, NIGHT.g, NIGHT.b, 0.62f}, {0.03f, 0, 0.07f, 0.78f}}, true);
    sun(pen, box.at + box.size * Vec2{0.5f, 0.47f}, 0.36f * box.size.x, 0.66f);
    if (weapon) pen.canvas.picture(*weapon, {box.at + Vec2{6, 6} * s, box.size - Vec2{12, 12} * s});
    pen.canvas.frame(box, {1, 0.9f, 1, 0.6f}, 1.5f * s);
    pen.neon(box.at + Vec2{0, box.size.y - 2 * s}, box.size.x);
    if (!rounds.empty()) pen.text(box.at + Vec2{0, box.size.y - 12 * s}, rounds, 26, pen.WHITE, Align::CENTER, box.size.x);
}

// The box and what stands to its left are equally high, so that the corner is one block.
void hud::state(const HudPen& pen, const State& of, float top) {
    constexpr float BOX = 140, BAR = 190;
    const float s = pen.s;
    const Rect box{{pen.screen.x - (30 + BOX) * s, top * s}, Vec2{BOX, BOX} * s};
    weapon_box(pen, box, of.weapon, of.rounds);

    // `right` is in canvas units, while `top` and the heights given to the two helpers below are
    // units that they scale themselves.
    const float right = box.at.x - 16 * s;
    const auto line = [&](float y, std::string_view text, float size, Color color) { pen.text({right, (top + y) * s}, text, size, color, Align::RIGHT); };
    line(25, of.clock, 34, pen.WHITE);
    // At 25 or less the colour changes every quarter of a second, since `int(now * 4)` turns odd
    // and even in turn.
    const bool blinks = of.health <= 25 && int(pen.now * 4) % 2;
    const auto bar = [&](float y, float high, float now, float was, Color color, std::string_view label) {
        // A bar leans beyond its rectangle by 0.45 of its height, 7.65 units for a height of 17.
        // The 8 units taken off here keep its upper corner left of `right`.
        const Rect area{{right - (BAR + 8) * s, (top + y) * s}, Vec2{BAR, high} * s};
        // Health and armor count to 100, the pen's bar to 1; values outside that are clamped
        // there.
        pen.bar(area, now / 100, was / 100, color, 4);
        pen.text({area.at.x - 10 * s, (top + y + high / 2 + 7) * s}, label, 20, lerp(color, pen.WHITE, 0.62f), Align::RIGHT);
    };
    bar(39, 17, of.health, of.health_was, blinks ? FAINT : HEALTH, "HEALTH");
    bar(64, 13, of.armor, of.armor_was, ARMOR, "ARMOR");
    float y = 108;
    if (of.campaign) {
        const std::string cash = format("$%08d", of.cash);          // its leading zeros stand back
        // For 1250 the text is "$00001250" and `zeros` is 5, so "$0000" is drawn dim and "1250"
        // bright. For 0 nothing but "$" and zeros is found, and the minimum leaves the last 0
        // bright.
        const size_t zeros = std::min(cash.find_first_not_of("$0"), cash.size() - 1);
        const float wide = pen.width(cash, 30);
        pen.canvas.rect({{right - wide - 10 * s, (top + y - 25) * s}, {wide + 16 * s, 31 * s}}, {pen.INK.r, pen.INK.g, pen.INK.b, 0.6f}, 4 * s);
        line(y, cash.substr(zeros), 30, CASH);
        // The dim part ends exactly where the bright one begins, so the two calls read as one
        // number.
        pen.text({right - pen.width(cash.substr(zeros), 30), (top + y) * s}, cash.substr(0, zeros), 30, lerp(CASH, pen.INK, 0.4f), Align::RIGHT);
        // White for the first 0.4 s of every 0.8 s, gold for the rest.
        const bool white = of.chased && std::fmod(pen.now, 0.8f) < 0.4f;
        for (int k = 0; k < 5; ++k) {
            // Counted from the right edge: the last star is 14 units away from it, the first 4 *
            // 31 + 14 = 138. Lit ones fill up from the left.
            const Vec2 at{right - (float(4 - k) * 31 + 14) * s, (top + 126) * s};
            if (k < of.wanted) pen.star(at, 14 * s, white ? pen.WHITE : pen.GOLD, pen.GOLD, true);
            else pen.star(at, 12 * s, {0.05f, 0.01f, 0.09f, 0.55f}, faded(pen.GOLD, 0.6f), false);
        }
        // The weapon's name goes below the stars, which end at 126 + 14 = 140; without a campaign
        // it takes the place of the money.
        y = 170;
    }
    if (of.name_left > 0) line(y, of.weapon_name, 26, faded(pen.WHITE, of.name_left));
    for (const std::string& text : of.pace) {
        y += 28;
        pen.text({pen.screen.x - 30 * s, (top + std::max(y, BOX + 30)) * s}, text, 20, faded(pen.WHITE, 0.85f), Align::RIGHT, 0, pen.plain);
    }
}

// As the dashboards of the year: a row of lamps that climbs with the speed.
void hud::speed(const HudPen& pen, float kmh, float condition, float right) {
    constexpr int LAMPS = 22;
    constexpr float FASTEST = 220, WIDE = 238;
    const float s = pen.s, end = pen.screen.x - right * s, floor = pen.screen.y - 36 * s;
    for (int k = 0; k < LAMPS; ++k) {
        // The height grows with the square of the place in the row, from 9 units for the first
        // lamp to 36 for the last.
        const float part = float(k) / (LAMPS - 1), high = (9 + 27 * part * part) * s, x = end - WIDE * s + part * (WIDE - 8) * s, low = floor - 92 * s;
        // Two blends meet at pink: from cyan over the first 60 % of the row, and on to red over
        // the rest.
        const Color color = part < 0.6f ? lerp(pen.CYAN, pen.PINK, part / 0.6f) : lerp(pen.PINK, {1, 0.2f, 0.15f}, (part - 0.6f) / 0.4f);
        // At 110 km/h the share is 0.5, which lights the lamps with k / 21 below it: k = 0 to 10,
        // eleven of them. Standing still lights none, as 0 is not above 0.
        const bool lit = kmh / FASTEST > part;
        const auto lamp = [&](float more, Color c) {
            // `more` pushes the outline outward; the first call uses it to leave a dark edge
            // around the lamp drawn over it.
            pen.canvas.polygon({{x + 4 * s - more, low - high - more}, {x + 10.5f * s + more, low - high - more}, {x + 6.5f * s + more, low + more}, {x - more, low + more}}, c);
        };
        lamp(1.5f * s, {pen.INK.r, pen.INK.g, pen.INK.b, 0.72f});
        lamp(0, lit ? color : faded(color, 0.16f));
    }
    const std::string unit = "km/h";
    // The number ends to the left of the unit, so it grows leftward and "km/h" stays where it is
    // when a digit is added.
    const float beside = pen.width(unit, 24) + 10 * s;
    pen.text({end, floor - 30 * s}, unit, 24, {0.85f, 0.97f, 1}, Align::RIGHT);
    pen.text({end - beside, floor - 30 * s}, format("%d", int(kmh)), 76, pen.WHITE, Align::RIGHT);
    // `condition` is a share from 0 to 1, unlike the health in `state`. Given twice, it shows no
    // strip of what was lost.
    pen.bar({{end - WIDE * s, floor - 16 * s}, Vec2{WIDE - 6, 13} * s}, condition, condition, AMBER, 4);
}

void hud::notes(const HudPen& pen, const std::vector<Note>& notes, float top, float right) {
    constexpr float LINE = 28;
    const float s = pen.s;
    float y = top;
    for (const Note& note : notes) {
        // Checked before a note is begun: one that starts at 300 or higher up is still drawn
        // whole, the later ones are left out.
        if (y > 300) break;
        // `in` moves the note from x = -8 to x = 32 units and also brings up its alpha. `left`
        // fades it out again once it is below 1.
        const float in = eased(note.age / SLIDES_IN), a = std::clamp(note.left, 0.0f, 1.0f) * in, x = (32 - 40 * (1 - in)) * s;
        // Broken at the size it is drawn with; another size here would let lines run out of their
        // ground.
        const std::vector<std::string> lines = lines_of(note.text, *pen.bold, pen.size(22), (right - 50) * s);
        float wide = 0;
        for (const std::string& line : lines) wide = std::max(wide, pen.width(line, 22));
        const float high = 34 + LINE * float(lines.size() - 1);
        pen.canvas.rect({{x - 10 * s, (y - 24) * s}, {wide + 22 * s, high * s}}, {0, 0, 0, 0.6f * a});
        pen.canvas.rect({{x - 10 * s, (y - 24) * s}, {4 * s, high * s}}, faded(pen.PINK, a));
        for (size_t k = 0; k < lines.size(); ++k) pen.text({x + 2 * s, (y + LINE * float(k)) * s}, lines[k], 22, faded(pen.WHITE, a));
        y += 40 + LINE * float(lines.size() - 1);
    }
}

// "Red Mirror: Lose the police   42 s": the mission's name in gold, behind the sign that its target has on the map.
void hud::objective(const HudPen& pen, std::string_view text, float above, Edges taken) {
    constexpr float LINE = 28, NARROW = 400, LARGE = 34;
    if (text.empty()) return;
    // Between what stands to the left and right; what comes second makes room, then the mission's name. What is still too long
    // takes a second line, or stands above both where that isn't enough.
    const float s = pen.s, room = pen.screen.x - taken.left - taken.right;
    // Measured at size 26, with 50 units to spare for the yellow disc and some air.
    const auto fitting = [&](std::string_view line) { return room > pen.width(line, 26) + 50 * s; };
    size_t second = text.find("   •   ");
    // `exchange` also forgets the second part, so that the head is looked for at the colon below
    // and not at a dot that is gone.
    if (second != text.npos && !fitting(text)) text = text.substr(0, std::exchange(second, text.npos));
    // The name is dropped only if that alone makes the text fit; otherwise it stays, and breaking
    // the lines is tried next.
    if (const size_t colon = text.rfind(": "); colon != text.npos && !fitting(text) && fitting(text.substr(colon + 2))) text = text.substr(colon + 2);
    const size_t colon = text.rfind(": ");
    // With a second part left, everything before the dot is gold. Otherwise it is the name with
    // its ": ", so "Red Mirror: Lose the police   42 s" gives "Red Mirror: " as the head and the
    // remainder as `rest`.
    std::string_view head = second != text.npos ? text.substr(0, second) : colon == text.npos ? "" : text.substr(0, colon + 2);
    const std::string_view rest = text.substr(head.size());
    std::vector<std::string> lines{std::string(rest)};
    // Lines are broken only where more than 400 units are free. In a narrower gap the text stays
    // on one line, 520 units above the bottom, and ignores what is taken at the sides.
    const bool fits = fitting(text), broken = !fits && room > NARROW * s && (head.empty() || fitting(head));
    if (broken) lines = lines_of(rest, *pen.bold, pen.size(26), room - 50 * s);
    // Once the task itself needs several lines, the name gives up its place to them.
    if (broken && lines.size() > 1) head = "";
    // If the task stayed on one line, the empty string keeps the upper line for the name alone.
    if (broken && !head.empty()) lines.insert(lines.begin(), "");
    const size_t last = text.find_last_not_of(" s");               // "TAXI  L1   42s": whose time runs out reads it at a glance
    // "42 s" counts as timed: it ends in s, and the last character that is neither a space nor an
    // s is a digit. A word such as "cops" fails at its p. The cast is needed because `isdigit`
    // must not get a negative value, which a byte of a longer UTF-8 character can be.
    const bool timed = text.back() == 's' && last != text.npos && std::isdigit(uint8_t(text[last]));
    const float size = timed && room > pen.width(text, LARGE) + 50 * s ? LARGE : 26, split = pen.width(head, size);
    float half = 0;
    // Only the first line carries the head, so only there does its width count.
    for (size_t k = 0; k < lines.size(); ++k) half = std::max(half, ((k == 0 ? split : 0) + pen.width(lines[k], size)) / 2);
    // `low` is the baseline of the last line; further lines push the first one up by `more`
    // instead of growing downward.
    const float low = pen.screen.y - (fits ? above : broken ? above - 6 : 520) * s, middle_x = pen.screen.x / 2, more = LINE * float(lines.size() - 1) * s;
    // The 36 units on the left hold the disc, whose edge reaches 22 + 8 = 30 beyond the text.
    // `max` keeps the upper bound from falling below the lower one, which `std::clamp` requires;
    // when space is short, the left bound wins.
    const float centre = fits || broken ? std::clamp(middle_x, taken.left + half + 36 * s, std::max(pen.screen.x - taken.right - half, taken.left + half + 36 * s)) : middle_x;
    float y = low - more;
    pen.band(y - (size + 4) * s, (size + 18) * s + more, half + 150 * s, {0.03f, 0, 0.06f, 0.78f}, centre);
    const float x = centre - half, middle = y - 0.35f * size * s;
    pen.canvas.disc({x - 22 * s, middle}, 8 * s, {0, 0, 0});
    pen.canvas.disc({x - 22 * s, middle}, 6 * s, {1, 0.85f, 0.15f});
    if (!head.empty()) pen.text({x, y}, head, size, pen.GOLD);
    // A timed text without a head is gold altogether.
    for (size_t k = 0; k < lines.size(); ++k, y += LINE * s) pen.text({x + (k == 0 ? split : 0), y}, lines[k], size, timed && head.empty() ? pen.GOLD : Color{1, 0.96f, 0.9f});
}

// Two neon lines open, the words stand between them. A film bar above pushes it down, as it does the name of the weapon.
void hud::banner(const HudPen& pen, std::string_view text, float left, float age, float bar) {
    const float s = pen.s, a = std::clamp(left, 0.0f, 1.0f), open = eased(age / OPENS), y = 0.36f * pen.screen.y + 0.45f * bar * s;
    // Size is counted in bytes here, so "3" or "GO!" is large. Longer text starts at 66 and
    // shrinks in proportion: if it measures twice the room, it is drawn at 33.
    const float room = pen.screen.x - 300 * s, tall = text.size() <= SHOUT ? 130.0f : 66.0f, size = tall * std::min(1.0f, room / pen.width(text, tall, pen.title));
    // The half width never exceeds half the screen and is multiplied by `open`, so ground and
    // lines spread out from the middle together.
    const float half = std::min(pen.width(text, size, pen.title) / 2 + 130 * s, pen.screen.x / 2) * open;
    pen.band(y - tall * s, (tall + 26) * s, half, {0.05f, 0, 0.10f, 0.6f * a});
    // Placed by `tall` and not by `size`, so the gap between the two lines stays the same when a
    // long text is made smaller.
    pen.neon({pen.screen.x / 2 - half, y - (tall + 1) * s}, half * 2, a, true);
    pen.neon({pen.screen.x / 2 - half, y + 24 * s}, half * 2, a, true);
    pen.text({0, y}, text, size, faded(pen.GOLD, a * open), Align::CENTER, pen.screen.x, pen.title);
}

// The map, the speed and the objective stand upon the lower bar; the upper one pushes health and money down before it.
float hud::film_bars(const HudPen& pen, float part) {
    // `part` runs from 0, no bars, to 1. Fully open on a wide screen, where `s` is a 900th of the
    // height, the result is 0.11 * 900 = 99 units.
    const float high = FILM_BAR * pen.screen.y * eased(part);
    if (high > 0)
        for (const float y : {0.0f, pen.screen.y - high}) pen.canvas.rect({{0, y}, {pen.screen.x, high}}, {0, 0, 0});
    return high / pen.s;
}

void hud::caption(const HudPen& pen, std::string_view speaker, std::string_view line, Edges taken) {
    // Between what stands to the left and right; above both on narrow screens.
    const float s = pen.s, room = pen.screen.x - taken.left - taken.right;
    const bool fits = room > 520 * s;
    // The second choice can't get too small: `s` is at most a 960th of the screen's width, so
    // taking off 660 units leaves at least 300.
    const float wide = std::min(fits ? room : pen.screen.x - 660 * s, 900 * s), middle = (pen.screen.x - wide) / 2;
    // `wide` is no more than `room` in this case, so the upper bound is never below the lower one.
    const float left = fits ? std::clamp(middle, taken.left, pen.screen.x - taken.right - wide) : middle;
    const std::vector<std::string> lines = lines_of(line, *pen.bold, pen.size(24), wide - 48 * s);
    const float tall = (20 + 30 * float(lines.size())) * s;
    // The box grows upward with its lines. Its lower edge lies 8 units inside the film bar or, on
    // narrow screens, 368 above the bottom of the screen.
    const Rect box{{left, pen.screen.y - (fits ? FILM_BAR * pen.screen.y : 376 * s) - tall + 8 * s}, {wide, tall}};
    pen.canvas.rect(box, {0.05f, 0.01f, 0.09f, 0.88f});
    pen.neon(box.at + Vec2{0, -2 * s}, wide);
    if (!speaker.empty()) {
        // The tag ends one unit above the box, where the neon line runs.
        const Rect tag{box.at + Vec2{0, -32 * s}, {pen.width(speaker, 22) + 28 * s, 31 * s}};
        pen.canvas.rect(tag, {0.62f, 0.08f, 0.36f, 0.94f});
        pen.text(tag.at + Vec2{14, 24} * s, speaker, 22, pen.WHITE);
    }
    float y = box.at.y + 31 * s;
    for (const std::string& text : lines) {
        pen.text({left, y}, text, 24, {1, 0.97f, 0.92f}, Align::CENTER, wide);
        y += 30 * s;
    }
}

// "E – take the elevator": the key stands in a cap.
void hud::prompt(const HudPen& pen, std::string_view text, float at) {
    if (text.empty()) return;
    const size_t dash = text.find(" – ");
    // Only a dash within the first 8 bytes marks a key; a later one belongs to the sentence.
    // `rest` begins right after the key and so keeps its " – ", and without a key it is the whole
    // text.
    const std::string_view key = dash != text.npos && dash < 8 ? text.substr(0, dash) : "", rest = text.substr(key.size());
    // `at` is a share of the screen's height. The cap adds 10 units on each side of the key.
    const float s = pen.s, y = at * pen.screen.y + 9 * s, cap = key.empty() ? 0 : pen.width(key, 26) + 20 * s;
    const float wide = cap + pen.width(rest, 26), x = (pen.screen.x - wide) / 2;
    pen.canvas.rect({{x - 16 * s, y - 32 * s}, {wide + 36 * s, 46 * s}}, {0, 0, 0, 0.6f});
    if (cap > 0) {
        const Rect box{{x, y - 27 * s}, {cap, 35 * s}};
        pen.canvas.rect(box, {pen.PINK.r, pen.PINK.g, pen.PINK.b, 0.6f}, 5 * s);
        pen.canvas.frame(box, {1, 0.85f, 0.95f, 0.95f}, 2 * s, 5 * s);
        pen.text({x, y}, key, 26, pen.WHITE, Align::CENTER, cap);
    }
    pen.text({x + cap, y}, rest, 26, pen.WHITE);
}

void hud::help_hint(const HudPen& pen) {
    // Clear of the round map, which at its default place reaches 150 + 110 = 260 units up from the
    // bottom.
    const float s = pen.s, y = pen.screen.y - 331 * s;
    pen.canvas.gradient({{26 * s, y - 22 * s}, {270 * s, 31 * s}}, {{0, 0, 0, 0.7f}, {0, 0, 0, 0.66f}, {0, 0, 0, 0.6f}, {0, 0, 0, 0}});
    pen.text({36 * s, y}, "H – help / controls", 20, pen.WHITE);
}

// What is held down, done and found, as one page of two columns: one thing a row, and a little air after each group of them.
// Smaller letters where the screen is narrow.
void hud::help(const HudPen& pen) {
    constexpr std::string_view BETWEEN = "   •   ", IS = " – ";
    // Each string is one group. The separators must match `BETWEEN` and `IS` to the space, or the
    // things run together and the keys lose their gold. A thing without `IS` is drawn by `legend`.
    constexpr std::string_view LINES[] = {
        "WASD – move   •   Shift – sprint   •   Alt – walk   •   Space – jump",
        "Mouse – camera   •   RMB – aim   •   LMB – shoot / punch",
        "Fists: LMB – light combo (jab, cross, hook, spinning kick)",
        "RMB – heavy (haymaker, launcher uppercut, push kick, flip kick)",
        "LMB on a launched enemy – air kick (juggle)   •   Shift+LMB – sweep   •   far target – lunging flying kick",
        "C – dodge (WASD direction; none – lean-back; sprint+forward – front flip)",
        "V – aerial side flip   •   B – backflip   •   X – dive roll",
        "RMB right after a dodge/flip (or Shift+RMB while sprinting) – leap + ground slam   •   Z / Caps Lock – bullet time (energy bar, pad LB)",
        "1–7 or mouse wheel – weapon (fists, bat, pistol, SMG, phone, grenade, molotov)   •   R – reload",
        "+ / - (numpad too) – camera zoom, remembered (pinch with two fingers on touch)   •   5 phone: LMB – GPS to jobs, races, shops",
        "Grenade / molotov: LMB – throw (aim with the camera)   •   Damaged cars burn and explode",
        "F / Enter – enter / exit (steal) a car   •   E – Seaview Grand Hotel elevator",
        "In a car: W/S – throttle/brake, A/D – steer, Space – handbrake (drift), Q – radio (9 stations)",
        "Helicopter: Space – up, Shift / Ctrl – down, W/S – forward/back, A/D – turn, Q/E – strafe (pad: A up, RB down)",
        "T – skip 3 hours (day/night cycle: neon, street lights, car lights)",
        "G – graphics quality (Low / Medium / Ultra)   •   H – help   •   Esc – pause menu",
        "Collect cash packages ($) and reach the helipad on the roof of the Seaview Grand Hotel.",
        "Stars = wanted level: shooting, killing and stealing cars bring the police.",
        "Map: + hospital (respawn)  P police station  G garage (repair + respray, clears stars, $250)",
        "H health  A body armor  W ammo/weapons  $ bribe  M mission  R street race",
        "$ property for sale  H your safehouse  X gang turf  G Gun Locker  K hardware",
        "T taxi  + ambulance  F fire truck  V police car - press J inside for a side job",
    };
    constexpr float EDGE = 40, GUTTER = 40, HEAD = 76, CAP = 7, LINE = 1.42f, AIR = 0.4f;         // the last two: times the letters' size
    struct Row { std::string text; bool first, air; };        // first: of a thing, which begins with what to press
    // Two columns, their margins and the gutter fill the screen but for 48 units; on very wide
    // screens a column stops at 720.
    const float s = pen.s, column = std::min((pen.screen.x - (48 + 2 * EDGE + GUTTER) * s) / 2, 720 * s);
    std::vector<Row> rows;
    float size = 20, high = 0;                   // high: of half the rows
    // The rows are made anew for each size tried, as smaller letters break the lines at other
    // places.
    do {
        rows.clear();
        for (const std::string_view line : LINES)
            for (size_t from = 0, next; from < line.size(); from = next + BETWEEN.size()) {
                next = std::min(line.find(BETWEEN, from), line.size());
                bool first = true;
                // Narrower by `CAP`, because the words after a key are shifted by that much when
                // drawn.
                for (const std::string& row : lines_of(line.substr(from, next - from), *pen.plain, pen.size(size), column - CAP * s))
                    rows.push_back({row, std::exchange(first, false), false});
                // Only the last row of a group gets air, and this is also the only place where the
                // columns may change.
                if (next == line.size()) rows.back().air = true;
            }
        high = 0;
        for (const Row& row : rows) high += (LINE + (row.air ? AIR : 0)) * size * s / 2;
    } while (high > 740 * s && --size > 13);

    const Rect box{{pen.screen.x / 2 - column - (EDGE + GUTTER / 2) * s, 22 * s}, {2 * column + (2 * EDGE + GUTTER) * s, high + (HEAD + 2 * size + EDGE) * s}};
    pen.canvas.rect({{}, pen.screen}, {0.03f, 0, 0.07f, 0.72f});
    pen.canvas.halo(box, faded(pen.PINK, 0.25f), 18 * s, 8 * s);
    pen.canvas.rect(box, {0.05f, 0, 0.1f, 0.95f}, 8 * s);
    pen.canvas.frame(box, faded(pen.PINK, 0.9f), 2 * s, 8 * s);
    pen.text(box.at + Vec2{EDGE, 46} * s, "CONTROLS", 32, pen.PINK);
    pen.neon(box.at + Vec2{EDGE, 58} * s, box.size.x - 2 * EDGE * s);
    // "H health  A body armor": the signs of the map in gold.
    const auto legend = [&](std::string_view text, Vec2 at, float size) {
        // Moves `at` on by what it wrote, so the next call continues on the same line.
        const auto write = [&](std::string_view part, Color color) {
            pen.text(at, part, size, color, Align::LEFT, 0, pen.plain);
            at.x += pen.width(part, size, pen.plain);
        };
        for (size_t from = 0, next; from < text.size(); from = next) {
            const size_t gap = text.find("  ", from);
            next = gap == text.npos ? text.size() : gap + 2;
            const std::string_view part = text.substr(from, next - from);
            // What stands before ": " is a heading and not a sign. In "Map: + hospital" the colon
            // is at 3, so the sign is looked for at 5.
            const size_t colon = part.find(": "), sign = colon == part.npos ? 0 : colon + 2;
            // A sign is one byte with a space behind it. `signs` also serves as a length below: 1
            // cuts out the sign, 0 leaves the gold part empty and the whole text white.
            const bool signs = part.size() > sign + 2 && part[sign + 1] == ' ';
            write(part.substr(0, sign), pen.WHITE);
            write(part.substr(sign, signs), pen.GOLD);
            write(part.substr(sign + signs), pen.WHITE);
        }
    };
    const float top = box.at.y + HEAD * s;
    float left = box.at.x + EDGE * s, y = top;
    for (const Row& row : rows) {
        y += LINE * size * s;
        // Only the first row of a thing is searched, so a dash in a continued line doesn't turn
        // the words before it into a key.
        const size_t is = row.first ? row.text.find(IS) : std::string::npos, keys = is == std::string::npos ? 0 : is;
        const float wide = pen.width(row.text.substr(0, keys), size, pen.plain);
        if (keys) pen.canvas.rect({{left - CAP * s, y - 0.98f * size * s}, {wide + 2 * CAP * s, 1.26f * size * s}}, faded(pen.GOLD, 0.18f), 4 * s);
        pen.text({left, y}, row.text.substr(0, keys), size, pen.GOLD, Align::LEFT, 0, pen.plain);
        if (keys) pen.text({left + wide + CAP * s, y}, row.text.substr(keys), size, pen.WHITE, Align::LEFT, 0, pen.plain);
        else legend(row.text, {left, y}, size);
        if (row.air) y += AIR * size * s;
        // Tested after the air is added, as `high` includes it. A group is never torn apart, so
        // the left column may run past half. The test of `left` lets the change happen only once.
        if (row.air && y - top >= high && left < pen.screen.x / 2) left += column + GUTTER * s, y = top;
    }
}

void hud::swimming(const HudPen& pen, float left, float breath) {
    constexpr Color WATER{0.35f, 0.75f, 1}, LITTLE{1, 0.3f, 0.25f};
    // `breath` is the full time and has to be above zero, since it divides.
    const float s = pen.s, k = std::clamp(left / breath, 0.0f, 1.0f), wide = 320 * s;
    const Rect box{{(pen.screen.x - wide) / 2, 0.2f * pen.screen.y}, {wide, 14 * s}};
    const bool drowning = k <= 0;
    // Rounded up, so the last part of a second still reads 1 and not 0 before the warning takes
    // over.
    const std::string words = drowning ? "DROWNING – GET TO THE SHORE!" : format("SWIMMING – reach the shore or a pier (%d s)", int(std::ceil(left)));
    pen.band(box.at.y - 42 * s, 66 * s, pen.width(words, 26) / 2 + 120 * s, {0.03f, 0, 0.06f, 0.62f});
    pen.text({0, box.at.y - 12 * s}, words, 26,
             drowning ? Color{1, 0.35f, 0.3f} : Color{0.6f, 0.9f, 1}, Align::CENTER, pen.screen.x);
    // Same share twice, so no strip of loss; the bar turns red at 0.3 and below.
    pen.bar(box, k, k, k > 0.3f ? WATER : LITTLE);
}

// Where the shell would hit. The ring closes as the cannon is loaded.
void hud::tank_sight(const HudPen& pen, Vec2 at, float ready, int metres) {
    constexpr float TOP = -PI / 2;
    const float s = pen.s, radius = 26 * s;
    const Color color = ready >= 1 ? Color{0.4f, 1, 0.5f} : Color{1, 0.6f, 0.15f};
    pen.canvas.arc(at, radius, 7 * s, {0, 0, 0, 0.55f});
    // The dark ring is always whole. A `ready` of 0.25 lays a quarter turn of colour on it,
    // beginning at `TOP`.
    if (ready > 0) pen.canvas.arc(at, radius, 3.5f * s, color, TOP, TOP + ready * 2 * PI);
    // Four ticks, one to each side, from 4 to 14 units outside the ring's radius.
    for (const Vec2 way : {Vec2{1, 0}, {0, 1}, {-1, 0}, {0, -1}}) pen.tick(at + way * (radius + 4 * s), at + way * (radius + 14 * s), color, 2 * s);
    pen.canvas.disc(at, 2.4f * s, color);
    pen.text(at + Vec2{46, 8} * s, format("%d m", metres), 22, color);
    if (ready < 1) pen.text(at + Vec2{46, 34} * s, "RELOAD", 20, color);
}

void hud::click_hint(const HudPen& pen, std::string_view text, bool large) {
    // Large stands at half the screen's height, small near its lower edge.
    const float s = pen.s, size = large ? 34.0f : 22.0f, y = (large ? 0.5f : 0.86f) * pen.screen.y;
    pen.band(y - (size + 6) * s, (size + 22) * s, pen.width(text, size) / 2 + 120 * s, {0.03f, 0, 0.06f, 0.62f});
    pen.text({0, y}, text, size, pen.WHITE, Align::CENTER, pen.screen.x);
}

void hud::finds(const HudPen& pen, std::string_view text, float above) {
    const float s = pen.s, y = pen.screen.y - above * s;
    pen.canvas.gradient({{26 * s, y - 21 * s}, {pen.width(text, 20) + 60 * s, 30 * s}}, {{0, 0, 0, 0.7f}, {0, 0, 0, 0.66f}, {0, 0, 0, 0.6f}, {0, 0, 0, 0}});
    pen.text({36 * s, y}, text, 20, {1, 0.96f, 0.88f});
}

namespace {
// The longest fixed text of the phone; it alone sets the phone's width, so a change here moves the
// whole box.
constexpr std::string_view FOOTER = "LMB / FIRE – next contact   •   1-9 / wheel – weapon";
}

// The 44 units of padding in `phone` and its 30 from the screen's edge; the three numbers have to
// change together.
float hud::phone_width(const HudPen& pen) { return pen.width(FOOTER, 20, pen.plain) + 74 * pen.s; }

void hud::phone(const HudPen& pen, const std::vector<Contact>& contacts, int called, bool touch, float top) {
    constexpr float ROW = 33, HEAD = 52, FOOT = 42;
    const float s = pen.s, wide = pen.width(FOOTER, 20, pen.plain) + 44 * s, high = (HEAD + FOOT + ROW * float(contacts.size())) * s;
    // With touch it is centred and hangs from `top`; otherwise it sits in the lower right corner
    // and grows upward with its contacts.
    const Vec2 at = touch ? Vec2{(pen.screen.x - wide) / 2, top * s} : pen.screen - Vec2{wide + 30 * s, high + 30 * s};
    const Rect box{at, {wide, high}};
    // Drawn first and 54 units long from 46 above the box, so the box covers its lowest 8.
    if (!touch) pen.canvas.rect({at + Vec2{wide - 46 * s, -46 * s}, Vec2{12, 54} * s}, {0.04f, 0.07f, 0.2f, 0.96f}, 5 * s);        // the aerial
    if (!touch) pen.canvas.frame({at + Vec2{wide - 46 * s, -46 * s}, Vec2{12, 54} * s}, faded(pen.CYAN, 0.8f), 2 * s, 5 * s);
    pen.canvas.halo(box, faded(pen.CYAN, 0.22f), 16 * s, 10 * s);
    pen.canvas.rect(box, {0.03f, 0.06f, 0.19f, 0.9f}, 10 * s);
    pen.canvas.frame(box, faded(pen.CYAN, 0.85f), 2 * s, 10 * s);
    pen.text(at + Vec2{22, 35} * s, "PHONE • GPS CONTACTS", 24, pen.CYAN);
    for (int k = 0; k < 5; ++k) {                // how well it is heard
        // Heights of 6, 11, 16, 21 and 26 units on a common foot; the last one stays faint.
        const float tall = float(6 + 5 * k) * s;
        pen.canvas.rect({at + Vec2{wide - float(66 - 10 * k) * s, 36 * s - tall}, {6 * s, tall}}, faded(pen.CYAN, k < 4 ? 0.95f : 0.3f));
    }
    pen.neon(at + Vec2{22 * s, 45 * s}, wide - 44 * s);
    for (size_t k = 0; k < contacts.size(); ++k) {
        const float y = (HEAD + ROW * float(k)) * s;
        const Contact& contact = contacts[k];
        // A negative distance means there is none to show, and the name turns pale. The last
        // contact stays bright even then.
        const bool clears = k + 1 == contacts.size(), there = contact.metres >= 0;
        // A negative `called` marks no row, as `k` starts at 0.
        if (int(k) == called) {
            pen.canvas.rect({at + Vec2{10 * s, y + 2 * s}, {wide - 20 * s, (ROW - 3) * s}}, {1, 0.78f, 0.2f, 0.34f}, 4 * s);
            pen.canvas.rect({at + Vec2{10 * s, y + 2 * s}, {5 * s, (ROW - 3) * s}}, pen.GOLD);
        }
        const float base = y + 25 * s;
        pen.text(at + Vec2{24 * s, base}, contact.name, 22, faded(pen.WHITE, there || clears ? 1 : 0.35f));
        if (there) pen.text(at + Vec2{wide - 24 * s, base}, format("%d m", contact.metres), 22, int(k) == called ? pen.GOLD : Color{0.72f, 0.9f, 1}, Align::RIGHT);
    }
    pen.text(at + Vec2{22 * s, high - 14 * s}, FOOTER, 20, {0.72f, 0.8f, 0.95f}, Align::LEFT, 0, pen.plain);
}

void hud::pills(const HudPen& pen, const std::vector<Pill>& pills) {
    const float s = pen.s;
    // 12 units before the label, 10 between label and value and 12 after make the 34. The places
    // of the texts below rely on the same split.
    const auto wide = [&](const Pill& pill) { return pen.width(pill.label, 15) + pen.width(pill.value, 26) + 34 * s; };
    // Starts one gap short, as the loop adds a gap after each pill, the last included; only so is
    // the row truly centred.
    float all = -12 * s;
    for (const Pill& pill : pills) all += wide(pill) + 12 * s;
    float x = (pen.screen.x - all) / 2;
    for (const Pill& pill : pills) {
        const Rect box{{x, 18 * s}, {wide(pill), 40 * s}};
        pen.canvas.rect(box, {0.04f, 0, 0.08f, 0.66f});
        pen.canvas.gradient({box.at, {box.size.x, box.size.y / 2}}, {faded(pill.color, 0.26f), faded(pill.color, 0)}, true);
        pen.canvas.frame(box, faded(pill.color, 0.9f), 2 * s);
        pen.text(box.at + Vec2{12, 26} * s, pill.label, 15, pill.color);
        pen.text(box.at + Vec2{22 * s + pen.width(pill.label, 15), 30 * s}, pill.value, 26, pen.WHITE);
        x += box.size.x + 12 * s;
    }
}

void hud::feed(const HudPen& pen, const std::vector<Fallen>& lines) {
    const float s = pen.s;
    float y = 80;
    for (const Fallen& line : lines) {
        // The text ends 40 units from the screen's edge whatever its length, so the coloured
        // strips at the right stand in one column.
        const float f = std::clamp(line.left, 0.0f, 1.0f), wide = pen.width(line.text, 16), x = pen.screen.x - 40 * s - wide;
        pen.canvas.rect({{x - 12 * s, (y - 20) * s}, {wide + 24 * s, 28 * s}}, {0.04f, 0, 0.08f, 0.6f * f});
        pen.canvas.rect({{x + wide + 9 * s, (y - 20) * s}, {3 * s, 28 * s}}, faded(line.color, f));
        pen.text({x, y * s}, line.text, 16, faded(line.color, f));
        // The ground is 28 high, which leaves 4 units between two lines.
        y += 32;
    }
}

void hud::outside(const HudPen& pen, int harm, int metres, float t) {
    // The tint covers the screen before the text is drawn. Its alpha swings between 0.10 and 0.15,
    // one full swing each time `t` grows by 2 * PI / 6, about 1.05.
    pen.canvas.rect({{0, 0}, pen.screen}, {0.1f, 0.3f, 1, 0.1f + 0.05f * (0.5f + 0.5f * std::sin(6 * t))});
    const std::string text = format("OUTSIDE THE ZONE  -%d HP/s  •  %d m", harm, metres);
    const float wide = pen.width(text, 22) + 32 * pen.s;
    pen.canvas.rect({{(pen.screen.x - wide) / 2, 66 * pen.s}, {wide, 34 * pen.s}}, {0, 0.02f, 0.12f, 0.75f});
    pen.text({0, 90 * pen.s}, text, 22, {0.6f, 0.8f, 1}, Align::CENTER, pen.screen.x);
}
