#pragma once
#include "frontend/title_look.h"

#include <string>

struct Film;

// Calvessa at dusk, behind the title menu. With the menu effects on it lives: a film of the same view, and an effect that
// moves its water and its lights. Without its pictures there is still an evening sky.
class TitlePicture : public Control {
public:
    static bool bg_is_tall(Vec2 screen);
    static std::string bg_still_path(Vec2 screen);
    static bool _menu_fx_on();                   // the setting, unless the command line says no

    TitlePicture();
    void entered() override;
    void step(float dt) override;
    void draw(Canvas& canvas) override;
    void _apply_menu_fx();                       // after the setting may have changed

private:
    void _fit_keyart();                          // the still for the screen's shape
    void _bg_loop_try(), _stop_film();

    Picture* _still = nullptr;
    Film* _film = nullptr;
    title::Sparkles* _sparkles = nullptr;
    std::shared_ptr<Material> _effect;
    bool _tall = false, _waits = false;          // for a film that may still be on its way
    float _next_try = 0;                         // s
};
