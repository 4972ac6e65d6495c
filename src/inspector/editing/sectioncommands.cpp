#include "inspector/editing/sectioncommands.h"

#include "controls/commands/itemmenus.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/sections/inspectorrows.h"

#include <QMenu>

// Some of these windows belong to tools, which may be missing.
static void addOffered(QMenu &menu, const QString &title, const char *command)
{
    if (Commands::isOffered(command))
        Commands::addTo(&menu, title, command);
}

static void addPresets(QMenu &menu, const ItemList &items)
{
    const ItemCommand *apply = itemCommandNamed("xmpPresetSelected");
    if (!apply || !apply->state({items, {}}).enabled)
        return;
    QMenu *presets = menu.addMenu(apply->title());
    fillWithVariants(presets, *apply, {items, {}});
}

bool hasSectionCommands(const QString &section, bool isFirst)
{
    return isFirst || (section == SectionID::Exif && itemCommandNamed("openEXIFEditor"))
        || (section == SectionID::Xmp && Commands::isOffered("showXMPPResets"))
        || (section == SectionID::Annotations && Commands::isOffered("showAnnotationFieldNames"));
}

void addSectionCommands(QMenu &menu, const QString &section, bool isFirst, const ItemList &items)
{
    if (section == SectionID::Exif && itemCommandNamed("openEXIFEditor")
        && hub().validateMenuItem("openEXIFEditor", items).enabled)
        addItemEntry(
            &menu, Text::EditExifData.withEllipsis(), [items] { hub().runCommand("openEXIFEditor", items); });
    if (section == SectionID::Xmp) {
        addOffered(menu, Text::EditXmpPresets.withEllipsis(), "showXMPPResets");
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
