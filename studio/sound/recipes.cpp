/*
 * Holds the lists of sources that sounds and songs are made from, and enters the orders for both
 * in one book.
 */
#include "studio/sound/recipes.h"

#include "studio/crafts.h"

const std::vector<std::string> SOUND_SOURCES{"studio/sound/sounds.cpp",  "studio/sound/guns.cpp",  "studio/sound/impacts.cpp",
                                             "studio/sound/bodies.cpp",  "studio/sound/loops.cpp", "studio/sound/interface.cpp",
                                             "studio/sound/engines.cpp"};
// songs.cpp adds the station's own file to a copy of this list.
const std::vector<std::string> SONG_SOURCES{"studio/sound/compose.cpp", "studio/sound/tune.cpp", "studio/sound/play.cpp",
                                            "studio/sound/check_song.cpp", "studio/sound/song.h"};

void sound_recipes(OrderBook& book) {
    sound_effects(book);
    songs(book);
}
