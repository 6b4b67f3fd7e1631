#pragma once

class Car; class Game; struct RaceCourse;

// A racer who was knocked off his way, or stands behind others, finds back to the racing line: he catches his car, backs out of a
// queue, turns back and forth where it is narrow, and leaves a pavement by way of the street.
class BackOnTrack {
public:
    BackOnTrack(const Game& game, const RaceCourse& course) : _game(&game), _course(&course) {}
    void step(Car& car, float dt);
    bool joins(const Car& car) const;            // on his way, but not yet back on the line

private:
    bool _free_behind(const Car& car) const, _catches(Car& car, float dt) const, _turns(Car& car, float dt);
    int _beside_line(const Car& car) const;
    void _rejoin(Car& car);

    const Game* _game;
    const RaceCourse* _course;
    float _stands_t = 0, _turns_t = 0;           // s that he has stood; that he has been turning the car round
    bool _backs = true, _boxed = false;          // while he turns it; others stand in his way, and backing out is no help
    int _backed_at = -1;                         // the line's point where backing out has been tried
    int _joins = 0;                              // the line's point at which he is back on it
};
