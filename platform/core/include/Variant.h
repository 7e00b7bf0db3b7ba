// A value whose type is known only when it arrives: what automation and the news library exchange.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

class CDispatch;

class CVariant {
public:
    using Object = std::shared_ptr<CDispatch>;
    using Numbers = std::vector<int32_t>;
    using Texts = std::vector<std::string>;
    using TextTable = std::vector<Texts>; // by row, then by column
    enum class Type { Empty, Bool, Int, Double, Text, Object, Numbers, Texts, TextTable };

    CVariant() = default;
    CVariant(bool value) : m_value(value) {}
    CVariant(int32_t value) : m_value(value) {}
    CVariant(double value) : m_value(value) {}
    CVariant(const char* value) : m_value(std::string(value)) {}
    CVariant(std::string value) : m_value(std::move(value)) {}
    CVariant(Object value) : m_value(std::move(value)) {}
    CVariant(Numbers value) : m_value(std::move(value)) {}
    CVariant(Texts value) : m_value(std::move(value)) {}
    CVariant(TextTable value) : m_value(std::move(value)) {}

    Type GetType() const { return Type(m_value.index()); }
    template <class T> const T* As() const { return std::get_if<T>(&m_value); } // null for any other type

    // Booleans, numbers and texts convert into each other. True is -1; a text must be a number as a whole, or "True" or "False".
    std::optional<bool> ToBool() const;
    std::optional<int32_t> ToInt() const; // rounds; none when it doesn't fit
    std::optional<double> ToDouble() const;
    std::optional<std::string> ToText() const;
    std::optional<CVariant> ChangedTo(Type type) const;

    bool operator==(const CVariant&) const = default;

private:
    std::variant<std::monostate, bool, int32_t, double, std::string, Object, Numbers, Texts, TextTable> m_value;
};
