// Quotes with fixed values from an XML file, and the source that owns them.
#pragma once
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/manager/TimerHeap.h"

#include <map>
#include <memory>
#include <set>
#include <string>

class CInternalManager;

namespace Plugins::Playback {

class Quote : public IQuote, public ITimerHeapListener {
public:
    Quote(ITimerHeap* timerHeap, FieldStore values);
    ~Quote() override;

    void AddListener(IQuoteListener* listener, bool snapshot); // throws when it is there already
    void RemoveListener(IQuoteListener* listener);             // throws when it is not

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetFieldTypes(EFIELD field) const override;
    int GetBool(EFIELD field) const override;
    int GetRecordId(EFIELD field, CID::Id& out) const override;
    int GetLong(EFIELD field, int32_t& out) const override;
    int GetChar(EFIELD field, char& out) const override;
    int GetString(EFIELD field, char* buffer, int size) const override;
    int GetDouble(EFIELD field, double& out) const override;
    const EFIELD* GetChangedFields() const override;
    const EFIELD* GetClearedFields() const override { return nullptr; }
    int HasFieldChanged(EFIELD) const override { return 0; }
    void FormatPrice(double, char* buffer, int size) const override { if (size > 0) *buffer = 0; }
    int FormatValue(EFIELD, double, char* buffer, int size) const override { if (size > 0) *buffer = 0; return 0; }
    void OnTimerHeapEvent(intptr_t param) override;

private:
    ITimerHeap* m_timerHeap;
    FieldStore m_values;
    std::string m_symbol;
    std::set<IQuoteListener*> m_subscribers;
    std::set<IQuoteListener*> m_snapshotListeners; // hear one report
};

class QuoteSource {
public:
    // Null when the file does not read as XML.
    static std::unique_ptr<QuoteSource> Load(CInternalManager& manager, const std::string& path);
    Quote* Find(const std::string& symbol) const;

private:
    std::map<std::string, std::unique_ptr<Quote>> m_quotes;
};

} // namespace Plugins::Playback
