// What each kind of control looks like, and what it does with keys and pointer.
#include "platform/control.h"

#include "platform/font.h"
#include "platform/glyphs.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

// An empty Field takes just the opacity from here; the colour of its hint is the field's own text
// colour.
constexpr Color HINT{1, 1, 1, 0.45f};
constexpr float OFF = 0.4f;              // opacity of what is greyed out
// How long a button keeps its pressed look after a key has pressed it.
constexpr int64_t FLASH = 120'000;       // µs
// The caret is seen for one such span and hidden for the next.
constexpr int64_t BLINK = 500'000;       // µs

// One number for all that is seen of a control: another number asks for another drawing.
class Print {
public:
    // A Look is taken apart into its fields; other values go in as raw bytes. A pointer therefore
    // counts by its address, not by what it points to.
    template <class T> Print& operator<<(const T& value) {
        if constexpr (std::is_same_v<T, Look>)
            return *this << value.fill << value.edge << value.glow << value.border << value.inner << value.radius << value.glow_size;
        else {
            static_assert(std::has_unique_object_representations_v<T> || std::is_floating_point_v<T> || sizeof(T) % sizeof(float) == 0);
            return _add(&value, sizeof value);
        }
    }
    // The length follows the letters so that neighbouring texts cannot run together: "ab" then "c"
    // gives another sequence than "a" then "bc".
    Print& operator<<(const std::string& text) { return _add(text.data(), text.size()) << text.size(); }
    operator size_t() const { return _sum; }

private:
    // Each byte is mixed in before the multiplication, so the order of values counts as well as
    // the values. The product wraps at 64 bits, which unsigned numbers may do.
    Print& _add(const void* bytes, size_t count) {
        const auto* byte = static_cast<const unsigned char*>(bytes);
        for (size_t k = 0; k < count; ++k) _sum = (_sum ^ byte[k]) * 1099511628211u;
        return *this;
    }
    uint64_t _sum = 14695981039346656037u;
};

// The order matters: the glow lies lowest, the fill covers its middle and the edge comes on top.
void draw_look(Canvas& canvas, const Look& look, Rect area) {
    canvas.halo(area, look.glow, look.glow_size, look.radius);
    canvas.rect(area, look.fill, look.radius);
    canvas.frame(area, look.edge, look.border, look.radius);
}

// Takes the edges off an area. With 10 left, 20 right and 5 above and below, 100 x 40 becomes 70 x
// 30, moved by (10, 5).
Rect within(Rect area, const Edges& in) {
    return {area.at + Vec2{in.left, in.top}, area.size - Vec2{in.left + in.right, in.top + in.bottom}};
}
// What within() takes away; needs() adds it back around the content.
Vec2 room_of(const Edges& in) { return {in.left + in.right, in.top + in.bottom}; }

// Multiplies the opacity that is there, so fading twice adds up: 0.5 by 0.4 gives 0.2.
Color paler(Color c, float by) { return {c.r, c.g, c.b, c.a * by}; }
Look paler(Look look, float by) {
    for (Color* color : {&look.fill, &look.edge, &look.glow}) *color = paler(*color, by);
    return look;
}

// Repeats do not count, so a key held down presses a button once.
bool presses(const Event& event) {
    return event.kind == Event::KEY && !event.repeat && (event.key == Key::ENTER || event.key == Key::PAD_ENTER || event.key == Key::SPACE);
}

}  // namespace

// ---- Boxes and text

void Stack::draw(Canvas& canvas) { draw_look(canvas, look, {{0, 0}, area().size}); }
// A member that draw() starts to read has to go in here too, or a change to it alone would leave
// the old drawing in place.
size_t Stack::_print() const { return Print() << look; }
size_t Scroll::_print() const { return Print() << look << _rolled << _content << _grabbed(); }

// May still be null when there is no font at all, so the callers test it.
const Font* Label::_font() const { return font ? font : Font::first(); }

// Rounded up to whole units, and zero without a font. The height does not depend on the text,
// which is why others ask for the size of "" when they want the height of a line.
Vec2 Label::_text_size(std::string_view text) const {
    const Font* const font = _font();
    return font ? Vec2{std::ceil(font->width(text, size)), std::ceil(font->height(size))} : Vec2{};
}

// Measuring text is kept to a minimum: the last size is returned as long as the print of all it
// depends on stays the same. The width counts only for text that wraps, so resizing other labels
// measures nothing again.
Vec2 Label::needs() const {
    const float room = std::max(least.x, area().size.x);
    const size_t print = Print() << text << size << _font() << (wraps ? room : 0);
    if (print == _measured_print) return _measured_size;
    _measured_print = print;
    _measured_size = _text_size(text);
    // Wrapped text asks for its least width, not for that of its longest line, and for the height
    // of all lines: three lines of 20 need 60.
    if (wraps && _font()) _measured_size = {least.x, _measured_size.y * float(lines_of(text, *_font(), size, room).size())};
    return _measured_size;
}

// Centres one line by height and leaves the sideways place to the canvas. In a room 40 high, a
// font of height 20 and rise 15 gets its baseline at 10 + 15 = 25. The opacity of the colour also
// fades shadow and outline, so greyed text pales as a whole.
void Label::_write(Canvas& canvas, std::string_view line, Rect room, Color in) const {
    const Font* const font = _font();
    if (!font) return;
    const Vec2 baseline{room.at.x, room.at.y + (room.size.y - font->height(size)) / 2 + font->rise(size)};
    const auto write = [&](Vec2 at, Color color, int outline) {
        canvas.text(at, line, *font, size, paler(color, in.a), outline, align, room.size.x);
    };
    // From back to front: shadow of the outline, shadow of the letters, outline, letters. Without
    // an outline the first pass is the whole shadow.
    if (shadow.a > 0) write(baseline + shadow_at, shadow, outline);
    if (shadow.a > 0 && outline > 0) write(baseline + shadow_at, shadow, 0);
    if (outline > 0) write(baseline, outline_color, outline);
    // The opacity is left out because write() multiplies it in; given here as well, 0.4 would
    // become 0.16.
    write(baseline, {in.r, in.g, in.b}, 0);
}

void Label::draw(Canvas& canvas) {
    if (!wraps || !_font()) return _write(canvas, text, {{0, 0}, area().size}, color);
    const std::vector<std::string> lines = lines_of(text, *_font(), size, area().size.x);
    const float height = _font()->height(size);
    // Centres the block of lines. Three lines of 20 in a height of 100 start at 20, 40 and 60; six
    // would start at -10 and stick out equally above and below.
    float at = (area().size.y - height * float(lines.size())) / 2;
    for (const std::string& line : lines) {
        _write(canvas, line, {{0, at}, {area().size.x, height}}, color);
        at += height;
    }
}

size_t Label::_print() const {
    return Print() << text << _font() << size << outline << color << shadow << outline_color << shadow_at << align << wraps;
}

// ---- Buttons

const Look& Button::_look() const {
    // A grabbed button looks pressed only while the pointer is over it, in step with _drop(),
    // which presses only inside. After a key the clock alone decides.
    const bool pressed = (_grabbed() && hovered()) || scene::clock_us() < _flashes_until;
    // Pressed goes before hovered, hovered before focused, and 0 is the look at rest. A button
    // that is off does not react to hovering.
    return looks[pressed ? 3 : hovered() && !off ? 1 : focused() ? 2 : 0];
}

// Follows the look of the moment, so content may shift when pressed, while needs() measures with
// the look at rest and keeps the size steady.
Rect Button::_room() const { return within({{0, 0}, area().size}, _look().inner); }

Vec2 Button::needs() const {
    const float picture = icon ? std::ceil(_text_size("").y * 1.5f) : 0;
    return Label::needs() + Vec2{_mark_width() + picture, 0} + room_of(looks[0].inner);
}

void Button::draw(Canvas& canvas) {
    draw_look(canvas, paler(_look(), off ? OFF : 1), {{0, 0}, area().size});
    const Color in = paler(color, off ? OFF : 1);
    Rect room = _room();
    // Mark, icon and text share the room from left to right; each takes its part and leaves a
    // smaller room to the next.
    if (const float mark = _mark_width(); mark > 0) {
        _draw_mark(canvas, {room.at, {mark, room.size.y}}, in);
        room = within(room, {mark, 0, 0, 0});
    }
    if (icon) {
        const float side = std::round(_text_size("").y * 1.1f), taken = std::ceil(_text_size("").y * 1.5f);
        // Beside centred text the icon keeps close to it.
        const float spare = align == Align::CENTER ? std::max((room.size.x - taken - _text_size(text).x) / 2, 0.0f) : 0;
        // For text 20 high the icon is 22 wide and takes 30. In a room of 200 with centred text of
        // 70, spare is (200 - 30 - 70) / 2 = 50, so the icon starts 50 in. Text that is too wide
        // gives 0, which keeps the icon inside the left edge.
        canvas.picture(*icon, {{room.at.x + spare, room.at.y + (room.size.y - side) / 2}, {side, side}}, paler(icon_tint, in.a));
        room = within(room, {taken + spare, 0, spare, 0});
    }
    _write(canvas, text, room, in);
}

size_t Button::_print() const { return Print() << Label::_print() << _look() << icon.get() << icon_tint << off; }

// Keys and pointer both end here, so this one test of off stops them both. _pressed() goes first:
// on_press of a Check already finds the new state.
void Button::press() {
    if (off) return;
    _pressed();
    // Calls a copy, so the function may put another in on_press while it runs. The other calls of
    // on_change and on_enter do the same.
    if (const auto call = on_press) call();
}

bool Button::_key(const Event& event) {
    if (!presses(event)) return false;
    // Set before press(), so that no member is touched once the called function has run.
    _flashes_until = scene::clock_us() + FLASH;
    press();
    return true;
}

// Taking hold does nothing yet; letting go inside presses, and letting go outside calls it off.
bool Button::_grab(Vec2) { return true; }
void Button::_drop(Vec2, bool inside) {
    if (inside) press();
}

void Check::_pressed() {
    on = !on;
    if (const auto call = on_change) call(on);
}

// At size 20 the mark takes 34 and its box is 23 wide, which leaves 11 before the text.
float Check::_mark_width() const { return std::round(float(size) * 1.7f); }

void Check::_draw_mark(Canvas& canvas, Rect room, Color in) const {
    const float side = std::round(float(size) * 1.15f);
    const Rect box{{room.at.x, room.at.y + std::round((room.size.y - side) / 2)}, {side, side}};
    canvas.frame(box, paler(in, 0.8f), 2);
    if (!on) return;
    // Turns fractions of the box into places, so the tick grows with the text.
    const auto at = [&](float x, float y) { return box.at + Vec2{x, y} * side; };
    canvas.line({at(0.24f, 0.52f), at(0.43f, 0.72f), at(0.78f, 0.27f)}, in, std::max(side * 0.14f, 2.0f));
}

size_t Check::_print() const { return Print() << Button::_print() << on; }

// Walks around the list from the current entry to the next open one. With four entries, at 1 and
// entry 2 closed, going forward tries 2, then settles on 3. An empty list never enters the loop,
// so there is no division by zero.
void Choice::_go(int way) {
    const int count = int(list.size());
    for (int k = 1; k <= count; ++k) {
        // The remainder of a negative number is negative, so count is added and the remainder
        // taken again: from 0 back by one in four gives -1, then 3.
        const int to = ((at + way * k) % count + count) % count;
        // closed may be shorter than the list; entries beyond its end are open.
        if (size_t(to) < closed.size() && closed[size_t(to)]) continue;
        // A full round without another open entry changes nothing and calls nobody.
        if (to == at) return;
        at = to;
        if (const auto call = on_change) call(at);
        return;
    }
}

// Repeats count here, unlike for presses, so a held arrow key keeps stepping.
bool Choice::_key(const Event& event) {
    const bool left = event.key == Key::LEFT;
    if (event.kind != Event::KEY || (!left && event.key != Key::RIGHT)) return Button::_key(event);
    _go(left ? -1 : 1);
    return true;
}

void Choice::_drop(Vec2 point, bool inside) {
    // In a width of 300, letting go at 99 steps back, while 100 presses as on any button.
    if (inside && point.x < area().size.x / 3) _go(-1);
    else Button::_drop(point, inside);
}

// Measured by the widest entry, so the size stays the same whichever is chosen. The extra four
// times the text size holds the arrows: at 20 that is 80, and each arrow ends 18 inside its edge.
Vec2 Choice::needs() const {
    Vec2 widest;
    for (const std::string& entry : list) widest.x = std::max(widest.x, _text_size(entry).x);
    return Vec2{widest.x + 4 * float(size), _text_size("").y} + room_of(looks[0].inner);
}

void Choice::draw(Canvas& canvas) {
    draw_look(canvas, paler(_look(), off ? OFF : 1), {{0, 0}, area().size});
    const Color in = paler(color, off ? OFF : 1);
    const Rect room = _room();
    if (at >= 0 && size_t(at) < list.size()) _write(canvas, list[size_t(at)], room, in);
    const float wide = std::round(float(size) * 0.4f), high = float(size) * 0.36f, middle = room.at.y + room.size.y / 2;
    // The end lies to the right or left of the tip, so the same shape serves both directions.
    const auto arrow = [&](float tip, float end) {
        canvas.polygon({{tip, middle}, {end, middle - high}, {end, middle + high}}, paler(in, hovered() || focused() ? 1 : 0.6f));
    };
    const float left = room.at.x + float(size) * 0.5f, right = room.at.x + room.size.x - float(size) * 0.5f;
    arrow(left, left + wide);
    arrow(right, right - wide);
}

size_t Choice::_print() const {
    const bool known = at >= 0 && size_t(at) < list.size();
    // The text goes in beside its number, so an entry renamed in place is drawn anew.
    return Print() << Button::_print() << at << (known ? list[size_t(at)] : std::string());
}

// ---- Values

void Slider::_change(float to) {
    // Steps are counted from low, not from zero: with low 1 and step 2, 4.2 becomes 1 + 2 * 2 = 5.
    if (step > 0) to = low + std::round((to - low) / step) * step;
    // Comes after the snapping, which can overshoot: from 0 to 10 in steps of 4, 10 rounds to 12
    // and is brought back to 10. Sorting the ends first lets low be the greater one, as clamp
    // needs them in order.
    to = std::clamp(to, std::min(low, high), std::max(low, high));
    if (to == value) return;
    value = to;
    if (const auto call = on_change) call(value);
}

bool Slider::_key(const Event& event) {
    const bool left = event.key == Key::LEFT;
    if (event.kind != Event::KEY || (!left && event.key != Key::RIGHT)) return false;
    // Without steps a key moves by a twentieth of the range, 5 for 0 to 100.
    const float by = step > 0 ? step : (high - low) / 20;
    _change(value + (left ? -by : by));
    return true;
}

namespace {
constexpr float KNOB = 9;                // radius
}

bool Slider::_grab(Vec2 at) {
    _drag(at);
    return true;
}

void Slider::_drag(Vec2 at) {
    // The knob's centre stays one radius away from both ends. In a width of 218 the way is 200, so
    // a pointer at 109 gives one half. At least 1 keeps the division sound in a very narrow
    // slider.
    const float way = std::max(area().size.x - 2 * KNOB, 1.0f);
    _change(lerp(low, high, std::clamp((at.x - KNOB) / way, 0.0f, 1.0f)));
}

void Slider::draw(Canvas& canvas) {
    const Vec2 size = area().size;
    const float middle = std::round(size.y / 2), pale = off ? OFF : 1;
    // The reverse of _drag(); a range without length puts the knob at its start instead of
    // dividing by zero.
    const float part = high == low ? 0 : std::clamp((value - low) / (high - low), 0.0f, 1.0f);
    const float at = KNOB + (size.x - 2 * KNOB) * part;
    canvas.rect({{KNOB - 3, middle - 3}, {size.x - 2 * KNOB + 6, 6}}, {1, 1, 1, 0.2f * pale}, 3);
    canvas.rect({{KNOB - 3, middle - 3}, {at - KNOB + 6, 6}}, paler(color, pale), 3);
    if (focused() || _grabbed()) canvas.disc({at, middle}, KNOB + 4, paler(color, 0.35f));
    canvas.disc({at, middle}, hovered() || _grabbed() ? KNOB : KNOB - 1, off ? Color{0.6f, 0.6f, 0.6f} : Color{});
}

size_t Slider::_print() const {
    return Print() << low << high << value << off << color << focused() << hovered() << _grabbed();
}

void Bar::draw(Canvas& canvas) {
    const Rect whole{{0, 0}, area().size}, room = within(whole, back.inner);
    draw_look(canvas, back, whole);
    const float part = std::clamp(value, 0.0f, 1.0f);
    // At zero the fill is left out altogether, or its edge and glow would still be painted.
    if (part > 0) draw_look(canvas, fill, {room.at, {room.size.x * part, room.size.y}});
}

size_t Bar::_print() const { return Print() << value << back << fill; }

// ---- Typing

namespace {

// Steps back over the following bytes of a UTF-8 letter, which all begin with the bits 10. In "aé"
// (61 C3 A9) it goes from 3 past A9 to 1. At 0 it stays.
size_t letter_before(const std::string& text, size_t at) {
    while (at > 0 && (uint8_t(text[--at]) & 0xC0) == 0x80) {}
    return at;
}
// The counterpart: from 1 in "aé" it passes C3 and A9 and returns 3. At the end it stays.
size_t letter_after(const std::string& text, size_t at) {
    if (at < text.size()) ++at;
    while (at < text.size() && (uint8_t(text[at]) & 0xC0) == 0x80) ++at;
    return at;
}
int letters_in(std::string_view text) {
    int count = 0;
    for (; !text.empty(); ++count) next_letter(text);
    return count;
}

}  // namespace

bool Field::_key(const Event& event) {
    // The text can be replaced from outside, which may leave the caret beyond its end.
    _caret = std::min(_caret, text.size());
    if (event.kind == Event::TYPED) {
        std::string_view rest = event.typed;
        // The limit counts letters, not bytes, and is tested before each one: with most 3, "ab"
        // takes the c of a typed "cd" and drops the d. Zero or less means no limit.
        while (!fixed && !rest.empty() && (most <= 0 || letters_in(text) < most)) {
            std::string_view after = rest;
            // next_letter() shortens after, so the difference in length is the letter's bytes.
            // Control characters below 32 are passed over.
            if (next_letter(after) >= 32) {
                const std::string_view letter = rest.substr(0, rest.size() - after.size());
                text.insert(_caret, letter);
                _caret += letter.size();
            }
            rest = after;
        }
        return true;
    }
    switch (event.key) {
        case Key::ENTER:
        case Key::PAD_ENTER:
            if (const auto call = on_enter; call && !event.repeat) call();
            return true;
        case Key::BACKSPACE:
            // At the start of the text from equals the caret and nothing is erased.
            if (const size_t from = letter_before(text, _caret); !fixed) {
                text.erase(from, _caret - from);
                _caret = from;
            }
            return true;
        case Key::DELETE:
            if (!fixed) text.erase(_caret, letter_after(text, _caret) - _caret);
            return true;
        case Key::LEFT: _caret = letter_before(text, _caret); return true;
        case Key::RIGHT: _caret = letter_after(text, _caret); return true;
        case Key::HOME: _caret = 0; return true;
        case Key::END: _caret = text.size(); return true;
        // Not taken, so these keys stay free for other uses.
        case Key::UP:
        case Key::DOWN:
        case Key::TAB:
        case Key::ESCAPE: return false;
        // Depends on the order of Key: what stands before F1 is swallowed, F1 and later are passed
        // on.
        default: return event.key < Key::F1;     // letters come as text; the game shall not hear them as keys
    }
}

// Long text slides to the left until the caret is in sight.
size_t Field::_first_shown() const {
    const size_t caret = std::min(_caret, text.size());
    // The 4 leave space for the caret, which is 2 wide. With letters of 10, a room of 50 and the
    // caret after eight letters, the text starts at the fourth.
    const float room = area().size.x - room_of(look.inner).x - 4;
    size_t first = 0;
    while (first < caret && _text_size(std::string_view(text).substr(first, caret - first)).x > room) first = letter_after(text, first);
    return first;
}

bool Field::_grab(Vec2 at) {
    const float x = at.x - look.inner.left;
    const size_t first = _first_shown();
    size_t nearest = first;
    // Measured from the first letter shown, as on the screen. With letters of 10 and x = 14, the
    // borders are 14, 4 and 6 away, so the caret goes after the first; a tie keeps the left one.
    const auto distance = [&](size_t to) { return std::abs(_text_size(std::string_view(text).substr(first, to - first)).x - x); };
    for (size_t k = first; k < text.size();) {
        k = letter_after(text, k);
        if (distance(k) < distance(nearest)) nearest = k;
    }
    _caret = nearest;
    return true;
}

// What is typed does not count, so the field does not grow with its text.
Vec2 Field::needs() const { return _text_size("") + room_of(look.inner); }

void Field::draw(Canvas& canvas) {
    const Look& frame = focused() ? focus_look : look;
    draw_look(canvas, frame, {{0, 0}, area().size});
    // The edges of look hold with focus too, so the text does not jump and _first_shown() measures
    // the same room.
    const Rect room = within({{0, 0}, area().size}, look.inner);
    if (text.empty()) _write(canvas, hint, room, paler(color, HINT.a));
    size_t first = _first_shown(), end = text.size();
    while (end > first && _text_size(std::string_view(text).substr(first, end - first)).x > room.size.x) end = letter_before(text, end);
    const std::string_view shown = std::string_view(text).substr(first, end - first);
    _write(canvas, shown, room, color);
    if (!focused() || fixed || scene::clock_us() / BLINK % 2) return;
    const float at = _text_size(std::string_view(text).substr(first, std::min(_caret, text.size()) - first)).x;
    const float high = _text_size("").y;
    canvas.rect({{room.at.x + at, room.at.y + (room.size.y - high) / 2}, {2, high}}, color);
}

size_t Field::_print() const {
    // The blinking counts only with focus; other fields are not drawn anew for it.
    return Print() << Label::_print() << look << focus_look << hint << _caret << focused() << (focused() ? scene::clock_us() / BLINK % 2 : 0);
}

// ---- Pictures

void Picture::draw(Canvas& canvas) {
    const Vec2 size = area().size;
    // Sizes of zero have to leave here, before the division below.
    if (!picture || picture->size.x <= 0 || picture->size.y <= 0 || size.x <= 0 || size.y <= 0) return;
    const Vec2 scales = size / picture->size;
    if (fit == FILL) return canvas.picture(*picture, {{0, 0}, size}, tint);
    if (fit == COVER) {
        // Cuts away what sticks out, equally on both sides. A picture of 200 x 100 in 100 x 100
        // has scales 0.5 and 1, so part is (0.5, 1) and begins at (0.25, 0).
        const Vec2 part = scales / std::max(scales.x, scales.y);
        return canvas.picture(*picture, {{0, 0}, size}, {(Vec2{1, 1} - part) / 2, part}, tint);
    }
    // Otherwise the whole picture is kept: the same 200 x 100 becomes 100 x 50, placed 25 down.
    const Vec2 whole = picture->size * std::min(scales.x, scales.y);
    canvas.picture(*picture, {(size - whole) / 2, whole}, tint);
}

size_t Picture::_print() const { return Print() << picture.get() << fit << tint; }
