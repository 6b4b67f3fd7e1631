#pragma once

// Drawing without a graphics card and making sound ask for megabytes many times a second. Handing them back to the
// system each time takes longer than the work itself, so whoever begins with this keeps them.
void keep_memory();
