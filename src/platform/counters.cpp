/*
 * Keeps one set of frame costs, which counters() gives out for reading and frame::counted() for
 * writing, and measures the program's memory in megabytes.
 */
#include "platform/counters.h"

#include "platform/frame.h"

#include <cstdio>

#ifdef __GLIBC__
#include <malloc.h>
#elif defined(__EMSCRIPTEN__)
#include <emscripten/heap.h>
#endif

namespace { Counters last; }

const Counters& counters() { return last; }
Counters& frame::counted() { return last; }

float frame::memory_used() {
#ifdef __GLIBC__
    const auto use = mallinfo2();
    // Blocks in use within the heap, plus large ones that malloc mapped separately.
    return float(use.uordblks + use.hblkhd) / 1048576.0f;
#elif defined(__EMSCRIPTEN__)
    return float(emscripten_get_heap_size()) / 1048576.0f;
#else
    return 0;
#endif
}
