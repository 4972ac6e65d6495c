/*
 * Ties buttons to actions. Removing goes through one QAction, triggered by both the Delete key and
 * the button, so disabling it without a selection turns off both.
 */
#include "controls/widgets/listbuttons.h"

#include "controls/widgets/colorbutton.h"

#include <QAbstractItemView>
#include <QAction>

KVColorButton *buttonFor(QAction *command, const QString &image)
{
    auto *button = new KVColorButton(image, command->text());
    QObject::connect(button, &KVColorButton::clicked, command, &QAction::trigger);
    const auto follow = [=] { button->setEnabled(command->isEnabled()); };
    QObject::connect(command, &QAction::changed, button, follow);
    // Sets the state at the start, before the action first reports a change.
    follow();
    return button;
}

QList<QWidget *> addAndRemoveButtons(QAbstractItemView *list, const ListButton &add, const ListButton &remove)
{
    auto *plus = new KVColorButton("ToolbarButtonPlus", add.name());
    QObject::connect(plus, &KVColorButton::clicked, list, add.run);
    auto *removal = new QAction(remove.name(), list);
    removal->setShortcut(QKeySequence::Delete);
    // Delete reaches the action only while the list itself has the focus.
    removal->setShortcutContext(Qt::WidgetShortcut);
    list->addAction(removal);
    QObject::connect(removal, &QAction::triggered, list, remove.run);

    const auto enable = [=] { removal->setEnabled(list->selectionModel()->hasSelection()); };
    // The list must have its final model by now, since setModel() brings a new selection model
    // that isn't connected here.
    QObject::connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, removal, enable);
    enable();
    return {plus, buttonFor(removal, "Minus")};
}
