#include "platform/clip.h"

#include <algorithm>

namespace {

// The last key at or before that time. Most clips have evenly spaced keys, so a guess is nearly always right.
size_t key_before(const std::vector<float>& times, float time) {
    const size_t last = times.size() - 1;
    const float share = (time - times.front()) / (times.back() - times.front());
    size_t key = std::min(size_t(share * float(last)), last - 1);
    if (times[key] <= time && time < times[key + 1]) return key;
    return size_t(std::upper_bound(times.begin(), times.end(), time) - times.begin()) - 1;
}

Vec4 between(Vec4 a, Vec4 b, float k, bool turns) {
    if (!turns) return a + (b - a) * k;
    const float same = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    if (std::abs(same) < 0.98f) {                // keys far apart: the even turn costs more
        const Quat q = slerp({a.x, a.y, a.z, a.w}, {b.x, b.y, b.z, b.w}, k);
        return {q.x, q.y, q.z, q.w};
    }
    const Vec4 q = a * (1 - k) + b * (same < 0 ? -k : k);
    return q * (1 / std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w));
}

}  // namespace

Vec4 Track::at(float time) const {
    if (values.empty()) return {0, 0, 0, kind == ROTATION ? 1.0f : 0.0f};
    if (times.size() < 2 || time <= times.front()) return values.front();
    if (time >= times.back()) return values.back();
    const size_t key = key_before(times, time);
    if (steps) return values[key];
    return between(values[key], values[key + 1], (time - times[key]) / (times[key + 1] - times[key]), kind == ROTATION);
}
