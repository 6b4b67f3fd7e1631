/*
 * Shows a page of hero cards over the menu and stores the chosen one in the settings. The cards
 * light up through _char_paint on hover or focus; pressing one saves the hero, retires the page
 * and then calls back whoever opened it. A hero has two numbers here, his place among the cards
 * and his row in CHARACTERS, and SELECT_HEROES leads from the first to the second.
 */
#include "frontend/character_select.h"

#include "core/settings.h"
#include "core/ui_kit.h"
#include "frontend/menu.h"
#include "player/characters.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>

namespace {

constexpr int LAYER = 20;                        // above the sparkles
constexpr int SELECT_HEROES[] = {0, 4, 5, 6};    // of CHARACTERS; the settings offer them all

// Settings take floats, so the row goes in as one and open() turns it back with int().
void keep(int who) {
    Settings::set_v("character", float(who));
    Settings::set_v("char_picked", 1);
}

// His portrait, else his whole figure.
void show_face(title::HeroCard& card, std::string_view kind) {
    const std::string portrait = "assets/ui/portrait_" + std::string(kind) + ".jpg", figure = "assets/ui/hero_" + std::string(kind) + ".png";
    card.cut_out = !files::exists(portrait);
    // With neither file there the card's picture is left as it was.
    if (const std::string& path = card.cut_out ? figure : portrait; files::exists(path)) card.picture = load_texture(path);
}

}  // namespace

void CharacterSelect::read_option() {
    for (const std::string& word : run::arguments()) {
        if (word.starts_with("--mode=")) return;             // begins at once: what follows comes too late
        if (word.starts_with("--char=")) keep(character_called(word.substr(7)));
    }
}

Node* CharacterSelect::open(Menu* menu, std::function<void()> on_pick) {
    const Vec2 screen = view::size();
    const bool portrait_screen = screen.y > 1.05f * screen.x;
    const auto [layer, column] = UiKit::overlay(menu, 0.7f);
    layer->layer = LAYER;
    const auto line = [column = column](std::string_view text, int size, Color color, bool bold) {
        Label* const label = column->add(UiKit::label(text, size, color, bold));
        label->align = Align::CENTER;
        return label;
    };
    line("CHOOSE YOUR CHARACTER", 44, UiKit::PINK, true);

    CharacterSelect* const grid = column->add<CharacterSelect>("Heroes");
    grid->way = GRID;
    grid->columns = portrait_screen ? 2 : 4;
    grid->gap = {18, 18};
    grid->share = {{0.5f, 0}, {0, 1}};
    grid->stays = {0.5f, 0};
    // In units of the screen's height, within limits: a wide screen 720 high gives 302, so cards
    // 227 wide; one 1080 high would give 454 and is held at 360.
    const float high = std::clamp(screen.y * (portrait_screen ? 0.26f : 0.42f), 180.0f, 360.0f);
    for (const int who : SELECT_HEROES) {
        const Character& hero = CHARACTERS[who];
        // Taken before the card is added, so it is the card's own index: the third card has 2 here
        // while who is 5.
        const int at = int(grid->_cards.size());
        title::HeroCard* const card = grid->add<title::HeroCard>(hero.name);
        card->text = hero.name;
        show_face(*card, hero.kind);
        card->least = {0.75f * high, high + 64};
        title::style(*card, UiKit::CYAN, true);
        // The card's present handler is copied and called first, so it must be set before this
        // loop replaces it.
        for (auto* const tell : {&card->on_hover, &card->on_focus})
            *tell = [grid, at, swell = *tell](bool on) {
                swell(on);
                if (on) grid->_char_paint(at);
            };
        // The choice is stored before on_pick runs, which can therefore already read it.
        card->on_press = [who, page = layer, on_pick] {
            keep(who);
            page->retire();
            on_pick();
        };
        UiKit::sound(*card);
        grid->_cards.push_back(card);
        menu->_register_menu_target(card);
    }
    grid->_about = line("", 20, {1, 1, 1, 0.85f}, false);
    line("You can switch later: Settings > Character", 18, {1, 1, 1, 0.7f}, false);

    const auto now = std::find(std::begin(SELECT_HEROES), std::end(SELECT_HEROES), int(Settings::get_v("character")));
    // A stored 5 gives card 2; a hero who has no card here, such as 2, falls back to the first.
    const int chosen = now == std::end(SELECT_HEROES) ? 0 : int(now - std::begin(SELECT_HEROES));
    // Needs _about and the cards, so it comes after both are made.
    grid->_char_paint(chosen);
    grid->_cards[size_t(chosen)]->focus();
    return layer;
}

void CharacterSelect::_char_paint(int card) {
    for (int k = 0; k < int(_cards.size()); ++k) _cards[size_t(k)]->show(k == card);
    const Character& hero = CHARACTERS[SELECT_HEROES[card]];
    _about->text = std::string(hero.name) + "  —  " + std::string(hero.description);
}
