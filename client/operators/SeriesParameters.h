// What an operator asks of its input beside the expression.
#pragma once

constexpr char kEndsAtClose[] = "&EndsAtClose"; // else the last bar of a day may run on behind the close, for its full length
