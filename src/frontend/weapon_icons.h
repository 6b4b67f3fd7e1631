/*
 * Keeps the drawings of the weapons as SVG text inside the program and turns one into an Image on
 * request. The table stores a name and the bare shapes; the root element with the common size is
 * added only at the moment of drawing, so it is written once and a new size has one place to
 * change. A caller picks the entry by its name and calls draw() on it, with nothing to load or set
 * up first. The entries are constants and no result is kept here, so a caller that shows a picture
 * for many frames should hold on to the Image.
 */
#pragma once
#include "platform/image.h"

// What the weapon box shows: 128 x 128, flat colours inside a dark line. Long guns lie, blades rise to the right.
struct WeaponIcon {
    // Both are views and own no text. In the table below they point at string literals, which live
    // as long as the program, so entries can be copied and kept freely. An entry built from a
    // temporary std::string would be left pointing at freed memory. The order matters as well:
    // entries are filled by position, name first and shapes second, and since both have the same
    // type the compiler accepts them swapped. The shapes must be complete elements without a root
    // of their own, because draw() puts one around them.
    std::string_view weapon, shapes;
    // The shapes are copied into a std::string first because a string literal and a string_view
    // cannot be joined with a plus. The root has a width and a height but no viewBox, so one unit
    // in the shapes is one pixel of a 128 x 128 picture: a rect at x 38 with width 52 covers
    // pixels 38 to 90. Changing only the two numbers here would therefore cut the drawings off or
    // leave a margin rather than scale them; scaling needs a viewBox of 0 0 128 128 as well. Empty
    // shapes give a root with nothing in it.
    Image draw() const { return draw_svg(R"(<svg width="128" height="128">)" + std::string(shapes) + "</svg>"); }
};

// Within an entry, later shapes cover earlier ones, so their order is part of the picture. Lines
// are centred on the edge: the phone's body is drawn with a dark line of 8, then again with a
// light one of 4, which leaves 8/2 - 4/2 = 2 pixels of dark rim outside. The machete's grip does
// the same with 23 and 13, a rim of 5. In the molotov's eight-digit glass colour the last two
// digits are opacity, d8 or 216 of 255, about 85 percent. The names are not sorted, so a search
// must go through them one by one.
inline constexpr WeaponIcon WEAPON_ICONS[] = {
    {"none", R"(
        <rect x="25" y="26" width="27" height="46" rx="12" fill="#efe6da" stroke="#150a1e" stroke-width="6"/>
        <rect x="51" y="22" width="27" height="50" rx="12" fill="#efe6da" stroke="#150a1e" stroke-width="6"/>
        <rect x="77" y="26" width="27" height="46" rx="12" fill="#efe6da" stroke="#150a1e" stroke-width="6"/>
        <rect x="23" y="50" width="82" height="56" rx="19" fill="#efe6da" stroke="#150a1e" stroke-width="6"/>
        <rect x="27" y="53" width="74" height="14" rx="7" fill="#efe6da"/>
        <path d="M34 76 Q60 66 84 76 Q90 84 82 89 Q58 84 34 90" fill="#d8c7b8" stroke="#150a1e" stroke-width="5"/>)"},
    {"bat", R"(
        <path d="M19 100 L64 48 L84 23 Q97 11 109 20 Q118 32 106 46 L82 66 L29 110 Z" fill="#d7a25c" stroke="#150a1e" stroke-width="6"/>
        <path d="M70 48 L90 25 Q98 19 104 23 L76 54 Z" fill="#f0c887"/>
        <path d="M33 84 L45 96 L38 102 L26 91 Z" fill="#4a2a3c"/>
        <circle cx="23" cy="106" r="9" fill="#b67f43" stroke="#150a1e" stroke-width="5"/>)"},
    {"pistol", R"(
        <path d="M54 60 h34 v6 q-2 17 -16 17 h-20 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="5"/>
        <path d="M22 58 L58 58 L49 108 L17 108 Z" fill="#aeb4c8" stroke="#150a1e" stroke-width="6"/>
        <path d="M30 70 h18 l-5 28 h-18 Z" fill="#7d829b"/>
        <path d="M14 34 h100 q4 0 4 4 v20 q0 4 -4 4 h-96 q-8 -4 -4 -28 Z" fill="#e3e7f1" stroke="#150a1e" stroke-width="6"/>
        <rect x="17" y="50" width="98" height="8" fill="#aeb4c8"/>
        <path d="M26 38 h4 v18 h-4 Z M34 38 h4 v18 h-4 Z M42 38 h4 v18 h-4 Z" fill="#6d7189"/>
        <rect x="66" y="38" width="22" height="8" fill="#5b5f77"/>)"},
    {"smg", R"(
        <path d="M4 44 h10 v26 h-10 Z" fill="#aeb4c8" stroke="#150a1e" stroke-width="5"/>
        <rect x="12" y="48" width="22" height="9" fill="#aeb4c8" stroke="#150a1e" stroke-width="5"/>
        <rect x="100" y="46" width="22" height="11" fill="#3b3a52" stroke="#150a1e" stroke-width="5"/>
        <path d="M74 62 h17 l4 50 h-17 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="5"/>
        <path d="M46 62 h20 l-7 36 h-19 Z" fill="#aeb4c8" stroke="#150a1e" stroke-width="6"/>
        <rect x="28" y="38" width="76" height="27" rx="4" fill="#e3e7f1" stroke="#150a1e" stroke-width="6"/>
        <rect x="32" y="54" width="69" height="8" fill="#aeb4c8"/>
        <rect x="60" y="44" width="24" height="6" fill="#5b5f77"/>)"},
    {"phone", R"(
        <rect x="74" y="4" width="9" height="24" rx="4" fill="#2a2342" stroke="#d9d3ec" stroke-width="3"/>
        <rect x="38" y="18" width="52" height="102" rx="11" fill="#2a2342" stroke="#150a1e" stroke-width="8"/>
        <rect x="38" y="18" width="52" height="102" rx="11" fill="#2a2342" stroke="#d9d3ec" stroke-width="4"/>
        <rect x="47" y="32" width="34" height="46" rx="3" fill="#37f0ff"/>
        <path d="M47 60 L81 40 V32 H47 Z" fill="#a6fbff"/>
        <circle cx="64" cy="98" r="9" fill="#d9d3ec"/>)"},
    {"grenade", R"(
        <circle cx="92" cy="26" r="11" fill="none" stroke="#150a1e" stroke-width="8"/>
        <circle cx="92" cy="26" r="11" fill="none" stroke="#e3e7f1" stroke-width="4"/>
        <path d="M58 40 Q26 46 26 80 Q28 116 60 116 Q94 114 94 78 Q92 46 64 40 Z" fill="#7f9a3f" stroke="#150a1e" stroke-width="6"/>
        <path d="M36 64 Q44 48 56 48 L54 62 Z" fill="#b3cc66"/>
        <path d="M28 70 H92 M28 90 H92 M48 46 V112 M72 46 V112" fill="none" stroke="#46591f" stroke-width="4"/>
        <rect x="47" y="20" width="28" height="22" rx="4" fill="#aeb4c8" stroke="#150a1e" stroke-width="6"/>
        <path d="M70 22 Q104 34 106 74 L98 76 Q94 46 70 34 Z" fill="#e3e7f1" stroke="#150a1e" stroke-width="4"/>)"},
    {"molotov", R"(
        <path d="M64 2 Q90 22 82 38 Q76 48 64 47 Q48 46 46 34 Q46 24 56 20 Q54 28 60 28 Q68 22 64 2 Z" fill="#ff9a2e" stroke="#e0263a" stroke-width="5"/>
        <path d="M64 22 Q74 32 66 42 Q56 40 58 32 Z" fill="#ffe27a"/>
        <path d="M42 74 Q42 64 54 58 V48 H74 V58 Q86 64 86 74 V112 Q86 121 77 121 H51 Q42 121 42 112 Z" fill="#3fbf74d8" stroke="#150a1e" stroke-width="6"/>
        <path d="M49 78 Q49 72 54 69 V112 H49 Z" fill="#c2ffd6"/>
        <rect x="61" y="84" width="20" height="20" fill="#f6ecd6"/>
        <path d="M50 42 L78 40 L76 56 L84 66 L70 60 H52 Z" fill="#f6f0e6" stroke="#150a1e" stroke-width="4"/>)"},
    {"shotgun", R"(
        <path d="M90 46 L124 58 V84 H112 L90 70 Z" fill="#a8643a" stroke="#150a1e" stroke-width="5"/>
        <path d="M94 51 L120 61 V66 L94 57 Z" fill="#d08a54"/>
        <rect x="10" y="56" width="66" height="10" fill="#6d7189" stroke="#150a1e" stroke-width="5"/>
        <rect x="3" y="45" width="76" height="10" fill="#c5cad9" stroke="#150a1e" stroke-width="5"/>
        <rect x="70" y="43" width="26" height="27" rx="3" fill="#aeb4c8" stroke="#150a1e" stroke-width="5"/>
        <path d="M74 70 h14 q0 12 -9 12 h-5 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="4"/>
        <rect x="24" y="54" width="34" height="18" rx="5" fill="#a8643a" stroke="#150a1e" stroke-width="5"/>
        <path d="M32 58 v10 M40 58 v10 M48 58 v10" fill="none" stroke="#5f3322" stroke-width="3"/>)"},
    {"rifle", R"(
        <path d="M92 48 H124 V76 H114 L104 64 H92 Z" fill="#4d5070" stroke="#150a1e" stroke-width="5"/>
        <rect x="3" y="52" width="34" height="7" fill="#8b90a8" stroke="#150a1e" stroke-width="4"/>
        <path d="M58 64 H76 Q78 84 88 98 L72 105 Q60 88 58 64 Z" fill="#6f7493" stroke="#150a1e" stroke-width="5"/>
        <path d="M84 64 H97 L104 92 H91 Z" fill="#4d5070" stroke="#150a1e" stroke-width="5"/>
        <rect x="46" y="33" width="44" height="8" rx="3" fill="#8b90a8" stroke="#150a1e" stroke-width="4"/>
        <rect x="28" y="47" width="34" height="18" rx="3" fill="#6f7493" stroke="#150a1e" stroke-width="5"/>
        <rect x="56" y="43" width="42" height="24" rx="3" fill="#5b5f80" stroke="#150a1e" stroke-width="5"/>
        <rect x="60" y="47" width="34" height="5" fill="#9aa0bd"/>
        <path d="M34 52 h22 v3 h-22 Z" fill="#a9aec8"/>)"},
    {"uzi", R"(
        <rect x="8" y="40" width="24" height="8" fill="#aeb4c8" stroke="#150a1e" stroke-width="5"/>
        <rect x="8" y="54" width="24" height="8" fill="#aeb4c8" stroke="#150a1e" stroke-width="5"/>
        <rect x="102" y="43" width="17" height="12" fill="#8b90a8" stroke="#150a1e" stroke-width="5"/>
        <path d="M76 64 q0 17 -14 17 v-17 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="4"/>
        <path d="M48 62 h20 v50 h-20 Z" fill="#aeb4c8" stroke="#150a1e" stroke-width="6"/>
        <rect x="51" y="92" width="14" height="17" fill="#5b5f77"/>
        <rect x="28" y="35" width="78" height="30" rx="4" fill="#e3e7f1" stroke="#150a1e" stroke-width="6"/>
        <rect x="32" y="53" width="71" height="9" fill="#aeb4c8"/>
        <rect x="56" y="30" width="12" height="8" fill="#5b5f77" stroke="#150a1e" stroke-width="3"/>)"},
    {"sniper", R"(
        <path d="M4 62 L38 54 H64 V70 H48 L40 84 H30 L32 74 L6 86 Z" fill="#a8643a" stroke="#150a1e" stroke-width="5"/>
        <path d="M9 65 L38 58 H58 V61 H38 L9 70 Z" fill="#d08a54"/>
        <rect x="80" y="55" width="45" height="7" fill="#4d5070" stroke="#150a1e" stroke-width="4"/>
        <rect x="54" y="51" width="32" height="16" rx="3" fill="#5b5f80" stroke="#150a1e" stroke-width="5"/>
        <path d="M58 44 h6 v8 h-6 Z M76 44 h6 v8 h-6 Z" fill="#150a1e"/>
        <path d="M44 30 h10 l4 3 h24 l4 -3 h12 v17 h-12 l-4 -3 h-24 l-4 3 h-10 Z" fill="#4d5070" stroke="#150a1e" stroke-width="5"/>
        <rect x="92" y="33" width="5" height="11" fill="#37f0ff"/>)"},
    {"rpg", R"(
        <path d="M42 66 h13 l-4 30 h-13 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="5"/>
        <path d="M68 66 h13 l-4 26 h-13 Z" fill="#3b3a52" stroke="#150a1e" stroke-width="5"/>
        <path d="M4 44 L18 50 H94 V68 H18 L4 74 Z" fill="#7f9a3f" stroke="#150a1e" stroke-width="6"/>
        <path d="M18 53 H92 V57 H18 Z" fill="#b3cc66"/>
        <rect x="46" y="36" width="16" height="14" fill="#6d7189" stroke="#150a1e" stroke-width="4"/>
        <path d="M92 43 L104 43 L125 59 L104 75 L92 75 Z" fill="#f0334a" stroke="#150a1e" stroke-width="6"/>
        <path d="M97 48 h6 l12 9 h-18 Z" fill="#ff8d8d"/>)"},
    {"machete", R"(
        <path d="M34 78 L88 18 Q112 8 116 26 Q112 52 52 98 Z" fill="#dfe6f2" stroke="#150a1e" stroke-width="6"/>
        <path d="M48 94 Q104 52 111 30 Q98 56 44 88 Z" fill="#9aa4bd"/>
        <line x1="20" y1="110" x2="42" y2="88" stroke="#150a1e" stroke-width="23" stroke-linecap="round"/>
        <line x1="20" y1="110" x2="42" y2="88" stroke="#4a2a3c" stroke-width="13" stroke-linecap="round"/>
        <circle cx="25" cy="105" r="3" fill="#d9b06a"/>
        <circle cx="37" cy="93" r="3" fill="#d9b06a"/>)"},
    {"katana", R"(
        <path d="M40 82 Q88 46 119 7 Q106 60 50 92 Z" fill="#e9eef8" stroke="#150a1e" stroke-width="5"/>
        <path d="M47 87 Q94 56 112 22 Q98 52 44 84 Z" fill="#9fb0d0"/>
        <line x1="16" y1="114" x2="42" y2="90" stroke="#150a1e" stroke-width="17" stroke-linecap="round"/>
        <line x1="16" y1="114" x2="42" y2="90" stroke="#5a2247" stroke-width="9" stroke-linecap="round"/>
        <line x1="34" y1="76" x2="56" y2="98" stroke="#150a1e" stroke-width="14" stroke-linecap="round"/>
        <line x1="34" y1="76" x2="56" y2="98" stroke="#ffc94d" stroke-width="7" stroke-linecap="round"/>)"},
};
