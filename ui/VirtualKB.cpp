#include "ui/VirtualKB.h"

#include "base/Messages.h"
#include "platform/Keys.h"

namespace {

constexpr int LayoutButton = 1;  // id; below all key codes in use

struct KeyPlace {
    int id;
    int row;
    int x, width;  // in half keys
    const char* plain;
    const char* shifted;
};

constexpr KeyPlace Keys[] = {
    {KeyBackquote, 0, 0, 2, "`", "~"},
    {'1', 0, 2, 2, "1", "!"},
    {'2', 0, 4, 2, "2", "@"},
    {'3', 0, 6, 2, "3", "#"},
    {'4', 0, 8, 2, "4", "$"},
    {'5', 0, 10, 2, "5", "%"},
    {'6', 0, 12, 2, "6", "^"},
    {'7', 0, 14, 2, "7", "&"},
    {'8', 0, 16, 2, "8", "*"},
    {'9', 0, 18, 2, "9", "("},
    {'0', 0, 20, 2, "0", ")"},
    {KeyMinus, 0, 22, 2, "-", "_"},
    {KeyEquals, 0, 24, 2, "=", "+"},
    {KeyBack, 0, 26, 2, "", ""},
    {'Q', 1, 1, 2, "q", "Q"},
    {'W', 1, 3, 2, "w", "W"},
    {'E', 1, 5, 2, "e", "E"},
    {'R', 1, 7, 2, "r", "R"},
    {'T', 1, 9, 2, "t", "T"},
    {'Y', 1, 11, 2, "y", "Y"},
    {'U', 1, 13, 2, "u", "U"},
    {'I', 1, 15, 2, "i", "I"},
    {'O', 1, 17, 2, "o", "O"},
    {'P', 1, 19, 2, "p", "P"},
    {KeyBracketLeft, 1, 21, 2, "[", "{"},
    {KeyBracketRight, 1, 23, 2, "]", "}"},
    {KeyBackslash, 1, 25, 3, "\\", "|"},
    {KeyCaps, 2, 0, 3, "Caps", "Caps"},
    {'A', 2, 3, 2, "a", "A"},
    {'S', 2, 5, 2, "s", "S"},
    {'D', 2, 7, 2, "d", "D"},
    {'F', 2, 9, 2, "f", "F"},
    {'G', 2, 11, 2, "g", "G"},
    {'H', 2, 13, 2, "h", "H"},
    {'J', 2, 15, 2, "j", "J"},
    {'K', 2, 17, 2, "k", "K"},
    {'L', 2, 19, 2, "l", "L"},
    {KeySemicolon, 2, 21, 2, ";", ":"},
    {KeyQuote, 2, 23, 2, "'", "\""},
    {KeyReturn, 2, 25, 3, "Enter", "Enter"},
    {KeyShift, 3, 0, 4, "Shift", "Shift"},
    {'Z', 3, 4, 2, "z", "Z"},
    {'X', 3, 6, 2, "x", "X"},
    {'C', 3, 8, 2, "c", "C"},
    {'V', 3, 10, 2, "v", "V"},
    {'B', 3, 12, 2, "b", "B"},
    {'N', 3, 14, 2, "n", "N"},
    {'M', 3, 16, 2, "m", "M"},
    {KeyComma, 3, 18, 2, ",", "<"},
    {KeyPeriod, 3, 20, 2, ".", ">"},
    {KeySlash, 3, 22, 2, "/", "?"},
    {LayoutButton, 3, 24, 4, "EN", "EN"},
    {KeySpace, 4, 6, 16, "", ""},
};
constexpr int RowCount = 5;
constexpr int HalfKeysInRow = 28;
constexpr int Gap = 2;

constexpr int BackDelay = 400;     // ms
constexpr int BackInterval = 100;  // ms

bool IsLetter(int key) {
    return key >= 'A' && key <= 'Z';
}

// An arrow against a wall's corner: "erase to the left".
QPixmap DrawBackIcon() {
    QPixmap picture(22, 14);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ToQColor(TouchStyle::Navy), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF arrow[] = {{8, 2}, {3, 7}, {8, 12}};
    painter.drawPolyline(arrow, 3);
    painter.drawLine(QPointF(3, 7), QPointF(20, 7));
    return picture;
}

}  // namespace

void CVirtualKB::OnAttach() {
    m_keys.clear();
    for (const KeyPlace& place : Keys) {
        auto key = MakeWindow<CSmallButton>();
        key->SetFontSize(std::strlen(place.plain) > 1 ? 9 : 12);
        key->setFocusPolicy(Qt::NoFocus);  // the edit would drop its selection
        const bool leftOut = place.id == KeyReturn && !m_withEnter;
        key->Create({}, leftOut ? 0u : static_cast<quint32>(WndVisible), {}, this, place.id);
        if (place.id == KeyBack) {
            key->SetIcon(DrawBackIcon(), 22, 14);
            key->SetRepeatInterval(BackInterval, BackDelay);
        }
        // The keys are laid out in one way only; there is nothing to switch to.
        if (place.id == LayoutButton) key->EnableWindow(false);
        m_keys.push_back(std::move(key));
    }
    UpdateCaptions();
}

void CVirtualKB::OnSize(int width, int height) {
    // Wide enough for a finger at the usual size; a narrower owner gets narrower keys.
    const int half = width / HalfKeysInRow;
    const int left = (width - half * HalfKeysInRow) / 2;
    const int rowHeight = height / RowCount;
    for (size_t i = 0; i < m_keys.size(); ++i) {
        const KeyPlace& place = Keys[i];
        m_keys[i]->MoveWindow(left + place.x * half + Gap / 2, place.row * rowHeight + Gap, place.width * half - Gap,
                              rowHeight - Gap);
    }
}

void CVirtualKB::OnPaint(QPainter& painter) {
    painter.fillRect(ClientRect(), ToQColor(TouchStyle::ControlBackground));
}

void CVirtualKB::UpdateCaptions() {
    for (size_t i = 0; i < m_keys.size(); ++i) {
        const bool shifted = IsLetter(Keys[i].id) ? m_shift != m_caps : m_shift;
        const QString caption = QString::fromUtf8(shifted ? Keys[i].shifted : Keys[i].plain);
        if (m_keys[i]->GetText() != caption) m_keys[i]->SetText(caption);
    }
    UpdateLatches();
}

void CVirtualKB::UpdateLatches() {
    for (auto& key : m_keys) {
        if (key->GetId() == KeyShift) key->SetLatched(m_shift);
        if (key->GetId() == KeyCaps) key->SetLatched(m_caps);
    }
}

void CVirtualKB::OnCommand(int id, int code, CWnd*) {
    if (code == CmdClicked) Type(id);
}

void CVirtualKB::Type(int key) {
    if (key == KeyShift || key == KeyCaps) {
        bool& latch = key == KeyShift ? m_shift : m_caps;
        latch = !latch;
        return UpdateCaptions();
    }
    CWnd* target = m_target.Get();
    if (!target) return;
    const bool shift = std::exchange(m_shift, false);
    if (shift) UpdateCaptions();
    const bool caps = m_caps;
    target->TakeFocus();
    TypeKey(*target, key, shift, caps);  // last: Enter may end the owner
}

LResult CVirtualKB::OnMessage(int message, WParam wParam, LParam lParam) {
    if (message != WMU_VKB_KEY) return CWnd::OnMessage(message, wParam, lParam);
    // Only the look follows the target's keys: typing them again would never end.
    const int key = static_cast<int>(wParam);
    // One at a time: a key that went up elsewhere must not stay down here.
    for (auto& button : m_keys)
        if (button->GetId() != KeyShift && button->GetId() != KeyCaps)
            button->SetLatched(button->GetId() == key && lParam != 0);
    return 0;
}
