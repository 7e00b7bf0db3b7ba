#include "platform/core/include/Base64.h"

#include <QByteArray>

std::string Base64Encode(std::string_view bytes) { return QByteArray(bytes.data(), int(bytes.size())).toBase64().toStdString(); }
