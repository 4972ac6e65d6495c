/*
 * Waits for the volume of a catalog in a modal dialog and hands back the path where it is mounted.
 * pleaseInsert() opens the dialog only if m_mountPath is still null. Changes to the mounted
 * volumes lead to checkForVolume(), which stores the path and closes the dialog once the volume
 * turns up. Choosing another mounted volume reconnects the catalog instead and leaves m_mountPath
 * null, so a caller can't take null to mean that people canceled.
 */
#include "cataloging/windows/pleaseinsert.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/fields.texts.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/volumemenu.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/typing.h"
#include "controls/dialogs/windowposition.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/elidedlabel.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "platform/volumes/volumes.h"

#include <QFormLayout>
#include <QPushButton>

VXPleaseInsert::VXPleaseInsert(quint32 catalog, QWidget *parent)
    : QDialog(parent)
    , m_catalog(catalog)
{
    setWindowTitle(Text::InsertVolume());
    auto *volumes = new CVolumeMenu;
    volumes->setAccessibleName(Text::MountedNow());
    auto *buttons = new QDialogButtonBox;
    // With ResetRole, Eject and Use don't make the button box accept or reject the dialog; each
    // does its work through its own connection below.
    QPushButton *eject = addDialogButton(buttons, Text::Eject, QDialogButtonBox::ResetRole);
    QPushButton *use = addDialogButton(buttons, Text::UseThisVolume, QDialogButtonBox::ResetRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole)->setFocus();

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(dialogHeading(iconForItem(*VextalItem::itemWithCatalog(catalog)),
        dbGetCatalogString(catalog, CatalogString::Name), Text::PleaseInsertVolume()));
    column->addLayout(facts());
    column->addWidget(new QLabel(Text::MountedNow()));
    column->addWidget(volumes, 1);
    column->addWidget(buttons);
    resize(480, sizeHint().height());

    const auto validate = [=] {
        eject->setEnabled(volumes->canEjectSelection());
        use->setEnabled(!volumes->selectedPaths().isEmpty());
    };
    // The signal reports only later changes, so the buttons need their first state here.
    validate();
    connect(volumes, &CVolumeMenu::itemSelectionChanged, this, validate);
    connect(eject, &QPushButton::clicked, volumes, &CVolumeMenu::doEject);
    // The selection is read at the click, because the list may have been refilled since the dialog
    // was built.
    connect(use, &QPushButton::clicked, this, [=, this] { useVolume(volumes->selectedPaths().value(0)); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    platform::watchVolumes(this, [this](const QStringList &, const QStringList &) { checkForVolume(); });
}

QLayout *VXPleaseInsert::facts() const
{
    QFormLayout *form = windowForm();
    form->setVerticalSpacing(4);
    const auto add = [&](const QString &title, CatalogString::Code selector) {
        // Line breaks and runs of spaces become single spaces, so "Shelf 3\n box 2" fits on one
        // line. A value of spaces only becomes empty and gets no row.
        const QString value = dbGetCatalogString(m_catalog, selector).simplified();
        if (value.isEmpty())
            return;
        auto *name = new QLabel(title + ':');
        // Names of the extra fields come from the preferences; without this, a label would render
        // a name that looks like HTML.
        name->setTextFormat(Qt::PlainText);
        auto *field = new ElidedLabel;
        field->setText(value);
        form->addRow(name, field);
    };
    add(Text::Volume(), CatalogString::VolumeName);
    if (dbGetCatalogLabel(m_catalog))
        add(Text::Label(), CatalogString::LabelName);
    add(Text::SerialNumber(), CatalogString::SerialNumber);
    add(Text::Location(), CatalogString::Location);
    // The preferences count the extra fields from 1, so Extra1 asks for the name of field 1.
    for (int extra = CatalogString::Extra1; extra <= CatalogString::Extra5; ++extra)
        add(prefGetExtraFieldName(extra - CatalogString::Extra1 + 1), CatalogString::Code(extra));
    add(Text::Comment(), CatalogString::Comment);
    add(Text::Path(), CatalogString::FolderPath);
    return form;
}

QString VXPleaseInsert::pleaseInsert()
{
    if (Typing::awaitPause())
        checkForVolume();
    // The path may be set already, by the check above or by a change of volumes since the
    // constructor ran. Then the dialog never appears.
    if (m_mountPath.isNull()) {
        if (leaveKeysToOtherProgram(this))
            QApplication::alert(windowToCover()); // points it out in the list of windows
        exec();
    }
    return m_mountPath;
}

void VXPleaseInsert::checkForVolume()
{
    // Assigned even if nothing is found, so the path of a volume that has vanished again isn't
    // kept.
    m_mountPath = findVolumeOfCatalog(m_catalog).path;
    if (!m_mountPath.isNull())
        accept();
}

void VXPleaseInsert::useVolume(const QString &path)
{
    accept();
    reconnectCatalogToVolume(m_catalog, path);
}
