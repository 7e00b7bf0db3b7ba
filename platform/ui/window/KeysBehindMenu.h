// Keys that were typed on behind a menu's letter while the program was busy. They still come to the menu's window, but are meant for what
// its command opens.
#pragma once
#include <QObject>

#include <memory>
#include <vector>

class QKeyEvent;

class KeysBehindMenu : public QObject {
public:
    bool Holds(const QObject& window, const QEvent& event); // true: it comes again

private:
    void HandOn();

    std::vector<std::unique_ptr<QKeyEvent>> m_held;
};
