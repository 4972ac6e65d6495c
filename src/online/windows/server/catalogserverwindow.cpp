/*
 * Builds a small dialog around the check box that turns the catalog server on, bound to its
 * preference, and opens it for a window.
 */
#include "online/windows/server/catalogserverwindow.h"

#include "controls/dialogs/dialogparts.h"
#include "controls/settings/settingspane.h"
#include "online/server/catalogserver.h"
#include "online/server/server.texts.h"
#include "online/windows/server/serverwindow.texts.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

VXCatalogServerGUIController::VXCatalogServerGUIController()
{
    setWindowTitle(Text::CatalogServer());
    setWindowModality(Qt::WindowModal);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    QVBoxLayout *column = windowColumn(this);
    // The dialog takes the size its content needs, and people can't resize it. The strut below
    // keeps it at least 60 digits wide.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addStrut(60 * fontMetrics().horizontalAdvance('0'));
    column->addWidget(settingsPane({{{Text::CatalogServer,
        {SettingRow::checkBox(Text::OfferCatalogs, Prefs::catalogServer)
                .withNote(Text::CatalogServerIsDeaf)}}}}));
    column->addWidget(buttons);
}

void VXCatalogServerGUIController::displayGUIForWindow(QWidget *window)
{
    auto *sheet = new VXCatalogServerGUIController;
    // Without the Qt::Dialog flag, the new parent would turn the dialog into a widget inside the
    // window.
    sheet->setParent(window, Qt::Dialog);
    // open() returns at once, so the dialog has to delete itself.
    sheet->setAttribute(Qt::WA_DeleteOnClose);
    sheet->open();
}
