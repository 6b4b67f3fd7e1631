#pragma once
#include "platform/files.h"
#include "platform/node.h"

#include <functional>
#include <string>

// In a page, whoever signed in with a wallet finds his progress on every device: the page keeps one copy for him. This
// service compares it with the file here, fetches the newer one or hands it over, and never loses either: what gives way
// is kept as a backup, here or at the page's server.
class CloudSave : public Node {
public:
    static CloudSave* ensure();                            // null outside a page
    static inline bool fails = false;                      // the page doesn't answer: progress is kept here alone for now
    static void begin_anew();                              // New Game: nothing old comes back, until the new game has saved

    Handle<Node> menu;                                     // while it shows, a copy may take the place of the file here
    std::function<void()> applied;                         // and has done so

    static Json snapshot();
    static std::string content_hash(const Json& snapshot);
    static bool apply_snapshot(const Json& snapshot);

    // What is known when the page has told what it keeps.
    struct Sides {
        bool local_exists = false, foreign = false, cloud_exists = false;      // foreign: the file here was last another wallet's
        std::string local_hash, synced_hash, cloud_hash;
        int known_revision = 0, cloud_revision = 0;
        double local_time = 0, cloud_time = 0;             // Unix seconds
    };
    static std::string decide(const Sides& sides);         // "pull", "adopt", "push", "push_force" or "none"

    CloudSave() { runs = ALWAYS; }
    void step(float dt) override;
    bool hear(const Event& event) override;
    void tick(), pull(), push_now(bool force = false);

private:
    static Json wallet_session();
    static bool waits_for_new_game();
    void _serve(const std::string& wallet, const std::string& its_chain);
    void _ask(const char* member, const Json& arguments, std::function<void(const Json&)> then);
    void _pulled(const Json& answer), _pushed(const Json& answer);
    void _failed();
    void _mark_synced(int now_revision, const std::string& hash);
    std::string _stage();
    std::string _owner() const;

    std::string address, chain;                            // the wallet that is served; empty: none
    int revision = 0;                                      // of the copy, when both sides were last alike
    std::string synced_hash, _staged_hash, _push_hash;
    bool _synced = false, _waits_for_menu = false, _foreign = false;
    bool _busy = false;                                    // one question at a time
    int _question = 0, _fails = 0;                         // its number, so that late answers are known as such
    double _last_pull = -100, _last_push = -100;           // s of the true clock
    float _since_tick = 3;                                 // s
};
