/*
 * Rebuilds the menu of a popup button so that each command inserts the name of its variable into
 * the field.
 */
#include "controls/fields/namevariablemenu.h"

#include "controls/widgets/colorbutton.h"

#include <QLineEdit>
#include <QMenu>

void setupVariableMenu(VXPopupButton &popup, NameVariable::Group last, QLineEdit &field)
{
    QMenu *menu = popup.menu();
    menu->clear();
    NameVariable::Group group = NameVariable::File;
    for (const NameVariable &variable : NameVariable::all()) {
        // Relies on all() being ordered by group.
        if (variable.group > last)
            break;
        if (variable.group != group)
            menu->addSeparator();
        group = variable.group;
        // Keeps a reference, so the variable must outlive the command.
        menu->addAction(variable.menuTitle(), &field, [&field, &variable] { field.insert(variable.name); });
    }
}
