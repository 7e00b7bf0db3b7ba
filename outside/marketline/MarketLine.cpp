#include "outside/marketline/MarketLine.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <charconv>
#include <utility>

namespace marketline {

constexpr size_t kLongestLine = 1 << 20;

std::string_view RowReader::Text() {
    const size_t end = m_left.find('\t');
    const std::string_view field = m_left.substr(0, end);
    m_left.remove_prefix(end == m_left.npos ? m_left.size() : end + 1);
    return field;
}

int64_t RowReader::Number() {
    const std::string_view field = Text();
    int64_t value = 0;
    std::from_chars(field.data(), field.data() + field.size(), value);
    return value;
}

int MarketLine::Send(const std::string& request, Question question) {
    const int id = ++m_lastId;
    m_questions.emplace(id, std::move(question));
    const std::string line = std::to_string(id) + "\t" + request + "\n";
    m_wire.Send({reinterpret_cast<const uint8_t*>(line.data()), line.size()});
    return id;
}

void MarketLine::Ask(const std::string& request, Done done) { Send(request, {.request = request, .done = std::move(done)}); }
void MarketLine::AskAll(const std::string& request, Done done) {
    Send(request, {.request = request, .done = std::move(done), .allParts = true});
}
int MarketLine::Follow(const std::string& request, Row row) { return Send(request, {.request = request, .row = std::move(row)}); }
int MarketLine::FollowBatches(const std::string& request, LastRow isLast, Done batch) {
    return Send(request, {.request = request, .done = std::move(batch), .endsBatch = isLast});
}

void MarketLine::Stop(int id) {
    const auto question = m_questions.find(id);
    if (question == m_questions.end()) return;
    question->second.row = nullptr; // rows may still be on their way
    question->second.done = nullptr;
    const std::string line = std::to_string(id) + "\tSTOP\n";
    m_wire.Send({reinterpret_cast<const uint8_t*>(line.data()), line.size()});
}

void MarketLine::Receive(std::span<const uint8_t> bytes) {
    m_input.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    std::string input;
    input.swap(m_input); // an answer may lead to a Reset
    size_t start = 0;
    for (size_t end; (end = input.find('\n', start)) != input.npos; start = end + 1)
        TakeLine(std::string_view(input).substr(start, end - start));
    const size_t left = input.size() - start;
    if (m_wire.IsOpen() && left < kLongestLine) m_input.insert(0, input, start);
}

void MarketLine::TakeLine(std::string_view line) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    const size_t tab = line.find('\t');
    const auto question = m_questions.find(ParseInt(line.substr(0, tab)));
    if (tab == line.npos || question == m_questions.end()) return;
    line.remove_prefix(tab + 1);

    Question& asked = question->second;
    const bool end = line.starts_with("END\t");
    if (!end && !asked.done) {
        if (const Row row = asked.row) row(line);
        return;
    }
    std::string& rows = asked.answer.rows;
    if (++asked.lines > m_most.lines || rows.size() + line.size() > m_most.bytes) return GiveUp(question);
    if (end) return End(question, line.substr(4));
    (rows += line) += '\n';
    if (!asked.endsBatch || !asked.endsBatch(line)) return;
    asked.lines = 0;
    Answer batch = std::exchange(asked.answer, {});
    const Done done = asked.done; // it may stop the question
    done(batch);
}

void MarketLine::End(Questions::iterator question, std::string_view end) {
    Question ended = std::move(question->second);
    m_questions.erase(question);
    RowReader in(end);
    ended.answer.status = int(in.Number());
    const std::string key(in.Number() != 0 ? in.Text() : "");
    if (ended.allParts && !key.empty()) {
        const std::string next = ended.request + " KEY=" + key;
        Send(next, std::move(ended));
        return;
    }
    ended.answer.key = key;
    if (ended.done && !ended.endsBatch) ended.done(ended.answer);
}

// Whoever asked hears it first, and doesn't ask for the same again when the connection is back.
void MarketLine::GiveUp(Questions::iterator question) {
    Question endless = std::move(question->second);
    m_questions.erase(question);
    OutputDebugString("marketline: the answer doesn't end: " + endless.request);
    endless.answer = {.status = kEndless};
    if (endless.done && !endless.endsBatch) endless.done(endless.answer);
    m_wire.Break();
}

std::vector<std::pair<std::string, MarketLine::Done>> MarketLine::TakeQuestions() {
    std::vector<std::pair<std::string, Done>> questions;
    for (auto& [id, question] : m_questions)
        if (question.done) questions.emplace_back(std::move(question.request), std::move(question.done));
    Reset();
    return questions;
}

void MarketLine::Reset() {
    m_questions.clear();
    m_input.clear();
}

} // namespace marketline
