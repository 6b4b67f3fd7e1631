#pragma once
#include "frontend/title_look.h"

#include "platform/task.h"

#include <string>
#include <vector>

class MenuMusic; class TitlePicture;

// The title menu, with which a plain start of the program begins: the way into the game, and all that one sets up before.
class Menu : public Control {
public:
    static bool asked_for();                     // by the command line: a plain start, or one of the menu's own pictures

    void entered() override;
    void step(float dt) override;
    bool hear(const Event& event) override;

    void _start(const std::string& id);          // "free" or "br"; first one chooses a character
    void _register_menu_target(Button* button, bool primary = false);            // then it stays large enough for a finger

private:
    // menu.cpp: entries and what they do
    bool _read_options();                        // false: refused
    void _build(), _add_entries();
    void _pick(const std::string& id, Button* entry), _desc(const std::string& id), _tell(std::string_view head, std::string_view body);
    void _char_select(const std::string& mode);
    std::string _wallet_menu_text() const;
    void _cloud_save_hook(), _watch_wallet();
    Task _take_picture();

    Stack *_root = nullptr, *_column = nullptr, *_primaries = nullptr, *_grid = nullptr, *_card = nullptr;
    Label *_caption = nullptr, *_head = nullptr, *_body = nullptr;
    title::Logo* _logo = nullptr;
    TitlePicture* _picture = nullptr;
    MenuMusic* _music = nullptr;
    Button *_first = nullptr, *_wallet_btn = nullptr;
    Handle<Node> help_layer, _char_layer;        // the one page that is open; the choice of a character
    std::string shot_name;                       // of the picture to take; empty: none
    int shot_frames = 30;

    // menu_layout.cpp
    void _menu_reflow();
    struct Target { Handle<Button> button; bool primary; float min_h; };
    std::vector<Target> _targets;
    Vec2 _fitted;                                // for which screen

    // menu_start.cpp: the city loads behind the menu; from here into the game
    void _bg_preload(), _download_bar(), _show_loading(), _new_game(Button* entry);
    float _pre_progress() const;                 // 0 to 1; -1: nothing is loaded ahead
    void _wait_show(const std::string& id), _wait_tick();
    std::vector<std::string> _pre_paths;
    Stack* _dl_box = nullptr;
    Label *_dl_label = nullptr, *_wait_lbl = nullptr;
    Bar *_dl_bar = nullptr, *_wait_bar = nullptr;
    Handle<Node> _wait_layer;
    std::string pending;                         // the mode that starts when its files have come
    bool _erase_armed = false;                   // New Game was pressed once
};
