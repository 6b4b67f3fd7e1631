/*
 * Works out which ground has to stay open at the starts and clears the city plan's small street
 * furniture from it. One function lays four race courses merely to read where they begin, and adds
 * squares at the district labels and by the player's start. The other takes that list once and
 * erases the props of certain kinds whose point lies on any of it; other kinds stay.
 */
#include "dressing/starts.h"

#include "activities/race_course.h"
#include "city/world.h"

#include <algorithm>

std::vector<Dresser::Foot> starts::ground(World& world) {
    constexpr float GRID = 18, RUN = 60, PIECE = 5, BESIDE = 6;      // m: around the start; from there on; of the way; at its sides
    constexpr float MARK = 10;                   // m
    std::vector<Dresser::Foot> all;
    for (int k = 0; k < 4; ++k) {
        RaceCourse course;
        if (!course.lay(world, k)) continue;
        const auto& [start, across] = course.slots[0];
        const float heading = course.heading_at(start);
        all.push_back({xz(course.pos), heading, {GRID, GRID}});
        // Twelve pieces, each 10 m long but only 5 m further on than the last, so they overlap and
        // leave no gap where the way bends.
        for (float on = 0; on < RUN; on += PIECE) {
            const int point = course.at(course.lcum[size_t(start)] + on);
            const float way = course.heading_at(point);
            all.push_back({course.lane[size_t(point)] - xz(C::right(way)) * (across / 2), way, {across + 2 * BESIDE, 2 * PIECE}});
        }
    }
    const auto mark = [&](Vec3 at) { all.push_back({xz(at), 0, {MARK, MARK}}); };
    for (const auto& [district, middle] : world.district_labels) mark(world.free_ground({middle.x, 0, middle.y}, 40, true));
    mark(world.free_ground(world.start_pos + Vec3{9, 0, 6}, 12));        // the first one
    return all;
}

void starts::clear(World& world) {
    constexpr std::string_view GOES[] = {"Bin", "Planter", "Rack", "Hydrant", "Bollard"};
    const std::vector<Dresser::Foot> free = ground(world);
    std::erase_if(world.L.props, [&](const Layout::Prop& prop) {
        return std::find(std::begin(GOES), std::end(GOES), prop.kind) != std::end(GOES) &&
               std::any_of(free.begin(), free.end(), [&](const Dresser::Foot& foot) { return foot.covers(prop.p); });
    });
}
