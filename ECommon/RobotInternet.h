// Fetches one document over plain HTTP, blocking its caller. The owner sets the public members before a request.
#pragma once
#include <string>

class CRobotInternet {
public:
    enum Result { kSuccessful, kInvalidUrl, kInvalidParameter, kConnectionFailed, kTimedOut, kNotFound, kNotAuthorized, kFileError };

    std::string m_proxyScheme, m_proxyUser, m_proxyPassword; // only the scheme "basic" is known
    std::string m_user, m_password;
    std::string m_agent = "Mozilla";

    // After a failure `text` holds what had come before it.
    [[nodiscard]] bool GetUrlText(const std::string& url, std::string& text, int& result, std::string& resultText) const;
    std::string BuildRequestHeaders() const;
    static std::string ResultText(int result);

private:
    Result Fetch(const std::string& url, std::string& text) const;
};
