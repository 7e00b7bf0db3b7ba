#include "client/refdata/RefData.h"

RefData& TheRefData() {
    static RefData data;
    return data;
}
