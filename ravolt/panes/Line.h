// A drawing tool's object on a chart: pieces between two anchors each. Anchors are times and prices, so a drawing stays on its bars.
#pragma once
#include "ECommon/ETime.h"
#include "platform/core/include/Geometry.h"

#include <memory>
#include <string>
#include <vector>

class CDataPane;
class CDC;
class CHitTesterEllipse;
class StreamData;

struct CCharPoint {
    ETime tm; // 0: not set
    double pr = 0;
    bool FromPoint(const CDataPane& pane, CPoint point); // snaps to prices while the magnet is on; false without data
};

struct CChartLine {
    enum Kind {
        kSegment = 0,
        kRay = 1,
        kExtended = 2,
        kLevel = 3,
        kBox = 4,
        kTimeLine = 7,
        kEllipse = 8,
        kHalfEllipse = 9,
        kLabelledLevel = 10
    };
    enum Flag : uint32_t {
        kVisible = 1,
        kPercentLabel = 2,
        kPriceLabel = 4,
        kOtherSide = 8,
        kUnplaceable = 0x10,
        kSelected = 0x20,
        kPlainNumber = 0x40,
        kMinimized = 0x80,
        kShort = 0x100,
        kAlertLevel = 0x200,
        kThicker = 0x400,
        kNoHandles = 0x800
    };
    int32_t kind = kSegment;
    uint32_t flags = 0;
    int32_t width = 1;
    COLORREF color = 0;
    CCharPoint anchor1, anchor2;
    int32_t x1 = -1, y1 = -1, x2 = -1, y2 = -1; // pixels, after layout
    CPoint handle1, handle2;                    // of the anchors themselves
    double percent = 0, factor = 0;
    double number = 0; // not saved
    int32_t penStyle = 0;

    bool HitTest(CPoint point) const;
    void Constrain(const CDataPane& pane, unsigned mode); // the Shift key: level, upright or at 45 degrees
};

class CLine {
public:
    enum Mode : uint32_t { kFirstAnchor = 1, kWhole = 2, kCancelled = 0x8000 }; // of a drag; neither bit: the second anchor

    CLine() = default;
    virtual ~CLine() = default;
    CLine(const CLine&) = delete;
    CLine& operator=(const CLine&) = delete;

    virtual void Select(bool selected);
    virtual void Draw(CDC& dc, const CDataPane& pane) = 0;
    virtual void OnCancel(CDataPane&) {}
    virtual void BeginDrag(const CDataPane& pane, CPoint point, UINT flags) = 0;
    virtual void Drag(CDataPane& pane, CPoint point, UINT flags) = 0;
    virtual bool EndDrag(CDataPane& pane, CPoint point, UINT flags, bool onButtonUp) = 0;                 // true: complete
    virtual int EditPropertiesAll(CDataPane& pane, bool relayout, const std::vector<CLine*>& others) = 0; // 1 OK, 2 cancelled, 1140 delete
    int EditProperties(CDataPane& pane, bool relayout) { return EditPropertiesAll(pane, relayout, {}); }
    virtual void Save(StreamData& stream) const = 0; // the tool, then a block
    virtual void Load(StreamData& stream) = 0;       // the block
    virtual bool HasLength(int piece) const = 0;
    virtual std::unique_ptr<CLine> Clone() const = 0;
    virtual void GetDescription(std::string& text, const CDataPane* pane) const = 0;
    virtual bool OnArrowKey(CDataPane&, UINT /*key*/) { return false; }

    // Services for the tools
    void CreateLines(int count);
    void CopyLines(const CLine& other);
    void CalcPoints(const CDataPane& pane, bool noExtend); // anchors to pixels
    void DrawSegments(CDC& dc, const CDataPane& pane);
    int HitTestSegments(CPoint point, const CHitTesterEllipse* tester) const; // -1: none
    void InvalidateExtent(CDataPane& pane) const;
    void MoveAll(const CDataPane& pane, CPoint point);
    void NudgeAll(const CDataPane& pane, int bars, int steps);
    void OrderAnchorsByTime(int piece);
    void SetWidthAll(int width);
    void SetColorAll(COLORREF color);
    void SetPenStyleAll(int style);
    void SetMinimized(bool minimized);
    bool IsMinimized() const;
    void SaveBase(StreamData& stream) const;
    void LoadBase(StreamData& stream, int* count = nullptr);
    int GetToolType() const; // rays and extended lines have types of their own
    void GetToolName(std::string& name) const;

    int32_t m_nType = 0; // the tool's command
    uint32_t m_nMode = 0;
    std::vector<CChartLine> m_Lines;
    int32_t m_nMoveIndex = 0; // of the last step of a move
    double m_dMovePrice = 0;
};

// Tool classes announce themselves, as studies do.
class LineMaker {
public:
    using Make = std::unique_ptr<CLine> (*)(CDataPane* pane, CPoint point);
    LineMaker(UINT tool, Make make);
};
constexpr CPoint kNoPoint{-1, -1};                                                      // a line that is being loaded
std::unique_ptr<CLine> CreateLine(CDataPane* pane, UINT tool, CPoint point = kNoPoint); // null: nobody knows the tool
