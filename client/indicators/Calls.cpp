#include "client/indicators/Calls.h"

#include "client/operators/OpRequest.h"

std::string BetweenBrackets(const OpRequest& call) {
    std::string text = call.GetSymbol();
    text.erase(0, text.find('(') + 1);
    return text.substr(0, text.rfind(')'));
}
