#pragma once
#include "platform/canvas.h"
#include "platform/material.h"
#include "platform/node.h"

// What menus and the HUD are built of.
struct Look { Color fill{0, 0, 0, 0}, edge{0, 0, 0, 0}, glow{0, 0, 0, 0}; Edges border, inner; float radius = 0, glow_size = 0; };
class Control : public Node { public:
    Rect share{{0, 0}, {1, 1}};                  // of the parent's area; of size 0: a point to hang from
    Edges inset;                                 // and so far inwards
    Vec2 least, stays, pivot{0.5f, 0.5f};        // stays: the corner that stays when it grows, (1, 1) grows left and up
    float zoom = 1, opacity = 1;
    int layer = 0;                               // HUD 2, counters 3, captions 40, touch 60; counts on from the parent's
    bool stops_pointer = true, can_focus = false, fills = false;                 // fills: takes free room in its row or column
    std::shared_ptr<Material> material;          // an effect on what it draws, or on the screen below
    std::function<void(bool)> on_hover, on_focus;
    virtual void draw(Canvas& canvas);  virtual Vec2 needs() const;  Rect area() const;
    void redraw(), focus();                      // redraw: draw() runs once this frame, until then the last drawing stays
};
struct Stack : Control { enum Way { PILE, ROW, COLUMN, GRID } way = PILE; int columns = 1; Vec2 gap; Look look; };
struct Scroll : Stack {};                        // follows the focus
struct Label : Control { std::string text; Font* font = nullptr; int size = 16, outline = 0; Color color, shadow; Align align = Align::LEFT; bool wraps = false; };
struct Button : Label { Look looks[4]; std::shared_ptr<Texture> icon; bool off = false; std::function<void()> on_press; };
struct Check : Button { bool on = false; std::function<void(bool)> on_change; };
struct Choice : Button { std::vector<std::string> list; std::vector<bool> closed; int at = 0; std::function<void(int)> on_change; };
struct Slider : Control { float low = 0, high = 1, step = 0, value = 0; bool off = false; std::function<void(float)> on_change; };
struct Bar : Control { float value = 0; Look back, fill; };
struct Field : Label { std::string hint; int most = 0; bool fixed = false; std::function<void()> on_enter; };
struct Picture : Control { std::shared_ptr<Texture> picture; enum Fit { FILL, COVER, WHOLE } fit = WHOLE; Color tint; };
