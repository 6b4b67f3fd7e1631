#pragma once
#include "platform/node.h"

#include <coroutine>

class Task;
class Wait;

// Work that waits in the middle: for a frame, a tick, or some seconds.
// Task Game::start_up() { build(); co_await next_frame(); warm_up(); }
Wait next_frame(int frames = 1), next_tick(int ticks = 1), drawn(int frames = 1), seconds(float game_time);
