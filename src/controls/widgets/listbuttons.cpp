#include "controls/widgets/listbuttons.h"

#include "controls/widgets/colorbutton.h"

#include <QAbstractItemView>
#include <QAction>

QList<QWidget *> addAndRemoveButtons(QAbstractItemView *list, const ListButton &add, const ListButton &remove)
{
    auto *plus = new KVColorButton("ToolbarButtonPlus", add.name());
    QObject::connect(plus, &KVColorButton::clicked, list, add.run);
    auto *removal = new QAction(remove.name(), list);
    removal->setShortcut(QKeySequence::Delete);
    removal->setShortcutContext(Qt::WidgetShortcut);
    list->addAction(removal);
    QObject::connect(removal, &QAction::triggered, list, remove.run);
    auto *minus = new KVColorButton("Minus", remove.name());
    QObject::connect(minus, &KVColorButton::clicked, removal, &QAction::trigger);

    const auto enable = [=] {
        const bool isAny = list->selectionModel()->hasSelection();
        removal->setEnabled(isAny);
        minus->setEnabled(isAny);
    };
    QObject::connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, minus, enable);
    enable();
    return {plus, minus};
}
