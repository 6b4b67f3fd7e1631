/*
 * Builds the addresses the menu leads to and hands them to the system to open. An empty SITE makes
 * the ones built on it empty, and open() drops empty addresses, so a page that doesn't exist yet
 * needs no check by the caller.
 */
#include "frontend/links.h"

#include "platform/print.h"
#include "platform/run.h"

#include <cctype>

namespace {

std::string on_site(const char* path) { return *Links::SITE ? std::string(Links::SITE) + path : ""; }

void open(const std::string& address) {
    if (!address.empty()) run::open_address(address);
}

}  // namespace

std::string Links::PC_URL() { return on_site("/download/TOLVGAME_Windows.zip"); }
std::string Links::APK_URL() { return on_site("/download/TOLVGAME_Android.apk"); }

std::string Links::PHANTOM_BROWSE() {
    if (!*SITE) return "";
    std::string address = "https://phantom.app/ul/browse/";
    // Each byte that is no letter or digit is percent-encoded, so that SITE fits into one path
    // segment: "://" becomes "%3A%2F%2F".
    for (const unsigned char letter : std::string_view(SITE)) address += std::isalnum(letter) ? std::string(1, char(letter)) : format("%%%02X", letter);
    return address;
}

void Links::open_pc() { open(PC_URL()); }
void Links::open_apk() { open(APK_URL()); }
void Links::open_x() { open(X_URL); }
void Links::open_site(bool in_wallet) { open(in_wallet ? PHANTOM_BROWSE() : SITE); }
