// A window made from a table of controls, run modally or on its own.
#pragma once

#include <QEventLoop>
#include <QPointer>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/Window.h"

enum class ControlKind {
    Button,  // CButton, push
    CheckBox,
    RadioButton,
    GroupBox,
    Text,  // CStatic
    TextCentered,
    Picture,  // CStatic with an icon or bitmap
    Edit,
    MultiLineEdit,
    ComboBox,   // drop-down list
    ListView,   // CListCtrl, report
    CheckList,  // CListCtrl with check boxes
    ScrollBarH,
    ScrollBarV,
    Progress,
    Custom  // exists only once a member is bound to it
};

enum ItemFlag : quint32 { ItemDisabled = 1, ItemHidden = 2, ItemSunken = 4 };

struct DialogItem {
    int id;
    ControlKind kind;
    const char* caption = "";  // UTF-8; most dialogs replace it by a language text
    quint32 flags = 0;
    QRect rect = QRect();  // most dialogs compute their layout
};

struct DialogTemplate {
    QSize size = QSize(320, 240);  // client size until the dialog lays itself out
    std::span<const DialogItem> items = {};
    const char* caption = "";
};

enum DialogResult { DialogOk = 1, DialogCancel = 2 };

class CDialog : public CWnd {
 public:
    explicit CDialog(const DialogTemplate& dialogTemplate, CWnd* parent = nullptr);
    ~CDialog() override;

    // As a child window of the parent, or as a window of its own; OnInitDialog has run when it returns. Both are shown
    // then, unless OnInitDialog called ShowWindow(false). False: it ended while it opened.
    bool CreateChild(CWnd* parent);
    bool CreateModeless(CWnd* owner);
    // Blocks the caller and the input of all other windows until EndDialog. Ending it in OnInitDialog is allowed: it
    // never shows. A dialog whose window is destroyed from outside ends with DialogCancel.
    int DoModal();
    // The parent or owner given to the constructor, while its object lives; a modal run opens above it.
    CWnd* GetGivenParent() const { return m_parent; }
    void SetGivenParent(CWnd* parent) { m_parent = parent; }
    // Ends a modal run; closes any other dialog.
    void EndDialog(int result);
    bool IsModal() const { return m_running; }
    int GetResult() const { return m_result; }
    // Runs once when a dialog that is not modal has closed; it may delete the dialog.
    void SetFinished(std::function<void(int result)> finished) { m_finished = std::move(finished); }

    // In DoDataExchange: makes `control` the window of that template item, with its caption and flags. The windows are
    // made in the order of the template when DoDataExchange is done. Ids that occur twice are bound in their order.
    void Bind(int id, CWnd& control);

    void SetItemText(int id, const QString& text);
    QString GetItemText(int id) const;
    void MoveItem(int id, const QRect& rect);
    void ShowItem(int id, bool show);
    void EnableItem(int id, bool enable);

    virtual void OnOK() { EndDialog(DialogOk); }
    virtual void OnCancel() { EndDialog(DialogCancel); }

 protected:
    virtual void DoDataExchange() {}
    virtual bool OnInitDialog() { return true; }  // true: the first control takes the focus
    // Enter and Escape press the default and the cancel command unless the key filter swallowed them.
    bool OnKeyDown(int key) override;
    bool focusNextPrevChild(bool next) override;               // by Tab
    void OnCommand(int id, int code, CWnd* control) override;  // ids 1 and 2 run OnOK and OnCancel
    void OnClose() override { OnCancel(); }
    void OnDestroyed() override;
    void OnPaint(QPainter& painter) override;         // fills the background with the colour of OnCtlColor(*this)
    virtual quint32 FrameStyle() const { return 0; }  // additional WindowStyle flags of the top-level window

 private:
    struct Item {
        const DialogItem* item;
        CWnd* bound = nullptr;
        OwnedWindow<CWnd> own;  // for items that no member is bound to
    };
    bool Open(quint32 style, CWnd* parent);
    void CreateItem(Item& entry);
    void FocusFirst();

    DialogTemplate m_template;
    QPointer<CWnd> m_parent;
    std::vector<Item> m_items;
    std::function<void(int)> m_finished;
    QEventLoop* m_loop = nullptr;
    bool m_exchanging = false;
    bool m_opening = false;
    bool m_running = false;
    bool m_ended = false;
    int m_result = 0;
};
