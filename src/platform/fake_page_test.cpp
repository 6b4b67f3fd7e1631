/*
 * Answers the web calls out of the FakePage that is alive at that moment, looked up anew in each
 * call. Without one, reads and calls give a null Json and takes an empty string.
 */
#include "platform/fake_page.h"

#include "platform/json.h"
#include "platform/node.h"

// Stands in for the desktop's own answers, which are the same while there is no page.

namespace {
FakePage* page() { return FakePage::I; }
}

bool web::here() { return page(); }
bool web::has(std::string_view member) { return page() && (page()->values.contains(std::string(member)) || page()->functions.contains(std::string(member))); }

Json web::read(std::string_view member) {
    return page() && page()->values.contains(std::string(member)) ? page()->values[std::string(member)] : Json();
}

Json web::call(std::string_view member, const Json& arguments) {
    return page() && page()->functions.contains(std::string(member)) ? page()->functions[std::string(member)](arguments) : Json();
}

std::string web::take(std::string_view member, std::string_view name) {
    if (!page() || member != "zgTake") return "";
    // Extracting removes the pack from the page, so a second take of the same name gets "".
    const auto found = page()->packs.extract(std::string(name));
    return found ? found.mapped() : "";
}

std::string web::query(std::string_view) { return {}; }
std::string web::stored(std::string_view) { return {}; }

void web::promise(std::string_view member, const Json& arguments, Node* owner, float, std::function<void(Json)> then) {
    // The function runs at once and only its answer waits for the owner's timer. Without an owner
    // it is not run at all.
    if (owner) owner->after(0, [answer = call(member, arguments), then = std::move(then)] { then(answer); });
}
