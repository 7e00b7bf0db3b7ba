// What a CCursor holds.
#pragma once
#include "platform/ui/include/Pictures.h"

#include <QCursor>

struct CursorShape {
    QCursor cursor;
};
