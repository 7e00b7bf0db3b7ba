// A message that may open just as the user goes on typing. The Enter behind his letters doesn't close it unread.
#pragma once
#include <string>

struct TypedEntry {
    std::string text;
    bool isEntered = false; // else he is still at it
    bool isRead = false;    // he has only closed the message, and is where he was
};

void ShowNotice(const std::string& text, const std::string& caption = "");
// Answers the next one, as far as he has typed it there. A click on a window below closes the message, and counts there.
TypedEntry ShowUnknownEntry(const std::string& text);
void TypeOn(const TypedEntry& entry);      // into the window that has the keys behind the message
void ShowRefusal(const std::string& text); // of what he has just entered: a lone Enter closes it sooner
