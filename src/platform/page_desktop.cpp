#include "platform/web.h"

#include "platform/json.h"
#include "platform/node.h"

// On the desktop no page is there to answer.
bool web::here() { return false; }
bool web::has(std::string_view) { return false; }
Json web::read(std::string_view) { return {}; }
Json web::call(std::string_view, const Json&) { return {}; }
std::string web::take(std::string_view, std::string_view) { return {}; }
std::string web::query(std::string_view) { return {}; }
std::string web::stored(std::string_view) { return {}; }

void web::promise(std::string_view, const Json&, Node* owner, float, std::function<void(Json)> then) {
    if (owner) owner->after(0, [then = std::move(then)] { then({}); });    // refused, and told so between two frames as in a page
}
