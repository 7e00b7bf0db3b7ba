// The answers to one-time requests of DDE clients: a value, or a notice that tells why there is none.
#pragma once
#include <optional>
#include <string>
#include <string_view>

class CND;

std::optional<std::string> AnswerDdeRequest(CND& db, const std::string& symbol, std::string_view topic,
                                            bool binary); // none: no answer at all
std::string AnswerInvalidSymbol(const CND& db, std::string_view topic, bool binary);
