#pragma once
#include <string>

// Where the menu leads outside the game. While an address is empty its page doesn't exist yet: its card says so, and
// nothing is opened.
struct Links {
    static constexpr const char* SITE = "";                  // the page that the game itself is played on
    static constexpr const char* X_URL = "";                 // the game's page on X
    static std::string PC_URL(), APK_URL();                  // what SITE gives out for Windows and Android

    static std::string PHANTOM_BROWSE();                     // SITE inside the wallet's own browser

    static void open_pc(), open_apk(), open_x(), open_site(bool in_wallet);
};
