// A whole data manager inside the test, without its frame, and a data server whose every byte the test writes.
#pragma once
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/delivery/DkSocks.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/RecordClient.h"

#include <gmock/gmock.h>

inline bool WaitUntil(std::function<bool()> state) { return state() || PumpFor(RecordClient::kPatience, state); }

inline std::vector<uint8_t> TradeBlock(const std::string& symbol, double price) {
    CLastRecType record;
    record.AddByteField(fields::Letter, 'B');
    record.AddStringField(fields::Key, symbol);
    record.AddStringField(fields::Status, "B@@@@H");
    record.AddByteField(fields::Unit, 'm');
    record.AddDoubleField(fields::Last, price);
    return record.ToBlock();
}

class ScriptedDataServer {
public:
    ScriptedDataServer() { EXPECT_TRUE(m_listener.Listen(0)); }
    std::string Address() const { return Format("127.0.0.1:%d", m_listener.Port()); }

    // Waits for the next connection and answers its header, which it hands back.
    ConnectionHeader Accept(ConnectionHeader answer = {.program = "Scripted", .status = kAccepted, .build = 200}) {
        m_socket.Close();
        m_input.clear();
        requests.clear();
        ConnectionHeader header;
        EXPECT_TRUE(WaitUntil([&] { return m_socket.IsOpen() || m_listener.Accept(m_socket, 0); }));
        EXPECT_TRUE(WaitUntil([&] {
            Receive();
            return header.Read(m_input) > 0;
        }));
        m_input.clear();
        Send(answer.Write());
        return header;
    }
    void Send(std::span<const uint8_t> bytes) { EXPECT_TRUE(m_socket.SendAll(bytes.data(), int(bytes.size()))); }
    void SendBlock(std::span<const uint8_t> block) { Send(MakeRecord(block, ++m_sequence, uint32_t(time(nullptr)))); }
    void HangUp() { m_socket.Close(); }

    // Requests read "<kind> <text>".
    bool Hears(const std::string& request) {
        return WaitUntil([&] {
            Receive();
            TakeRequests();
            return std::ranges::count(requests, request) > 0;
        });
    }
    std::vector<std::string> requests;

private:
    void Receive() {
        uint8_t bytes[4096];
        for (int count = 1; count > 0 && m_socket.WaitReadable(0);) {
            count = m_socket.Receive(bytes, sizeof bytes);
            m_input.insert(m_input.end(), bytes, bytes + std::max(count, 0));
        }
    }
    void TakeRequests() {
        for (RecordHead head; ReadRecordHead(m_input, head) && head.length <= m_input.size();) {
            const std::string text(m_input.begin() + kRecordHeadSize, m_input.begin() + head.length);
            requests.push_back(Format("%u %s", head.flags, text.c_str()));
            m_input.erase(m_input.begin(), m_input.begin() + head.length);
        }
    }

    CStreamListener m_listener;
    CStreamSocket m_socket;
    std::vector<uint8_t> m_input;
    uint32_t m_sequence = 0;
};

class FeedRig : public testing::Test {
protected:
    FeedRig() {
        DeleteFile(WindowsFolder() + "daskel.ini");
        Set("startpath", m_folder);
        Set("InternetServer", m_server.Address());
        Set("InternetUserName", "anne");
        Set("InternetPassword", "s3cret");
        EXPECT_TRUE(CreateFolders(m_folder + "PelText"));
    }

    static void Set(const char* key, const std::string& value) {
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", key, value, "daskel.ini"));
    }
    void Start(const std::string& options = "") {
        m_shell = std::make_unique<CMainWindow>("NONEWSSERVER DEBUG " + options);
        s_shell = m_shell.get();
        m_shell->Start();
    }
    static CMainWindow& Shell() { return *s_shell; }
    void Connect() {
        Start();
        m_server.Accept();
        ASSERT_TRUE(m_server.Hears("0 ALL_NEWSALERT")); // the last of the requests at the start
        m_server.requests.clear();
    }
    static std::unique_ptr<RecordClient> Client(std::initializer_list<const char*> names = {}) {
        auto client = std::make_unique<RecordClient>(Shell().Sockets()->Port());
        EXPECT_EQ(client->LogOn(), kAccepted);
        client->AskForTypedRecords();
        for (const char* name : names) client->Ask(name);
        return client;
    }
    static bool GetsPrice(RecordClient& client, double price) {
        return client.Until([&](const ReceivedRecord& record) { return record.Price(fields::Last) == price; }).has_value();
    }
    static bool GetsStatus(RecordClient& client, int status) {
        return client
            .Until([&](const ReceivedRecord& record) {
                return record.message.kind == MessageRecord::FeedState && (record.message.value >> 8 & 0xFF) == status;
            })
            .has_value();
    }
    std::string Log() const {
        std::string text;
        return ReadWholeFile(m_folder + "daskel.log", text) ? text : "";
    }

    const std::string m_folder = TempFolder() + testing::UnitTest::GetInstance()->current_test_info()->name() + '/';
    ScriptedDataServer m_server;
    std::unique_ptr<CMainWindow> m_shell;

private:
    static inline CMainWindow* s_shell = nullptr;
};
