#include "platform/voice.h"
#include "platform/camera.h"
#include "platform/frame.h"
#include "platform/scene.h"
#include "platform/speaker.h"

#include <algorithm>
#include <cmath>
#include <map>

// Who is heard. Every playing voice has its own time, so that sounds end when they should on machines without
// loudspeakers too; the loudest of them get a place at the speaker.

namespace {

constexpr float SILENT = 0.001f;         // a level that nobody hears
constexpr float LAST_REACH = 60;         // times `reach`: silence
constexpr float TREBLE_HALF = 40;        // m after which half of the treble is left
constexpr float TREBLE_STEPS = 32;       // so coarse that a filter isn't set anew for every step one takes
constexpr float KEEPS_PLACE = 1.3f;      // so much louder a newcomer must be, or two voices would flicker

struct Bus { float gain = 1, reverb = 0; };
std::map<std::string, Bus, std::less<>> buses;

float gain_of(float db) { return std::pow(10.0f, db / 20); }

}  // namespace

float sound::speed = 1;

void sound::bus(std::string_view name, float db, float reverb) { buses[std::string(name)] = {gain_of(db), reverb}; }

// All voices that play in the scene.
struct Choir {
    std::vector<Handle<Voice>> voices;
    int64_t clock = 0;

    static Choir& get() {
        static Choir choir;
        return choir;
    }
    void sing();
    void pass_time(Voice& voice, float seconds);
    Speaker::Tone tone(const Voice& voice) const;

    static bool halted(const Voice& voice) { return scene::paused && voice.bus == "world"; }
    static void silence(Voice& voice, bool ended) {
        if (voice._place >= 0 && Speaker::is_open()) Speaker::get().let_go(voice._place, ended);
        voice._place = -1;
    }
};

void Choir::pass_time(Voice& voice, float seconds) {
    if (std::exchange(voice._fresh, false)) return;    // its first frame is only now heard
    const float length = voice.sound ? voice.sound->length() : 0;
    voice._at += seconds * std::max(voice.pitch, 0.0f) * sound::speed;
    if (voice._at < length) return;
    if (voice.loops && length > 0) {
        voice._at = std::fmod(voice._at, length);
        return;
    }
    silence(voice, true);
    voice._playing = false;
    if (const auto tell = voice.on_end) tell();        // may end the voice, or start it again
}

Speaker::Tone Choir::tone(const Voice& voice) const {
    const auto bus = buses.find(voice.bus);
    Speaker::Tone tone;
    tone.gain = gain_of(voice.db) * (bus == buses.end() ? 1 : bus->second.gain);
    tone.reverb = bus == buses.end() ? 0 : bus->second.reverb;
    tone.pitch = voice.pitch * sound::speed;
    tone.halted = halted(voice);
    if (voice.reach <= 0) return tone;
    const Camera* const ears = Camera::current();
    tone.everywhere = false;
    tone.at = (ears ? inverse(ears->world_place()) : Transform()) * voice.world_place().origin;
    tone.wide = voice.reach * 0.5f;
    const float distance = length(tone.at);
    tone.gain *= Voice::level(distance, voice.reach);
    tone.treble = std::round(TREBLE_STEPS / (1 + distance / TREBLE_HALF)) / TREBLE_STEPS;
    return tone;
}

void Choir::sing() {
    const int64_t now = scene::clock_us();
    const float seconds = float(std::clamp<int64_t>(now - clock, 0, 1'000'000)) / 1e6f;
    clock = now;
    for (size_t i = 0; i < voices.size(); ++i)          // on_end may add some
        if (Voice* voice = voices[i].get(); voice && voice->_playing && voice->in_scene() && !halted(*voice)) pass_time(*voice, seconds);
    std::erase_if(voices, [](const Handle<Voice>& voice) { return !voice || !voice.get()->_playing || !voice.get()->in_scene(); });
    if (voices.empty() && !Speaker::is_open()) return;

    std::vector<std::pair<Voice*, Speaker::Tone>> heard;
    for (Voice* voice : alive(voices)) {
        const Speaker::Tone its = tone(*voice);
        voice->_loudness = its.gain * (voice->_place >= 0 ? KEEPS_PLACE : 1);
        if (its.gain > SILENT && voice->sound) heard.emplace_back(voice, its);
        else silence(*voice, false);
    }
    if (heard.size() > Speaker::PLACES) {
        const auto last = heard.begin() + Speaker::PLACES;
        std::nth_element(heard.begin(), last, heard.end(), [](const auto& a, const auto& b) { return a.first->_loudness > b.first->_loudness; });
        for (auto left_out = last; left_out != heard.end(); ++left_out) silence(*left_out->first, false);
        heard.erase(last, heard.end());
    }

    Speaker& speaker = Speaker::get();
    speaker.begin_frame();
    for (auto& [voice, its] : heard) {
        if (voice->_place < 0) voice->_place = speaker.start(voice->sound, voice->_at, voice->loops);
        if (voice->_place >= 0) speaker.set(voice->_place, its);
    }
    speaker.end_frame();
}

void Voice::play(float from) {
    Choir::silence(*this, false);
    _at = from;
    _playing = _fresh = true;
    if (in_scene()) _enlist();
}

void Voice::stop() {
    Choir::silence(*this, false);
    _playing = false;
}

void Voice::_enlist() {
    auto& voices = Choir::get().voices;
    if (_playing && std::find(voices.begin(), voices.end(), Handle<Voice>(this)) == voices.end()) voices.push_back(this);
}

void Voice::_delist() { Choir::silence(*this, false); }

// Halves with every doubling of the distance, and fades to nothing over the last half of the way.
float Voice::level(float distance, float reach) {
    if (reach <= 0 || distance <= reach) return 1;
    return reach / distance * (1 - smoothstep(LAST_REACH / 2 * reach, LAST_REACH * reach, distance));
}

void frame::sound(float) { Choir::get().sing(); }
