#pragma once
#include "platform/event.h"

#include <functional>

struct Counters;
struct Vec3;

// What the parts of the platform do in each frame. Only main.cpp, stage.cpp and the parts themselves know these;
// frame.cpp calls them in the order that the first page of the design gives.
namespace frame {
    // frame.cpp
    void run_one(float seconds, bool given);  // given: the clocks of the game follow these seconds, not the true time
    void tick();
    void restart();                           // all clocks at their beginning, for tests
    void places_stand(bool on);               // on: nothing moves until it is switched off, so each place is worked out
                                              // once; draw() does so after the camera arms

    // counters.cpp
    Counters& counted();                      // draw() writes visuals, draws and triangles
    float memory_used();                      // MB

    // task.cpp: whoever waited for this moment goes on
    void go_on_after_tick();
    void go_on_after_steps(float dt);
    void go_on_after_picture();
    void end_tasks_of_retired();

    // window.cpp, input.cpp: window, keys, pads
    void open_window();                       // nothing in blind runs
    void gather_events();                     // from the system into the queue; sent events are already there
    void deliver_events();                    // to hear_first, controls, hear

    // scene.cpp: from the end of the tree forward, until somebody uses the event up
    bool tell_first(const Event& event);                     // every hear_first
    bool tell(const Event& event, bool everybody);           // every hear; everybody: whoever uses it up

    // body_simulation.cpp: the simulation of loose things, and what queries may see of the tick's start
    void move_bodies(float dt);

    // mixer.cpp: base poses of all that are not moved by hand; skeleton.cpp: time passes for corrections, which pose() does
    // last, and draw() has those made that are `seen`
    void pose(float dt);
    void pass_poses(float dt);
    void show_poses(const std::function<bool(Vec3 middle, float radius)>& seen);

    // render.cpp: camera arms are placed, then the picture is drawn and shown
    void draw();                              // nothing in blind runs

    // camera_arm.cpp
    void place_camera_arms();

    // control.cpp: lays controls out, draws what asked for it; render.cpp then has the result painted over the picture
    void lay_out_controls();
    void send_controls();                     // what they drew, to the card
    void paint_controls();                    // gl::picture() is bound, in display colours, and may be copied
    bool give_to_controls(const Event& event);    // true: used up

    // voice.cpp
    void sound(float dt);

    // assets.cpp: hands finished background loads over, a few milliseconds a frame
    void finish_loads();

    // film.cpp, emitter.cpp
    void advance_films(float dt);
    void advance_emitters(float dt);
}
