/*
 * Decides what the wallet button says and does, by asking the page's zgAuth object in a browser
 * and by leading to the game's site elsewhere. Nothing is kept here: each call asks again, so
 * texts follow the session at once. A simulated state goes before the real one, and then neither
 * the page nor the site is called.
 */
#include "frontend/wallet_ui.h"

#include "core/cloud_save.h"
#include "core/settings.h"
#include "frontend/links.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/web.h"

namespace {

// The option counts only together with --shot=, so in an ordinary start it has no effect.
std::string simulation() { return run::option("--shot=") ? run::option("--wallet_sim=").value_or("") : ""; }

const Json SOMEBODY = {{"address", "Ca1vessa7oLvGameNeonNights1986CoastaLCity9xQ"}, {"short", "Ca1v…y9xQ"}, {"chain", "solana"}};

// "play.example" of "https://play.example/game"
std::string host() {
    std::string site = Links::SITE;
    // An address without "//" is read from its start, and one without a later slash is kept to its
    // end.
    site = site.substr(site.find("//") == site.npos ? 0 : site.find("//") + 2);
    return site.substr(0, site.find('/'));
}

}  // namespace

bool wallet_ui::simulated() { return !simulation().empty(); }

std::string wallet_ui::platform() {
    // "web" and "web_on" are both the page, the second with somebody signed in; other values are
    // returned as they are.
    if (simulated()) return simulation().starts_with("web") ? "web" : simulation();
    // The page is asked first, so a phone's browser counts as "web".
    return web::here() ? "web" : Settings::android() || Settings::mobile() ? "android" : "desktop";
}

bool wallet_ui::web_ready() { return simulated() ? simulation().starts_with("web") : web::here() && web::has("zgAuth.open"); }

Json wallet_ui::session() {
    if (simulated()) return simulation() == "web_on" ? SOMEBODY : Json::object();
    const Json session = web::read("zgAuth.session");
    // Only an object with a non-empty text as address counts as signed in. Anything else becomes
    // an empty object, so callers need just one test.
    return session.is_object() && !value_as<std::string>(session.value("address", Json())).value_or("").empty() ? session : Json::object();
}

std::string wallet_ui::short_of(const Json& session) {
    const auto text = [&](const char* key) { return value_as<std::string>(session.value(key, Json())).value_or(""); };
    return text("short").empty() ? text("address") : text("short");
}

std::string wallet_ui::button_text(bool signed_in) {
    const std::string where = platform();
    if (where == "web") return signed_in ? "WALLET CONNECTED" : "CONNECT WALLET";
    return where == "android" ? "CONNECT WALLET  (PHANTOM)" : "WALLET LOGIN  ·  WEB";
}

std::string wallet_ui::note(bool signed_in) {
    const std::string where = platform();
    // Must come before the general signed-in note, which would otherwise promise a cloud save
    // while the cloud fails.
    if (where == "web" && signed_in && CloudSave::fails) return "Signed in with your wallet. The cloud doesn't answer: progress is kept in this browser for now.";
    if (where == "web" && signed_in) return "Signed in with your wallet. Progress is saved to the cloud.";
    if (where == "web") return "Phantom or MetaMask (Solana). Signs a message only, never a transaction. Keeps your progress saved.";
    // The notes below name the host and would have a gap without one.
    if (host().empty()) return "Wallet login works on the game's own page, which comes later.";
    if (where == "android") return "Opens " + host() + " in the Phantom app. Cloud save works in the web version.";
    return "Phantom / MetaMask login and cloud save work in the browser version at " + host() + ".";
}

void wallet_ui::press() {
    if (simulated()) return say("WALLET_PRESS sim=%s", simulation().c_str());
    if (platform() == "web") web::call("zgAuth.open", Json::array());
    else Links::open_site(platform() == "android");
}

void wallet_ui::disconnect_wallet() {
    if (!simulated()) web::call("zgAuth.disconnect", Json::array());
}
