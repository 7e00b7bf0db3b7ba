// The program that docs/hosts.md prints.
#include "hosts1.inc"
