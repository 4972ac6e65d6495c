#include "controls/look/schemestyle.h"

#include "controls/look/appearance.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>

namespace {
// Fusion makes its lines by darkening the background.
class SchemeStyle : public QProxyStyle {
public:
    SchemeStyle()
        : QProxyStyle("Fusion")
    {
    }

    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
        QStyleHintReturn *data) const override
    {
        return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, data);
    }

    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
        const QWidget *widget) const override
    {
        const auto *item =
            element == CE_MenuItem ? qstyleoption_cast<const QStyleOptionMenuItem *>(option) : nullptr;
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
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        const bool isRound = element == PE_IndicatorRadioButton;
        const bool hasOutline =
            isRound || element == PE_IndicatorCheckBox || element == PE_PanelMenu || element == PE_FrameMenu;
        const bool showsFocus = option->state & State_HasFocus && option->state & State_KeyboardFocusChange;
        if (!hasOutline || showsFocus || !KVAppearance::singleton().useDarkMode())
            return;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(KVAppearance::singleton().buttonBorderColor());
        painter->setBrush(Qt::NoBrush);
        const QRectF outline = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
        isRound ? painter->drawEllipse(outline) : painter->drawRect(outline);
        painter->restore();
    }
};
}

void useSchemeStyle()
{
    QApplication::setStyle(new SchemeStyle);
}
