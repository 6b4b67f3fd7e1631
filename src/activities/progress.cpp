#include "activities/progress.h"

Config progress::read() {
    Config kept;
    kept.load(FILE);
    return kept;
}

progress::Written progress::write(const std::function<void(Config&)>& change) {
    Config kept;
    if (kept.load(FILE) == Config::UNREADABLE) return Written::UNREADABLE;
    change(kept);
    return kept.save(FILE) ? Written::YES : Written::FAILED;
}
