#include "effects/breakables.h"
#include "effects/breakables_kinds.h"

#include "platform/visual.h"

#include <algorithm>

// Trunks, posts and parasols between the player and his camera pale, so that he sees himself and where he drives. So does what
// flies past the lens.

namespace {

constexpr float TALL = 1.8f;                     // m: what is lower stands below the view
constexpr float GHOST = 0.15f;                   // how much is left to see
constexpr float PALES = 7, COMES_BACK = 3;       // a second
constexpr float CANOPY = 3.5f;                   // m: what is lower is as wide at the camera's height as it ever gets

float reach(const Breakables::Item& item) {
    return item.ab.size.y < CANOPY ? std::max(item.r, 0.4f * std::min(item.ab.size.x, item.ab.size.z)) : item.r;
}

// Close to the lens a trunk fills the picture even if it stands beside the line of sight.
bool hides(const Breakables::Item& item, Vec3 eye, Vec3 whom) {
    constexpr float AT_EYE = 0.6f, AT_HIM = 0.2f, BEHIND = 0.3f;       // m beside the line; m behind the eye
    const Vec3 way = level(whom - eye), off = level(item.base - eye), ahead = unit(way);
    const float far = length(way), along = dot(off, ahead);
    return along > -BEHIND && along < far && length(off - ahead * along) < reach(item) + lerp(AT_EYE, AT_HIM, std::clamp(along / far, 0.0f, 1.0f));
}

// Within an arm's length of where the camera looks through.
bool flies_past(const Body& thing, Vec3 eye, Vec3 ahead) {
    constexpr float CLOSE = 0.9f, LOOKS[] = {0, 1.5f, 3};    // m
    const Shape* const form = thing.all<Shape>().front();
    const Transform to_own = inverse(form->world_place());
    return std::any_of(std::begin(LOOKS), std::end(LOOKS), [&](float far) {
        const Vec3 at = to_own * (eye + ahead * far), half = form->solid.size / 2;
        return length(Vec3{std::max(std::abs(at.x) - half.x, 0.0f), std::max(std::abs(at.y) - half.y, 0.0f), std::max(std::abs(at.z) - half.z, 0.0f)}) < CLOSE;
    });
}

}  // namespace

void Breakables::clear_view(Vec3 eye, Vec3 whom, float dt) {
    for (const int i : near(lerp(eye, whom, 0.5f), length(level(whom - eye)) / 2 + 2)) {
        const bool known = std::any_of(_pale.begin(), _pale.end(), [&](const Pale& one) { return one.item == i; });
        if (!known && breakable_kind(items[size_t(i)].kind).solid.y > TALL && hides(items[size_t(i)], eye, whom)) _pale.push_back({i});
    }
    std::erase_if(_pale, [&](Pale& one) {
        Item& item = items[size_t(one.item)];
        if (item.broken) return true;
        one.shown = approach(one.shown, hides(item, eye, whom) ? GHOST : 1, (hides(item, eye, whom) ? PALES : COMES_BACK) * dt);
        if (one.shown >= 1) return _fasten(item), true;
        for (Visual* part : _loosen(item)->all<Visual>()) part->opacity = one.shown;
        return false;
    });
    constexpr float GONE = 30;                   // m: from there on nobody looks
    for (Body* thing : alive(_loose)) {
        if (length(thing->position - eye) > GONE) continue;
        const bool pales = flies_past(*thing, eye, unit(whom - eye));
        for (Visual* part : thing->all<Visual>())
            if (part->name != "Spot") part->opacity = approach(part->opacity, pales ? GHOST : 1, (pales ? PALES : COMES_BACK) * dt);
    }
}
