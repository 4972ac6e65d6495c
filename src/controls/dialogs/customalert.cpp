/*
 * Builds message boxes from stored texts and buttons, and returns which button was pressed.
 * Setters and addButtonWithTitle() only collect values; runModal() or beginSheetModalForWindow()
 * then calls prepareLayout(), which creates the controls, so everything must be set before. The
 * order of m_buttons determines the answers, the default button and what Escape does, while the
 * order on the screen is worked out separately. AlertsInWindows::present() fills such a dialog
 * from an Alert and waits for the answer.
 */
#include "controls/dialogs/customalert.h"

#include "catalog/entries/entries.texts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/typing.h"
#include "controls/dialogs/windowposition.h"
#include "controls/look/appearance.h"
#include "controls/widgets/wordwrap.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"

#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QMimeData>
#include <QPainter>
#include <QPushButton>
#include <QTextDocument>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <QVBoxLayout>
#include <cmath>

static constexpr int iconSide = 64, badgeSide = 32;
static constexpr int textWidth = 345, largestTextHeight = 320;
static constexpr int smallestButtonWidth = 75, buttonMargin = 10;

namespace {
// Puts plain text on the clipboard, where QTextEdit would add its formatting.
class AlertText : public QTextEdit {
    QMimeData *createMimeDataFromSelection() const override
    {
        auto *data = new QMimeData;
        data->setText(copiedSentence(textCursor().selection().toPlainText()));
        return data;
    }
};
}

// Text that people can select and copy. Unlike a label, it can break long names and scrolls if it doesn't fit
// on the screen.
static QWidget *makeText(const QString &text, const QFont &font, int width)
{
    const QTextOption::WrapMode wrap = wrapModeFor(text);
    auto *view = new AlertText;
    auto *document = new QTextDocument(view);
    QTextOption option;
    // The document needs the wrap mode for the measurement below, and the view needs the same one,
    // or the lines would break differently from what was measured.
    option.setWrapMode(wrap);
    document->setDefaultTextOption(option);
    document->setDefaultFont(font);
    document->setDocumentMargin(0);
    document->setPlainText(shownSentence(text));
    document->setTextWidth(width);
    // Read the height now, since the view changes the layout when it is shown.
    const int height = int(std::ceil(document->size().height()));

    view->setFont(font);
    view->setWordWrapMode(wrap);
    view->setDocument(document);
    view->setReadOnly(true);
    // Keeps the texts out of the Tab order, so that Tab moves among the buttons, but still lets
    // people select with the mouse.
    view->setFocusPolicy(Qt::ClickFocus);
    view->setFrameShape(QFrame::NoFrame);
    view->viewport()->setAutoFillBackground(false);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    if (height <= largestTextHeight)
        view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // A text 200 high gets just that height and no scroll bar; one 500 high gets 320 and scrolls.
    view->setFixedSize(width, qMin(height, largestTextHeight));
    view->setAccessibleName(text);
    return view;
}

NSCustomAlert::NSCustomAlert(QWidget *parent)
    : QDialog(parent)
{
    setWindowTitle(Text::ProgramName());
}

QPushButton *NSCustomAlert::addButtonWithTitle(const QString &title)
{
    // Qt takes a single "&" as the mark of a shortcut key, so "Save & Quit" must become "Save &&
    // Quit" to be shown as it is.
    auto *button = new QPushButton(QString(title).replace('&', "&&"), this);
    button->setMinimumWidth(qMax(smallestButtonWidth, button->sizeHint().width()));
    // Must be computed before the button is appended: the third button finds two in the list and
    // gets FirstButton + 2.
    const int result = AlertAnswer::FirstButton + int(m_buttons.size());
    connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
    m_buttons.append(button);
    if (title == Text::Cancel())
        m_cancel = button;
    return button;
}

QCheckBox *NSCustomAlert::suppressionButton()
{
    if (!m_suppression) {
        m_suppression = new QCheckBox(Text::DoNotShowAgain(), this);
        // A child that isn't hidden would appear together with the dialog, even outside its
        // layout. addTexts() shows it if it is wanted.
        m_suppression->hide();
    }
    return m_suppression;
}

QPixmap NSCustomAlert::alertIcon() const
{
    const KVAppearance &appearance = KVAppearance::singleton();
    const QIcon icon = m_icon.isNull() ? appearance.coloredImageNamed("tavrolind-open") : m_icon;
    const QSize size(iconSide, iconSide);
    if (m_style != AlertStyle::Critical)
        return icon.pixmap(size, devicePixelRatioF());
    QPixmap caution = appearance.coloredImageNamed("caution").pixmap(size, devicePixelRatioF());
    QPainter painter(&caution);
    // The icon becomes a badge in the lower right quarter, from 32 to 64 in both directions. These
    // are logical units, so they hold on screens with a higher pixel ratio, too.
    icon.paint(&painter, iconSide - badgeSide, iconSide - badgeSide, badgeSide, badgeSide);
    return caution;
}

static bool leavesAllAsItIs(const QString &title)
{
    return title == Text::OK() || title == Text::Keep() || title == Text::KeepExisting()
        || title == Text::SkipFolder();
}

void NSCustomAlert::prepareLayout()
{
    if (m_buttons.isEmpty())
        addButtonWithTitle(Text::OK());
    // With "Keep" and "Delete", Escape would otherwise press the second button and delete. Now
    // "Keep" counts as the cancel button, and addButtons() puts it to the left of "Delete".
    if (!m_cancel && m_buttons.size() == 2 && leavesAllAsItIs(m_buttons.first()->text()))
        m_cancel = m_buttons.first();
    setAccessibleName(m_message);
    setAccessibleDescription(m_information);

    auto *icon = new QLabel;
    icon->setPixmap(alertIcon());
    auto *column = new QVBoxLayout;
    column->setSpacing(10);
    addTexts(column);
    column->addStretch();
    column->addSpacing(6);
    addButtons(column);

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(20, 18, 20, 16);
    row->setSpacing(16);
    row->setSizeConstraint(QLayout::SetFixedSize);
    row->addWidget(icon, 0, Qt::AlignTop);
    row->addLayout(column);
}

// Needs the complete list of buttons, since their widths can widen the text. Three buttons of 75
// need 3 * 85 = 255, so the text keeps its 345; four of 100 need 440, and the text gets as wide.
void NSCustomAlert::addTexts(QVBoxLayout *column)
{
    int buttons = 0;
    for (const QPushButton *button : std::as_const(m_buttons))
        buttons += button->minimumWidth() + buttonMargin;
    const int width = qMax(textWidth, buttons);
    QFont bold = font();
    bold.setBold(true);
    column->addWidget(makeText(m_message, bold, width));
    if (!m_information.isEmpty())
        column->addWidget(makeText(m_information, font(), width));
    if (m_showsSuppression) {
        column->addWidget(suppressionButton());
        suppressionButton()->show();
    }
}

void NSCustomAlert::addButtons(QVBoxLayout *column)
{
    auto *row = new QHBoxLayout;
    row->addStretch();
    // As in every dialog, the action is on the right with "Cancel" next to it, whichever of them is the
    // default.
    QList<QPushButton *> fromRight = m_buttons;
    // Only the copy is reordered, because escapeButton() relies on the order in which the buttons
    // were added.
    if (m_cancel && fromRight.size() > 1)
        fromRight.move(fromRight.indexOf(m_cancel), 1);
    for (qsizetype i = 0; i < fromRight.size(); ++i) {
        const bool standsApart = fromRight.size() == 3 && i == 2;
        // The stretch is at 0 at first, and inserting at 1 pushes earlier buttons to the right.
        // "Save", "Cancel", "Don't Save" thus end as "Don't Save", stretch, "Cancel", "Save": the
        // third of three goes before the stretch, to the far left.
        row->insertWidget(standsApart ? 0 : 1, fromRight[i]);
    }
    column->addLayout(row);
    m_buttons.first()->setDefault(true);
    m_buttons.first()->setFocus();
}

int NSCustomAlert::runModal()
{
    prepareLayout();
    QAccessibleEvent alert(this, QAccessible::Alert);
    // Comes after prepareLayout(), which sets the name and description that screen readers can
    // announce.
    QAccessible::updateAccessibility(&alert);
    if (leaveKeysToOtherProgram(this))
        QApplication::alert(windowToCover()); // points it out in the list of windows
    return exec();
}

void NSCustomAlert::beginSheetModalForWindow(QWidget *window, std::function<void(int)> completionHandler)
{
    // Without the flags, setParent() would turn the dialog into a plain child inside the window.
    setParent(window, windowFlags());
    prepareLayout();
    connect(this, &QDialog::finished, this, std::move(completionHandler));
    // Returns at once, so the dialog has to live on until the handler is called.
    open();
}

// If the second button of a question deletes, replaces or quits, the first one is "Cancel" or means the same.
QPushButton *NSCustomAlert::escapeButton() const
{
    return m_cancel ? m_cancel : m_buttons.value(1, m_buttons.first());
}

void NSCustomAlert::reject()
{
    // Ends the dialog with the number of a real button instead of QDialog::Rejected, so callers
    // needn't handle Escape separately.
    escapeButton()->click();
}

AlertsInWindows::AlertsInWindows()
{
    Typing::watch();
}

int AlertsInWindows::present(const Alert &alert)
{
    Typing::awaitPause();
    NSCustomAlert window(windowToCover());
    window.setMessageText(shownName(alert.message.trimmed())); // ioError() leaves room for a name
    window.setInformativeText(shownName(alert.information));
    window.setAlertStyle(alert.style);
    for (const QString &button : alert.buttons)
        window.addButtonWithTitle(button);
    const auto closeIfSettled = [&] {
        if (alert.isSettled())
            window.done(AlertAnswer::NobodyThere);
    };
    // Closes a question that has been settled elsewhere while it was open. The answer is then
    // NobodyThere, which no button gives.
    if (alert.isSettled)
        RunLoop::every(1, &window, closeIfSettled, RunLoop::During::Always);
    if (!alert.checkBox)
        return window.runModal();
    window.suppressionButton()->setText(alert.checkBox->title);
    window.setShowsSuppressionButton(true);
    const int answer = window.runModal();
    // Stored however the alert was closed, even after Escape, so callers should look at the answer
    // as well.
    alert.checkBox->isChecked = window.suppressionButton()->isChecked();
    return answer;
}
