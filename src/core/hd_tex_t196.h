#pragma once
#include "core/content_pack.h"

// A page plays with small pictures first. Some seconds into the game their fine versions arrive and take their places,
// and after them the songs of the radio.
struct hd_tex_t196 {
    static bool wanted();
    static void start();                                   // once a game has started
};

class HdTex : public Node {
public:
    static constexpr float DELAY_S = 6, BUDGET_MS = 4;     // before anything is fetched; of a frame
    static constexpr float PATIENCE_S = 20;                // with the packs that are missing

    static inline std::string list = "data/hdtex_version.txt";         // lines: P, name and bytes of a pack; T and a picture's path

    std::vector<ContentPack::Chunk> packs;
    std::vector<std::string> texs;                         // paths of the pictures to read anew
    std::string state = "wait";                            // fetch, swap, done; "off": no pack is listed

    HdTex() { runs = ALWAYS; }
    void entered() override;
    void step(float dt) override;

private:
    void _fetch(float dt), _swap();

    float _waited = 0, _longest = 0;                       // s; ms
    float _quiet = 0;                                      // s since a pack has come
    bool _news = false;                                    // one has come whose pictures aren't shown yet
    std::map<std::string, bool> _handled;                  // by pack: whether it could be mounted
    size_t _next = 0, _bytes = 0;
    int _swapped = 0;
    int64_t _began = 0;                                    // us
};
