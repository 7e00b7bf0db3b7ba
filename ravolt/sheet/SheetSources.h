// The lists of the services from which a quote sheet takes its symbols. They know no window: each calls `wake` when it has news, and is
// then asked until it is ready.
#pragma once
#include "client/include/SymbolSet.h"
#include "ravolt/base/HotlistSerializer.h"
#include "ravolt/sheet/HotlistWrapper.h"
#include "ravolt/sheet/SheetRows.h"
#include "ravolt/sheet/TopList.h"

// A hot list, for as long as the sheet follows it.
class HotListSource {
public:
    explicit HotListSource(std::function<void()> wake) : m_wake(std::move(wake)) {}

    const HotListChoice& Choice() const { return m_choice; }
    bool IsOn() const { return m_choice.on; }
    void Choose(const HotListChoice& choice); // stops the old list
    void Start();                             // unless it is off or runs; fails quietly before the first connection
    void Stop();
    void Reread(); // the most items may be another number now

    bool HasNews() const { return m_state != State::Shown; }
    bool IsHotListReady();
    void RebuildHotListRows(SheetRows& rows, COLORREF warningGround); // keeps those of symbols that stay, and what the user has entered

    std::string Title() const { return m_list.IsOpen() ? m_list.Title() : m_choice.name; }
    std::string FilterDescription() const; // "" unless something is filtered

private:
    enum class State { Shown, Changed, Filtering };
    void OnChange();
    std::vector<HotListEntry> ReadEntries() const;

    std::function<void()> m_wake;
    HotListChoice m_choice;
    State m_state = State::Shown;
    MyHotlistSerializer m_serializer{this};
    CHotlistWrapper m_wrapper;
    TopList m_list{[this] { OnChange(); }};
};

enum class InsertionMode { Replace, Insert, NewSheet };
constexpr const char* kInsertionTexts[] = {"Replace Current Quote Sheet", "Insert in Current Quote Sheet", "As New Quote Sheet"};

// An industry's members or an option chain, fetched once.
class SymbolSetSource final : private ISymbolSetSink {
public:
    explicit SymbolSetSource(std::function<void()> wake) : m_wake(std::move(wake)) {}
    ~SymbolSetSource() { Close(); }
    SymbolSetSource(const SymbolSetSource&) = delete;
    SymbolSetSource& operator=(const SymbolSetSource&) = delete;

    void Request(const std::string& expression); // in place of one that is awaited; a refused one is ready at once, and empty
    bool IsReady() const { return m_ready; }
    std::vector<std::string> TakeTexts(); // those that begin with a semicolon are remarks of the chain's filter
    std::vector<SheetRows::Row> TakeRows(SheetRows& maker);
    void Close();

private:
    void OnChange(SymbolSet*, int code, int32_t, int32_t) override;

    std::function<void()> m_wake;
    SymbolSet* m_set = nullptr;
    bool m_ready = false;
};
