/*
 * Does jobs on a few threads and lets the main thread collect them a little each frame. A job
 * enters two lists at once: one from which a thread takes it to do its work, and one that
 * finish_some() walks to hand over what is done. With fewer than two processors, or in the
 * browser, no thread starts and finish_some() does the work too. One mutex guards the first list
 * and each job's `worked`.
 */
#include "platform/background.h"
#include "platform/run.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

namespace {

constexpr float HAND_OVER_MS = 2, WORK_MS = 4;       // a frame; the second is for machines that work in turn
constexpr int MOST_THREADS = 4;

struct Job {
    std::function<void()> work;
    std::function<bool()> hand_over;
    bool worked = false;
};

class Crew {
public:
    ~Crew() {
        {
            const std::lock_guard lock(_mutex);
            _closing = true;
        }
        _news.notify_all();
        for (std::thread& thread : _threads) thread.join();
    }

    void add(Job job, bool awaited) {
        const auto shared = std::make_shared<Job>(std::move(job));
        {
            const std::lock_guard lock(_mutex);
            // Of two awaited jobs the later one comes first, as each goes to the very front.
            _waiting.insert(awaited ? _waiting.begin() : _waiting.end(), shared);
            _asked.insert(awaited ? _asked.begin() : _asked.end(), shared);
        }
        // The first job starts the threads. 3 processors give 2 of them, 8 give 4.
        if (_threads.empty() && !_alone)
            for (int i = std::min(run::processors() - 1, MOST_THREADS); i > 0; --i) _threads.emplace_back([this] { _help(); });
        _news.notify_one();
    }

    void finish_some() {
        if (_asked.empty()) return;
        // The clock is read between jobs only, so one long job can overrun the 4 ms.
        if (_alone)
            for (const background::Slice slice(WORK_MS); slice.lasts() && _do_one();) {}
        const background::Slice slice(HAND_OVER_MS);
        for (size_t i = 0; i < _asked.size() && slice.lasts();) {
            const auto job = _asked[i];
            {
                std::unique_lock lock(_mutex);
                // Waiting here keeps the speed of the threads from deciding in which frame a job
                // is handed over.
                if (background::alike()) _done.wait(lock, [&] { return job->worked; });
                if (!job->worked) {
                    ++i;
                    continue;
                }
            }
            // False leaves i in place, so the same job is called again while the slice lasts. An
            // awaited job added meanwhile shifts this one from i to i + 1, hence the search.
            if (job->hand_over()) _asked.erase(std::find(_asked.begin(), _asked.end(), job));    // it may have asked for more
        }
    }

private:
    void _help() {
        std::unique_lock lock(_mutex);
        while (true) {
            _news.wait(lock, [&] { return _closing || !_waiting.empty(); });
            // Work that nobody has begun is dropped on closing; what is under way still ends
            // before join() returns.
            if (_closing) return;
            // _do_one() locks the mutex itself, and a std::mutex can't be locked twice by one
            // thread.
            lock.unlock();
            _do_one();
            lock.lock();
        }
    }

    bool _do_one() {
        std::shared_ptr<Job> job;
        {
            const std::lock_guard lock(_mutex);
            if (_waiting.empty()) return false;
            job = _waiting.front();
            _waiting.pop_front();
        }
        job->work();
        {
            const std::lock_guard lock(_mutex);
            job->worked = true;
            job = nullptr;                       // while the main thread still has it: what the work holds ends there
        }
        _done.notify_all();
        return true;
    }

#ifdef __EMSCRIPTEN__
    const bool _alone = true;
#else
    const bool _alone = run::processors() < 2;
#endif
    std::mutex _mutex;
    std::condition_variable _news, _done;
    std::deque<std::shared_ptr<Job>> _waiting;        // for somebody who does the work
    std::vector<std::shared_ptr<Job>> _asked;         // main thread only: not handed over yet, in the order of asking
    std::vector<std::thread> _threads;
    bool _closing = false;
};

Crew& crew() {
    static Crew all;
    return all;
}

}  // namespace

bool background::alike() { return run::option("--film=") || !run::draws(); }

void background::run(std::function<void()> work, std::function<bool()> hand_over, bool awaited) {
    crew().add({std::move(work), std::move(hand_over)}, awaited);
}
void background::finish_some() { crew().finish_some(); }
