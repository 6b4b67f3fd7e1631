// What the passes have made, in the lines that tools look for. What our city does without counts as 0.
#include "dressing/dresser.h"

#include "city/world.h"
#include "core/settings.h"
#include "effects/breakables.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>
#include <cmath>

// Turns the counts that passes leave in _counts, by kind and then by district, into lines of text.
// _made sums one kind over its districts; tally reports what was added since its last call and
// keeps the totals told so far in _told; tell_tools prints running totals and changes neither map.
// So tally has to be called after each pass, before the next one adds to the same kinds.
int Dresser::_made(std::string_view kind) const {
    int all = 0;
    if (const auto found = _counts.find(kind); found != _counts.end())
        for (const auto& [district, count] : found->second) all += count;
    return all;
}

// A pass name that is not known here gives empty text, yet the call still moves the baseline.
std::string Dresser::tally(std::string_view pass) {
    const auto made = [&](std::string_view kind) {
        const auto before = _told.find(kind);
        // With 12 palms told before and 20 now, this gives 8; a kind not told yet counts from 0.
        return _made(kind) - (before == _told.end() ? 0 : before->second);
    };
    std::string text;
    if (pass == "lot_fill")
        text = format(" { \"kiosk\": %d, \"plaza\": %d, \"parking\": %d, \"cars\": %d } of %d yards,", made("kiosks"), made("small squares") + made("squares"), made("car parks"),
                      made("parked cars"), int(world.yard_lots.size()));
    if (pass == "beach_parks")
        text = format(" parks=%d kiosks=%d lots=%d palms=%d benches=%d promenade=%d", made("parks"), made("kiosks"), made("car parks"), made("Palm"), made("Bench"),
                      made("seats and palms by the beach"));
    if (pass == "street_green")
        text = format(" palms=%d (sq %d) beds=%d urns=%d layout_beds=%d rings=%d", made("Palm"), made("square palm beds"), made("greenery:FlowerBed0") + made("greenery:FlowerBed1"),
                      made("greenery:FlowerUrn"), made("palm beds") - made("Palm"), made("rings round palms"));
    // Every kind is brought up to date, not just those printed, or the next pass would be credited
    // with this one's work.
    for (const auto& [kind, districts] : _counts) _told[kind] = _made(kind);
    return text;
}

void Dresser::tell_tools() const {
    // Each pair is measured once. With fewer than two towers this start value is what gets
    // printed.
    float apart = 1e9f;
    for (size_t a = 0; a < world.lg_pts.size(); ++a)
        for (size_t b = 0; b < a; ++b) apart = std::min(apart, length(level(world.lg_pts[a] - world.lg_pts[b])));
    say("LGCHK towers=%d min_spacing_m=%.1f", int(world.lg_pts.size()), double(apart));

    std::string pieces;
    const std::string kit = "t549:";
    // The prefix is cut from the key: "t549:x" is printed as "x".
    for (const auto& [kind, districts] : _counts)
        if (kind.starts_with(kit)) pieces += format("%s\"%s\": %d", pieces.empty() ? "" : ", ", kind.c_str() + kit.size(), _made(kind));
    const auto nodes = world.children();
    const auto batches = std::count_if(nodes.begin(), nodes.end(), [](const Node* node) { return node->name.starts_with("t549_"); });
    say("T549 city_enrich { %s } batches=%d lite=%s", pieces.c_str(), int(batches), Settings::phone_lite() ? "true" : "false");
    const auto& items = Breakables::I->items;
    const auto breakable = std::count_if(items.begin(), items.end(), [&](const Breakables::Item& one) { return one.kind.starts_with(kit); });
    const Json plan = files::json("data/t549/placements.json");
    // A plan that is no object, or has no such list, is told as listed=0.
    const Json listed = plan.is_object() ? plan.value("breakables", Json::array()) : Json::array();
    say("T549 breakables listed=%d registered=%d nudged=%d nudge_fail=%d", int(listed.size()), int(breakable), nudged, no_place);

    say("T510_DRESS bayfront=0 towers=0 open=%d cyan=0 warehouse_uv=0 facade=0 fences=%d world_planters=%d signs_bollards=%d children=0 ground=false", _made("groups on bare paving"),
        _made("fences"), _made("Planter"), _made("StreetSign") + _made("Bollard"));
}
