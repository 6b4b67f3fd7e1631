#include "studio/sound/ogg.h"
#include "studio/sound/recipes.h"
#include "studio/sound/song.h"
#include "studio/studio.h"

// The radio's songs and the themes of the title menu: composed from seeds, played, checked.

using namespace synth;

namespace {

struct Station { const char *name, *style; };    // as the radio announces it, and the style of its music
constexpr int SONGS = 4;                         // of each station

void make(const Style& style, uint64_t seed, const std::string& path, Shelf& shelf) {
    const Score score = compose(style, seed_of(style.name, int(seed)));
    const std::string bytes = as_ogg(play(style, score, seed), 0.4f);
    for (const std::string& fault : check_song(style, score, from_ogg(bytes)).faults) must(false, "%s: %s", path.c_str(), fault.c_str());
    shelf.put(path, bytes);
}

}  // namespace

void songs(OrderBook& book) {
    for (const Style& style : styles())
        for (int song = 1; song <= SONGS; song++) {
            const std::string name = "radio_" + style.name + "_" + std::to_string(song);
            book.add({"music/" + name, SONG_SOURCES,
                      [&style, song, name](Shelf& shelf) { make(style, 1985 + uint64_t(song), "assets/music/" + name + ".ogg", shelf); }});
        }
}
