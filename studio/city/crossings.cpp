/*
 * Finds where zebras fit on the arms of junctions: find_crossings goes node by node, asks
 * junction_reach where the carriageway comes free, then tests the ground behind both kerbs, and
 * crossings() keeps the result for later callers.
 */
#include "studio/city/crossings.h"

#include "studio/city/cells.h"

#include <algorithm>

Outline leaving(const Street& street, int node) {
    Outline line = street.line;
    if (street.from != node) std::reverse(line.begin(), line.end());
    return line;
}

// Two carriageways part where their nearer edges cross. A street that goes straight on takes nothing away.
float junction_reach(int street, int node) {
    const auto way_out = [&](int s) { return unit(along(leaving(plan().streets[s], node), 12).at - plan().nodes[node]); };
    const Vec2 way = way_out(street);
    const float half = plan().streets[street].width / 2;
    float reach = 0;
    for (int other : plan().streets_at[node]) {
        const Vec2 away = way_out(other);
        const float sine = std::abs(dot(right_of(way), away)), cosine = dot(way, away);
        // A sine below 0.35, about 20 degrees, counts as straight on; it also keeps the division
        // below from blowing up.
        if (other == street || sine < 0.35f) continue;
        // At a right angle the cosine is 0, so a street 14 m wide takes 7 m; the sharper the
        // angle, the more.
        reach = std::max(reach, (plan().streets[other].width / 2 + half * cosine) / sine);
    }
    return reach;
}

namespace {

bool has_signal(int node) {
    const auto& streets = plan().streets_at[node];
    return streets.size() > 2 && std::any_of(streets.begin(), streets.end(), [](int s) { return plan().streets[s].width >= 14; });
}

std::vector<Crossing> find_crossings() {
    std::vector<Crossing> found;
    for (int node = 0; node < int(plan().nodes.size()); ++node) {
        if (plan().streets_at[node].size() < 3) continue;
        for (int number : plan().streets_at[node]) {
            const Street& street = plan().streets[number];
            const float back = junction_reach(number, node) + ZEBRA_BACK + ZEBRA_DEPTH / 2;
            // Here back is the middle of the zebra. A reach of 7 makes it 12, so a street under 36
            // m gets none.
            if (!street.traffic || back + 6 > length(street.line) / 2) continue;
            const Station middle = along(leaving(street, node), back);
            const Vec2 kerb = right_of(middle.way) * (street.width / 2 + 1.6f);
            if (!cells().beside_street(middle.at + kerb, 0.6f) || !cells().beside_street(middle.at - kerb, 0.6f)) continue;
            found.push_back({number, node, middle.at, middle.way, street.width, has_signal(node)});
        }
    }
    return found;
}

}  // namespace

const std::vector<Crossing>& crossings() {
    // Built on the first call and kept: a plan changed afterwards has no effect here.
    static const std::vector<Crossing> all = find_crossings();
    return all;
}
