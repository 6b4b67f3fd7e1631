/*
 * Finds where the player can stand once out of a vehicle. _exit_spot measures a door with
 * frame_of, lays a grid of places beside it and sorts them by their distance from the best one.
 * The first that is walkable, out of the door's swing and free by _exit_clear is taken. Side 0 is
 * gone through before side 1, then the roof is tried, and NOWHERE comes back if there is no room
 * there either.
 */
#include "city/world.h"
#include "core/constants.h"
#include "player/car_door.h"
#include "player/player.h"

#include <algorithm>
#include <limits>
#include <vector>

// Where one can stand beside a vehicle.

namespace {

constexpr float OUT = 0.6f;                      // m from the door's face to the best place
constexpr float DOOR_CLEAR = 0.36f;              // m kept from the door wherever it swings
constexpr int MOST_TRIED = 40;
constexpr uint32_t IN_THE_WAY = C::L_WORLD | C::L_CAR | C::L_CHAR | C::L_PROP;

struct DoorFrame { float outer = 0, edge = 0, hinge = 0; bool found = false; };

DoorFrame frame_of(const Door& door, const Car& car) {
    if (!door.node) return {};
    const Transform closed = door.at(0);
    DoorFrame frame{0, 0, dot(closed.origin - car.position, car.fwd()), true};
    frame.edge = frame.hinge;
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 at = closed * door.corner(corner) - car.position;
        frame.outer = std::max(frame.outer, std::abs(dot(at, car.right())));
        const float along = dot(at, car.fwd());
        if (std::abs(along - frame.hinge) > std::abs(frame.edge - frame.hinge)) frame.edge = along;
    }
    return frame;
}

bool clear_of_door(const Door& door, Vec3 q) {
    if (!door.node) return true;
    // Height is taken out of it: q is a copy, and moves to the middle of the door's box so that
    // the flat distance decides.
    q.y = (door.node->world_place() * middle(door.box)).y;
    for (const float open : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f}) {
        const Vec3 p = inverse(door.at(open)) * q;
        const Vec3 high = door.box.low + door.box.size;
        const Vec3 near{std::clamp(p.x, door.box.low.x, high.x), 0, std::clamp(p.z, door.box.low.z, high.z)};
        if (length(level(p) - near) < DOOR_CLEAR) return false;
    }
    return true;
}

}  // namespace

// The ground's height where a man can stand; infinite where he can't.
float Player::_exit_clear(Vec3 q, const Car& vehicle) const {
    // Infinity, since 0 and heights below it are good ground.
    constexpr float NO = std::numeric_limits<float>::infinity();
    const Hit floor = physics::ray({q.x, std::max(q.y, vehicle.position.y) + 2.2f, q.z}, {q.x, q.y - 3.8f, q.z}, C::GROUND | C::L_CAR, {this});
    if (!floor || (floor.body->layer & C::L_CAR) || std::abs(floor.point.y - vehicle.position.y) > 1.6f) return NO;
    const Transform stands{{}, {q.x, floor.point.y + 0.92f, q.z}};
    return physics::overlaps(Solid::capsule(0.34f, 1.7f), stands, IN_THE_WAY, 1, {this}).empty() ? floor.point.y : NO;
}

Vec3 Player::_exit_spot(const Car& vehicle) const {
    const Vec3 f = vehicle.fwd(), r = vehicle.right();
    for (const int side : {0, 1}) {
        const Door door(vehicle, side);
        const Vec3 way = level(vehicle.exit_point(side) - vehicle.position);
        const float outwards = dot(way, r) == 0 ? (side == 0 ? -1.0f : 1.0f) : dot(way, r) < 0 ? -1.0f : 1.0f;
        DoorFrame frame = frame_of(door, vehicle);
        // Without a door node the exit point stands in: outer lies OUT inside it, so that a = OUT
        // leads back to it, and a hinge 1 m ahead makes back -1.
        if (!frame.found) frame = {std::abs(dot(way, r)) - OUT, dot(way, f), dot(way, f) + 1, true};
        const float back = frame.edge > frame.hinge ? 1.0f : -1.0f;

        struct Place { float score, out, along; };
        std::vector<Place> places;
        for (int i = 0; i < 13; ++i)
            for (int j = 0; j < 33; ++j) {
                const float a = 0.45f + 0.1f * float(i), b = -1 + 0.1f * float(j);
                places.push_back({std::hypot(a - OUT, b - 0.15f), frame.outer + a, frame.edge + back * b});
            }
        std::stable_sort(places.begin(), places.end(), [](const Place& x, const Place& y) { return x.score < y.score; });
        int tried = 0;
        for (const Place& place : places) {
            const Vec3 q = vehicle.position + r * (outwards * place.out) + f * place.along;
            if (!world->is_walkable(q.x, q.z) || !clear_of_door(door, q)) continue;
            // Counted after the cheap tests, so a place that fails those costs none of the 40
            // tries; the 41st ends this side.
            if (++tried > MOST_TRIED) break;
            if (const float ground = _exit_clear(q, vehicle); std::isfinite(ground)) return {q.x, ground, q.z};
        }
    }
    // Boxed in on both sides: over the roof.
    const Hit roof = physics::ray(vehicle.position + UP * 4, vehicle.position, C::L_CAR);
    const bool room = roof && physics::overlaps(Solid::capsule(0.3f, 1.7f), {{}, roof.point + UP * 0.97f}, IN_THE_WAY, 1, {this}).empty();
    return room ? roof.point : NOWHERE;
}
