#include "tests/support/RecordClient.h"

#include "formats/records/BaseCode.h"
#include "formats/records/FieldIds.h"
#include "formats/records/ShortUnits.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"

#include <stdexcept>

double ReceivedRecord::Price(int id) const {
    if (!Has(id)) return 0;
    const CLrtArg& value = fields.at(id);
    if (value.type == kFieldPrice) return BaseCodeToPrice(value.number, char(value.baseCode));
    return value.type == kFieldDouble ? value.real : value.number;
}

std::vector<ReceivedRecord> RecordsOfBlock(std::span<const uint8_t> block) {
    if (!block.empty() && IsShortUnit(block[0])) return {{.bytes = {block.begin(), block.end()}}};
    std::vector<ReceivedRecord> records;
    FlatBlockReader reader(block);
    for (RecordGroup group; reader.Next(group);) {
        ReceivedRecord record{group.type, std::string(group.name), {group.records.begin(), group.records.end()}};
        if (group.type == kMessageRecord && !record.message.Read(group.records)) throw std::runtime_error("A damaged message record");
        if (group.type == kTypedRecord || group.type == kProcessedRecord) {
            CLastRecType typed;
            typed.LoadData(group.records);
            CLrtArg value;
            for (int result = typed.ReadFirstField(value); result == kRecordOk; result = typed.ReadNextField(value))
                record.fields[value.id] = value;
            if (record.Has(fields::Key)) record.name = record.Text(fields::Key);
        }
        records.push_back(std::move(record));
    }
    return records;
}

RecordClient::RecordClient(int port, const std::string& host) {
    if (!m_socket.Connect(host, port)) throw std::runtime_error("Nobody listens on port " + std::to_string(port));
    m_socket.SetBlocking(false);
}

int32_t RecordClient::LogOn(ConnectionHeader header) {
    if (!Send(header.Write())) return kUndecided;
    const uint64_t until = TickCount64() + kPatience;
    std::vector<uint8_t> answer;
    while (answer.size() < header.Size()) {
        const std::vector<uint8_t> piece = Receive(header.Size() - answer.size(), until);
        if (piece.empty()) return kUndecided;
        answer.insert(answer.end(), piece.begin(), piece.end());
    }
    return m_server.Read(answer) > 0 ? m_server.status : kUndecided;
}

void RecordClient::AskForTypedRecords() { Ask("101,59,VESKCOMMAND_DEFAULT,60,45590", kAskOnce); }

void RecordClient::Ask(std::string_view text, RequestKind kind) { Send(MakeRequest(kind, text, uint32_t(Now()))); }

bool RecordClient::Send(std::span<const uint8_t> bytes) {
    for (const uint64_t until = TickCount64() + kPatience; !bytes.empty();) {
        const int sent = m_socket.Send(bytes.data(), int(bytes.size()));
        if (sent < 0 && (GetLastSocketError() != kSocketWouldBlock || TickCount64() > until)) return false;
        if (sent > 0)
            bytes = bytes.subspan(size_t(sent));
        else
            PumpFor(1);
    }
    return true;
}

std::optional<ReceivedRecord> RecordClient::Next(DWORD ms) {
    constexpr size_t kReadSize = 65536;
    for (const uint64_t until = TickCount64() + ms; m_records.empty();) {
        if (const auto block = m_stream.Next(); !block.empty()) {
            for (ReceivedRecord& record : RecordsOfBlock(block)) m_records.push_back(std::move(record));
            continue;
        }
        const std::vector<uint8_t> piece = Receive(kReadSize, until);
        if (piece.empty()) return {};
        m_stream.Append(piece);
    }
    ReceivedRecord record = std::move(m_records.front());
    m_records.pop_front();
    return record;
}

std::optional<ReceivedRecord> RecordClient::Until(const std::function<bool(const ReceivedRecord&)>& isIt, DWORD ms) {
    for (const uint64_t until = TickCount64() + ms;;) {
        const uint64_t now = TickCount64();
        auto record = now <= until ? Next(DWORD(until - now)) : std::nullopt;
        if (!record || isIt(*record)) return record;
    }
}

std::vector<uint8_t> RecordClient::Receive(size_t most, uint64_t until) {
    while (!m_closed && !m_socket.WaitReadable(0)) {
        if (TickCount64() >= until) return {};
        PumpFor(1);
    }
    std::vector<uint8_t> bytes(most);
    const int got = m_closed ? 0 : m_socket.Receive(bytes.data(), int(most));
    m_closed = got <= 0;
    bytes.resize(size_t(std::max(got, 0)));
    return bytes;
}
