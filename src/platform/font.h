#pragma once
#include "platform/visual.h"

// Type on the canvas and in the world.
struct Font { static Font* load(std::string_view path); float width(std::string_view text, int size) const, height(int size) const; };
std::vector<std::string> lines_of(std::string_view text, const Font& font, int size, float width);
std::shared_ptr<Mesh> text_mesh(std::string_view text, const Font& font, int size, float depth, float metres_per_pixel);
class FloatingText : public Visual {             // text in the world
public:
    std::string text;  Font* font = nullptr;  int size = 32, outline = 0;  float metres_per_pixel = 0.005f, width = 0;
    Color color, outline_color{0, 0, 0};  bool turns_to_camera = true, over_everything = false;
};
