/*
 * Decides once for the whole city which shops each lot has, with their place, width, name and
 * awning. open_shops walks the lots in the order of the plan and asks one Signwriter for names and
 * colours; shops_in keeps the result and hands out the part for one lot. All draws come from a
 * single sequence, so a lot added, removed or moved in the plan can change the shops of the lots
 * after it.
 */
#include "studio/city/house.h"

#include "studio/studio.h"

#include "platform/json.h"
#include "platform/random.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

// Who sells what behind which awning.

namespace {

const char* const OWNERS[] = {"Rosa", "Manny", "Ines", "Frankie", "Dolores", "Big Al", "Coco", "Hector", "Yvette", "Nando", "Trixie",
                              "Moe", "Carmen", "Gus", "Lola", "Ricky", "Odette", "Paco", "Mimi", "Vince", "Estela", "Duke",
                              "Pearl", "Tito", "Bianca"};
const char* const TRADES[] = {"Records", "Bakery", "Barber", "Books", "Cigars", "Cameras", "Deli", "Dresses", "Flowers", "Furniture",
                              "Grocery", "Hats", "Ice Cream", "Jeans", "Juice Bar", "Keys", "Luggage", "Pets", "Pizza", "Radios",
                              "Shoes", "Swimwear", "Toys", "Typewriters", "Watches"};
const char* const AWNINGS[] = {"#e2476b", "#1fa7a0", "#f2a03d", "#3f6fc4", "#7a4fb0", "#d8c13a", "#e8735a", "#2f8f5b"};

// How wide a shop is in each kind of house; kinds that aren't listed have none unless the plan names one.
const std::map<std::string, float> SHOP_WIDTH = {
    {"shop_row", 7.5f}, {"town_shop", 10}, {"narrow_shop", 14}, {"town_wide", 12}, {"deco_hotel", 9}, {"club", 30}, {"diner", 30},
};
constexpr float NARROW_HOTEL = 13;                   // m: there the lobby takes all of the front
const std::set<std::string> AT_WORK = {"hospital", "garage", "police_station", "fire_station", "seaview_hotel", "beach_club", "kiosk",
                                       "sound_stage", "tower"};

class Signwriter {
public:
    // Uses up the plan's list for this kind of house first, then makes up names from owners and
    // trades. Each name made up is removed from _left, so it can't be dealt twice.
    std::string name(const Lot& lot) {
        const Json& names = plan_json()["names"];
        std::string list = "shops";
        if (lot.family == "club") list = "clubs";
        if (lot.family == "diner") list = "diners";
        if (list == "shops" && lot.district == "Port Lumiere") list = "quay_shops";
        for (const Json& name : names[list])
            if (_taken.insert(name.get<std::string>()).second) return name;
        must(!_left.empty(), "There are more shops than names for them");
        // Nothing is left to draw from, and the range below would be empty.
        if (_left.empty()) return "Shop";
        size_t at = 0;
        std::string trade;
        // Nine draws at most; if all hit one of the last six trades, the ninth is kept, so this
        // can't loop for ever.
        for (int tries = 0; tries < 9; ++tries) {    // neighbours sell different things
            at = size_t(_dice.whole(0, int(_left.size()) - 1)), trade = _left[at].substr(_left[at].find("'s ") + 3);
            if (std::find(_lately.begin(), _lately.end(), trade) == _lately.end()) break;
        }
        _lately[_turn++ % _lately.size()] = trade;
        // Moving the entry to the end makes removal cheap; the order of _left doesn't matter, as
        // it is drawn from at random.
        std::swap(_left[at], _left.back());
        const std::string made = std::move(_left.back());
        _left.pop_back();
        return list == "clubs" ? _instead(made, {"Lounge", "Disco", "Club"}) : list == "diners" ? _instead(made, {"Diner", "Grill", "Kitchen"}) : made;
    }
    Signwriter() {
        for (const char* owner : OWNERS)
            for (const char* trade : TRADES) _left.push_back(std::string(owner) + "'s " + trade);
    }
    void take(const std::string& name) { _taken.insert(name); }
    std::string awning() { return AWNINGS[_dice.whole(0, std::size(AWNINGS) - 1)]; }

private:
    // The same owner with a trade that suits the house.
    std::string _instead(const std::string& made, std::initializer_list<const char*> trades) {
        // Keeps the "'s " with the owner: "Rosa's Bakery" becomes "Rosa's " and then, in a club,
        // "Rosa's Lounge". If all the trades are taken for this owner, the name stays as it was
        // made.
        const std::string owner = made.substr(0, made.find("'s ") + 3);
        for (const char* trade : trades)
            if (_taken.insert(owner + trade).second) return owner + trade;
        return made;
    }

    // A fixed seed, so that the shops have the same names on each run.
    Random _dice{1986};
    std::set<std::string> _taken;                    // names that the plan has given
    std::array<std::string, 6> _lately;              // what the last shops sell
    size_t _turn = 0;
    std::vector<std::string> _left;                  // owners and trades that are still to be had
};

std::vector<std::vector<Shop>> open_shops() {
    std::vector<std::vector<Shop>> all(plan().lots.size());
    Signwriter writer;
    // All names from the plan must be taken before the first one is dealt, or an early shop could
    // get the name of a later lot.
    for (const Lot& lot : plan().lots) writer.take(lot.name);
    for (const Lot& lot : plan().lots) {
        const auto kind = SHOP_WIDTH.find(lot.family);
        if (!lot.built() || AT_WORK.contains(lot.family) || (kind == SHOP_WIDTH.end() && lot.name.empty())) continue;
        if (lot.family == "deco_hotel" && lot.width < NARROW_HOTEL && lot.name.empty()) continue;
        // Rounds up from 0.6: at 10 m a shop, a lot of 27 m gets int(3.1) = 3 and one of 25 m
        // int(2.9) = 2.
        const int count = kind == SHOP_WIDTH.end() ? 1 : std::max(1, int(lot.width / kind->second + 0.4f));
        const float share = lot.width / float(count);
        for (int k = 0; k < count; ++k) {
            // The lot's own name goes to its first shop only.
            const std::string name = k == 0 && !lot.name.empty() ? lot.name : writer.name(lot);
            const float x = lot.family == "motel" ? -lot.width / 2 + 2 : -lot.width / 2 + (float(k) + 0.5f) * share;     // in the motel's office
            // lot.number is the index here and in shops_in, so it must stay below the number of
            // lots. The width leaves out 0.4 m at each side, which Mason::shops adds again.
            all[lot.number].push_back({x, share - 0.8f, name, writer.awning()});
        }
    }
    return all;
}

}  // namespace

const std::vector<Shop>& shops_in(const Lot& lot) {
    // Filled on the first call and kept until the program ends, so references to its lists stay
    // valid; later changes to the plan have no effect.
    static const std::vector<std::vector<Shop>> all = open_shops();
    return all[lot.number];
}

std::string trade_of(const Shop& shop) {
    const size_t owned = shop.name.find("'s "), last = shop.name.rfind(' ');
    // The owner is looked for first, to keep trades of two words whole: "Rosa's Ice Cream" gives
    // "ICE CREAM". Without an owner the last word counts, and a single word is used as it is.
    std::string trade = owned != shop.name.npos ? shop.name.substr(owned + 3) : last != shop.name.npos ? shop.name.substr(last + 1) : shop.name;
    for (char& letter : trade) letter = char(std::toupper(letter));
    return trade;
}
