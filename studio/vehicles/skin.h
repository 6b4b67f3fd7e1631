#pragma once
#include "studio/vehicles/form.h"

#include <array>

// The surface of a form as triangles. Outlines divide it into zones, to the millimetre, and then it is thinned out:
// the borders of the zones keep their lines, and the triangles go where the surface bends.
struct Skin {
    struct Face { std::array<int, 3> corners; int zone = -1; };
    std::vector<Vec3> points;
    std::vector<Face> faces;

    Skin() = default;
    Skin(const Form& form, Box room, float cell);              // `room` must hold the whole surface

    void cut(const Form& where, int zone, const Form& form);   // gives what lies inside `where` to the zone, if it is free yet
    void drop(int zone);
    // `off`: m that a face may leave the true surface by; `longest`: m of the longest edge it may make. What a zone
    // needs less of stands in `care`, zone by zone.
    struct Care { float longest; bool hidden = false; };       // hidden: six times as coarse, and of any length
    void thin_out(float off, float longest, const std::vector<Care>& care = {});
    // Spreads the points on flat places evenly, and turns edges the shorter way: after that more can go.
    void even_out(const Form& form);

private:
    std::vector<char> _on_line;                                // points that an outline runs through
};

Vec3 slope(const Form& form, Vec3 p, float reach = 0.0006f);   // points out of the form, length 1 where it measures true
