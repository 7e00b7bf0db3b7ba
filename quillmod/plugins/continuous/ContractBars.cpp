#include "quillmod/plugins/continuous/ContractBars.h"

#include <utility>

void ContractBars::Ask(Question question) {
    Cancel();
    m_question = std::move(question);
    const char* const contract = m_question.contract.c_str();
    m_bars = std::make_unique<BarSet>(&m_manager, contract, m_question.interval, m_question.useSettlement, 0, 0);
    m_request = CBarRequest::CreateBarRequest(&m_manager);
    m_request->m_useSettlement = m_question.useSettlement;
    m_request->m_detail = m_detail;
    m_request->Initialize(contract, m_question.count, m_question.start, m_question.end, m_question.interval);
    m_request->m_formTSwitch = 1;
    m_request->m_sessionOpen = m_question.sessionOpen;
    m_request->m_sessionClose = m_question.sessionClose;
    m_request->SetCallback(this);
    CBarService* const service = m_manager.GetBarService();
    if (!service || service->Submit(m_request, &m_handle)) m_refusal.Start();
}

void ContractBars::Cancel() {
    m_refusal.Stop();
    if (!m_request) return;
    std::exchange(m_request, nullptr)->Detach();
    const RequestHandle handle = std::exchange(m_handle, {});
    if (CBarService* const service = m_manager.GetBarService()) service->Cancel(handle.id, handle.kind);
}

void ContractBars::OnBars(BarSet& bars, const CorrectionRange*, bool complete) {
    if (m_request->m_detail) m_detail = m_request->m_detail;
    m_bars->TakeBars(bars);
    if (complete) Finish(0);
}

void ContractBars::OnBarError(int code, int) {
    if (code == kErrorFeedLost) return Ask(m_question); // waits for the next connection
    Finish(code);
}

void ContractBars::Finish(int error) {
    Cancel();
    const std::unique_ptr<BarSet> bars = std::move(m_bars);
    m_answer(*bars, error);
}
