#pragma once
#include "platform/node.h"
#include "platform/task.h"

class Game;
class LoadingScreen;
class Voice;

// How a game begins: everything in the order in which it needs each other, behind the loading screen. Its work done, it is
// gone.
class StartUp : public Node {
public:
    explicit StartUp(Game& game) : game(game) {}
    void entered() override { _run(); }

private:
    Task _run();
    bool _read_options();              // false: refused, and the program ends
    Task _take_loading_screen();       // --loadshot=
    Task _await_content();
    Voice* _play_loading_music();      // null: none
    static void _fade_out(Voice* music);
    void _light_up();
    Task _build_world();
    void _people_it();
    void _give_him_something_to_do();
    void _count_materials();           // --matcount
    Task _warm_up();                   // warm_up.cpp
    void _rehearse();

    void _load_set(float fraction);    // of the loading bar, which never goes back
    void _sub(const char* name);       // tells how long the step since the last one took

    Game& game;
    Handle<LoadingScreen> _load_bar;   // none in captures
    std::vector<Handle<Node>> _models; // people who only show their clothes
    int64_t _phase_began = 0, _start_began = 0;          // us
};
