#include "editing/commands/editorcommands.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/presetsengine.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "controls/dialogs/dialogs.texts.h"
#include "editing/commands/commands.texts.h"
#include "editing/commands/metadatacommands.h"
#include "editing/commands/metadatamenu.h"
#include "editing/panels/adjustdates.h"
#include "editing/panels/exifeditor.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/transfermetadata.h"

namespace {
bool holdsMetadata(const VextalItem &item)
{
    return RealItem(item).isItem() && item.canXMP();
}
bool holdsExif(const VextalItem &item)
{
    return holdsMetadata(item) && ask<MetadataTool>()->canWrite(item.fileName());
}
bool mayBeChanged(const VextalItem &item)
{
    return item.isEditable();
}

// The presets that the menu showed. Remembers them, because someone on another computer may add one before
// people choose.
QStringList &offeredPresets()
{
    static QStringList names;
    return names;
}

int countPresets()
{
    offeredPresets() = VXXMPPresetsEngine::singleton().presets();
    return int(offeredPresets().size());
}

void describePreset(const ItemRequest &request, CommandState &state)
{
    if (request.tag == 0) { // for the submenu itself
        state.enabled = state.enabled && countPresets() > 0;
        return;
    }
    state.title = offeredPresets().value(request.tag - 1);
    state.enabled = state.enabled && !state.title.isNull();
}

void applyPreset(const ItemRequest &request)
{
    std::optional<QString> preset;
    const auto load = [&] { // may wait for the server with the presets
        preset = VXXMPPresetsEngine::singleton().presetForFiles(offeredPresets().value(request.tag - 1));
        return preset.has_value();
    };
    if (!askAbout(request.items, load))
        return;
    const ItemChange change = changeOfPreset(*preset);
    const LeftOutMedia others = lackingValuesOf(change, request.items);
    changeItems(request.items, {Text::WritingMetadata, Text::ToWriteMetadata},
        [&change](const VextalItem &item) { return whatItTakes(item, change); });
    tellLackingValues(others);
}

const ItemCommand commands[] = {
    {"openEXIFEditor", Text::MenuEditExif, metadataToEdit, any<holdsExif>,
        [](const ItemRequest &r) { TavEXIFEditor::editEXIFDataForItems(thoseThat(holdsExif, r.items)); },
        any<mayBeChanged>},
    {"adjustEXIFDateAndTime", Text::MenuAdjustDates, metadataToEdit, any<holdsExif>,
        [](const ItemRequest &r) { VXEXIFAdjustDates::showEXIFAdjustDateWindowForFiles(r.items); },
        any<mayBeChanged>},
    {"openTavMoveMetadataController", Text::MenuTransferMetadata, metadataToEdit, any<holdsMetadata>,
        [](const ItemRequest &r) { TavTransferMetadataController::showTransferMetadataGuiForItems(r.items); },
        any<mayBeChanged>},
    {.name = "xmpPresetSelected",
        .title = Text::MenuApplyPreset,
        .place = metadataToEdit,
        .applies = any<holdsMetadata>,
        .run = applyPreset,
        .isPossible = any<mayBeChanged>,
        .describe = describePreset,
        .variants = {.first = 1, .countNow = countPresets}},
};
}

std::span<const ItemCommand> editorCommands()
{
    return commands;
}
