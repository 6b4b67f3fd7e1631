#include "core/game.h"
#include "core/game_mode.h"
#include "core/settings.h"

#include "diagnostics/cards.h"
#include "diagnostics/hud_sheet.h"
#include "diagnostics/page_check.h"
#include "diagnostics/sheet.h"

#include "platform/main.h"
#include "platform/run.h"

int main(int count, char** words) {
    return play(count, words, []() -> std::unique_ptr<Node> {
        Settings::emu_web = run::flag("--webemu");
        if (run::option("--sheet=") == "hud") {
            Settings::apply_global();            // sizes the interface
            return std::make_unique<HudSheet>();
        }
        if (run::option("--sheet=") || run::flag("--seatcheck") || run::option("--seatcheck=")) return std::make_unique<Sheet>();
        if (run::flag("--pagecheck")) return std::make_unique<PageCheck>();
        if (run::flag("--cards")) return std::make_unique<Cards>();
        GameMode::mode = run::option("--mode=").value_or("free") == "br" ? "br" : "free";
        Settings::apply_global();
        return std::make_unique<Game>();
    });
}
