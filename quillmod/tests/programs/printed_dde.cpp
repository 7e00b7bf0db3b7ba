// The program that docs/dde.md prints.
#include "dde1.inc"
