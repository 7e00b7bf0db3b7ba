// The real client library over a data manager whose quotes come from the test. Symbols are never looked up, so nothing comes by itself.
#pragma once
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "ravolt/base/SessionState.h"
#include "tests/support/ScriptedQuillmod.h"

class ScriptedQuotes {
public:
    CGlobals globals;
    ScriptedQuillmod manager;

    ScriptedQuotes() {
        m_window.CreateMessageWindow("ScriptedQuotes", "");
        globals.m_LogonSettings.UseZentrik = globals.m_bMaintainZentrikConnection = 1;
        globals.m_szProgramFolder = ProgramFolder();
        globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
        globals.m_pQuillmod = &manager;
        pArkwellClient->SetParam(Param::Globals, &globals);
        pArkwellClient->Connect_Zentrik(m_window.m_hWnd);
        Session().programReady = true;
    }
    ~ScriptedQuotes() {
        pArkwellClient->SetParam(Param::BeginClosing);
        pArkwellClient->SetParam(Param::FinishClosing);
        globals.m_pQuillmod = nullptr;
        pArkwellClient->Shutdown();
        Session() = {};
    }

    // Without `tell` the sets hear of it at the next Tell. Prices have four decimals unless a base code is among the values.
    void Send(const std::string& symbol, std::map<int32_t, double> values, bool tell = true) {
        ScriptedQuillmod::Quote& quote = manager.quotes.at(symbol);
        if (quote.quote->numbers.empty())
            values.insert({{IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'o'}, {IQuote::FIELD_TRADING_DAY, 20120307}});
        quote.quote->Change(std::move(values));
        quote.Update();
        if (tell) Tell();
    }
    void Tell() { pArkwellClient->Invoke(kInvokeSnapshots); }

private:
    CMsgWnd m_window;
};
