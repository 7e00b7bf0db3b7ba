// Documents, their views, and the templates that open them together with a frame.
#pragma once
#include "platform/ui/include/DragDrop.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/Printing.h"

class CDocTemplate;

class CDocument : public CCmdTarget {
public:
    CDocument();
    ~CDocument() override;
    virtual BOOL OnNewDocument();
    virtual BOOL OnOpenDocument(const std::string& path); // any text; never made a file path by the layer
    virtual BOOL OnSaveDocument(const std::string& path);
    virtual void OnCloseDocument(); // takes the frames down, then deletes the document
    virtual void DeleteContents() {}
    virtual void SetPathName(const std::string& path, BOOL addToRecent = TRUE);
    const std::string& GetPathName() const { return m_path; }
    virtual void SetTitle(const std::string& title);
    const std::string& GetTitle() const { return m_title; }
    virtual void SetModifiedFlag(BOOL modified = TRUE) { m_modified = modified; }
    virtual BOOL IsModified() { return m_modified; }
    virtual BOOL SaveModified(); // asks; FALSE: stay open
    virtual BOOL CanCloseFrame(CFrameWnd* frame);
    const std::vector<CView*>& Views() const { return m_views; }
    void AddView(CView* view);
    void RemoveView(CView* view);
    virtual void OnChangedViewList();
    void UpdateAllViews(CView* sender, LPARAM hint = 0, void* object = nullptr); // the object may be written to
    void UpdateFrameCounts();
    CDocTemplate* GetDocTemplate() const { return m_template; }
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    BOOL m_bAutoDelete = TRUE; // with its last view

private:
    friend class CDocTemplate;
    std::string m_path, m_title;
    BOOL m_modified = FALSE;
    std::vector<CView*> m_views;
    CDocTemplate* m_template = nullptr;
};

class CView : public CWnd {
public:
    CView();
    ~CView() override;
    CDocument* GetDocument() const { return m_document; }

    virtual void OnInitialUpdate();
    virtual void OnUpdate(CView* sender, LPARAM hint, void* object);
    virtual void OnActivateView(BOOL activate, CView* active, CView* inactive);
    virtual void OnDraw(CDC& dc) = 0;
    virtual void OnPrepareDC(CDC& dc, CPrintInfo* info = nullptr);

    virtual BOOL OnPreparePrinting(CPrintInfo& info);
    virtual void OnBeginPrinting(CDC& dc, CPrintInfo& info);
    virtual void OnPrint(CDC& dc, CPrintInfo& info); // each page; the base draws the view
    virtual void OnEndPrinting(CDC& dc, CPrintInfo& info);
    virtual void OnEndPrintPreview(CDC& dc, CPrintInfo& info, CPoint point);
    BOOL DoPreparePrinting(CPrintInfo& info); // shows the dialog; FALSE: cancelled
    void OnFilePrint();                       // 57607
    void OnFilePrintPreview();                // 57609

    // Something is dragged over the view (see COleDropTarget)
    virtual DROPEFFECT OnDragEnter(CDataObject& data, DWORD keys, CPoint point);
    virtual DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point);
    virtual void OnDragLeave() {}
    virtual BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point);

    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnDestroy() override;
    void OnPaint() override; // prepares the context and calls OnDraw
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    void PostNcDestroy() override; // deletes the object

private:
    friend class CDocument;
    CDocument* m_document = nullptr;
};

// What is to be made while a frame is created.
struct CCreateContext {
    std::function<CView*()> makeView;
    CDocument* document = nullptr;
    CDocTemplate* docTemplate = nullptr;
    CFrameWnd* currentFrame = nullptr;
};
template <class D> std::function<CDocument*()> MakeDoc() {
    return [] { return new D; };
}
template <class F> std::function<CFrameWnd*()> MakeFrame() {
    return [] { return new F; };
}
template <class V> std::function<CView*()> MakeView() {
    return [] { return new V; };
}

class CDocTemplate : public CCmdTarget {
public:
    enum Text { WindowTitle, DocName, FileNewName, FilterName, FilterExt, RegFileTypeId, RegFileTypeName };
    CDocTemplate(UINT resource, std::function<CDocument*()> doc, std::function<CFrameWnd*()> frame, std::function<CView*()> view);
    ~CDocTemplate() override;
    // Null: a new document. Else the text goes to OnOpenDocument and SetPathName as it is. Null when the document refused.
    virtual CDocument* OpenDocumentFile(const char* text, BOOL visible = TRUE);
    bool GetDocString(std::string& out, Text which) const; // of the string with the resource's number
    const std::vector<CDocument*>& Documents() const { return m_documents; }
    CDocument* CreateNewDocument(); // without a frame
    CFrameWnd* CreateNewFrame(CDocument* document, CFrameWnd* other = nullptr);
    UINT Resource() const { return m_resource; }
    enum Match { NoMatch = 0, MaybeForeign = 1, MaybeNative = 2, YesForeign = 3, YesNative = 4, AlreadyOpen = 5 };
    virtual Match MatchDocType(const std::string& path, CDocument*& open);
    void CloseAllDocuments(BOOL endSession = FALSE);

private:
    friend class CDocument;
    UINT m_resource;
    std::function<CDocument*()> m_makeDoc;
    std::function<CFrameWnd*()> m_makeFrame;
    std::function<CView*()> m_makeView;
    std::vector<CDocument*> m_documents;
    int m_untitled = 0;
};
using CMultiDocTemplate = CDocTemplate;

class CDocManager {
public:
    virtual ~CDocManager() = default;
    void AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate);
    const std::vector<std::unique_ptr<CDocTemplate>>& Templates() const { return m_templates; } // in the order of registration
    virtual CDocument* OpenDocumentFile(const std::string& text);                               // by the best match
    int GetOpenDocumentCount() const;
    virtual BOOL SaveAllModified();
    void CloseAllDocuments(BOOL endSession = FALSE);

private:
    std::vector<std::unique_ptr<CDocTemplate>> m_templates;
};
