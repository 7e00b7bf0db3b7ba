#include "daskel/app/StatusSymbols.h"

#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkSock.h"
#include "daskel/subscriptions/Vesk.h"
#include "formats/records/FieldIds.h"

namespace {

// The status: a count stands still, a measure moves like a trade.
constexpr std::string_view kCount = "D@@@@@", kMeasure = "F@@@@@";
constexpr uint8_t kWholeNumbers = 'e', kThousandths = 'n', kTenThousandths = 'o'; // base codes

struct Figure {
    fields::Id field;
    double value;
};

void Publish(CND& db, std::string_view symbol, std::string_view status, uint8_t baseCode, std::initializer_list<Figure> figures) {
    CLastRecType record;
    record.AddByteField(fields::Letter, 'A');
    record.AddStringField(fields::Key, symbol);
    record.AddStringField(fields::Status, status);
    record.AddByteField(fields::Unit, baseCode);
    for (const Figure& figure : figures) record.AddDoubleField(figure.field, figure.value);
    db.HandleTypedRecord(record.FieldArea(), kFromProgram);
}

void PublishMeasure(CND& db, std::string_view symbol, int64_t value) {
    Publish(db, symbol, kMeasure, kWholeNumbers, {{fields::Last, double(value)}});
}

} // namespace

uint64_t StatusSymbols::Meter::Since(uint64_t total) {
    const uint64_t growth = total >= seen ? total - seen : total;
    seen = total;
    peak = std::max(peak, growth);
    return growth;
}

void StatusSymbols::PublishSymbolCounts() {
    if (!Options().IsInternetTcpInput()) return;
    Publish(m_shell.Database(), "$DKSYMCNT", kCount, kWholeNumbers,
            {{fields::Last, double(m_shell.Counters().updates)},
             {fields::Previous, double(m_shell.Subscriptions().CountUserSymbols(true))},
             {fields::Open, double(m_shell.Database().TotalCount())}});
    if (const CDkSocks* server = m_shell.Sockets())
        Publish(m_shell.Database(), "$DKCONCNT", kCount, kWholeNumbers, {{fields::Last, double(server->GetConnectionCount())}});
}

void StatusSymbols::PublishServerCounters() {
    constexpr int64_t kLineBitsPerSecond = 1500000, kPeriod = 60, kBitsPerByte = 8;
    CDkSocks* const server = m_shell.Sockets();
    if (!server || (Options().internetConnection == 1 && !Options().multicast)) return;
    const IntervalCounters counters = std::exchange(server->interval, {});
    const int64_t clients = server->GetConnectionCount();
    PublishMeasure(m_shell.Database(), "$DKBYTES", counters.bytes);
    PublishMeasure(m_shell.Database(), "$DKBLOST", counters.bytesLost);
    PublishMeasure(m_shell.Database(), "$DKSTART", counters.connections);
    PublishMeasure(m_shell.Database(), "$DKLSENT", counters.lists);
    PublishMeasure(m_shell.Database(), "$DKRSENT", counters.queuedRequests);
    PublishMeasure(m_shell.Database(), "$DKLIVE", clients);
    // How many such clients one line could carry
    const int64_t bitsPerClient = clients ? counters.bytes / clients / kPeriod * kBitsPerByte : 0;
    PublishMeasure(m_shell.Database(), "$DKTONE", bitsPerClient ? kLineBitsPerSecond / bitsPerClient : 0);
}

void StatusSymbols::PublishLinkCounters() {
    const CDkSock* link = m_shell.Link();
    if (!link) return;
    const FeedCounters &stream = link->StreamCounters(), &packets = link->PacketCounters();
    PublishMeasure(m_shell.Database(), "$DKBYTESRECV", int64_t(m_meters.bytes.Since(stream.bytes + packets.bytes)));
    PublishMeasure(m_shell.Database(), "$DKSNAPSHOTS", int64_t(m_meters.snapshots.Since(link->Snapshots())));
    const auto packed = double(m_meters.packed.Since(stream.packedBytes + packets.packedBytes));
    const auto unpacked = double(m_meters.unpacked.Since(stream.unpackedBytes + packets.unpackedBytes));
    Publish(m_shell.Database(), "$DKBYTESSAVED", kMeasure, kThousandths,
            {{fields::Last, unpacked > 0 ? packed / unpacked : 0}, {fields::High, unpacked}, {fields::Open, packed}});
}

void StatusSymbols::PublishLinkRates() {
    const CDkSock* link = m_shell.Link();
    if (!link) return;
    const auto publish = [this](std::string_view symbol, Meter& meter, uint64_t total) {
        constexpr double kKilobitsPerSecond = 4.0 / 1024; // of bytes in two seconds
        const double rate = double(meter.Since(total)) * kKilobitsPerSecond;
        Publish(m_shell.Database(), symbol, kMeasure, kTenThousandths,
                {{fields::Last, rate}, {fields::Volume, double(meter.peak) * kKilobitsPerSecond}});
    };
    publish("$DMUDPKBPS", m_meters.udp, link->PacketCounters().bytes);
    publish("$DMTCPKBPS", m_meters.tcp, link->StreamCounters().bytes);
}
