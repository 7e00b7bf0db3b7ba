// What opens by itself while the user is at work: it knows when a dialog may, and keeps messages until then.
#pragma once
#include "platform/ui/include/Notice.h"
#include "ravolt/frame/FramePart.h"

#include <string>
#include <vector>

class Interruptions : public FramePart {
public:
    using FramePart::FramePart;
    bool AreWelcome() const;                          // else a dialog would take the keys that are meant for something else
    enum class Refused { kNothing, kSymbol, kStudy }; // of what he has just entered
    // In a message box, which what comes meanwhile shares; equal first lines are told once.
    void TellLater(const std::string& text, Refused refused = Refused::kNothing);
    void KeepRefusal(const std::string& text) { m_keptRefusal = text; } // only for TellRefusal, as the status line has told it
    void ForgetRefusals();                                              // another symbol has been typed
    bool TellRefusal();                                                 // now, if there is one: what he does next is meant for that symbol
    void Housekeeping();                                                // each second

private:
    struct Message {
        std::string firstLine, detail;
        Refused refused;
        bool IsSymbolRefusal() const { return refused == Refused::kSymbol; }
        bool operator==(const Message&) const = default;
    };
    TypedEntry Tell();               // answers what was typed meanwhile, such as the next symbol
    std::vector<Message> m_messages; // not told yet; those with the same first line stand together
    std::string m_keptRefusal;
    bool m_telling = false;
};
