// The records that a list's name asks for, one a step: "LIST_STOCK", "LIST_NASD", "LIST_IBM *(STRIKE>:100)". Socket clients and DDE
// links each have their own.
#pragma once
#include "daskel/base/Exchanges.h"
#include "daskel/db/ND.h"
#include "daskel/subscriptions/ChainFilters.h"

class Delivery;

class ListWalk {
public:
    ListWalk(const Delivery& home, std::string_view name);

    const CDBBase* Next(); // none for a record that the list leaves out, while it has to wait, and at the end
    bool HasEnded() const { return !m_records; }
    char RegionalLetter() const { return m_regional; }

private:
    bool Takes(const CDBBase& record) const;
    void GoOnWithNextKind();

    const Delivery& m_home;
    std::optional<RecordWalk> m_records; // none behind the last
    ListExchanges m_exchanges;
    std::string m_wildcard; // of a chain
    ChainFilters m_filter;
    char m_regional = 0;
};
