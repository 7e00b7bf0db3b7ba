// A client of the record protocol, for the market's data server and for the data-manager program. The message loop runs while it waits,
// so the server may live in the test's own thread.
#pragma once
#include "formats/records/FlatBlock.h"
#include "formats/records/RecordProtocol.h"
#include "formats/records/RecordStream.h"
#include "platform/core/include/Sockets.h"

#include <deque>
#include <functional>
#include <map>
#include <optional>

// One group of a flat block. A short unit has type 0 and only its bytes.
struct ReceivedRecord {
    uint16_t type = 0;
    std::string name; // of the group; a typed record's own key
    std::vector<uint8_t> bytes;
    std::map<int, CLrtArg> fields; // of a typed record; the last of each id
    MessageRecord message;         // kind 0 unless it is one

    bool Has(int id) const { return fields.contains(id); }
    std::string Text(int id) const { return Has(id) ? fields.at(id).text : ""; }
    double Price(int id) const; // or any other number; 0 when it is missing
    int32_t Number(int id) const { return Has(id) ? fields.at(id).number : 0; }
};
std::vector<ReceivedRecord> RecordsOfBlock(std::span<const uint8_t> block);

class RecordClient {
public:
    static constexpr DWORD kPatience = 20000;

    explicit RecordClient(int port, const std::string& host = "127.0.0.1"); // throws when nobody listens

    int32_t LogOn(ConnectionHeader header = {.program = "Test"}); // the status; kUndecided without an answer
    const ConnectionHeader& ServerHeader() const { return m_server; }
    void AskForTypedRecords(); // the data-manager program sends binary ones otherwise
    void Ask(std::string_view text, RequestKind kind = kSubscribe);
    bool Send(std::span<const uint8_t> bytes);

    // None when the time is over or the server has closed.
    std::optional<ReceivedRecord> Next(DWORD ms = kPatience);
    std::optional<ReceivedRecord> Until(const std::function<bool(const ReceivedRecord&)>& isIt, DWORD ms = kPatience);
    bool IsClosed() const { return m_closed; } // as far as it has read

    const RecordStream& Stream() const { return m_stream; }
    CStreamSocket& Socket() { return m_socket; }

private:
    std::vector<uint8_t> Receive(size_t most, uint64_t until);

    CStreamSocket m_socket;
    ConnectionHeader m_server;
    RecordStream m_stream;
    std::deque<ReceivedRecord> m_records;
    bool m_closed = false;
};
