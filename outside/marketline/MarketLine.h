// The client's side of the market's line protocol: questions with one answer each, and rows that come until they are stopped.
#pragma once
#include "outside/marketline/Wire.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace marketline {

// The fields of one row, in turn; behind the last one they are empty.
class RowReader {
public:
    explicit RowReader(std::string_view row) : m_left(row) {}
    std::string_view Text();
    int64_t Number();

private:
    std::string_view m_left;
};

enum MarketStatus { kDone = 0, kNotUnderstood = -1, kUnknown = -12, kTooManyRequests = -18 };

struct Answer {
    std::string rows; // each ended by a line feed
    int status = kDone;
    std::string key; // behind the last row there is more, which this key leads to
};
template <class F> void ForEachRow(std::string_view rows, F&& take) {
    while (!rows.empty()) {
        const size_t end = rows.find('\n');
        take(rows.substr(0, end));
        rows.remove_prefix(end + 1);
    }
}

class MarketLine {
public:
    using Done = std::function<void(Answer&)>;
    using Row = std::function<void(std::string_view)>;

    explicit MarketLine(Wire& wire) : m_wire(wire) {}

    void Ask(const std::string& request, Done done);
    int Follow(const std::string& request, Row row); // a number to stop it by
    void Stop(int id);

    void Receive(std::span<const uint8_t> bytes);
    void Reset();                                              // the connection is gone, and with it all questions
    std::vector<std::pair<std::string, Done>> TakeQuestions(); // the same, for who asks them again: those that have one answer

private:
    struct Question {
        std::string request;
        Answer answer;
        Done done;
        Row row;
    };
    int Send(const std::string& request, Question question);
    void TakeLine(std::string_view line);

    Wire& m_wire;
    std::map<int, Question> m_questions;
    int m_lastId = 0;
    std::string m_input;
};

} // namespace marketline
