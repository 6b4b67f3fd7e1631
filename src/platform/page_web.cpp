/*
 * Lets the game read and call members of the browser's page, with JSON text going both ways. Each
 * EM_JS function returns text in memory from _malloc, or 0 for nothing, and taken() copies and
 * frees it. Promises can't be awaited from here, so the page keeps their answers under a number in
 * Module.asked, and wait_for() looks there once a frame. Byte buffers come in two steps through
 * Module.taken: first the length, then the bytes.
 */
#include "platform/json.h"
#include "platform/task.h"
#include "platform/web.h"

#include <chrono>
#include <cstdlib>
#include <emscripten.h>

// The page around the game. Its members are walked by name and called with JSON; no text is ever run as script.

// clang-format off
EM_JS(char*, page_ask, (const char* how, const char* member, const char* given), {
    const text = (value) => {
        const json = value === undefined ? "null" : JSON.stringify(value) || "null";
        const size = lengthBytesUTF8(json) + 1, place = _malloc(size);
        stringToUTF8(json, place, size);
        return place;
    };
    try {
        // The owner trails one step behind, so that a function found at the end of "a.b.c" is
        // called with a.b as its `this`.
        let owner = null, found = window;
        for (const step of UTF8ToString(member).split(".")) {
            if (found === null || found === undefined) return text(null);
            owner = found;
            found = found[step];
        }
        const what = UTF8ToString(how);
        // Comes before the cases below, since for "has" a function counts as present, while "read"
        // gives null for it.
        if (what === "has") return text(found !== undefined && found !== null);
        if (what === "read") return text(typeof found === "function" ? null : found);
        if (typeof found !== "function") return text(null);
        const answer = found.apply(owner, JSON.parse(UTF8ToString(given)));
        if (what === "call") return text(answer);
        // A promise: its answer waits here until the game asks for it.
        const asked = Module.asked = Module.asked || { last: 0 };
        const number = ++asked.last;
        asked[number] = { done: false };
        // Once page_answer has deleted the entry, a late answer finds nothing and is not stored
        // again.
        const answered = (value) => { if (asked[number]) asked[number] = { done: true, value }; };
        // Promise.resolve also takes a plain value, so functions that answer at once work too. A
        // rejection becomes null.
        Promise.resolve(answer).then(answered, () => answered(null));
        return text(number);
    } catch (error) {
        return text(null);
    }
});

EM_JS(char*, page_answer, (int number, int last), {
    const answer = Module.asked[number];
    if (!answer.done && !last) return 0;
    delete Module.asked[number];                 // nobody hears what comes later
    let json = "null";
    try { json = JSON.stringify(answer.value) || "null"; } catch (error) {}
    const size = lengthBytesUTF8(json) + 1, place = _malloc(size);
    stringToUTF8(json, place, size);
    return place;
});

// A byte buffer waits until the game has made room for it.
EM_JS(int, page_bytes, (const char* member, const char* name), {
    try {
        let owner = null, found = window;
        for (const step of UTF8ToString(member).split(".")) owner = found, found = found[step];
        const answer = found.call(owner, UTF8ToString(name));
        // A view may cover only part of its buffer, so its offset and length are kept; otherwise
        // the neighbouring bytes would come along.
        Module.taken = answer instanceof ArrayBuffer ? new Uint8Array(answer) : new Uint8Array(answer.buffer, answer.byteOffset, answer.byteLength);
        return Module.taken.length;
    } catch (error) {
        // A failure looks like an empty buffer, and take() gives an empty string for both.
        return 0;
    }
});

// Needs room for as many bytes as page_bytes has just returned, and works once per buffer, since
// it drops it.
EM_JS(void, page_hand_over, (char* place), {
    HEAPU8.set(Module.taken, place);
    delete Module.taken;
});

EM_JS(char*, page_text, (int stored, const char* key), {
    let found = null;
    try {
        const name = UTF8ToString(key);
        // Reaching for localStorage can throw where the browser forbids it; the key then counts as
        // not found.
        found = stored ? window.localStorage.getItem(name) : new URLSearchParams(window.location.search).get(name);
    } catch (error) {}
    if (found === null) return 0;
    const size = lengthBytesUTF8(found) + 1, place = _malloc(size);
    stringToUTF8(found, place, size);
    return place;
});
// clang-format on

namespace {

using Clock = std::chrono::steady_clock;

// Takes over the buffer and frees it. Null gives an empty string, so a missing key and an empty
// value read the same.
std::string taken(char* text) {
    std::string all = text ? text : "";
    std::free(text);
    return all;
}

Json ask(const char* how, std::string_view member, const Json& given = Json::array()) {
    // The page spreads an array over the parameters, so a single value is wrapped: 5 goes out as
    // [5], while [1, 2] stays as it is.
    const Json arguments = given.is_array() ? given : Json::array({given});
    // With exceptions switched off, text that can't be parsed comes back as discarded and is
    // turned into null.
    Json answer = Json::parse(taken(page_ask(how, std::string(member).c_str(), arguments.dump().c_str())), nullptr, false);
    return answer.is_discarded() ? Json() : answer;
}

// Everything is taken by value, as the coroutine goes on long after the call that started it has
// returned.
Task wait_for(Node* owner, int number, Clock::time_point until, std::function<void(Json)> then) {
    (void)owner;                                 // the answer is dropped when it is gone
    while (true) {
        co_await next_frame();
        // Past the deadline the page must give up the entry and return text, so the loop ends even
        // if the promise never settles.
        char* const answer = page_answer(number, Clock::now() >= until);
        if (!answer) continue;
        Json value = Json::parse(taken(answer), nullptr, false);
        then(value.is_discarded() ? Json() : std::move(value));
        co_return;
    }
}

}  // namespace

bool web::here() { return true; }
bool web::has(std::string_view member) { return ask("has", member) == true; }
Json web::read(std::string_view member) { return ask("read", member); }
Json web::call(std::string_view member, const Json& arguments) { return ask("call", member, arguments); }
std::string web::query(std::string_view key) { return taken(page_text(0, std::string(key).c_str())); }
std::string web::stored(std::string_view key) { return taken(page_text(1, std::string(key).c_str())); }

std::string web::take(std::string_view member, std::string_view name) {
    std::string bytes(size_t(page_bytes(std::string(member).c_str(), std::string(name).c_str())), '\0');
    // Skipped when empty: after a failure there may be no Module.taken to copy from.
    if (!bytes.empty()) page_hand_over(bytes.data());
    return bytes;
}

void web::promise(std::string_view member, const Json& arguments, Node* owner, float limit, std::function<void(Json)> then) {
    if (!owner) return;
    const Json number = ask("promise", member, arguments);
    // Null instead of a number means the member is missing, is no function or threw. The refusal
    // goes through after(), so `then` isn't called from inside promise().
    if (!number.is_number_integer()) {
        owner->after(0, [then = std::move(then)] { then({}); });
        return;
    }
    // The limit is in seconds: 1.5 becomes 1500 milliseconds from now.
    wait_for(owner, number, Clock::now() + std::chrono::milliseconds(int64_t(limit * 1000)), std::move(then));
}
