#pragma once
#include "activities/way_out.h"

class Car; class Game; struct RaceCourse;

// A racer who was knocked off his way, or stands behind others, finds back to the racing line: he catches his car while it
// slides, and once it stands he drives out of there.
class BackOnTrack {
public:
    BackOnTrack(const Game& game, const RaceCourse& course) : _game(&game), _course(&course) {}
    void step(Car& car, float dt);

private:
    int _beside_line(const Car& car) const;
    bool _catches(Car& car, float dt) const, _drives_out(Car& car, float dt);
    bool _faces_on(const Car& car) const;
    void _look_for_way(const Car& car), _join(Car& car);

    const Game* _game;
    const RaceCourse* _course;
    std::vector<WayOut::Pose> _way;              // the last one comes next
    WayOut::Held _held = WayOut::Held::NOWHERE;
    bool _looked = false;                        // for a way out, since he last drove on
    float _stands_t = 0, _piece_t = 0;           // s: at rest; on this piece of his way out
};
