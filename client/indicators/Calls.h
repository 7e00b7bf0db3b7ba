// The text of a request like "MA(XYZ,Close,20,0),D".
#pragma once
#include <string>

class OpRequest;

std::string BetweenBrackets(const OpRequest& call); // "XYZ,Close,20,0"
