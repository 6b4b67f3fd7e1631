#pragma once
#include "frontend/title_look.h"

class Menu;

// Before the first menu of a run: one may leave a name. Everybody gets in.
class Login : public Control {
public:
    static inline bool done = false;             // in this run

    // Hides `below` until somebody has entered; then `first` has the focus.
    static void open(Menu* menu, Control* below, Button* first);

    void step(float dt) override;
    void draw(Canvas& canvas) override;

private:
    void _build(Menu* menu);
    void _fit();
    void _enter(const std::string& name);

    Stack* _column = nullptr;
    title::Logo* _logo = nullptr;
    Field* _name = nullptr;
    Handle<Control> _below;
    Handle<Button> _first;
    Vec2 _fitted;
};
