// The cursor over the typed records of one message.
#include "outside/tolbrin/tolbrin.h"

#include "formats/records/FlatBlock.h"

#include <algorithm>
#include <cstring>

namespace tolbrin {

struct Block {
    std::vector<uint8_t> data;
    std::vector<std::span<const uint8_t>> records;
    size_t record = 0;
    FieldCursor cursor;
    TypedField field;
    enum { Start, OnField, AtEnd } place = Start;

    // The end of a record is a place of its own, with the field id 0.
    int Step() {
        field = {};
        place = cursor.Next(field) ? OnField : AtEnd;
        if (place == AtEnd) field = {};
        return kOk;
    }
    int Enter(size_t index) {
        if (index >= records.size()) return kRefused;
        record = index;
        cursor = FieldCursor(records[index]);
        return Step();
    }
};

namespace {

const TypedField& Current(Block* block) {
    static const TypedField none;
    return block ? block->field : none;
}

int CopyFixed(Block* block, FieldType type, uint8_t* out, size_t size) {
    const TypedField& field = Current(block);
    if (field.type != type || field.data.size() < size) return kRefused;
    std::memcpy(out, field.data.data(), size);
    return kOk;
}

// A list is handed out as pointers and texts in the caller's buffer, which may begin anywhere.
size_t ListSize(const std::vector<std::string_view>& texts) {
    size_t size = alignof(char*) - 1 + (texts.size() + 1) * sizeof(char*);
    for (std::string_view text : texts) size += text.size() + 1;
    return size;
}

} // namespace

int CreateBlock(int length, Block** block) {
    if (length < 0 || !block) return kRefused;
    *block = new Block;
    return kOk;
}

int LoadBlock(Block* block, const void* data, int length) {
    if (!block || !data || length <= 0) return kRefused;
    const auto* bytes = static_cast<const uint8_t*>(data);
    *block = {};
    block->data.assign(bytes, bytes + length);
    FlatBlockReader reader(block->data);
    RecordGroup group;
    while (reader.Next(group))
        if (group.type == kTypedRecord || group.type == kProcessedRecord) block->records.push_back(group.records);
    return block->records.empty() ? kRefused : kOk;
}

void FreeBlock(Block* block) { delete block; }

int FirstField(Block* block) { return block ? block->Enter(block->record) : int(kRefused); }

int NextField(Block* block) {
    if (!block) return kRefused;
    if (block->place == Block::Start) return block->Enter(0);
    if (block->place == Block::AtEnd) return block->Enter(block->record + 1);
    return block->Step();
}

int FindField(Block* block, int id, int format) {
    if (!block || block->records.empty()) return kRefused;
    FieldCursor cursor(block->records[block->record]);
    for (TypedField field; cursor.Next(field);) {
        if (field.id != id || (format && field.type != format)) continue;
        block->cursor = cursor;
        block->field = field;
        block->place = Block::OnField;
        return kOk;
    }
    return kRefused;
}

int FieldId(Block* block) { return Current(block).id; }
int FieldFormat(Block* block) { return Current(block).type; }
int FieldSize(Block* block) {
    const TypedField& field = Current(block);
    return int(field.type == kFieldTexts ? ListSize(field.Texts()) : field.data.size());
}
int FieldChar(Block* block) { return Current(block).data.empty() ? 0 : Current(block).data[0]; }
int32_t FieldInt(Block* block) { return Current(block).Int(); }
int32_t FieldTime(Block* block) { return Current(block).Int(); }
double FieldDouble(Block* block) { return Current(block).Double(); }

// A text that is too long is cut, as the fixed fields of the callers want it.
int FieldText(Block* block, char* buffer, int* size) {
    const TypedField& field = Current(block);
    if (field.type != kFieldText || !buffer || !size || *size <= 0) return kRefused;
    const std::string_view text = field.Text().substr(0, size_t(*size) - 1);
    std::memcpy(buffer, text.data(), text.size());
    buffer[text.size()] = 0;
    *size = int(text.size());
    return kOk;
}

int FieldBinary(Block* block, void* buffer, int* size) {
    const TypedField& field = Current(block);
    if (!buffer || !size || *size < 0) return kRefused;
    const size_t room = size_t(*size);
    *size = int(field.data.size());
    if (field.data.size() > room) return kTooSmall;
    std::copy(field.data.begin(), field.data.end(), static_cast<uint8_t*>(buffer));
    return kOk;
}

const char* const* FieldList(Block* block, void* buffer, int* size) {
    const TypedField& field = Current(block);
    if (field.type != kFieldTexts || !buffer || !size) return nullptr;
    const auto texts = field.Texts();
    const size_t room = size_t(std::max(*size, 0));
    *size = int(ListSize(texts));
    if (size_t(*size) > room) return nullptr;

    size_t left = room;
    void* aligned = buffer;
    std::align(alignof(char*), sizeof(char*), aligned, left);
    auto** list = static_cast<const char**>(aligned);
    char* at = reinterpret_cast<char*>(list + texts.size() + 1);
    for (size_t i = 0; i < texts.size(); ++i) {
        list[i] = at;
        std::memcpy(at, texts[i].data(), texts[i].size());
        at += texts[i].size();
        *at++ = 0;
    }
    list[texts.size()] = nullptr;
    return list;
}

int FieldRecordId(Block* block, uint8_t out[20]) { return CopyFixed(block, kFieldRecordId, out, kRecordIdSize); }
int FieldCorrection(Block* block, uint8_t out[36]) { return CopyFixed(block, kFieldCorrection, out, kCorrectionSize); }
int FieldShortCorrection(Block* block, uint8_t out[24]) { return CopyFixed(block, kFieldShortCorrection, out, kShortCorrectionSize); }

} // namespace tolbrin
