#include "client/include/ArkwellClient.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/QuoteValues.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "client/web/WebData.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Playback.h"

#include <algorithm>

static ArkwellClient s_client;
ArkwellClient* pArkwellClient = &s_client;

static KwoMain& Session() { return KwoMain::Instance(); }
static const char* OrEmpty(const char* text) { return text ? text : ""; }

void ArkwellClient::SetMainWindow(HWND window) {
    Session().Host().SetWindow(window);
    if (!window) return;
    Session().PostWork(16); // requests and changes may have come before there was anyone to tell
    Session().PostSnapshotsChanged();
}

bool ArkwellClient::Connect_Arkwell(HWND window) {
    SetMainWindow(window);
    Session().CommonInitialisation();
    return Session().Connect_Arkwell();
}

bool ArkwellClient::Connect_Arkwell(ConnectCallback callback) {
    Session().Host().SetCallback(callback);
    Session().CommonInitialisation();
    return Session().Connect_Arkwell();
}

bool ArkwellClient::Connect_Arkwell(const char* user, const char* password, int ms) {
    Session().CommonInitialisation();
    Session().SetLogonValues(OrEmpty(user), OrEmpty(password), true);
    return Session().ConnectWithWait_Arkwell(DWORD(ms)) == 1;
}

bool ArkwellClient::Connect_Zentrik(HWND window) {
    SetMainWindow(window);
    Session().CommonInitialisation();
    return Session().GetClient(true) && Session().Connect_Zentrik();
}

bool ArkwellClient::SendLogon_Arkwell(const char* user, const char* password) {
    return Session().SendLogon_Arkwell(user, OrEmpty(password)); // without a user: the account that was given before
}
void ArkwellClient::NextServer() { Session().NextServer(); }
void ArkwellClient::Shutdown() { Session().Shutdown(); }
void ArkwellClient::Invoke(int step) { Session().Invoke(step); }
void ArkwellClient::SetParam(Param id, uintptr_t value) {
    if (id == Param::Globals) KwoMain::FollowShutdown();
    Session().SetParam(id, value);
}
uintptr_t ArkwellClient::GetParam(Param id) { return Session().GetParam(id); }

// State of the connection

const char* ArkwellClient::GetLogonResultString() { return Session().GetLogonResultString(); }
int ArkwellClient::GetConnectionStatus() { return Session().GetStatus().code; }
uint32_t ArkwellClient::GetServerDelay() { return 2 * Session().GetStatus().echoAverage; }
const char* ArkwellClient::GetServerName() {
    static std::string name;
    name = Session().GetStatus().serverName;
    return name.c_str();
}
uint16_t ArkwellClient::GetServerPort() { return Session().GetStatus().serverPort; }
uint32_t ArkwellClient::GetNBytesReceived() { return Session().GetStatus().bytesReceived; }
uint32_t ArkwellClient::GetBytesInRecvMessageQ() { return Session().GetStatus().bytesQueued; }
const char* ArkwellClient::GetUserName_Arkwell() { return Session().GetLogonUser().c_str(); }
const char* ArkwellClient::GetUserPswd_Arkwell(bool derived) { return Session().GetLogonPassword(derived).c_str(); }
const char* ArkwellClient::GetUserName_Zentrik() { return Globals().m_szUserName.c_str(); }
const char* ArkwellClient::GetUserPswd_Zentrik(bool) { return Globals().m_szPassword.c_str(); }

// Times and texts

ETime ArkwellClient::GetServerETime() { return Session().GetServerETime(); }

void ArkwellClient::GetServerTime(SYSTEMTIME* time, int* summer) {
    const ETime now = GetServerETime();
    int year = 0, month = 0, day = 0, hours = 0, minutes = 0, seconds = 0;
    GetYMD(now, &year, &month, &day);
    GetHMS(now, &hours, &minutes, &seconds);
    const int weekday = ToDisplayTime(now).GetDayOfWeek();
    *time = {uint16_t(year), uint16_t(month), uint16_t(weekday), uint16_t(day), uint16_t(hours), uint16_t(minutes), uint16_t(seconds), 0};
    if (summer) *summer = now.IsSummerTime();
}

int ArkwellClient::GetTimeZoneShift(ETime time) { return ::GetTimeZoneShift(time); }

void ArkwellClient::GetYMD(ETime time, int* year, int* month, int* day) {
    int fields[3];
    ToDisplayTime(time).GetYMD(fields[0], fields[1], fields[2]);
    if (year) *year = fields[0];
    if (month) *month = fields[1];
    if (day) *day = fields[2];
}

void ArkwellClient::GetHMS(ETime time, int* hours, int* minutes, int* seconds) {
    int fields[3];
    ToDisplayTime(time).GetHMS(fields[0], fields[1], fields[2]);
    if (hours) *hours = fields[0];
    if (minutes) *minutes = fields[1];
    if (seconds) *seconds = fields[2];
}

ETime ArkwellClient::MakeTime(int year, int month, int day, int hours, int minutes, int seconds) {
    ETime time;
    time.SetYMD(year, month, day);
    time.SetHMS(hours, minutes, seconds);
    return FromDisplayTime(time);
}

static constexpr int kPriceBuffer = 23; // for callers that don't tell their size

void ArkwellClient::PriceToBuff(uint32_t price, uint8_t type, char* buffer, int size) {
    CopyText(PriceToText(int32_t(price), type), buffer, size > 0 ? size : kPriceBuffer);
}

void ArkwellClient::PriceDoubleToBuff(double price, uint8_t type, char* buffer, int size) {
    CopyText(PriceDoubleToText(price, type), buffer, size > 0 ? size : kPriceBuffer);
}

std::string ArkwellClient::GetZentrikSymbol(const std::string& symbol) {
    return Globals().m_bMaintainZentrikConnection ? TheRefData().a2z.Map(symbol.c_str()) : "";
}

bool ArkwellClient::HasOwnBars(const std::string& symbol) {
    const auto& own = Globals().m_pBarHistoryPlayback;
    if (!own) return false;
    std::string title;
    Session().GetSymbolTitle(Session().GetEASymbol(symbol.c_str(), nullptr, nullptr), title);
    return std::ranges::any_of(ContractNames(symbol.c_str(), title), [&](const std::string& name) { return own->HasSymbol(name); });
}

// Sets

template <class Set> static Set* Create(Set* (OperatorMgr::*create)(const char*), const char* text) {
    OperatorMgr* operators = Session().FindOperatorMgr();
    return operators ? (operators->*create)(text) : nullptr;
}

TRecordSet* ArkwellClient::CreateTRecordSet(const char* expr) {
    OperatorMgr* operators = Session().FindOperatorMgr();
    Session().Symbols().m_metOpenLookup = !operators;
    return operators ? operators->CreateTRecordSet(expr, 1) : nullptr;
}
std::string GetRefusalReason() {
    const OperatorMgr* operators = Session().FindOperatorMgr();
    return operators ? operators->GetRefusal() : "";
}
std::string GetRequestDoubt() {
    const OperatorMgr* operators = Session().FindOperatorMgr();
    return operators ? operators->GetDoubt() : "";
}
bool ArkwellClient::WasRefusedForNow() { return Session().Symbols().m_metOpenLookup; }
SnapshotSet* ArkwellClient::CreateSnapshotSet(const char* symbol) {
    return Session().FindOperatorMgr() ? Session().CreateDeferredSnapshotSet(OrEmpty(symbol)) : nullptr;
}
SymbolSet* ArkwellClient::CreateSymbolSet(const char* name) { return Create(&OperatorMgr::CreateSymbolSet, name); }
TopListSet* ArkwellClient::CreateTopListSet(const char* name) { return Create(&OperatorMgr::CreateTopListSet, name); }
LevelIISet* ArkwellClient::CreateLevelIISet(const char* expr) { return Create(&OperatorMgr::CreateLevelIISet, expr); }
LevelIISet* ArkwellClient::CreateRegionalsSet(const char* expr) { return Create(&OperatorMgr::CreateRegionalsSet, expr); }

void ArkwellClient::DeleteTRecordSet(TRecordSet* set) { delete set; }
void ArkwellClient::DeleteSnapshotSet(SnapshotSet* set) {
    if (set) Session().ForgetDeferred(set);
    delete set;
}
void ArkwellClient::DeleteSymbolSet(SymbolSet* set) { delete set; }
void ArkwellClient::DeleteTopListSet(TopListSet* set) { delete set; }
void ArkwellClient::DeleteLevelIISet(LevelIISet* set) { delete set; }

void ArkwellClient::getServerDefinedFields(std::vector<QuoteSheetField>& fields) { fields = TheWebData().fields.fields(); }
void ArkwellClient::getServerDefinedFieldNames(std::vector<std::string>& names) { names = TheWebData().fields.fieldNames(); }

void ArkwellClient::ProcessSynchronizedCommitChanges(uint32_t, int32_t) {} // no calculation leaves the GUI thread, so none waits
void ArkwellClient::BuildDemoFile(const char*) {}
