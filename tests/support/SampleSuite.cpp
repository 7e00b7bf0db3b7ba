#include "tests/support/SampleSuite.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"

#include <stdexcept>

void InstallSampleSuite() {
    CRegKey key;
    if (!key.Create(kRegMachine, "Software\\Kvr")) throw std::runtime_error("The test's registry can't be written");
    key.SetDword("UseProxy", 0);
    WritePrivateProfileString("DASKEL", "FilePath", ProgramFolder() + "sample/", "daskel.ini");
}
