#pragma once
#include "studio/gltf.h"

// Hard things out of plates and turned rods, as a gunsmith makes them. Everything is drawn from the side: an outline runs
// through points {z, y}; z is forward, y up, and the plate lies across x.
class Forge {
public:
    // `half`: half the thickness; `bevel`: how much of the edge is taken off. `x`: middle of the plate.
    Forge& plate(const std::vector<Vec2>& outline, float half, Color color, float bevel = 0.0012f, float x = 0);
    Forge& block(Vec3 low, Vec3 high, Color color, float bevel = 0.0010f);
    // A rod along z or, with `up`, along y; rings {place, radius} from back to front. `at`: its axis.
    Forge& rod(Vec3 at, const std::vector<Vec2>& rings, Color color, int sides = 16, bool up = false);
    Forge& tube(Vec3 from, Vec3 to, float radius, Color color, int sides = 8);

    void turn(Quat by, Vec3 around = {});                // all that was made so far
    void into(gltf::Surface& surface) const;             // adds it, with pictures tiling every 10 cm

private:
    struct Corner { Vec3 at, normal; Color color; };
    std::vector<Corner> _corners;                        // three for a triangle

    void _face(Vec3 a, Vec3 b, Vec3 c, Color color);
    void _quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Color color);
    void _smooth(const Corner& a, const Corner& b, const Corner& c);
};

// Worn steel that tiles, about half as bright as it shall look: the game lights guns up.
std::string gun_metal(int size);                         // the bytes of a PNG
