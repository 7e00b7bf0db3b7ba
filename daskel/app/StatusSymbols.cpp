#include "daskel/app/StatusSymbols.h"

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

void Publish(std::string_view symbol, std::string_view status, uint8_t baseCode, std::initializer_list<Figure> figures) {
    CLastRecType record;
    record.AddByteField(fields::Letter, 'A');
    record.AddStringField(fields::Key, symbol);
    record.AddStringField(fields::Status, status);
    record.AddByteField(fields::Unit, baseCode);
    for (const Figure& figure : figures) record.AddDoubleField(figure.field, figure.value);
    g_db->HandleTypedRecord(record.FieldArea(), kFromProgram);
}

void PublishMeasure(std::string_view symbol, int64_t value) { Publish(symbol, kMeasure, kWholeNumbers, {{fields::Last, double(value)}}); }

} // namespace

uint64_t StatusSymbols::Meter::Since(uint64_t total) {
    const uint64_t growth = total >= seen ? total - seen : total;
    seen = total;
    peak = std::max(peak, growth);
    return growth;
}

void StatusSymbols::PublishSymbolCounts() {
    if (!Options().IsInternetTcpInput()) return;
    Publish("$DKSYMCNT", kCount, kWholeNumbers,
            {{fields::Last, double(g_diag->updates)},
             {fields::Previous, double(g_vesk->CountUserSymbols(true))},
             {fields::Open, double(g_db->TotalCount())}});
    if (g_socks) Publish("$DKCONCNT", kCount, kWholeNumbers, {{fields::Last, double(g_socks->GetConnectionCount())}});
}

void StatusSymbols::PublishServerCounters() {
    constexpr int64_t kLineBitsPerSecond = 1500000, kPeriod = 60, kBitsPerByte = 8;
    if (!g_socks || (Options().internetConnection == 1 && !Options().multicast)) return;
    const IntervalCounters counters = std::exchange(g_socks->interval, {});
    const int64_t clients = g_socks->GetConnectionCount();
    PublishMeasure("$DKBYTES", counters.bytes);
    PublishMeasure("$DKBLOST", counters.bytesLost);
    PublishMeasure("$DKSTART", counters.connections);
    PublishMeasure("$DKLSENT", counters.lists);
    PublishMeasure("$DKRSENT", counters.queuedRequests);
    PublishMeasure("$DKLIVE", clients);
    // How many such clients one line could carry
    const int64_t bitsPerClient = clients ? counters.bytes / clients / kPeriod * kBitsPerByte : 0;
    PublishMeasure("$DKTONE", bitsPerClient ? kLineBitsPerSecond / bitsPerClient : 0);
}

void StatusSymbols::PublishLinkCounters() {
    if (!g_link) return;
    const FeedCounters &stream = g_link->StreamCounters(), &packets = g_link->PacketCounters();
    PublishMeasure("$DKBYTESRECV", int64_t(m_bytes.Since(stream.bytes + packets.bytes)));
    PublishMeasure("$DKSNAPSHOTS", int64_t(m_snapshots.Since(g_link->Snapshots())));
    const auto packed = double(m_packed.Since(stream.packedBytes + packets.packedBytes));
    const auto unpacked = double(m_unpacked.Since(stream.unpackedBytes + packets.unpackedBytes));
    Publish("$DKBYTESSAVED", kMeasure, kThousandths,
            {{fields::Last, unpacked > 0 ? packed / unpacked : 0}, {fields::High, unpacked}, {fields::Open, packed}});
}

void StatusSymbols::PublishLinkRates() {
    if (!g_link) return;
    const auto publish = [](std::string_view symbol, Meter& meter, uint64_t total) {
        constexpr double kKilobitsPerSecond = 4.0 / 1024; // of bytes in two seconds
        const double rate = double(meter.Since(total)) * kKilobitsPerSecond;
        Publish(symbol, kMeasure, kTenThousandths, {{fields::Last, rate}, {fields::Volume, double(meter.peak) * kKilobitsPerSecond}});
    };
    publish("$DMUDPKBPS", m_udp, g_link->PacketCounters().bytes);
    publish("$DMTCPKBPS", m_tcp, g_link->StreamCounters().bytes);
}
