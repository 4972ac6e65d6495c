#include "controls/dialogs/namedialog.h"

#include "catalog/media/kindtext.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>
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

// The desktop moves the focus a moment after a window has opened or closed. Qt drops the keys that the wrong
// window gets meanwhile.
class KeysOfDialog : public QObject, QAbstractNativeEventFilter {
public:
    explicit KeysOfDialog(QWidget *dialog)
        : m_dialog(dialog)
        , m_behind(dialog->parentWidget())
        , m_window(xcb_window_t(dialog->winId()))
    {
        qApp->installNativeEventFilter(this);
    }

protected:
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override
    {
        auto *key = static_cast<xcb_key_press_event_t *>(message);
        const int kind = type == "xcb_generic_event_t" ? key->response_type & 0x7f : 0;
        if (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
            return false;
        if (m_dialog && m_dialog->isVisible())
            key->event = m_window;
        else if (m_behind && key->event == m_window)
            key->event = xcb_window_t(m_behind->window()->winId());
        return false;
    }

private:
    const QPointer<QWidget> m_dialog, m_behind;
    const xcb_window_t m_window;
};

int NameDialog::exec()
{
    constexpr double secondsUntilFocusReturns = 1;
    auto *keys = new KeysOfDialog(this);
    const int result = QDialog::exec();
    RunLoop::after(
        secondsUntilFocusReturns, qApp, [keys] { delete keys; }, RunLoop::During::Always);
    return result;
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
