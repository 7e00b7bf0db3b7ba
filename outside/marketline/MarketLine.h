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

// The market says these, but for an answer without an end: that one is given up here.
enum MarketStatus { kDone = 0, kNotUnderstood = -1, kUnknown = -12, kEndless = -15, kTooManyRequests = -18 };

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

// Ten years of minute bars, day and night, are 3.7 million lines of 45 bytes.
struct LongestAnswer {
    int lines = 5000000;
    size_t bytes = 256 << 20;
};

class MarketLine {
public:
    using Done = std::function<void(Answer&)>;
    using Row = std::function<void(std::string_view)>;
    using LastRow = bool (*)(std::string_view row);

    explicit MarketLine(Wire& wire, LongestAnswer most = {}) : m_wire(wire), m_most(most) {}

    void Ask(const std::string& request, Done done);
    void AskAll(const std::string& request, Done done); // with all further parts; the request ends with its options
    int Follow(const std::string& request, Row row);    // a number to stop it by
    int FollowBatches(const std::string& request, LastRow isLast, Done batch);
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
        bool allParts = false;
        LastRow endsBatch = nullptr;
        int lines = 0; // that the answer has taken so far
    };
    using Questions = std::map<int, Question>;
    int Send(const std::string& request, Question question);
    void TakeLine(std::string_view line);
    void End(Questions::iterator question, std::string_view end);
    void GiveUp(Questions::iterator question);

    Wire& m_wire;
    const LongestAnswer m_most; // with all its parts
    Questions m_questions;
    int m_lastId = 0;
    std::string m_input;
};

} // namespace marketline
