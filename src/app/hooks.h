#pragma once

#include "app/shell/shortsound.h"
#include "browser/sourcelist/catalogselector.h"
#include "catalog/hooks/typedtexts.h"
#include "cataloging/modelservices.h"
#include "cataloging/schedules/autoupdateengine.h"
#include "cataloging/windows/catalogingwindows.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/customalert.h"
#include "core/base/programend.h"
#include "core/base/undo.h"
#include "core/feedback/folderchooser.h"
#include "core/feedback/passingnotes.h"
#include "mediatools/ingest/importedcopies.h"
#include "online/places/newplaces.h"
#include "online/windows/clouds/cloudcommands.h"
#include "online/windows/clouds/dropboxservice.h"
#include "organize/albums/albumsmanager.h"
#include "organize/words/wordservices.h"
#include "search/smartfolders/smartfoldersmanager.h"
#include "typing/editeditems.h"

class AppDelegate;

class EndOfApplication : public ProgramEnd {
public:
    explicit EndOfApplication(AppDelegate &program)
        : m_program(program)
    {
    }
    void quit() override;

private:
    AppDelegate &m_program;
};

class FolderDialog : public FolderChooser {
public:
    QString chooseFolder(const QString &message, const QString &button, const QString &start) override;
};

// Shows the notes over the items, as soon as people are there to read them.
class NotesOverItems : public PassingNotes {
public:
    void tell(const QString &text) override;
};

// What people typed in the inspector, and commands that are still running.
class LatestEdits : public UnwrittenEdits {
public:
    bool exist() override;
    bool write() override;
};

class EarlierEdits : public TypedTexts {
public:
    void restore() override { EditedItems::writeAfterCrash(); }
};

class ProgramWindows : public ItemWindows {
public:
    explicit ProgramWindows(const AppDelegate &program)
        : m_program(program)
    {
    }
    QWidget *frontmostWindow() override;
    ItemList frontmostSelection() override;
    void runQuery(const findQueryRecord &query) override;
    void showItem(const ItemRef &item) override;

private:
    const AppDelegate &m_program;
};

// Implementations of the hooks of lower floors. They stay installed as long as the program runs.
struct EngineHooks {
    AppDelegate &program;
    ModelServices model = {};
    WordServices words = {};
    Installed<VXAlbumsManager> albums = {};
    VXSmartFoldersManager smartFolders = {};
    NewPlaces places = {};
    Installed<KVAutoUpdateCatalogEngine> updater = {};
    Installed<ServicesOfClouds> clouds = {};
    Installed<FilesInDropbox> dropboxFiles = {};
    Installed<FollowedCopies> importedCopies = {};
    Installed<EndOfApplication> end{program};
    Installed<ShortSound> sound = {};
    Installed<ProgramWindows> windows{program};
    Installed<LatestEdits> edits = {};
    Installed<EarlierEdits> earlierEdits = {};
};

// Hooks that ask people something. They are not installed when the program runs unattended.
struct DialogHooks {
    Installed<AlertsInWindows> alerts = {};
    Installed<NotesOverItems> notes = {};
    Installed<QuestionsInWindows> cataloging = {};
    Installed<FolderDialog> folders;
    Installed<CatalogSelectorWindow> catalogs = {};
};
