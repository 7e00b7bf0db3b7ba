// A field to type into: one line, or several. Positions count bytes of the text as callers see it, with CR LF between lines.
#pragma once
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/Edit.h"

#include <QLineEdit>
#include <QPlainTextEdit>

class EditPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    std::string Text() const override;
    void SetText(const std::string& text) override;
    void StyleChanged(DWORD old) override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    UINT ColorKind() const override { return style & (ES_READONLY | WS_DISABLED) ? CTLCOLOR_STATIC : CTLCOLOR_EDIT; }

    QLineEdit* Line() const { return qobject_cast<QLineEdit*>(Widget()); }
    QPlainTextEdit* Area() const { return qobject_cast<QPlainTextEdit*>(Widget()); }
    int ToDocument(int index) const;
    int FromDocument(int position) const;
    void SetLimit(int characters);
    void InsertTyped(const QString& text); // as if typed, over the selection

    HWND spin = 0; // whose arrows step this field's number

private:
    void Changed();
    bool HasRoom(int length) const;
    bool Refuses(UINT character);
    int m_limit = 32767;
    bool m_isClicked = false; // since it has the keys
};
