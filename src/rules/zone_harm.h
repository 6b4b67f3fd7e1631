#pragma once
#include <string_view>

// How much of a bullet's harm counts, by where it meets a body. Zones that a table leaves out: all of it.
struct ZoneHarm { std::string_view zone; float factor; };
inline constexpr ZoneHarm ZONE_DMG[] = {{"head", 5}, {"neck", 1.8f}, {"arm", 0.65f}, {"leg", 0.75f}};          // people
inline constexpr ZoneHarm PZONE[] = {{"head", 1.8f}, {"neck", 1.4f}, {"arm", 0.7f}, {"leg", 0.75f}};           // the player

template <size_t N> constexpr float harm_at(const ZoneHarm (&table)[N], std::string_view zone) {
    for (const ZoneHarm& row : table)
        if (row.zone == zone) return row.factor;
    return 1;
}
