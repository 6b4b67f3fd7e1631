#pragma once
#include "platform/canvas.h"
#include "platform/material.h"
#include "platform/node.h"

struct Drawing;

// What menus and the HUD are built of. Sizes are canvas units, y down.
struct Look {                                    // a box: its fill, its edge, a glow around it
    Color fill{0, 0, 0, 0}, edge{0, 0, 0, 0}, glow{0, 0, 0, 0};
    Edges border, inner;                         // width of the edge on each side; room kept between box and content
    float radius = 0, glow_size = 0;
};

// A parent gives each child a cell: a plain control and a PILE their whole area, rows, columns and grids a part of it.
// Share, inset and stays place the child in its cell. A control whose parent is none fills the screen.
class Control : public Node {
public:
    Rect share{{0, 0}, {1, 1}};                  // of the cell; of size 0: a point to hang from
    Edges inset;                                 // and so far inwards
    Vec2 least;                                  // it is never smaller than this and than what it holds
    Vec2 stays;                                  // the corner that stays when it grows: (1, 1) grows left and up
    Vec2 pivot{0.5f, 0.5f};                      // of zoom, as a part of its own size
    float zoom = 1, opacity = 1;                 // of all below it too
    int layer = 0;                               // HUD 2, counters 3, captions 40, touch 60; counts on from the parent's.
                                                 // With a layer of its own it floats: it takes no room in a stack, and no Scroll cuts it
    bool stops_pointer = true;                   // off: what lies below, or the game, has the pointer instead
    bool can_focus = false;
    bool fills = false;                          // takes free room in its row or column
    std::shared_ptr<Material> material;          // an effect on what it draws; when it draws nothing, on the screen below.
                                                 // Its shader may read texture(picture_map, uv), screen(here), depth(here)
    std::function<void(bool)> on_hover, on_focus;     // hover: the pointer is over it or over something in it

    Control();
    ~Control() override;

    virtual void draw(Canvas& canvas);           // from (0, 0) to area().size
    virtual Vec2 needs() const;                  // the least size with all that it holds
    Rect area() const { return _area; }          // on the screen, before zoom; known once it was laid out
    void redraw();                               // draw() runs once this frame, until then the last drawing stays
    void focus();
    bool focused() const, hovered() const;

protected:
    // For the kinds below. Their drawings follow plain members by themselves: _print() changes when one of them did.
    virtual size_t _print() const { return 0; }
    virtual void _lay_out();                     // gives its children their cells, by _give()
    void _give(Control* child, Rect cell);
    std::vector<Control*> _laid_out_children() const;     // those that are visible and take room
    static Vec2 _needs_of(const Control* child); // with its inset

    virtual bool _off() const { return false; }  // greyed out
    virtual bool _key(const Event&) { return false; }     // true: used up
    virtual bool _roll(float) { return false; }  // the wheel, in notches downwards
    virtual bool _grab(Vec2) { return false; }   // the pointer was pressed here; true: what follows is for this control
    virtual void _drag(Vec2) {}
    virtual void _drop(Vec2, bool) {}            // let go; true: still inside
    bool _grabbed() const;
    void _enlist() override;
    void _delist() override;

private:
    friend struct Controls;                      // controls.h: the screen as a whole
    Rect _area, _cut;                            // _cut: what Scrolls leave of it, on the screen
    Vec2 _corner;                                // on the screen, with zoom
    float _zoomed = 1, _shown = 1;               // with all above: zoom, opacity
    int _total_layer = 0;
    bool _stale = true;
    size_t _drawn_print = 0;
    Vec2 _drawn_size;
    float _drawn_scale = 0;
    std::unique_ptr<Drawing> _drawing;
    mutable int64_t _measured_in = 0;            // the layout in which _measured was found
    mutable Vec2 _measured;
};

struct Stack : Control {
    enum Way { PILE, ROW, COLUMN, GRID } way = PILE;
    int columns = 1;
    Vec2 gap;
    Look look;

    void draw(Canvas& canvas) override;
    Vec2 needs() const override;

protected:
    struct Tracks { std::vector<float> widths, heights; };       // of columns and rows
    Tracks _tracks(const std::vector<Control*>& in) const;
    void _place(Rect room);
    void _lay_out() override;
    size_t _print() const override;
};

struct Scroll : Stack {                          // its content may be higher than itself; follows the focus
    void draw(Canvas& canvas) override;
    Vec2 needs() const override;
    void show(const Control* below);             // rolls until it can be seen

protected:
    void _lay_out() override;
    size_t _print() const override;
    bool _roll(float notches) override;
    bool _grab(Vec2 at) override;
    void _drag(Vec2 at) override;

private:
    friend struct Controls;
    Rect _opening() const;                       // what lies in it is seen there
    float _beyond() const;                       // how far it can roll
    float _rolled = 0, _target = 0, _content = 0;
    int64_t _rolled_in = -1;
    float _grabbed_at = 0, _rolled_before = 0, _pace = 1;        // while the pointer drags
};

struct Label : Control {
    std::string text;
    Font* font = nullptr;                        // null: the first one loaded
    int size = 16, outline = 0;
    Color color, shadow{0, 0, 0, 0}, outline_color{0.04f, 0, 0.06f};
    Vec2 shadow_at{1, 1};
    Align align = Align::LEFT;
    bool wraps = false;

    Label() { stops_pointer = false; }
    void draw(Canvas& canvas) override;
    Vec2 needs() const override;

protected:
    const Font* _font() const;
    void _write(Canvas& canvas, std::string_view line, Rect room, Color in) const;       // upright in the middle
    Vec2 _text_size(std::string_view text) const;
    size_t _print() const override;

private:
    mutable size_t _measured_print = 0;
    mutable Vec2 _measured_size;
};

struct Button : Label {
    Look looks[4];                               // normal, hover, focus, pressed
    std::shared_ptr<Texture> icon;
    Color icon_tint;
    bool off = false;
    std::function<void()> on_press;

    Button() { stops_pointer = can_focus = true; }
    void press();                                // as if somebody did
    void draw(Canvas& canvas) override;
    Vec2 needs() const override;

protected:
    virtual void _pressed() {}                   // before on_press
    virtual float _mark_width() const { return 0; }      // room before the text
    virtual void _draw_mark(Canvas&, Rect, Color) const {}
    const Look& _look() const;
    Rect _room() const;                          // inside the frame
    size_t _print() const override;
    bool _off() const override { return off; }
    bool _key(const Event& event) override;
    bool _grab(Vec2 at) override;
    void _drop(Vec2 at, bool inside) override;

private:
    int64_t _flashes_until = 0;                  // a press by key is too short to be seen
};

struct Check : Button {
    bool on = false;
    std::function<void(bool)> on_change;

protected:
    void _pressed() override;
    float _mark_width() const override;
    void _draw_mark(Canvas& canvas, Rect room, Color in) const override;
    size_t _print() const override;
};

// One of a list. A press takes the next one, one on its left end or the left key the one before.
struct Choice : Button {
    std::vector<std::string> list;
    std::vector<bool> closed;                    // by place in the list: can't be chosen
    int at = 0;
    std::function<void(int)> on_change;

    Choice() { align = Align::CENTER; }
    void draw(Canvas& canvas) override;
    Vec2 needs() const override;

protected:
    void _go(int way);
    void _pressed() override { _go(1); }
    size_t _print() const override;
    bool _key(const Event& event) override;
    void _drop(Vec2 at, bool inside) override;
};

struct Slider : Control {
    float low = 0, high = 1, step = 0, value = 0;        // step 0: any value
    bool off = false;
    Color color;                                 // of the part below the value
    std::function<void(float)> on_change;

    Slider() { can_focus = true; }
    void draw(Canvas& canvas) override;
    Vec2 needs() const override { return {80, 22}; }

protected:
    void _change(float to);
    size_t _print() const override;
    bool _off() const override { return off; }
    bool _key(const Event& event) override;
    bool _grab(Vec2 at) override;
    void _drag(Vec2 at) override;
};

struct Bar : Control {
    float value = 0;                             // 0 to 1
    Look back, fill;
    Bar() { stops_pointer = false; }
    void draw(Canvas& canvas) override;

protected:
    size_t _print() const override;
};

struct Field : Label {                           // a line to type into
    Look look, focus_look;
    std::string hint;
    int most = 0;                                // letters; 0: any number
    bool fixed = false;                          // can be read only
    std::function<void()> on_enter;

    Field() { stops_pointer = can_focus = true; }
    void draw(Canvas& canvas) override;
    Vec2 needs() const override;

protected:
    size_t _print() const override;
    bool _key(const Event& event) override;
    bool _grab(Vec2 at) override;

private:
    size_t _caret = std::string::npos;           // in bytes; npos: the end
    size_t _first_shown() const;
};

struct Picture : Control {
    std::shared_ptr<Texture> picture;
    enum Fit { FILL, COVER, WHOLE } fit = WHOLE; // stretched; cut at the sides; with free sides
    Color tint;
    Picture() { stops_pointer = false; }
    void draw(Canvas& canvas) override;

protected:
    size_t _print() const override;
};
