#pragma once
#include "frontend/hud_pieces.h"

#include "platform/control.h"

#include <map>
#include <memory>

class Game;

// What lies over the picture while one plays. It knows what is shown; how that looks stands in hud_pieces.cpp and hud_map.cpp.
// Whoever has something to tell calls note() or banner(); the rest it reads from the game for every picture.
class Hud : public Control {
public:
    static std::string_view name_of(std::string_view weapon);            // "uzi" is the "Micro SMG"

    Hud* setup(Game* game);
    void note(std::string_view text, float seconds = 4);                 // the oldest of four makes room
    void banner(std::string_view text, float seconds = 3.5f);            // takes the place of the last one
    void hit_marker(bool killed, bool head = false);
    void flash_weapon();
    void toggle_help();                          // the controls beside the running game

    std::vector<hud::Note> notes;                // the oldest first
    std::string big;                             // the banner
    std::string mission;                         // the objective; empty hides it

    void step(float dt) override;
    void draw(Canvas& canvas) override;

private:
    void _draw_state(const HudPen& pen) const, _draw_map(const HudPen& pen) const;
    void _draw_crosshair(const HudPen& pen) const, _draw_hit(const HudPen& pen) const;

    Game* _game = nullptr;
    std::map<std::string_view, std::shared_ptr<Texture>> _icons;         // by weapon
    std::shared_ptr<Texture> _city;              // from above
    float _big_t = 0, _weapon_flash = 0, _hit_t = 0;                     // s left
    float _big_age = 0, _health_was = 100, _armor_was = 100;
    bool _hit_kill = false, _hit_head = false;
};
