#pragma once
#include "platform/visual.h"

#include "core/marks.h"
#include "vehicles/car.h"

// One of a vehicle's front doors: its box in its own space, and where it stands at an angle.
struct Door {
    const Node* node = nullptr;                  // null: it has none
    Box box;
    float closed = 0, outwards = -1;             // rad; -1 for the left one

    Door(const Car& car, int side) : node(car.model ? car.model->child(side == 0 ? "DoorL" : "DoorR") : nullptr), outwards(side == 0 ? -1.0f : 1.0f) {
        if (!node) return;
        closed = node->marked(marks::R0, node->rotation.y);
        const Transform inside = inverse(node->world_place());
        bool any = false;
        for (const Visual* part : node->all<Visual>()) {
            if (!part->mesh) continue;
            const Box b = inside * part->world_place() * part->mesh->box();
            box = std::exchange(any, true) ? joined(box, b) : b;
        }
        if (!any) node = nullptr;
    }
    Transform at(float open) const {             // 0 to 1
        const float yaw = closed + outwards * Car::DOOR_SWING * open;
        return node->parent()->world_place() * Transform{basis(Vec3{node->rotation.x, yaw, node->rotation.z}), node->position};
    }
    Vec3 corner(int i) const { return box.low + box.size * Vec3{i & 1 ? 1.0f : 0.0f, i & 2 ? 1.0f : 0.0f, i & 4 ? 1.0f : 0.0f}; }       // of 8
};
