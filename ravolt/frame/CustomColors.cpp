#include "ravolt/frame/CustomColors.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/Profile.h"

#include <algorithm>

constexpr int32_t kCount = 16;
static std::string File() { return PathJoin(GetUserFolder(), "CustomColors.dat"); }

void LoadCustomColors() {
    COLORREF* colors = CColorListBox::CustomColors();
    StreamData stream;
    if (!stream.Open(File(), false)) {
        std::fill_n(colors, kCount, RGB(255, 255, 255));
        return;
    }
    stream.OpenBlock();
    const int32_t count = std::clamp(stream.GetLong(), 0, kCount);
    for (int32_t i = 0; i < count; ++i) colors[i] = COLORREF(stream.GetLong());
    stream.CloseBlock();
}

void SaveCustomColors() {
    const COLORREF* colors = CColorListBox::CustomColors();
    SaveStream(File(), "The custom colors", [&](StreamData& stream) {
        stream.OpenBlock();
        stream.PutLong(kCount);
        for (int32_t i = 0; i < kCount; ++i) stream.PutLong(int32_t(colors[i]));
        stream.CloseBlock();
    });
}
