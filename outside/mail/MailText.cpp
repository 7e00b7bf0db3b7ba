#include "outside/mail/MailText.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"

#include <random>

namespace {

constexpr size_t kLineLength = 76;

bool IsControl(char c) { return uint8_t(c) < ' ' || c == '\x7F'; }
bool IsPrintable(char c) { return c >= ' ' && c <= '~'; }

std::string Escaped(std::string_view letter) {
    std::string text;
    for (const char byte : ToUtf8(letter)) text += Format("=%02X", uint8_t(byte));
    return text;
}

// A subject that is not short and plain becomes encoded words, a line each. No character is split between two of them.
std::string SubjectLine(std::string subject) {
    constexpr size_t kWordLength = 54;
    std::ranges::replace_if(subject, IsControl, ' ');
    const std::string plain = "Subject: " + subject;
    if (plain.size() <= kLineLength && std::ranges::all_of(subject, IsPrintable) && subject.find("=?") == std::string::npos) return plain;

    std::string line = "Subject: =?UTF-8?Q?";
    size_t length = 0;
    for (std::string_view rest = subject; !rest.empty();) {
        const std::string_view letter = rest.substr(0, LetterLength(rest));
        rest.remove_prefix(letter.size());
        const char c = letter[0];
        const bool literal = IsPrintable(c) && c != '=' && c != '?' && c != '_';
        const std::string piece = c == ' ' ? "_" : literal ? std::string(letter) : Escaped(letter);
        if (length + piece.size() > kWordLength) {
            line += "?=\r\n =?UTF-8?Q?";
            length = 0;
        }
        line += piece;
        length += piece.size();
    }
    return line + "?=";
}

std::string QuotedPrintable(std::string body) {
    std::erase(body, '\r');
    if (body.ends_with('\n')) body.pop_back();
    std::string text;
    for (const std::string& line : Split(body, '\n')) {
        size_t length = 0;
        for (size_t i = 0; i < line.size();) {
            const std::string_view letter = std::string_view(line).substr(i, LetterLength(std::string_view(line).substr(i)));
            const char c = letter[0];
            const bool literal = IsPrintable(c) && c != '=' && (c != ' ' || i + 1 < line.size()); // servers may strip a last blank
            const std::string piece = literal ? std::string(letter) : Escaped(letter);
            if (length + piece.size() >= kLineLength) {
                text += "=\r\n";
                length = 0;
            }
            text += piece;
            length += piece.size();
            i += letter.size();
        }
        text += "\r\n";
    }
    return text;
}

} // namespace

std::vector<std::string> SplitRecipients(const std::string& recipients) {
    std::vector<std::string> addresses;
    for (const std::string& piece : Split(recipients, ';'))
        if (std::string address = Trim(piece); !address.empty()) addresses.push_back(std::move(address));
    return addresses;
}

std::string NewMailId() {
    std::random_device random;
    return Format("%x.%08x%08x", NowMs(), random(), random());
}

bool IsMailAddress(const std::string& address) {
    return std::ranges::none_of(address, [](char c) { return IsControl(c) || c == ' ' || c == '<' || c == '>'; });
}

std::string MailText(const MailMessage& message) {
    std::string to;
    for (const std::string& address : SplitRecipients(message.recipients)) to += (to.empty() ? "" : ",\r\n ") + ToUtf8(address);
    std::tm time{};
    UtcTime(message.time ? message.time : Now(), time);
    const size_t at = message.sender.rfind('@');
    const std::string domain = at == std::string::npos ? "localhost" : message.sender.substr(at + 1);

    const std::string lines[] = {"From: " + ToUtf8(message.sender),
                                 "To: " + to,
                                 SubjectLine(message.subject),
                                 "Date: " + FormatTime("%a, %d %b %Y %H:%M:%S +0000", time),
                                 Format("Message-ID: <%s@%s>", message.id.empty() ? NewMailId() : UrlEncode(message.id), UrlEncode(domain)),
                                 "MIME-Version: 1.0",
                                 "Content-Type: text/plain; charset=UTF-8",
                                 "Content-Transfer-Encoding: quoted-printable"};
    std::string text;
    for (const std::string& line : lines) text += line + "\r\n";
    return text + "\r\n" + QuotedPrintable(message.body);
}
