// The data-access library for tests: records every call and plays the messages that a test sends. A test that uses this class gets these
// functions in place of the real library's, also under the libraries that it tests; one object at a time.
#pragma once
#include "outside/tolbrin/tolbrin.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Typed records as the quote feed sends them, in a form that only the fake's cursor reads. Ids and formats are the feed's.
class FakeRecords {
public:
    FakeRecords& Char(int id, char value);
    FakeRecords& Text(int id, std::string_view value);
    FakeRecords& Int(int id, int32_t value, int format = 6);
    FakeRecords& Double(int id, double value);
    FakeRecords& Time(int id, int32_t value);
    FakeRecords& Texts(int id, const std::vector<std::string>& values);
    FakeRecords& Bytes(int id, std::string_view value, int format = 10); // also the structures of the formats 67, 68 and 69
    FakeRecords& End();                                                  // of one record
    const std::string& Data() const { return m_data; }

private:
    FakeRecords& Add(int id, int format, const void* data, size_t size);
    std::string m_data;
};

class FakeTolbrin {
public:
    struct Call {
        std::string function;
        tolbrin::Handle handle = 0;
        std::string text;    // the request, command or symbol; the server of an Open
        std::string options; // or the detail of a history request, or the user of an Open
        int mode = 0;        // or interval, period, service, book, flag
        int count = 0;
        int32_t start = 0, end = 0;
        int flags = 0, value = 0;
        int32_t id = 0; // answers carry it
        uint64_t key = 0;
    };

    FakeTolbrin();
    ~FakeTolbrin();
    FakeTolbrin(const FakeTolbrin&) = delete;
    FakeTolbrin& operator=(const FakeTolbrin&) = delete;

    std::vector<Call> Calls(std::string_view function = "") const;
    std::vector<std::string> Texts(std::string_view function) const; // of its calls
    void ForgetCalls();

    // Puts a message into the queue of the open connection of that service and announces it, as the real library does.
    void Send(tolbrin::Service service, int kind, int sub = 0, std::string_view text = "", std::string_view data = "");
    void Send(tolbrin::Service service, int kind, const FakeRecords& records) { Send(service, kind, 0, "", records.Data()); }
    void Connect(tolbrin::Service service) { Send(service, tolbrin::kConnected); }
    bool IsOpen(tolbrin::Service service) const;

    void SetResult(const std::string& function, int result); // in place of 0
    void SetServed(const std::string& symbol, bool served);  // what IsServed and CheckSymbol say of it; without it yes

    struct State;
    State& GetState() { return *m_state; }

private:
    std::unique_ptr<State> m_state;
};
