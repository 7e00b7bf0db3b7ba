#include "brimlet/app/GlimberApplication.h"

static CGlimberApplication theApp;

int main(int argc, char** argv) { return RunApplication(argc, argv); }
