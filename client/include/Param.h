// What ArkwellClient::SetParam and GetParam are about. Each comment tells what the value means; without one it doesn't matter.
// An unknown parameter is ignored and reads as 0.
#pragma once
#include "platform/core/include/Types.h"

enum class Param : UINT {
    // How long an operator without users is kept for the next one. All six can be read back.
    BarCacheSeconds = 0, // 0 reads as the default
    TickCacheSeconds = 1,
    SnapshotCacheSeconds = 2,
    CacheBars = 0x60031, // 0 or 1
    CacheTicks = 0x60032,
    CacheSnapshots = 0x60033,
    KeepIdleOperators = 60, // their time begins anew
    KeepIdleOperatorsToo = 0x6002F,

    // Only to be read
    CanConvertPrices = 13,       // 1
    InterfaceVersion = 25,       // in the low byte: kClientInterfaceVersion
    CanShiftTimeZone = 27,       // 1
    FileTable = 61,              // const FileSyncEntry*, or null
    DerivedPassword = 7006,      // const char*
    PermissionsReport = 0x60008, // const char*, valid until it is read again

    // Settings
    Globals = 0x60000,  // CGlobals*; the first call of a session
    HotlistItems = 3,   // the longest list, up to 255
    ConvertPrices = 14, // 1: four decimals become two; 0 and 2: they stay. Reads as 0 or 1.
    HostOption1 = 21,   // 1; hosts announce these two, and nothing depends on them
    HostOption2 = 22,
    DisplayTimeZone = 28, // minutes from UTC

    // Logon and servers
    LogonStep = 0x6000A,          // a LogonStep
    LogonSupplied = 0x6000B,      // 1: the data manager runs; 0: the user has cancelled
    OtherLogonSupplied = 0x6000D, // the same, after kAskOtherZentrikLogon
    ForceLogoff = 11,
    FileNames = 8,          // UrlFileCheck*: more files to keep up to date
    ServerList = 34,        // ServerListQuery*, which is filled. Reads as 1, like the next.
    ChooseServer = 35,      // ServerChoice*
    AddServer = 43,         // const char*: "host" or "host:port"
    Continue = 63,          // 1: go on without waiting for the files
    BeginClosing = 0x60017, // reads as 1 once that stage is done, like the next
    FinishClosing = 0x60018,

    // Symbols
    Splits = 36,          // SplitQuery*, whose lines are filled. Reads as 1.
    CompositeSymbol = 48, // MapSymbol_FindTagOrChain*, or null
    TranslateSymbol = 65, // char[260], changed in place
    NewDailyBar = 68,     // const char*: the symbol, or null

    // What the library has posted comes back
    ReturnText = 0x60005, // const char*
    ReturnItem = 0x60009, // ClientItem*

    // Quote sets that are made between these two get their operators later. The pairs nest.
    DeferSnapshots = 0x6001B,
    EndDeferral = 0x6001C,
    IsDeferring = 0x6001D, // int*, which is set

    // Adapters and quotes
    SendQuotesAnew = 0x60019,
    RefreshAdapters = 0x60021,
    SubscribeAdaptersAnew = 0x60022,
    SendAdaptersAnew = 0x60023,
    RefreshSnapshots = 0x60025,
    SendWaitingBars = 0x60028, // with the next two, every few seconds. Nothing waits here; the host hears how many adapters there are.
    SendWaitingDays = 0x60029,
    SendWaitingTicks = 0x6002A,
    CheckClearDown = 0x6002C,

    // Diagnostics
    ReportAll = 0x6001A,    // a ServerKey
    ReportSymbol = 0x60026, // a ServerKey
    TestTrade = 0x60020,    // const char*: the symbol that gets a large trade outside its session
};

constexpr uintptr_t kClientInterfaceVersion = 6;

enum LogonStep { kAccountSupplied = 2, kAskingArkwell = 16, kAskingZentrik = 17 };
