/*
 * Plays the game's sounds: single ones in the world or for the interface, and loops for the
 * surroundings, the engine and the radio. Files are found by name and kept in a table, from which
 * one variant is picked at each start. step() first moves the clock on, then lets the ambience,
 * the engine and the radio follow what stands in around, which is only read here. The radio
 * reckons by that clock, so a station goes on while nobody listens. A sound without a file is
 * passed over silently.
 */
#include "core/sfx.h"

#include "core/radio.h"
#include "core/web_music.h"

#include "platform/assets.h"
#include "platform/camera.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

const std::string FOLDER = "assets/audio/";
constexpr size_t MOST_VOICES = 3;                    // of one name
constexpr size_t INTERFACE_VOICES = 4;
constexpr int MOST_VARIANTS = 12;
constexpr float FAR_SHOT = 55;                       // m: beyond it a shot is a rumble
constexpr float SILENT = -60;                        // dB

constexpr float TOP_SPEED = 34;                      // m/s at which an engine howls
constexpr float IDLE_DB = -16, FULL_DB = -6, IDLE_PITCH = 0.7f, TOP_PITCH = 2;

// What has wheels and a gearbox
constexpr float GEARS[] = {9, 17, 27, 45};           // m/s at which each is at its end
constexpr float SHIFT = 0.22f;                       // s
constexpr float LOW_PITCH = 0.42f, HIGH_PITCH = 2.3f;           // 800 and 4400 turns a minute
constexpr float PEDAL_DB = 7;                        // louder under the foot
constexpr float FULL_PULL = 4;                       // m/s² with the pedal down

// Turns a share of loudness into decibels: 0.5 gives about -6. The limit of 0.001 is exactly -60,
// so the curve meets SILENT without a jump and the logarithm never sees zero.
float decibels(float part) { return part > 0.001f ? 20 * std::log10(part) : SILENT; }

}  // namespace

Sfx* Sfx::I = nullptr;

void Sfx::entered() { I = this; }
void Sfx::leaving() {
    if (I == this) I = nullptr;
}

// Gives name.ogg, if there is one, then name_1.ogg, name_2.ogg and so on. The search ends at the
// first gap: without _2, a _3 isn't found.
std::vector<std::string> Sfx::files_of(std::string_view name) {
    std::vector<std::string> all;
    const std::string path = FOLDER + std::string(name);
    if (files::exists(path + ".ogg")) all.push_back(path + ".ogg");
    for (int variant = 1; variant <= MOST_VARIANTS; ++variant) {
        const std::string file = path + format("_%d.ogg", variant);
        if (!files::exists(file)) break;
        all.push_back(file);
    }
    return all;
}

// A name without files is remembered too, with an empty list, so the disk isn't searched again at
// each call.
Sfx::Named& Sfx::_named(std::string_view name) {
    const auto known = _names.find(name);
    if (known != _names.end()) return known->second;
    Named& named = _names[std::string(name)];
    named.files = files_of(name);
    return named;
}

std::shared_ptr<Sound> Sfx::_pick(Named& named) {
    const int count = int(named.files.size());
    if (!count) return nullptr;
    int next = luck.whole(0, count - 1);
    // Avoids the same file twice running: of three, after number 2, another 2 becomes 0. With a
    // single file the remainder is 0 again, and it repeats.
    if (next == named.last) next = (next + 1) % count;
    named.last = next;
    return load_sound(named.files[size_t(next)]);
}

void Sfx::play(std::string_view name, Vec3 at, float db, float spread, float size, float pitch) {
    Named& named = _named(name);
    const auto sound = _pick(named);
    if (!sound) return;
    // Voices that have ended retire themselves and leave empty handles, which must not count
    // towards the limit.
    std::erase_if(named.voices, [](const Handle<Voice>& voice) { return !voice; });
    Voice* voice;
    if (named.voices.size() >= MOST_VOICES) {
        // The list runs from oldest to newest. At the limit the oldest voice is taken over and
        // goes to the back, so a burst of one name cuts its own earliest sound and no other
        // name's.
        voice = named.voices.front().get();
        named.voices.erase(named.voices.begin());
    } else {
        voice = add<Voice>(name);
        voice->on_end = [voice] { voice->retire(); };
    }
    named.voices.push_back(voice);
    voice->sound = sound;
    voice->position = at;
    voice->reach = size;
    voice->db = db + luck.uniform(-1.5f, 1);
    // A spread of 0.05 gives 0.95 to 1.05 times the pitch, so that repeats don't sound alike.
    voice->pitch = pitch * (1 + luck.uniform(-spread, spread));
    voice->play();
}

// These voices are kept for reuse instead of retiring at their end. A silent one is taken first,
// then a new one while there are fewer than four, else the one that has sounded longest. Reach,
// bus and runs are set only at creation, since nothing here changes them later.
void Sfx::play_ui(std::string_view name, float db, float pitch) {
    const auto sound = _pick(_named(name));
    if (!sound) return;
    const auto free = std::find_if(_interface.begin(), _interface.end(), [](const Handle<Voice>& v) { return v && !v.get()->playing(); });
    Voice* voice;
    if (free != _interface.end()) {
        voice = free->get();
        _interface.erase(free);
    } else if (_interface.size() < INTERFACE_VOICES) {
        voice = add<Voice>("Interface");
        voice->reach = 0;
        voice->bus = "interface";
        voice->runs = ALWAYS;
    } else {
        voice = _interface.front().get();
        _interface.erase(_interface.begin());
    }
    _interface.push_back(voice);                     // the longest silent, or longest sounding, stands first
    voice->sound = sound;
    voice->db = db;
    voice->pitch = pitch;
    voice->play();
}

// Near and far shots have different names, so each kind has its own three voices. Without a camera
// the distance is unknown and the near sound is played.
void Sfx::gun(std::string_view family, Vec3 at, float db) {
    const Camera* const ears = Camera::current();
    const std::string name(family);
    if (ears && length(ears->world_place().origin - at) > FAR_SHOT) play("gunfar_" + name, at, db + 2, 0.06f, 8);
    else play("gun_" + name, at, db, 0.05f, name == "shotgun" ? 8 : 6);
}

void Sfx::thump(std::string_view gun) { play_ui("thump_" + std::string(gun), 0, scene::time_scale < 0.9f ? 0.75f : 1); }

Voice* Sfx::_loop(std::string_view name, std::string_view bus, float reach) {
    const auto sound = _pick(_named(name));
    if (!sound) return nullptr;
    Voice* const voice = add<Voice>(name);
    voice->sound = sound;
    voice->bus = bus;
    voice->reach = reach;
    voice->loops = true;
    // Starts unheard; the caller has to raise the level, which _ambience() and _engine() do step
    // by step.
    voice->db = SILENT;
    voice->play();
    return voice;
}

void Sfx::start_ambience() {
    _sea = _loop("sea", "world", 0);
    _day = _loop("city_day", "world", 0);
    _night = _loop("city_night", "world", 0);
    _wind = _loop("wind", "world", 0);
}

void Sfx::step(float dt) {
    _clock += dt;
    _ambience(dt);
    _engine(dt);
    _radio();
}

void Sfx::_ambience(float dt) {
    const auto drift = [dt](const Handle<Voice>& voice, float part) {        // slowly, as one walks round a corner
        // Goes a share of the way at each step, a thirtieth at 60 frames a second. The limit of 1
        // keeps a long frame from overshooting.
        if (Voice* const v = voice.get()) v->db = lerp(v->db, decibels(part), std::min(dt * 2, 1.0f));
    };
    const float aloft = smoothstep(8, 90, around.height);
    // Full within 4 m of the sea and gone at 130. High up a fifth is left, about -14 dB, while the
    // wind rises from 0.12 to 1.
    drift(_sea, (1 - smoothstep(4, 130, around.sea)) * (1 - 0.8f * aloft));
    const float city = smoothstep(10, 120, around.sea) * (1 - 0.7f * aloft);
    drift(_day, 0.5f * (1 - around.night) * city);
    drift(_night, around.night * city);
    drift(_wind, 0.12f + 0.88f * aloft);
}

void Sfx::_engine(float dt) {
    // The name is kept even if its loop has no file, so a missing sound is looked for once and not
    // at each step.
    if (around.engine != _motor_name) {
        if (Voice* const old = _motor.get()) old->retire();
        _motor_name = around.engine;
        _revs = _pull = _shift_t = 0;
        _gear = 0;
        // Begins at the present speed; from 0, getting into a moving vehicle would look like a
        // violent pull.
        _speed = std::abs(around.speed);
        _motor = _motor_name.empty() ? nullptr : _loop("engine_" + _motor_name, "world", 0);
    }
    Voice* const motor = _motor.get();
    if (!motor) return;
    if (_motor_name == "car" || _motor_name == "bike") {
        _gears(dt);
        // Between -14 and -7 dB by revs, and up to 7 more under the foot, so 0 dB at most.
        motor->db = lerp(IDLE_DB + 2, FULL_DB - 1, _revs) + PEDAL_DB * _pull;
        motor->pitch = lerp(LOW_PITCH, HIGH_PITCH, _revs);
        return;
    }
    // Without gears the revs simply follow the speed: 17 m/s settles at 0.5, which is -11 dB and a
    // pitch of 1.35.
    _revs = lerp(_revs, std::clamp(std::abs(around.speed) / TOP_SPEED, 0.0f, 1.0f), std::min(dt * 6, 1.0f));
    motor->db = lerp(IDLE_DB, FULL_DB, _revs);
    motor->pitch = lerp(IDLE_PITCH, TOP_PITCH, _revs);
}

// Revs climb with the speed and fall with each higher gear; meanwhile nothing pulls.
void Sfx::_gears(float dt) {
    // The exchange stores this step's speed and hands back the last one; their difference over the
    // time is the acceleration. The lower limit for dt prevents a division by zero.
    const float speed = std::abs(around.speed), pull = (speed - std::exchange(_speed, speed)) / std::max(dt, 0.001f);
    // First gear goes up above 8.64 m/s, but second comes down only below 5.94. The gap keeps the
    // gears from flipping to and fro at a steady speed.
    if (_gear + 1 < int(std::size(GEARS)) && speed > GEARS[_gear] * 0.96f) ++_gear, _shift_t = SHIFT;
    else if (_gear > 0 && speed < GEARS[_gear - 1] * 0.66f) --_gear;
    _shift_t = std::max(0.0f, _shift_t - dt);
    const float soon = std::min(dt * 9, 1.0f);
    // Braking counts as no pull, and so does the time of a shift upwards.
    _pull = lerp(_pull, _shift_t > 0 ? 0.0f : std::clamp(pull / FULL_PULL, 0.0f, 1.0f), soon);
    // Shifting up at 8.64 m/s drops the target from 0.96 to 0.51, which is the fall one hears.
    _revs = lerp(_revs, std::min(speed / GEARS[_gear], 1.0f), soon);
}

std::string Sfx::station() const { return _station ? std::string(RADIO[_station - 1].name) : ""; }

std::string Sfx::next_station() {
    // 0 is off and the stations count from 1, so the remainder by one more than their number
    // passes through off once a round.
    _station = (_station + 1) % (int(std::size(RADIO)) + 1);
    if (Voice* const old = _music.get()) old->retire();
    return _station ? "Radio: " + station() : "Radio off";
}

// Who turns to a station for the first time comes in somewhere in the middle of a song.
Sfx::Broadcast& Sfx::_on_air() {
    _broadcasts.resize(std::size(RADIO));
    Broadcast& on_air = _broadcasts[size_t(_station - 1)];
    // A song below 0 marks a station not yet heard. Its start is put 5 to 90 s into the past, and
    // from then on the clock alone says where it is.
    if (on_air.song < 0) on_air = {luck.whole(0, SONGS - 1), _clock - luck.uniform(5, 90)};
    return on_air;
}

// Songs are long, so the hosting page fetches them while it plays them.
void Sfx::_radio_of_page(bool on) {
    const int wanted = on ? _station : 0;
    // Called at each step, but the page is told only when the station changes or the radio goes on
    // or off.
    if (std::exchange(_page_plays, wanted) == wanted) return;
    WebMusic::stop();
    if (!wanted) return;
    const Broadcast& on_air = _on_air();
    std::vector<std::string> songs;
    for (int song = 0; song < SONGS; ++song)
        songs.push_back(format("radio_%s_%d", std::string(RADIO[wanted - 1].file).c_str(), (on_air.song + song) % SONGS + 1));
    // The list begins with the song on air and wraps round; the offset counts from the start of
    // that first song.
    WebMusic::play(songs, _clock - on_air.began);
    WebMusic::volume(0.4f);
}

// Songs follow each other as long as somebody sits in a vehicle with the radio on.
void Sfx::_radio() {
    const bool on = _station && !around.engine.empty();
    if (WebMusic::available()) return _radio_of_page(on);
    Voice* music = _music.get();
    if (!on) {
        // The broadcast itself stays, so whoever gets in again hears the station further on.
        if (music) music->retire();
        return;
    }
    if (music && music->playing()) return;
    if (music) music->retire();
    Broadcast& on_air = _on_air();
    std::shared_ptr<Sound> sound;
    while (true) {                                   // what has ended meanwhile is over
        const std::string file = format("assets/music/radio_%s_%d.ogg", std::string(RADIO[_station - 1].file).c_str(), on_air.song + 1);
        sound = files::exists(file) ? load_sound(file) : nullptr;
        // A length of 0 must end the search, since the loop below would then never catch up with
        // the clock.
        if (!sound || sound->length() <= 0) return;
        // With songs of 200 s, one that began 450 s ago gives way to the next, begun 250 s ago,
        // and that to a third, which is joined at 50 s. The last second counts as over, so no
        // voice starts for a mere scrap.
        if (_clock - on_air.began < sound->length() - 1) break;
        on_air = {(on_air.song + 1) % SONGS, on_air.began + sound->length()};
    }
    music = add<Voice>("Radio");
    music->sound = sound;
    music->bus = "music";
    music->reach = 0;
    music->db = -8;
    music->play(_clock - on_air.began);
    _music = music;
}
