/*
 * Looks a switch up by name: in a page any one source is enough, elsewhere "lazypw" becomes
 * ZG_LAZYPW and the environment is asked.
 */
#include "core/flags.h"

#include "core/settings.h"

#include "platform/run.h"
#include "platform/web.h"

bool flags_t196::on(std::string_view name) {
    if (web::here()) {
        const std::string stored = web::stored("zg_" + std::string(name));
        return Settings::url_flag(name) || stored == "1" || stored == "true" || stored == "on";
    }
    std::string variable = "ZG_";
    for (const char letter : name) variable += char(std::toupper(letter));
    return run::env_set(variable);
}
