// The text of a request like "MA(XYZ,Close,20,0),D".
#pragma once
#include <string>

class OpRequest;

std::string BetweenBrackets(const OpRequest& call); // "XYZ,Close,20,0"
// What the inner expression leaves open is that of the call, so that both have the same records.
[[nodiscard]] bool ParseInnerExpression(const OpRequest& call, const char* text, OpRequest& inner);
