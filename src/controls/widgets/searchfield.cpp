/*
 * A line edit with its own rounded background and two buttons inside its text margins, one for a
 * menu and one that clears the text. Return stores the text in the preference with the recent
 * searches, from which the menu is filled anew each time it opens. Choosing an entry fills the
 * field and sends returnPressed(), so it acts like a typed search.
 */
#include "controls/widgets/searchfield.h"

#include "controls/look/appearance.h"
#include "controls/look/tintedicon.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/fillfield.h"
#include "controls/widgets/widgets.texts.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPainter>

static constexpr int mostRecentSearches = 10;
static constexpr int menuButtonWidth = 34, clearButtonWidth = 22, buttonInset = 3;

SearchField::SearchField(const QString &name, const Pref<QStringList> &recentSearches, QWidget *parent)
    : QLineEdit(parent)
    , m_recentSearches(recentSearches)
    , m_menuButton(new VXPopupButton("magnifying-glass", Text::SearchOptions(), this))
    , m_clearButton(new KVColorButton("clear", Text::ClearSearch(), this))
{
    setAccessibleName(name);
    setPlaceholderText(name);
    setFrame(false);
    // Leaves 37 pixels at the left and 25 at the right, so the text doesn't run under the buttons
    // that resizeEvent() places there.
    setTextMargins(buttonInset + menuButtonWidth, 0, buttonInset + clearButtonWidth, 0);
    QPalette seeThrough; // we paint the rounded background; the other colors still follow the color scheme
    seeThrough.setColor(QPalette::Base, Qt::transparent);
    setPalette(seeThrough);

    for (KVColorButton *button : {m_menuButton, m_clearButton}) {
        // A click on a button leaves the focus in the text, and Tab skips the buttons.
        button->setFocusPolicy(Qt::NoFocus);
        // Otherwise the buttons would take over the text cursor of the field around them.
        button->setCursor(Qt::ArrowCursor);
        button->setIconSize({16, 16});
    }
    // The field starts empty; the connection to textChanged() shows the button once there is text.
    m_clearButton->hide();
    connect(searchMenu(), &QMenu::aboutToShow, this, &SearchField::fillMenu);
    connect(m_clearButton, &QToolButton::clicked, this, &QLineEdit::clear);
    connect(this, &QLineEdit::textChanged, this, [this] { m_clearButton->setHidden(text().isEmpty()); });
    connect(this, &QLineEdit::returnPressed, this, &SearchField::noteRecentSearch);
}

void SearchField::setOptions(std::function<void(QMenu *)> addOptions)
{
    m_addOptions = std::move(addOptions);
}

void SearchField::setImage(const QString &imageName)
{
    m_menuButton->setIcon(tintedIcon(imageName));
}

QMenu *SearchField::searchMenu() const
{
    return m_menuButton->menu();
}

QStringList SearchField::recentSearches() const
{
    return m_recentSearches.get();
}

void SearchField::noteRecentSearch()
{
    // Blank texts aren't stored. Others are kept as typed, including spaces at the ends.
    if (text().trimmed().isEmpty())
        return;
    QStringList searches = recentSearches();
    // A repeated search moves to the top instead of appearing twice. A new one on top of ten makes
    // eleven, and the oldest is cut off below.
    searches.removeAll(text());
    searches.prepend(text());
    m_recentSearches.set(searches.mid(0, mostRecentSearches));
}

void SearchField::fillMenu()
{
    constexpr int widestEntry = 360;
    QMenu *menu = searchMenu();
    menu->clear();
    // Added at each opening, because clear() has removed the options as well.
    if (m_addOptions)
        m_addOptions(menu);
    menu->addSeparator();
    const QStringList searches = recentSearches();
    // A disabled entry that serves as the heading, or says that there are no searches.
    menu->addAction(searches.isEmpty() ? Text::NoRecentSearches() : Text::RecentSearches())
        ->setEnabled(false);
    for (const QString &search : searches) {
        QString title = fontMetrics().elidedText(search, Qt::ElideMiddle, widestEntry);
        // A single "&" would underline the next letter as a shortcut. Doubling comes after
        // shortening, so it doesn't count towards the width, and the action uses the full search,
        // not the title.
        menu->addAction(title.replace('&', "&&"), this, [this, search] {
            fillField(*this, search);
            // Also runs noteRecentSearch(), which moves the chosen search to the top.
            Q_EMIT returnPressed();
        });
    }
    if (searches.isEmpty())
        return;
    menu->addSeparator();
    menu->addAction(Text::ClearRecentSearches(), this, [this] { m_recentSearches.set({}); });
}

QSize SearchField::sizeHint() const
{
    return {QLineEdit::sizeHint().width(), fontMetrics().height() + 10};
}

void SearchField::keyPressEvent(QKeyEvent *event)
{
    // Down opens the menu, which can't be reached with Tab. Escape first clears the text; in an
    // empty field it goes on to QLineEdit.
    if (event->key() == Qt::Key_Down)
        m_menuButton->showMenu();
    else if (event->key() == Qt::Key_Escape && !text().isEmpty())
        clear();
    else
        QLineEdit::keyPressEvent(event);
}

void SearchField::paintEvent(QPaintEvent *event)
{
    constexpr double cornerRadius = 6.5;
    const KVAppearance &colors = KVAppearance::singleton();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(hasFocus() ? colors.controlSelectedBackgroundColor() : colors.buttonBorderColor());
    painter.setBrush(colors.windowBackgroundColor());
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
    // Must end before QLineEdit starts its own painter on the same widget. The transparent base
    // color then keeps this background visible behind the text.
    painter.end();
    QLineEdit::paintEvent(event);
}

void SearchField::resizeEvent(QResizeEvent *event)
{
    QLineEdit::resizeEvent(event);
    // A field 28 pixels high gets buttons of 22, with 3 pixels free above and below.
    const int buttonHeight = height() - 2 * buttonInset;
    m_menuButton->setGeometry(buttonInset, buttonInset, menuButtonWidth, buttonHeight);
    m_clearButton->setGeometry(
        width() - buttonInset - clearButtonWidth, buttonInset, clearButtonWidth, buttonHeight);
}
