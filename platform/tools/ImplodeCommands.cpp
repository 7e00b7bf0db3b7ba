#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/tools/Command.h"

namespace {

int Implode(const Arguments& args) {
    std::string text, stream;
    if (!ReadWholeFile(args[0], text)) return Fail("the file cannot be read");
    ImplodeText(text, stream, args.size() > 2 ? kImplodeText : kImplodeBinary);
    return WriteWholeFile(args[1], stream) ? 0 : Fail("the file cannot be written");
}

int Explode(const Arguments& args) {
    std::string stream, text;
    if (!ReadWholeFile(args[0], stream)) return Fail("the file cannot be read");
    if (!ExplodeText(stream, text)) return Fail("the file isn't imploded, or is damaged");
    return WriteWholeFile(args[1], text) ? 0 : Fail("the file cannot be written");
}

const Command kRows[] = {
    {"implode", "<file> <to> [text]", "compresses a table as the suite keeps it; \"text\" suits readable ones", Implode},
    {"explode", "<file> <to>", "the other way round", Explode},
};
const CommandRows s_rows(kRows);

} // namespace
