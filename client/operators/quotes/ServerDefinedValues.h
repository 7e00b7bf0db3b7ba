// The server-defined fields of one quote as its sets read them: as numbers and texts, by the kind of each field.
#pragma once
#include "client/web/ServerDefinedFieldValuesBind.h"

class ServerDefinedValues {
public:
    ServerDefinedValues(std::string symbol, ServerDefinedFieldValuesBind::Listener listener);

    void Subscribe(int16_t id) { m_bind.subscribe(id); }
    void Unsubscribe(int16_t id) { m_bind.unsubscribe(id); }

    static uint8_t PriceTypeOf(int16_t id);
    std::optional<double> Number(int16_t id) const; // of a date: its day number
    std::optional<std::string> Text(int16_t id) const;

private:
    ServerDefinedFieldValuesBind m_bind;
};
