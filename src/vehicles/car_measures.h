#pragma once
#include "platform/math.h"

#include <string_view>

// Where people sit, wheels turn and doors hang. The game places bodies, beams and collisions by these numbers, the studio
// builds the models around them, and its checks compare against them. Left is +x; the right side mirrors it.
struct RoadMeasures {
    std::string_view kind;
    float length, width, belt, roof;         // m
    Vec3 seat, feet, steering, lamp;         // hips, midway between the ankles, middle of the wheel, left headlight
    float wheel_radius, wheel_width, wheel_x, front_z, rear_z;
    float hinge_z, door_end_z;               // front door
    float slide = 0, recline = 0;            // m that the driver's seat stands further ahead, so that he reaches the wheel; rad of both backs
};

inline constexpr RoadMeasures ROAD[] = {
    // kind       length  width   belt    roof     seat                    feet                    steering                lamp                        wheels: r, width, x, front, rear          door
    {"wedge",       4.30f, 1.82f, 0.67f, 1.170f, {0.365f, 0.36f, -0.20f}, {0.365f, 0.240f, 0.43f}, {0.365f, 0.690f, 0.07f}, {0.6200f, 0.411f, 2.1490f}, 0.31f, 0.24f, 0.770f, 1.30f, -1.28f,  0.45f, -0.62f, 0, 0.5f},
    {"sedan",       4.80f, 1.88f, 0.88f, 1.465f, {0.400f, 0.49f,  0.20f}, {0.400f, 0.340f, 0.73f}, {0.400f, 0.800f, 0.53f}, {0.5700f, 0.574f, 2.3910f}, 0.32f, 0.20f, 0.820f, 1.42f, -1.33f,  0.84f, -0.22f},
    {"taxi",        4.80f, 1.88f, 0.88f, 1.465f, {0.400f, 0.49f,  0.20f}, {0.400f, 0.340f, 0.73f}, {0.400f, 0.800f, 0.53f}, {0.5700f, 0.574f, 2.3910f}, 0.32f, 0.20f, 0.820f, 1.42f, -1.33f,  0.84f, -0.22f},
    {"police",      4.80f, 1.88f, 0.88f, 1.465f, {0.400f, 0.49f,  0.20f}, {0.400f, 0.340f, 0.73f}, {0.400f, 0.800f, 0.53f}, {0.5700f, 0.574f, 2.3910f}, 0.32f, 0.20f, 0.820f, 1.42f, -1.33f,  0.84f, -0.22f},
    {"van",         5.10f, 2.02f, 1.15f, 1.960f, {0.460f, 0.75f,  1.21f}, {0.460f, 0.475f, 1.73f}, {0.460f, 1.160f, 1.61f}, {0.7000f, 0.870f, 2.6410f}, 0.34f, 0.22f, 0.880f, 2.02f, -1.45f,  1.66f,  0.70f},
    {"ambulance",   5.70f, 2.12f, 1.15f, 2.350f, {0.460f, 0.75f,  1.51f}, {0.460f, 0.475f, 2.03f}, {0.460f, 1.160f, 1.91f}, {0.7500f, 0.870f, 2.9410f}, 0.36f, 0.24f, 0.920f, 2.34f, -1.60f,  1.96f,  1.00f},
    {"firetruck",   6.60f, 2.22f, 1.30f, 2.160f, {0.460f, 0.75f,  1.96f}, {0.460f, 0.475f, 2.48f}, {0.460f, 1.300f, 2.36f}, {0.8000f, 1.000f, 3.3910f}, 0.42f, 0.28f, 0.950f, 2.74f, -1.70f,  2.42f,  1.44f},
    {"coupe",       4.55f, 1.78f, 0.79f, 1.315f, {0.365f, 0.46f,  0.16f}, {0.365f, 0.270f, 0.83f}, {0.365f, 0.795f, 0.65f}, {0.5518f, 0.450f, 2.3236f}, 0.31f, 0.21f, 0.765f, 1.30f, -1.15f,  0.82f, -0.30f, 0.10f, 0.2f},
    {"convertible", 4.90f, 1.88f, 0.84f, 1.316f, {0.390f, 0.49f,  0.14f}, {0.390f, 0.270f, 0.95f}, {0.390f, 0.845f, 0.77f}, {0.5828f, 0.500f, 2.4986f}, 0.32f, 0.21f, 0.815f, 1.42f, -1.25f,  0.72f, -0.42f, 0.22f},
    {"gt",          4.88f, 1.95f, 0.76f, 1.255f, {0.400f, 0.40f, -0.04f}, {0.400f, 0.270f, 0.72f}, {0.400f, 0.765f, 0.54f}, {0.6045f, 0.420f, 2.4886f}, 0.33f, 0.25f, 0.830f, 1.35f, -1.42f,  0.70f, -0.33f, 0.18f, 0.3f},
    {"sports",      4.24f, 1.85f, 0.68f, 1.140f, {0.365f, 0.32f, -0.15f}, {0.365f, 0.270f, 0.57f}, {0.365f, 0.685f, 0.39f}, {0.5735f, 0.310f, 2.1690f}, 0.31f, 0.24f, 0.785f, 1.22f, -1.38f,  0.68f, -0.32f, 0.14f, 0.3f},
};

// What one bumps into above the belt: how wide, high and long, and where.
struct Cabin { std::string_view kind; const char* name; Vec3 size, at; };
inline constexpr Cabin CABINS[] = {
    {"police",      "RoadCabHull",    {1.4288f, 0.585f, 1.51f}, {0, 1.1725f, 0.055f}},  {"taxi",      "RoadCabHull",    {1.4288f, 0.585f, 1.51f}, {0, 1.1725f, 0.055f}},
    {"sedan",       "RoadCabHull",    {1.4288f, 0.585f, 1.51f}, {0, 1.1725f, 0.055f}},  {"van",       "RoadCabHull",    {1.7372f, 0.81f, 1.78f},  {0, 1.555f, 1.16f}},
    {"van",         "RoadModuleHull", {1.9594f, 0.81f, 2.72f},  {0, 1.555f, -1.09f}},   {"ambulance", "RoadCabHull",    {1.8232f, 0.81f, 2.08f},  {0, 1.555f, 1.31f}},
    {"firetruck",   "RoadCabHull",    {1.9092f, 0.86f, 2.65f},  {0, 1.73f, 1.475f}},    {"coupe",     "RoadCabHull",    {1.3528f, 0.525f, 1.67f}, {0, 1.0525f, 0.095f}},
    {"firetruck",   "RoadModuleHull", {2.1534f, 0.73f, 3.35f},  {0, 1.665f, -1.525f}},
    {"convertible", "RoadScreenHull", {1.598f, 0.476f, 0.22f},  {0, 1.078f, 0.82f}},    {"gt",        "RoadCabHull",    {1.482f, 0.495f, 1.76f},  {0, 1.0075f, -0.06f}},
    {"sports",      "RoadCabHull",    {1.406f, 0.46f, 1.72f},   {0, 0.91f, -0.19f}},    {"bike",      "FrameHull",      {0.46f, 0.82f, 1.65f},    {0, 0.51f, 0}},
    {"moto",        "RoadsterHull",   {0.62f, 0.94f, 2},        {0, 0.61f, 0}},         {"dirt",      "TrailFrameHull", {0.62f, 0.94f, 2.08f},    {0, 0.62f, 0}},
    {"boat",        "RunaboutHull",   {2.36f, 0.82f, 7.12f},    {0, 0.61f, 0.03f}},     {"heli",      "CabinHull",      {1.78f, 1.68f, 4.5f},     {0, 1.27f, 0.28f}},
    {"heli",        "TailBoomHull",   {0.42f, 0.45f, 4.05f},    {0, 1.75f, -3.34f}},    {"plane",     "TrainerFuselageHull", {1.48f, 1.7f, 7.85f}, {0, 1.25f, -0.1f}},
    {"plane",       "HighWingHull",   {10.5f, 0.16f, 1.35f},    {0, 2.45f, 0}},         {"glider",    "ControlFrameHull", {1.5f, 1.65f, 2.6f},    {0, 1.05f, 0.1f}},
    {"glider",      "DeltaSailHull",  {9.85f, 0.12f, 2.5f},     {0, 2.61f, -0.6f}},     {"tank",      "TrackedHull",    {3.55f, 1.55f, 7.15f},    {0, 0.86f, -0.05f}},
    {"tank",        "TurretHull",     {2.25f, 1.15f, 2.8f},     {0, 2.02f, -0.25f}},
};

constexpr float OVERHEAD = 1.85f;            // m: nobody sees a dent in a roof that lies higher

constexpr const RoadMeasures& road_measures(std::string_view kind) {
    for (const RoadMeasures& m : ROAD) if (m.kind == kind) return m;
    return ROAD[0];
}

// The same for all that is no road car. `under` is how far below the hips something must carry them; 0: one stands.
struct CraftMeasures {
    std::string_view kind;
    Vec3 seat, left, right, foot, lamp;      // the driver's hips, both grips, his left ankle, the left headlight; lamp.z 0: none
    float under;
    Vec2 size;                               // m: width and length of what collides
    std::string_view nodes;                  // what the game moves, besides Body
    float stride = 0;                        // m that the right foot stands further ahead
};

inline constexpr CraftMeasures CRAFTS[] = {
    {"bike",   {0,     1.07f, -0.11f}, {0.27f, 1.075f,  0.29f}, {-0.27f, 1.075f, 0.29f}, {0.115f, 0.415f, -0.29f}, {0, 0.860f, 0.638f}, 0.10f, {0.46f, 1.65f}, "WheelF WheelR", 0.24f},
    {"moto",   {0,     0.99f, -0.17f}, {0.30f, 1.170f,  0.23f}, {-0.30f, 1.170f, 0.23f}, {0.230f, 0.465f, -0.22f}, {0, 0.950f, 0.884f}, 0.10f, {0.62f, 2.00f}, "WheelF WheelR"},
    {"dirt",   {0,     1.13f, -0.13f}, {0.36f, 1.280f,  0.27f}, {-0.36f, 1.280f, 0.27f}, {0.250f, 0.570f,  0.06f}, {0, 1.065f, 0.820f}, 0.10f, {0.62f, 2.08f}, "WheelF WheelR"},
    {"boat",   {0.42f, 1.20f, -0.62f}, {0.53f, 1.360f, -0.35f}, { 0.31f, 1.360f, -0.35f}, {0.530f, 0.560f, -0.15f}, {0.35f, 0.96f, 2.90f}, 0.10f, {2.36f, 7.12f}, "BoatProp Steering"},
    {"heli",   {0.42f, 0.90f,  0.90f}, {0.66f, 1.040f,  0.90f}, { 0.42f, 1.120f,  1.18f}, {0.530f, 0.760f,  1.50f}, {0, 0.770f, 2.290f}, 0.10f, {1.94f, 8.30f}, "RotorMain RotorBlur RotorTail RotorTailBlur"},
    {"plane",  {0.30f, 0.92f,  1.05f}, {0.41f, 1.220f,  1.48f}, { 0.19f, 1.220f,  1.48f}, {0.410f, 0.720f,  1.66f}, {}, 0.10f, {10.5f, 7.85f}, "Prop"},
    {"glider", {0,     0.98f,  0.35f}, {0.25f, 1.230f,  0.64f}, {-0.25f, 1.230f,  0.64f}, {}, {}, 0, {9.85f, 2.60f}, ""},
    {"tank",   {0.52f, 1.10f,  2.30f}, {0.63f, 1.360f,  2.72f}, { 0.41f, 1.360f,  2.72f}, {0.630f, 0.690f,  2.85f}, {1.30f, 1.40f, 3.41f}, 0.10f, {3.55f, 7.15f},
     "Turret Gun Muzzle MG TrackL TrackR Wheel_L1 Wheel_L2 Wheel_R1 Wheel_R2 Sprocket_L Sprocket_R Idler_L Idler_R"},
};
