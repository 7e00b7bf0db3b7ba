// A walk over the stored records of one kind, for lists and sweeps. It keeps a key, so records may come and go between its steps.
#pragma once
#include "daskel/db/KeyIndex.h"

class RecordCursor {
public:
    enum class Options { ByMonth, BySeries };

    RecordCursor(int kind, Options options, std::string prefix = "", std::string_view firstKey = "");

    int Kind() const { return m_kind; }
    CDBBase* Next(); // none at the end

private:
    int m_kind;
    Options m_options;
    std::string m_prefix;
    KeyCursor m_cursor;
    char m_strike = 0; // the next one to try in the month at the cursor; 0 when that month is done
};
