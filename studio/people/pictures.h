#pragma once
#include "studio/people/person.h"

// A part as triangles, and where its points lie in the pictures.
struct Skinned {
    const Part* part;
    Form form;
    std::vector<Vec4> tangents;
    std::vector<Vec2> uv, cloth;         // in the picture; on the bolt of cloth, 0.7 m a unit
    std::vector<int> chart;
    std::vector<float> light;            // 0 to 1: how much of the sky reaches the point
};

struct Sheet {
    std::string colors, normals;         // files
    std::vector<int> owner;              // the chart of every pixel, 0 between them
    int size = 0;
};

// Unwraps the shapes and paints their pictures: one sheet for the body, a second one for the hair.
std::vector<Sheet> painted(const Person& person, std::vector<Skinned>& shapes);
