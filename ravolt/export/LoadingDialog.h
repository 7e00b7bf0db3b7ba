// Loads the records of an export a chunk at a time and tells how far it is. Owns the record set.
#pragma once
#include "client/include/TRecordSet.h"
#include "platform/ui/include/Dialog.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/export/ExportFileDialog.h"

class CDlgExportDataTRecContinuation : public CDialog {
public:
    static constexpr int kUnknownSymbol = -2; // a result of DoModal, beside IDOK and IDCANCEL

    CDlgExportDataTRecContinuation(const std::string& expression, bool ticks, const ExportOptions& options, CWnd* parent,
                                   ETime until = {}); // none: the newest record
    ~CDlgExportDataTRecContinuation() override;
    const TRecordSet& Loaded() const { return *m_set; }  // when it writes, and after IDOK
    std::function<bool()> m_write = [] { return true; }; // before it says that it is done; false ends it

protected:
    BOOL OnInitDialog() override;
    BOOL PreTranslateMessage(MSG& message) override;

private:
    void Ask();
    void RequestNextChunk();
    bool MayFindMore();
    void PlaceEnd();
    void Cycle();
    void Finish();
    void Tell(const std::string& line);

    const std::string m_expression;
    const bool m_ticks;
    const ExportOptions m_options;
    const ETime m_until;
    bool m_isPlaced = false; // the set's window ends where it should
    TRecordSet* m_set = nullptr;
    bool m_isConfirmed = false; // by Enter, before it is done
    int32_t m_requested = 0;
    int32_t m_oldest = kNoRecord; // that had come when older ones were asked for
    PendingExpression m_pending{[this] { Ask(); }};
};
