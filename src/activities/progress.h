#pragma once
#include "platform/config.h"

#include <functional>

// How far the player has come, in one file for the whole campaign. Each activity owns some keys of it: it reads them when a
// game begins, and whenever it writes, it takes the file as it is then and changes those keys alone.
namespace progress {

inline constexpr const char* FILE = "user:progress.cfg";

enum class Written { YES, UNREADABLE, FAILED };  // UNREADABLE: the file is there, but not ours to understand; it stays as it is
Config read();                                   // empty without a file that can be read
void begin_apart();                              // from here on nothing is read or written: a run without a player begins anew, and leaves his file alone
Written write(const std::function<void(Config&)>& change);

}  // namespace progress
