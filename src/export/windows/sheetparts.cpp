/*
 * Ties menus to integer preferences and translates the stored side of a text into titles and
 * alignments.
 */
#include "export/windows/sheetparts.h"

#include "export/windows/sheets.texts.h"

#include <QComboBox>

QComboBox *boundMenu(const QStringList &titles, const Pref<int> &preference)
{
    auto *menu = new QComboBox;
    menu->addItems(titles);
    preference.follow(menu, [menu](int place) { menu->setCurrentIndex(place); });
    // Only a choice by people sends this signal, so following the preference doesn't write it
    // back.
    QObject::connect(menu, &QComboBox::activated, menu, [preference](int place) { preference.set(place); });
    return menu;
}

QStringList sideTitles()
{
    return {Text::SheetTextLeft(), Text::SheetTextCentered(), Text::SheetTextRight()};
}

Qt::Alignment sideOf(const Pref<int> &preference)
{
    // Same order as sideTitles(); the preference must stay within 0 to 2.
    constexpr Qt::Alignment sides[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    return sides[preference.get()];
}
