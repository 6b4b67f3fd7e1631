#include "studio/sound/ogg.h"
#include "studio/sound/recipes.h"
#include "studio/sound/song.h"
#include "studio/studio.h"

// The radio's songs and the themes of the title menu: composed from seeds, played, checked.

using namespace synth;

namespace {

constexpr int SONGS = 4;       // of each station
constexpr int ATTEMPTS = 4;

// A song that breaks a rule of the craft stays unheard, and the composer tries again.
void make(const Style& style, uint64_t seed, const std::string& path, Shelf& shelf) {
    std::vector<std::string> faults;
    for (int attempt = 0; attempt < ATTEMPTS; attempt++, seed += 100) {
        const Score score = compose(style, seed_of(style.name, int(seed)));
        const std::string bytes = as_ogg(play(style, score, seed), 0.4f);
        faults = check_song(style, score, from_ogg(bytes)).faults;
        if (faults.empty()) return shelf.put(path, bytes);
    }
    for (const std::string& fault : faults) must(false, "%s: %s", path.c_str(), fault.c_str());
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
