/*
 * Finds how a lot's house is built, coloured and entered. A family name picks its builder from one
 * table, and notes_of runs that builder on a scratch model, so that only the notes it fills are
 * kept. The trim and neon colours are computed from the lot and its district alone, so that a lot
 * gets the same ones at each call.
 */
#include "studio/city/house.h"

#include "studio/city/families.h"
#include "studio/city/mason.h"

#include <algorithm>
#include <map>

const std::vector<std::string> HOUSE_SOURCES = {
    "studio/city/plan/plan.json", "studio/city/plan.cpp", "studio/city/cells.cpp", "studio/city/house.cpp", "studio/city/shops.cpp",
    "studio/city/mason.cpp", "studio/city/shaper.cpp", "studio/city/lettering.cpp", "studio/city/town_houses.cpp", "studio/city/deco_hotel.cpp",
    "studio/city/motel.cpp", "studio/city/shop_fronts.cpp", "studio/city/shop_row.cpp", "studio/city/night_life.cpp", "studio/city/small_houses.cpp", "studio/city/towers.cpp",
    "studio/city/halls.cpp", "studio/city/public_buildings.cpp", "studio/city/around_the_start.cpp",
};

Color trim_of(const Lot& lot) {
    // The plain mean of the three channels decides: a wall of 0.9, 0.6, 0.6 has 0.7 and moves 70%
    // of the way to warm white, so its red becomes 0.97. Walls at 0.45 or below go towards pale
    // lilac.
    const float light = (lot.wall.r + lot.wall.g + lot.wall.b) / 3;
    return lerp(lot.wall, light > 0.45f ? Color{1, 0.98f, 0.94f} : Color{0.86f, 0.80f, 0.92f}, 0.7f);
}

Color neon_of(const Lot& lot) {
    const std::vector<Color>& all = plan().district(lot.district).neon;
    // The remainder keeps neighbours in number apart: with four colours, lot 217 takes index 1.
    // The district needs at least one neon colour, or this divides by zero.
    return all[size_t(lot.number) % all.size()];
}

Builder builder_of(const std::string& family) {
    static const std::map<std::string, Builder> BUILDERS = {
        {"town_shop", town_shop}, {"narrow_shop", narrow_shop}, {"town_wide", town_wide}, {"apartment", apartment},
        {"deco_hotel", deco_hotel}, {"motel", motel}, {"shop_row", shop_row}, {"diner", diner}, {"club", club},
        {"house_1", bungalow}, {"house_2", porch_house}, {"house_3", cube_house}, {"house_4", villa},
        {"tower", tower}, {"office", office}, {"warehouse", warehouse}, {"sound_stage", sound_stage}, {"hangar", hangar},
        {"barracks", barracks}, {"control_tower", control_tower}, {"garage", garage}, {"police_station", police_station},
        {"fire_station", fire_station}, {"hospital", hospital}, {"seaview_hotel", seaview_hotel}, {"beach_club", beach_club}, {"kiosk", kiosk},
    };
    // A family that is not in the table throws here, so callers get no null builder.
    return BUILDERS.at(family);
}

HouseNotes notes_of(const Lot& lot) {
    HouseNotes notes;
    gltf::Model nobody_sees_it;
    Mason mason(nobody_sees_it, lot.model(), lot, notes);
    builder_of(lot.family)(mason, false);
    for (const Shop& shop : shops_in(lot)) notes.doors.push_back({{shop.x, lot.depth / 2}, {0, 1}});
    constexpr float FRONT_OF_A_DOOR = 13;            // m
    // Only a house without any door so far gets these: 30 m of front give two, at -7.5 and 7.5 m;
    // less than 13 m still gives one, in the middle.
    const int doors = notes.doors.empty() ? std::max(1, int(lot.width / FRONT_OF_A_DOOR)) : 0;
    for (int k = 0; k < doors; ++k)
        notes.doors.push_back({{-lot.width / 2 + (float(k) + 0.5f) * lot.width / float(doors), lot.depth / 2}, {0, 1}});
    return notes;
}
