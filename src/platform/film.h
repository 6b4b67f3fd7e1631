#pragma once
#include "platform/control.h"

// A silent moving picture, Ogg Theora. `picture` always shows the frame that is due, so a `material` works as on a still.
struct Film : Picture {
    bool loops = true, playing = true;
    bool open(std::string_view path);            // false, and a warning, when there is nothing to see; shows the first frame

    Film();
    ~Film() override;

protected:
    void _enlist() override, _delist() override;

private:
    friend struct Projector;
    class Reel;                                  // film.cpp
    std::unique_ptr<Reel> _reel;
    double _at = 0;                              // s into the film
};
