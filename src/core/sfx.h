#pragma once
#include "platform/voice.h"

#include <map>
#include <string>
#include <vector>

// The game's sound player. Sounds go by name: assets/audio/NAME.ogg, or NAME_1.ogg, NAME_2.ogg and so on, of which it
// takes another one each time. A name without a file is silent.
class Sfx : public Node {
public:
    static Sfx* I;                               // null until the game has one

    // Somewhere in the world, heard up to 60 times `size` metres away. Level and pitch differ a little each time.
    void play(std::string_view name, Vec3 at, float db = 0, float spread = 0.08f, float size = 3, float pitch = 1);
    void play_ui(std::string_view name, float db = -6, float pitch = 1);
    void gun(std::string_view family, Vec3 at, float db = 0);    // "pistol", "smg", "rifle", "shotgun"; far shots only rumble
    void thump(std::string_view gun);            // what the shooter feels of it

    static std::vector<std::string> files_of(std::string_view name);         // its variants

    void start_ambience();                       // sea, city, wind; engine and radio of the player's vehicle
    std::string next_station();                  // "Radio: Night Drive", after the last one "Radio off"
    std::string station() const;                 // empty: off

    void entered() override;
    void leaving() override;
    void step(float dt) override;

    // What the ears are near, told by the game each frame
    struct Surroundings {
        float sea = 150, height = 0, night = 0;  // m to the water, m above the ground, 0 to 1
        std::string engine;                      // car, bike, boat, heli, plane or tank; empty: on foot, or without one
        float speed = 0;                         // m/s
    } around;

private:
    struct Named {
        std::vector<std::string> files;          // its variants
        int last = -1;
        std::vector<Handle<Voice>> voices;       // sounding, the oldest first
    };
    Named& _named(std::string_view name);
    std::shared_ptr<Sound> _pick(Named& named);
    Voice* _loop(std::string_view name, std::string_view bus, float reach);
    void _ambience(float dt);
    void _engine(float dt);
    void _gears(float dt);
    void _radio(), _radio_of_page(bool on);

    std::map<std::string, Named, std::less<>> _names;
    std::vector<Handle<Voice>> _interface;       // the small pool
    Handle<Voice> _sea, _day, _night, _wind, _motor, _music;

    std::string _motor_name;
    float _revs = 0;                             // 0 idling, 1 howling
    int _gear = 0;
    float _shift_t = 0;                          // s for which the clutch is still open
    float _speed = 0, _pull = 0;                 // m/s a frame ago; how far the pedal is down, 0 to 1

    // A station goes on while nobody listens.
    struct Broadcast { int song = -1; float began = 0; };                     // on the clock below
    Broadcast& _on_air();
    std::vector<Broadcast> _broadcasts;
    float _clock = 0;                            // s
    int _station = 0;                            // 0: off
    int _page_plays = 0;                         // station
};
