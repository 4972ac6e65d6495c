#include "controls/dialogs/heldinput.h"

#include "controls/dialogs/focusrefusal.h"
#include "controls/dialogs/itemplaces.h"
#include "controls/dialogs/namedialog.h"
#include "controls/dialogs/typing.h"
#include "controls/dialogs/windowposition.h"
#include "controls/editors/fieldparts.h"
#include "controls/editors/starrating.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/waitingpeople.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QInputMethod>
#include <QKeyEvent>
#include <QScopedValueRollback>

// Qt exports this for its test library. Without it, a key that the program sends can't run a shortcut.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject *receiver, ulong timestamp, int key,
    Qt::KeyboardModifiers modifiers, const QString &text, bool isAutoRepeat, ushort count);

HeldInput::HeldInput(QDialog *panel)
    : QObject(panel)
    , m_panel(panel)
{
}

static constexpr std::chrono::seconds untilFocusReturns(1); // some desktops never give it back
static constexpr std::chrono::seconds untilShown(1); // some work goes on in small steps without an end

// People open this only to type a name, so the next keys are meant for it.
static NameDialog *openNameDialog()
{
    return dynamic_cast<NameDialog *>(QApplication::activeModalWidget());
}

// People have to look at a question that opens, and what they pressed before wasn't meant for it.
static bool dialogIsOpen()
{
    return QApplication::activeModalWidget() && !openNameDialog();
}

// Menus open only because people want to choose something, so the next keys are meant for them.
static bool menuIsOpen()
{
    return QApplication::activePopupWidget();
}

void HeldInput::begin()
{
    if (m_isWorking || dialogIsOpen() || menuIsOpen())
        return;
    m_isWorking = true;
    if (!m_call) {
        m_call = new QObject;
        m_call->deleteLater(); // Qt does it when the call has returned to its event loop
    }
    qApp->installEventFilter(this);
    VXModalProgress::sharedProgress().setInputIsHeld(true);
}

void HeldInput::panelOpens()
{
    if (const QWidget *front = windowToCover())
        m_window = front->windowHandle();
    m_panel->winId(); // creates its window
    m_panel->windowHandle()->setTransientParent(m_window); // or a click on that window would hide the panel
}

void HeldInput::end()
{
    if (!std::exchange(m_isWorking, false))
        return;
    VXModalProgress::sharedProgress().setInputIsHeld(false);
    m_focusReturns.setRemainingTime(untilFocusReturns);
    m_isShown.setRemainingTime(untilShown);
    if (!m_isGivingBack)
        giveBackSoon(0);
}

void HeldInput::giveBackSoon(double seconds)
{
    m_isGivingBack = true;
    RunLoop::after(
        seconds, this, [this] { giveBackNext(); }, RunLoop::During::Always);
}

void HeldInput::drop()
{
    // The program asks only once for a window to close.
    std::erase_if(m_events, [](const Input &one) { return one.event->type() != QEvent::Close; });
}

static bool isClick(const QEvent &event)
{
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
}

static bool selectsOrRates(const QObject *receiver)
{
    return dynamic_cast<const ItemPlaces *>(receiver) || dynamic_cast<const StarRatingControl *>(receiver);
}

static bool opensNothing(const QMouseEvent &click, const QObject *clicked)
{
    const bool isDouble = click.type() == QEvent::MouseButtonDblClick;
    return click.button() == Qt::LeftButton
        && (Typing::isField(clicked) || (selectsOrRates(clicked) && !isDouble));
}

static bool opensNothing(const QKeyEvent &key, const QObject *focus)
{
    if (key.matches(QKeySequence::Quit) || key.matches(QKeySequence::Close))
        return true; // when people return, they don't expect the window to be there
    if (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock)
        return true;
    if (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return false;
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab)
        return true;
    if (Typing::isField(focus))
        return !key.text().isEmpty(); // Down opens the menus of some fields
    const bool isDigit = key.key() >= Qt::Key_0 && key.key() <= Qt::Key_9;
    return selectsOrRates(focus) && (isDigit || isArrowKey(key));
}

// While people are in another program, a menu, question or preview would take the keys that they type there.
// So only text for fields, ratings, and the choice of photos go on without them.
bool HeldInput::needsPeople(const Input &input)
{
    const QEvent &event = *input.event;
    if (input.place)
        return !opensNothing(static_cast<const QMouseEvent &>(event), input.place->receiver());
    const QObject *focus = input.window->focusObject();
    if (event.type() == QEvent::KeyPress)
        return !opensNothing(static_cast<const QKeyEvent &>(event), focus);
    return event.type() == QEvent::ContextMenu
        || (event.type() == QEvent::InputMethod && !Typing::isField(focus));
}

bool HeldInput::awaitsPeople()
{
    const QWindow *next = m_events.empty() ? nullptr : m_events.front().window.data();
    const QWindow *front = QGuiApplication::focusWindow();
    m_hadFocus |= front != nullptr;
    if (!next || !next->isVisible() || menuIsOpen() || !needsPeople(m_events.front()))
        return m_awaitsPeople = false;
    const bool areElsewhere = front ? otherProgramHasFocus() : m_hadFocus;
    return m_awaitsPeople = areElsewhere || (m_awaitsPeople && front != next);
}

// False until the windows, above all the inspector, show what the work and the last input led to.
bool HeldInput::windowsAreReady() const
{
    const bool isShowing = RunLoop::hasDueCalls() && !RunLoop::isModal() && !m_isShown.hasExpired();
    const bool hasFocus = QGuiApplication::focusWindow() || menuIsOpen(); // Qt doesn't count menus
    const bool isFocusMoving = !hasFocus && !m_focusReturns.hasExpired();
    const bool hasReturned = !m_call || openNameDialog();
    return hasReturned && !isShowing && !isFocusMoving && !VXModalProgress::sharedProgress().holdsInput();
}

// Shortcuts only run in the active window, and fields only save what people typed when they lose the focus
// there. So the window that gets input counts as active until it has everything. The desktop isn't asked to
// bring it to the front, because people may be using another window or program by now.
QWidget *HeldInput::windowToActivate() const
{
    const bool givesNext = !m_events.empty() && !m_awaitsPeople;
    const QWindow *window = givesNext ? m_events.front().window.data() : QGuiApplication::focusWindow();
    const bool canBeActive = window ? window->isVisible() && window->type() != Qt::ToolTip : !givesNext;
    return canBeActive && !menuIsOpen() ? widgetOf(window) : QApplication::activeWindow();
}

void HeldInput::activate(QWidget *window)
{
    m_background.reset();
    if (window && window->windowHandle() != QGuiApplication::focusWindow())
        m_background.emplace(window->windowHandle());
    QApplication::setActiveWindow(window);
    if (!window)
        Notifications::center().post(Notify::ResignedActive); // saves the last field
}

// A menu that opens only now gets the next keys for its window. If people clicked beside it instead, or went
// elsewhere, it closes, as it would have if it had opened at once.
void HeldInput::closeLeftMenus()
{
    const auto isLeft = [this](const QWidget &menu) {
        if (m_events.empty())
            return otherProgramHasFocus();
        const Input &next = m_events.front();
        const QWidget *active = QApplication::activeWindow(); // never a menu
        const bool isBeside = isClick(*next.event) || !active || next.window != active->windowHandle();
        return isBeside && next.window != menu.windowHandle();
    };
    QWidget *menu = QApplication::activePopupWidget();
    while (menu && isLeft(*menu) && menu->close())
        menu = QApplication::activePopupWidget();
}

void HeldInput::giveBackNext()
{
    constexpr double moment = 0.02;
    if (dialogIsOpen()) {
        drop();
        if (!m_events.empty())
            return giveBackSoon(moment);
    } else if (!windowsAreReady()) {
        return giveBackSoon(moment);
    }
    closeLeftMenus();
    if (!m_events.empty() && m_events.front().place)
        m_events.front().place->findFieldAgain();
    else if (const NameDialog *dialog = openNameDialog(); dialog && !m_events.empty())
        m_events.front().window = dialog->windowHandle();
    const bool isWaiting = awaitsPeople();
    if (QWidget *window = windowToActivate(); window != QApplication::activeWindow()) {
        giveBackSoon(0); // before the window left saves a field, during which people may continue
        return activate(window);
    }
    if (widgetOf(QGuiApplication::focusWindow()) == QApplication::activeWindow())
        m_background.reset(); // people may have returned to it
    if (isWaiting)
        return giveBackSoon(moment);
    if (m_events.empty()) {
        m_isGivingBack = false;
        m_background.reset();
        if (!m_isWorking) {
            qApp->removeEventFilter(this);
            takeText(false);
        }
        return;
    }
    const Input next = std::move(m_events.front());
    m_events.pop_front();
    m_isShown.setRemainingTime(untilShown);
    giveBackSoon(0); // before sending it, because it can start work during which people may continue
    send(next);
}

static bool isKey(const QEvent &event)
{
    return event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
}

// People close Quick Look and some other windows with these keys to return to the window before.
static bool leavesWindow(const QEvent &event)
{
    const int key = isKey(event) ? static_cast<const QKeyEvent &>(event).key() : 0;
    return key == Qt::Key_Space || key == Qt::Key_Escape;
}

void HeldInput::send(const Input &input)
{
    const auto canTakeIt = [&] { return input.window && input.window->isVisible(); };
    if (!canTakeIt()) {
        if (isClick(*input.event))
            drop();
        return;
    }
    const UndoScope step;
    if (input.place)
        return sendClick(input);
    if (input.event->type() == QEvent::InputMethod)
        return sendText(input);
    if (input.event->type() == QEvent::Close) {
        input.window->close();
        return;
    }
    if (input.event->type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(*input.event);
        if (qt_sendShortcutOverrideEvent(input.window, key.timestamp(), key.key(), key.modifiers(),
                key.text(), key.isAutoRepeat(), ushort(key.count())))
            return;
    }
    if (!canTakeIt())
        return;
    QCoreApplication::sendEvent(input.window, input.event.get());
    if (input.window && !input.window->isVisible() && leavesWindow(*input.event))
        continueInWindowBefore(input.window);
}

// The next keys are for the window to which people return. But if they pressed Space or Escape again, it was
// because the one that they wanted to close was still open.
void HeldInput::continueInWindowBefore(const QWindow *closed)
{
    const QWidget *before = windowToCover();
    while (!m_events.empty() && m_events.front().window == closed && leavesWindow(*m_events.front().event))
        m_events.pop_front();
    for (Input &next : m_events) {
        const bool isTyped = isKey(*next.event) || next.event->type() == QEvent::InputMethod;
        if (before && isTyped && next.window == closed)
            next.window = before->windowHandle();
    }
}

void HeldInput::sendClick(const Input &input)
{
    const auto &click = static_cast<const QMouseEvent &>(*input.event);
    const bool isPress = isClick(click);
    const bool hasShift = click.modifiers() & Qt::ShiftModifier;
    if (isPress && (!input.place->now() || (hasShift && !input.place->isUnchanged()))) {
        input.place->focusPane();
        return drop();
    }
    if (isPress)
        input.place->takeFocus(); // this can end the renaming of an item, which then moves
    const std::optional<QPoint> now = input.place->now();
    if (!input.window || (isPress && !now))
        return drop();
    const QPoint position = now.value_or(click.position().toPoint());
    QMouseEvent moved(click.type(), position, input.window->mapToGlobal(position), click.button(),
        click.buttons(), click.modifiers(), click.pointingDevice());
    moved.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(input.window, &moved);
}

void HeldInput::sendText(const Input &input)
{
    QWidget *focus = QApplication::focusWidget();
    if (focus && focus->testAttribute(Qt::WA_InputMethodEnabled)) {
        const QScopedValueRollback sending(m_isSendingText, true);
        QCoreApplication::sendEvent(focus, input.event.get());
        return;
    }
    // Lists take only keys.
    for (const QChar letter : static_cast<const QInputMethodEvent &>(*input.event).commitString()) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
            send({input.window,
                std::make_unique<QKeyEvent>(type, letter.toUpper().unicode(), Qt::NoModifier, letter)});
    }
}

// Input methods, also the one that makes "é" of two keys, work only while the focus takes text. Here, people
// type text before its field has the focus. So eventFilter() answers for the focus.
void HeldInput::takeText(bool take)
{
    if (std::exchange(m_takesText, take) != take)
        QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

static bool asksIfItTakesText(const QEvent &event)
{
    return event.type() == QEvent::InputMethodQuery
        && static_cast<const QInputMethodQueryEvent &>(event).queries() == Qt::ImEnabled;
}

// True for the rest of a click or drag, and while people go on typing in the same field.
bool HeldInput::continuesLastInput(const QEvent &event) const
{
    if (m_isWorking || !m_events.empty())
        return false;
    switch (event.type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return true;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::InputMethod:
        return Typing::isInField();
    default:
        return false;
    }
}

QWindow *HeldInput::windowForKeys(QWindow *receiver) const
{
    // It may be closed by the keys before.
    if (const auto *dialog = dynamic_cast<NameDialog *>(widgetOf(receiver)); dialog && dialog->parentWidget())
        return dialog->parentWidget()->window()->windowHandle();
    return receiver == m_panel->windowHandle() ? m_window.data() : receiver;
}

// People may have meant the photo that the panel has just covered. Then what they press next isn't for the
// photo before.
void HeldInput::noteClickOnPanel(const QMouseEvent &click)
{
    const QWidget *clicked = m_panel->childAt(click.position().toPoint());
    if (isClick(click) && !qobject_cast<const QAbstractButton *>(clicked))
        m_events.push_back({nullptr, std::unique_ptr<QEvent>(click.clone())});
}

bool HeldInput::eventFilter(QObject *watched, QEvent *event)
{
    if (continuesLastInput(*event))
        return false;
    if (m_takesText && asksIfItTakesText(*event)) {
        static_cast<QInputMethodQueryEvent *>(event)->setValue(Qt::ImEnabled, true);
        return true;
    }
    if (event->type() == QEvent::InputMethod && !m_isSendingText)
        return hold(windowForKeys(QGuiApplication::focusWindow()), event);
    if (!watched->isWindowType())
        return false;
    auto *window = static_cast<QWindow *>(watched);
    const bool isPanel = window == m_panel->windowHandle();
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        return event->spontaneous() && hold(windowForKeys(window), event);
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        if (isPanel)
            noteClickOnPanel(static_cast<QMouseEvent &>(*event));
        [[fallthrough]];
    case QEvent::ContextMenu: // the menu key
        return event->spontaneous() && !isPanel && hold(window, event);
    case QEvent::Close: // Qt marks it as spontaneous even if the program closes the window
        return m_isWorking && !isPanel && hold(window, event);
    case QEvent::MouseMove:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TabletMove:
    case QEvent::TabletPress:
    case QEvent::TabletRelease:
    case QEvent::NativeGesture:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        if (isPanel || dialogIsOpen() || menuIsOpen())
            return false;
        event->ignore();
        return true;
    default:
        return false;
    }
}

// Returns false if the window may have it now.
bool HeldInput::hold(QWindow *window, QEvent *event)
{
    if (dialogIsOpen())
        drop();
    if (dialogIsOpen() || (menuIsOpen() && m_events.empty()))
        return false;
    if (event->type() == QEvent::Close)
        event->ignore();
    else
        event->accept(); // then the key of a shortcut arrives, too
    const bool isEscape = m_panel->isVisible() && event->type() == QEvent::KeyPress
        && static_cast<const QKeyEvent *>(event)->key() == Qt::Key_Escape;
    if (isEscape)
        m_panel->reject();
    if (isEscape || event->type() == QEvent::ShortcutOverride)
        return true;
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress) {
        WaitingPeople::notePress();
        takeText(true);
        // After a crash of the window manager, no window gets the focus. Then nobody has to return to one.
        m_hadFocus = QGuiApplication::focusWindow();
        m_focusReturns.setRemainingTime(untilFocusReturns);
        if (std::exchange(m_awaitsPeople, false) && !m_events.empty() && m_events.front().window != window)
            drop(); // a preview or question from before would surprise people who go on in another window
    }
    Input input{window, std::unique_ptr<QEvent>(event->clone())};
    if (const auto *click = dynamic_cast<const QMouseEvent *>(event))
        input.place.emplace(
            *window, click->position().toPoint(), bool(click->modifiers() & Qt::ShiftModifier));
    m_events.push_back(std::move(input));
    return true;
}
