#pragma once
#include "platform/task.h"

#include <string>

class Car; class Game; class Image; class Mixer;

// Takes what lives behind the title menu: a still and a film that closes without a seam, wide or tall as the window is.
//   tolvgame --headless --title --film=24 --size=1920x1080
class TitleFilm : public Node {
public:
    explicit TitleFilm(Game& game) : game(game) {}
    bool read(const std::string& value) const { return value.empty(); }
    void entered() override;

private:
    Task _take();
    void _set_stage();
    bool _save_still(const Image& seen) const;
    void _pose(int frame);

    Game& game;
    bool _tall = false;
    Handle<Mixer> _hero;
    Handle<Car> _car;
};
