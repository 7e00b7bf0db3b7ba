// Opens documents by item name or file, and keeps the set of open windows as a template file. Owned by the application.
#pragma once
#include "brimlet/documents/GlimberDoc.h"
#include "brimlet/documents/TemplateFile.h"

// Knows its documents by their item names too.
class CGlimberDocTemplate : public CDocTemplate {
public:
    enum class Kind { HeadlineList, Preview };
    CGlimberDocTemplate(Kind kind, std::function<CFrameWnd*()> frame, std::function<CView*()> view);

    Kind GetKind() const { return m_kind; }
    const std::function<CView*()>& ViewMaker() const { return m_view; }
    Match MatchDocType(const std::string& itemNameOrPath, CDocument*& open) override;

private:
    Kind m_kind;
    std::function<CView*()> m_view;
};

class CGlimberDocManager : public CDocManager {
public:
    // Item names, document files and templates; a failure is told. Of a template it answers the first document.
    CDocument* OpenDocumentFile(const std::string& itemNameOrPath) override;
    // The newest such window takes it and comes forward. Null: there is none.
    CGlimberDoc* LoadIntoLast(CGlimberDocTemplate::Kind kind, const std::string& itemName);

    CGlimberDocTemplate& TemplateOf(CGlimberDocTemplate::Kind kind) const;
    std::vector<CGlimberDoc*> AllDocuments() const;
    std::vector<CGlimberDoc*> UsersDocuments() const; // without the objects of other programs

    void OpenTemplate();
    bool LoadTemplate(const std::string& path);
    bool SaveTemplate();
    void SaveTemplateAs(); // a copy
    void CloseTemplate();
    void CloseUsersWindows();
    const std::string& TemplatePath() const { return m_templatePath; }
    BOOL SaveAllModified() override;
    void KeepUnsaved();  // when nobody can be asked
    bool OfferUnsaved(); // what earlier runs have kept; true: windows were opened

private:
    CGlimberDocTemplate& TemplateFor(const std::string& itemName) const;
    CDocument* OpenItem(const std::string& itemName); // or brings the window forward that shows it already
    CGlimberDoc* OpenInNewWindow(const std::string& itemName);
    CDocument* OpenFile(const std::string& path);
    CDocument* FirstDocument() const;
    bool OpenWindows(const std::vector<TemplateWindow>& windows);
    std::vector<TemplateWindow> UsersWindows() const;
    bool WriteTemplate(const std::string& path) const;
    [[nodiscard]] bool KeepLists() const;
    void MakeCurrent(const std::string& path);

    std::string m_templatePath;
};
