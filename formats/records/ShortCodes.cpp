#include "formats/records/ShortCodes.h"

namespace shortform {
namespace {

using namespace fields;
using enum NumberType;

// clang-format off
constexpr Code kCountCodes[] = {{2, Volume}, {3, Interest}, {68, Carried(446)}};

constexpr Code kValueCodes[] = {
    {2, Carried(271)}, {3, Carried(272)}, {4, YearHigh}, {5, YearLow}, {6, ContractHigh}, {7, ContractLow}, {11, Dividend}, {12, Yield},
    {13, RelativePriceEarnings}, {14, EarningsGrowth}, {15, Soes}, {16, Pei}, {17, PeiHigh}, {18, PeiLow}, {36, AnnualDividend},
    {38, Change}, {39, Assets}, {40, Maturity},
};

constexpr Code kPriceCodes[] = {
    {1, Settlement}, {2, RecentLast1}, {3, RecentLast2}, {4, RecentLast3}, {5, RecentBid1}, {6, RecentBid2}, {7, RecentBid3},
    {8, RecentAsk1}, {9, RecentAsk2}, {10, RecentAsk3}, {11, SpecialTrade}, {15, Carried(1081)}, {16, Carried(1082)}, {17, Carried(1084)},
    {18, Carried(1085)}, {19, Carried(1090)}, {20, Carried(1091)}, {21, Carried(1093)}, {22, Carried(1094)},
};

constexpr Code kNumberCodes[] = {
    {1, SecondVolume, Real},     {4, DividendInterval},        {5, ContractHighVolume, Real}, {7, ContractLowVolume, Real},
    {9, Strike, Real},           {10, SourceId},               {11, NewsCount},               {13, ThirdExpiryDate},
    {14, SecondExpiryDate},      {15, ExpiryDate},             {18, ContractHighDate, Time},  {19, ContractLowDate, Time},
    {20, YearHighDate, Time},    {21, YearLowDate, Time},      {22, Yield, Real},             {23, Coupon, Real},
    {24, TradeTime, Time},       {25, UpdateTime, Time},       {27, Conditions},              {28, Ticks},
    {29, Delay},                 {30, ExDividendDate, Time},   {44, LastTime, Time},          {45, BidTime, Time},
    {46, AskTime, Time},         {47, FundDay},                {49, Carried(351)},            {50, Carried(352)},
    {51, SettlementTime, Time},  {52, DaysToExpiry},           {53, TradingDaysToExpiry},     {54, Carried(125)},
    {55, Carried(361)},          {56, Carried(350)},           {57, Carried(380)},            {58, ForwardTime},
    {59, Carried(394)},          {62, TradingDay},             {64, PointValue},              {65, Carried(411)},
    {67, Carried(417)},          {69, Carried(427), Time},     {71, Carried(429), Time},      {72, ServerTime, Time},
    {73, Carried(444), Time},    {74, Carried(437), Time},     {75, Carried(455)},            {95, Carried(1083)},
    {96, Carried(1086)},         {98, Carried(1092)},          {99, Carried(1095)},           {103, Carried(886)},
    {104, Carried(887)},
};

constexpr Code kTextCodes[] = {
    {3, Home}, {4, Cusip}, {5, Underlying}, {12, Description}, {13, Name}, {16, Currency}, {21, Alias}, {22, SecondDescription},
    {29, PingSymbol}, {31, Carried(440)}, {32, ServerName}, {33, Carried(445)},
};
// clang-format on

} // namespace

std::span<const Code> CodesOf(uint8_t group) {
    switch (group) {
    case kValues: return kValueCodes;
    case kPrices: return kPriceCodes;
    case kNumbers: return kNumberCodes;
    case kTexts: return kTextCodes;
    default: return kCountCodes;
    }
}

const Code* FindCode(uint8_t group, uint8_t code) {
    for (const Code& row : CodesOf(group))
        if (row.code == code) return &row;
    return nullptr;
}

} // namespace shortform
