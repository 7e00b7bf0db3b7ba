// Quotes with fixed values from an XML file, and the source that owns them.
#pragma once
#include "quillmod/base/ListenerList.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/quotes/FieldStore.h"

#include <map>
#include <memory>
#include <string>

class ManagerServices;

namespace Plugins::Playback {

class Quote : public IQuote, public ITimerHeapListener {
public:
    Quote(ManagerServices& manager, const FieldStore& values);
    ~Quote() override;

    void AddListener(IQuoteListener* listener, bool snapshot); // hears of the quote soon after; a snapshot only once
    bool RemoveListener(IQuoteListener* listener);             // false when it is not there

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetFieldTypes(EFIELD field) const override { return m_values.HasValue(field) ? FieldTypes(field) : 0; }
    int GetBool(EFIELD field) const override { return m_values.IntOf(field) != 0; }
    int GetRecordId(EFIELD, CID::Id& out) const override { return out = {}, 0; }
    int GetLong(EFIELD field, int32_t& out) const override { return out = 0, m_values.GetInt(field, out); }
    int GetChar(EFIELD field, char& out) const override { return m_values.GetChar(field, out); }
    int GetString(EFIELD field, char* buffer, int size) const override; // 0 also for a text that does not fit
    int GetDouble(EFIELD, double& out) const override { return out = 0, 0; }
    const EFIELD* GetChangedFields() const override { return &kNoFields; }
    const EFIELD* GetClearedFields() const override { return &kNoFields; }
    int HasFieldChanged(EFIELD) const override { return 0; }
    void FormatPrice(double, char* buffer, int size) const override {
        if (size > 0) *buffer = 0;
    }
    int FormatValue(EFIELD, double, char* buffer, int size) const override { return FormatPrice(0, buffer, size), 0; }
    void OnTimerHeapEvent(intptr_t param) override;

private:
    static constexpr EFIELD kNoFields = FIELD_NONE;
    ManagerServices& m_manager;
    FieldStore m_values;
    std::string m_symbol;
    ListenerList<IQuoteListener> m_subscribers, m_snapshotListeners;
};

class QuoteSource {
public:
    // Null when the file does not read as XML.
    static std::unique_ptr<QuoteSource> Load(ManagerServices& manager, const std::string& path);
    Quote* Find(const std::string& symbol) const;

private:
    std::map<std::string, std::unique_ptr<Quote>> m_quotes;
};

} // namespace Plugins::Playback
