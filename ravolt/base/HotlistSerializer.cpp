#include "ravolt/base/HotlistSerializer.h"

static const void* s_hotlistOwner = nullptr;

bool MyHotlistSerializer::TryAcquire() {
    if (!s_hotlistOwner) s_hotlistOwner = m_owner;
    return s_hotlistOwner == m_owner;
}
void MyHotlistSerializer::Release() {
    if (s_hotlistOwner == m_owner) s_hotlistOwner = nullptr;
}
