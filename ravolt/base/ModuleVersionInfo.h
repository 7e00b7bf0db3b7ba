// The product version and the date of a program or library. Without a version the numbers are 0 and the texts empty.
#pragma once
#include <array>
#include <string>

class CModuleVersionInfo {
public:
    CModuleVersionInfo(); // of the running program
    explicit CModuleVersionInfo(std::string path);

    bool IsValid() const { return m_valid; }
    int GetMajor() const { return m_product[0]; }
    int GetMinor() const { return m_product[1]; }
    int GetBuild() const { return m_product[2]; }
    int GetRevision() const { return m_product[3]; }
    std::string GetVersionText() const;  // "1.2.3.4"
    std::string GetFileDateText() const; // of the last change, in local time

private:
    std::string m_path;
    std::array<int, 4> m_product = {};
    bool m_valid = false;
};
