// What one drawing tool is: its settings with the user's defaults, its pieces, their stored record, and how they follow from the user's
// points. Each file in tools/ makes its own, once; Tools.cpp has their rows.
#pragma once
#include "ravolt/drawing/LineRecord.h"
#include "ravolt/drawing/Sketch.h"

class CBrush;
class CDialog;
class CWnd;
class ToolLine;
struct ToolRow;

// What a tool's dialog and page do beyond their rows. Each of them owns one while it exists.
class ToolControls {
public:
    struct Form {
        CDialog& window;
        ToolValues& values;
        const CDataPane* pane; // null on the page; it may go once the dialog is open
        bool forSeveral;
    };
    virtual ~ToolControls() = default;
    virtual void OnInit() {}
    virtual void OnNotice(UINT /*control*/, int /*code*/) {}
    virtual CBrush* OnCtlColor(CDC&, CWnd& /*control*/) { return nullptr; }
};

class Tool {
public:
    struct Window {
        UINT number = 0;
        std::string title;
    };
    struct Shape {
        PieceSpan pieces;
        CChartLine piece; // what no setting tells
    };
    struct Description {
        Window dialog, page;
        std::vector<Shape> shapes;
        LineTraits traits;              // but for the points, which the row tells
        bool settingsMoveTimes = false; // so that a dialog's change needs the series
        LineRecord record;
        Settings settings;
    };
    template <class Values> Tool(const Values& factory, Description description)
        : Tool(std::move(description), std::make_shared<Values>(factory), [](const ToolValues& values) -> std::shared_ptr<ToolValues> {
              return std::make_shared<Values>(static_cast<const Values&>(values));
          }) {}
    virtual ~Tool() = default;

    const Description& Describe() const { return m_description; }
    virtual std::unique_ptr<ToolLine> MakeLine(const ToolRow& row) const; // blank
    virtual std::unique_ptr<ToolControls> MakeControls(const ToolControls::Form&) const { return std::make_unique<ToolControls>(); }

    virtual void Derive(Sketch&) const {}
    virtual bool CountsFromLaterPoint(const CLine&) const { return false; }
    virtual int SoundPieces(const CLine&, int read) const { return read; } // of those that a record has given

    // Between values and drawings
    enum class Giving { kAll, kChanged, kChangedButOwn };
    virtual void Take(ToolValues& values, const CLine& line) const;
    virtual bool Give(const ToolValues& values, CLine& line, Giving what) const; // true when anchors follow from a changed one

    // The user's defaults
    const ToolValues& Factory() const { return *m_factory; }
    const ToolValues& Defaults() const { return *m_defaults; }
    std::shared_ptr<ToolValues> Copy(const ToolValues& values) const { return m_copy(values); }
    void SetDefaults(const ToolValues& values);
    const ToolLine& FactoryLine(const ToolRow& row) const;
    const ToolLine& DefaultLine(const ToolRow& row) const; // new drawings are its clones
    void LoadDefaults(StreamData& stream);
    void SaveDefaults(StreamData& stream) const { Write(stream, *m_defaults); }

protected:
    virtual void Read(StreamData& stream, ToolValues& values) const { m_stored.Read(stream, &values); }
    virtual void Write(StreamData& stream, const ToolValues& values) const { m_stored.Write(stream, &values); }

private:
    using Copier = std::shared_ptr<ToolValues> (*)(const ToolValues&);
    Tool(Description description, std::shared_ptr<ToolValues> factory, Copier copy);
    std::shared_ptr<ToolLine> LineWith(const ToolRow& row, const ToolValues& values) const;

    const Description m_description;
    StoredMembers m_stored;
    const Copier m_copy;
    std::shared_ptr<const ToolValues> m_factory, m_defaults;
    mutable std::shared_ptr<ToolLine> m_factoryLine, m_defaultLine; // made when first asked for
};
