// Which data manager serves an operator.
#pragma once
#include "ECommon/Globals.h"

// Another logon has another data manager, and the old one took its sets along. They are forgotten here, before anybody touches them.
// Answers the manager that still serves the others; null when there is none.
template <class... Sets> Quillmod* ServingManager(Quillmod*& manager, Sets*&... sets) {
    if (manager != Globals().m_pQuillmod) {
        manager = nullptr;
        ((sets = nullptr), ...);
    }
    return manager;
}
