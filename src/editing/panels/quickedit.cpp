/*
 * Shows a small panel for one item and turns what people change in it into a single ItemChange.
 * TavQuickEditController keeps at most one panel open and decides which items it edits. The panel
 * remembers the values it started with, and commit() compares the fields with them, closes the
 * panel and passes the differences to writeQuickChange(). Focus changes, application-wide events
 * and notifications decide when it commits or discards, so several of these can arrive for the
 * same closing; m_isOpen lets only the first take effect.
 */
#include "editing/panels/quickedit.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/commands.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/displays/roundview.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/settings/settingspane.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/quickchanges.h"
#include "editing/panels/valueeditors.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QKeyEvent>

// True if `object` is inside `owner`. Menus and suggestion lists count as part of the control that opened
// them.
static bool belongsTo(const QObject *object, const QObject *owner)
{
    // Stops at `owner` or runs past the topmost parent. An object belongs to itself, and null
    // belongs to nothing.
    while (object && object != owner)
        object = object->parent();
    return object;
}

class QuickEditPanel : public QWidget {
public:
    QuickEditPanel(const ItemRef &item, const ItemList &items, QWidget *window);
    // Destroying the fields moves the focus, which must not call commit().
    ~QuickEditPanel() override { disconnect(qApp, nullptr, this, nullptr); }

    void commit(bool soon = true); // closes the panel and saves the changes
    void discard();
    void place(const QPoint &positionInWindow);

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override; // installed for the whole application
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void addFields(const ItemRef &item);
    bool isInUse() const { return belongsTo(QApplication::focusWidget(), this); }
    ItemChange takeChange();

    const EditedItems m_items;
    // A QPointer, because the widget may be deleted while the panel is open.
    const QPointer<QWidget> m_focusBefore;
    StarRatingControl *m_rating;
    QComboBox *m_label;
    VextalTokenField *m_keywords;
    KVTextField *m_caption;
    // The values shown at the start, including changes that still wait to be written. takeChange()
    // reports only differences from these.
    int m_ratingBefore, m_labelBefore;
    QStringList m_keywordsBefore;
    // Added again although the shown item already has them, because other items may not.
    QStringList m_keywordsForAll;
    // The position asked for, not the one place() arrived at, so that a panel that changes its
    // size is fitted again from the same point.
    QPoint m_place;
    // Cleared by discard(). The panel lives on until deleteLater() takes effect, and this makes
    // later calls of commit() and discard() do nothing.
    bool m_isOpen = true;
};

QuickEditPanel::QuickEditPanel(const ItemRef &item, const ItemList &items, QWidget *window)
    : QWidget(window)
    , m_items(items)
    , m_focusBefore(QApplication::focusWidget())
{
    setAccessibleName(Text::QuickEdit());
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(14, 12, 14, 12);
    column->setSpacing(8);
    column->addWidget(boldName(item->name()));
    addFields(item);
    if (items.size() > 1)
        column->addWidget(smallPrint(Text::QuickEditChangesAll(items.size())));
    setFixedWidth(46 * fontMetrics().horizontalAdvance('0'));

    // What people change here is written later, so Undo would take back an earlier edit of another photo.
    for (const char *command : {"undo", "redo"})
        Commands::offer(
            this, command, [](int) {}, [](int) { return CommandState{false}; });
    Notifications &center = Notifications::center();
    // These can't wait for the event loop: a delayed write would come after the database has
    // changed or the application has quit.
    center.observe({Notify::DatabaseWillLoad, Notify::Quitting}, this, [this] { commit(false); });
    // `now` is null when the focus leaves the application, and then the panel stays open. Moving
    // on to another widget saves.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now && !belongsTo(now, this))
            commit();
    });
    qApp->installEventFilter(this);
}

void QuickEditPanel::addFields(const ItemRef &item)
{
    m_ratingBefore = item->rating();
    m_labelBefore = item->currentLabelIndex();
    m_keywordsBefore = item->xmpMixedKeywordsForDisplay();
    QString caption = item->iptcStringForType(IptcText::Caption);
    // Changes that wait for the end of a catalog update aren't in the item yet. They are laid over
    // its values in order, so the last one wins: with a stored rating of 2 and waiting ratings of
    // 3 and 4, the panel shows 4.
    for (const TypedChange &change : EditedItems::waitingChanges({item})) {
        m_ratingBefore = change.rating.value_or(m_ratingBefore);
        m_labelBefore = change.labelIndex.value_or(m_labelBefore);
        m_keywordsBefore = changedList(m_keywordsBefore, change.keywords);
        caption = change.texts.value(IptcText::Caption, caption);
    }
    m_rating = new StarRatingControl;
    m_rating->setRating(m_ratingBefore);
    m_label = new QComboBox;
    setupLabelMenuForButton(m_label);
    setLabelValueToMenu(m_label, m_labelBefore);
    m_keywords = keywordsEditor(m_keywordsBefore);
    m_keywords->isForSeveral = m_items.asBegun().size() > 1;
    m_keywords->tagsDidChange = [this] { m_keywordsForAll += m_keywords->givenAgain(); };
    // The callback does nothing, because takeChange() reads the caption when the panel closes.
    m_caption = longTextEditor(caption, [](const QString &) {});
    constexpr int mostLines = 15; // longer captions scroll
    m_caption->setMaximumHeight(mostLines * fontMetrics().lineSpacing());

    QFormLayout *form = valueForm();
    addValueRow(form, Text::Rating(), m_rating);
    addValueRow(form, Text::Label(), m_label);
    addValueRow(form, Text::Keywords(), m_keywords);
    addValueRow(form, Text::Caption(), m_caption);
    static_cast<QVBoxLayout *>(layout())->addLayout(form);
    // setFocus() on the panel thus goes to the rating, which also makes isInUse() true.
    setFocusProxy(m_rating);
}

// Collects only what differs from the start. If the keywords were "sea, sun" and are now "sea,
// sky", it adds "sky" and removes "sun". If "sea" was entered again, it is added too. Editing of
// the keywords has to end before tokens() is read.
ItemChange QuickEditPanel::takeChange()
{
    ItemChange change;
    m_keywords->endEditing();
    if (m_rating->rating() != m_ratingBefore)
        change.rating = m_rating->rating();
    if (const int label = getLabelValueFromMenu(m_label); label != m_labelBefore)
        change.labelIndex = label;
    const QStringList keywords = m_keywords->tokens();
    for (const QString &word : keywords) {
        if (!m_keywordsBefore.contains(word) || m_keywordsForAll.contains(word))
            change.keywords.add << word;
    }
    for (const QString &word : std::as_const(m_keywordsBefore)) {
        if (!keywords.contains(word))
            change.keywords.remove << word;
    }
    // An emptied caption counts as changed and is inserted as an empty text.
    if (m_caption->contentHasChanged())
        change.texts.insert(IptcText::Caption, m_caption->stringValue());
    return change;
}

void QuickEditPanel::commit(bool soon)
{
    if (!m_isOpen)
        return;
    // The fields must be read before discard() closes the panel. discard() hides it, which leads
    // back here through event(), but by then m_isOpen is false.
    const ItemChange change = takeChange();
    discard();
    if (change.isEmpty())
        return;
    // Captures copies and not `this`, and runs in the context of qApp, because the panel may be
    // deleted before a delayed write starts.
    const auto write = [change, edited = m_items] { writeQuickChange(edited, change); };
    // Write later, because this is called while the focus changes, and writing may take long.
    soon ? RunLoop::after(0, qApp, write) : write();
}

void QuickEditPanel::discard()
{
    if (!std::exchange(m_isOpen, false))
        return;
    qApp->removeEventFilter(this);
    // Must be asked before hide(), which takes the focus away from the panel. If people clicked
    // elsewhere, the focus has already moved and stays there; otherwise it returns to where it
    // was.
    const bool hadFocus = isInUse();
    hide();
    // Not deleted at once, because this is often called from the panel's own event handlers.
    deleteLater();
    if (hadFocus && m_focusBefore)
        m_focusBefore->setFocus();
}

// Moves the panel as close to the position as the window allows.
void QuickEditPanel::place(const QPoint &positionInWindow)
{
    m_place = positionInWindow;
    resize(width(), heightForWidth(width()));
    // In a window 800 wide, a panel 300 wide leaves room for 500, so a requested x of 650 becomes
    // 500. If the panel is larger than the window, the room is negative; qMax() keeps the limits
    // in order and the panel starts at 0.
    const QSize room = parentWidget()->size() - size();
    move(qBound(0, m_place.x(), qMax(0, room.width())), qBound(0, m_place.y(), qMax(0, room.height())));
}

bool QuickEditPanel::event(QEvent *event)
{
    const bool isHandled = QWidget::event(event);
    if (event->type() == QEvent::LayoutRequest)
        place(m_place); // a field has grown with its text
    else if (event->type() == QEvent::Leave && !isInUse())
        discard();
    else if (event->type() == QEvent::Hide && !event->spontaneous())
        commit(); // people have closed the window
    return isHandled;
}

// The panel opens automatically under the pointer, so keys go to the view until people click in the panel.
bool QuickEditPanel::eventFilter(QObject *watched, QEvent *event)
{
    if (isInUse())
        return false;
    // The event isn't consumed, so the clicked field still gets the press and can take the focus
    // from the rating. A key press also continues to the view after closing the panel.
    if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType() && belongsTo(watched, this))
        setFocus();
    else if (event->type() == QEvent::KeyPress)
        discard();
    return false;
}

void QuickEditPanel::keyPressEvent(QKeyEvent *event)
{
    // Only keys that the focused field has ignored arrive here.
    if (event->key() == Qt::Key_Escape)
        discard();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        commit();
    // Ignore all other keys, so that they don't reach the view below.
}

void QuickEditPanel::paintEvent(QPaintEvent *)
{
    paintRoundedSection(this);
}

TavQuickEditController &TavQuickEditController::singleton()
{
    static TavQuickEditController controller;
    return controller;
}

bool TavQuickEditController::canShowItem(const VextalItem &item)
{
    return item.realToken().theClass == ItemClass::Item && item.isEditable() && item.canXMP()
        && item.isOnlineNow();
}

void TavQuickEditController::showItem(
    const ItemRef &item, const QPoint &positionInWindow, QWidget *window, const ItemList &withSelection)
{
    // Saves the changes of the former panel first. If that panel is closed but not yet deleted,
    // this does nothing.
    if (m_panel)
        m_panel->commit();
    const bool isSelected =
        std::ranges::any_of(withSelection, [&](const ItemRef &other) { return other->sameItem(*item); });
    // An item outside the selection is edited alone, and the selection stays untouched. Items that
    // can't be edited or can't store XMP are then dropped without a message. Those that are
    // offline remain, and their failure is reported when writing.
    ItemList items = isSelected ? withSelection : ItemList{item};
    items.removeIf([](const ItemRef &other) { return !other->isEditable() || !other->canXMP(); });
    m_panel = new QuickEditPanel(item, items, window);
    m_panel->place(positionInWindow);
    m_panel->show();
    m_panel->raise();
}

// Also called when the view loses the focus to the panel, which must stay open then.
void TavQuickEditController::closeQuickEdit()
{
    if (m_panel && !belongsTo(QApplication::focusWidget(), m_panel))
        m_panel->commit();
}
