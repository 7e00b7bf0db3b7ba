// The main frame without any service, ready by decree, and windows that only listen.
#pragma once
#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"

class ListeningView : public CQView {
public:
    ChildWindowKind GetKind() const override { return kind; }
    bool FollowExpression(const std::string& text) override { return expression = text, true; }
    ExprLink Link() const override { return link; }
    std::string Interval() const override { return IntervalPart(expression); }
    void SaveState(StreamData& stream) const override { stream.PutString(expression); }
    bool LoadState(StreamData& stream) override {
        expression = stream.GetString();
        if (!expression.empty()) Frame().ShowExpressionInToolbar(expression);
        return true;
    }
    void OnDraw(CDC&) override {}
    void OnChar(UINT character, UINT, UINT) override { Frame().ForwardKeyToToolbar(character); }
    BOOL OnHelpInfo(HELPINFO&) override { return ++helpCalls; }
    ChildWindowKind kind = kChartWindow;
    ExprLink link{kLinkAlways, kLinkAlways};
    std::string expression; // what it was told to show, and its state in workspaces
    int helpCalls = 0;
};

class QuietFrame {
public:
    RavoltApp app;
    std::vector<std::string> boxes; // message boxes that came up; they are cancelled
    CMainFrame* frame = nullptr;

    QuietFrame() {
        Globals().m_pMessageQueue = std::make_shared<MyMessageQueue>();
        Globals().m_szProgramFolder = ProgramFolder();
        Session().programReady = true;
        SetMessageBoxHook([this](const std::string& text, UINT, int& answer) {
            boxes.push_back(text);
            answer = IDCANCEL;
            return true;
        });
        app.RegisterWindowKind({kChartWindow, kChartResource, MakeDoc<CDocument>(), MakeView<ListeningView>()});
        app.m_pMainWnd = frame = new CMainFrame; // belongs to its window
        frame->LoadFrame(kMainFrameResource, WS_OVERLAPPEDWINDOW);
        frame->MoveWindow(0, 0, 1280, 800);
        frame->ShowWindow(SW_SHOW);
    }
    ~QuietFrame() {
        app.m_pMainWnd = nullptr;
        frame->DestroyWindow();
        SetMessageBoxHook({});
        Session() = {};
        Prefs() = {};
    }
    void Command(UINT id) { frame->SendMessage(WM_COMMAND, id); }
    ListeningView& Open() {
        CDocument* document = OpenWindowOfKind(kChartWindow);
        return static_cast<ListeningView&>(*document->Views().front());
    }
    // Topmost first
    std::vector<std::string> Shown() const {
        std::vector<std::string> texts;
        for (CView* view : Frame().ChildViews()) texts.push_back(static_cast<ListeningView*>(view)->expression);
        return texts;
    }
};
