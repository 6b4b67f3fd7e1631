// Where controls lie, and when they draw themselves. What each kind looks like is in control_kinds.cpp.
#include "platform/control.h"

#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/frame.h"
#include "platform/glyphs.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/tree.h"
#include "platform/view.h"

#include <algorithm>

// Gives controls their areas once a frame and renews the drawings that no longer fit. A layout
// pass starts at the controls without a control above them: place() sets an area, takes zoom,
// opacity and cut from the parent, then lets the control hand cells to its children, which come
// back to place(). Sizes are asked for from below through wanted(), which remembers them for the
// length of one pass. The pass fills shown, which is then sorted and serves focus, pointer and
// drawing. Stack shares a room out in rows and columns, and Scroll does the same in a room that it
// shifts.
std::vector<Control*> Controls::all, Controls::shown;
int64_t Controls::layout = 0;

namespace {

// Stands for no cut at all: it reaches from -1e6 to 1e6 both ways.
constexpr Rect EVERYTHING{{-1e6f, -1e6f}, {2e6f, 2e6f}};
constexpr int LAYOUTS = 3;               // wrapped text is as high as it is wide, and needs a second look
constexpr int DRAWINGS = 3;              // a full glyph picture is emptied, and everything draws its letters again

// Counts passes over all frames. The first pass is number 1, so 0 stays free to mean that no
// layout is running.
int64_t layouts = 0;

// Areas that don't meet give size 0, not a negative one: 0 to 10 and 20 to 30 have low 20 and high
// 10, which becomes 0.
Rect common(Rect a, Rect b) {
    const Vec2 low{std::max(a.at.x, b.at.x), std::max(a.at.y, b.at.y)};
    const Vec2 high{std::min(a.at.x + a.size.x, b.at.x + b.size.x), std::min(a.at.y + a.size.y, b.at.y + b.size.y)};
    return {low, {std::max(high.x - low.x, 0.0f), std::max(high.y - low.y, 0.0f)}};
}

Control* control_above(const Control* control) { return dynamic_cast<Control*>(control->parent()); }

float sum(const std::vector<float>& sizes, float gap) {
    // Gaps lie between sizes only: three of 10 with a gap of 4 make 38. Without the test for
    // empty, size() - 1 would wrap round to a huge number.
    float all = sizes.empty() ? 0 : gap * float(sizes.size() - 1);
    for (const float size : sizes) all += size;
    return all;
}

}  // namespace

Control::Control() = default;
Control::~Control() = default;
void Control::draw(Canvas&) {}
Vec2 Control::needs() const { return least; }
void Control::redraw() { _stale = true; }

void Control::_enlist() {
    Node::_enlist();
    Controls::all.push_back(this);
    _stale = true;
}

void Control::_delist() {
    std::erase(Controls::all, this);
    // Both lists hold plain pointers, so a control has to leave shown as well, even in the middle
    // of a frame.
    std::erase(Controls::shown, this);
    Node::_delist();
}

Vec2 Controls::wanted(const Control& control) {
    // A parent asks for its children's sizes and place() asks again for each child, so without the
    // remembered size deep trees would be measured over and over. Outside a layout the number is 0
    // and everything is measured afresh.
    if (layout && control._measured_in == layout) return control._measured;
    const Vec2 needs = control.needs();
    control._measured = {std::max(needs.x, control.least.x), std::max(needs.y, control.least.y)};
    control._measured_in = layout;
    return control._measured;
}

Vec2 Control::_needs_of(const Control* child) {
    const Edges& in = child->inset;
    // place() takes the inset off the cell again, so a child whose share is the whole cell ends up
    // with the size it wanted.
    return Controls::wanted(*child) + Vec2{in.left + in.right, in.top + in.bottom};
}

std::vector<Control*> Control::_laid_out_children() const {
    std::vector<Control*> found;
    for (Node* child : children())
        if (child->visible && !child->retired())
            if (auto* control = dynamic_cast<Control*>(child); control && control->layer == 0) found.push_back(control);
    return found;
}

// The cell belongs to the child; share, inset and stays say where in it the child lies.
void Controls::place(Control& control, Rect cell) {
    const Vec2 wanted = Controls::wanted(control);
    const Edges& in = control.inset;
    const Vec2 low = cell.at + control.share.at * cell.size + Vec2{in.left, in.top};
    const Vec2 high = cell.at + (control.share.at + control.share.size) * cell.size - Vec2{in.right, in.bottom};
    // With a share of size 0 low and high are one point, and all the size comes from here. Hung
    // from (800, 600) without inset, a control that wants 100 by 40 and stays at (1, 1) gets its
    // area at (700, 560).
    const Vec2 grows{std::max(wanted.x - (high.x - low.x), 0.0f), std::max(wanted.y - (high.y - low.y), 0.0f)};
    control._area = {low - grows * control.stays, high - low + grows};
    // Has to come after _area is set and before the children are placed, since they read the
    // corner, zoom and cut of this control.
    take_after_parent(control);
    shown.push_back(&control);
    control._lay_out();
    for (Node* child : control.children())       // those that float keep out of rows and columns
        if (auto* floating = dynamic_cast<Control*>(child); floating && floating->layer != 0 && child->visible && !child->retired())
            place(*floating, control._area);
}

// Zoom, opacity, layer and what Scrolls cut off come down from above.
void Controls::take_after_parent(Control& control) {
    Vec2 corner = control._area.at;
    float zoomed = 1, opacity = 1;
    control._total_layer = control.layer;
    control._cut = EVERYTHING;
    if (const Control* above = control_above(&control)) {
        // Areas know nothing of zoom, so the way from the parent's area to this one is scaled
        // here. With the parent's corner at 100, zoom 2 and a child 10 further right, the child's
        // corner is at 120.
        corner = above->_corner + (control._area.at - above->_area.at) * above->_zoomed;
        zoomed = above->_zoomed;
        opacity = above->_shown;
        control._total_layer += above->_total_layer;
        const auto* scroll = dynamic_cast<const Scroll*>(above);
        // A floating control keeps EVERYTHING, and what lies in it with layer 0 takes that over.
        if (control.layer == 0) control._cut = scroll ? common(above->_cut, scroll->_opening()) : above->_cut;
    }
    // Moves the corner so that the pivot stays where it was: 100 units wide at zoom 0.5 with pivot
    // 0.5 moves 25 and covers 25 to 75.
    control._corner = corner + control.pivot * control._area.size * (zoomed * (1 - control.zoom));
    control._zoomed = zoomed * control.zoom;
    control._shown = opacity * std::clamp(control.opacity, 0.0f, 1.0f);
}

void Control::_give(Control* child, Rect cell) { Controls::place(*child, cell); }

void Control::_lay_out() {
    for (Control* child : _laid_out_children()) _give(child, _area);
}

bool Controls::void_drawing(const Control& control) {
    // A new age means that the places of letters kept in an older drawing no longer hold.
    return !control._drawing || control._drawing->glyphs_age != glyphs::age();
}

void Controls::draw(Control& control, float pixels_per_unit) {
    const float scale = pixels_per_unit * control._zoomed;
    // The 1 makes a control draw again when it gets its first material, as it may then need the
    // empty box below.
    const size_t print = control._print() + (control.material ? 1 : 0);
    // Place and opacity aren't asked about here, so moving or fading alone doesn't call draw().
    if (!control._stale && print == control._drawn_print && scale == control._drawn_scale && control._area.size == control._drawn_size &&
        !void_drawing(control))
        return;
    if (!control._drawing) control._drawing = std::make_unique<Drawing>();
    control._drawing->clear();
    // Noted before draw(): if the glyph picture is emptied while this control draws, the age is
    // already out of date and the next round draws it again. _stale is cleared early too, so that
    // a redraw() from within draw() counts.
    control._drawing->glyphs_age = glyphs::age();
    control._stale = false;
    control._drawn_print = print;
    control._drawn_scale = scale;
    control._drawn_size = control._area.size;
    Canvas canvas(*control._drawing, scale);
    control.draw(canvas);
    const bool drew = !control._drawing->indices.empty();
    if (control.material && !drew) canvas.rect({{0, 0}, control._area.size}, {});    // an effect on what lies below
}

void frame::lay_out_controls() {
    std::vector<Control*> tops;
    // Only the direct parent counts, so a control below a plain node is a top one and gets the
    // whole screen.
    for (Control* control : Controls::all)
        if (!control_above(control) && !control->retired() && control->in_sight()) tops.push_back(control);
    std::sort(tops.begin(), tops.end(), Tree::before);

    // Kept from frame to frame, so a screen where nothing moved is done after one pass.
    static std::vector<Rect> areas;              // as last laid out
    for (int again = 0; again < LAYOUTS; ++again) {
        // A new number makes the sizes measured in the pass before void.
        Controls::layout = ++layouts;
        Controls::shown.clear();
        for (Control* top : tops) Controls::place(*top, {{0, 0}, view::size()});
        std::vector<Rect> now;
        for (const Control* control : Controls::shown) now.push_back(control->area());
        std::swap(areas, now);
        if (areas == now) break;
    }
    Controls::layout = 0;
    // Stable, so that controls which lower() holds equal keep the order of place(), with parents
    // before what lies in them.
    std::stable_sort(Controls::shown.begin(), Controls::shown.end(), Controls::lower);
    // Needs finished areas. What it makes a Scroll roll is seen from the next layout on.
    Controls::follow_focus();
    Controls::heed_pad();

    if (!run::draws()) return;
    const float scale = view::ui_scale;
    for (int again = 0; again < DRAWINGS; ++again) {
        // If the age changes during a round, those drawn earlier in it hold old places. The next
        // round draws these again and skips the rest.
        const int age = glyphs::age();
        // By number: a drawing may add controls or end some.
        for (size_t k = 0; k < Controls::shown.size(); ++k) Controls::draw(*Controls::shown[k], scale);
        if (glyphs::age() == age) break;
    }
}

// ---- Stacks

// How wide the columns and how high the rows are before free room is shared out.
Stack::Tracks Stack::_tracks(const std::vector<Control*>& in) const {
    // In a GRID of 3 columns child 4, counted from 0, falls in column 1 of row 1. A PILE keeps all
    // in one track, which becomes as large as its largest child.
    const int across = way == GRID ? std::max(columns, 1) : way == ROW ? std::max(int(in.size()), 1) : 1;
    Tracks tracks;
    for (size_t k = 0; k < in.size(); ++k) {
        const size_t column = k % size_t(across), row = way == PILE ? 0 : k / size_t(across);
        const Vec2 needs = _needs_of(in[k]);
        if (column >= tracks.widths.size()) tracks.widths.push_back(0);
        if (row >= tracks.heights.size()) tracks.heights.push_back(0);
        tracks.widths[column] = std::max(tracks.widths[column], needs.x);
        tracks.heights[row] = std::max(tracks.heights[row], needs.y);
    }
    return tracks;
}

Vec2 Stack::needs() const {
    const Tracks tracks = _tracks(_laid_out_children());
    const Edges& in = look.inner;
    return Vec2{sum(tracks.widths, gap.x), sum(tracks.heights, gap.y)} + Vec2{in.left + in.right, in.top + in.bottom};
}

void Stack::_place(Rect room) {
    const std::vector<Control*> in = _laid_out_children();
    if (way == PILE) {
        for (Control* child : in) _give(child, room);
        return;
    }
    Tracks tracks = _tracks(in);
    const size_t across = std::max<size_t>(tracks.widths.size(), 1);

    // Whoever fills widens its whole column or row. Where there is but one, it has all the room.
    const auto share_out = [&](std::vector<float>& sizes, float free, const auto& track_of) {
        // In a row 300 wide, needs of 50, 60 and 70 with gaps of 10 leave 100 free; if two
        // children fill, each gets 50 more. If none does, the room stays free at the end.
        std::vector<bool> filling(sizes.size(), sizes.size() == 1);
        for (size_t k = 0; k < in.size(); ++k)
            if (in[k]->fills) filling[track_of(k)] = true;
        const auto many = std::count(filling.begin(), filling.end(), true);
        // Where the room is too small, nothing shrinks: the tracks keep their needs and reach
        // beyond it.
        for (size_t k = 0; k < sizes.size(); ++k)
            if (filling[k]) sizes[k] += std::max(free, 0.0f) / float(many);
    };
    share_out(tracks.widths, room.size.x - sum(tracks.widths, gap.x), [&](size_t k) { return k % across; });
    share_out(tracks.heights, room.size.y - sum(tracks.heights, gap.y), [&](size_t k) { return k / across; });

    Vec2 at = room.at;
    for (size_t k = 0; k < in.size(); ++k) {
        const float width = tracks.widths[k % across], height = tracks.heights[k / across];
        _give(in[k], {at, {width, height}});
        at.x += width + gap.x;
        if ((k + 1) % across == 0) at = {room.at.x, at.y + height + gap.y};
    }
}

void Stack::_lay_out() {
    const Edges& in = look.inner;
    _place({area().at + Vec2{in.left, in.top}, area().size - Vec2{in.left + in.right, in.top + in.bottom}});
}

// ---- Scrolls

namespace {
constexpr float RAIL = 14;               // room for the bar beside the content
constexpr float PACE = 0.3f;             // part of the way rolled in each frame
constexpr float NOTCH = 56;              // units a notch of the wheel
constexpr float EDGE = 12;               // kept free above and below what has the focus
}

// It cuts above and below only, and only what doesn't fit: glows and grown buttons may reach out at the sides.
Rect Scroll::_opening() const {
    if (_beyond() <= 0) return EVERYTHING;
    const float top = Controls::corner(*this).y;
    return {{EVERYTHING.at.x, top}, {EVERYTHING.size.x, area().size.y * Controls::zoomed(*this)}};
}

Vec2 Scroll::needs() const {
    const Vec2 content = Stack::needs();
    // Height 0 keeps long content from stretching the parent's row. Room for the rail is asked for
    // even when there is no bar, so the wanted width doesn't jump when one appears.
    return {content.x + RAIL, 0};                // as high as it is let be
}

float Scroll::_beyond() const { return std::max(_content - area().size.y, 0.0f); }

void Scroll::_lay_out() {
    // Comes first, because _beyond() and the cut of the children are reckoned from it.
    _content = Stack::needs().y;
    _target = std::clamp(_target, 0.0f, _beyond());
    // A frame may have several passes, but rolls one step. From 0 to a target of 100 it goes 30,
    // 51, 65.7.
    if (_rolled_in != scene::frames()) _rolled += (_target - _rolled) * PACE;
    // The steps get ever smaller, so the last half unit is skipped to come to rest.
    if (std::abs(_target - _rolled) < 0.5f) _rolled = _target;
    _rolled = std::clamp(_rolled, 0.0f, _beyond());
    _rolled_in = scene::frames();
    const Edges& in = look.inner;
    const float rail = _beyond() > 0 ? RAIL : 0;
    // Content moves by whole units, while _rolled keeps the fraction for the next step.
    const Vec2 at{area().at.x + in.left, area().at.y + in.top - std::round(_rolled)};
    // At least as high as the area, so that children which fill have free room when the content is
    // short.
    const float height = std::max(_content, area().size.y) - in.top - in.bottom;
    _place({at, {area().size.x - in.left - in.right - rail, height}});
}

void Scroll::show(const Control* below) {
    // Areas already have the roll taken off, so adding it gives the place within the content. In
    // an area 300 high with target 0, a control from 400 to 440 sets the target to 152.
    const float top = below->area().at.y - area().at.y + _rolled, bottom = top + below->area().size.y;
    if (top - EDGE < _target) _target = top - EDGE;
    if (bottom + EDGE > _target + area().size.y) _target = bottom + EDGE - area().size.y;
    _target = std::clamp(_target, 0.0f, _beyond());
}

bool Scroll::_roll(float notches) {
    // False lets the wheel go on to a list further out. A list that can roll uses the wheel up
    // even at its end.
    if (_beyond() <= 0) return false;
    _target = std::clamp(_target + notches * NOTCH, 0.0f, _beyond());
    return true;
}

// On the rail the bar follows the pointer, anywhere else the content does.
bool Scroll::_grab(Vec2 at) {
    _grabbed_at = at.y;
    _rolled_before = _rolled;
    // With content 900 high in an area of 300 the rail's pace is -3: 10 units down roll 30
    // further. Elsewhere 10 units down roll 10 back.
    _pace = at.x > area().size.x - RAIL ? -_content / std::max(area().size.y, 1.0f) : 1;
    return _beyond() > 0;
}

void Scroll::_drag(Vec2 at) {
    // Reckoned from where the drag began, so steps don't add up errors. Setting both leaves
    // nothing to glide afterwards.
    _rolled = _target = std::clamp(_rolled_before - (at.y - _grabbed_at) * _pace, 0.0f, _beyond());
}

void Scroll::draw(Canvas& canvas) {
    Stack::draw(canvas);
    if (_beyond() <= 0) return;
    const Vec2 size = area().size;
    const float part = size.y / _content, length = std::max(size.y * part, 24.0f);
    // The bar's travel leaves out its own length, so it ends at the bottom even at the least
    // length of 24. With size 300, content 1200 and 450 rolled, it is 75 long and starts at 112.5.
    const float at = (size.y - length) * _rolled / _beyond();
    canvas.rect({{size.x - 8, 0}, {4, size.y}}, {1, 1, 1, 0.10f}, 2);
    canvas.rect({{size.x - 9, at}, {6, length}}, {1, 1, 1, _grabbed() ? 0.75f : 0.45f}, 3);
}
