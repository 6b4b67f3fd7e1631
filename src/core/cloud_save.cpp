#include "core/cloud_save.h"

#include "activities/progress.h"
#include "core/settings.h"

#include "platform/event.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/web.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr float TICK = 3, PUSH_GAP = 8;                    // s
constexpr float PATIENCE = 30;                             // s for an answer
constexpr size_t LARGEST = 1 << 20;                        // bytes of a story
const char* const KIND = "tolvgame-save-1";
const char* const META = "user:cloud_save_meta.cfg";
const char* const CHOICES[] = {"character", "char_picked"};          // settings that belong to the story

double unix_time() { return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count(); }
double clock_s() { return double(scene::clock_us()) / 1e6; }

std::string text_in(const Json& object, const char* key) { return value_as<std::string>(object.value(key, Json())).value_or(""); }
bool yes(const Json& answer, const char* key) { return answer.value(key, Json()) == true; }
int revision_in(const Json& answer, int absent) { return value_as<int>(answer.value("revision", Json())).value_or(absent); }

// The page may turn 4 into 4.0 on the way.
std::string plain(const Json& value) {
    if (value.is_null()) return "?";
    if (value.is_string()) return value.get<std::string>();
    if (value.is_number_float() && value.get<double>() == double(value.get<int64_t>())) return std::to_string(value.get<int64_t>());
    return value.dump();
}

Json choice(const char* key) {
    const float value = Settings::get_v(key);
    return key == std::string_view("char_picked") ? Json(value != 0) : Json(int(value));
}

// What the page keeps, if it is one of ours.
Json copy_in(const Json& answer) {
    if (!yes(answer, "exists")) return {};
    const Json copy = Json::parse(text_in(answer, "data"), nullptr, false);
    return copy.is_object() && text_in(copy, "format") == KIND ? copy : Json();
}

}  // namespace

CloudSave* CloudSave::ensure() {
    if (!web::here()) return nullptr;
    Node* const known = scene::root()->child("ZGCloudSave");
    if (known) return static_cast<CloudSave*>(known);
    progress::read();                            // gets back what a crash has cut off, before anybody compares
    return scene::root()->add<CloudSave>("ZGCloudSave");
}

Json CloudSave::wallet_session() {
    const Json session = web::read("zgAuth.session");
    return session.is_object() ? session : Json::object();
}

// ---- What is compared

Json CloudSave::snapshot() {
    Json settings = Json::object();
    for (const char* key : CHOICES) settings[key] = choice(key);
    return {{"format", KIND}, {"game", "TOLVGAME"}, {"saved_at", unix_time()}, {"progress_cfg", files::read(progress::FILE).value_or("")}, {"settings", settings}};
}

std::string CloudSave::content_hash(const Json& snapshot) {
    if (!snapshot.is_object()) return "";
    std::string all = text_in(snapshot, "progress_cfg");
    const Json settings = snapshot.value("settings", Json());
    for (const char* key : CHOICES) all += "\n--zg--\n" + (settings.is_object() ? plain(settings.value(key, Json())) : "");
    return files::sha256(all);
}

std::string CloudSave::decide(const Sides& s) {
    if (!s.cloud_exists) return s.local_exists ? "push" : "none";
    if (s.local_exists && s.local_hash == s.cloud_hash) return "adopt";
    if (s.foreign) return "pull";
    if (!s.local_exists || s.local_hash == s.synced_hash) return "pull";
    if (s.cloud_revision == s.known_revision) return "push";
    return s.cloud_time >= s.local_time ? "pull" : "push_force";
}

bool CloudSave::apply_snapshot(const Json& snapshot) {
    const std::string story = text_in(snapshot, "progress_cfg");
    if (story.size() > LARGEST || (!story.empty() && Config().parse(story) != Config::READ)) return warn("cloud save: progress_cfg does not parse, not applied"), false;
    if (files::exists(progress::FILE) && !files::copy(progress::FILE, "user:progress_backup_cloud_" + run::local_time("%Y-%m-%dT%H-%M-%S") + ".cfg"))
        return warn("cloud save: could not back up local progress, not applied"), false;
    if (!story.empty()) {
        progress::forget();
        if (!files::write(progress::FILE, story)) return false;
    }
    const Json settings = snapshot.value("settings", Json());
    for (const char* key : CHOICES) {
        const auto value = value_as<float>(settings.is_object() ? settings.value(key, Json()) : Json());
        const auto [least, most] = Settings::range(key);
        if (value && *value == std::round(*value) && *value >= least && *value <= most && *value != Settings::get_v(key)) Settings::set_v(key, *value);
    }
    return true;
}

// ---- New Game

void CloudSave::begin_anew() {
    if (!web::here()) return;
    Config meta;
    meta.load(META);
    meta.set("device", "new_game", true);
    meta.save(META);
}

bool CloudSave::waits_for_new_game() {
    Config meta;
    if (meta.load(META) != Config::READ || !meta.get("device", "new_game", false)) return false;
    if (!files::exists(progress::FILE)) return true;
    meta.set("device", "new_game", false);
    meta.save(META);
    return false;
}

// ---- Its round

void CloudSave::step(float dt) {
    if ((_since_tick += dt) < TICK) return;
    _since_tick = 0;
    tick();
}

void CloudSave::tick() {
    const Json session = wallet_session();
    const std::string wallet = text_in(session, "address"), its_chain = text_in(session, "chain");
    if (wallet != address || its_chain != chain) _serve(wallet, its_chain);
    if (address.empty() || _busy || waits_for_new_game()) return;
    const bool may_pull = clock_s() - _last_pull >= TICK * float(1 + std::min(_fails, 10));
    if (_waits_for_menu || !_synced) {
        if (may_pull && (menu || !_waits_for_menu)) pull();
        return;
    }
    if (_stage() != synced_hash && clock_s() - _last_push >= PUSH_GAP * float(1 + std::min(_fails, 5))) push_now();
}

std::string CloudSave::_owner() const { return files::sha256(chain + ":" + address).substr(0, 24); }

void CloudSave::_serve(const std::string& wallet, const std::string& its_chain) {
    address = wallet, chain = its_chain;
    _synced = _waits_for_menu = _busy = _foreign = false;
    _staged_hash = synced_hash = "";
    _fails = revision = 0;
    ++_question;                                           // whatever the one before has asked
    if (address.empty()) return;
    Config meta;
    meta.load(META);
    revision = meta.get("w_" + _owner(), "revision", 0);
    synced_hash = meta.get("w_" + _owner(), "synced_hash", std::string());
    const std::string owner = meta.get("device", "owner", std::string());
    _foreign = !owner.empty() && owner != _owner();
}

void CloudSave::_ask(const char* member, const Json& arguments, std::function<void(const Json&)> then) {
    _busy = true;
    web::promise(member, arguments, this, PATIENCE, [this, question = ++_question, then = std::move(then)](const Json& text) {
        if (question != _question) return;
        _busy = false;
        const Json answer = Json::parse(value_as<std::string>(text).value_or(""), nullptr, false);
        then(answer.is_object() ? answer : Json::object());
    });
}

void CloudSave::pull() {
    if (!web::has("ZGWallet.cloudSave")) return;
    _last_pull = clock_s();
    _ask("ZGWallet.cloudLoad", Json::array(), [this](const Json& answer) { _pulled(answer); });
}

void CloudSave::push_now(bool force) {
    if (address.empty() || _busy || !web::has("ZGWallet.cloudSave")) return;
    const Json now = snapshot();
    _last_push = clock_s();
    _push_hash = content_hash(now);
    _ask("ZGWallet.cloudSave", Json::array({now.dump(), revision, force}), [this](const Json& answer) { _pushed(answer); });
}

// The page sends it when it is closed before the next push.
std::string CloudSave::_stage() {
    const Json now = snapshot();
    const std::string hash = content_hash(now);
    if (hash != synced_hash && hash != _staged_hash && web::has("ZGWallet.stageSnapshot")) {
        _staged_hash = hash;
        web::call("ZGWallet.stageSnapshot", Json::array({now.dump(), revision}));
    }
    return hash;
}

void CloudSave::_pulled(const Json& answer) {
    if (yes(answer, "guest")) return;
    if (!yes(answer, "ok")) return _failed();
    _fails = 0, fails = false;
    if (waits_for_new_game()) return;                      // begun while the page was asked
    const Json copy = copy_in(answer);
    Sides sides;
    sides.local_exists = files::exists(progress::FILE), sides.local_hash = content_hash(snapshot()), sides.local_time = double(files::modified(progress::FILE));
    sides.cloud_exists = copy.is_object(), sides.cloud_hash = content_hash(copy);
    sides.cloud_revision = revision_in(answer, 0), sides.cloud_time = value_as<double>(answer.value("updated_at", Json())).value_or(0);
    sides.synced_hash = synced_hash, sides.known_revision = revision, sides.foreign = _foreign;
    const std::string decision = decide(sides);
    if (decision == "pull") {
        if (!menu) return void(_waits_for_menu = true);
        if (!apply_snapshot(copy)) return _failed();
        _mark_synced(sides.cloud_revision, content_hash(snapshot()));
        if (applied) applied();
    } else if (decision == "push" || decision == "push_force") {
        revision = sides.cloud_revision;
        push_now(decision == "push_force");
    } else _mark_synced(sides.cloud_revision, sides.local_hash);
    _waits_for_menu = false;
    _synced = true;
}

void CloudSave::_pushed(const Json& answer) {
    if (yes(answer, "ok")) {
        _fails = 0, fails = false;
        _mark_synced(revision_in(answer, revision), _push_hash);
    } else if (yes(answer, "conflict")) _synced = false;   // the next round fetches what is newer
    else if (!yes(answer, "guest")) _failed();
}

void CloudSave::_failed() {
    ++_fails;
    fails = true;
    warn("The cloud save doesn't answer. Progress is kept on this device, and handed over later.");
}

void CloudSave::_mark_synced(int now_revision, const std::string& hash) {
    revision = now_revision;
    synced_hash = _staged_hash = hash;
    _foreign = false;
    Config meta;
    meta.load(META);
    const std::string section = "w_" + _owner();
    meta.set(section, "revision", revision);
    meta.set(section, "synced_hash", synced_hash);
    meta.set(section, "synced_at", unix_time());
    meta.set("device", "owner", _owner());
    meta.save(META);
}

bool CloudSave::hear(const Event& event) {
    const bool leaves = event.kind == Event::PAUSED || event.kind == Event::FOCUS_LOST;
    if (leaves && _synced && !_waits_for_menu && !address.empty() && !waits_for_new_game()) _stage();
    return false;
}
