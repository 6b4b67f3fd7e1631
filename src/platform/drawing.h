#pragma once
#include "platform/image.h"

#include <cstdint>
#include <memory>
#include <vector>

// What a Canvas drew, ready for the graphics card: triangles in real pixels, counted from the control's corner.
// It is kept until the control is drawn anew. Only canvas, control and their painter know it.
struct Drawing {
    struct Vertex {
        Vec2 at, uv;                             // uv of glyphs and plain colour: texels of the glyph picture
        uint32_t color = 0;                      // red in the lowest byte
    };
    struct Run {                                 // triangles that share a picture
        std::shared_ptr<const Texture> picture;  // null: the glyph picture, which also holds a white spot
        bool plain = false;                      // colour alone: large areas are far cheaper without a picture
        uint32_t first = 0, count = 0;           // of the indices
    };
    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Run> runs;
    int glyphs_age = -1;                         // glyphs::age() when it was drawn

    void clear() {
        vertices.clear();
        indices.clear();
        runs.clear();
    }
};
