/*
 * Sets glibc's allocator to hold on to freed memory; with other C libraries it does nothing.
 */
#include "platform/memory.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif

void keep_memory() {
#ifdef __GLIBC__
    // Bigger blocks may still get a mapping of their own, which goes back when freed.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_TOP_PAD, 64 << 20);
#endif
}
