#pragma once
#include "platform/body.h"

#include <string>
#include <string_view>
#include <vector>

class Car;
class Humanoid;

// What the game must know of each vehicle's model: where people sit, hold on and get in, where lamps are, what is solid.
// Points are in the vehicle's own space: x to its left, where the driver sits, y up, z forward.
struct CarArt {
    std::string_view kind;
    float length, width, belt;                   // m: belt is the height where the windows begin
    Vec3 seat, foot, wheel, entry, lamp;         // hips, between the feet, middle of the steering wheel; lamps come in pairs
    Vec3 hand{}, peg{};                          // two-wheelers: the left grip and foot; x 0: none
    float lean = 0, knees = 0;                   // rad: of a rider's back; of his knees outwards
    float crank = 0;                             // m from its middle to a pedal
};

const CarArt* car_art(std::string_view kind);    // null: there is no such vehicle
struct CarHull { std::string name; Solid solid; Vec3 at; };
std::vector<CarHull> car_hulls(std::string_view kind);

// Fits a loaded model to its vehicle.
namespace car_art_of {
    Node* unwrap(std::unique_ptr<Node>& root);   // the node that holds "Body"; null without one
    void configure(Car& car);                    // materials of its own, by their names
    void refit(Car& car);                        // its colliders
    Transform entry(const Car& car, int side);
    Transform seated(Car& car, Humanoid& body, int slot);
    std::vector<Vec3> lights(const Car& car);
    void update_lod(Car& car, float distance);
}
