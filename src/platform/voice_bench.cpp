/*
 * Measures the sound step of a frame with 100 looping voices that share one recording, on a grid
 * with 3 m between neighbours.
 */
#include "platform/bench.h"
#include "platform/frame.h"
#include "platform/stage.h"
#include "platform/voice.h"

namespace {

Bench street("sound of 100 voices", 0.2f, [] {
    const auto stage = std::make_shared<Stage>();
    const auto hum = std::make_shared<Sound>(std::vector<int16_t>(44100, 1000), 44100);
    for (int i = 0; i < 100; ++i) {
        auto* const voice = stage->top()->add<Voice>();
        voice->sound = hum;
        voice->loops = true;
        voice->position = {float(i % 10) * 3, 0, float(i / 10) * 3};
        voice->play();
    }
    // The returned function owns the stage, which keeps the voices alive between runs.
    return [stage] { frame::sound(1 / 60.0f); };
});

}  // namespace
