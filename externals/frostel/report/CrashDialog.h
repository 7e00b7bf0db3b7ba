// Asks the user what happened before a crash. DoModal answers IDOK for "Send Report".
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/GdiObjects.h"

namespace frostel {

class CrashDialog : public CDialog {
public:
    struct Answers {
        std::string description, address;
        int32_t sendPageFiles = 1;
    };

    explicit CrashDialog(const std::string& title);
    const Answers& GetAnswers() const { return m_answers; }

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;

private:
    Answers m_answers;
    CFont m_headlineFont;
};

} // namespace frostel
