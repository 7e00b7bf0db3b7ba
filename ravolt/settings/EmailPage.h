// The account through which alerts are mailed, and a test of it. The page owns the test mail while it is on its way.
#pragma once
#include "outside/mail/Mail.h"
#include "ravolt/settings/PreferencePage.h"

#include <optional>

class CMainPropertyPage_EmailSetup : public PreferencePage {
public:
    CMainPropertyPage_EmailSetup();
    bool IsChanged() const { return m_shown != m_opening; }
    bool IsTested() const { return m_tested == m_shown; }
    [[nodiscard]] uint32_t Commit() override;

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange& dx) override;
    void OnDestroy() override;

private:
    using Fields = std::vector<std::string>; // as typed, since half a number is no fault yet

    void TrackChanges();
    void OnReset();
    void OnSendTest();
    void OnTestEnded(const MailResult& result);

    Fields m_opening, m_shown;      // empty until the page is opened
    std::optional<Fields> m_tested; // with which a test has succeeded, now or on an earlier visit
    std::unique_ptr<MailJob> m_test;
};
