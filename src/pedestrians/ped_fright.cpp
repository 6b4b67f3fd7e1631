// Threats: who runs, cowers, films, or puts his hands up.
#include "pedestrians/ped.h"

Handle<Ped> Ped::force_aimed;

void Ped::scare(Vec3 from, bool) {
    if (!dead && !brawling()) _flee_from(from);
}

void Ped::alarm(Vec3, std::string_view) {}
void Ped::_world_scan(Game&, float) {}
void Ped::_start_film(Vec3) {}

void Ped::_flee_from(Vec3 from) {
    if (civ) {
        _leave_role();
        _clear_act();
        arguing = false;
        fight_t = 0;
    }
    _drop_aggro();
    flee = 12;
    pause_t = 0;
    chat_with = {};
    _flee_src = from;
    _car_wait = 0;
    _put_phone_away();
    if (path.empty()) return;
    const Vec2 next = path[size_t(idx)];
    if (dot(Vec3{next.x, 0, next.y} - position, position - from) >= 0) return;
    idx = _next(-1);
    _path_dir = -_path_dir;
    _nav_points.clear();
    _nav_idx = -1;
}
