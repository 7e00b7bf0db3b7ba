#include "tests/support/SampleSuite.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"

#include <stdexcept>

void InstallSampleSuite() {
    CRegKey key;
    const bool written = key.Create(kRegMachine, "Software\\Kvr") && key.SetDword("UseProxy", 0) == kRegOk
                         && WritePrivateProfileString("DASKEL", "FilePath", ProgramFolder() + "sample/", "daskel.ini");
    if (!written) throw std::runtime_error("The test's settings can't be written");
}
