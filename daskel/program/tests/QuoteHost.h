// A user of the data-access library that only wants quotes, and hands out their records one by one.
#pragma once
#include "formats/records/FieldIds.h"
#include "outside/tolbrin/tests/Client.h"
#include "tests/support/RecordClient.h"
#include "tests/support/SampleRoad.h"

class QuoteHost : public Client {
public:
    explicit QuoteHost(const std::string& server = SampleRoad::kQuoteServer) : Client(tolbrin::kQuotes, server, false) {}

    int WaitForLogOn() { // 0, or why it is refused
        const Received message = NextOf(tolbrin::kConnected, kLongestOutage);
        return message.kind == tolbrin::kConnected ? message.sub : int(tolbrin::kNotConnected);
    }
    void Subscribe(const std::string& symbol) { EXPECT_EQ(tolbrin::Request(handle, symbol.c_str(), tolbrin::kLasting), 0) << symbol; }

    ReceivedRecord NextRecord() { // of type 0 when none comes
        constexpr int kRecords = 28;
        while (m_records.empty()) {
            const Received message = NextOf(kRecords);
            if (message.kind != kRecords) return {};
            for (ReceivedRecord& record : RecordsOfBlock(message.data)) m_records.push_back(std::move(record));
        }
        ReceivedRecord record = std::move(m_records.front());
        m_records.pop_front();
        return record;
    }

private:
    static constexpr DWORD kLongestOutage = 30000;
    std::deque<ReceivedRecord> m_records;
};
