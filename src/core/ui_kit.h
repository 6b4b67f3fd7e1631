#pragma once
#include "platform/control.h"
#include "platform/font.h"

// What the game's menus and signs on the screen look like. All of these are made without a parent.
struct UiKit {
    static constexpr Color PINK{1, 0.25f, 0.65f}, CYAN{0.2f, 0.95f, 1}, GOLD{1, 0.8f, 0.3f};

    static Font* font();                         // the pixel font, bold
    static Font* font_r();                       // and regular
    static Font* title_font();
    static Font* display_font();                 // narrow capitals
    static void display_style(Label* label, int size);           // narrow capitals over a pink shadow

    // From size 44 on in the title font, at 0.62 of the size. outline 0: none.
    static std::unique_ptr<Label> label(std::string_view text, int size, Color color = {}, bool bold = true, int outline = 8,
                                        Color outline_color = {0.04f, 0, 0.06f});
    static std::unique_ptr<Button> button(std::string_view text, int size = 30, Color accent = PINK);
    static std::unique_ptr<Stack> panel();       // dark, with a pink edge

    // A page above everything below `parent`: veils it, takes the pointer, and runs while the game is paused.
    // Fill `column`; retire `layer` to close it.
    struct Overlay { Stack *layer, *column; };
    static Overlay overlay(Node* parent, float dimming = 0.55f);
    static std::unique_ptr<Stack> controls_box();                // which key does what
    static Stack* controls_page(Node* parent, float dimming);    // the same as a page, with the way back
    static void on_escape(Node* page, std::function<void()> leave);
    static void add_back(Overlay page);          // a button and Esc that close it; the button has the focus

    static void dress(Button& button, Color accent);             // the four frames of a button, for other kinds of it
    static void sound(Button& button);           // it clicks when pressed and ticks when it takes the focus; once all else is set
};
