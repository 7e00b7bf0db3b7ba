#include "quillmod/news/HeadlineRecord.h"

#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"

HeadlineRecord::HeadlineRecord(const HeadlineForm& form, std::span<const uint8_t> bytes) : form(&form) {
    namespace tail = tolbrin::headline_tail;
    const tolbrin::HeadlineLayout& layout = form.layout;
    ByteReader in(bytes.data(), bytes.size());
    const auto at = [&](size_t place) -> ByteReader& {
        in.Seek(place);
        return in;
    };
    text = at(layout.kText).Text(layout.textWidth);
    sortValue = at(layout.Tail() + tail::kTime).I32();
    symbols = at(layout.Tail() + tail::kSymbols).Text(tail::kListWidth);
    categories = at(layout.Tail() + tail::kCategories).Text(tail::kListWidth);
    services = at(layout.Tail() + tail::kServices).Text(tail::kServicesWidth);
    story = {at(layout.Tail() + tail::kKeyFirst).U16(), at(layout.Tail() + tail::kKeySecond).U32()};
    isLast = at(layout.Tail() + tail::kIsLast).I32() != 0;
    transaction = at(layout.Tail() + tail::kTransaction).I32();
    if (!form.isNewer) return;
    isChosen = at(layout.kRequestKind).I32() != tolbrin::kNewsLive;
    extra = at(layout.Tail() + tail::kExtra).Text(tail::kExtraWidth);
}
