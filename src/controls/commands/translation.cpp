/*
 * Replaces the texts of finished widgets and menus with their translations, using the text that is
 * there as the key. translateWindow() starts at the window, and translateOneView() walks down
 * through the child widgets, handing each one to translateControl() first. Translate a widget only
 * once: a second pass would look up translated text and double the ampersands again.
 */
#include "controls/commands/translation.h"

#include "core/preferences/layouttexts.h"
#include "core/text/common.texts.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTabWidget>
#include <QTableView>
#include <QToolBar>
#include <QTreeView>

namespace {

constexpr unsigned tabLabels = 1008;
constexpr unsigned menuTexts = 1011;
constexpr unsigned generalTexts = 1100;

// "&" marks a shortcut key in buttons and menus.
QString asControlText(QString text)
{
    return text.replace('&', "&&");
}

void translateItems(QComboBox *box)
{
    // Combo boxes show "&" as it is, so these texts aren't doubled.
    for (int i = 0; i < box->count(); ++i)
        box->setItemText(i, translateADialogString(box->itemText(i)));
}

void translateTabs(QTabWidget *tabs)
{
    for (int i = 0; i < tabs->count(); ++i) {
        tabs->setTabText(i, asControlText(translateAString(tabs->tabText(i), tabLabels)));
        // The caller doesn't go into the children of a tab widget, so the pages are translated
        // from here.
        translateOneView(tabs->widget(i));
    }
}

void translateColumns(const QHeaderView *header)
{
    // A view without a header or model is left alone. Counting columns is right because the
    // callers pass only horizontal headers.
    QAbstractItemModel *model = header ? header->model() : nullptr;
    for (int i = 0; model && i < model->columnCount(); ++i) {
        const QString text = model->headerData(i, header->orientation()).toString();
        if (!text.isEmpty())
            model->setHeaderData(i, header->orientation(), translateADialogString(text));
    }
}

// Returns true if the control needs no further translation, because its child widgets are parts of it.
bool translateControl(QWidget *view)
{
    if (auto box = qobject_cast<QComboBox *>(view)) {
        translateItems(box);
    } else if (auto tabs = qobject_cast<QTabWidget *>(view)) {
        translateTabs(tabs);
    } else if (auto tree = qobject_cast<QTreeView *>(view)) {
        translateColumns(tree->header());
    } else if (auto table = qobject_cast<QTableView *>(view)) {
        translateColumns(table->horizontalHeader());
    } else if (auto field = qobject_cast<QLineEdit *>(view)) {
        field->setPlaceholderText(translateADialogString(field->placeholderText()));
        // Whatever the field contains at this moment is treated as a text to translate.
        field->setText(translateADialogString(field->text()));
    } else if (auto button = qobject_cast<QAbstractButton *>(view)) {
        if (!button->text().isEmpty())
            button->setText(asControlText(translateADialogString(button->text())));
    } else if (auto label = qobject_cast<QLabel *>(view)) {
        if (!label->text().isEmpty())
            label->setText(translateADialogString(label->text()));
    } else {
        // Plain containers, group boxes and toolbars end up here, and the caller goes on to their
        // children.
        return false;
    }
    return true;
}

}

void translateOneView(QWidget *view)
{
    // Comes before translateControl(), because controls return early and would miss their
    // tooltips.
    if (!view->toolTip().isEmpty())
        view->setToolTip(translateADialogString(view->toolTip()));
    // Handles only the toolbar's actions. Other widgets in it are reached as children below.
    if (auto toolbar = qobject_cast<QToolBar *>(view))
        translateToolbar(toolbar, generalTexts);
    if (translateControl(view))
        return;
    if (auto box = qobject_cast<QGroupBox *>(view); box && !box->title().isEmpty())
        box->setTitle(asControlText(translateADialogString(box->title())));
    const auto children = view->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly);
    for (QWidget *child : children) {
        // Dialogs can be children of a widget too, but they are windows of their own and are
        // skipped.
        if (!child->isWindow())
            translateOneView(child);
    }
}

void translateToolbar(QToolBar *toolbar, unsigned table)
{
    const auto actions = toolbar->actions();
    for (QAction *action : actions) {
        action->setText(asControlText(translateAString(action->text(), table)));
        action->setToolTip(translateAString(action->toolTip(), table));
    }
}

void translateCocoaMenu(QMenu *menu)
{
    menu->setTitle(asControlText(translateAString(menu->title(), menuTexts)));
    const auto actions = menu->actions();
    for (QAction *action : actions) {
        // Setting the title of a submenu also changes its entry in this menu, so the entry needs
        // no translation of its own. Separators usually have no text and are skipped.
        if (action->menu())
            translateCocoaMenu(action->menu());
        else if (!action->text().isEmpty())
            action->setText(asControlText(translateAString(action->text(), menuTexts)));
    }
}

void translateWindow(QWidget *window, bool setTitle)
{
    translateOneView(window);
    // If `setTitle` is true, the window gets the program's name. Otherwise its own title is
    // translated and loses an ellipsis at the end, in either spelling: "Export…" and "Export..."
    // both become "Export".
    QString title = setTitle ? Text::ProgramName() : translateADialogString(window->windowTitle());
    if (!setTitle) {
        for (const char *ellipsis : {"…", "..."}) {
            if (title.endsWith(QString::fromUtf8(ellipsis)))
                title.chop(QString::fromUtf8(ellipsis).size());
        }
    }
    window->setWindowTitle(title);
}
