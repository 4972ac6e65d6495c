/*
 * Adapts Fusion for the whole program: it adds outlines in dark color schemes, and settles details
 * of dialogs, menus and buttons. Qt calls polish() for each widget, where scroll areas get their
 * own scroll bars, and dialogs and combo boxes get this style as an event filter. What depends on
 * a finished dialog waits for its Show event, since its buttons and their titles may not exist
 * earlier. The drawing methods let Fusion paint first and then add lines on top, except for plain
 * menu separators, which they replace.
 */
#include "controls/look/schemestyle.h"

#include "controls/look/appearance.h"
#include "controls/look/colorscroller.h"
#include "controls/look/spokenlabel.h"
#include "controls/look/typedpath.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QPainter>
#include <QProxyStyle>
#include <QPushButton>
#include <QStyleOption>

namespace {
QChar mnemonicOf(const QString &text)
{
    // "&&" stands for a visible ampersand and marks no letter. It is replaced by two spaces, not
    // removed, so that the index also fits the original text.
    const qsizetype mark = QString(text).replace("&&", "  ").indexOf('&');
    return mark < 0 || mark + 1 == text.size() ? QChar() : text[mark + 1].toLower();
}

// Gives each button without a shortcut letter the first of its letters that is free. The default button comes
// first.
void giveMnemonics(const QWidget &dialog)
{
    QList<QAbstractButton *> buttons;
    for (QPushButton *button : dialog.findChildren<QPushButton *>())
        buttons.insert(button->isDefault() ? 0 : buttons.size(), button);
    for (QCheckBox *box : dialog.findChildren<QCheckBox *>())
        buttons.append(box);
    QString taken;
    // A label's shortcut works only if it has a buddy to move the focus to. Null characters for
    // absent letters do no harm here, because only letters are looked up.
    for (const QLabel *label : dialog.findChildren<QLabel *>())
        taken += label->buddy() ? mnemonicOf(label->text()) : QChar();
    // All existing letters are collected before new ones are given out. Otherwise a button could
    // take a letter that a later one already has.
    for (const QAbstractButton *button : buttons)
        taken += mnemonicOf(button->text());
    for (QAbstractButton *button : buttons) {
        QString text = button->text();
        // With OK as the default button, followed by Cancel and Close, they get O, C and L,
        // because C is taken when Close has its turn.
        const auto free = std::find_if(text.cbegin(), text.cend(),
            [&](QChar letter) { return letter.isLetter() && !taken.contains(letter.toLower()); });
        // Buttons that have a letter keep it, so showing the dialog again doesn't change them.
        if (free == text.cend() || !mnemonicOf(text).isNull())
            continue;
        // This must come before insert(), which changes the text and so makes the iterator
        // invalid.
        taken += free->toLower();
        button->setText(text.insert(free - text.cbegin(), '&'));
    }
}

void drawOutline(QPainter &painter, const QRect &rect, double radius)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KVAppearance::singleton().buttonBorderColor());
    painter.setBrush(Qt::NoBrush);
    // Moving the edges in by half a pixel puts the line on the middle of the pixels, so it stays
    // sharp and inside the rectangle.
    painter.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.restore();
}

void outlineDarkField(QPainter &painter, const QStyleOption &field, const QRect &frame)
{
    // A field with the focus is left alone, so that the outline doesn't cover Fusion's focus
    // frame.
    if (KVAppearance::singleton().useDarkMode() && !(field.state & QStyle::State_HasFocus))
        drawOutline(painter, frame, 2);
}

// Fusion draws lines by darkening the background, which can't be seen in dark color schemes. This style also
// gives the buttons of all dialogs the same order, and shortcut letters.
class SchemeStyle : public QProxyStyle {
public:
    SchemeStyle()
        : QProxyStyle("Fusion")
    {
    }

    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
        QStyleHintReturn *data) const override
    {
        if (hint == SH_DialogButtonLayout)
            return QDialogButtonBox::GnomeLayout; // the same order as in our alerts
        if (hint == SH_Menu_Scrollable)
            return 1; // on small screens, columns beside each other would cover everything and not fit either
        if (hint == SH_FormLayoutLabelAlignment)
            return Qt::AlignRight | Qt::AlignVCenter;
        if (hint == SH_EtchDisabledText || hint == SH_DialogButtonBox_ButtonsHaveIcons)
            return 0;
        return QProxyStyle::styleHint(hint, option, widget, data);
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
        const QWidget *widget) const override
    {
        constexpr int besideTitle = 12; // otherwise a long title would touch the frame
        const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        const auto *button =
            type == CT_PushButton ? qstyleoption_cast<const QStyleOptionButton *>(option) : nullptr;
        const bool hasTitle = button && !button->text.isEmpty();
        // Only the width can grow: a title 100 pixels wide makes the button at least 124 wide, and
        // the 0 keeps Fusion's height.
        return hasTitle ? size.expandedTo({contents.width() + 2 * besideTitle, 0}) : size;
    }

    using QProxyStyle::polish;
    void polish(QWidget *widget) override
    {
        QProxyStyle::polish(widget);
        // Installing the same filter again doesn't add a second one, so a widget may be polished
        // repeatedly.
        if (qobject_cast<QDialog *>(widget) || qobject_cast<QComboBox *>(widget))
            widget->installEventFilter(this);
        if (auto *area = qobject_cast<QAbstractScrollArea *>(widget))
            useColorScrollers(area);
        if (auto *list = qobject_cast<QComboBox *>(widget))
            labelForScreenReaders(*list);
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::Show) {
            if (const auto *dialog = qobject_cast<QDialog *>(watched))
                giveMnemonics(*dialog);
            // A file dialog is a QDialog too, so it passes through both steps.
            if (const auto *dialog = qobject_cast<QFileDialog *>(watched))
                letTypedPathCount(*dialog);
            if (auto *list = qobject_cast<QComboBox *>(watched)) // it may have received its name by now
                labelForScreenReaders(*list);
        }
        return QProxyStyle::eventFilter(watched, event);
    }

    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
        const QWidget *widget) const override
    {
        const auto *item =
            element == CE_MenuItem ? qstyleoption_cast<const QStyleOptionMenuItem *>(option) : nullptr;
        // Separators with a title are left to Fusion, as the line below would omit their text.
        if (!item || item->menuItemType != QStyleOptionMenuItem::Separator || !item->text.isEmpty())
            return QProxyStyle::drawControl(element, option, painter, widget);
        constexpr int inset = 6;
        const QRect &rect = option->rect;
        painter->fillRect(rect.left() + inset, rect.center().y(), rect.width() - 2 * inset, 1,
            KVAppearance::singleton().buttonBorderColor());
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
        const QWidget *widget) const override
    {
        // Fusion goes first, because its painting would otherwise cover the outline.
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element == PE_FrameLineEdit)
            outlineDarkField(*painter, *option, option->rect);
        const bool isRound = element == PE_IndicatorRadioButton;
        const bool hasOutline =
            isRound || element == PE_IndicatorCheckBox || element == PE_PanelMenu || element == PE_FrameMenu;
        // Keyboard focus must stay visible, so no outline is drawn over it.
        const bool showsFocus = option->state & State_HasFocus && option->state & State_KeyboardFocusChange;
        if (!hasOutline || showsFocus || !KVAppearance::singleton().useDarkMode())
            return;
        // Half the height as the radius makes a circle around a radio button; the others get
        // square corners.
        drawOutline(*painter, option->rect, isRound ? option->rect.height() / 2.0 : 0);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
        const QWidget *widget) const override
    {
        QProxyStyle::drawComplexControl(control, option, painter, widget);
        // Spin boxes draw their frame as part of the complex control, so the outline for line
        // edits doesn't reach them.
        if (const auto *box = qstyleoption_cast<const QStyleOptionSpinBox *>(option); box && box->frame)
            outlineDarkField(*painter, *option, option->rect.adjusted(0, 1, 0, 0));
    }
};
}

void useSchemeStyle()
{
    // QApplication takes ownership of the style and deletes it when another one replaces it.
    QApplication::setStyle(new SchemeStyle);
}
