// Stands in for the context-help library. The layer's own viewer shows all help, so there is nothing to set up.
#pragma once

int PardoInit(const char* helpFile, int mode); // 0: the program must not start
