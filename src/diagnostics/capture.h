#pragma once
#include "platform/task.h"

#include <string>
#include <vector>

class Camera;
class Game;
class Image;

// Unattended pictures of the running game: --shot=NAME stages a view, lets some frames pass, saves it and ends the program.
class Capture : public Node {
public:
    explicit Capture(Game& game);
    bool read(const std::string& name);
    void step(float dt) override;

private:
    void _set_up(), _mode_shot_setup();
    void _look_from(const std::string& view), _look_at_coast(std::vector<float> at);
    bool _takes_itself() const;
    Task _take_looks(), _take_pause(), _save_shot(std::string file, bool last);
    void _save(const Image& picture, const std::string& file, bool last) const;          // last: the program ends
    void _tell_cost() const;

    Game& game;
    std::string _name, _at, _outdir;
    int _last = 40, _n = 0;                      // frames: this one is saved, then the program ends; so many have passed
    std::vector<int> _extra;                     // saved on the way
    Handle<Camera> _eye;
};
