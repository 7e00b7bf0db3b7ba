#include "externals/frostel/report/Reporter.h"

#include "externals/frostel/crypt/CryptedReport.h"
#include "externals/frostel/report/Channels.h"
#include "externals/frostel/report/CrashDialog.h"
#include "externals/frostel/report/RegistryExport.h"
#include "externals/frostel/report/UploadProgressDialog.h"
#include "externals/statlib/Folders.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace frostel {

using namespace statlib;

static void UploadJob(const std::string& archive, const std::string& url, UploadStatusCallback& callback) {
    const CryptResult report = EncryptReportFile(archive);
    if (report) {
        HttpReportUploader(report.bytes, callback).Upload(url);
        return;
    }
    callback.OnError(report.error);
    callback.OnFinished();
}

Reporter::Reporter(MonitorSettings settings) : m_settings(std::move(settings)) { m_logs.JoinInternalLog(); }

ReportResult Reporter::ReportCrash(SessionState state, const std::vector<std::string>& registryKeys) {
    const CSharedMemory open(kOpenCrashReport, 1);
    CHeldFile marker;
    marker.TakeOver();
    const bool delivered = CrashReport(state, registryKeys);
    state.report = delivered ? ReportState::Sent : ReportState::KeptForNextStart;
    MonitorSessionEnd(m_settings, state, m_logs, marker);
    return delivered ? kReportDone : kReportFailed;
}

bool Reporter::CrashReport(SessionState& state, const std::vector<std::string>& registryKeys) {
    for (const std::string& key : registryKeys) ExportRegistryKey(m_settings.workingFolder + "registry.reg", key);

    std::string description = ReadTextFile(m_settings.descriptionFile).value_or("Crash Report");
    bool sendPageFiles = false;
    if (m_settings.guiAllowed) {
        if (!HasDisplay()) {
            TellFailure(m_settings.hostModuleName + " has crashed. Its report is kept for the next start on a desktop.", false);
            return false;
        }
        CrashDialog dialog(m_settings.reportTitle);
        if (dialog.DoModal() != IDOK) return false;
        const CrashDialog::Answers& answers = dialog.GetAnswers();
        description = answers.description + (answers.address.empty() ? "" : "\nmailto:" + answers.address);
        sendPageFiles = answers.sendPageFiles;
    }
    m_logs.WriteLogRecord(m_logs.DefineLogFile("userdesc", kPlainText | kFlushed), {.message = To16(description)});
    if (!sendPageFiles) RemovePageFiles();

    const std::optional<std::string> archive = Pack({m_settings.workingFolder}, m_settings.guiAllowed);
    if (!archive) return false;
    state.archiveMade = true;
    state.folderArchived = true;
    return DeliverReport(*archive, description, false);
}

void Reporter::RemovePageFiles() {
    for (const ListedFile& file : FileList(m_settings.workingFolder)) {
        if (!TransformText(kTrim | kLower, file.path).ends_with(".pg")) continue;
        if (const int error = DeleteFile(file.path))
            m_logs.WriteInternal(Format("Page file %s delete failed. Last err: %x", file.path, error));
    }
}

ReportResult Reporter::CheckEarlierSessions() {
    const bool asks = m_settings.AnyChannelEnabled() && !IsSilent(true);
    if (asks && !HasDisplay()) return kReportDone; // they stay for a start that can ask

    // Two programs may start at once; the second finds that the first has taken them.
    CMutex packing("frostel earlier sessions");
    packing.Lock();
    const std::vector<std::string> sessions = FindIncorrectSessions(m_settings);
    const std::optional<std::string> archive = sessions.empty() ? std::nullopt : Pack(sessions, asks);
    if (archive)
        for (const std::string& folder : sessions) DeleteFolderTree(folder);
    packing.Unlock();
    if (!archive) return sessions.empty() ? kReportDone : kReportFailed;

    constexpr char kQuestion[] =
        "One or more sessions of the application was terminated incorrectly.\nDo you wish to send a crash log to the developers?";
    if (!asks || AfxMessageBox(kQuestion, MB_YESNO | MB_ICONQUESTION, m_settings.reportTitle + " found incorrect sessions.") == IDYES)
        DeliverReport(*archive, m_settings.reportTitle + " Logs and Dumps", true);
    return kArchiveMade;
}

ReportResult Reporter::AskAboutAssertion(const std::string& message) {
    // Ignore is the default, as somebody may be typing when the box comes up.
    switch (AfxMessageBox(TrimText(message), MB_ABORTRETRYIGNORE | MB_ICONHAND | MB_DEFBUTTON3, "Assertion Failed")) {
    case IDABORT: return kAbortChosen;
    case IDRETRY: return kRetryChosen;
    default: return kReportDone;
    }
}

std::optional<std::string> Reporter::Pack(const std::vector<std::string>& folders, bool mayShow) {
    std::optional<std::string> archive = WriteReportArchive(m_settings, folders);
    if (!archive)
        TellFailure(Format("The report cannot be written to %s. Is the disk full?\nIt is kept for the next start.",
                           FromUtf8(NativePath(m_settings.sentFolder))),
                    mayShow);
    return archive;
}

bool Reporter::DeliverReport(const std::string& archive, const std::string& text, bool afterRestart) {
    bool delivered = true;
    const auto note = [&](const std::optional<std::string>& failure) {
        if (!failure) return;
        delivered = false;
        TellFailure(*failure, !IsSilent(afterRestart));
    };
    if (m_settings.MailEnabled())
        note(SendReportMail(m_settings.mailAddress, m_settings.mailSubject, text, archive, "Report Archive" + m_settings.attachExtension));
    if (m_settings.FtpEnabled())
        note(FtpUpload({m_settings.ftpServer, m_settings.ftpLogin, m_settings.ftpPassword, m_settings.ftpFolder}, archive));
    if (m_settings.HttpEnabled() && !Upload(archive, afterRestart)) delivered = false;
    return delivered;
}

bool Reporter::Upload(const std::string& archive, bool afterRestart) {
    const auto job = [&](UploadStatusCallback& callback) { UploadJob(archive, m_settings.uploadUrl, callback); };
    StatusCallbackStub outcome;
    if (IsSilent(afterRestart))
        job(outcome);
    else
        outcome = UploadProgressDialog(afterRestart, job).Run();
    m_logs.WriteInternal("upload: " + outcome.text);
    return outcome.success;
}

void Reporter::TellFailure(const std::string& text, bool mayShow) {
    m_logs.WriteInternal(text);
    if (mayShow)
        AfxMessageBox(text, MB_ICONEXCLAMATION, m_settings.reportTitle);
    else
        PrintToStandardError(ToUtf8(text) + "\n");
}

} // namespace frostel
