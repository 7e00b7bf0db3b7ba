// The services that the library offers over the market's one stream of news.
#pragma once
#include "outside/mardrel/mardrel.h"

namespace mardrel {

struct Service {
    NewsServiceRecord record;
    std::string_view onlySource; // a service that has one can't be narrowed by source or category
};

// The first is the default.
inline constexpr Service kServices[] = {
    {{1, u"Sample", "news-service"}, ""},
    {{2, u"Wire", "news-service"}, "MW"},
};

inline const Service* ServiceNamed(std::u16string_view name) {
    for (const Service& service : kServices)
        if (service.record.name == name) return &service;
    return nullptr;
}

} // namespace mardrel
