// A field with a list to drop down. The list is a list box in a window of its own that never takes the focus: keys go on to the field.
#pragma once
#include "platform/ui/controls/ListPeer.h"
#include "platform/ui/include/ListBox.h"

#include <QElapsedTimer>

class CEdit;
class ComboList;

class ComboPeer : public ControlPeer, public ItemsPeer {
public:
    explicit ComboPeer(CWnd& wnd);
    ~ComboPeer() override;

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    void MoveTo(const CRect& rect) override;
    std::string Text() const override;
    void SetText(const std::string& text) override;
    void SetFont(CFont* font) override;
    void Enabled(bool enabled) override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;

    UINT Kind() const { return style & 3; }
    bool IsEditable() const { return Kind() != CBS_DROPDOWNLIST; }
    bool IsSimple() const { return Kind() == CBS_SIMPLE; }
    bool IsOwnerDrawn() const { return style & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE); }
    int FieldHeight() const;
    void LayOut(); // the field, and the list that is always there

    ItemModel& Items() const override { return *m_items; }
    const std::shared_ptr<ItemModel>& SharedItems() const { return m_items; }
    int Current() const override; // while the list is open: what is marked there, or what was chosen when that is a heading
    void Select(int index) override;
    void Removed(int index);
    CEdit* Edit() const { return m_edit.get(); }
    CListBox* List(); // made when first asked for

    void Open();
    void Close(int chosen); // -1: given up
    bool IsOpen() const { return m_open; }
    bool TakeKey(UINT key); // true: it was for the list
    bool TypeToFind(UINT character);
    void Pressed(); // on the field or its arrow
    void PaintField(QPainter& painter);

    bool keepOpen = false;
    int droppedWidth = 0, itemHeight = 0, fieldHeight = 0, limit = 0;
    CImageList* images = nullptr;
    CPoint mouse; // as the list opened, or marked what it came to

private:
    class OutsideWatch;
    int Marked() const;
    void ShowCurrent(); // the text of the chosen entry
    void FindCurrent(); // the text may have been typed or set since the last choice
    void Choose(int index);
    void CloseBehindFocus();
    void PlaceList();

    std::shared_ptr<ItemModel> m_items = std::make_shared<ItemModel>();
    std::unique_ptr<CEdit> m_edit;
    std::unique_ptr<ComboList> m_list;
    std::unique_ptr<OutsideWatch> m_watch;
    int m_current = -1;
    bool m_open = false;
    std::string m_typed;
    QElapsedTimer m_typedAt;
};
