/*
 * Asks a page for members that answer, fail or do not exist and prints each result, first those
 * that come at once and then the promises, whose answers are counted down before the program
 * quits.
 */
#include "diagnostics/page_check.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/web.h"

namespace { constexpr float LIMIT = 0.5f; }      // s for a promise

void PageCheck::entered() {
    for (const char* member : {"absent", "absent.below", "number", "echo", "fails", "circle"}) {
        const std::string name = std::string("fake.") + member;
        say("PAGE %s there=%d read=%s called=%s", member, web::has(name), web::read(name).dump().c_str(), web::call(name, {1, "two'\"\\"}).dump().c_str());
    }
    for (const char* name : {"bytes", "none", "text"}) say("PAGE take %s %zu", name, web::take("fake.take", name).size());
    say("PAGE take absent %zu", web::take("fake.absent", "bytes").size());
    for (const char* member : {"soon", "refuses", "never", "fails", "absent"}) {
        // Counted before the promise is made, so an answer that came at once would still find its
        // own count.
        ++_open;
        web::promise(std::string("fake.") + member, {7}, this, LIMIT, [this, member](const Json& answer) {
            say("PAGE promise %s %s", member, answer.dump().c_str());
            --_open;
        });
    }
}

void PageCheck::step(float) {
    if (_open) return;
    say("PAGE done");
    scene::quit();
}
