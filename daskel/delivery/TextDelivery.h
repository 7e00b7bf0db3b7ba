// Notices and lines of text on their way to DDE links and socket clients. Nothing of them is stored.
#pragma once
#include <string_view>

struct MessageRecord;

// To the clients of the symbol, and of the filtered chains when the symbol is a wildcard.
void DeliverMessageRecord(std::string_view symbol, const MessageRecord& message);
// A line of one of the text lists, such as ALL_SPORT or ALL_FILE; `recordKind` names the list.
void DeliverTextRecord(std::string_view text, std::string_view symbol, int recordKind);
