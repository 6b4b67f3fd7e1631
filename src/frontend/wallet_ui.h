#pragma once
#include "platform/files.h"

// What signing in with a wallet depends on: in a page the page does it, elsewhere the player is sent there.
struct wallet_ui {
    static bool simulated();                     // --wallet_sim=, for pictures alone
    static std::string platform();               // "web", "android" or "desktop"
    static bool web_ready();                     // the page offers it
    static Json session();                       // address, short, chain; empty while nobody is signed in
    static std::string short_of(const Json& session);

    static std::string button_text(bool signed_in), note(bool signed_in);
    static void press(), disconnect_wallet();
};
