#include "activities/progress.h"

#include <optional>

namespace {

std::optional<Config> apart;

}  // namespace

void progress::begin_apart() { apart.emplace(); }

Config progress::read() {
    if (apart) return *apart;
    Config kept;
    kept.load(FILE);
    return kept;
}

progress::Written progress::write(const std::function<void(Config&)>& change) {
    if (apart) return change(*apart), Written::YES;
    Config kept;
    if (kept.load(FILE) == Config::UNREADABLE) return Written::UNREADABLE;
    change(kept);
    return kept.save(FILE) ? Written::YES : Written::FAILED;
}
