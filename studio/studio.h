#pragma once
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

// The workshop's order book. Every asset is made by a recipe; recipes run in parallel, and only when something that
// they are made from has changed.

// Where a recipe puts what it made. Paths are those by which the game finds the file: "assets/models/palm.glb".
class Shelf {
public:
    void put(std::string_view path, std::string_view bytes);

private:
    friend class OrderBook;
    std::vector<std::pair<std::string, std::string>> _files;
};

struct Recipe {
    std::string name;                           // "city/tower": what `studio make city/tower` takes, a beginning is enough
    std::vector<std::string> from;              // files it reads, made by other recipes ("data/...") or kept with the sources
    std::function<void(Shelf& shelf)> make;     // same bytes every time: own Random, no clock, no order of threads
};

// Each craft (city, people, vehicles, things, sound, type) writes down its recipes in one function; main.cpp calls them.
//
// A recipe is made anew when its own source file, a file in `from`, or a file that several recipes share has changed.
// Shared are all files of studio/ and of the craft's folder that write down no recipe themselves. So put the tools of a
// craft into files of their own, and one family of assets into one file with its recipe.
class OrderBook {
public:
    void add(Recipe recipe, std::source_location where = std::source_location::current());
    std::vector<std::string> names() const;
    int make(const std::vector<std::string>& which);    // 0 when all of them stand; says what failed

private:
    struct Order { Recipe recipe; std::string source; };
    std::vector<Order> _orders;
};

// A rule that what was made must keep. Its recipe fails with this line when it is broken:
//   must(box.size.x < 0.9f, "Hydrant is %.2f m wide", box.size.x);
[[gnu::format(printf, 2, 3)]] void must(bool kept, const char* how, ...);
