// A host of the client library as small as one can be: window, message queue, globals, the data-manager library at the logon.
// Needs a suite folder with the sample tables (SampleSuite.h) and a market (MarketProcess.h).
#pragma once
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/HostSettings.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/include/Settings.h"

#include <set>

class ClientHost : public CMsgWnd {
public:
    CGlobals globals;
    std::vector<std::string> statusTexts;
    bool loggedOn = false;

    explicit ClientHost(const std::string& quoteServer) : m_quoteServer(quoteServer) {
        CreateMessageWindow("ClientHost", "");
        SetChartingDefaults(globals);
        globals.m_LogonSettings.UseZentrik = 1;
        globals.m_bMaintainZentrikConnection = 1;
        globals.m_byFeedMask = 2;
        globals.m_szProgramFolder = ProgramFolder(); // of the splits and market hours
        globals.m_hMainWnd = m_hWnd;
        globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
        pArkwellClient->SetParam(Param::Globals, &globals);
        pArkwellClient->SetMainWindow(m_hWnd);
    }
    ~ClientHost() override { Close(); }

    bool Connect() {
        return pArkwellClient->Connect_Zentrik(m_hWnd) && PumpFor(20000, [this] { return loggedOn; });
    }
    // A symbol that was never seen gives no set at first; hosts ask again.
    TRecordSet* CreateRecordSet(const char* expr, DWORD ms = 10000) {
        TRecordSet* set = nullptr;
        PumpFor(ms, [&] { return (set = pArkwellClient->CreateTRecordSet(expr)) != nullptr; });
        return set;
    }
    void Close() {
        if (std::exchange(m_closed, true)) return;
        pArkwellClient->SetParam(Param::BeginClosing);
        pArkwellClient->SetParam(Param::FinishClosing);
        if (Quillmod* manager = std::exchange(globals.m_pQuillmod, nullptr)) {
            manager->Stop();
            Quillmod::DestroyInstance(manager);
            Quillmod::Shutdown();
        }
        pArkwellClient->Shutdown();
    }

protected:
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
        case WM_OMBRISKCLIENT_WORK:
            for (int step = kInvokeLocalPackets; step <= kInvokeSnapshots; ++step)
                if (wParam == WPARAM(1) << (step - 1)) pArkwellClient->Invoke(step);
            if (wParam == 32) loggedOn = true;
            return 0;
        case WM_OMBRISKCLIENT_CONNECTION:
            if (wParam == kStatusText) statusTexts.emplace_back(reinterpret_cast<const char*>(lParam));
            if (wParam == kAskZentrikLogon) StartDataManager();
            return 0;
        case WM_QMESSAGEQUEUE:
            while (MyMessageQueueItem* item = globals.m_pMessageQueue->GetNextItem()) {
                HandleItem(item->message, item->wParam, item->lParam);
                globals.m_pMessageQueue->ReleaseItem(item);
            }
            return 0;
        default:
            if (message >= kFirstQueueMessage && message <= kLastQueueMessage) {
                HandleItem(message, wParam, lParam);
                return 0;
            }
            return CMsgWnd::WindowProc(message, wParam, lParam);
        }
    }

private:
    void HandleItem(UINT message, WPARAM code, LPARAM data) {
        if (message != WM_OMBRISKCLIENT || code == kItemTicksBegun || code == kItemTicksComplete) return; // these only tell
        ClientItem item{code, uintptr_t(data)};
        pArkwellClient->SetParam(Param::ReturnItem, &item);
    }
    void StartDataManager() {
        if (globals.m_pQuillmod || !Quillmod::Init("ClientHost", 666, "", 20050315, kStartNoDataManager | kStartNoSessions)) return;
        Quillmod* manager = Quillmod::CreateInstance("");
        ConfigureDataManager(*manager, globals);
        manager->SetStringSetting(kTextQuoteServer, m_quoteServer.c_str());
        manager->SetStringSetting(kTextLogonExtra1, kDataServerPattern);
        manager->Start("", "", 1, 0);
        globals.m_pQuillmod = manager;
        pArkwellClient->SetParam(Param::LogonSupplied, uintptr_t(1));
    }

    const std::string m_quoteServer;
    bool m_closed = false;
};
