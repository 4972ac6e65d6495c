#include "controls/dialogs/progresswindow.h"

#include "controls/commands/commands.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/modalprogresswindow.h"
#include "controls/dialogs/progressview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/multiprogress.h"

#include <QCloseEvent>
#include <QFrame>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

static constexpr int firstWidth = 480;
static constexpr double largestPartOfScreen = 0.6;

// It has no close button, because without the window people couldn't stop the work.
ProgressWindow::ProgressWindow()
    : QWidget(nullptr,
        Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint
            | Qt::WindowMinimizeButtonHint)
    , m_scroll(new QScrollArea(this))
{
    setAttribute(Qt::WA_QuitOnClose, false);
    setAttribute(Qt::WA_ShowWithoutActivating); // people may be typing elsewhere
    setWindowTitle(Text::RunningTasks());
    auto *list = new QWidget;
    m_list = new QVBoxLayout(list);
    m_list->setContentsMargins(0, 0, 0, 0);
    m_list->setSpacing(0);
    m_list->addStretch();
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setFocusPolicy(Qt::NoFocus); // it scrolls to the button that has the focus
    m_scroll->setWidgetResizable(true);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroll->setWidget(list);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_scroll);
    resize(firstWidth, 0);

    // Updates are combined, because work reports progress more often than the window can draw it.
    auto *soon = new QTimer(this);
    soon->setSingleShot(true);
    soon->callOnTimeout(this, [this] { refresh(); });
    Notifications::center().observe(Notify::ProgressChanged, this, [soon] { soon->start(0); });

    const auto comeToFront = [this] {
        showNormal();
        raise();
        activateWindow();
    };
    auto *fromAnyWindow = new QObject(this); // a window only offers its commands while it's in front
    Commands::offer(fromAnyWindow, "showRunningTasks", comeToFront, [this] { return isVisible(); });
}

void ProgressWindow::refresh()
{
    QList<quint32> ids;
    bool hasNew = false;
    for (const ProgressState &state : multiProgressStates()) {
        if (state.isCancelled || state.hasOwnWindow) // canceled work ends soon
            continue;
        ids.append(state.id);
        hasNew = hasNew || !m_views.contains(state.id);
        ProgressView *view = m_views.contains(state.id) ? m_views[state.id] : addView(state.id);
        view->show(state);
    }
    removeViewsExcept(ids);
    fitToViews(); // a view also grows when it gets its first picture or name
    if (ids.isEmpty()) {
        hide();
    } else if (hasNew) {
        if (!isVisible())
            setFocus(); // not a button, because people may be typing when the window opens
        show();
        raise();
    }
}

ProgressView *ProgressWindow::addView(quint32 id)
{
    auto *view = new ProgressView(ProgressView::Title::Shown);
    connect(view, &ProgressView::stopPressed, this, [id] { multiProgressStopProgress(id); });
    connect(view, &ProgressView::pausePressed, this, [id] {
        for (const ProgressState &state : multiProgressStates()) {
            if (state.id == id)
                multiProgressSetPaused(id, !state.isPaused);
        }
    });
    m_list->insertWidget(m_list->count() - 1, view);
    m_views.insert(id, view);
    return view;
}

void ProgressWindow::removeViewsExcept(const QList<quint32> &ids)
{
    m_views.removeIf([&](const std::pair<const quint32 &, ProgressView *&> &entry) {
        if (ids.contains(entry.first))
            return false;
        entry.second->hide();
        entry.second->deleteLater(); // one of its buttons may be calling us
        return true;
    });
}

void ProgressWindow::fitToViews()
{
    int height = 0;
    for (const ProgressView *view : std::as_const(m_views))
        height += view->sizeHint().height();
    const int largest = int(screen()->availableGeometry().height() * largestPartOfScreen);
    setFixedHeight(qMin(height, largest));
}

// The desktop can close the window anyway. It is only hidden then; otherwise quitting would have to wait for
// it.
void ProgressWindow::closeEvent(QCloseEvent *event)
{
    event->accept();
    if (!m_views.isEmpty())
        QTimer::singleShot(0, this, &QWidget::showMinimized);
}

void showProgressInWindows()
{
    new ProgressWindow;
    new ModalProgressWindow;
}
