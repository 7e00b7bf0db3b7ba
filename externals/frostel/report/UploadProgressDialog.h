// Shows an upload that runs on another thread, and then how it ended.
#pragma once
#include "externals/statlib/HttpReportUploader.h"
#include "externals/statlib/JobThread.h"
#include "platform/ui/include/Dialog.h"

namespace frostel {

class UploadProgressDialog : public CDialog, private statlib::UploadStatusCallback {
public:
    using Upload = std::function<void(statlib::UploadStatusCallback& callback)>;

    UploadProgressDialog(bool afterRestart, Upload upload);
    statlib::StatusCallbackStub Run(); // until the user has closed it; answers how the upload ended

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    enum class State { Uploading, Succeeded, Cancelling, Failed, Finished };
    enum class Event { Success, Cancel, Error, End };

    // On the uploading thread.
    bool IsCancelled() override;
    void OnProgress(uint32_t done, uint32_t total) override;
    void OnError(const std::string& text) override;
    void OnSuccess() override;
    void OnFinished() override;

    void Handle(Event event);
    void ConfirmCancel();
    void ShowSuccess();
    void ShowError();
    void ShowFinalView(const std::string& text, const char* icon);
    void Close();
    void ShowProgress(uint32_t done, uint32_t total);

    const bool m_afterRestart;
    const Upload m_upload;
    std::unique_ptr<statlib::JobThread> m_httpAgentThread;
    statlib::StatusCallbackStub m_outcome;
    State m_state = State::Uploading;
    std::mutex m_asking; // the upload waits while the user decides whether to cancel it
    std::atomic<bool> m_cancelled = false;
};

} // namespace frostel
