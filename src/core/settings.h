#pragma once
#include "core/settings_table.h"

#include <map>
#include <span>
#include <string>
#include <string_view>

// What the player has chosen, kept in "settings.cfg", and what this machine can do.
struct Settings {
    using Store = std::map<std::string, float, std::less<>>;

    static Store d;                                     // the values; writing here changes one without saving
    static bool emu_web;                                // --webemu: the desktop behaves like the browser

    static void ensure();                               // reads the file, once; every other function calls it
    static void forget();                               // the next use reads the file again
    static Store defaults();
    static float get_v(std::string_view key);           // within its range; 0 for a key that nobody knows
    static bool on(std::string_view key);               // a switch that is on, and that this machine heeds
    static void set_v(std::string_view key, float value);         // saves at once
    static void set_soon(std::string_view key, float value);      // saves once it rests: sliders, pinching
    static void reset();                                // everything as at first; saves at once
    static void take_preset(int preset);                // 0 to 3, for this run alone: the file keeps what the player chose
    static bool save();                                 // false, with a warning: nothing could be written
    static bool saved;                                  // how the last try ended
    static std::pair<float, float> range(std::string_view key);   // least and most

    static bool web(), android(), compat();             // compat: either of them, the plainer renderer
    static bool mobile();                               // a phone or tablet, in a browser too
    static bool phone_lite();                           // one that needs the plainest picture
    static Profile profile();
    static bool web_unsupported(std::string_view key);
    static bool aa_supported(int index);
    static bool url_flag(std::string_view name);        // of the hosting page's address

    static void ui_scale();                             // sizes the interface for the window
    static void toggle_window();                        // F11: between window and whole screen; kept
    static void apply_global();                         // window, frame rate, interface: what holds in menu and game

    static constexpr std::string_view PRESETS[] = {"Low", "Medium", "High", "Ultra", "Custom"},
                                      WINDOW[] = {"Windowed", "Fullscreen", "Exclusive fullscreen"},
                                      FPS[] = {"30", "60", "120", "Unlimited"},
                                      AA[] = {"Off", "FXAA", "MSAA 2x", "MSAA 4x", "TAA", "MSAA 4x"},
                                      SHADOWS[] = {"Off", "Low", "Medium", "High"}, LMH[] = {"Low", "Medium", "High"},
                                      ANISO[] = {"Off", "2x", "4x", "8x", "16x"};
    static bool preset_key(std::string_view key);
};
