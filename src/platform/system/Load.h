#pragma once

namespace platform {

// How many cores have nothing to do at this moment, the caller's own included; at least 1.
int idleCores();

// From now on the calling thread, and each that it starts, works only while nobody else needs the core.
void giveWay();

}
