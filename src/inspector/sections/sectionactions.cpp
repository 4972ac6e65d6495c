#include "inspector/sections/sectionactions.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/folderdata.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/memorybudget.h"
#include "cataloging/windows/catalogingsettings.h"
#include "controls/look/itemicons.h"
#include "core/feedback/alerts.h"
#include "core/formats/imagedata.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/sections/sections.texts.h"

#include <QClipboard>
#include <QGuiApplication>

static constexpr int iconWidth = 256;

static void copyIconCommand(const VextalItem &item)
{
    const QImage own = item.customIcon();
    QGuiApplication::clipboard()->setImage(
        own.isNull() ? iconForItem(item).pixmap(iconWidth).toImage() : own);
}

static void tellIconFailure(Result error, const VextalItem &item)
{
    if (error)
        ioErrorNameRef(Text::ToChangeIcon, error, item.name());
}

static void pasteIconCommand(const VextalItem &item)
{
    const QImage image = QGuiApplication::clipboard()->image();
    if (image.isNull() || !item.isEditable())
        return;
    const pmrToken token = item.realToken();
    if (token.theClass == ItemClass::Catalog)
        tellIconFailure(dbCatalogChangeIconToData(token.catID, icnsDataWithWidth(image, iconWidth)), item);
    else if (token.theClass == ItemClass::CatalogFolder)
        tellIconFailure(dbSetCatalogFolderIcon(token.catID, image), item);
}

static void clearIconCommand(const VextalItem &item)
{
    if (!item.isEditable())
        return;
    const pmrToken token = item.realToken();
    if (token.theClass == ItemClass::Catalog)
        tellIconFailure(dbCatalogRestoreOriginalIcon(token.catID), item);
    else if (token.theClass == ItemClass::CatalogFolder)
        tellIconFailure(dbDeleteCatalogFolderIcon(token.catID), item);
}

static void editCatalogingPrefs(const VextalItem &catalog)
{
    editSavedCatalogingPreferencesForCatalog(catalog.itemID());
}

namespace {
struct Entry {
    InspectorCommand command;
    TextID title;
    void (*run)(const VextalItem &item);
    const Pref<bool> *preference = nullptr; // the preference that it turns on and off instead
};

constexpr Entry entries[] = {
    {InspectorCommand::CopyIcon, Text::CopyIcon, copyIconCommand},
    {InspectorCommand::PasteIcon, Text::PasteIcon, pasteIconCommand},
    {InspectorCommand::ClearIcon, Text::RestoreIcon, clearIconCommand},
    {InspectorCommand::ReleaseMemory, Text::FreeMemory, [](const VextalItem &) { MemoryBudget::release(0); }},
    {InspectorCommand::RenameRealFile, Text::RenamingAlsoRenamesOnDisk, nullptr, &Prefs::renameRealFile},
    {InspectorCommand::MarkFaces, Text::MarkFaces, nullptr, &Prefs::marksFaces},
    {InspectorCommand::EditCatalogingPrefs, Text::EditCatalogingSettings, editCatalogingPrefs},
    {InspectorCommand::EditExcerpt, Text::EditText, nullptr}, // the inspector itself handles this one
};

const Entry *entryOf(InspectorCommand command)
{
    const auto found = std::ranges::find(entries, command, &Entry::command);
    return found == std::end(entries) ? nullptr : found;
}
}

QString titleOfCommand(InspectorCommand command)
{
    const Entry *entry = entryOf(command);
    return entry ? entry->title() : QString();
}

std::optional<bool> isCommandChecked(InspectorCommand command)
{
    const Entry *entry = entryOf(command);
    if (!entry || !entry->preference)
        return {};
    return entry->preference->get();
}

void runCommand(InspectorCommand command, const VextalItem &item)
{
    const Entry *entry = entryOf(command);
    if (const std::optional<bool> isOn = isCommandChecked(command))
        entry->preference->set(!*isOn);
    else if (entry && entry->run)
        entry->run(item);
}
