#pragma once
#include <string>
#include <string_view>

// Whom one can play. The row is the value of the setting `character`.
struct Character {
    std::string_view kind, name;
    float height;                  // m
    std::string_view description;
};

inline constexpr Character CHARACTERS[] = {
    {"tb_tolv",   "RAY",    1.8f,    "Hawaiian shirt, leather vest, hockey mask. The original."},
    {"tb_swat",   "SWAT",   1.82f,   "Ex-SWAT pointman in full tactical kit."},
    {"tb_dre",    "DRE",    1.8f,    "Street-smart hustler from the north side. Cap and cans."},
    {"tb_boss",   "SAL",    1.8f,    "Pink linen shirt, straw hat, cigar. Runs the docks and never hurries."},
    {"tb_nico",   "NICO",   1.8167f, "Hawaiian shirt, gold chain, penny loafers. Shoreline Drive smooth talker."},
    {"tb_roxy",   "ROXY",   1.7178f, "Big dark hair, hot-pink crop tee, acid-wash cut-offs, gold hoops. Never misses a light."},
    {"tb_deacon", "DEACON", 1.8297f, "Leather blazer, flares, moustache. A 1970s cop who never left."},
};

int character_called(std::string name);          // what --char= may say: a row, "roxy" or "tb_roxy"; the first one for all else
