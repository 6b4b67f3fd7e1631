#pragma once
#include "platform/mesh.h"

#include <string>

class Node;
class World;

// Boxes and pictures that wear what houses and street furniture wear: they are lit as those are, and glow when the lamps do.
struct CityPaint {
    enum Pictures { BILLBOARD = 16, BILLBOARDS = 8, TRADE = 40 };    // of assets/tex/signs, by number
    static constexpr int TRADES_ACROSS = 4, TRADES_DOWN = 2;         // signs in one picture of trades

    Surface painted, pictures;

    void box(const Transform& middle, Vec3 size, Color color, float glow = 0);       // 255: a neon tube
    void planks(const Transform& middle, Vec3 size, Color color);                    // a wooden box
    enum Paving { CONCRETE = 1, BRICK = 14 };                        // layers of the shader `facade`
    void floor(const Transform& middle, Vec2 size, Paving paving, Color color);      // level
    void disc(Vec3 middle, float radius, Paving paving, Color color);
    // Right and up reach from its middle to its edges; it is seen from where right goes to the right. uv from its upper left.
    void picture(Vec3 middle, Vec3 right, Vec3 up, int number, float glow, Vec2 from = {0, 0}, Vec2 to = {1, 1});

    std::shared_ptr<Mesh> mesh();                                    // of all that was drawn; then it is empty
    void show(World& world, const std::string& name, float size, float seen);        // in squares of `size`, drawn up to `seen` metres

private:
    void _paved(size_t from, Paving paving, Color color);            // all painted corners from there on
};
