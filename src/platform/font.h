#pragma once
#include "platform/visual.h"

// Type on the canvas and in the world. UTF-8, left to right, with kerning; sizes in canvas units.
struct Font {
    static Font* load(std::string_view path);    // never null: without the file every letter is a box
    static Font* first();                        // the one loaded first; null before that
    float width(std::string_view text, int size) const;
    float height(int size) const;                // of a line
    float rise(int size) const;                  // from the top of a line down to its baseline
    const std::string& path() const;             // of its file

    struct Face;                                 // font.cpp
    std::shared_ptr<Face> face;
};

// Words stay whole unless one alone is too long. "\n" always ends a line.
std::vector<std::string> lines_of(std::string_view text, const Font& font, int size, float width);

// Letters as one solid form around the middle of the text, read from +z.
std::shared_ptr<Mesh> text_mesh(std::string_view text, const Font& font, int size, float depth, float metres_per_pixel);

// Text in the world.
class FloatingText : public Visual {
public:
    std::string text;
    Font* font = nullptr;
    int size = 32, outline = 0;
    float metres_per_pixel = 0.005f, width = 0;  // width: wraps there, in pixels of the font; 0: never
    Color color, outline_color{0, 0, 0};         // above 1 it glows
    bool turns_to_camera = true, over_everything = false;

    void entered() override;
    void step(float dt) override;

private:
    void _write();
    std::string _written;                        // what its picture shows
};
