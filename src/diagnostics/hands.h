#pragma once
#include "platform/task.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class Car; class Driver; class Game; class Ped;

// What a person does with keys and mouse to get somewhere or to win a fight. Each task ends when it is done, when he dies, or
// as soon as `enough` says so.
class Hands : public Node {
public:
    explicit Hands(Game& game) : game(game) {}
    std::function<bool()> enough;
    float pace = 20, brakes = 8;                 // at the wheel: m/s, and m/s² before bends

    Task walk(Vec3 to, float within);            // runs there along streets and squares
    Task board(Car* wanted);                     // gets in; null: the nearest car that suits him
    Task get_out();
    Task drive(Vec3 to, bool stops = false);     // as near as streets lead; stops: exactly there
    Task drive_after(Handle<Car> target, float near, bool rams = false);     // until it is that near and slow, or gone
    Task go(Vec3 to, float within);              // on foot, or by car and the rest on foot
    Task fight(std::function<std::vector<Ped*>()> foes);
    Task shoot_up(Handle<Car> target);           // until it burns
    Task lose_police();                          // getaway.cpp
    void leaving() override;

    static void hold(Key key, bool on), hold(Mouse button, bool on);
    static Task tap(Node& owner, Key key);

protected:
    void _let_go();
    bool _turn_to(Vec3 point);                   // the view, by the mouse; true: it looks there
    void _step_to(Vec3 place);
    void _run_to(Vec2 to, float dt);             // W, and round what is in the way
    bool _take_gun(float far);                   // with rounds, and right for that distance; false: all are empty
    Game& game;

private:
    bool _stops() const;
    bool _loaded(std::string_view gun) const;    // he has it, and rounds for it
    bool _sees(Vec3 point, float eye = 1.5f) const;
    Driver& _at_wheel();
    Vec3 _help() const;                          // the nearest garage or bribe; NOWHERE: none that he can pay
    Task _get_help(Vec3 at), _drive_away();
    Vec3 _nearest(float within, const std::function<bool(std::string_view)>& helps) const;       // what lies about; NOWHERE: nothing
    Vec3 _remedy(float within) const;            // heals him
    Vec3 _rounds(float within) const;            // for who has none left

    Handle<Driver> _driver;
    std::vector<Vec2> _way;
    float _plan_t = 0, _held_t = 0, _round_t = 0;            // s
    Vec3 _was;
};
