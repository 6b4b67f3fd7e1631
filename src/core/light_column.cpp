#include "core/light_column.h"

#include "platform/camera.h"
#include "platform/image.h"

#include <algorithm>

namespace {

constexpr float SHAFT = 45, THICK = 0.8f, BRIGHT = 0.8f;         // m: its height and radius; its light
constexpr float GONE = 8, WHOLE = 80;            // m from the eye
constexpr float RIM = 0.2f;                      // m: the solid ring at its foot, for bright ground at noon
constexpr float INSIDE = 0.2f, CLEARS = 16;      // of its light, for an eye within the column; m round it in which that comes back

struct Shaft : Node {
    Material* column = nullptr;
    float radius = 0, light = 0;

    void step(float) override {
        const Camera* const eye = Camera::current();
        const float far = eye ? length(level(eye->world_place().origin - world_place().origin)) : WHOLE;
        const float wide = std::clamp((far - GONE) / (WHOLE - GONE), 0.01f, 1.0f);
        scale = {wide, far > GONE ? 1 : 0.01f, wide};
        column->color.a = light * std::clamp((far - radius) / CLEARS, INSIDE, 1.0f);         // who stands in it still sees the street
    }
};

}  // namespace

std::unique_ptr<Visual> light_column(Color color, float radius, float height) {
    static const auto fading = [] {
        constexpr int TALL = 64;
        Image picture(4, TALL);
        for (int y = 1; y + 1 < TALL; ++y) {                           // its ends stay empty: they meet where the picture repeats
            const float up = 1 - float(y) / (TALL - 1);                // of its height
            picture.fill({{0, float(y)}, {4, 1}}, {1, 1, 1, up < 0.25f ? lerp(1.0f, 0.55f, up * 4) : lerp(0.55f, 0.0f, (up - 0.25f) / 0.75f)});
        }
        return texture(picture);
    }();
    auto column = std::make_unique<Visual>();
    column->mesh = Mesh::tube(radius, radius, height, 32, false);
    column->material = std::make_shared<Material>();
    column->material->color = color;
    column->material->picture = fading;
    column->material->unlit = column->material->both_sides = true;
    column->material->way = Material::ADD;
    column->shadow = Visual::NONE;
    return column;
}

std::unique_ptr<Visual> light_mark(Color color, float radius, float height) {
    auto mark = light_column(color, radius, height);
    Visual* const rim = mark->add<Visual>("Rim");
    rim->mesh = Mesh::tube(1, 1, RIM, 48, false);
    rim->material = std::make_shared<Material>();
    rim->material->color = {color.r, color.g, color.b};
    rim->material->unlit = rim->material->both_sides = true;
    rim->shadow = Visual::NONE;
    rim->position.y = (RIM - height) / 2 + 0.03f;
    ring(*mark, radius);
    Shaft* const shaft = mark->add<Shaft>("Shaft");
    shaft->column = mark->material.get(), shaft->radius = radius, shaft->light = color.a;
    shaft->position.y = (SHAFT - height) / 2;
    shaft->add(light_column({color.r, color.g, color.b, BRIGHT}, THICK, SHAFT));
    return mark;
}

void ring(Visual& mark, float radius) {
    Node* const rim = mark.child("Rim");
    rim->visible = radius > 0;
    rim->scale = {std::max(radius, 0.01f), 1, std::max(radius, 0.01f)};
}
