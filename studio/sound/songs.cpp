#include "studio/sound/ogg.h"
#include "studio/sound/recipes.h"
#include "studio/sound/song.h"
#include "studio/studio.h"

#include "platform/print.h"

// The radio's songs and the themes of the title menu: composed, played, checked.

using namespace synth;

namespace {

constexpr int SONGS = 4;       // of each station
constexpr int ATTEMPTS = 4;
constexpr float QUALITY = 0.4f, SMALL = 0.05f;    // the browser loads the smaller file

// What the title menu plays, each from the style of a station.
struct Theme { const char* name; Style (*style)(); int song; };
const Theme THEMES[] = {
    {"menu_trailer_theme", night_drive, 4},
    {"menu_neon_night",    night_drive, 5},
    {"menu_palm_drive",    marina_disco, 4},
    {"menu_sunset",        pier_lights, 4},
};

// A song that breaks a rule of the craft stays unheard, and the composer tries again.
void make(const Style& style, int song, const std::string& path, Shelf& shelf) {
    Verdict verdict;
    for (int attempt = 0; attempt < ATTEMPTS; attempt++) {
        const uint64_t seed = 1986 + uint64_t(song + 100 * attempt);
        const Score score = compose(style, song, seed_of(style.name, int(seed)));
        const Stereo sound = play(style, score, seed);
        const std::string bytes = as_ogg(sound, QUALITY, lead_sheet(score));
        verdict = check_song(style, score, from_ogg(bytes));
        if (!verdict.faults.empty()) continue;
        shelf.put("assets/" + path, bytes);
        shelf.put("assets/web/" + path, as_ogg(sound, SMALL));
        return;
    }
    for (const std::string& fault : verdict.faults) must(false, "%s: %s\n%s", path.c_str(), fault.c_str(), verdict.text.c_str());
}

std::vector<std::string> made_from(const Style& style) {
    std::vector<std::string> from = SONG_SOURCES;
    from.push_back("studio/sound/stations/" + style.name + ".cpp");
    return from;
}

}  // namespace

void songs(OrderBook& book) {
    for (const auto station : {night_drive, pier_lights, calle_caliente, chrome_avenue, tape_deck_city, lagoon_lounge, marina_disco,
                               static_garden, dawn_ferry})
        for (int song = 1; song <= SONGS; song++) {
            const std::string name = format("radio_%s_%d", station().name.c_str(), song);
            book.add({"music/" + name, made_from(station()),
                      [station, song, name](Shelf& shelf) { make(station(), song - 1, "music/" + name + ".ogg", shelf); }, true});
        }
    for (const Theme& theme : THEMES)
        book.add({std::string("music/") + theme.name, made_from(theme.style()),
                  [&theme](Shelf& shelf) { make(theme.style(), theme.song, format("audio/%s.ogg", theme.name), shelf); }, true});
}
