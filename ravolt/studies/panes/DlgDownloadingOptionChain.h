// Waits for the options of an underlying and writes those nearest the money as a symbol list. It shows itself only when that takes long,
// and never takes the keys: its chart may follow clicks in a list, behind which the user types on.
#pragma once
#include "platform/ui/include/Dialog.h"

#include <ctime>
#include <functional>
#include <optional>

class SnapshotSet;
class SymbolSet;

struct OptionListLimits {
    int months = 6;    // an option expires fewer than so many ahead
    int distances = 4; // of strikes from the last price; equal ones count once
};

struct TitledOption {
    std::string symbol, title; // such as "XYZ JAN 45 Call"
};

std::string OptionListText(const std::vector<TitledOption>& options, double lastPrice, const OptionListLimits& limits,
                           const std::tm& today);
std::string OptionListPath(const std::string& symbol);

class CDlgDownloadingOptionChain : public CDialog {
public:
    CDlgDownloadingOptionChain(std::string symbol, OptionListLimits limits, std::function<void()> written);
    void Start(); // ends with the object, with Cancel, or when the file is there

protected:
    BOOL OnInitDialog() override;
    void OnDestroy() override;

private:
    struct Release {
        void operator()(SnapshotSet* set) const;
        void operator()(SymbolSet* set) const;
    };
    struct Option {
        std::string symbol;
        std::unique_ptr<SnapshotSet, Release> quote;
    };

    void Advance();
    bool AskForChain();
    void AskForTitles();
    std::optional<double> LastPrice() const;
    void WriteList(double lastPrice);

    const std::string m_symbol;
    const OptionListLimits m_limits;
    const std::function<void()> m_written;
    uint64_t m_waitingSince = 0; // for the present answer
    std::unique_ptr<SnapshotSet, Release> m_underlying;
    std::unique_ptr<SymbolSet, Release> m_chain;
    std::optional<std::vector<Option>> m_options; // none until the chain is complete
};
