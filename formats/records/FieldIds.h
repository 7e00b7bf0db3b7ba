// What the fields of typed records mean.
#pragma once
#include <cstdint>

namespace fields {

enum Id : uint16_t {
    Letter = 1, // the class of the record
    Key = 13,
    UpdateTime = 15,
    TradeTime = 16,
    Status = 17,
    Last = 19,
    Bid = 20,
    Ask = 21,
    High = 22,
    Low = 23,
    Open = 24,
    Previous = 25,
    Change = 26,
    LastSize = 28,
    Volume = 29,
    BidSize = 30,
    AskSize = 31,
    BidVenue = 32,
    AskVenue = 33,
    LastVenue = 34,
    Home = 35,
    Unit = 36,
    Ticks = 39,
    Name = 58,
    Command = 59,
    NewsProfile = 67, // services that a user may use, by feed
    TickProfile = 68,
    ProfileState = 73,
    ProfileCode = 82,
    OtherProfile = 90,
    HistoryProfile = 104,
    Interest = 109,
    Underlying = 119,
    Side = 120,
    ExpiryText = 122,
    Strike = 123,
    OptionRoots = 128,
    OptionName = 131, // the other name of an option
    OuterPrice = 134, // of a trade outside the main session
    Conditions = 135,
    RequestNumber = 141,
    ListName = 143,
    ListState = 152,
    Regionals = 166,
    Strikes = 167,
    LastTime = 215,
    BidTime = 216,
    AskTime = 217,
    ExpiryDate = 274, // month, day, year
    NoRoots = 287,
    NewLast = 331,
    OldLast = 334,
    NewId = 337,
    OldId = 338,
    CorrectionKind = 339,
    Symbol = 345,
    Alias = 397, // a second name that the record also serves
    AskedName = 415,
    ItsContract = 416,
    ServerTime = 430, // of a ping on its way
    ServerName = 441,
    PingSymbol = 448,
    ContractList = 495,
    OptionCode = 497
};

} // namespace fields
