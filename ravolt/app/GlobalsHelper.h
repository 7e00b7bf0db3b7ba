// Brings the settings block to life at the start, and starts and stops the data-manager library. All on the GUI thread.
#pragma once
#include "ECommon/Globals.h"
#include "quillmod/include/IFeed.h"

#include <string>

class CGlobalsHelper {
public:
    // Before the main frame: defaults, folders, the pre-logon program and what the user chose there. False: the user has cancelled.
    static bool InitGlobals(CGlobals& globals);
    // From the frame's constructor: paths of the tables, and the hand-over to the client library.
    static void Init();

    static void StartDataManager(const std::string& user, const std::string& password);
    static void StopDataManager();
    static void SetQuillmodCacheSettings(int seconds, int megabytes);

    static std::string GetDataManagerStartPath();
    static std::string GetGatrelPath();
    static bool IsInstanceRunningInFolder();
    static bool IsSilentLogon(); // "/silent-logon user", the password on standard input; also stores the account
    static void SaveEditableSettings();
    static std::vector<std::string> OwnArguments(); // the command line without the options read here and the words behind them

private:
    static void CreatePlaybackPlugins();
};

// Shows the state of the feeds in the status bar and tells the frame when the account's permissions are there.
class CMyStatusListener : public IStatusListener {
public:
    virtual ~CMyStatusListener() = default;
    void OnFeedRetry(IFeed*, int) override {}
    void OnFeedConnected(IFeed* feed, int code) override;
    void OnFeedDisconnected(IFeed* feed, int code) override;
    void OnFeedEntitlements(IFeed* feed, int list) override;
};

// Which quote fields the service in use supplies.
class MySnapshotFieldFilter {
public:
    bool IsQuoteFieldAvailable(uint8_t field) const;
};

// Lets one quote sheet at a time fill itself from a hot list.
class MyHotlistSerializer {
public:
    explicit MyHotlistSerializer(const void* owner) : m_owner(owner) {}
    ~MyHotlistSerializer() { Release(); }
    MyHotlistSerializer(const MyHotlistSerializer&) = delete;
    MyHotlistSerializer& operator=(const MyHotlistSerializer&) = delete;
    bool TryAcquire();
    void Release();

private:
    const void* m_owner;
};
