/*
 * Plays sounds through OpenAL on a fixed number of places, each with a source of its own. start
 * loads a free place, set gives it a tone and sets it playing, and let_go hands it back.
 * begin_frame feeds the long sounds and clears places that are done; from there to end_frame
 * changes are held back. A number from start is good until let_go, after which the place may go to
 * another sound.
 */
#include "platform/speaker.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/sound_file.h"

#include <AL/al.h>
#include <AL/alc.h>
#ifndef __EMSCRIPTEN__
#define AL_ALEXT_PROTOTYPES
#include <AL/alext.h>
#endif
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>

namespace {

constexpr float AHEAD = 1.5f;        // s of a long sound that are unpacked before they are due: a slow frame is not heard
constexpr float PIECE = 0.03f;       // s
// A stream begins with 2 pieces, 0.06 s, and gains 2 a frame until all 50 are queued, 24 frames
// later. This spreads the cost of unpacking.
constexpr int MORE_PIECES = 2;       // a frame, besides those that were heard since the last one
constexpr int FADING = 24;           // further places, for those that were let go a moment ago
constexpr auto FADE = std::chrono::milliseconds(60);    // the device turns a sound down within two of its rounds of 23 ms
[[maybe_unused]] constexpr float ROOM_SECONDS = 1.3f, ROOM_SIZE = 0.6f;    // the reverb: a street between houses. Browsers lack it

Speaker* the_speaker = nullptr;

}  // namespace

// A source of the device, and what it plays.
struct Speaker::Place {
    ALuint source = 0;
    // FREE to SOUNDS in start, to FADES or ENDS in let_go, and back to FREE in clear.
    enum { FREE, SOUNDS, FADES, ENDS } state = FREE;
    std::chrono::steady_clock::time_point let_go;
    // Held for as long as the source may read its buffer or the stream its packed bytes.
    std::shared_ptr<Sound> sound;
    std::unique_ptr<OggStream> stream;
    std::vector<ALuint> pieces, spare;            // of a stream: all its buffers, and those that wait to be filled
    bool loops = false, all_unpacked = false, halted = false;
    bool fresh = false, mid_way = false;          // mid_way: begins inside the sound, so it must fade in
    // What set last wrote to the source, to tell what has changed.
    Tone tone;

    void begin_stream(float from);
    void feed();
    void clear();
};

void Speaker::Place::begin_stream(float from) {
    stream = std::make_unique<OggStream>(*sound, from);
    all_unpacked = false;
    pieces.resize(size_t(AHEAD / PIECE));
    alGenBuffers(ALsizei(pieces.size()), pieces.data());
    spare = pieces;
    feed();
}

void Speaker::Place::feed() {
    ALint heard = 0;
    alGetSourcei(source, AL_BUFFERS_PROCESSED, &heard);
    for (int i = 0; i < heard; ++i) {
        // The 0 is only room: OpenAL writes the number of the freed buffer over it.
        spare.push_back(0);
        alSourceUnqueueBuffers(source, 1, &spare.back());
    }
    // As many as were heard keep the queue level, and the extra ones let it grow.
    for (int i = 0; i < heard + MORE_PIECES && !spare.empty() && !all_unpacked; ++i) {
        std::vector<int16_t> samples = stream->next(int(PIECE * float(sound->_rate)));
        // At the end of a loop it goes on from the start. If that gives nothing either, the stream
        // is over.
        if (samples.empty() && loops) {
            stream->rewind();
            samples = stream->next(int(PIECE * float(sound->_rate)));
        }
        if (samples.empty()) {
            all_unpacked = true;
            break;
        }
        alBufferData(spare.back(), sound->_channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.data(),
                     ALsizei(samples.size() * sizeof(int16_t)), sound->_rate);
        alSourceQueueBuffers(source, 1, &spare.back());
        spare.pop_back();
    }
    ALint now = AL_PLAYING;
    alGetSourcei(source, AL_SOURCE_STATE, &now);
    // A source whose queue runs dry stops by itself and stays so, even when new pieces arrive. The
    // heard ones were taken off above, so they don't sound again.
    if (now == AL_STOPPED && state == SOUNDS && !all_unpacked) alSourcePlay(source);    // a long frame had starved it
}

// The order matters: OpenAL won't delete buffers that a source still holds, and the stream reads
// from the sound's bytes, so it goes first. A short sound has no pieces here; its buffer belongs
// to the Sound.
void Speaker::Place::clear() {
    alSourceStop(source);
    alSourcei(source, AL_BUFFER, 0);
    alDeleteBuffers(ALsizei(pieces.size()), pieces.data());
    pieces.clear();
    stream = nullptr;
    sound = nullptr;
    state = FREE;
}

Sound::~Sound() {
    // Zero until start first plays the sound, and for long ones throughout.
    if (_buffer) alDeleteBuffers(1, &_buffer);
}

Speaker& Speaker::get() {
    if (!the_speaker) {
        the_speaker = new Speaker;
        // exchange empties the pointer before the destructor runs, so is_open already says no by
        // then.
        std::atexit([] { delete std::exchange(the_speaker, nullptr); });
    }
    return *the_speaker;
}

Speaker::~Speaker() {
    if (!_context) return;
    ALCcontext* const context = static_cast<ALCcontext*>(_context);
    // Asked for while the context still exists. A context must not be current when it is
    // destroyed, and the device closes last.
    ALCdevice* const device = alcGetContextsDevice(context);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    alcCloseDevice(device);
}

bool Speaker::is_open() { return the_speaker; }

Speaker::Speaker() {
    if (!run::draws()) return;                 // blind runs are faster without, and voices keep their own time
#ifndef __EMSCRIPTEN__
    // Its silent driver waits for ever once the clock is set back, so it serves only whoever names it, to measure.
    if (run::headless() && !std::getenv("ALSOFT_DRIVERS")) return;
    // The 0 leaves a value alone that is already set. The minus strikes out the silent driver, and
    // the comma at the end lets the others be tried.
    setenv("ALSOFT_DRIVERS", "-null,", 0);
#endif
    ALCdevice* const device = alcOpenDevice(nullptr);
    if (!device) {
        warn("There is no sound device");
        return;
    }
#ifdef __EMSCRIPTEN__
    const ALCint wishes[] = {0};
#else
    // Pairs of a name and a value, ended by 0. One send for each source is enough for the reverb.
    const ALCint wishes[] = {ALC_MONO_SOURCES, PLACES + FADING, ALC_STEREO_SOURCES, PLACES + FADING, ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, ALC_MAX_AUXILIARY_SENDS, 1, 0};
#endif
    ALCcontext* const context = alcCreateContext(device, wishes);
    if (!context || !alcMakeContextCurrent(context)) {
        warn("The sound device can't be used");
        return;
    }
    // Set only when all went well. Otherwise there are no places either, start returns -1, and the
    // frame calls do nothing.
    _context = context;
    alDistanceModel(AL_NONE);                  // levels are ours

    _places.resize(PLACES + FADING);
    for (Place& place : _places) {
        alGenSources(1, &place.source);
        // Places are told relative to the ears, as Tone::at has them.
        alSourcei(place.source, AL_SOURCE_RELATIVE, AL_TRUE);
    }
#ifndef __EMSCRIPTEN__
    ALuint reverb;
    alGenEffects(1, &reverb);
    alEffecti(reverb, AL_EFFECT_TYPE, AL_EFFECT_REVERB);
    alEffectf(reverb, AL_REVERB_DECAY_TIME, ROOM_SECONDS);
    alEffectf(reverb, AL_REVERB_DENSITY, ROOM_SIZE);
    alGenAuxiliaryEffectSlots(1, &_room);
    alAuxiliaryEffectSloti(_room, AL_EFFECTSLOT_EFFECT, ALint(reverb));
#endif
}

int Speaker::start(const std::shared_ptr<Sound>& sound, float from, bool loops) {
    for (size_t i = 0; i < _places.size(); ++i) {
        Place& place = _places[i];
        if (place.state != Place::FREE) continue;
        place.state = Place::SOUNDS;
        place.sound = sound;
        place.loops = loops;
        place.halted = false;
        // The place still remembers the tone of its last sound; fresh makes set write everything
        // anew, even if the two are equal.
        place.fresh = true;
        place.mid_way = from > 0;
        if (sound->_ogg.empty()) {
            // Filled the first time the sound is played, then shared by all places that play it.
            if (!sound->_buffer) {
                alGenBuffers(1, &sound->_buffer);
                alBufferData(sound->_buffer, sound->_channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, sound->_samples.data(),
                             ALsizei(sound->_samples.size() * sizeof(int16_t)), sound->_rate);
            }
            alSourcei(place.source, AL_BUFFER, ALint(sound->_buffer));
            alSourcei(place.source, AL_LOOPING, loops);
            alSourcef(place.source, AL_SEC_OFFSET, from);
        } else {
            // feed does the looping for streams. The device would repeat the queue, and never
            // report a piece as heard.
            alSourcei(place.source, AL_LOOPING, AL_FALSE);
            place.begin_stream(from);
        }
        return int(i);
    }
    return -1;
}

// number must come from start and not have been let go. The first call is also what starts the
// source, unless the tone is halted.
void Speaker::set(int number, const Tone& tone) {
    Place& place = _places[size_t(number)];
    // Saves the calls to the device for the many voices that don't change.
    if (!place.fresh && tone == place.tone) return;
    const float gain = std::exchange(place.mid_way, false) ? 0 : tone.gain;    // the next frame turns it up
    alSourcef(place.source, AL_GAIN, gain);
    // OpenAL takes no pitch of 0.
    alSourcef(place.source, AL_PITCH, std::max(tone.pitch, 0.001f));
    alSource3f(place.source, AL_POSITION, tone.at.x, tone.at.y, tone.at.z);
#ifndef __EMSCRIPTEN__
    // Browsers have neither filters nor sends, so treble, reverb and width are lost there.
    if (place.fresh || tone.treble != place.tone.treble) {
        ALuint air = AL_FILTER_NULL;
        alGenFilters(1, &air);
        alFilteri(air, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
        alFilterf(air, AL_LOWPASS_GAINHF, tone.treble);
        alSourcei(place.source, AL_DIRECT_FILTER, ALint(air));
        alDeleteFilters(1, &air);                // the source has taken its values over
    }
    if (place.fresh || tone.everywhere != place.tone.everywhere || tone.reverb != place.tone.reverb || tone.wide != place.tone.wide) {
        alSourcei(place.source, AL_SOURCE_SPATIALIZE_SOFT, tone.everywhere ? AL_FALSE : AL_TRUE);
        alSourcef(place.source, AL_SOURCE_RADIUS, tone.wide);
        ALuint send = AL_FILTER_NULL;
        if (tone.reverb > 0) {
            alGenFilters(1, &send);
            alFilteri(send, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
            alFilterf(send, AL_LOWPASS_GAIN, tone.reverb);
        }
        // Without reverb the send is tied to no slot at all.
        alSource3i(place.source, AL_AUXILIARY_SEND_FILTER, ALint(tone.reverb > 0 ? _room : AL_EFFECTSLOT_NULL), 0, ALint(send));
        if (send != AL_FILTER_NULL) alDeleteFilters(1, &send);
    }
#endif
    if (tone.halted && !place.halted) alSourcePause(place.source);
    // Play also resumes a paused source where it stood. One that was halted from the beginning
    // starts here when it is released.
    if (!tone.halted && (place.halted || place.fresh)) alSourcePlay(place.source);
    place.halted = tone.halted;
    place.fresh = false;
    place.tone = tone;
    // What was written, not what was asked for. After a start in mid-sound at gain 0.8 this is 0,
    // so the same tone differs in the next frame and gets written.
    place.tone.gain = gain;
}

void Speaker::let_go(int number, bool ended) {
    Place& place = _places[size_t(number)];
    place.state = ended ? Place::ENDS : Place::FADES;
    place.let_go = std::chrono::steady_clock::now();
    // The source plays on in silence until begin_frame clears it, for stopping it at once would
    // click.
    if (!ended) alSourcef(place.source, AL_GAIN, 0);
}

void Speaker::begin_frame() {
    if (!_context) return;
    const auto now = std::chrono::steady_clock::now();
    for (Place& place : _places) {
        if (place.state == Place::FREE) continue;
        if (place.stream) place.feed();
        ALint state = AL_STOPPED;
        alGetSourcei(place.source, AL_SOURCE_STATE, &state);
        // A fading place goes by the clock: with frames of 16 ms it is cleared in the fourth, at
        // 64 ms. An ending one waits until the device has played it out. One that SOUNDS is kept
        // even when it has run out, until it is let go.
        if (place.state == Place::FADES ? now > place.let_go + FADE : place.state == Place::ENDS && state != AL_PLAYING) place.clear();
    }
    // Comes after the feeding and clearing. Each call needs its end_frame, or the changes stay
    // held back.
    alcSuspendContext(static_cast<ALCcontext*>(_context));
}

void Speaker::end_frame() {
    if (_context) alcProcessContext(static_cast<ALCcontext*>(_context));
}
