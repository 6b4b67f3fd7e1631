#pragma once

// What the last frame cost, on the true clock.
// of the last frame, on the true clock
struct Counters { float frame_ms, step_ms, tick_ms, fps, memory_mb; int nodes, objects, visuals, draws, triangles; };
const Counters& counters();
