#include "platform/print.h"

#include <cstdio>
#include <mutex>
#include <set>

namespace {

void put_line(FILE* stream, std::string text) {
    text += '\n';
    std::fwrite(text.data(), 1, text.size(), stream);    // in one piece, so that lines of two threads never mix
    std::fflush(stream);
}

std::mutex one_at_a_time;
std::set<std::string> told;                             // out here, so that threads may warn until the very end

}  // namespace

std::string formatted(const char* how, va_list what) {
    va_list again;
    va_copy(again, what);
    std::string text(size_t(std::vsnprintf(nullptr, 0, how, again)), '\0');
    va_end(again);
    std::vsnprintf(text.data(), text.size() + 1, how, what);
    return text;
}

std::string format(const char* how, ...) {
    va_list what;
    va_start(what, how);
    std::string text = formatted(how, what);
    va_end(what);
    return text;
}

void say(const char* how, ...) {
    va_list what;
    va_start(what, how);
    put_line(stdout, formatted(how, what));
    va_end(what);
}

void warn(const char* how, ...) {
    va_list what;
    va_start(what, how);
    std::string text = formatted(how, what);
    va_end(what);
    const std::lock_guard lock(one_at_a_time);
    if (told.insert(text).second) put_line(stderr, std::move(text));
}
