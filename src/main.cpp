/*
 * Turns the command line into the first node of the program: a diagnostic, the menu or the game
 * itself. The words are completed before play() gets them, and the choice is made in the function
 * handed to play(), which asks run:: for the options. The first condition that holds decides, so
 * the order of the tests is the order of precedence, with the game as what remains.
 */
#include "core/game.h"
#include "core/game_mode.h"
#include "core/settings.h"
#include "diagnostics/cards.h"
#include "diagnostics/hud_sheet.h"
#include "diagnostics/page_check.h"
#include "diagnostics/script.h"
#include "diagnostics/sheet.h"
#include "frontend/character_select.h"
#include "frontend/menu.h"

#include "platform/main.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <string_view>
#include <vector>

int main(int count, char** words) {
    // Pictures are taken by the game's own clock: a slow frame changes none of them.
    std::vector<char*> all(words, words + count);
    // Static, as the list holds only pointers to them, and arrays rather than literals, as play()
    // takes char* that are not const.
    static char film[] = "--film=60", large[] = "--size=1920x1080";
    // Compares beginnings, so that "--film=" finds any rate.
    const auto given = [&](std::string_view option) { return std::any_of(all.begin(), all.end(), [&](const char* word) { return std::string_view(word).starts_with(option); }); };
    if (given("--script=help")) return Script::help(), 0;
    if (given("--shot=") && !given("--film=")) all.push_back(film);
    if (given("--brfilm=") && !given("--size=")) all.push_back(large);
    return play(int(all.size()), all.data(), []() -> std::unique_ptr<Node> {
        Settings::emu_web = run::flag("--webemu");
        // The same number gives the same luck again; atoll makes 0 of a word that is no number.
        if (const auto chance = run::option("--chance=")) luck = Random(uint64_t(std::atoll(chance->c_str())));
        else if (!run::headless()) luck = Random(uint64_t(std::time(nullptr)));      // no two games alike; trials are
        if (Menu::asked_for() || run::option("--mode=")) CharacterSelect::read_option();         // trials leave his choice alone
        // Has to stand before the next test, which takes --sheet= with any value.
        if (run::option("--sheet=") == "hud") {
            Settings::apply_global();            // sizes the interface
            return std::make_unique<HudSheet>();
        }
        if (run::option("--sheet=") || run::flag("--seatcheck") || run::option("--seatcheck=")) return std::make_unique<Sheet>();
        if (run::flag("--pagecheck")) return std::make_unique<PageCheck>();
        if (run::flag("--cards")) return std::make_unique<Cards>();
        if (Menu::asked_for()) {
            if (const auto text = run::option("--script=")) {
                auto script = std::make_unique<Script>();
                script->read(*text);
                // Added to the root and not to the menu, so that it does not depend on the menu's
                // node.
                scene::root()->add(std::move(script));
            }
            return std::make_unique<Menu>();
        }
        // Whatever is not "br" becomes "free", a misspelt mode too. Set before the game is made,
        // as StartUp copies it from here.
        GameMode::mode = run::option("--mode=").value_or("free") == "br" ? "br" : "free";
        Settings::apply_global();
        return std::make_unique<Game>();
    });
}
