#pragma once
#include "platform/node.h"

#include <coroutine>
#include <exception>
#include <memory>
#include <type_traits>

// Work that waits in the middle: for a frame, a tick, or some seconds.
//   Task Game::start_up() { build(); co_await next_frame(); warm_up(); }
//
// It starts at once, belongs to the node whose member function it is, and dies with it. A free function belongs to
// the node or handle among its arguments. Others may co_await it; they go on when it ends, or its node does.
// Give a list a name before you co_await a call with it.
class Task {
public:
    struct promise_type;
    using Suspended = std::coroutine_handle<promise_type>;

    bool done() const { return _end->reached; }

    bool await_ready() const { return done(); }
    void await_suspend(Suspended waiter) const;
    void await_resume() const {}

private:
    struct End { bool reached = false; Suspended waiter; };
    explicit Task(std::shared_ptr<End> end) : _end(std::move(end)) {}
    std::shared_ptr<End> _end;
};

struct Task::promise_type {
    template <class First, class... Rest> explicit promise_type(First& first, Rest&... rest)
        : owner(_owner_among(first, rest...)) { _sign_in(); }
    ~promise_type();

    Task get_return_object() { return Task(end); }
    std::suspend_never initial_suspend() const noexcept { return {}; }
    std::suspend_never final_suspend() const noexcept { return {}; }
    void return_void() const noexcept {}
    void unhandled_exception() const noexcept { std::terminate(); }

    Handle<Node> owner;
    std::shared_ptr<End> end = std::make_shared<End>();
    std::shared_ptr<End> awaited;                // of the task that this one waits for

private:
    void _sign_in();

    template <class First, class... Rest> static Handle<Node> _owner_among(First& first, Rest&... rest) {
        if constexpr (std::is_base_of_v<Node, First>) return const_cast<std::remove_const_t<First>*>(&first);
        else if constexpr (std::is_constructible_v<Handle<Node>, First&>) return first;
        else return _owner_among(rest...);       // does not compile when nobody owns the task
    }
};

class [[nodiscard]] Wait {
public:
    enum Kind { FRAMES, TICKS, PICTURES, GAME_TIME };
    Wait(Kind kind, double amount) : _kind(kind), _amount(amount) {}

    bool await_ready() const { return _amount <= 0; }
    void await_suspend(Task::Suspended waiter) const;
    void await_resume() const {}

private:
    Kind _kind;
    double _amount;
};

// Frames and ticks are counted while the game is paused too; seconds are game time and stand still.
Wait next_frame(int frames = 1);                 // goes on after all steps
Wait next_tick(int ticks = 1);                   // goes on after all fixed steps
Wait drawn(int frames = 1);                      // goes on when the picture is on the screen; in blind runs as if it were
Wait seconds(float game_time);
