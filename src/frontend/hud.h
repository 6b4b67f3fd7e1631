#pragma once
#include "frontend/hud_pieces.h"
#include "rules/mission_route.h"

#include "platform/control.h"

#include <map>
#include <memory>

class Car;
class Game;

// What lies over the picture while one plays. It knows what is shown; how that looks stands in hud_pieces.cpp and hud_map.cpp.
// Whoever has something to tell calls note() or banner(); the rest it reads from the game for every picture.
class Hud : public Control {
public:
    static std::string_view name_of(std::string_view weapon);            // "uzi" is the "Micro SMG"

    Hud* setup(Game* game);
    void note(std::string_view text, float seconds = 4);                 // the oldest of four makes room
    void banner(std::string_view text, float seconds = 3.5f);            // takes the place of the last one
    void cut();                                  // he is elsewhere: the picture comes up from black, below the banner
    void hit_marker(bool killed, bool head = false);
    void flash_weapon();
    Edges taken(const HudPen& pen) const;        // how wide the lower left and right are in use: by map or stick, by phone or speed

    std::vector<hud::Note> notes;                // the oldest first
    std::string big;                             // the banner
    std::string shown_banner() const { return _big_t > 0 ? big : ""; }
    std::string mission;                         // the objective; empty hides it
    bool show_help = false;
    bool film = false;                           // somebody speaks, between black bars
    MissionRoute gps;                            // the gold line on the map

    void step(float dt) override;
    void draw(Canvas& canvas) override;
    bool hear_first(const Event& event) override;

private:
    void _draw_state(const HudPen& pen, float below) const, _draw_map(const HudPen& pen);
    void _draw_crosshair(const HudPen& pen) const, _draw_hit(const HudPen& pen) const;
    void _draw_help(const HudPen& pen), _draw_tank_sight(const HudPen& pen, const Car& tank) const;
    std::vector<std::string> _pace() const;

    Game* _game = nullptr;
    std::map<std::string_view, std::shared_ptr<Texture>> _icons;         // by weapon
    std::shared_ptr<Texture> _city;              // from above
    float _big_t = 0, _weapon_flash = 0, _hit_t = 0, _dark_t = 0;        // s left
    float _film = 0;                             // the bars: 0 to 1, fully there
    float _big_age = 0, _health_was = 0, _armor_was = 0;
    bool _hit_kill = false, _hit_head = false;
    float _corner = 0;                           // units that a mode's list takes above health and weapon
    float _fps = 60;
    bool _had_cap = false;                       // the mouse was the game's at least once
    double _last_in = 0;                         // s on the true clock: the last key or button
};
