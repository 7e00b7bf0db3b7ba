#include "client/refdata/RefData.h"

RefData& TheRefData() {
    static RefData& data = *new RefData; // never destroyed: the session saves symbols when the process ends without closing it
    return data;
}
