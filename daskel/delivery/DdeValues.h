// The topics of the DDE server, and what each shows of a record.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class CDBBase;
class CND;
struct MessageRecord;

// What a value is built from: a record, a notice, a line of text or bytes that are only passed through.
struct DdeSubject {
    const CDBBase* record = nullptr; // of a quote the very one: the regional quote, the series
    const MessageRecord* message = nullptr;
    std::string_view symbol; // of the message or the bytes
    const std::string* text = nullptr;
    std::span<const uint8_t> bytes;
};

std::span<const std::string_view> DdeTopicNames(); // "System" is the last
bool IsWholeRecordTopic(std::string_view topic);   // updates on these are appended to what the client has not fetched

// Empty when the subject has no value for the topic, which is spelled as DdeTopicNames has it.
std::string MakeVeskItems(const CND& db, const DdeSubject& subject, std::string_view topic, bool binary);
