// Asks the data service under which name it keeps an option's data. One question at a time.
#pragma once
#include "quillmod/plugins/OneShotTimer.h"

class IStockOptionNameConverterListener {
public:
    virtual void OnNameConverted(const std::string& name) = 0; // empty: it has none; never inside the question

protected:
    ~IStockOptionNameConverterListener() = default;
};

class StockOptionNameConverter final : private IQuoteListener {
public:
    StockOptionNameConverter(ManagerServices& manager, IStockOptionNameConverterListener& listener)
        : m_manager(manager), m_listener(listener) {}

    // All answer false when they cannot ask.
    bool ConvertForDailyBars(const std::string& symbol); // to a name with month and strike
    bool ConvertToShortName(const std::string& symbol);  // to the service's own; a suffix like "=X" stays
    bool ConvertLongName(const std::string& name) { return Ask(Mode::ShortName, name, name); }
    void Cancel();

private:
    enum class Mode { ShortName, DailyFromShortName, DailyFromQuote };

    bool Ask(Mode mode, const std::string& symbol, const std::string& name);
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote*, int) override { Answer(""); }
    std::string ReadAnswer(const IQuote& quote) const;
    void Answer(const std::string& name);

    ManagerServices& m_manager;
    IStockOptionNameConverterListener& m_listener;
    Mode m_mode = Mode::ShortName;
    std::string m_source, m_suffix;
    IQuote* m_request = nullptr;
    OneShotTimer m_refusal{m_manager, [this] { Answer(""); }};
};
