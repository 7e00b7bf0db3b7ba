// The smoothing functions of the module "JRS_UT.DLL". Their formulas are the suite's own.
//
// Each call adds a value to the series of *handle and gives the result after it. A handle of 0 starts a series and is filled in. With
// `update` the value takes the place of the last one; with `end` the series is ended and the handle becomes 0. Callers hold one lock.
#pragma once

constexpr char kJurikModule[] = "JRS_UT.DLL";

enum JurikAnswer { kJurikOk = 0, kJurikBadArgument = 1, kJurikBadHandle = 2 }; // only the first gives a value or changes the series

extern "C" {
int JMAUT(double value, double length, double phase, double* out, int end, int* handle, int update); // phase: -100 to 100
int VELUT(double value, int length, double* out, int end, int* handle, int update);
int DMXUT(double high, double low, double close, double* dmx, double* plus, double* minus, double length, int end, int* handle, int update);
int RSXUT(double value, double length, double* out, int end, int* handle, int update);
}
