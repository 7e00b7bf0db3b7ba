// The live record of one symbol, read by field numbers. Owned by the library; valid until its reader unsubscribes.
#pragma once
#include "quillmod/include/CID.h"
#include "quillmod/include/ILock.h"

class IQuote : public ILock {
public:
    // "Form T" is a trade outside the regular session; the current trade is the latest of regular and Form T.
    enum EFIELD : int32_t {
        FIELD_NONE = -1,

        // Prices
        FIELD_TRADE = 1,
        FIELD_LAST = 2,
        FIELD_CLOSE = 3,
        FIELD_OPEN = 4,
        FIELD_HIGH = 5,
        FIELD_LOW = 6,
        FIELD_PREVIOUS_CLOSE = 7,
        FIELD_ASK = 8,
        FIELD_BID = 9,
        FIELD_NET_CHANGE = 10,
        FIELD_SETTLEMENT = 11,
        FIELD_LAST_SOURCE = 12, // becomes FIELD_LAST in records of the categories K and L, else the next one does
        FIELD_KASSA_PRICE = 14,
        FIELD_LAST_SOURCE_2 = 26,
        FIELD_PRICE_15 = 15,
        FIELD_EXTENDED_LAST = 16, // with extended hours
        FIELD_VWAP = 17,
        FIELD_YEAR_HIGH = 18,
        FIELD_YEAR_LOW = 19,
        FIELD_SPECIAL_TRADE = 20,
        FIELD_CONTRACT_HIGH = 21,
        FIELD_CONTRACT_LOW = 22,
        FIELD_PRICE_23 = 23,
        FIELD_FORMT_TRADE = 24,
        FIELD_SECOND_ASK = 25,
        FIELD_PRICE_27 = 27,
        FIELD_PAST_LAST = 28, // these three belong to the record that a correction is about
        FIELD_PAST_BID = 29,
        FIELD_PAST_ASK = 30,
        FIELD_PRICE_31 = 31,
        FIELD_PRICE_32 = 32,
        FIELD_PRICE_33 = 33,
        FIELD_FURTHER_BID_1 = 34,
        FIELD_FURTHER_BID_2 = 35,
        FIELD_FURTHER_BID_3 = 36,
        FIELD_FURTHER_ASK_1 = 37,
        FIELD_FURTHER_ASK_2 = 38,
        FIELD_FURTHER_ASK_3 = 39,
        FIELD_STRIKE = 40,
        FIELD_PRICE_41 = 41,
        FIELD_PRICE_42 = 42,
        FIELD_PRICE_43 = 43,
        FIELD_CHANGE_SINCE_OPEN = 44,
        FIELD_DIVIDEND = 45,
        FIELD_ANNUAL_DIVIDEND = 46,
        FIELD_EARNINGS_PER_SHARE = 47,
        FIELD_EARNINGS_GROWTH = 48,
        FIELD_BETA = 49,
        FIELD_CURRENT_RATIO = 50,
        FIELD_LONG_DEBT_TO_EQUITY = 51,
        FIELD_PRICE_TO_BOOK = 52,
        FIELD_CASH_FLOW_PER_SHARE = 53,
        FIELD_RETURN_ON_EQUITY = 54,
        FIELD_RETURN_ON_ASSETS = 55,
        FIELD_REVENUE_GROWTH = 56,

        // Volumes and sizes
        FIELD_TOTAL_VOLUME = 10001,
        FIELD_SECOND_VOLUME = 10002,
        FIELD_TRADE_SIZE = 10003,
        FIELD_OPEN_INTEREST = 10004,
        FIELD_ASK_SIZE = 10005,
        FIELD_BID_SIZE = 10006,
        FIELD_AVERAGE_VOLUME = 10007,
        FIELD_SPECIAL_TRADE_SIZE = 10008,
        FIELD_CONTRACT_HIGH_VOLUME = 10009,
        FIELD_CONTRACT_LOW_VOLUME = 10010,
        FIELD_FORMT_SIZE = 10011,
        FIELD_LAST_SIZE = 10012,
        FIELD_VOLUME_10013 = 10013,

        // Characters and flag bytes
        FIELD_BASE_CODE = 20001,
        FIELD_CATEGORY = 20002, // A index, B stock, H future, I option on a future, J currency option
        FIELD_SUBCATEGORY = 20003,
        FIELD_BID_CHARACTER = 20004,
        FIELD_STATUS = 20005, // 4 session open, 8 settlement present; the first of six bytes of FIELD_STATUS_TEXT
        FIELD_STATUS_1 = 20006,
        FIELD_CLEAR_REQUEST = 20007, // 1 clear the trade, 2 clear bid and ask
        FIELD_STATUS_3 = 20008,
        FIELD_STATUS_4 = 20009,
        FIELD_STATUS_5 = 20010,
        FIELD_MARKET_STATUS = 20011, // bit 15 new trading day, bit 16 clear bid and ask, or pre-market
        FIELD_SIDE = 20012,

        // Times
        FIELD_RECORD_DATE_TIME = 30001,
        FIELD_RECORD_TIME = 30002,
        FIELD_SECOND_TIME = 30003,
        FIELD_BID_TIME = 30004,
        FIELD_TRADE_TIME = 30005,
        FIELD_ASK_TIME = 30006,
        FIELD_OPEN_TIME = 30007,
        FIELD_CLOSE_TIME = 30008,
        FIELD_PREVIOUS_CLOSE_TIME = 30009,
        FIELD_HIGH_TIME = 30010,
        FIELD_LOW_TIME = 30011,
        FIELD_FORMT_TIME = 30012,
        FIELD_PRICE_15_TIME = 30013,
        FIELD_SPECIAL_TRADE_TIME = 30014,
        FIELD_LAST_TIME = 30015,
        FIELD_PRICE_31_TIME = 30016,
        FIELD_PRICE_32_TIME = 30017,
        FIELD_PRICE_33_TIME = 30018,
        FIELD_FURTHER_BID_1_TIME = 30019,
        FIELD_FURTHER_BID_2_TIME = 30020,
        FIELD_FURTHER_BID_3_TIME = 30021,
        FIELD_FURTHER_ASK_1_TIME = 30022,
        FIELD_FURTHER_ASK_2_TIME = 30023,
        FIELD_FURTHER_ASK_3_TIME = 30024,
        FIELD_DAY_ROLL_TIME = 30025,
        FIELD_FORWARD_TIME = 30026,
        FIELD_YEAR_LOW_DATE = 30028,
        FIELD_YEAR_HIGH_DATE = 30029,
        FIELD_SECOND_DATE = 30030, // the second time, written as a date
        FIELD_SETTLEMENT_TIME = 30031,
        FIELD_EX_DIVIDEND_DATE = 30032,
        FIELD_FINANCIALS_DATE = 30033,
        FIELD_SECOND_DIVIDEND_DATE = 30034,
        FIELD_CONTRACT_LOW_DATE = 30035,
        FIELD_CONTRACT_HIGH_DATE = 30036,

        // Flags
        FIELD_STATUS_3_BIT_8 = 40001,
        FIELD_IS_FUTURE = 40002,
        FIELD_STATUS_4_BIT_4 = 40003,
        FIELD_STATUS_4_BIT_2 = 40004,
        FIELD_IS_OPTION = 40005,
        FIELD_TRADE_CHANGED = 40006,
        FIELD_IS_QUOTE_UPDATE = 40007,
        FIELD_BID_CHANGED = 40008,
        FIELD_ASK_CHANGED = 40009,
        FIELD_DELAYED = 40010,
        FIELD_FULL_SET = 40011, // the quote has had a full set of values
        FIELD_HAS_LAST = 40012, // FIELD_LAST came from a trade
        FIELD_SUBCATEGORY_Z = 40013,
        FIELD_FORMT = 40014,
        FIELD_REALTIME = 40015,
        FIELD_MARKET_BIT_12 = 40016,
        FIELD_MARKET_BIT_11 = 40017,
        FIELD_MARKET_BIT_14 = 40018,
        FIELD_MARKET_BIT_13 = 40019,
        FIELD_SPECIAL_TRADE_CHANGED = 40021,
        FIELD_HAS_SETTLEMENT = 40022,

        // Calculated by the library
        FIELD_PERCENT_CHANGE = 50001,
        FIELD_PERCENT_SINCE_OPEN = 50002,
        FIELD_CONTRACT_MONTH = 50003,
        FIELD_CONTRACT_YEAR = 50004,
        FIELD_CURRENT_PRICE = 50005, // the latest of bid, ask and last
        FIELD_CURRENT_SETTLEMENT = 50006,

        // Others; dates are yyyymmdd
        FIELD_RECORD_DATE = 60001,
        FIELD_EXPIRATION_DATE = 60002,
        FIELD_THIRD_EXPIRY_DATE = 60003,
        FIELD_EXPIRATION_DATE_2 = 60004, // when the first one is missing
        FIELD_TRADING_DAY = 60005,
        FIELD_NEXT_TRADING_DAY = 60006,
        FIELD_EXCHANGE = 60007,
        FIELD_BID_EXCHANGE = 60008,
        FIELD_ASK_EXCHANGE = 60009,
        FIELD_TRADE_EXCHANGE = 60010,
        FIELD_TICK = 60011, // direction of the last trade
        FIELD_DIVIDEND_YIELD = 60012,
        FIELD_DIVIDEND_INTERVAL = 60013,
        FIELD_PRICE_EARNINGS = 60014,
        FIELD_SHARES = 60015,
        FIELD_DESCRIPTION = 60016,
        FIELD_UNIT_VALUE = 60019,
        FIELD_ASSETS = 60020,
        FIELD_COUPON = 60021,
        FIELD_HISTORY_DETAIL_ALIAS = 60022, // read as the next one
        FIELD_HISTORY_DETAIL = 60023,       // goes with every history request of the symbol
        FIELD_CUSIP = 60024,
        FIELD_SPEC_DESCRIPTION = 60025,
        FIELD_MATURITY = 60026,
        FIELD_YIELD = 60029,
        FIELD_DELAY = 60030,
        FIELD_UNDERLYING = 60031,
        FIELD_MARKET_CAPITALIZATION = 60032,
        FIELD_RELATIVE_PRICE_EARNINGS = 60033,
        FIELD_SOES = 60034,
        FIELD_PEI = 60035,
        FIELD_PEI_HIGH = 60036,
        FIELD_PEI_LOW = 60037,
        FIELD_EBITD = 60038,
        FIELD_DILUTED_EARNINGS = 60039,
        FIELD_DIVIDEND_GROWTH = 60040,
        FIELD_DIVIDEND_GROWTH_YEARS = 60041,
        FIELD_TEN_DAY_VOLUME = 60042,
        FIELD_DIVIDEND_TREND = 60043,
        FIELD_INCOME_GROWTH = 60044,
        FIELD_INCOME_GROWTH_YEARS = 60045,
        FIELD_ANNUAL_PRICE_EARNINGS = 60046,
        FIELD_ANNUAL_REVENUE = 60047,
        FIELD_SECOND_DIVIDEND = 60048,
        FIELD_ISSUE_NAME = 60049,
        FIELD_ISSUE_TYPE = 60050,
        FIELD_UNIQUENESS = 60051,
        FIELD_LAST_CODE = 60052, // four characters that belong to a price; FIELD_TRADE_CODE is the current trade's
        FIELD_BID_CODE = 60053,
        FIELD_ASK_CODE = 60054,
        FIELD_OPEN_CODE = 60055,
        FIELD_HIGH_CODE = 60057,
        FIELD_LOW_CODE = 60058,
        FIELD_PREVIOUS_CLOSE_CODE = 60059,
        FIELD_SETTLEMENT_CODE = 60060,
        FIELD_FORMT_CODE = 60062,
        FIELD_PRICE_15_CODE = 60063,
        FIELD_RECORD_CODE = 60065,
        FIELD_LAST_CID = 60066, // the record's identity for corrections
        FIELD_BID_CID = 60067,
        FIELD_ASK_CID = 60068,
        FIELD_NEW_CIDID = 60069,
        FIELD_TARGET_CIDID = 60070,
        FIELD_CID_TYPE = 60071,
        FIELD_CID_SYMBOL = 60072,
        FIELD_PRICE_15_EXCHANGE = 60073,
        FIELD_SYMBOL = 60074,
        FIELD_TICK_VOLUME = 60075,
        FIELD_EXCHANGE_NUMBER = 60076,
        FIELD_HEADLINE_COUNT = 60077,
        FIELD_CHAIN_REQUEST = 60078,
        FIELD_SPECIAL_TRADE_CODE = 60079,
        FIELD_SPECIAL_TRADE_EXCHANGE = 60080,
        FIELD_SPECIAL_TRADE_CID = 60081,
        FIELD_STATUS_TEXT = 60082,
        FIELD_FORMT_EXCHANGE = 60083,
        FIELD_LAST_EXCHANGE = 60084,
        FIELD_FORMT_CID = 60085,
        FIELD_TRADE_CODE = 60086,
        FIELD_EXPIRATION_STATE = 60087, // negative: expired
        FIELD_TRADING_DAYS_TO_EXPIRY = 60088,
        FIELD_VALUE_60089 = 60089,
        FIELD_SECOND_SYMBOL = 60090, // another symbol that the same record serves
        FIELD_VALUE_60091 = 60091,
        FIELD_SECOND_DESCRIPTION = 60092,
        FIELD_VALUE_60093 = 60093,
        FIELD_VALUE_60094 = 60094,
        FIELD_POINT_VALUE = 60095,
        FIELD_VALUE_60096 = 60096,
        FIELD_CONTRACT_TEXT = 60097,
        FIELD_VALUE_60098 = 60098,
        FIELD_BEACON_TIME = 60099,
        FIELD_FIELDS_CLEARED = 60100, // only in the list of changed fields
        FIELD_QUOTE_ONLY = 60101,
        FIELD_ENTITLED = 60102,
        FIELD_INFO_TEXT = 60103
    };

    enum StatusFlag { kSessionOpen = 4, kSettlementPresent = 8 }; // of FIELD_STATUS

    explicit IQuote(int threadModel) : ILock(threadModel) {}

    virtual const char* GetSymbol() const = 0;
    virtual int GetFieldTypes(EFIELD field) const = 0;
    virtual int GetBool(EFIELD field) const = 0;
    // The getters answer 0 when the field holds nothing of their kind; numbers and ids are then 0, a character stays as it was.
    virtual int GetRecordId(EFIELD field, CID::Id& out) const = 0;
    virtual int GetLong(EFIELD field, int32_t& out) const = 0;
    virtual int GetChar(EFIELD field, char& out) const = 0;
    virtual int GetString(EFIELD field, char* buffer, int size) const = 0;
    virtual int GetDouble(EFIELD field, double& out) const = 0;
    virtual const EFIELD* GetChangedFields() const = 0; // both lists: of the last update, ended by FIELD_NONE
    virtual const EFIELD* GetClearedFields() const = 0;
    virtual int HasFieldChanged(EFIELD field) const = 0;
    virtual void FormatPrice(double value, char* buffer, int size) const = 0;
    virtual int FormatValue(EFIELD field, double value, char* buffer, int size) const = 0;

    static constexpr bool IsPriceField(int32_t field) { return field >= 1 && field <= 56; }
    static constexpr bool IsVolumeField(int32_t field) { return field >= 10001 && field <= 10013; }
    static constexpr bool IsCharField(int32_t field) { return field >= 20001 && field <= 20012; }
    static constexpr bool IsTimeField(int32_t field) { return field >= 30001 && field <= 30037; }
    static constexpr bool IsDateField(int32_t field) { return field >= 30028 && field <= 30036; }
    static constexpr bool isBoolField(int32_t field) { return field >= 40001 && field <= 40022; }
    static constexpr bool isCalculatedField(int32_t field) { return field >= 50001 && field <= 50006; }
    static constexpr bool isOtherField(int32_t field) { return field > 60000; }

    // These read through the operations above, so they hold for the quotes of plug-ins too.
    bool IsRealtime() const;
    bool IsFormT() const;
    bool IsQuoteOnly() const;
    bool IsExpired() const;
    bool IsSettlement() const;
    bool IsTradingSessionClosed() const;
    bool IsPremarket() const;
};

double GetClosePrice(const IQuote& quote); // the settlement once there is one, else the last price; 0 when missing

class IQuoteListener {
public:
    virtual void OnQuoteUpdate(IQuote* quote) = 0;
    virtual void OnQuoteError(IQuote*, int /*code*/) {}
    virtual void OnQuoteCID(IQuote*, CID::IEvent*) {} // the event lives for this call only
    virtual int OpensSymbol() { return 1; }           // 0: with lent connections, the host has opened the symbol itself

protected:
    ~IQuoteListener() = default;
};

// Answers for quotes that nobody asked for: who should get them, or null.
class IUnrequestedQuoteHandler {
public:
    virtual IQuoteListener* OnUnrequestedQuote(IQuote* quote) = 0;

protected:
    ~IUnrequestedQuoteHandler() = default;
};

// A result other than 0 of an unsubscribe operation means that the quote was the plug-in's own and is dealt with.
class IQuotePlugin {
public:
    virtual ~IQuotePlugin() = default;
    virtual int CanHandleSymbol(const char* symbol) = 0;
    virtual IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) = 0;
    virtual IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) = 0;
    virtual int UnsubscribeQuote(const char* symbol, IQuoteListener* listener) = 0;
    virtual int UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) = 0;
};
