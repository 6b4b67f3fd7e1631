#pragma once
#include "platform/control.h"

class Voice;

// The menu's own songs, one after another, and the tag in the corner that names the one playing.
class MenuMusic : public Stack {
public:
    MenuMusic();
    void _music_start();                         // not in pictures
    void play_on();                              // while the game loads, too, which then owns and ends the song

private:
    void _music_play();

    Label* _line = nullptr;
    Handle<Voice> _voice;
    size_t _track = 0;
};
