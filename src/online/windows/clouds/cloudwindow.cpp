/*
 * Lets an online service talk to people through one window with pages for connecting, progress and
 * messages. The service opens the window by running its command, and the window registers itself
 * with the service in its constructor. Both share m_again, the work waiting for a connection, and
 * m_closesByItself. Showing the window picks a page, so a message or the progress has to be set
 * after window() returns. Hiding the window drops the waiting work.
 */
#include "online/windows/clouds/cloudwindow.h"

#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/progressview.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/multiprogress.h"
#include "core/text/common.texts.h"

#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>
#include <QTimer>
#include <QVBoxLayout>

CloudWindow *ShownCloudService::window()
{
    // Read before showGUI(), which makes the window visible. A window that was already open keeps
    // its flag, so one that people opened themselves stays open after the task.
    const bool wasOpen = m_window && m_window->isVisible();
    if (m_window)
        m_window->showGUI();
    else
        Commands::run(m_command); // creates the window
    if (m_window && !wasOpen)
        m_window->m_closesByItself = true;
    return m_window;
}

void ShownCloudService::askToConnect(const CloudOutcome &why, std::function<void()> again)
{
    // tell() may open the window, and window() then sets m_closesByItself, so the flag has to be
    // cleared after this call.
    tell(why.text());
    if (m_window)
        m_window->m_closesByItself = false; // people need the window to connect
    // Chains the requests: if A already waits and B arrives, connecting runs A, then B.
    m_again = [first = std::exchange(m_again, {}), again = std::move(again)] {
        if (first)
            first();
        again();
    };
}

void ShownCloudService::tell(const QString &message)
{
    if (CloudWindow *shown = window())
        shown->showMessage(message);
    else
        displayMessage(message);
}

void ShownCloudService::workBegins()
{
    if (CloudWindow *shown = window())
        shown->showProgress();
}

void ShownCloudService::connected()
{
    // Emptied before the call, because the work may ask to connect again and store itself in
    // m_again.
    const std::function<void()> again = std::exchange(m_again, {});
    if (!again)
        return;
    if (m_window)
        m_window->m_closesByItself = true;
    again();
}

// messagePage() runs in the initializer list and uses m_message, so m_message must stay declared
// before m_messagePage.
CloudWindow::CloudWindow(Keys keys, ShownCloudService &service)
    : ToolWindow(keys)
    , m_service(service)
    , m_pages(new QStackedWidget(this))
    , m_progress(new ProgressView(ProgressView::Title::Shown))
    , m_progressPage(new QWidget)
    , m_message(wrappingLabel())
    , m_messagePage(messagePage())
{
    service.m_window = this;
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSizeConstraint(QLayout::SetFixedSize); // the window adapts to the height of wrapped texts
    // The fixed size follows the layout's hint, so wrapped texts need a least width: with digits 8
    // pixels wide, 512 pixels.
    column->addStrut(64 * fontMetrics().horizontalAdvance('0'));
    column->addWidget(m_pages);
    auto *progressColumn = new QVBoxLayout(m_progressPage);
    progressColumn->setContentsMargins({});
    progressColumn->addWidget(m_progress);
    progressColumn->addStretch();
    addPage(m_progressPage);
    addPage(m_messagePage);

    connect(m_progress, &ProgressView::stopPressed, this,
        [this] { multiProgressStopProgress(m_service.queue().progressID()); });
    auto *soon = new QTimer(this); // progress changes more often than it can be drawn
    soon->setSingleShot(true);
    soon->callOnTimeout(this, [this] { refreshProgress(); });
    // start(0) restarts a pending timer, so a burst of changes ends in one refresh.
    Notifications::center().observe(Notify::ProgressChanged, this, [soon] { soon->start(0); });
}

QLabel *wrappingLabel()
{
    auto *label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QWidget *CloudWindow::messagePage()
{
    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    m_message->setTextInteractionFlags(Qt::TextSelectableByMouse);
    column->addWidget(m_message);
    column->addStretch();
    QPushButton *ok = plainButton(Text::OK(), [this] { leavePage(); });
    ok->setDefault(true);
    page->setFocusProxy(ok);
    column->addLayout(buttonLine({}, {ok}));
    return page;
}

// The constructor has already added two pages, so m_first, not the position in the stack, marks
// the first page.
void CloudWindow::addFirstPage(QWidget *page)
{
    addPage(page);
    setFirstPage(page);
}

void CloudWindow::setFirstPage(QWidget *page)
{
    m_first = page;
    showPage(page);
}

void CloudWindow::addPage(QWidget *page)
{
    m_pages->addWidget(page);
}

void CloudWindow::showPage(QWidget *page)
{
    m_pages->setCurrentWidget(page ? page : m_first);
}

void CloudWindow::showMessage(const QString &message)
{
    m_message->setText(message);
    showPage(m_messagePage);
    m_messagePage->setFocus();
}

void CloudWindow::showProgress()
{
    showPage(m_progressPage);
    refreshProgress();
}

// While the progress is visible here, hides it in the list of running tasks.
void CloudWindow::refreshProgress()
{
    const quint32 running = m_service.queue().progressID();
    // A message covers the progress, so meanwhile the task goes back to the list of running tasks.
    const bool isSeen = isVisible() && m_pages->currentWidget() != m_messagePage;
    for (const ProgressState &state : multiProgressStates()) {
        if (state.id != running)
            continue;
        if (state.hasOwnWindow != isSeen)
            multiProgressSetHasOwnWindow(running, isSeen);
        return m_progress->show(state);
    }
    // No state has the running ID. The page stays while the queue still has work, as between two
    // tasks.
    if (m_pages->currentWidget() == m_progressPage && m_service.queue().isIdle())
        leavePage();
}

void CloudWindow::leavePage()
{
    if (m_closesByItself)
        close();
    else
        showPage(nullptr);
}

void CloudWindow::showEvent(QShowEvent *event)
{
    ToolWindow::showEvent(event);
    // Spontaneous events come from the window system, such as when a minimized window is restored,
    // and keep the page.
    if (!event->spontaneous()) {
        showPage(nullptr);
        if (!m_service.queue().isIdle())
            showProgress();
    }
}

void CloudWindow::hideEvent(QHideEvent *event)
{
    if (!event->spontaneous()) {
        // Closing the window gives up on the waiting work: connecting later won't start it.
        m_service.m_again = {};
        m_closesByItself = false;
    }
    ToolWindow::hideEvent(event);
    refreshProgress();
}
