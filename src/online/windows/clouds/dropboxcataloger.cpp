/*
 * Shows the state of the Dropbox connection, starts and ends it, and shows links to files. The
 * status, the explanation and the buttons' texts are derived in updateLinkStatus(), which runs
 * again whenever the connection, the app key or the catalogs may have changed. Connecting
 * continues in a browser and comes back as a notification to statusHasChanged(), which has the
 * account name fetched on another thread and lets the service go on with waiting work.
 */
#include "online/windows/clouds/dropboxcataloger.h"

#include "catalog/library/cataloglookups.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/appearance.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/webpage.h"
#include "core/text/common.texts.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/dropboxclient.h"
#include "online/clouds/dropboxlink.h"
#include "online/services/servicereply.h"
#include "online/windows/clouds/dropbox.texts.h"
#include "online/windows/clouds/dropboxservice.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>
#include <thread>

// linkPage() runs in the initializer list, so m_linkExplanation and m_url must stay declared
// before m_linkPage.
VXDropboxCataloger::VXDropboxCataloger()
    : CloudWindow(keys, DropboxService::singleton())
    , m_status(new QLabel)
    , m_explanation(wrappingLabel())
    , m_appKey(new QLineEdit)
    , m_linkExplanation(wrappingLabel())
    , m_url(new QLineEdit)
    , m_linkPage(linkPage())
{
    setWindowTitle(Text::DropboxTitle());
    addFirstPage(accountPage());
    addPage(m_linkPage);
    Notifications::center().observe(
        Notify::DropboxStatusChanged, this, [this](const QString &failure) { statusHasChanged(failure); });
    // A first catalog of the account turns the button's text from Catalog into UpdateCatalog.
    Notifications::center().observe(Notify::CatalogingDone, this, [this] { updateLinkStatus(); });
    Prefs::dropboxAppKey.follow(this, [this](const QString &) { updateLinkStatus(); });
}

QWidget *VXDropboxCataloger::accountPage()
{
    // Both buttons start without text; updateLinkStatus() fills it in.
    m_linkUnlink = plainButton({}, [this] { linkUnlinkAction(); });
    m_firstAction = plainButton({}, [] { DropboxService::singleton().catalogDropbox(); });
    m_appKey->setPlaceholderText(Text::DropboxAppKey());
    // The field has no label, so screen readers need a name.
    m_appKey->setAccessibleName(Text::DropboxAppKey());
    bound(m_appKey, Prefs::dropboxAppKey);
    QFont bold = m_status->font();
    bold.setBold(true);
    m_status->setFont(bold);
    // Markup in an account name has to appear as plain letters.
    m_status->setTextFormat(Qt::PlainText);

    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    column->addLayout(dialogHeading(KVAppearance::singleton().coloredImageNamed("DiskIconDropbox"),
        Text::DropboxTitle(), Text::WhatDropboxIsFor()));
    column->addWidget(m_status);
    column->addWidget(m_explanation);
    column->addWidget(m_appKey);
    column->addStretch();
    column->addLayout(buttonLine({m_linkUnlink}, {m_firstAction}));
    return page;
}

QWidget *VXDropboxCataloger::linkPage()
{
    m_url->setReadOnly(true);
    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    m_linkExplanation->setBuddy(m_url);
    column->addWidget(m_linkExplanation);
    column->addWidget(m_url);
    column->addStretch();
    QPushButton *copy =
        plainButton(Text::CopyLink(), [this] { QGuiApplication::clipboard()->setText(m_url->text()); });
    QPushButton *open = plainButton(Text::OpenLink(), [this] { openWebPage(m_url->text()); });
    column->addLayout(buttonLine({copy, open}, {plainButton(Text::OK(), [this] { leavePage(); })}));
    page->setFocusProxy(copy);
    return page;
}

// Shows the link only if it's the address of a web page.
void VXDropboxCataloger::showLink(const QString &fileName, const QString &link)
{
    m_linkExplanation->setText(Text::DropboxLinkLasts(fileName));
    m_url->setText(webPageIn(link));
    m_url->setAccessibleName(m_linkExplanation->text());
    // Shows a long address from its start, not its end.
    m_url->setCursorPosition(0);
    showPage(m_linkPage);
    m_linkPage->setFocus();
}

void VXDropboxCataloger::showEvent(QShowEvent *event)
{
    CloudWindow::showEvent(event);
    updateLinkStatus();
    loadAccountName();
}

// Connecting only begins here; its outcome arrives later in statusHasChanged().
void VXDropboxCataloger::linkUnlinkAction()
{
    DropboxLink &link = DropboxLink::singleton();
    if (link.isLinked())
        link.unlink();
    else
        link.showPage(link.begin());
    updateLinkStatus();
}

// A null text means that nothing failed. After a failure, the waiting work stays stored for the
// next attempt, until the window is hidden.
void VXDropboxCataloger::statusHasChanged(const QString &failure)
{
    if (isVisible())
        showGUI(); // people are coming back from their browser
    updateLinkStatus();
    if (!failure.isNull())
        return showMessage(failure);
    if (!DropboxLink::singleton().isLinked())
        return;
    // The name arrives later from another thread; the waiting work starts without it.
    loadAccountName();
    DropboxService::singleton().connected();
}

void VXDropboxCataloger::loadAccountName()
{
    DropboxLink &link = DropboxLink::singleton();
    // One request at a time, and none if there is no connection or the name is already known.
    if (m_isLoadingName || !link.isLinked() || !link.account().name.isEmpty())
        return;
    m_isLoadingName = true;
    // The request would block the window, so it gets its own thread. The window may be deleted
    // meanwhile, so its pointer is tested and used on the main thread, in show.
    std::thread([window = QPointer(this)] {
        UnseenProgress progress;
        CloudOutcome outcome;
        // The returned name isn't used: updateLinkStatus() reads it from the link's account.
        DropboxClient(progress).accountName(&outcome);
        const auto show = [=] {
            if (!window)
                return;
            window->m_isLoadingName = false;
            window->updateLinkStatus();
            // In that case, the window already says that they aren't connected.
            if (!outcome.isDone() && !outcome.needsPeople)
                window->showMessage(outcome.text());
        };
        RunLoop::onMain(show, false);
    }).detach();
}

// For example, without a connection and a key, the status is NotConnected, the explanation asks
// for the key, and Connect is disabled. Entering a key runs this again and enables the button.
void VXDropboxCataloger::updateLinkStatus()
{
    const DropboxLink &link = DropboxLink::singleton();
    const bool isLinked = link.isLinked(), needsKey = !isLinked && !DropboxLink::hasAppKey();
    const QString account = link.account().name;
    const bool hasCatalog = !account.isEmpty() && dbGetCatalogForCloudID(account, CatalogField::DropboxId);
    m_status->setText(!isLinked ? Text::NotConnected()
            : account.isEmpty() ? Text::Connected()
                                : Text::ConnectedAs(account));
    m_explanation->setText(needsKey ? Text::DropboxNeedsAppKey()
            : isLinked              ? Text::DropboxIsNotKept()
            : link.isUnderWay()     ? Text::DropboxIsAwaited()
                                    : Text::HowToConnectDropbox());
    m_explanation->setVisible(!isLinked || !link.isKept());
    // People are asked for a key if they aren't connected and the program has none by default.
    m_appKey->setVisible(!isLinked && Prefs::dropboxAppKey.byDefault().isEmpty());
    m_linkUnlink->setText(isLinked ? Text::Disconnect() : Text::Connect());
    // needsKey is false while connected, so Disconnect stays available.
    m_linkUnlink->setEnabled(!needsKey);
    m_firstAction->setText(hasCatalog ? Text::UpdateCatalog() : Text::Catalog());
    // catalogDropbox() finds the catalog by the account name, so the button has to wait for the
    // name.
    m_firstAction->setEnabled(!account.isEmpty());
}
