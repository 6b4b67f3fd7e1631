// Every house by itself: from the street and from behind by day, from the street by night, and beside each its version for
// the distance. What the two do not share shows where they lie side by side.
#include "diagnostics/sheet.h"

#include "diagnostics/yard.h"

#include "platform/assets.h"
#include "platform/run.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

Task Sheet::_houses(std::string name) {
    constexpr int HOUSES_A_SHEET = 10;
    struct { float heading; bool night; } const VIEWS[] = {{0.5f, false}, {0.5f + PI, false}, {-0.5f, true}};
    const auto family = load_model("assets/models/" + name + ".glb");
    if (!family) co_return;
    std::vector<Visual*> near;
    for (Visual* house : family->all<Visual>())
        if (house->mesh && !house->name.ends_with(".far")) near.push_back(house);

    Image sheet;
    int width = 0, height = 0;
    for (size_t k = 0; k < near.size(); ++k) {
        const int row = int(k) % HOUSES_A_SHEET, rows = std::min(HOUSES_A_SHEET, int(near.size() - k) + row);
        int column = 0;
        for (const auto& [heading, night] : VIEWS)
            for (Visual* house : {near[k], family->find<Visual>(near[k]->name + ".far")}) {
                Visual* const shown = add<Visual>("House");
                shown->mesh = house ? house->mesh : nullptr;
                _yard->night(night, false);      // houses shine by themselves
                _yard->frame(near[k]->mesh->box(), heading, 0.3f, 1);
                co_await drawn(2);                    // shadows come a frame later
                const Image seen = view::picture();
                width = seen.width(), height = seen.height();
                if (!sheet.width()) sheet = Image(width * 6, height * rows);
                sheet.put(seen, column++ * width, row * height, false);
                shown->retire();
            }
        if (row == rows - 1) {
            _save(sheet, name + "_" + std::to_string(int(k) / HOUSES_A_SHEET));
            sheet = Image();
        }
    }
}
