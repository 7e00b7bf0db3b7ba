// A quote whose values the test sets.
#pragma once
#include "quillmod/include/IQuote.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

class FakeQuote : public IQuote {
public:
    explicit FakeQuote(std::string symbol) : IQuote(1), m_symbol(std::move(symbol)) {}

    std::map<int32_t, double> numbers; // characters and flags too
    std::map<int32_t, std::string> texts;
    std::map<int32_t, CID::Id> ids;
    std::vector<EFIELD> changed{FIELD_NONE}, cleared{FIELD_NONE}; // of the last update

    void Change(std::map<int32_t, double> values) { // an update with these numbers
        changed.clear();
        for (const auto& [field, value] : values) changed.push_back(EFIELD(field));
        changed.push_back(FIELD_NONE);
        values.merge(numbers);
        numbers = std::move(values);
    }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetFieldTypes(EFIELD) const override { return 0; }
    int GetBool(EFIELD field) const override { return Number(field) != 0; }
    int GetRecordId(EFIELD field, CID::Id& out) const override {
        const auto found = ids.find(field);
        out = found == ids.end() ? CID::Id() : found->second;
        return found != ids.end();
    }
    int GetLong(EFIELD field, int32_t& out) const override { return out = int32_t(Number(field)), numbers.contains(field); }
    int GetChar(EFIELD field, char& out) const override {
        if (numbers.contains(field)) out = char(Number(field));
        return numbers.contains(field);
    }
    int GetString(EFIELD field, char* buffer, int size) const override {
        const auto found = texts.find(field);
        if (found == texts.end()) return 0;
        const size_t length = std::min(found->second.size(), size_t(size));
        std::copy_n(found->second.data(), length, buffer);
        if (length < size_t(size)) buffer[length] = 0;
        return 1;
    }
    int GetDouble(EFIELD field, double& out) const override { return out = Number(field), numbers.contains(field); }
    const EFIELD* GetChangedFields() const override { return changed.data(); }
    const EFIELD* GetClearedFields() const override { return cleared.data(); }
    int HasFieldChanged(EFIELD) const override { return 0; }
    void FormatPrice(double, char*, int) const override {}
    int FormatValue(EFIELD, double, char*, int) const override { return 0; }

private:
    double Number(int32_t field) const {
        const auto found = numbers.find(field);
        return found == numbers.end() ? 0 : found->second;
    }
    std::string m_symbol;
};
