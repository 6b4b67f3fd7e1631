#pragma once
#include "platform/node.h"

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// In a page the game starts with little more than its loading screen. This service asks the page for the rest, and
// opens each pack as it arrives. Elsewhere everything is there at once.
class ContentPack : public Node {
public:
    static ContentPack* I;
    static inline std::string state = "idle";              // then "downloading", at last "ready" or "error"
    static inline float progress = 0;                      // 0 to 1
    static inline std::string list = "data/content_version.txt";       // lines: name, bytes, and perhaps for which devices

    static bool needed(), loaded();
    static void ensure(Node* from);                        // makes the one service, where it is needed
    static std::string status_text();                      // for the player

    struct Chunk { std::string name; size_t size = 0; };   // size 0: nobody told
    static std::vector<Chunk> listed(std::string_view text, std::string_view profile);
    static bool mount(const Chunk& chunk);                 // takes it from the page; false, with a warning, when it is no pack

    std::vector<Chunk> chunks;
    std::set<std::string, std::less<>> mounted;
    size_t total = 0;                                      // bytes

    ContentPack();
    ~ContentPack() override;
    void entered() override;
    void step(float dt) override;

private:
    std::map<std::string, int> _tries;                     // by pack: how often it came damaged
};
