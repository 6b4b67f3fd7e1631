#pragma once
#include <cstdarg>
#include <string>

// Lines for people, in printf's formats.
[[gnu::format(printf, 1, 2)]] std::string format(const char* how, ...);
std::string formatted(const char* how, va_list what);
[[gnu::format(printf, 1, 2)]] void say(const char* how, ...);     // one whole line on standard output, at once
[[gnu::format(printf, 1, 2)]] void warn(const char* how, ...);    // on the error stream; the same text only once a run
