// Passing selected files to other programs, and getting help with this one.
#include "browser/browser.texts.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/selectedfiles.h"
#include "controls/commands/itemcommands.h"
#include "controls/widgets/colorbutton.h"
#include "core/feedback/alerts.h"
#include "core/feedback/filenotes.h"
#include "core/preferences/coreprefs.h"
#include "platform/desktop/desktop.h"

#include <QMenu>

static bool canBeShared(const ItemRef &item)
{
    const bool isFile = item->realToken().theClass == ItemClass::Item || item->isLooseFile();
    return isFile && !item->isFolder() && !item->isAudioTrack() && !item->fileIsInsideArchive()
        && item->isOnlineNow();
}

static void sendByMail(const ItemList &items)
{
    QStringList paths;
    QList<FileNote> leftOut;
    FileFinder finder;
    for (const ItemRef &item : eachFileOnce(items)) {
        const bool isHere = canBeShared(item) && !finder.path(*item).isNull();
        const QStringList files = isHere ? filesForOthers(*item) : QStringList();
        if (files.isEmpty())
            leftOut << FileNote{item->name()};
        paths += files;
    }
    const auto tell = [] { displayMessage(Text::NoMailProgram()); };
    if (paths.isEmpty())
        ioErrorNameRef(
            Text::ToFindOriginal, whyNotFound({}, items.value(0)->realToken().catID), items.value(0)->name());
    else {
        tellAboutFiles(leftOut, Text::ItemNotSent, Text::ItemsNotSent, Text::WhyItemsNotSent());
        if (!platform::composeMail(paths, tell))
            tell();
    }
}

void VXMainWindowController::setupSharing()
{
    Commands::offer(
        this, "sharingServiceCalled", [this] { sendByMail(contentSelection()); },
        [this] {
            const ItemRequest request{contentSelection()};
            return std::ranges::any_of(request.sample(), canBeShared);
        });

    constexpr int widthForSharing = 760;
    auto *share = new VXPopupButton("ToolbarButtonShare", Text::ShareSelectedFiles());
    Commands::addTo(share->menu(), Text::MenuSendByMail(), "sharingServiceCalled");
    toolbar()->add(share, widthForSharing, WindowToolbar::Needs::Selection);

    const struct {
        const char *icon;
        TextID title;
        const char *command;
        int width; // minimum width of a window that shows it
        bool opensWebSite = false;
    } buttons[] = {
        {"ToolbarButtonVideoTutorials", Text::VideoTutorials, "showVideoTutorials", 860, true},
        {"ToolbarButtonScanBarcodes", Text::ScanBarcodes, "scanBarcodes", 900},
        {"ToolbarButtonImageCapture", Text::ImportFromCamera, "imageCapture", 940},
    };
    for (const auto &[icon, title, command, width, opensWebSite] : buttons) {
        if (opensWebSite && !Prefs::hasWebSite.get())
            continue;
        auto *button = new KVColorButton(icon, title());
        connect(button, &QToolButton::clicked, this, [command = command] { Commands::run(command); });
        toolbar()->add(button, width);
    }
}
