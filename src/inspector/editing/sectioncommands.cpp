/*
 * Fills the general part of a section's gear menu. hasSectionCommands() judges only by the section
 * and by what the program offers, while addSectionCommands() also looks at the items and leaves
 * out entries that don't suit them. Entries either open a window through Commands or act on items
 * through hub(). The latter keep their own copy of the items, so they don't depend on the caller's
 * list when people choose them.
 */
#include "inspector/editing/sectioncommands.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/presetsengine.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/itemmenus.h"
#include "core/feedback/alerts.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/sections/inspectorrows.h"

#include <QFileInfo>
#include <QMenu>

// Some of these windows belong to tools, which may be missing.
static void addOffered(QMenu &menu, const QString &title, const char *command)
{
    if (Commands::isOffered(command))
        Commands::addTo(&menu, title, command);
}

static void addPresets(QMenu &menu, const ItemList &items)
{
    // If the command is missing or disabled for these items, the menu gets no submenu instead of
    // an empty one.
    const ItemCommand *apply = itemCommandNamed("xmpPresetSelected");
    if (!apply || !apply->state({items, {}}).enabled)
        return;
    QMenu *presets = menu.addMenu(Text::ApplyXmpPreset());
    fillWithVariants(presets, *apply, {items, {}});
}

// Opens the window with the presets, which selects the new one.
static void makePresetOf(const VextalItem &item)
{
    const QString preset = presetOfItem(item, PresetFor::KeepingAsPreset);
    if (preset.isNull())
        return;
    Commands::run("showXMPPResets");
    // Only the last suffix is dropped, so "beach.2.jpg" suggests the name "beach.2".
    const QString name = QFileInfo(item.name()).completeBaseName();
    // A Result counts as true when it holds an error, so the alert belongs to the failed case.
    if (const Result error = VXXMPPresetsEngine::singleton().addPresetWithFreeName(preset, name))
        ioErrorNameRef(Text::ToAddPreset, error, name);
}

bool hasSectionCommands(const QString &section, bool isFirst)
{
    return isFirst || (section == SectionID::Exif && itemCommandNamed("openEXIFEditor"))
        || (section == SectionID::Xmp && Commands::isOffered("showXMPPResets"))
        || (section == SectionID::Annotations && Commands::isOffered("showAnnotationFieldNames"));
}

void addSectionCommands(QMenu &menu, const QString &section, bool isFirst, const ItemList &items)
{
    // The lookup comes first, so hub() is asked about the command only if it exists.
    if (section == SectionID::Exif && itemCommandNamed("openEXIFEditor")
        && hub().validateMenuItem("openEXIFEditor", items).enabled)
        addItemEntry(
            &menu, Text::EditExifData.withEllipsis(), [items] { hub().runCommand("openEXIFEditor", items); });
    if (section == SectionID::Xmp) {
        addOffered(menu, Text::EditXmpPresets.withEllipsis(), "showXMPPResets");
        if (items.size() == 1 && items.first()->hasIPTC())
            addItemEntry(&menu, Text::NewPresetFromItem(), [item = items.first()] { makePresetOf(*item); });
        addPresets(menu, items);
    }
    if (section == SectionID::Annotations)
        addOffered(menu, Text::EditAnnotationFields.withEllipsis(), "showAnnotationFieldNames");
    if (!isFirst)
        return;
    menu.addSeparator();
    addOffered(menu, Text::ChooseSections.withEllipsis(), "openInspectorSettings");
    addOffered(menu, Text::EditTextReplacements.withEllipsis(), "showTextReplacementsEditor");
}
