#include "frontend/links.h"

#include "platform/run.h"

namespace {

std::string on_site(const char* path) { return *Links::SITE ? std::string(Links::SITE) + path : ""; }

void open(const std::string& address) {
    if (!address.empty()) run::open_address(address);
}

}  // namespace

std::string Links::PC_URL() { return on_site("/download/TOLVGAME_Windows.zip"); }
std::string Links::APK_URL() { return on_site("/download/TOLVGAME_Android.apk"); }

void Links::open_pc() { open(PC_URL()); }
void Links::open_apk() { open(APK_URL()); }
void Links::open_x() { open(X_URL); }
