#include "ravolt/sheet/TopList.h"

#include "client/include/ArkwellClient.h"

bool TopList::Open(const std::string& name) {
    Close();
    m_set = pArkwellClient ? pArkwellClient->CreateTopListSet(name.c_str()) : nullptr;
    if (!m_set) return false;
    m_set->SetSink(this);
    return m_set->Init();
}

void TopList::Close() {
    if (m_set) pArkwellClient->DeleteTopListSet(std::exchange(m_set, nullptr));
}

std::string TopList::Text(int row, int16_t column) const {
    const char* text = m_set ? m_set->GetString(row, column) : nullptr;
    return text ? text : "";
}

std::string TopList::Title() const {
    char title[260];
    return m_set && m_set->GetTitle(title, sizeof title) ? title : "";
}

void TopList::OnChange(TopListSet*, int, int32_t, int32_t) {
    if (m_onChange) m_onChange();
}
