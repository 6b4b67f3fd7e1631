#include "studio/crafts.h"
#include "studio/look/sounds.h"
#include "studio/studio.h"

#include "platform/files.h"
#include "platform/print.h"

// studio make          makes what is missing or has changed
// studio make NAME     only what is called so, or begins so, and what that is made from
// studio list          names everything that can be made
// studio sheet FOLDER  draws how the sounds and songs in assets/ look there, and writes what the songs play
int main(int count, char** words) {
    const std::string_view task = count > 1 ? words[1] : "make", which = count > 2 ? words[2] : "";
    if (!files::exists("studio/studio.h")) return warn("Run the studio in the folder that holds its sources."), 1;

    OrderBook book;
    city_recipes(book);
    people_recipes(book);
    thing_recipes(book);
    vehicle_recipes(book);
    sound_recipes(book);
    type_recipes(book);

    if (task == "make") return book.make(which);
    if (task == "list") {
        for (const std::string& name : book.names()) say("%s", name.c_str());
        return 0;
    }
    if (task == "sheet" && count > 2) return draw_sounds(which) ? 0 : 1;
    return warn("studio make [NAME], studio list, or studio sheet FOLDER"), 1;
}
