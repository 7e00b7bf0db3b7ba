#include "platform/core/include/Variant.h"

#include "platform/core/include/Text.h"

#include <cmath>

namespace {

template <class T> std::optional<CVariant> Wrapped(const std::optional<T>& value) {
    if (!value) return {};
    return CVariant(*value);
}

} // namespace

std::optional<double> CVariant::ToDouble() const {
    if (GetType() == Type::Empty) return 0;
    if (const bool* flag = As<bool>()) return *flag ? -1 : 0;
    if (const int32_t* whole = As<int32_t>()) return *whole;
    if (const double* real = As<double>()) return *real;
    if (const std::string* text = As<std::string>(); text && IsNumber(Trim(*text))) return ParseDouble(Trim(*text));
    return {};
}

std::optional<bool> CVariant::ToBool() const {
    if (const std::string* text = As<std::string>()) {
        if (CompareNoCase(*text, "True") == 0) return true;
        if (CompareNoCase(*text, "False") == 0) return false;
    }
    const auto number = ToDouble();
    if (!number) return {};
    return *number != 0;
}

std::optional<int32_t> CVariant::ToInt() const {
    const auto number = ToDouble();
    if (!number) return {};
    const double whole = std::nearbyint(*number);
    if (!(whole >= INT32_MIN && whole <= INT32_MAX)) return {};
    return int32_t(whole);
}

std::optional<std::string> CVariant::ToText() const {
    if (GetType() == Type::Empty) return "";
    if (const std::string* text = As<std::string>()) return *text;
    const auto number = ToDouble();
    if (!number) return {};
    return ShortestDouble(*number);
}

std::optional<CVariant> CVariant::ChangedTo(Type type) const {
    if (type == GetType()) return *this;
    switch (type) {
    case Type::Bool: return Wrapped(ToBool());
    case Type::Int: return Wrapped(ToInt());
    case Type::Double: return Wrapped(ToDouble());
    case Type::Text: return Wrapped(ToText());
    case Type::Object:
        if (GetType() == Type::Empty) return CVariant(Object());
        return {};
    default: return {};
    }
}
