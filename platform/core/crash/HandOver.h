// What CHelperProgram and CHeldFile agree on.
#pragma once

constexpr int kHandedOverFile = 3; // its descriptor in the started program
