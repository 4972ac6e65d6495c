#include "controls/dialogs/modalprogresswindow.h"

#include "controls/dialogs/progressview.h"
#include "controls/dialogs/windowposition.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/modalprogress.h"

#include <QApplication>
#include <QCloseEvent>
#include <QVBoxLayout>
#include <QWindow>

static constexpr int panelWidth = 460;
static constexpr int lookAgainMs = 500; // while a question is open; the work may be over soon after it

ModalProgressWindow::ModalProgressWindow()
    : m_view(new ProgressView(ProgressView::Title::InWindowFrame, this))
{
    setModal(true);
    setAttribute(Qt::WA_QuitOnClose, false);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view);
    connect(m_view, &ProgressView::stopPressed, this, &QDialog::reject);

    m_soon.setSingleShot(true);
    m_soon.callOnTimeout(this, [this] { refresh(); });
    Notifications::center().observe(Notify::ModalProgressChanged, this, [this] {
        if (!VXModalProgress::sharedProgress().isPanelOpen()) {
            m_soon.stop();
            hide(); // at once, so that the window behind it takes keys again
        } else if (!m_soon.isActive()) {
            m_soon.start(0);
        }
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
    setFixedSize(panelWidth, sizeHint().height());
    setFocus(); // not the button: people may be typing when the panel opens
    moveOverWindowToCover(this);
    show();
}

void ModalProgressWindow::reject()
{
    VXModalProgress::sharedProgress().cancelTheProgress();
}

// Accepted, or the program could not be quit. While the work has not ended, the panel comes back.
void ModalProgressWindow::closeEvent(QCloseEvent *event)
{
    reject();
    event->accept();
}
