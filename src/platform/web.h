#pragma once
#include "platform/files.h"

#include <functional>

class Node;

// The page around the browser build. Outside a browser all is null, false or empty.
namespace web {
    bool here(), has(std::string_view member);                                   // "ZGWallet.cloudLoad"
    Json read(std::string_view member), call(std::string_view member, const Json& arguments);
    std::string take(std::string_view member, std::string_view name);            // a byte buffer
    void promise(std::string_view member, const Json& arguments, Node* owner, float limit, std::function<void(Json)> then);
    std::string query(std::string_view key), stored(std::string_view key);       // of the page's address; of local storage
}
