/*
 * Shows names as tokens that the widget paints itself, followed by a line edit for the text being
 * typed. Names that are typed, chosen, pasted or dropped go through addNames() and change(), which
 * updates the tokens and then calls tagsDidChange; setTokens() alone tells nobody. The event
 * filter lets handleKey() see keys before the line edit does. Painting, clicks and the height all
 * rely on places(), which works with widths measured in advance. A deleted person can stay pending
 * in m_deleted, hidden from m_tokens, until an edit ends or Escape brings the name back.
 */
#include "controls/editors/tokenfield.h"

#include "catalog/records/catalogprefs.h"
#include "controls/editors/fieldparts.h"
#include "controls/look/appearance.h"

#include <QApplication>
#include <QClipboard>
#include <QJsonArray>
#include <QJsonDocument>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QRegularExpression>

static constexpr int tokenGap = 3, tokenPadding = 6, tokenRadius = 5, shortestLine = 24;

QMimeData *VextalTokenField::dragOf(const QString &type, const QStringList &names)
{
    auto *drag = new QMimeData;
    drag->setData(type, QJsonDocument(QJsonArray::fromStringList(names)).toJson(QJsonDocument::Compact));
    drag->setText(names.join(", "));
    return drag;
}

// Prefers the field's own type, then tries the other list types. Plain text such as "Smith, Ann"
// isn't split, so it stays one name.
QStringList VextalTokenField::namesIn(const QMimeData &drag, const QString &type)
{
    QStringList names;
    // Lists of keywords can be dropped on fields for people, and the other way around.
    const QStringList types{type, keywordsType, peopleType};
    const auto found = std::ranges::find_if(types, [&](const QString &one) { return drag.hasFormat(one); });
    if (found == types.end())
        names << drag.text().simplified();
    else
        for (const QJsonValue name : QJsonDocument::fromJson(drag.data(*found)).array())
            names << name.toString().simplified();
    names.removeAll(QString());
    return names;
}

VextalTokenField::VextalTokenField(
    const QString &dragType, KVItemPickerTextField::Suggestions suggestions, QWidget *parent)
    : QWidget(parent)
    , m_dragType(dragType)
    , m_line(new KVItemPickerTextField(std::move(suggestions), this))
{
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    // Without this flag, layouts wouldn't ask heightForWidth(), and the field couldn't grow when
    // tokens wrap.
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    setAcceptDrops(true);
    setFocusPolicy(Qt::StrongFocus);
    setFocusProxy(m_line);
    m_line->setFrame(false);
    // Otherwise the line edit would insert drops as text, and they would never reach dropEvent().
    m_line->setAcceptDrops(false);
    m_line->installEventFilter(this);
    m_line->suggestionChosen = [this] {
        const QString chosen = m_line->text();
        m_line->setText({}); // not clear(), for the reason given in endEditing()
        addNames({chosen});
    };
    // The signal textEdited isn't emitted for setText(), so takeCompletedNames() can change the
    // text without being called again.
    connect(m_line, &QLineEdit::textEdited, this, &VextalTokenField::takeCompletedNames);
}

// A pending deletion survives only if the new list still has that name. With A, B, C and B
// pending, m_tokens becomes A, C and m_placeOfDeleted becomes 1. If B is missing from the list,
// nothing is left to delete and m_deleted is reset.
void VextalTokenField::setTokens(const QStringList &tokens)
{
    const QString selected = m_tokens.value(m_selected);
    m_tokens = tokens;
    m_tokens.removeAll(QString());
    m_placeOfDeleted = m_deleted.isNull() ? none : m_tokens.indexOf(m_deleted);
    if (m_placeOfDeleted == none)
        m_deleted = {};
    else
        m_tokens.removeAt(m_placeOfDeleted);
    measureTokens();
    m_line->setAccessibleDescription(m_tokens.join(", "));
    m_line->setPlaceholderText(m_tokens.isEmpty() ? m_placeholder : QString());
    // The selection follows the name, not the index. If nothing was selected, the name is empty,
    // and as empty tokens were removed above, the search gives none.
    select(int(m_tokens.indexOf(selected)));
    arrange();
}

void VextalTokenField::setPlaceholderText(const QString &text)
{
    m_placeholder = text;
    setTokens(m_tokens);
}

// Compares without regard to case, so "paris" isn't added next to "Paris". Blank names add
// nothing, but the call still matters: change() then completes a pending deletion.
void VextalTokenField::addNames(const QStringList &names, Order order)
{
    QStringList tokens = m_tokens, again;
    for (const QString &name : names) {
        const QString token = name.trimmed();
        const auto shown = std::ranges::find_if(
            tokens, [&](const QString &one) { return one.compare(token, Qt::CaseInsensitive) == 0; });
        // Only the first name can take the place of the replaced one, because the exchange empties
        // m_replaced. If Bea and Cy are entered over Ann in Ann, Dee, the result is Bea, Dee, Cy.
        // The place of a deleted name is used up in the same way.
        const qsizetype replaced = tokens.indexOf(std::exchange(m_replaced, {}));
        if (shown == tokens.end() && !token.isEmpty() && replaced >= 0)
            tokens[replaced] = token;
        else if (shown == tokens.end() && !token.isEmpty())
            tokens.insert(
                m_placeOfDeleted != none ? std::exchange(m_placeOfDeleted, none) : tokens.size(), token);
        else if (shown != tokens.end() && isForSeveral)
            again << *shown;
        else if (shown != tokens.end())
            QApplication::beep();
    }
    // Sorts only if a name was really added, so dropping a name that is already shown doesn't
    // reorder the tokens.
    if (order == Order::AsPeopleWant && tokens != m_tokens && Prefs::sortKeywords.get())
        tokens.sort(Qt::CaseInsensitive);
    change(tokens, again);
}

void VextalTokenField::change(const QStringList &tokens, const QStringList &givenAgain)
{
    // Must be set before tagsDidChange is called, because the receiver may ask for givenAgain().
    m_givenAgain = givenAgain;
    // A pending deletion counts as a change even if the tokens are the same, because m_tokens
    // already lacks that name. m_deleted must be reset before setTokens(), which would otherwise
    // look for the name again.
    const bool isDeleting = !std::exchange(m_deleted, {}).isNull();
    if (tokens == m_tokens && givenAgain.isEmpty() && !isDeleting)
        return arrange();
    setTokens(tokens);
    // Calls a copy, so that the function survives if the receiver replaces it or deletes this
    // field. Nothing after the call may use members.
    if (const auto tell = tagsDidChange)
        tell();
}

void VextalTokenField::endEditing()
{
    const QString typed = m_line->text();
    m_line->setText({}); // clear() would leave something to undo in the field
    addNames(namesTyped(typed));
}

// Names of people can contain semicolons.
QStringList VextalTokenField::namesTyped(const QString &text) const
{
    return m_dragType == peopleType ? QStringList(text) : text.split(';');
}

// Runs after each edit by people. Everything before the last separator is complete, and the rest
// stays in the field: "Rome,Oslo,Par" adds Rome and Oslo and leaves "Par". Semicolons don't
// complete a name here; they only split keywords once the text is taken.
void VextalTokenField::takeCompletedNames()
{
    static const QRegularExpression separator("[,\r\n]");
    // A name that people type over another one gets that one's face in the photo.
    if (hasSelectedToken() && m_dragType == peopleType)
        m_replaced = m_tokens[m_selected];
    else if (m_line->text().isEmpty())
        m_replaced.clear();
    QStringList texts = m_line->text().split(separator), names;
    const QString open = texts.takeLast();
    // Leaves the text alone if nothing was completed, because setText() moves the cursor to the
    // end and clears the undo history.
    if (!texts.isEmpty())
        m_line->setText(open);
    for (const QString &text : std::as_const(texts))
        names += namesTyped(text);
    // Only now, because m_replaced was taken from the selection above. It's kept while people type
    // on, until the text is empty or a name is added.
    select(none);
    if (names.isEmpty())
        arrange();
    else
        addNames(names);
}

// As plain text, a name with a comma would be pasted as two names.
QStringList VextalTokenField::copiedTokens() const
{
    const QMimeData *copied = QApplication::clipboard()->mimeData();
    return copied && copied->hasFormat(m_dragType) ? namesIn(*copied, m_dragType) : QStringList();
}

// Accepts an index past the end and turns it into none. The Right key on the last token and clicks
// beside the tokens rely on that.
void VextalTokenField::select(int index)
{
    m_selected = index < m_tokens.size() ? index : none;
    update();
}

void VextalTokenField::remove(int index)
{
    if (m_dragType != peopleType || removesAtOnce) {
        QStringList tokens = m_tokens;
        tokens.removeAt(index);
        return change(tokens);
    }
    // Read before endEditing(), which can change the tokens and so make the index point to another
    // one.
    const QString name = m_tokens[index];
    // Only one deletion can be pending, so an earlier one is completed first.
    if (!m_deleted.isNull()) {
        const QPointer<VextalTokenField> self(this); // saving can show an alert
        endEditing();
        if (!self)
            return;
    }
    m_deleted = name;
    // Takes the name out of m_tokens and remembers its place, without calling tagsDidChange yet.
    setTokens(m_tokens);
    m_line->setText(name); // so that Undo in the field brings it back
    m_line->selectAll();
    m_line->del();
}

// Returns true if the key is used up; otherwise the line edit handles it. A comma that chooses no
// suggestion goes on to the line edit, and takeCompletedNames() then splits the text there.
bool VextalTokenField::handleKey(const QKeyEvent &key)
{
    const bool hasText = !m_line->text().isEmpty(), hasSelection = m_selected != none;
    const int last = int(m_tokens.size()) - 1;
    const bool endsName = key.text() == "," || (key.text() == ";" && m_dragType != peopleType);
    if (endsName && m_line->chooseHighlighted())
        return true;
    // Also completes a pending deletion, because isTyping() includes it. If there is nothing to
    // end, Return isn't used up here.
    if (isReturnKey(key) && isTyping()) {
        endEditing();
    } else if (key.key() == Qt::Key_Escape && (isTyping() || hasSelection)) {
        if (!m_deleted.isNull()) {
            QStringList tokens = m_tokens;
            // The exchange resets m_deleted before setTokens() runs, which would otherwise take
            // the name out again.
            tokens.insert(m_placeOfDeleted, std::exchange(m_deleted, {}));
            setTokens(tokens);
        }
        m_line->clear();
        m_replaced.clear();
        select(none);
        arrange();
    } else if (key.key() == Qt::Key_Left && m_line->cursorPosition() == 0) {
        // Without tokens, last is -1, which equals none, so nothing is selected.
        select(hasSelection ? qMax(0, m_selected - 1) : last);
    } else if (key.key() == Qt::Key_Right && hasSelection) {
        select(m_selected + 1);
    } else if (key.key() == Qt::Key_Down && hasSelection) {
        showTokenMenu();
    } else if (key.matches(QKeySequence::Copy) && hasSelection) {
        QApplication::clipboard()->setMimeData(dragOf(m_dragType, {m_tokens[m_selected]}));
    } else if (key.matches(QKeySequence::Paste) && !copiedTokens().isEmpty()) {
        addNames(copiedTokens());
    } else if ((key.key() == Qt::Key_Backspace && (hasSelection || !hasText))
        || (key.key() == Qt::Key_Delete && hasSelection)) {
        // If people hold Backspace to clear the text, it must not go on to delete tokens, because that is
        // saved immediately.
        if (last >= 0 && !key.isAutoRepeat())
            remove(hasSelection ? m_selected : last);
    } else {
        return false;
    }
    return true;
}

bool VextalTokenField::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
        return handleKey(*static_cast<QKeyEvent *>(event));
    case QEvent::ContextMenu:
        showTokenMenu();
        // If a token is selected, its menu replaces that of the line edit.
        return m_selected != none;
    case QEvent::MouseButtonPress:
        select(none);
        break;
    case QEvent::FocusIn:
        // The line edit has the focus in place of this widget, so it needs the name, which may
        // have been set after the constructor ran.
        m_line->setAccessibleName(accessibleName());
        update();
        break;
    case QEvent::FocusOut:
        update();
        if (endsEditing(*static_cast<QFocusEvent *>(event))) {
            select(none);
            endEditing();
        }
        break;
    default:
        break;
    }
    return false;
}

void VextalTokenField::showTokenMenu()
{
    if (!addMenuCommands || m_selected == none)
        return;
    auto *menu = new QMenu(this);
    addMenuCommands(*menu, m_tokens[m_selected]);
    if (menu->isEmpty())
        return menu->deleteLater();
    // popup() returns while the menu is still open, so the menu has to delete itself later.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(mapToGlobal(tokenRect(m_selected).bottomLeft() + QPoint(0, tokenGap)));
}

// Must run whenever the tokens or the font change. places() makes one rectangle for each width,
// and paintEvent() looks them up by the index of the token.
void VextalTokenField::measureTokens()
{
    m_widths.clear();
    for (const QString &token : std::as_const(m_tokens))
        m_widths << fontMetrics().horizontalAdvance(token) + 1 + 2 * tokenPadding;
}

// Fills rows from left to right. At a width of 200, there is room for 194: widths of 100 and 80
// start at 3 and 106, and a third of 60 would start at 189 and end beyond 197, so it moves to the
// next row.
QList<QRect> VextalTokenField::places(int width) const
{
    const int lineHeight = fieldHeight(*this) - 2 * tokenGap, room = qMax(1, width - 2 * tokenGap);
    QList<QRect> places;
    QPoint next(tokenGap, tokenGap);
    const auto place = [&](int wanted) {
        // The first token of a row never wraps, or one that is wider than the field would leave an
        // empty row above it. It's cut to the room instead.
        if (next.x() > tokenGap && next.x() + wanted > tokenGap + room)
            next = {tokenGap, next.y() + lineHeight + tokenGap};
        places << QRect(next, QSize(qMin(wanted, room), lineHeight));
        next.rx() += wanted + tokenGap;
    };
    std::ranges::for_each(m_widths, place);
    place(fontMetrics().horizontalAdvance(m_line->text()) + shortestLine);
    // The line edit takes the rest of its row. The right edge of a QRect is its last pixel, hence
    // the -1.
    places.last().setRight(tokenGap + room - 1);
    return places;
}

void VextalTokenField::arrange()
{
    m_line->setGeometry(places(width()).last());
    updateGeometry();
    update();
}

QSize VextalTokenField::sizeHint() const
{
    return {m_line->sizeHint().width(), fieldHeight(*this)};
}

int VextalTokenField::heightForWidth(int width) const
{
    // bottom() is the last pixel row, hence the +1. With a single row and a field height of 28,
    // the row is 22 high and ends at 24, and 24 + 1 + 3 gives 28 again, as in sizeHint().
    return places(width).last().bottom() + 1 + tokenGap;
}

void VextalTokenField::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange)
        measureTokens();
    QWidget::changeEvent(event);
}

void VextalTokenField::resizeEvent(QResizeEvent *)
{
    m_line->setGeometry(places(width()).last());
}

void VextalTokenField::paintEvent(QPaintEvent *event)
{
    drawFieldPanel(*this, m_line->hasFocus() || m_isDropTarget);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QList<QRect> plates = places(width());
    for (int i = 0; i < m_tokens.size(); ++i) {
        if (!plates[i].intersects(event->rect()))
            continue;
        const bool isSelected = i == m_selected;
        painter.setPen(Qt::NoPen);
        painter.setBrush(isSelected ? palette().color(QPalette::Highlight)
                                    : KVAppearance::singleton().controlTrackingBackgroundColor());
        painter.drawRoundedRect(plates[i], tokenRadius, tokenRadius);
        painter.setPen(palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        painter.drawText(plates[i], Qt::AlignCenter,
            fontMetrics().elidedText(m_tokens[i], Qt::ElideMiddle, plates[i].width() - 2 * tokenPadding));
    }
}

void VextalTokenField::mousePressEvent(QMouseEvent *event)
{
    m_line->setFocus(Qt::MouseFocusReason);
    const QList<QRect> plates = places(width());
    const auto hit = std::find_if(plates.begin(), plates.end(),
        [&](const QRect &plate) { return plate.contains(event->position().toPoint()); });
    const int index = int(hit - plates.begin());
    // The first click only selects the token, so that people can remove it with Backspace.
    const bool opensMenu = index == m_selected || event->button() == Qt::RightButton;
    select(index);
    if (opensMenu)
        showTokenMenu();
}

void VextalTokenField::dragEnterEvent(QDragEnterEvent *event)
{
    m_isDropTarget = event->mimeData()->hasFormat(m_dragType) || event->mimeData()->hasText();
    // Asks for a copy, so that the source of the drag has no reason to remove its names.
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(m_isDropTarget);
    update();
}

void VextalTokenField::dragLeaveEvent(QDragLeaveEvent *)
{
    m_isDropTarget = false;
    update();
}

void VextalTokenField::dropEvent(QDropEvent *event)
{
    m_isDropTarget = false;
    event->setDropAction(Qt::CopyAction);
    event->accept();
    addNames(namesIn(*event->mimeData(), m_dragType), Order::AsPeopleWant);
}
