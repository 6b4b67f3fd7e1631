#pragma once
#include "platform/control.h"

#include <string>
#include <string_view>
#include <vector>

class Game;

// What lies over the picture while one plays: notes, the banner, the crosshair, whom a shot has hit, the weapon's name.
// Whoever has something to tell calls note() or banner(); the rest it reads from the game for every picture.
class Hud : public Control {
public:
    static std::string_view name_of(std::string_view weapon);            // "uzi" is the "Micro SMG"

    Hud* setup(Game* game);
    void note(std::string_view text, float seconds = 4);                 // the oldest of four makes room
    void banner(std::string_view text, float seconds = 3.5f);            // takes the place of the last one
    void hit_marker(bool killed, bool head = false);
    void flash_weapon();

    struct Note { std::string text; float left = 0; };
    std::vector<Note> notes;                     // the oldest first
    std::string big;                             // the banner

    void step(float dt) override;
    void draw(Canvas& canvas) override;

private:
    void _txt(Canvas& canvas, Vec2 at, std::string_view text, int size, Color color, Align align = Align::LEFT, float width = 0) const;
    void _draw_crosshair(Canvas& canvas, Vec2 middle, float s) const, _draw_hit(Canvas& canvas, Vec2 middle, float s) const;
    void _draw_notes(Canvas& canvas, float s) const;

    Game* _game = nullptr;
    Font* _font = nullptr;
    float _big_t = 0, _weapon_flash = 0, _hit_t = 0;                     // s left
    bool _hit_kill = false, _hit_head = false;
};
