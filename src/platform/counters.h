#pragma once

// What the last frame cost: on the true clock as a whole, then in time of the main thread, whatever else the machine does.
struct Counters {
    float frame_ms = 0;                          // from the beginning of one frame to the next
    float busy_ms = 0;                           // of it the main thread's own work; all of it in a browser
    float step_ms = 0, tick_ms = 0;              // all frame steps; all fixed steps and loose bodies
    float fps = 0;                               // pictures in the last second
    float memory_mb = 0;                         // of the whole program
    float texture_mb = 0;                        // of pictures on the graphics card
    int nodes = 0, objects = 0;                  // in the scene; with those outside it
    int visuals = 0, draws = 0, triangles = 0;   // drawn in this picture
};
const Counters& counters();
