#pragma once
#include <map>
#include <string>

// What is already made: it stands in the game's folders, or lies in the user's cache under the key of what it was made
// from, so that a fresh clone on the same machine starts quickly.

using Made = std::map<std::string, std::string>;    // file to bytes

bool stands(const std::string& recipe, const std::string& key);
bool set_out(const std::string& recipe, const std::string& key, const Made& made);    // clears older files of the recipe
bool from_cache(const std::string& key, Made& made);
void into_cache(const std::string& key, const Made& made);
void clear_old_cache();
