#pragma once
#include "platform/node.h"

#include <string>

// "High quality graphics" of a page: one more pack with finer models. Elsewhere they are there anyway.
class HdPack : public Node {
public:
    static HdPack* I;
    static inline std::string state = "off";               // then "downloading", at last "ready" or "error"
    static inline float progress = 0;                      // 0 to 1

    static bool wanted(), active();
    static void sync();                                    // whenever settings are applied: begins when the player wants it
    static std::string status_text();                      // for the player; empty when there is nothing to tell

    HdPack() { runs = ALWAYS; }
    ~HdPack() override;
    void entered() override;
    void step(float dt) override;
};
