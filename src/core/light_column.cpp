#include "core/light_column.h"

#include "platform/image.h"

std::unique_ptr<Visual> light_column(Color color, float radius, float height) {
    static const auto fading = [] {
        constexpr int TALL = 64;
        Image picture(4, TALL);
        for (int y = 0; y < TALL; ++y) {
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
