#include "controls/dialogs/modalprogresswindow.h"

#include "controls/commands/commands.h"
#include "controls/dialogs/heldinput.h"
#include "controls/dialogs/progressview.h"
#include "controls/dialogs/typing.h"
#include "controls/dialogs/windowposition.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/modalprogress.h"

#include <QApplication>
#include <QCloseEvent>
#include <QVBoxLayout>
#include <QWindow>

static constexpr int panelWidth = 460;
static constexpr int lookAgainMs = 500; // used while a question is open, since the work may end soon after it

ModalProgressWindow::ModalProgressWindow()
    : m_view(new ProgressView(ProgressView::Title::InWindowFrame, this))
    , m_held(new HeldInput(this))
{
    setAttribute(Qt::WA_QuitOnClose, false);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSizeConstraint(QLayout::SetFixedSize); // the text can still grow after the panel has opened
    layout->addWidget(m_view);
    m_view->setFixedWidth(panelWidth);
    connect(m_view, &ProgressView::stopPressed, this, &QDialog::reject);

    Typing::watch();
    m_soon.setSingleShot(true);
    m_soon.callOnTimeout(this, [this] { refresh(); });
    Notifications::center().observe(Notify::ModalProgressChanged, this, [this] {
        const VXModalProgress &progress = VXModalProgress::sharedProgress();
        if (!progress.isPanelOpen()) {
            m_soon.stop();
            hide(); // immediately, so that the window behind it gets keys again
        } else if (!m_soon.isActive()) {
            m_soon.start(0);
        }
        if (progress.givesInputBack())
            m_held->begin();
        else
            m_held->end();
    });
}

static bool questionIsOpen()
{
    const QWindow *dialog = QGuiApplication::modalWindow();
    return dialog && dialog->modality() == Qt::ApplicationModal;
}

void ModalProgressWindow::refresh()
{
    const ProgressState state = VXModalProgress::sharedProgress().state();
    setWindowTitle(state.title);
    m_view->show(state);
    if (isVisible())
        return;
    if (questionIsOpen())
        return m_soon.start(lookAgainMs);
    if (Typing::watch().isUnderWay())
        return m_soon.start(Typing::watch().untilPause());
    adjustSize();
    setFocus(); // not the button, because people may be typing when the window opens
    moveOverWindowToCover(this);
    setModal(!m_held->isHolding());
    if (m_held->isHolding())
        m_held->panelOpens();
    leaveKeysToOtherProgram(this);
    show();
}

void ModalProgressWindow::setVisible(bool visible)
{
    if (!visible)
        returnToWindowBefore(this);
    QDialog::setVisible(visible);
}

void ModalProgressWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Undo))
        Commands::run("undo");
    else if (event->matches(QKeySequence::Redo))
        Commands::run("redo");
    else
        QDialog::keyPressEvent(event);
}

void ModalProgressWindow::reject()
{
    m_held->drop();
    VXModalProgress::sharedProgress().cancelTheProgress();
}

// Always accepted, since the program couldn't quit otherwise. If the work hasn't ended, the window opens
// again.
void ModalProgressWindow::closeEvent(QCloseEvent *event)
{
    reject();
    event->accept();
}
