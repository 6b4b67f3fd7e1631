#include "platform/random.h"

Random luck(1986);

Random::Random(uint64_t seed) : _state(seed) {}

// SplitMix64: one addition, then a thorough stir.
uint64_t Random::_next() {
    uint64_t v = _state += 0x9e3779b97f4a7c15;
    v = (v ^ v >> 30) * 0xbf58476d1ce4e5b9;
    v = (v ^ v >> 27) * 0x94d049bb133111eb;
    return v ^ v >> 31;
}

float Random::uniform(float low, float high) {
    const float share = float(_next() >> 40) * 0x1p-24f;    // 24 bits: as fine as a float can tell, never 1
    const float value = low + (high - low) * share;
    return value < high || low >= high ? value : low;
}

int Random::whole(int low, int high) {
    if (high <= low) return low;
    const uint64_t count = uint64_t(int64_t(high) - low) + 1;
    return int(low + int64_t((_next() >> 32) * count >> 32));
}
