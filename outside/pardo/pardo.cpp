#include "outside/pardo/pardo.h"

int PardoInit(const char* helpFile, int) { return helpFile && *helpFile; }
