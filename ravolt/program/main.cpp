#include "ravolt/app/RavoltApp.h"

static RavoltApp theApp;

int main(int argc, char** argv) { return RunApplication(argc, argv); }
