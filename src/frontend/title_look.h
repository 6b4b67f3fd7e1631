#pragma once
#include "platform/control.h"

struct Texture;

// What the title menu is made of, beside UiKit: entries, the neon line, the description card, the shades over the living
// picture, hero cards. All are made without a parent.
namespace title {

float points(float many);                        // in canvas units: what fingers and eyes need is the same on every screen

void style(Button& entry, Color accent, bool centred = false);           // four frames, narrow capitals, and it swells under the pointer
std::unique_ptr<Button> entry(std::string_view text, bool primary, Color accent);
std::unique_ptr<Control> neon_rule(float width);
std::unique_ptr<Stack> card();                   // with a gold edge; it tells what an entry is good for
std::unique_ptr<Stack> badge();                  // "$TOLV, coming soon"

struct Caption : Label {                         // "Calvessa, 1986"
    explicit Caption(int size, bool centred = false);
};
struct Logo : Control {
    bool centred = false;                        // larger then: the login's
    Logo();
    void fit(Vec2 screen);
    void draw(Canvas& canvas) override;
private:
    std::shared_ptr<Texture> _mark;
};

struct Shades : Control {                        // darker behind the entries, at the corners, above and below
    Shades() { stops_pointer = false; }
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
    bool cut_out = false;                        // a figure without a ground: seen whole
    bool chosen = false;
    void show(bool as_chosen);
    void draw(Canvas& canvas) override;
};

}  // namespace title
