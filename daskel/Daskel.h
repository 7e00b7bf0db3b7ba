// The single objects of the data manager. Each sets its pointer when it is made and clears it when it goes, so every user tests it.
// They all live on the GUI thread.
#pragma once

class CCmdLine;
class CDDE;
class CDkAuths;
class CDkHl;
class CDkSock;
class CDkSocks;
class CDkTables;
class CMainWindow;
class CND;
class CPelmor;
class CRecDiag;
class CVesk;

inline CVesk* g_vesk = nullptr;       // the subscriptions
inline CND* g_db = nullptr;           // the issue database
inline CDkAuths* g_auths = nullptr;   // the users that may log on
inline CCmdLine* g_options = nullptr; // options, settings and the log
inline CRecDiag* g_diag = nullptr;    // counters
inline CMainWindow* g_main = nullptr;
inline CPelmor* g_receiver = nullptr;
inline CDkTables* g_tables = nullptr;
inline CDkSocks* g_socks = nullptr; // the socket server
inline CDkSock* g_link = nullptr;   // the link to the data server
inline CDkHl* g_news = nullptr;     // the link to the news server
inline CDDE* g_dde = nullptr;
