/*
 * Collects the commands and windows of the separate tools in two ordered tables and turns them
 * into the objects that menus and item windows use. The window table becomes the window list, and
 * each group of commands becomes an entry in a list owned by the same object. The order of the
 * steps matters: the window list exists before the first command rows are created, and the
 * delegate is created between the table's rows and the last two groups. To connect another tool,
 * add it to one of the tables.
 */
#include "app/tools.h"

#include "app/settings/expertwindow.h"
#include "app/settings/preferenceswindow.h"
#include "app/shell/aboutwindow.h"
#include "app/shell/logconsole.h"
#include "app/shell/shell.texts.h"
#include "app/shell/whatsnew.h"
#include "browser/smartfoldercommands.h"
#include "cataloging/windows/autoupdatewindow.h"
#include "cataloging/windows/barcodescanner.h"
#include "cataloging/windows/batchwindow.h"
#include "cataloging/windows/schedules.texts.h"
#include "editing/commands/editorcommands.h"
#include "editing/commands/metadatacommands.h"
#include "editing/commands/refreshcommands.h"
#include "editing/panels/annotationlisteditor.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/presetseditor.h"
#include "export/windows/gallerycommands.h"
#include "export/windows/kmzpanel.h"
#include "export/windows/listcommands.h"
#include "export/windows/photopanel.h"
#include "export/windows/photos.texts.h"
#include "export/windows/sheetcommands.h"
#include "export/windows/watermarkeditor.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/inspector.texts.h"
#include "inspector/inspectorsettings.h"
#include "inspector/taginspector.h"
#include "mediatools/windows/analysiscommands.h"
#include "mediatools/windows/convertercommands.h"
#include "mediatools/windows/engineselector.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "mediatools/windows/renamer.h"
#include "mediatools/windows/slideshowcommands.h"
#include "mediatools/windows/tagging.texts.h"
#include "mediatools/windows/truncation.h"
#include "online/windows/articles/articles.texts.h"
#include "online/windows/articles/wikipediainspector.h"
#include "online/windows/clouds/backblazecataloger.h"
#include "online/windows/clouds/cloudcommands.h"
#include "online/windows/clouds/dropboxcataloger.h"
#include "online/windows/places/places.texts.h"
#include "online/windows/places/placeswindow.h"
#include "online/windows/positions/placecommands.h"
#include "organize/windows/albumcommands.h"
#include "organize/windows/filecheckcommands.h"
#include "organize/windows/quickwords.h"
#include "organize/windows/replacementswindow.h"
#include "organize/windows/windows.texts.h"
#include "organize/windows/wordwindow.h"
#include "search/windows/duplicateswindow.h"

// The commands of each tool, in the order of the menus.
static std::vector<std::span<const ItemCommand>> commandsOfTools()
{
    // Each function returns a span, which only points at its rows. The arrays behind the spans
    // therefore have to outlive this vector. The position of an entry decides where its commands
    // appear in the menus, so put a new tool where people should find it, not simply at the end.
    return {cloudCommands(), metadataCommands(), refreshCommands(), editorCommands(), placeCommands(),
        smartFolderCommands(), albumCommands(), fileCheckCommands(), photoExportCommands(), listCommands(),
        galleryCommands(), sheetCommands(), kmzCommands(), converterCommands(), truncationCommands(),
        analysisCommands(), findSimilarCommands()};
}

// In the order of the Window menu. The windows also reopen in this order at the next start.
static std::vector<ToolWindowList::Row> windowsOfTools()
{
    // The first argument is the name of the command that opens the window, and other code can run
    // it by that name. Where a class has a constant for it, use the constant: the window with the
    // news is also opened at launch through VXWhatsNewWindowController::command, and a different
    // name here would break that. A group starts at the row that calls inNewGroup, so moving such
    // a row moves the start of the group too.
    return {
        ToolWindowList::row<VXPreferencesWindowContoller>("openPreferences"),
        ToolWindowList::row<TavExpertPrefsController>("openExpertPreferences"),
        ToolWindowList::row<CBatchCatalogController>("openBatchCataloging"),
        ToolWindowList::row<KVAutoUpdateController>("showAutoUpdateGUI", Text::MenuAutomaticUpdates)
            .inNewGroup(),
        ToolWindowList::row<TavBarcodeScanner>("scanBarcodes"),
        ToolWindowList::row<VXDropboxCataloger>("dropboxConnector"),
        ToolWindowList::row<VXBackblazeB2Cataloger>("catalogB2Storage"),
        ToolWindowList::row<QSRFindDuplicatesController>("openFindDuplicates"),
        ToolWindowList::toggle<QSRKeywordsController>("showKeywords", Text::MenuKeywords).inNewGroup(),
        ToolWindowList::toggle<QSRPeopleController>("showPersonList", Text::MenuPeople),
        ToolWindowList::row<VXTextReplacementsController>(
            "showTextReplacementsEditor", Text::MenuTextReplacements),
        ToolWindowList::row<TavPlacesController>("openPlacesWindow", Text::MenuPlaces),
        ToolWindowList::toggle<TavQuickTagController>("showQuickTags", Text::MenuQuickTags).inNewGroup(),
        ToolWindowList::toggle<TavQuickPersonController>("showQuickPersons", Text::MenuQuickPersons),
        ToolWindowList::toggle<QSRTagInspector>("toggleAutoTagsInspector", Text::MenuTagInspector),
        ToolWindowList::toggle<KVAutoKeywordsSelector>("selectAutoKeywordsEngine", Text::MenuTaggingEngines),
        ToolWindowList::toggle<VXWikipediaInspector>(
            VXWikipediaInspector::command, Text::MenuWikipediaArticles),
        ToolWindowList::row<VXInspectorSettingsController>(
            "openInspectorSettings", Text::MenuInspectorSettings)
            .inNewGroup(),
        ToolWindowList::row<VXXMPPresetsEditorGUI>("showXMPPResets", Text::MenuPresets),
        ToolWindowList::row<VXAnnoationsListEditor>("showAnnotationFieldNames", Text::MenuAnnotationNames),
        ToolWindowList::row<TavWatermarkPresetsGUI>("showWaterMarkEditor", Text::MenuWatermarks),
        ToolWindowList::row<TavLogConsole>("openConsole", Text::MenuConsole).inNewGroup(),
        ToolWindowList::row<QSRAboutController>("showAbout"),
        ToolWindowList::row<VXWhatsNewWindowController>(VXWhatsNewWindowController::command),
    };
}

Tools::Tools()
    : m_windows(windowsOfTools())
{
    // The rows are built in place in a std::list, which never moves its elements when more are
    // added. Their addresses thus stay valid as long as this object exists.
    for (const std::span<const ItemCommand> rows : commandsOfTools())
        m_commands.emplace_back(rows);
    // creates the delegate, whose commands, such as Open and Rename, come first in the menus
    VXVextalDelegate::sharedDelegate();
    // These two groups are added after the delegate has been created, unlike those from the table.
    // Moving them into the table would put them before it and could change their place in the
    // menus.
    m_commands.emplace_back(slideShowCommands());
    m_commands.emplace_back(renamingCommands());
}
