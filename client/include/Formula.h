// Requests that are computed from others, such as "XYZ - IBM" or "RSI(XYZ,14)". They have bars, but no quote.
#pragma once

bool IsFormula(const char* expression);
