/*
 * Gives every recipe a key that hashes what its result depends on, and makes the wanted ones whose
 * key no longer stands. OrderBook::make first has the keys worked out, which also links each order
 * to those it needs, then marks what must be made as waiting. Threads take orders from _next until
 * none is left. One mutex guards the states and counters, and is let go while a recipe runs.
 */
#include "studio/studio.h"

#include "studio/storeroom.h"

#include "platform/files.h"
#include "platform/print.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <set>
#include <thread>

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

// The parts of the platform that decide what assets look like.
const char* const TOOLS[] = {"geometry", "image", "math", "random"};

thread_local std::vector<std::string> broken_rules;    // of the recipe at work on this thread

// What a file says. A source changed after this program was built says nothing of what the program makes: it is marked,
// so that nobody takes the work of an old studio for that of the new source.
std::string content(const std::string& path) {
    std::string text = files::read(path).value_or("");
    static const auto built = fs::last_write_time("/proc/self/exe");
    if ((path.ends_with(".cpp") || path.ends_with(".h")) && fs::exists(path) && fs::last_write_time(path) > built) {
        warn("%s is newer than the studio: build it first", path.c_str());
        // The build time goes into the hash, so this key differs from the one a rebuilt studio
        // gets from the same source.
        text += std::to_string(built.time_since_epoch().count());
    }
    return text;
}

std::string without_ending(const std::string& path) { return path.substr(0, path.rfind('.')); }

float seconds_since(Clock::time_point begin) { return std::chrono::duration<float>(Clock::now() - begin).count(); }

}  // namespace

// A broken rule does not stop the recipe: its line is kept and the work goes on, so one run can
// show several. The list belongs to the thread, so call this on the thread that runs broken_by.
void must(bool kept, const char* how, ...) {
    if (kept) return;
    va_list what;
    va_start(what, how);
    broken_rules.push_back(formatted(how, what));
    va_end(what);
}

// Calls must not be nested, since the inner one would empty the list of the outer.
std::vector<std::string> broken_by(const std::function<void()>& work) {
    broken_rules.clear();
    work();
    return std::move(broken_rules);
}

// The default for where is taken at the place of the call, so the file that calls add becomes the
// order's source. Its path must contain "studio/"; what stands before the last one is cut off, to
// match the relative paths used for the keys.
void OrderBook::add(Recipe recipe, std::source_location where) {
    const std::string file = where.file_name();
    _orders.push_back({std::move(recipe), file.substr(file.rfind("studio/")), "", {}, Order::DONE});
}

std::vector<std::string> OrderBook::names() const {
    std::vector<std::string> all;
    for (const Order& order : _orders) all.push_back(order.recipe.name);
    return all;
}

void OrderBook::_work_out_keys() {
    std::set<std::string> own;    // files that belong to a single family of recipes, without their endings
    for (const Order& order : _orders) {
        own.insert(without_ending(order.source));
        for (const std::string& from : order.recipe.from)
            if (from.starts_with("studio/") && from.ends_with(".cpp")) own.insert(without_ending(from));
    }

    std::map<std::string, std::string> shared;    // by craft; "" is the frame
    for (const char* tool : TOOLS)
        shared[""] += content(format("src/platform/%s.h", tool)) + content(format("src/platform/%s.cpp", tool));
    // A set, because the directory walk has no fixed order and the joined text must come out the
    // same on every run.
    std::set<std::string> sources;
    for (const auto& file : fs::recursive_directory_iterator("studio"))
        if (file.path().extension() == ".h" || file.path().extension() == ".cpp") sources.insert(file.path().string());
    for (const std::string& file : sources) {
        // 7 is the length of "studio/": "studio/city/walls.cpp" leaves "city/walls.cpp" and the
        // craft "city", while "studio/storeroom.cpp" has no further slash and belongs to the
        // frame.
        const std::string rest = file.substr(7), stem = fs::path(file).stem().string();
        const std::string craft = rest.find('/') == rest.npos ? "" : rest.substr(0, rest.find('/'));
        if (own.contains(without_ending(file)) || stem == "recipes" || stem == "main" || stem == "crafts" ||
            stem == "studio" || stem.ends_with("_test"))
            continue;
        shared[craft] += content(file);
    }
    for (auto& [craft, text] : shared) text = files::sha256(text);

    std::map<std::string, std::string> hashes;
    // Reads each file once, however many recipes name it. The reference stays good because a map
    // does not move its entries.
    const auto hash = [&](const std::string& file) -> const std::string& {
        std::string& known = hashes[file];
        if (known.empty()) known = files::sha256(content(file));
        return known;
    };
    const std::function<const std::string&(Order&)> work_out = [&](Order& order) -> const std::string& {
        // A key once worked out is kept, so an order that several others need adds to its list of
        // predecessors just once.
        if (!order.key.empty()) return order.key;
        const std::string craft = order.source.substr(7, order.source.find('/', 7) - 7);
        // A source without a header of the same name adds the hash of an empty text, which is the
        // same each time.
        std::string all = order.recipe.name + (order.recipe.own_tools ? "" : shared[""]) + shared[craft] + hash(order.source) +
                          hash(without_ending(order.source) + ".h");
        order.key = "being worked out";
        for (const std::string& from : order.recipe.from) {
            bool recipe = false;
            // An entry may name one recipe or a family: "city" takes in "city/tower" but not
            // "cityhall/door", because of the added slash. The other's key goes into this one, so
            // a change passes on to whatever is built upon it.
            for (Order& other : _orders)
                if (other.recipe.name == from || other.recipe.name.starts_with(from + "/")) {
                    recipe = true;
                    order.after.push_back(int(&other - _orders.data()));
                    all += work_out(other);
                }
            if (recipe) continue;
            if (!fs::exists(from)) warn("%s is made from %s, which is not there", order.recipe.name.c_str(), from.c_str());
            all += hash(from);
            if (from.ends_with(".cpp") && fs::exists(without_ending(from) + ".h")) all += hash(without_ending(from) + ".h");
        }
        return order.key = files::sha256(all);
    };
    for (Order& order : _orders) work_out(order);
}

bool OrderBook::_make(const Order& order) {
    Shelf shelf;
    if (!from_cache(order.key, shelf.files)) {
        // A box with a missing file may have left some entries behind, and they must not get among
        // the new ones.
        shelf.files.clear();
        const std::vector<std::string> broken = broken_by([&] { order.recipe.make(shelf); });
        for (const std::string& rule : broken) warn("BROKEN %s: %s", order.recipe.name.c_str(), rule.c_str());
        // Leaves before the cache and the game's folders are touched, so a result that breaks a
        // rule reaches neither.
        if (!broken.empty()) return false;
        into_cache(order.key, shelf.files);
    }
    return set_out(order.recipe.name, order.key, shelf.files);
}

int OrderBook::make(std::string_view which) {
    _work_out_keys();
    // Orders that nobody wants stay DONE and so hold nobody up.
    for (Order& order : _orders) order.state = Order::DONE;
    int left = 0;
    // Marks what an order needs before the order itself, and counts each one once, as a waiting
    // order returns at once. The links must not run in a circle.
    const std::function<void(Order&)> want = [&](Order& order) {
        if (order.state == Order::WAITS) return;
        for (int before : order.after) want(_orders[before]);
        if (stands(order.recipe.name, order.key)) return;
        order.state = Order::WAITS;
        ++left;
    };
    for (Order& order : _orders)
        if (order.recipe.name.starts_with(which)) want(order);
    if (left == 0) return 0;

    const auto begin = Clock::now();
    const int all = left;
    say("The studio makes %d of %zu things.", all, _orders.size());

    int failed = 0, told = 0;
    std::mutex desk;
    std::condition_variable news;
    const auto work = [&] {
        std::unique_lock lock(desk);
        while (left > 0) {
            Order* order = _next();
            if (!order) {
                // Nothing can begin until some order at work ends; its thread then wakes this one,
                // which looks again from the top.
                news.wait(lock);
                continue;
            }
            // _next has already marked such an order as failed; it skips the work but is still
            // counted off, or left would never reach 0.
            const bool hopeless = order->state == Order::FAILED;
            if (!hopeless) {
                order->state = Order::AT_WORK;
                lock.unlock();
                const bool good = _make(*order);
                lock.lock();
                order->state = good ? Order::DONE : Order::FAILED;
            }
            if (order->state == Order::FAILED) {
                ++failed;
                warn("NOT MADE: %s%s", order->recipe.name.c_str(), hopeless ? ", since what it is made from is missing" : "");
            }
            --left;
            // told counts the spans of 5 s already reported: at 12 s the quotient is 2, so a line
            // appears if told is below 2. This is looked at when an order ends, so a long recipe
            // passes in silence.
            if (int(seconds_since(begin)) / 5 > told) {    // a word every 5 s
                told = int(seconds_since(begin)) / 5;
                say("  %d of %d, %.0f s", all - left, all, seconds_since(begin));
            }
            // Wakes all, since one finished order may free several others, and at 0 every waiting
            // thread has to leave.
            news.notify_all();
        }
    };
    std::vector<std::jthread> hands;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) hands.emplace_back(work);
    // Destroying a jthread joins it, so after this the counters can be read without the lock.
    hands.clear();
    clear_old_cache();
    say("%d made in %.1f s%s", all - failed, seconds_since(begin), failed ? format(", %d failed", failed).c_str() : "");
    return failed ? 1 : 0;
}

// The first order that can be begun; one whose ingredients have failed comes back as failed; null while all must wait.
OrderBook::Order* OrderBook::_next() {
    // Call with the lock held. An order that comes back still waiting must be marked AT_WORK
    // before the lock is let go, or another thread would take it too.
    for (Order& order : _orders) {
        if (order.state != Order::WAITS) continue;
        const auto any = [&](Order::State state) {
            return std::any_of(order.after.begin(), order.after.end(), [&](int at) { return _orders[at].state == state; });
        };
        // Asked first, so a hopeless order does not wait for its other ingredients. Failure
        // travels one order at a time: those built on this one find it failed on a later call.
        if (any(Order::FAILED)) return order.state = Order::FAILED, &order;
        if (!any(Order::WAITS) && !any(Order::AT_WORK)) return &order;
    }
    return nullptr;
}
