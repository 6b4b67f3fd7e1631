/*
 * Keeps the suspended tasks and lets them go on when their time has come. A Wait puts its task
 * into waiting, and the frame functions take out those that are due after steps, ticks or
 * pictures. A task that awaits another hangs on the End they share: when the other's promise is
 * destroyed, the waiter moves to awaited_ended, which is emptied after each resume. Tasks whose
 * node is gone are destroyed here, not resumed.
 */
#include "platform/task.h"

#include "platform/frame.h"
#include "platform/scene.h"

#include <algorithm>
#include <vector>

namespace {

// until is the count to reach, 103 for three frames begun at 100; for game time it is the seconds
// left, which run down.
struct Waiting { Wait::Kind kind; double until; int64_t since; Task::Suspended task; };

std::vector<Waiting> waiting;
std::vector<Task::Suspended> unfinished;         // every task that has begun
std::vector<Task::Suspended> awaited_ended;      // may go on at once
int64_t pictures = 0;

int64_t count_of(Wait::Kind kind) {
    return kind == Wait::TICKS ? scene::ticks() : kind == Wait::PICTURES ? pictures : scene::frames();
}

void go_on(Task::Suspended task) {
    if (task.promise().owner) task.resume();     // otherwise frame::end_tasks clears it away
    while (!awaited_ended.empty()) {
        const Task::Suspended next = awaited_ended.front();
        awaited_ended.erase(awaited_ended.begin());
        if (next.promise().owner) next.resume();
    }
}

// What begins to wait meanwhile is due next time at the earliest.
void go_on_where(const auto& due) {
    std::vector<Task::Suspended> ready;
    // Taken out before the first one goes on, since a resumed task may add to waiting.
    std::erase_if(waiting, [&](Waiting& one) { return due(one) ? ready.push_back(one.task), true : false; });
    for (const Task::Suspended task : ready) go_on(task);
}

}  // namespace

Wait next_frame(int frames) { return {Wait::FRAMES, double(frames)}; }
Wait next_tick(int ticks) { return {Wait::TICKS, double(ticks)}; }
Wait drawn(int frames) { return {Wait::PICTURES, double(frames)}; }
Wait seconds(float game_time) { return {Wait::GAME_TIME, double(game_time)}; }

void Wait::await_suspend(Task::Suspended waiter) const {
    const double from = _kind == GAME_TIME ? 0 : double(count_of(_kind));
    waiting.push_back({_kind, from + _amount, scene::frames(), waiter});
}

void Task::await_suspend(Suspended waiter) const {
    _end->waiter = waiter;
    waiter.promise().awaited = _end;
}

void Task::promise_type::_sign_in() { unfinished.push_back(Suspended::from_promise(*this)); }

Task::promise_type::~promise_type() {
    const Suspended me = Suspended::from_promise(*this);
    std::erase(unfinished, me);
    std::erase_if(waiting, [&](const Waiting& one) { return one.task == me; });
    std::erase(awaited_ended, me);
    // Another task may have taken its place as the waiter, and that one must stay.
    if (awaited && awaited->waiter == me) awaited->waiter = nullptr;
    end->reached = true;
    // Queued, not resumed, for this coroutine is still being taken down.
    if (end->waiter) awaited_ended.push_back(end->waiter);
}

void frame::go_on_after_steps(float dt) {
    go_on_where([&](Waiting& one) {
        if (one.kind == Wait::FRAMES) return one.until <= double(scene::frames());
        if (one.kind != Wait::GAME_TIME) return false;
        const Node* const owner = one.task.promise().owner.get();
        // The frame in which the wait began doesn't count, nor do those in which the node stands
        // still.
        if (one.since < scene::frames() && owner && owner->runs_now()) one.until -= dt;
        return one.until < 1e-5;
    });
}

void frame::go_on_after_tick() {
    go_on_where([](const Waiting& one) { return one.kind == Wait::TICKS && one.until <= double(scene::ticks()); });
}

void frame::go_on_after_picture() {
    ++pictures;
    go_on_where([](const Waiting& one) { return one.kind == Wait::PICTURES && one.until <= double(pictures); });
}

void frame::end_tasks_of_retired() {
    for (;;) {
        // Searched anew each time, as the destructor takes the task out of this very list.
        const auto orphan = std::find_if(unfinished.begin(), unfinished.end(),
                                         [](Task::Suspended task) { return !task.promise().owner; });
        if (orphan == unfinished.end()) break;
        orphan->destroy();
    }
    while (!awaited_ended.empty()) {
        const Task::Suspended next = awaited_ended.front();
        awaited_ended.erase(awaited_ended.begin());
        go_on(next);
    }
}
