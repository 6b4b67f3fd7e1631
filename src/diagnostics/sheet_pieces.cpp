// Files such as the street kit hold many pieces that all stand at the origin. They are laid out in rows: a house beside its
// version for the distance, a palm's trunk beside its crown.
#include "diagnostics/sheet.h"

#include "diagnostics/yard.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float ROW_SHAPE = 7;                       // a row is that many times as long as it is high
constexpr float SHORTEST = 3.2f;                     // the same, for a row of few pieces: the band that is kept has no more height
constexpr float STREWN = 300;                        // m: nobody sees a ship where the whole city is in the picture
constexpr size_t MOST_IN_ROW = 14;

// Pieces of one thing stand apart by themselves; only such as hide each other need rows.
bool in_each_other(const std::vector<Visual*>& pieces) {
    size_t here = 0;
    for (const Visual* piece : pieces) here += length(level(piece->world_place().origin)) < 0.01f;
    return pieces.size() > 3 && here > pieces.size() / 2;
}

}  // namespace

Task Sheet::_pieces(std::string name) {
    const auto model = load_model("assets/models/" + name + ".glb");
    if (!model) co_return;
    std::vector<Visual*> pieces = model->all<Visual>();
    std::erase_if(pieces, [](const Visual* piece) { return !piece->mesh || piece->skeleton; });
    const bool strewn = box_of(*model).size.x > STREWN;
    if (!strewn && !in_each_other(pieces)) co_return;
    if (strewn) std::stable_sort(pieces.begin(), pieces.end(), [](const Visual* a, const Visual* b) { return a->mesh->box().size.x < b->mesh->box().size.x; });

    std::vector<Image> rows;
    for (size_t next = 0; next < pieces.size();) {
        Node* const row = add("Row");
        float at = 0, high = 0;
        for (size_t count = 0; next < pieces.size() && count < MOST_IN_ROW && (count < 2 || at < high * ROW_SHAPE); ++next, ++count) {
            const Box box = pieces[next]->mesh->box();
            Visual* const shown = row->add<Visual>(pieces[next]->name);
            shown->mesh = pieces[next]->mesh;
            shown->position = {at - box.low.x, -std::min(box.low.y, 0.0f), strewn ? -middle(box).z : 0};
            at += box.size.x * 1.12f + 0.3f, high = std::max(high, box.low.y + box.size.y);
        }
        Box all = box_of(*row);
        const float more = std::max(0.0f, all.size.y * SHORTEST - all.size.x);
        all.low.x -= more / 2, all.size.x += more;
        for (const bool night : {false, true}) {
            _yard->night(night);
            _yard->frame(all, 0.25f, 0.16f, 1.0f);
            co_await drawn(3);
            const Image seen = view::picture();
            rows.push_back(seen.cut({{0, float(seen.height()) * 0.22f}, {float(seen.width()), float(seen.height()) * 0.56f}}).resized(seen.width() / 2, int(float(seen.height()) * 0.28f)));
        }
        row->retire();
        co_await drawn(1);
    }
    if (rows.empty() || !rows[0].width()) co_return;

    constexpr int ROWS_A_SHEET = 12;                 // by day on the left, by night on the right
    const int width = rows[0].width(), height = rows[0].height(), all = int(rows.size()) / 2;
    for (int first = 0; first < all; first += ROWS_A_SHEET) {
        const int here = std::min(ROWS_A_SHEET, all - first);
        Image sheet(width * 2, height * here);
        for (int k = 0; k < here * 2; ++k) sheet.put(rows[size_t(first * 2 + k)], k % 2 * width, k / 2 * height, false);
        _save(sheet, name + format("_pieces%d", first / ROWS_A_SHEET));
    }
}
