#pragma once
#include "platform/control.h"

#include <vector>

// The screen as a whole: which controls there are, where they lie, and who has focus and pointer.
// Only control, its focus and its painter know this.
struct Controls {
    // control.cpp
    static std::vector<Control*> all;            // in the scene, in no order
    static std::vector<Control*> shown;          // in drawing order, as last laid out
    static int64_t layout;                       // number of the running layout; 0 between two
    static void place(Control& control, Rect cell);
    static void take_after_parent(Control& control);
    static Vec2 wanted(const Control& control);
    static void draw(Control& control, float pixels_per_unit);
    static bool lower(const Control* a, const Control* b) { return a->_total_layer < b->_total_layer; }
    static bool void_drawing(const Control& control);             // never drawn, or its letters are gone

    // control_focus.cpp
    static Handle<Control> focus, pointed, grabbed;
    static bool reachable(const Control* control);                // can take the focus, and no overlay lies above it
    static void set_focus(Control* to);
    static void follow_focus();                  // Scrolls roll to it; when it is gone, it returns to where it was before
    static void heed_pad();
    static Control* at(Vec2 point);              // the topmost that stops the pointer there

    // For the painter
    static const Drawing* drawing(const Control& c) { return c._drawing.get(); }
    static Vec2 corner(const Control& c) { return c._corner; }
    static float zoomed(const Control& c) { return c._zoomed; }
    static float opacity(const Control& c) { return c._shown; }
    static Rect cut(const Control& c) { return c._cut; }

    static bool key(Control& c, const Event& event) { return c._key(event); }
    static bool roll(Control& c, float notches) { return c._roll(notches); }
    static bool grab(Control& c, Vec2 at) { return c._grab(at); }
    static void drag(Control& c, Vec2 at) { c._drag(at); }
    static void drop(Control& c, Vec2 at, bool inside) { c._drop(at, inside); }
    static bool off(const Control& c) { return c._off() || !c.runs_now(); }      // a pause switches them off unseen
};
