// Web addresses and a few related texts by their names, with built-in values that the installation's files replace.
#pragma once
#include <string>
#include <vector>

std::string NamedUrl(const std::string& name); // "" for an unknown one; names ending in _S hold one "%s" for the symbol
std::vector<std::string> NamedUrlValues();
void ResetNamedUrls(); // to the built-in ones, for tests

// Reads "NAME = value" lines. False when the file cannot be opened, which it tells the user when asked to.
bool LoadNamedUrls(const std::string& path, bool report);
void LoadNamedUrls(); // the user's copy in the program folder, else the delivered one

void StoreAdUrls(); // the banner addresses among them, as the list that is kept between runs

// A list of addresses that is kept between runs.
class CAdURLs {
public:
    CAdURLs(const std::string& fileName, const std::string& overridingFileName);
    void RemoveAll() { m_urls.clear(); }
    void Add(const std::string& url);
    [[nodiscard]] bool Save() const;
    void Load(); // without a file the list stays
    const std::vector<std::string>& Urls() const { return m_urls; }

private:
    std::string m_file, m_overridingFile;
    std::vector<std::string> m_urls;
};
