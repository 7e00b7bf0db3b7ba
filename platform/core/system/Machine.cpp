#include "platform/core/include/Machine.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <malloc.h>
#include <unistd.h>
#if defined(__x86_64__)
#include <cpuid.h>
#endif

ProcessorIdentity IdentifyProcessor() {
    ProcessorIdentity identity;
#if defined(__x86_64__)
    unsigned a = 0, b = 0, c = 0, d = 0;
    __get_cpuid(0, &a, &b, &c, &d);
    ByteWriter vendor;
    for (const unsigned letters : {b, d, c}) vendor.U32(letters);
    identity.vendor = ByteReader(vendor.Bytes()).Text(vendor.Size());
    __get_cpuid(1, &identity.signature, &identity.brand, &c, &d);
#endif
    return identity;
}

uint16_t UserLanguageId() {
    static constexpr struct {
        std::string_view locale; // the first one that the user's begins with holds
        uint16_t id;
    } kLanguages[] = {{"en_GB", 0x809}, {"en_AU", 0xC09}, {"en_CA", 0x1009}, {"de_CH", 0x807}, {"de_AT", 0xC07},
                      {"de", 0x407},    {"fr_CA", 0xC0C}, {"fr", 0x40C},     {"es", 0xC0A},    {"it", 0x410},
                      {"nl", 0x413},    {"pt_BR", 0x416}, {"pt", 0x816},     {"ru", 0x419},    {"pl", 0x415},
                      {"sv", 0x41D},    {"ja", 0x411},    {"ko", 0x412},     {"zh_TW", 0x404}, {"zh", 0x804}};
    constexpr uint16_t kAmericanEnglish = 0x409;
    std::string locale;
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (locale.empty()) locale = Environment(variable);
    for (const auto& language : kLanguages)
        if (locale.starts_with(language.locale)) return language.id;
    return kAmericanEnglish;
}

std::vector<std::string> EnvironmentEntries() {
    std::vector<std::string> entries;
    for (char** entry = environ; entry && *entry; ++entry) entries.push_back(FromUtf8(*entry));
    return entries;
}

void ReturnFreeMemory() { malloc_trim(0); }
