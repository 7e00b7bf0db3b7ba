#include "ravolt/base/ModuleVersionInfo.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

CModuleVersionInfo::CModuleVersionInfo() : CModuleVersionInfo(ProgramPath()) {}

CModuleVersionInfo::CModuleVersionInfo(std::string path) : m_path(std::move(path)) {
    VersionDetails version;
    m_valid = VersionInfo(m_path, version);
    if (m_valid) m_product = std::to_array(version.product);
}

std::string CModuleVersionInfo::GetVersionText() const {
    return m_valid ? Format("%d.%d.%d.%d", GetMajor(), GetMinor(), GetBuild(), GetRevision()) : "";
}

std::string CModuleVersionInfo::GetFileDateText() const {
    FileStatusInfo status;
    std::tm local;
    return m_valid && FileStatus(m_path, status) && LocalTime(status.write, local) ? FormatTime("%#m/%#d/%Y %#I:%M:%S %p", local) : "";
}
