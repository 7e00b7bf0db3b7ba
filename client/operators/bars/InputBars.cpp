#include "client/operators/bars/InputBars.h"

#include "ECommon/EPrice.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/SessionServices.h"

bool InputBars::Create() {
    if (!BarOperator::Create()) return false;
    OpRequest request = m_request;
    request.SetType(m_inputType);
    m_input.reset(m_session.CreateTRecordSetFromExpr(request, TRecordSet::WholeSeries));
    if (!m_input) return false;
    m_assistant.Attach(m_input.get());
    if (!m_input->Init(0, 0)) return false;
    int32_t first = 0, last = 0; // another series may have filled it before
    if (m_input->GetRecRange(&first, &last)) OnInputDataChanged(m_input.get(), first, last);
    return true;
}

void InputBars::OnTimer(uint32_t clock) {
    BarOperator::OnTimer(clock);
    if (yQueuedForDeletion) m_input.reset(); // lets the input end too
}

int InputBars::OnSize(int mode, int32_t first, int32_t) {
    uint32_t from = uint32_t(first), begin = UINT32_MAX;
    if (mode == Calculate && !GetETime(first, TRecordSet::OpenTime, &from)) return Complete;
    int32_t oldest = 0, newest = 0;
    if (m_input->GetRecRange(&oldest, &newest)) m_input->GetRecDWord(oldest, m_input->GetFieldIx("TimeA"), &begin);
    if (from < begin) m_input->RqDataAtTime(from, 0);
    if (!IsRequestPending()) return Complete;
    return m_count ? Partly : Waiting;
}

int32_t InputBars::Convert(int32_t price, uint8_t type) {
    if (m_priceType == kPriceUndefined) m_priceType = type;
    return type == m_priceType ? price : DoubleToPrice(PriceToDouble(price, type), m_priceType);
}

BarRecord InputBars::ReadBar(int32_t record) const {
    BarRecord bar;
    bar.record = record;
    const auto read = [&](int16_t field, double& value) {
        if (uint32_t number; m_fields.GetDWord(record, field, &number)) value = int32_t(number);
    };
    read(kBarOpen, bar.open);
    read(kBarHigh, bar.high);
    read(kBarLow, bar.low);
    read(kBarClose, bar.close);
    if (double volume; m_fields.GetDouble(record, kBarVolume, &volume)) bar.volume = volume;
    return bar;
}

void InputBars::ClearBars(int32_t first, int32_t last) {
    for (int16_t field = 0; field < kBarFieldCount; ++field) m_fields.ClearRange(field, first, last);
}
