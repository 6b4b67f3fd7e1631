#pragma once
#include "activities/race_course.h"
#include "activities/race_rival.h"

#include "platform/node.h"

#include <map>
#include <span>

class Canvas; class Car; class FloatingText; class Game; struct HudPen; class Visual; class World;

// Street races to win and houses to buy.
//
//   side_content.cpp   properties, signs, how a race begins: start reading here
//   street_race.cpp    the race itself
//   race_course.h      its way through the streets                 race_rival.h  how the others drive
class SideContent : public Node {
public:
    static SideContent* I;                       // null in the arena

    struct Property { Vec3 pos; std::string name; int price = 0, income = 0; bool owned = false; FloatingText* node = nullptr; };     // dollars; a minute
    std::vector<RaceCourse> races;
    std::vector<Property> props;
    int race = -1, race_cp = 0;                  // the running one, or -1; its next checkpoint

    SideContent* setup(Game* game);
    bool busy() const { return race >= 0; }
    bool started() const { return busy() && _count_t <= 0; }
    int home() const { return int(_finish_order.size()); }               // who has crossed the line
    Vec3 nearest_owned(Vec3 to) const;           // where he wakes up; NOWHERE without one
    Vec3 race_target() const;
    std::vector<Vec2> race_path_ahead() const;
    std::span<const Vec3> checkpoints_ahead() const;         // after the next one
    void draw_hud(const HudPen& pen) const;      // the race's panel
    static float panel_left(const HudPen& pen);  // where it begins, in units
    struct Dot { Vec2 at; Color paint; };
    std::vector<Dot> rivals_on_map() const;
    void step(float dt) override;
    void leaving() override;

private:
    void _place_properties(const std::map<std::string, bool>& owned), _label(Property& property);
    FloatingText* _sign(Vec3 at, const std::string& text, Color color);
    void _earn(float dt), _visit(Property& property), _save() const;

    // street_race.cpp
    struct Rival { Handle<Car> car; std::string name; float top = 30, prog = 0; bool done = false, dnf = false; RaceRival mind; };
    void _start_race(int which), _race(float dt), _finish(), _over(const std::string& why);
    bool _count_down(float dt);                  // true: they still stand
    void _drive_rivals(float dt), _drive(Rival& rival, Car& car, float dt), _roll_out(float dt);
    void _let_go(Car& car), _clear_grid();
    void _follow_player();
    const RaceCourse& _course() const { return races[size_t(race)]; }
    std::vector<Rival> _rivals, _home;           // home: they have crossed the line, or race for nothing any more
    std::vector<std::string> _finish_order;
    int _place = 1;
    float _race_t = 0, _count_t = 0, _player_prog = 0;       // s, s, m

    Game* _game = nullptr;
    World* _world = nullptr;
    std::map<std::string, float> _best;          // s, by race
    Visual* _marker = nullptr;
    std::vector<FloatingText*> _race_signs;
    bool _came_anew = true;
    float _inc_t = 60, _heal_cd = 0;             // s
};
