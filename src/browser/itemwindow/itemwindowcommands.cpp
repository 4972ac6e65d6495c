// The commands that menus, keys and scripts can run in the window.
#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/navigation/history.h"
#include "browser/navigation/navigationbar.h"
#include "browser/viewer/tavquicklook.h"
#include "browser/views/itemviewcontroller.h"
#include "browser/views/listcolumns.h"
#include "browser/viewsettings/viewsettings.h"
#include "catalog/database/database.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/printing.h"
#include "controls/editors/fieldparts.h"
#include "core/feedback/waitingpeople.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/inspector.h"

#include <QMouseEvent>
#include <QWindow>

void ItemWindowController::offerViewCommands()
{
    for (const ViewStyle &entry : viewStyles()) {
        Commands::offer(
            this, entry.command, [this, &entry](int) { setCurrentViewStyle(entry.style); },
            [this, &entry](int) {
                return CommandState{.enabled = entry.suits(m_root.get()), .checked = entry.style == m_style};
            });
    }
    Commands::offer(
        this, "inspectorMenuAction",
        [this](int) { showHideInspector(!m_panes->isShown(WindowPanes::Inspector)); },
        [this](int) { return CommandState{.checked = m_panes->isShown(WindowPanes::Inspector)}; });
    Commands::offer(
        this, "mapMenuAction", [this](int) { showHideMap(!showsMap()); },
        [this](int) { return CommandState{.checked = showsMap()}; });
    // People can also choose the commands that move the focus while another window is in front.
    Commands::offer(this, "activateInspector", [this] {
        showWindow();
        showHideInspector(true);
        m_inspector->setFocus(Qt::ShortcutFocusReason);
    });
    for (const auto &[name, field] : {std::pair{"editKeywords", VXInspectorFieldTag::Keywords},
             {"editPersons", VXInspectorFieldTag::People}}) {
        Commands::offer(this, name, [this, field = field] {
            showWindow();
            showHideInspector(true);
            m_inspector->activateEditFieldByID({field, {}});
        });
    }
    Commands::offer(
        this, "tavQuickLookSelection",
        [this] { TavQuickLook::singleton().showItem(activeSelection().first(), this); },
        [this] {
            const ItemRef first = activeSelection().value(0);
            return first && TavQuickLook::canShowItem(*first);
        });
    const auto playPause = [this] {
        if (m_view->canPlayPause())
            m_view->playPauseCurrentItem();
        else
            m_inspector->playKeyPressed();
    };
    Commands::offer(this, "playPauseItem", playPause,
        [this] { return m_view->canPlayPause() || m_inspector->canPlayPause(); });
    Commands::offer(this, "activateContentView", [this] {
        showWindow();
        m_view->makeFirstResponder();
    });
    Commands::offer(this, "activateDisplayFilter", [this] {
        showWindow();
        m_navBar->focusFilterField();
    });
    Commands::offer(
        this, "clearDisplayFilter", [this] { m_navBar->resetDisplayFilter(); },
        [this] { return m_navBar->displayFilterActive(); });

    offerColumnCommands();
    Commands::offer(
        this, "showHideViewSettings",
        [this](int) { VXViewSettings::showHideViewSettingsForStyle(m_style, this); },
        [](int) { return CommandState{.checked = VXViewSettings::isShown()}; });
    Commands::offer(
        this, "viewShowViewSettings", [this] { VXViewSettings::viewShowViewSettings(m_style, this); });

    const auto print = [this] { printView(*activeView(), activeView()->nameOfRootItem(), this); };
    Commands::offer(this, "printWindow", print, [this] { return activeView()->numItemsInView() > 0; });
    Commands::offer(this, "runPageLayout", [this] { runPageLayout(this); });
    const auto reload = [] {
        VXCoreDatabase::instance()->reloadDatabaseFolder().ignore(
            "it is being read already, or people chose to stay");
    };
    Commands::offer(this, "relodDatabase", reload,
        [] { return VXCoreDatabase::instance() && VXCoreDatabase::instance()->doneLoading(); });
}

void ItemWindowController::offerColumnCommands()
{
    const auto showColumns = [](bool ofPhotos) {
        enableAllColumns(ListColumn::Group::EXIF, ofPhotos);
        enableAllColumns(ListColumn::Group::IPTC, ofPhotos);
        enableAllColumns(ListColumn::Group::ID3, !ofPhotos);
    };
    const auto hasColumns = [this] { return m_style == VXViewStyle::List; };
    Commands::offer(
        this, "showPhotoColumns", [=] { showColumns(true); }, hasColumns);
    Commands::offer(
        this, "showMusicColumns", [=] { showColumns(false); }, hasColumns);
}

void ItemWindowController::offerNavigationCommands()
{
    Commands::offer(
        this, "goBack", [this] { m_history->doNagivation(true); }, [this] { return m_history->canGoBack(); });
    Commands::offer(
        this, "goForward", [this] { m_history->doNagivation(false); },
        [this] { return m_history->canGoForward(); });
    Commands::offer(
        this, "goOneLevelUp", [this] { goOneLevelUp(); }, [this] { return canGoOneLevelUp(); });

    const auto hasNeighbours = [this] { return m_view->numSelected() > 0 && m_view->numItemsInView() > 1; };
    // If people are editing a field, the same field of the next item gets the focus.
    const auto go = [this](bool toNext) {
        const std::optional<VXInspector::FieldID> field = m_inspector->currentlyEditedFieldID();
        m_inspector->endEditing();
        if (!field && m_inspector->hasFocus())
            m_view->makeFirstResponder();
        if (!m_view->goToNextOrPreviousItem(toNext) || !field)
            return;
        inspectSelection();
        m_inspector->activateEditFieldByID(*field);
    };
    Commands::offer(
        this, "goToNextItem", [go] { go(true); }, hasNeighbours);
    Commands::offer(
        this, "goToPreviousItem", [go] { go(false); }, hasNeighbours);
    const auto hasItems = [this] { return m_view->numItemsInView() > 0; };
    Commands::offer(
        this, "invertSelection", [this] { m_view->invertSelection(); }, hasItems);
    // The inspector itself has the focus if the field is gone in which people want to select text.
    Commands::offer(
        this, "selectAll", [this] { activeView()->selectAll(); },
        [this] { return activeView()->numItemsInView() > 0 && !m_inspector->hasFocus(); });
}

void ItemWindowController::offerItemCommands(ItemWindowCalls calls)
{
    VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    calls.activeSelection = [this] { return activeSelection(); };
    calls.activeView = [this] { return activeView(); };
    hub.attachWindow(this, this, std::move(calls));
    Commands::offer(
        this, "openDocument", [this] { activeView()->openItems(); },
        [this, &hub] {
            return activeView() == m_view
                ? m_view->numSelected() > 0
                : hub.validateMenuItem("openInSeparateWindow", activeSelection(), this).enabled;
        });
}

// The mouse buttons Back and Forward work anywhere in the window. Views must not treat them as clicks.
void ItemWindowController::showEvent(QShowEvent *event)
{
    windowHandle()->installEventFilter(this);
    WaitingPeople::watchForPresses(windowHandle());
    QMainWindow::showEvent(event);
}

bool ItemWindowController::eventFilter(QObject *watched, QEvent *event)
{
    const auto *mouse = watched == windowHandle() ? dynamic_cast<QMouseEvent *>(event) : nullptr;
    if (!mouse || !(mouse->button() & (Qt::BackButton | Qt::ForwardButton)))
        return QMainWindow::eventFilter(watched, event);
    if (mouse->type() == QEvent::MouseButtonRelease)
        m_history->doNagivation(mouse->button() == Qt::BackButton);
    return true;
}

// After a click beside the fields of the inspector, the arrow keys return to the items.
void ItemWindowController::keyPressEvent(QKeyEvent *event)
{
    if (!m_inspector->hasFocus() || !isArrowKey(*event))
        return QMainWindow::keyPressEvent(event);
    activeView()->makeFirstResponder();
    QCoreApplication::sendEvent(focusWidget(), event);
}
