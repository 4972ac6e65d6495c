/*
 * Exports items to a KMZ file for Google Earth. exportKmz() first checks that at least one item
 * has a position, then shows the panel. The panel's accept() asks for the path and closes the
 * panel when it has one, so settings() is complete by the time the export reads it. The preview
 * menu, its preference and previewSizes share one index, separator included.
 */
#include "export/windows/kmzpanel.h"

#include "catalog/items/realitem.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/savedialog.h"
#include "core/feedback/alerts.h"
#include "core/feedback/sounds.h"
#include "core/text/common.texts.h"
#include "export/windows/kmz.texts.h"
#include "export/windows/windows.texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QStandardPaths>

// The preference is an index into the menu, whose second line is a separator.
static constexpr int previewSizes[] = {0, 320, 180, 320, 640}, separatorLine = 1;
static const Pref<int> previewLine{"KMZSizeIndex", 2, {0, int(std::size(previewSizes)) - 1}};
static const Pref<bool> kmzHasMetadata{"KMZAddMetadata", true};

PMRSavePanel::PMRSavePanel(QWidget *parent)
    : QDialog(parent)
    , m_previews(new QComboBox)
    , m_addsMetadata(new QCheckBox(Text::KmzAddsMetadata()))
{
    setWindowTitle(Text::KmzPanelTitle());
    // Adds a line for the separator's entry too, so that the lines after it get the same index as
    // in previewSizes.
    for (const int size : previewSizes)
        m_previews->addItem(size == 0 ? Text::None() : Text::KmzPreviewSize(size));
    m_previews->removeItem(separatorLine);
    m_previews->insertSeparator(separatorLine);
    m_previews->setCurrentIndex(previewLine.get() == separatorLine ? 3 : previewLine.get());
    m_addsMetadata->setChecked(kmzHasMetadata.get());

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(new QLabel(Text::KmzPanelNote()));
    QFormLayout *form = windowForm();
    form->addRow(Text::KmzPreviews.withColon(), m_previews);
    form->addRow(QString(), m_addsMetadata);
    column->addLayout(form);
    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::Export());
    column->addWidget(buttons);
}

void PMRSavePanel::accept()
{
    const QString path = askWhereToSave(this,
        {.title = Text::Export(),
            .folder = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation),
            .name = Text::ProgramName(),
            .suffix = "kmz",
            .kind = "KMZ",
            .button = Text::Export()});
    // Returning without QDialog::accept() keeps the panel open with its choices, and the
    // preferences stay as they were.
    if (path.isNull())
        return;
    previewLine.set(m_previews->currentIndex());
    kmzHasMetadata.set(m_addsMetadata->isChecked());
    m_settings = {.path = path,
        .previewSize = previewSizes[m_previews->currentIndex()],
        .addsMetadata = m_addsMetadata->isChecked()};
    QDialog::accept();
}

namespace {
bool liesInCatalog(const VextalItem &item)
{
    return RealItem(item).isItem();
}

bool anyHasPosition(const ItemList &items)
{
    const ManyItemReads reads;
    return std::ranges::any_of(items, [](const ItemRef &item) { return item->hasGeotag(); });
}

void exportKmz(const ItemRequest &request)
{
    if (!anyHasPosition(request.items)) {
        displayMessage(Text::NothingHasPosition());
        return;
    }
    PMRSavePanel panel(request.window.widget);
    // The order matters: the panel's settings are filled in when it is accepted, and the sound is
    // for an export that succeeded.
    if (askAbout(request.items, panel, ItemUse::OnlyReads) && gpsExportToKMZ(request.items, panel.settings()))
        ask<Sounds>()->playShortSound();
}

const ItemCommand kmzRows[] = {
    {"gpsKMZExport", Text::MenuExportKmz, MenuPlace(Text::MenuExport), any<liesInCatalog>, exportKmz},
};
}

std::span<const ItemCommand> kmzCommands()
{
    return kmzRows;
}
