#include "outside/mardrel/Selection.h"

#include <charconv>

namespace mardrel {
namespace {

// Takes the text up to the separator, and the separator, off the front.
std::string_view TakeUpTo(std::string_view& text, char separator) {
    const std::string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
    return piece;
}

std::string_view TakeWord(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return TakeUpTo(text, ' ');
}

// Numbers come unsigned, so -1 arrives as 4294967295.
std::optional<int32_t> NumberOf(std::string_view text) {
    int64_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || value < INT32_MIN || value > UINT32_MAX) return {};
    return int32_t(value);
}

std::optional<Condition> PairOf(std::string_view text, std::string_view sign) {
    const size_t place = text.find(sign);
    if (place == text.npos) return {};
    const auto field = NumberOf(text.substr(0, place)), value = NumberOf(text.substr(place + sign.size()));
    if (!field || !value) return {};
    return Condition{HeadlineField(*field), *value};
}

bool IsNumeric(HeadlineField field) {
    const auto* place = HeadlineRecord::PlaceOf(field);
    if (!place) return field == HeadlineField::Query;
    return place->kind == HeadlineRecord::Kind::Byte || place->kind == HeadlineRecord::Kind::Number;
}

} // namespace

std::optional<Selection> Selection::Parse(std::string_view text) {
    Selection selection;
    const std::string_view conditions = TakeUpTo(text, ';');
    if (!selection.ReadConditions(conditions) || !selection.ReadSortKeys(text)) return {};
    return selection;
}

bool Selection::ReadConditions(std::string_view text) {
    std::string_view word = TakeWord(text);
    if (word.empty()) return true;
    for (;; word = TakeWord(text)) {
        const auto condition = PairOf(word, "==");
        if (!condition || !IsNumeric(condition->field)) return false;
        m_conditions.push_back(*condition);
        const std::string_view joint = TakeWord(text);
        if (joint == "AND") continue;
        m_ends.push_back(m_conditions.size());
        if (joint != "OR") return joint.empty();
    }
}

bool Selection::ReadSortKeys(std::string_view text) {
    for (std::string_view word; !(word = TakeWord(text)).empty();) {
        const bool descending = word.front() == '-';
        const auto field = NumberOf(word.substr(descending ? 1 : 0));
        if (!field) return false;
        m_sortKeys.push_back({HeadlineField(*field), descending});
    }
    return true;
}

Selection::Alternative Selection::At(size_t alternative) const {
    const size_t start = alternative ? m_ends[alternative - 1] : 0;
    return std::span(m_conditions).subspan(start, m_ends[alternative] - start);
}

std::optional<Command> Command::Parse(std::string_view text) {
    Command command;
    const std::string_view verb = TakeUpTo(text, ';');
    if (verb == "SET") {
        const auto change = PairOf(TakeUpTo(text, ';'), "=");
        if (!change || (change->field != HeadlineField::Read && change->field != HeadlineField::Flagged)) return {};
        command.mark = change->field == HeadlineField::Read ? kRead : kFlagged;
        command.on = change->value != 0;
    } else if (verb != "DELETE") {
        return {};
    } else if (text == "*") {
        return command;
    }
    command.target = Selection::Parse(text);
    if (!command.target) return {};
    return command;
}

} // namespace mardrel
