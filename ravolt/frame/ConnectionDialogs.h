// The small windows around connecting, logging on and the Daskel program.
#pragma once
#include "ravolt/base/FoldingDialog.h"
#include "ravolt/base/TypedAhead.h"

struct FileSyncEntry;

// "Please stand by", with dots that count the seconds.
class DlgModelessMsg : public CDialog {
public:
    explicit DlgModelessMsg(CWnd* parent, const std::string& text = "\nPlease stand by . . .");

protected:
    BOOL OnInitDialog() override;
    void OnCancel() override {} // the connection decides when it goes

private:
    std::string m_text;
    int m_dots = 0;
};

// Lists the files that the client library fetches after the first Arkwell logon. Deletes itself.
class CDlgModelessSynchronizingArkwellFiles : public CDialog {
public:
    explicit CDlgModelessSynchronizingArkwellFiles(CWnd* parent);
    static std::string Describe(const FileSyncEntry* table); // a line for each file

protected:
    BOOL OnInitDialog() override;
    void OnCancel() override { DestroyWindow(); }
    void PostNcDestroy() override { delete this; }

private:
    void ShowFiles();
    void GoOnWithoutTheRest();
};

// Ends with IDYES, IDNO, IDOK when the program is back or answers again by itself, or kUnanswered when nobody is there.
class CDlgRestartDataManager : public CDialog {
public:
    static constexpr int kUnanswered = 100;
    enum Reason { Closed, Crashed, Hangs };
    CDlgRestartDataManager(Reason reason, CWnd* parent);

protected:
    BOOL PreTranslateMessage(MSG& message) override { return m_typedAhead.Takes(message) || CDialog::PreTranslateMessage(message); }
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;

private:
    TypedAhead m_typedAhead;
};

class CDlgCloseDmOnShutdown : public CFoldingDialog { // ends with IDYES, IDNO or IDCANCEL; then the switches keep their values
public:
    explicit CDlgCloseDmOnShutdown(bool servesOthers, CWnd* parent = nullptr);
    int32_t m_alsoClose = 1, m_askAgain = 1;

protected:
    UINT FirstButton() const override;

private:
    void Answer(UINT button);
    const bool m_servesOthers;
};

class CDlgDualFeedAwareForcedLogoff : public CDialog {
public:
    explicit CDlgDualFeedAwareForcedLogoff(const std::string& notice, CWnd* parent = nullptr);
    std::string m_notice;
};
