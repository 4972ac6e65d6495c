#include "controls/dialogs/modalprogresswindow.h"

#include "controls/dialogs/progressview.h"
#include "controls/dialogs/windowposition.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/modalprogress.h"

#include <QApplication>
#include <QCloseEvent>
#include <QTimer>
#include <QVBoxLayout>

static constexpr int panelWidth = 460;

ModalProgressWindow::ModalProgressWindow()
    : m_view(new ProgressView(ProgressView::Title::InWindowFrame, this))
{
    setModal(true);
    setAttribute(Qt::WA_QuitOnClose, false);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view);
    connect(m_view, &ProgressView::stopPressed, this, &QDialog::reject);

    auto *soon = new QTimer(this);
    soon->setSingleShot(true);
    soon->callOnTimeout(this, [this] { refresh(); });
    Notifications::center().observe(Notify::ModalProgressChanged, this, [this, soon](const std::any &) {
        if (VXModalProgress::sharedProgress().isPanelOpen())
            return soon->start(0);
        hide(); // at once, so that the window behind it takes keys again
        passFocusOn(this);
    });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] { passFocusOn(this); });
}

void ModalProgressWindow::refresh()
{
    const VXModalProgress &progress = VXModalProgress::sharedProgress();
    if (!progress.isPanelOpen())
        return;
    const ProgressState state = progress.state();
    setWindowTitle(state.title);
    m_view->show(state);
    if (isVisible())
        return;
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
