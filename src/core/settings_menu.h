#pragma once
#include "platform/control.h"

#include <functional>
#include <span>
#include <string_view>
#include <vector>

// The one settings screen, for the title menu and for the pause menu. A choice is kept at once; what it means for the
// picture follows a moment later, so that a slider can be dragged.
class SettingsMenu : public Stack {
public:
    static SettingsMenu* open(Node* parent, std::function<void()> apply_cb, std::function<void()> close_cb = {});
    void close();

    struct Row {
        std::string_view key, label;             // without a key: the head of a section
        std::span<const std::string_view> choices;           // without any: a slider, or a switch when it has no step either
        int step = 0;
        std::string_view unit;
        enum Needs { NOTHING, BROWSER, PHONE_OR_BROWSER, CARD, TOUCH } needs = NOTHING;
    };
    static std::span<const Row> rows();
    static bool offered(const Row& row);         // false: this machine can't do it, and the row is grey

    void entered() override;
    void step(float dt) override;
    bool hear(const Event& event) override;

private:
    struct Widget { const Row* row = nullptr; Choice* choice = nullptr; Check* check = nullptr; Slider* slider = nullptr; Label* value = nullptr; };
    void _fill(Scroll* table);
    Widget _add_widget(const Row& row, Node* table);
    void _refresh();                             // shows what is kept
    void _changed(const Row& row, float value, bool moving);
    void _reset();
    void _fit_table();

    std::function<void()> _on_apply, _on_close;
    std::vector<Widget> _widgets;
    float _pending = 0;                          // s until the changes are applied; 0: none
    Scroll* _table = nullptr;
    Label* _note = nullptr;
};
