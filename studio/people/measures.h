#pragma once
#include "platform/image.h"
#include "platform/math.h"

#include <array>
#include <mutex>
#include <string>
#include <vector>

// Finished bodies, taken apart as the game loads them, for what can only be measured there: how thick people are, how
// cloth lies on them, and how light the pictures are over which the game lays its dyes. What breaks a rule is named.
struct BodyPiece {
    std::string name;                                    // of its mesh: "Street_Shirt"
    std::vector<Vec3> points;                            // as people are sculpted
    std::vector<std::array<uint16_t, 4>> bones;          // of the rig
    std::vector<Vec4> weights;
    std::vector<Vec2> cloth, places;                     // on the bolt; in the picture
    std::vector<uint32_t> indices;
    Image picture;
};
std::vector<BodyPiece> pieces_of(const std::string& kind);

// The game's models belong to one thread at a time, and recipes are made on many: whoever loads one holds this until it is gone.
[[nodiscard]] std::unique_lock<std::mutex> loading_alone();

// One skeleton for all: whatever a file adds to it or turns, clips of other files would do to the body.
void check_file(const std::string& path, size_t clips);  // how many clips it must bring, at least; 0: none
void check_girth(const std::string& kind, const std::vector<BodyPiece>& body);
void check_cloth(const std::string& kind, const std::vector<BodyPiece>& body);
void check_dyes(const std::string& kind, const std::vector<BodyPiece>& body);
