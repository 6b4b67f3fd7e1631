#pragma once
#include "diagnostics/hands.h"

// Goes to everything that can be found, bought or earned in the city, and prints a table of what there is and what works:
// --livingtest. Ends with 1 when something is missing.
class LivingTrial : public Hands {
public:
    using Hands::Hands;
    bool read(const std::string&) { return true; }
    void entered() override { _all(); }

private:
    Task _all(), _finds(), _places(), _jumps(), _mayhem(), _races(), _jobs();
    Task _stand(Vec3 at);                        // on foot, and a moment for what happens there
    Task _sit(const std::string& kind, Vec3 at, float heading);              // at the wheel of a new one
    void _count(const std::string& what, bool works, Vec3 at = {});
    void _tell();

    struct Row { std::string what; int there = 0, works = 0; std::string fails; };
    std::vector<Row> _rows;
    Handle<Car> _car;
};
