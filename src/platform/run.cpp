#include "platform/run.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <thread>
#ifdef __GLIBC__
#include <execinfo.h>
#include <malloc.h>
#endif

namespace {
std::vector<std::string> words_given;
const auto BEGAN = std::chrono::steady_clock::now();
}

void run::start(int count, char** words) {
    words_given.assign(words + std::min(count, 1), words + count);
#ifdef __GLIBC__
    mallopt(M_ARENA_MAX, 4);                     // else each of two dozen threads gets a heap of its own: 35 MB more, most of it empty
#endif
}

const std::vector<std::string>& run::arguments() { return words_given; }

bool run::flag(std::string_view name) {
    return std::find(words_given.begin(), words_given.end(), name) != words_given.end();
}

std::optional<std::string> run::option(std::string_view name) {
    for (auto word = words_given.rbegin(); word != words_given.rend(); ++word)
        if (word->starts_with(name)) return word->substr(name.size());
    return {};
}

std::string run::env(std::string_view name) {
    const char* value = std::getenv(std::string(name).c_str());
    return value ? value : "";
}

bool run::env_set(std::string_view name) { return !env(name).empty(); }

std::string run::local_time(const char* how) {
    const std::time_t now = std::time(nullptr);
    char text[128];
    return {text, std::strftime(text, sizeof text, how, std::localtime(&now))};
}

float run::age() { return std::chrono::duration<float>(std::chrono::steady_clock::now() - BEGAN).count(); }
std::string run::version() { return "0.1"; }
bool run::draws() { return !flag("--blind"); }
bool run::headless() { return flag("--headless") || flag("--blind"); }

// For each program a driver takes a dozen pieces of 32 KB and fills a few pages of each. With pages of their own the rest of them takes
// no memory. What comes and goes in every frame does better without: there, new pages cost time.
void run::pages_for_large_pieces(bool own) {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, own ? 32000 : 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
#endif
}

void run::give_back_memory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

std::string run::callers() {
#ifdef __GLIBC__
    void* frames[4];                             // this function, who asks, and those two
    const int found = backtrace(frames, 4);
    char** const names = found == 4 ? backtrace_symbols(frames + 2, 2) : nullptr;
    const std::string both = names ? std::string(names[0]) + " " + names[1] : "";
    std::free(names);
    return both;
#else
    return "";
#endif
}

int run::processors() { return std::max(1, int(std::thread::hardware_concurrency())); }
