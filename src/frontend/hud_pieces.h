#pragma once
#include "frontend/hud_pen.h"

#include <string>
#include <vector>

struct Texture;

// The HUD piece by piece. Each takes what it shows and draws it; what the game looks like at that moment is Hud's business.
namespace hud {

struct State {                                   // of the player, for the corner above right
    const Texture* weapon = nullptr;             // its icon
    std::string rounds, weapon_name, clock;      // rounds: "17-85"; empty for what has none
    float health = 100, armor = 0;
    float health_was = 100, armor_was = 0;       // a hit's bite shows pale for a moment, then runs out
    int cash = 0, wanted = 0;
    bool campaign = true, chased = false;        // chased: police are there
    float name_left = 0;                         // s
    std::vector<std::string> pace;               // "Graphics: High  •  60 FPS": small, below all the others
};
void state(const HudPen& pen, const State& of, float top = 28);
void weapon_box(const HudPen& pen, Rect box, const Texture* weapon, std::string_view rounds);

void speed(const HudPen& pen, float kmh, float condition, float right = 30);     // right: units kept free beside it

struct Note { std::string text; float left = 4, age = 0; };       // s
void notes(const HudPen& pen, const std::vector<Note>& notes, float top, float right);    // right: what lies beyond is taken; long ones take a second line
void objective(const HudPen& pen, std::string_view text, float above = 46, Edges taken = {});     // taken: beside it
void banner(const HudPen& pen, std::string_view text, float left, float age, float bar = 0);
float film_bars(const HudPen& pen, float part = 1);          // below all the others; how far down the upper one reaches, in units
void caption(const HudPen& pen, std::string_view speaker, std::string_view line, Edges taken);            // between them
constexpr float PROMPT_AT = 0.67f, PROMPT_LOW = 0.862f;      // part of the screen's height, to its middle; low: out of the view
void prompt(const HudPen& pen, std::string_view text, float at = PROMPT_AT);
void help_hint(const HudPen& pen);
void help(const HudPen& pen);                    // all the controls, over everything
void swimming(const HudPen& pen, float left, float breath);          // s
void tank_sight(const HudPen& pen, Vec2 at, float ready, int metres);       // ready: 0 to 1, loaded
void click_hint(const HudPen& pen, std::string_view text, bool large);
void finds(const HudPen& pen, std::string_view text, float above = 279);

struct Contact { std::string name; int metres = -1; };       // -1: nobody answers
void phone(const HudPen& pen, const std::vector<Contact>& contacts, int called, bool touch, float top = 20);
float phone_width(const HudPen& pen);            // with its margin

struct Pill { std::string_view label; std::string value; Color color; };
void pills(const HudPen& pen, const std::vector<Pill>& pills);
struct Fallen { std::string text; float left = 6; Color color; };
void feed(const HudPen& pen, const std::vector<Fallen>& lines);
void outside(const HudPen& pen, int harm, int metres, float t);

}  // namespace hud
