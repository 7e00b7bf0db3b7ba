// The answers to one-time requests of DDE clients: a value, or a notice that tells why there is none.
#pragma once
#include <optional>
#include <string>
#include <string_view>

std::optional<std::string> AnswerDdeRequest(const std::string& symbol, std::string_view topic, bool binary); // none: no answer at all
std::string AnswerInvalidSymbol(std::string_view topic, bool binary);
