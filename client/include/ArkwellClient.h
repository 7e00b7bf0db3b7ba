// The door to the client library: connections, record sets and parameters. For the host's GUI thread only.
#pragma once
#include "client/include/HostRecords.h"
#include "client/include/Ids.h"
#include "client/include/LevelIISet.h"
#include "client/include/Param.h"
#include "client/include/QuoteSheetField.h"
#include "client/include/SnapshotSet.h"
#include "client/include/SymbolSet.h"
#include "client/include/TRecordSet.h"
#include "client/include/TopListSet.h"

#include <string>
#include <vector>

constexpr UINT WM_OMBRISKCLIENT_WORK = 2691;        // wParam tells which step of Invoke has work
constexpr UINT WM_OMBRISKCLIENT_CONNECTION = 18048; // wParam is a ConnectionNotice
constexpr UINT WM_OMBRISKCLIENT = 18050;            // wParam is a HostItem; the host gives it back with Param::ReturnItem
constexpr UINT WM_OMBRISKCLIENT_DIAGNOSTIC = 18051; // value, text; texts go back with Param::ReturnText
constexpr UINT WM_OMBRISKCLIENT_REPORTER = 18052;
constexpr UINT WM_OMBRISKCLIENT_REPORT = 18053;
constexpr UINT WM_OMBRISKCLIENT_ADAPTERS = 18054; // 0, number of adapters
constexpr UINT WM_OMBRISKCLIENT_REFRESH = 18055;  // a server wants the windows painted anew

enum ConnectionNotice {
    kAskArkwellLogon = 0,
    kArkwellLogonResult = 1,
    kArkwellLost = 2,
    kFilesReady = 3,
    kStatusText = 4,
    kPermissions = 6,
    kAskZentrikLogon = 8,
    kAskOtherZentrikLogon = 10,
    kArkwellFailed = 12
};
enum HostItem {
    kItemSymbolInfo = 2,
    kItemSubscribeAnew = 6,
    kItemSendAnew = 7,
    kItemServerRequest = 34,
    kItemTicksBegun = 35,
    kItemTicksComplete = 36,
    kItemHeapText = 37
};
enum InvokeStep { // also the work message's wParam, in the order of its bits
    kInvokeLocalPackets = 1,
    kInvokeRemotePackets = 2,
    kInvokeTimer = 3,
    kInvokeCallables = 4,
    kInvokeServerRequests = 5,
    kInvokeLogonNotice = 6,
    kInvokeDisconnectNotice = 7,
    kInvokeSnapshots = 8
};

class ArkwellClient {
public:
    using ConnectCallback = void (*)(int code, intptr_t value, char* user64, char* password64);

    void SetMainWindow(HWND window);
    bool Connect_Arkwell(HWND window);
    bool Connect_Arkwell(ConnectCallback callback); // gets the connection notices in place of the window
    bool Connect_Arkwell(const char* user, const char* password, int ms);
    bool Connect_Zentrik(HWND window);
    bool SendLogon_Arkwell(const char* user, const char* password);
    void NextServer();
    void Shutdown(); // may be called twice, and without any connection; the next Param::Globals begins another session

    void Invoke(int step);
    void SetParam(Param id, uintptr_t value = 0);
    template <class T> void SetParam(Param id, T* record) { SetParam(id, reinterpret_cast<uintptr_t>(record)); }
    uintptr_t GetParam(Param id);

    const char* GetLogonResultString();
    int GetConnectionStatus();
    uint32_t GetServerDelay(); // units of half a millisecond
    const char* GetServerName();
    uint16_t GetServerPort();
    uint32_t GetNBytesReceived();
    uint32_t GetBytesInRecvMessageQ();
    const char* GetUserName_Arkwell();
    const char* GetUserPswd_Arkwell(bool derived);
    const char* GetUserName_Zentrik();
    const char* GetUserPswd_Zentrik(bool derived);

    ETime GetServerETime();
    void GetServerTime(SYSTEMTIME* time, int* summer);        // in display time
    int GetTimeZoneShift(ETime time);                         // minutes
    void GetYMD(ETime time, int* year, int* month, int* day); // display time, like the next two; null outputs are allowed
    void GetHMS(ETime time, int* hours, int* minutes, int* seconds);
    ETime MakeTime(int year, int month, int day, int hours, int minutes, int seconds);
    void PriceToBuff(uint32_t price, uint8_t type, char* buffer, int size);
    void PriceDoubleToBuff(double price, uint8_t type, char* buffer, int size);
    std::string GetZentrikSymbol(const std::string& symbol);
    bool HasOwnBars(const std::string& symbol); // whether the user's files have any of it

    // Null when the request is refused, or before the first connection and after Shutdown. A record set of a symbol that was never
    // seen is null too, while it is looked up: ask again.
    TRecordSet* CreateTRecordSet(const char* expr);
    bool WasRefusedForNow(); // the last CreateTRecordSet waits for a lookup or a connection; false: unknown symbol, or no expression
    SnapshotSet* CreateSnapshotSet(const char* symbol);
    SymbolSet* CreateSymbolSet(const char* name);
    TopListSet* CreateTopListSet(const char* name);
    LevelIISet* CreateLevelIISet(const char* expr);
    LevelIISet* CreateRegionalsSet(const char* expr);
    // After these no sink call follows. Also from inside a sink call, and after Shutdown.
    static void DeleteTRecordSet(TRecordSet* set);
    void DeleteSnapshotSet(SnapshotSet* set);
    void DeleteSymbolSet(SymbolSet* set);
    void DeleteTopListSet(TopListSet* set);
    void DeleteLevelIISet(LevelIISet* set);
    void DeleteRegionalsSet(LevelIISet* set) { DeleteLevelIISet(set); }

    void getServerDefinedFields(std::vector<QuoteSheetField>& fields);
    void getServerDefinedFieldNames(std::vector<std::string>& names);
    void ProcessSynchronizedCommitChanges(uint32_t key, int32_t value);
    void BuildDemoFile(const char* path);
};

extern ArkwellClient* pArkwellClient;
