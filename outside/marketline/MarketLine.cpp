#include "outside/marketline/MarketLine.h"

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

void MarketLine::Ask(const std::string& request, Done done) { Send(request, {request, {}, std::move(done), {}}); }
int MarketLine::Follow(const std::string& request, Row row) { return Send(request, {request, {}, {}, std::move(row)}); }

void MarketLine::Stop(int id) {
    const auto question = m_questions.find(id);
    if (question == m_questions.end()) return;
    question->second.row = nullptr; // rows may still be on their way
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

    if (!line.starts_with("END\t")) {
        if (question->second.done)
            (question->second.answer.rows += line) += '\n';
        else if (const Row row = question->second.row)
            row(line);
        return;
    }
    Question ended = std::move(question->second);
    m_questions.erase(question);
    RowReader end(line.substr(4));
    ended.answer.status = int(end.Number());
    const bool more = end.Number() != 0;
    if (more) ended.answer.key = end.Text();
    if (ended.done) ended.done(ended.answer);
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
