// One update on its way to the socket clients. A form is built when the first client needs it, and is good until the next update.
#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>

struct ChainValues;
using Bytes = std::span<const uint8_t>;

// What a client must be entitled to.
struct RecordRights {
    bool open = false;           // no test at all
    bool byServices = false;     // the service list decides, not the exchange's place
    bool optionServices = false; // the option bits of the letters M and B count
    char serviceLetter = 0;
    int exchangeArgument = -1;
    int symbolKind = -1;
    std::span<const uint32_t> services;
};

class OutputForms {
public:
    enum Form {
        Main,  // a flat block that every client reads
        Typed, // a flat block of a typed record, for clients with options
        Extras // a short record, which goes without a head
    };
    enum DeliveryFlags : uint32_t {
        OncePerUpdate = 1,
        QueueAsData = 2,
        AlwaysQueue = 4,
        NeverQueue = 8,
        NewsServersOnly = 0x10,
        Traded = 0x40
    };
    using Builder = std::function<Bytes(Form)>;

    explicit OutputForms(Builder build) : m_build(std::move(build)) {}
    explicit OutputForms(Bytes onlyForm) : m_forms{onlyForm, Bytes(), Bytes()} {}

    Bytes Get(Form form) { // empty when the update has no such form
        if (!m_forms[form]) m_forms[form] = m_build(form);
        return *m_forms[form];
    }

    std::string_view label; // the symbol to ask for again when a client could not take the update
    uint32_t deliveryFlags = OncePerUpdate;
    RecordRights rights;
    char recordLetter = 0;              // indices and funds go typed only to clients with their own option bit
    const ChainValues* chain = nullptr; // set while the update goes to the clients of filtered chains

private:
    Builder m_build;
    std::array<std::optional<Bytes>, 3> m_forms;
};
