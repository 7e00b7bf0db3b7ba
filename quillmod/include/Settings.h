// The keys of the manager's settings. A missing integer reads as 0 everywhere; hosts set them before Start.
#pragma once

enum IntSetting {
    kSettingTableReloadDelay = 0, // seconds, taken only before the library has started
    kSettingFeedMask = 1,         // bits of FeedKind; all feeds by default
    kSettingServerClock = 2,      // follow the servers' clock in place of the computer's
    kSettingCloseDataManager = 3, // tell the data-manager program to end when the manager stops
    kSettingTimeZone = 5,         // of FormatTime: 0 local, 1 UTC, 2 the exchange's
    kSettingOmitSeparator = 6,    // prices without decimal point or apostrophe; 1 by default
    kSettingContinuousContracts = 7,
    kSettingHashQuotes = 8,
    kSettingServerContinuousContracts = 9,
    kSettingForwards = 10,
    kSettingTicsNotifyEarly = 11,
    kSettingExtraDecimals = 12,
    kSettingIgnoreStatusErrors = 13, // 1: a symbol status of code 3 is no error
    kSettingNewDayRules = 18,        // the market status word clears fields
    kSettingKeepFormT = 19,          // the next three hold for stocks
    kSettingKeepAsk = 20,
    kSettingKeepBid = 21,
    kSettingClearCloseInSession = 22,
    kSettingTradesOnly = 23,
    kSettingNotificationCount = 24, // three counters that the feeds keep; setting one restarts it
    kSettingMessageCount = 25,
    kSettingEmptyDrainCount = 26,
    kSettingBuildDate = 27,     // yyyymmdd, read only
    kSettingShareBarSets = 28,  // equal subscriptions get one set
    kSettingBarSetCache = 29,   // present: released sets are kept, this many and one
    kSettingBarSetSeconds = 30, // how long at least
    kSettingAutoApplyCIDs = 31,
    kSettingNewsConnectTimeout = 32, // both in milliseconds, 1000 when missing
    kSettingNewsReceiveTimeout = 33,
    kSettingLongChainFields = 34,
    kSettingSealedTics = 35,
    kSettingNoResubscribe = 36,
    kSettingBarVolumeRule = 37, // non-zero: live volume is added to minute bars only
    kSettingCountSizelessTrades = 38,
    kSettingSubscribedOnly = 39, // drop records of symbols that nobody follows
    kSettingReadLimit = 40,      // messages read at one notification, 0 = all
    kSettingPingSymbol = 41,
    kSettingLockInWindowMode = 42,
    kSettingEditableBars = 43,    // 1 by default
    kSettingPauseAfterStart = 44, // of the data-manager program; 1 by default
};

// Server, user and password of each feed follow each other in this order.
enum TextSetting {
    kTextQuoteServer = 0,
    kTextTickServer = 3,
    kTextSecondTickServer = 6,
    kTextDepthServer = 9,
    kTextHistoryServer = 12,
    kTextNewsServer = 15,
    kTextLogonExtra1 = 18,
    kTextRollPreferences = 19, // a folder; write only
    kTextQuoteOnlyExchanges = 43,
    kTextStartReply = 44, // read only
    kTextLogonExtra2 = 45
};

// The numbers of the feeds: bits of kSettingFeedMask, and the kinds that GetFeedHandle and IFeed speak of.
enum FeedKind { kFeedQuotes = 1, kFeedTicks = 2, kFeedSecondTicks = 4, kFeedDepth = 8, kFeedHistory = 16, kFeedNews = 32 };
