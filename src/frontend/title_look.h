#pragma once
#include "platform/control.h"

struct Texture;

// What the title menu is made of, beside UiKit: entries, the neon line, the description card, the shades over the living
// picture, hero cards. All are made without a parent.
namespace title {

void style(Button& entry, Color accent, bool centred = false);           // four frames, narrow capitals, and it swells under the pointer
std::unique_ptr<Button> entry(std::string_view text, bool primary, Color accent);
std::unique_ptr<Control> logo(Vec2 screen, bool centred = false);
std::unique_ptr<Control> neon_rule(float width);
std::unique_ptr<Stack> card(std::string_view head, std::string_view body, Vec2 screen);
std::unique_ptr<Stack> badge();                  // "$TOLV, coming soon"
std::unique_ptr<Stack> now_playing(std::string_view song);

struct Shades : Control {                        // darker behind the entries, at the corners, above and below; with scan lines when `alive`
    bool alive = true;
    void draw(Canvas& canvas) override;
};
struct Sparkles : Control {
    Sparkles();
    void step(float dt) override;
    void draw(Canvas& canvas) override;
private:
    struct Spark { Vec2 at, way; float radius; Color color; };
    Spark _new(bool anywhere) const;
    std::vector<Spark> _sparks;
};

struct HeroCard : Button {                       // a picture that takes the free height, and the name below it
    std::shared_ptr<Texture> picture;
    bool chosen = false;
    void show(bool as_chosen);
    void draw(Canvas& canvas) override;
};

}  // namespace title
