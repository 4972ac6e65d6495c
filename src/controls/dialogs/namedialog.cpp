#include "controls/dialogs/namedialog.h"

#include "catalog/media/kindtext.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QCheckBox>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>
#include <QWindow>
#include <deque>
#include <xcb/xcb.h>

NameDialog::NameDialog(const QString &title, const QString &prompt, const QString &name)
    : QDialog(QApplication::activeWindow())
    , m_field(new QLineEdit)
{
    setWindowTitle(title);
    auto *label = new QLabel(prompt);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    m_field->setAccessibleName(prompt);
    m_field->setMinimumWidth(fontMetrics().averageCharWidth() * 48);

    auto *buttons = new QDialogButtonBox;
    QPushButton *ok = addAcceptAndCancel(buttons, *this, Text::OK());
    ok->setEnabled(false);
    connect(m_field, &QLineEdit::textChanged, ok,
        [ok](const QString &text) { ok->setEnabled(!text.trimmed().isEmpty()); });
    m_field->setText(name);
    const qsizetype suffix = pathExtension(name).size();
    m_field->setSelection(0, int(suffix ? name.size() - suffix - 1 : name.size()));

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(label);
    column->addWidget(m_field);
    column->addWidget(buttons);
}

// The desktop moves the focus a moment after the dialog has opened or closed. Qt drops the keys that the
// wrong window gets meanwhile. So they wait here until the right one has the focus. Wayland doesn't let
// programs do that, so people have to wait for the window there.
class KeysOfDialog : public QObject, QAbstractNativeEventFilter {
public:
    KeysOfDialog()
    {
        if (const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>()) {
            m_display = x11->connection();
            qApp->installNativeEventFilter(this);
        }
    }
    void dialogOpens(QDialog *dialog)
    {
        m_dialog = dialog;
        m_behind = dialog->parentWidget() ? dialog->parentWidget()->window() : nullptr;
        m_modalBehind = QApplication::activeModalWidget();
        m_hasGivenUp = false;
        connect(dialog, &QDialog::finished, this, [this] {
            m_hasJustClosed = QDeadlineTimer(QDeadlineTimer::Forever); // until the item is renamed
            const auto itemIsRenamed = [this] { m_hasJustClosed.setRemainingTime(std::chrono::seconds(3)); };
            RunLoop::after(moment, this, itemIsRenamed, RunLoop::During::Always);
        });
    }

protected:
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override
    {
        const auto *key = static_cast<xcb_key_press_event_t *>(message);
        const int kind = type == "xcb_generic_event_t" ? key->response_type & ~sentByProgram : 0;
        if (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
            return false;
        if (key->response_type & sentByProgram && std::exchange(m_isGivingBack, false))
            return false;
        if (m_keys.empty() && !m_isGivingBack) {
            if (!isFocusMoving())
                return false;
            m_looks = 0;
            giveBackSoon();
        }
        m_keys.push_back(*key);
        return true;
    }

private:
    static constexpr double moment = 0.001; // in seconds
    static constexpr int mostLooks = 3000; // without a window manager, no window gets the focus
    static constexpr int sentByProgram = 0x80;

    bool isOpen() const { return m_dialog && m_dialog->isVisible(); }
    bool isFocusMoving() const
    {
        const QWindow *focus = QGuiApplication::focusWindow();
        const QWidget *left = isOpen() ? m_behind : m_dialog;
        const bool isMoving = !focus || (left && focus == left->windowHandle());
        return isMoving && !m_hasGivenUp && (isOpen() || !m_hasJustClosed.hasExpired());
    }
    void giveBackSoon()
    {
        RunLoop::after(
            moment, this, [this] { giveBackNext(); }, RunLoop::During::Always);
    }
    // Gives back one after the other, because each can open or close the dialog.
    void giveBackNext()
    {
        if (!m_behind || QApplication::activeModalWidget() != (isOpen() ? m_dialog : m_modalBehind))
            m_keys.clear(); // they weren't meant for a message
        if (++m_looks > mostLooks) {
            m_isGivingBack = false;
            m_hasGivenUp = true;
        }
        if (!m_keys.empty() && !m_isGivingBack && !isFocusMoving()) {
            const auto behind = xcb_window_t(m_behind->winId());
            m_keys.front().event = isOpen() ? xcb_window_t(m_dialog->winId()) : behind;
            xcb_send_event(m_display, false, behind, 0, reinterpret_cast<const char *>(&m_keys.front()));
            xcb_flush(m_display);
            m_keys.pop_front();
            m_isGivingBack = true;
            m_looks = 0;
        }
        if (!m_keys.empty() || m_isGivingBack)
            giveBackSoon();
    }

    xcb_connection_t *m_display = nullptr;
    QPointer<QWidget> m_dialog, m_behind, m_modalBehind;
    std::deque<xcb_key_press_event_t> m_keys;
    QDeadlineTimer m_hasJustClosed;
    int m_looks = 0; // for the focus. A time would also pass while a slow disk keeps the program busy
    bool m_hasGivenUp = false; // waiting for the focus
    bool m_isGivingBack = false; // until the last one has arrived
};

int NameDialog::exec()
{
    static auto *const keys = new KeysOfDialog;
    keys->dialogOpens(this);
    return QDialog::exec();
}

QString NameDialog::name() const
{
    return m_field->text();
}

QCheckBox *NameDialog::addOption(const QString &title, bool isOn)
{
    auto *option = new QCheckBox(title);
    option->setChecked(isOn);
    static_cast<QVBoxLayout *>(layout())->insertWidget(layout()->indexOf(m_field) + 1, option);
    setTabOrder(m_field, option);
    return option;
}
