// A chart without a window: it draws on a picture, remembers what was invalidated and paints only that, as a window would.
#pragma once
#include "platform/ui/drawing/PixelImage.h"
#include "ravolt/base/SessionState.h"
#include "ravolt/panes/BarPane.h"
#include "tests/support/ScriptedRecords.h"

class TestChart : public ChartHost {
public:
    ScriptedSession session;
    ScriptedRecords records;
    std::vector<CRect> invalid;

    explicit TestChart(CSize size = {900, 480}, uint32_t interval = 5 * ETime::kMinute) : records(session, interval), m_size(size) {
        Session().programReady = true;
        m_bitmap.CreateCompatibleBitmap(size.cx, size.cy);
        m_dc.CreateCompatibleDC();
        m_dc.SelectObject(&m_bitmap);
        m_pHScale = std::make_unique<CHScalePane>(*this);
        m_arrCurves.push_back(std::make_unique<TRecSetCurve>(*this));
        m_arrPanes.push_back(std::make_unique<CBarPane>(*this));
        MeasureLabels();
        Layout();
    }
    ~TestChart() {
        m_arrPanes.clear();
        m_arrCurves.clear(); // its set ends before the records
        Session() = {};
    }

    CBarPane& Price() { return static_cast<CBarPane&>(*m_arrPanes[0]); }
    void Show(std::vector<ScriptedRecords::Record> bars) {
        records.Add(std::move(bars));
        GetCurve()->SetRecordSet(records.MakeSet().release(), records.GetIntervalDWord() == ETime::kTicks);
        GetCurve()->Bind();
        RefreshPanes(true);
        m_pHScale->Invalidate();
    }
    void UseFont(const char* face, int height) {
        m_lfChart = {};
        m_lfChart.lfHeight = height;
        std::snprintf(m_lfChart.lfFaceName, sizeof m_lfChart.lfFaceName, "%s", face);
        MeasureLabels();
        Layout();
    }
    void Layout() {
        const int top = m_size.cy - GetTimeScaleHeight(), right = m_size.cx - m_sizeVScale.cx - 1;
        m_pHScale->SetRect({0, top, m_size.cx, m_size.cy});
        Price().SetRect({0, 0, right, top});
        Price().GetVScale()->SetRect({right, 0, m_size.cx, top});
        SetNRecsAll();
        invalid = {All()};
    }

    CRect All() const { return {0, 0, m_size.cx, m_size.cy}; }
    void PaintAll() {
        invalid = {All()};
        PaintInvalid();
    }
    void PaintInvalid() { // until nothing is left; a paint may ask for another one
        for (int paints = 0; !invalid.empty() && paints < 5; ++paints) {
            CRgn region;
            for (const CRect& rect : std::exchange(invalid, {})) region.CombineRgn(region, CRgn(rect), CRgn::Or);
            m_dc.SelectClipRgn(&region);
            Paint(m_dc);
            m_dc.SelectClipRgn(nullptr);
            ++m_paints;
        }
    }
    void Paint(CDC& dc) {
        CFont font(m_lfChart);
        const CSelect select(dc, font);
        dc.SetTextColor(m_crText);
        dc.SetBkColor(m_crBack);
        const auto draw = [&](CPane& pane) {
            if (dc.RectVisible(pane.GetRect())) pane.Draw(dc);
        };
        draw(*m_pHScale);
        for (auto& pane : m_arrPanes) {
            draw(*pane->GetVScale());
            draw(*pane);
        }
    }
    void Spoil(const CRect& area) { m_dc.FillSolidRect(area, 0x123456); } // so that a paint that leaves something out shows
    int TakePaints() { return std::exchange(m_paints, 0); }
    COLORREF At(int x, int y) const { return m_dc.GetPixel(x, y); }
    std::vector<uint32_t> Pixels() const { return m_bitmap.Image()->pixels; }
    void SavePicture(const std::string& path) const { m_bitmap.Image()->Header().save(QString::fromStdString(path)); }

    CWnd* GetWnd() override { return nullptr; }
    void InvalidateArea(const CRect& area) override { invalid.push_back(area); }
    void OnCursorRecordChanged(int32_t record) override { Price().OnCursorRecordChanged(record); }

private:
    void MeasureLabels() {
        CFont font(m_lfChart);
        const CSelect select(m_dc, font);
        TEXTMETRIC metrics;
        m_dc.GetTextMetrics(metrics);
        m_sizeLabel = m_sizeVScale = m_dc.GetTextExtent("000000000");
        m_sizeLabel.cy -= metrics.tmInternalLeading + std::max(metrics.tmDescent - 2, 0);
    }
    CSize m_size;
    CBitmap m_bitmap;
    CDC m_dc;
    int m_paints = 0;
};
