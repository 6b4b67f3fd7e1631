#pragma once

// The eleven parts of a limp body.
struct RagPart {
    const char *from, *to;                       // bones
    float radius, kg;                            // m, of a body of the model's own size
    int parent;
    float swing, twist;                          // rad; 0: a hinge
    float launch;                                // share of the push that it takes
    float release;                               // s after which it leaves a playing clip
};
inline constexpr RagPart RAG_PARTS[] = {
    // from           to              radius   kg   parent  swing  twist  launch  release
    {"Hips",         "Spine1",       0.135f,  12.0f,  -1,    0,     0,     1.00f,  0},
    {"Spine1",       "Neck",         0.150f,  14.0f,   0,  0.38f, 0.22f,   1.20f,  0.05f},
    {"Neck",         "HeadTop_End",  0.110f,   5.0f,   1,  0.42f, 0.28f,   1.30f,  0.05f},
    {"LeftArm",      "LeftForeArm",  0.060f,   2.5f,   1,  0.95f, 0.55f,   1.05f,  0.1f},
    {"LeftForeArm",  "LeftHand",     0.050f,   1.8f,   3,    0,     0,     1.00f,  0.1f},
    {"RightArm",     "RightForeArm", 0.060f,   2.5f,   1,  0.95f, 0.55f,   1.05f,  0.1f},
    {"RightForeArm", "RightHand",    0.050f,   1.8f,   5,    0,     0,     1.00f,  0.1f},
    {"LeftUpLeg",    "LeftLeg",      0.080f,   7.0f,   0,  0.90f, 0.28f,   0.32f,  0},
    {"LeftLeg",      "LeftFoot",     0.065f,   4.0f,   7,    0,     0,     0.18f,  0},
    {"RightUpLeg",   "RightLeg",     0.080f,   7.0f,   0,  0.90f, 0.28f,   0.32f,  0},
    {"RightLeg",     "RightFoot",    0.065f,   4.0f,   9,    0,     0,     0.18f,  0},
};
enum { PELVIS, CHEST, HEAD, LEFT_ARM, LEFT_FOREARM, RIGHT_ARM, RIGHT_FOREARM, LEFT_THIGH, LEFT_SHIN, RIGHT_THIGH, RIGHT_SHIN, RAG_COUNT };

constexpr float STRAIGHT = -0.05f, FOLDED = 2.4f;          // rad that knees and elbows bend
