#pragma once
#include <functional>
#include <map>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

// The workshop's order book. Every asset is made by a recipe; recipes run in parallel, and only when something that
// they are made from has changed.

// Where a recipe puts what it made, by the paths under which the game finds it: "assets/models/palm.glb".
class Shelf {
public:
    void put(std::string_view path, std::string_view bytes) { files[std::string(path)] = bytes; }
    std::map<std::string, std::string> files;
};

struct Recipe {
    std::string name;                           // "city/tower"; `studio make city` makes all whose name begins so
    std::vector<std::string> from;              // files it reads, or other recipes that must have been made before
    std::function<void(Shelf& shelf)> make;     // on one thread; same bytes every time: own Random, no clock
    bool own_tools = false;                     // uses nothing from outside its craft's folder: what changes there is no reason
};

// A rule that what was made must keep. Where it is broken the line is shown and the recipe fails, once it is through:
//   must(box.size.x < 0.9f, "Hydrant is %.2f m wide", box.size.x);
[[gnu::format(printf, 2, 3)]] void must(bool kept, const char* how, ...);
std::vector<std::string> broken_by(const std::function<void()>& work);    // the lines of the rules that it breaks

// Each craft (city, people, vehicles, things, sound, type) writes down its recipes; crafts.h names them.
//
// A recipe is made anew when its own source file, something in `from`, or a shared file has changed. Shared are the files
// of studio/ and those of the craft's folder that write down no recipe and that no recipe names in `from`. So put one
// family of assets into a file with its recipe, and the tools of a craft into files of their own; where these serve few
// recipes, name their .cpp there (the header counts along). A recipes.cpp that only calls these files counts for none of them.
class OrderBook {
public:
    void add(Recipe recipe, std::source_location where = std::source_location::current());
    std::vector<std::string> names() const;
    int make(std::string_view which);           // 0 when all whose name begins so stand; says what failed

private:
    struct Order {
        Recipe recipe;
        std::string source;                     // "studio/city/tower.cpp"
        std::string key;                        // names everything that the result depends on
        std::vector<int> after;                 // orders that come first
        enum State { WAITS, AT_WORK, DONE, FAILED } state = DONE;
    };
    void _work_out_keys();
    static bool _make(const Order& order);
    Order* _next();

    std::vector<Order> _orders;
};
