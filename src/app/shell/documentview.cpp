/*
 * Shows HTML documents from the program's resources, and lays out windows around them with a
 * heading above and buttons below. DocumentView loads its text when it is created and again when
 * the appearance changes. layOutDocumentWindow() takes its width and height from
 * DocumentView::sizeHint(), and all three parts share documentMargin so that their edges line up.
 */
#include "app/shell/documentview.h"

#include "controls/look/appearance.h"
#include "controls/look/colorview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QBoxLayout>
#include <QFile>
#include <QGuiApplication>
#include <QLabel>
#include <QTextFrame>
#include <memory>

static constexpr int documentMargin = 28; // to the left and right of all three parts

DocumentView::DocumentView(const QString &name)
    : m_name(name)
{
    setFrameShape(QFrame::NoFrame);
    // Keeps a click on a link from replacing the document with the link's target.
    setOpenLinks(false);
    load();
    // The text color is written into the style sheet, so a new appearance needs a new load.
    Notifications::center().observe(Notify::AppearanceChanged, this, [this] { load(); });
}

void DocumentView::load()
{
    // Must come before setHtml(), because a default style sheet affects only HTML that is set
    // afterwards.
    document()->setDefaultStyleSheet(
        QString("h3 { font-size: medium; font-weight: 600; margin-top: 18px; margin-bottom: 3px; }"
                "p { margin-top: 0; margin-bottom: 0; line-height: 118%; }"
                "b { font-weight: 400; font-style: italic; }"
                ".quiet { color: %1; }")
            .arg(KVAppearance::singleton().secondaryTextColor().name(QColor::HexArgb)));
    QFile file(":/documents/" + m_name + ".html");
    // A document that can't be opened leaves the view empty.
    setHtml(file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString());

    constexpr int aboveAndBelow = 20;
    // Set on every load and after setHtml(), which replaces the contents along with their format.
    QTextFrameFormat page = document()->rootFrame()->frameFormat();
    // Sets all four sides, so the top and bottom margins must follow it.
    page.setMargin(documentMargin);
    page.setTopMargin(aboveAndBelow);
    page.setBottomMargin(aboveAndBelow);
    document()->rootFrame()->setFrameFormat(page);
}

QSize DocumentView::sizeHint() const
{
    // Measures a copy, so that the width tried here doesn't disturb the text on the screen.
    const std::unique_ptr<QTextDocument> trial(document()->clone());
    // Room for 74 letters and both margins: if an x is 7 pixels wide, 518 + 56 = 574.
    trial->setTextWidth(fontMetrics().horizontalAdvance('x') * 74 + 2 * documentMargin);
    return trial->size().toSize() + QSize(0, fontMetrics().height() / 2);
}

QWidget *headingLabel(const QString &text)
{
    auto *label = new QLabel(text);
    QFont font = label->font();
    font.setPointSizeF(font.pointSizeF() * 1.6);
    font.setWeight(QFont::DemiBold);
    label->setFont(font);
    return label;
}

QWidget *quietLabel(const QString &text)
{
    auto *label = new QLabel(text);
    // A role rather than a fixed color, so that the label follows changes of the palette.
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

static QLayout *headingBand(const QString &heading, const QString &sentence)
{
    constexpr int iconSide = 64;
    auto *icon = new QLabel;
    icon->setPixmap(QGuiApplication::windowIcon().pixmap(iconSide));
    auto *lines = new QVBoxLayout;
    lines->setSpacing(2);
    // This stretch and the one below keep the two lines centered beside the icon.
    lines->addStretch();
    lines->addWidget(headingLabel(heading));
    lines->addWidget(quietLabel(sentence));
    lines->addStretch();

    auto *band = new QHBoxLayout;
    // The icon's picture has a margin of its own.
    band->setContentsMargins(documentMargin - 5, 16, documentMargin, 16);
    band->setSpacing(14);
    band->addWidget(icon);
    band->addLayout(lines, 1);
    return band;
}

// The window must not have a layout yet. It takes over the text and the buttons.
void layOutDocumentWindow(
    QWidget *window, const QString &heading, const QString &sentence, DocumentView *text, QBoxLayout *buttons)
{
    text->setAccessibleName(heading);
    buttons->setContentsMargins(documentMargin, 14, documentMargin, 14);
    buttons->setSpacing(8);
    auto *column = new QVBoxLayout(window);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addLayout(headingBand(heading, sentence));
    column->addWidget(KVColorView::horizontalLine());
    // Only the text grows when people enlarge the window.
    column->addWidget(text, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addLayout(buttons);
    // Comes last because the size hint is that of the finished layout.
    window->resize(window->sizeHint());
}
