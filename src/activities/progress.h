#pragma once
#include "platform/config.h"

#include <functional>

// How far the player has come, in one file for the whole campaign. Each activity owns some keys of it: it reads them when a
// game begins, and whenever it writes, it takes the file as it is then and changes those keys alone.
namespace progress {

inline constexpr const char* FILE = "user:progress.cfg";
inline constexpr const char* LAST = "user:progress_last.cfg";        // as it was before the last save: gives back what a crash has cut off

using Change = std::function<void(Config&)>;     // keeps what it needs by value: it may be made again much later
enum class Written { YES, UNREADABLE, FAILED };  // UNREADABLE: the file is there, but not ours to understand; it stays as it is

Config read();                                   // empty without a file that can be read
Written write(const Change& change);             // FAILED: it is made again whenever anybody writes
void write_rest();                               // what has FAILED, at the game's end: meanwhile there may be room
void forget();                                   // before another story takes the file's place: nothing of the old one comes back
void begin_anew();                               // New Game
void begin_apart();                              // from here on nothing is read or written: a run without a player begins anew, and leaves his file alone

inline bool anew = false;                        // the next game is a New Game: it alone may take another game's story back

}  // namespace progress
