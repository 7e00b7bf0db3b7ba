// Corrections, inserts and deletes of past trades and quotes, as the feed reports them after the fact.
#pragma once
#include <cstdint>

namespace CID {

// By this identity a correction finds the tick or bar that it is about.
struct Id {
    uint16_t a = 0;
    uint8_t b = 0; // two bits
    uint8_t spare = 0;
    uint32_t c = 0;
    int32_t d = 0; // also a time, when no record gives it
    bool operator==(const Id&) const = default;
};
static_assert(sizeof(Id) == 12);

enum Type { kInsert = 1, kCorrection = 2, kDelete = 4, kManual = 0x20 }; // a manual one carries a beacon time

class IEvent {
public:
    virtual ~IEvent() = default;
    virtual IEvent* Clone() const = 0; // the caller owns it
    virtual int GetType() const = 0;   // bits of Type
    virtual int AffectsBars() const = 0;
    virtual void SetTargetWord(int32_t d) = 0;
    virtual const Id* GetTargetCID() const = 0;
    virtual const Id* GetNewCID() const = 0;
    virtual const int32_t* GetBarFields() const = 0; // the quote fields with new values, ended by -1
    virtual bool GetLong(int32_t field, int32_t* out) const = 0;
    virtual bool GetString(int32_t field, char* buffer, int length) const = 0;
    virtual bool GetDouble(int32_t field, double* out) const = 0;
};

} // namespace CID
