// Asks for the position held in a row's symbol.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/quotes/Position.h"

#include <chrono>

class LiveRow;
class QuoteRecord;

class CDlgPosition : public CDialog {
public:
    // A new position begins with the last price and today. `focus` is the column that was clicked, or Field::None.
    CDlgPosition(const LiveRow& row, const Position& position, FieldId focus, CWnd* parent);
    const Position& GetPosition() const { return m_position; } // after OK; without shares when the user wants none

    std::string m_replaceQuestion; // before OK changes the position; empty: it doesn't ask

    struct Values {
        std::string symbol, price, stop;
        int32_t month = 0, day = 0, year = 0, side = 0, multiplier = 1, useBidAsk = 0;
        double commission = 0;
    };

private:
    BOOL OnInitDialog() override;
    BOOL PreTranslateMessage(MSG& message) override;
    void DoDataExchange(CDataExchange& dx) override;
    void OnOK() override;
    void OnSharesStep(NMHDR& notice, LRESULT& refused);
    void OnDateStep(NMHDR& notice, LRESULT& refused);
    void TakeSign();
    void SetSide(UINT side); // by a sign
    void TakeSignBack();
    void ShowShares(double shares);
    void ShowDate(std::chrono::year_month_day date);

    Position m_position;
    const ETime m_openedOn;
    const uint8_t m_priceType; // of the quote
    const bool m_isStock;
    Values m_values;
    std::string m_proposedPrice;
    const FieldId m_focus;
    UINT m_beforeSign = 0; // the side that was chosen before he typed one, or 0
    UINT m_steppedPart;    // the edit of the date that had the focus last
    ETime m_latestEntry;   // whose month comes first, so that 05 03 is easily May in place of March
};

// `typed` comes in place of `old`, which has a position or comments and may go while the question stands. IDYES: with them; IDNO: without;
// IDCANCEL: the row stays as it is
int AskToKeepEntries(CWnd& window, const QuoteRecord& old, const QuoteRecord& typed);
