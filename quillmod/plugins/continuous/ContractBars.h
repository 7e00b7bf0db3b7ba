// Asks for bars of one contract of a chain at a time, and hands each answer over whole. A lost connection only delays it.
#pragma once
#include "quillmod/history/BarService.h"
#include "quillmod/plugins/OneShotTimer.h"

#include <functional>

class ContractBars final : private IBarCallback {
public:
    struct Question {
        std::string contract;
        IBar::EINTERVAL interval = IBar::kDaily;
        int32_t start = 0, end = 0; // both included
        int count = 0;              // 0: by the times
        bool useSettlement = false;
        int32_t sessionOpen = 0; // minute bars are counted from its time of day
        int sessionClose = 0;    // hour x 100 + minute
    };
    using Answer = std::function<void(BarSet& bars, int error)>; // may take the bars, and ask again
    // What the history servers want to know from a quote. The whole chain has the same, and expired contracts mostly have no quote.
    using Detail = std::optional<std::string>;

    ContractBars(ManagerServices& manager, Detail& detail, Answer answer)
        : m_manager(manager), m_detail(detail), m_answer(std::move(answer)) {}
    ContractBars(const ContractBars&) = delete;
    ContractBars& operator=(const ContractBars&) = delete;

    void Ask(Question question); // never answered inside the call
    void Cancel();
    const Question& GetQuestion() const { return m_question; }

private:
    void OnBars(BarSet& bars, const CorrectionRange* corrected, bool complete) override;
    void OnBarError(int code, int reserved) override;
    void Finish(int error);

    ManagerServices& m_manager;
    Detail& m_detail;
    const Answer m_answer;
    Question m_question;
    std::shared_ptr<CBarRequest> m_request;
    RequestHandle m_handle;
    std::unique_ptr<BarSet> m_bars;
    OneShotTimer m_refusal{m_manager, [this] { Finish(kErrorNoData); }};
};
