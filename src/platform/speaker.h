#pragma once
#include "platform/math.h"
#include "platform/voice.h"

// The way to the loudspeaker: a number of places, each of which can sound. Without a device all of it does nothing.
class Speaker {
public:
    static constexpr int PLACES = 48;
    struct Tone {
        float gain = 0, pitch = 1;
        bool everywhere = true;
        Vec3 at;                                 // seen from the ears: x right, y up, -z ahead
        float wide = 0;                          // m: nearer than this it comes from all around
        float treble = 1;                        // what air and corners leave of it
        float reverb = 0;
        bool halted = false;
        bool operator==(const Tone&) const = default;
    };

    static Speaker& get();                       // opens the device
    static bool is_open();                       // somebody was heard before
    int start(const std::shared_ptr<Sound>& sound, float from, bool loops);      // a place, -1 when none is free
    void set(int place, const Tone& tone);
    void let_go(int place, bool ended);          // ended: its last samples may still sound; otherwise it fades quickly
    void begin_frame(), end_frame();             // all changes in between are heard at once; long sounds are unpacked

private:
    struct Place;
    Speaker();
    ~Speaker();

    void* _context = nullptr;
    std::vector<Place> _places;
    [[maybe_unused]] unsigned _room = 0;         // the reverb's slot
};
