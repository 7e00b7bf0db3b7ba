#include "ravolt/base/PreferenceTable.h"

#include "platform/core/include/Secrets.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Profile.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

template <class T> T& ValueOf(T Preferences::*member) { return Prefs().*member; }
template <class T> T& ValueOf(T CGlobals::*member) { return Globals().*member; }

template <class T> void StoreValue(const PreferenceRow& row, const T& value) {
    WriteProfileBinaryById(row.section, row.name, &value, sizeof value);
}

void StoreValue(const PreferenceRow& row, const double& value) { WriteProfileStringById(row.section, row.name, Format("%.15g", value)); }

void StoreValue(const PreferenceRow& row, const std::string& text) {
    WriteProfileStringById(row.section, row.name, row.isSecret ? ProtectText(text) : text);
}

template <class T> void ReadValue(const PreferenceRow& row, T& value) {
    if (T stored; GetProfileBinaryById(row.section, row.name, &stored, sizeof stored)) value = stored;
}

void ReadValue(const PreferenceRow& row, double& value) {
    std::string text;
    if (GetProfileStringById(row.section, row.name, text) && std::isfinite(ParseDouble(text))) value = ParseDouble(text);
}

void ReadValue(const PreferenceRow& row, std::string& text) {
    if (!GetProfileStringById(row.section, row.name, text) || !row.isSecret) return;
    if (IsProtectedText(text))
        text = UnprotectText(text).value_or("");
    else if (!text.empty())
        StoreValue(row, text); // an earlier version has left it in the clear
}

} // namespace

Preference::Value PreferenceRow::Get() const {
    return std::visit([](auto at) { return Preference::Value(ValueOf(at)); }, member);
}

void PreferenceRow::Set(const Preference::Value& value) const {
    std::visit([&]<class T, class Owner>(T Owner::*at) { ValueOf(at) = std::get<T>(value); }, member);
}

void PreferenceRow::Read() const {
    if (!applies || applies()) std::visit([this](auto at) { ReadValue(*this, ValueOf(at)); }, member);
}

void PreferenceRow::Store() const {
    if (!applies || applies()) std::visit([this](auto at) { StoreValue(*this, ValueOf(at)); }, member);
}

size_t PreferenceIndex(const Preference::Member& member) {
    const auto rows = PreferenceRows();
    const auto row = std::ranges::find(rows, member, &PreferenceRow::member);
    if (row == rows.end()) throw std::logic_error("a preference without a row");
    return size_t(row - rows.begin());
}
