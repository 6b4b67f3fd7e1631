#pragma once
#include "frontend/title_look.h"

#include "platform/config.h"

#include <functional>

class Menu;

// Before the first menu of a run: one may leave a name, or sign in with a wallet. Everybody gets in.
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

    void _add_wallet(const std::function<Button*(const char*, bool, Color, std::function<void()>)>& button);
    void _wallet_is(const std::string& address, const std::string& shown, const std::string& chain), _show_wallet(bool signed_in);
    void _watch_wallet();
    Button *_connect = nullptr, *_disconnect = nullptr;
    Label* _note = nullptr;
    std::string _wallet;                         // the address last seen; empty: nobody is signed in
    Config _profile;                             // as it was when the login opened, and what has been changed since

    Stack* _column = nullptr;
    title::Logo* _logo = nullptr;
    Field* _name = nullptr;
    Handle<Control> _below;
    Handle<Button> _first;
    Vec2 _fitted;
};
