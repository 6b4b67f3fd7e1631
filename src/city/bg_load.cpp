/*
 * Restores the saved city over many frames through one loader node. Files are read and checked
 * aside while the frames go on; then the world is added hidden and its nodes are loaded within a
 * time limit per frame. The loader ends in "done" or "off", and hand_over passes the world on and
 * retires it.
 */
#include "city/bg_load.h"

#include "city/static_city.h"
#include "city/world.h"
#include "core/content_pack.h"
#include "core/settings.h"
#include "dressing/passes.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>
#include <iterator>

BgLoad* BgLoad::I = nullptr;

namespace {
// The order is the measure of progress: "hash" is 1 / 8. "off" is not among them and counts as 1.
constexpr std::string_view STATES[] = {"wait_pack", "hash", "validate", "load", "inst", "move", "restore", "warm", "done"};
}

void BgLoad::begin(float ms) {
    // Calling again just changes the time allowed per frame.
    if (I) I->_ms = ms;
    if (I || run::flag("--nobgload") || run::flag("--procedural-city") || Settings::url_flag("nobgload")) return;
    I = scene::root()->add<BgLoad>("BgLoadT566");
    I->runs = ALWAYS;
    I->_ms = ms;
    I->_restore();
}

BgLoad::~BgLoad() {
    if (I == this) I = nullptr;
}

float BgLoad::progress_frac() const {
    const auto at = std::find(std::begin(STATES), std::end(STATES), state);
    return at == std::end(STATES) ? 1 : float(at - std::begin(STATES)) / float(std::size(STATES) - 1);
}

void BgLoad::_go_on(const char* to) {
    state = to;
    say("BGLOAD %s", to);
}

Task BgLoad::_aside(std::function<void()> work) {
    // Shared with the callback, so the flag outlives whichever of the two ends first.
    const auto done = std::make_shared<bool>(false);
    assets::aside(std::move(work), this, [done] { *done = true; });
    while (!*done) co_await next_frame();
}

Task BgLoad::_restore() {
    while (!ContentPack::loaded()) co_await next_frame();
    _go_on("hash");
    // Plan, grids and tables need no scene, so another thread can read them while the saved nodes are looked at.
    const auto city = std::make_shared<std::unique_ptr<World>>(std::make_unique<World>());
    const auto whole = std::make_shared<bool>(false);
    // Holds its own shares of city and flag. Nothing here may touch them until `reading` is done.
    const std::function<void()> read = [city, whole] {
        *whole = (*city)->load();
        paving::read();
    };
    const Task reading = _aside(read);
    const auto fault = std::make_shared<std::string>();
    const std::function<void()> look = [fault] { *fault = StaticCity::fault(); };
    co_await _aside(look);
    while (!reading.done()) co_await next_frame();
    _go_on("validate");
    if (!fault->empty()) {
        say("STATIC_CITY %s", fault->c_str());
        _go_on("off");
        co_return;
    }

    _go_on("load");
    if (!*whole) {
        _go_on("off");
        co_return;
    }
    _go_on("inst");
    (*city)->name = "World";
    (*city)->visible = false;
    _go_on("move");
    World* const world = add(std::move(*city));
    _world = world;
    _go_on("restore");
    // Asked anew rather than copied, so a later begin(ms) also counts for a restore under way.
    const std::function<float()> pace = [this] { return _ms; };
    co_await load_tree(StaticCity::tree(), Handle<Node>(world), pace);
    // A tree without terrain counts as not restored, and the half-made world goes.
    if (!world->child("Terrain")) {
        world->retire();
        _go_on("off");
        co_return;
    }
    _go_on("warm");
    co_await next_frame();                       // this one has read nodes for as long as it may
    co_await world->_adopt_restored();
    _go_on("done");
}

// Before "done" this gives null and gives the city up. The world must move out first, being a
// child of the loader that retires.
World* BgLoad::hand_over(Node* to) {
    World* const world = state == "done" ? _world.get() : nullptr;
    if (world) world->move_to(to);
    I = nullptr;
    retire();
    return world;
}
