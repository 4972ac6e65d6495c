/*
 * Shows and edits the conditions of a search: the scope, whether all or any conditions must hold,
 * and the rows themselves. The controls hold the state, and currentQuery() builds a query from
 * them when asked. noteSaved() remembers the content, with which hasChanged() compares the current
 * one. Find and Save go through callbacks of the owner. The rows are in one scroll area inside
 * another, and fitHeight() decides which of them scrolls; it runs after changes of rows, size or
 * greatest height, and ends by bringing the control with focus into view.
 */
#include "search/windows/findparamview.h"

#include "catalog/items/storedcatalogs.h"
#include "controls/widgets/wraplayout.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "search/query/findqueryxml.h"
#include "search/windows/query.texts.h"
#include "search/windows/queryeditorview.h"
#include "search/windows/searchscope.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

static QScrollArea *verticalScroller(QWidget *content)
{
    auto *scroller = new QScrollArea;
    scroller->setWidget(content);
    scroller->setWidgetResizable(true);
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // A scroll area would otherwise accept focus itself and be a stop for the Tab key.
    scroller->setFocusPolicy(Qt::NoFocus);
    return scroller;
}

VXFindParamViewController::VXFindParamViewController(const findQueryRecord &query)
    : KVColorView(&KVAppearance::secondaryBackgroundColor)
    , m_scope(new SearchScope(SearchScope::Offers::CatalogsThemselvesToo))
    , m_andOr(new QComboBox)
    , m_disks(new QCheckBox(Text::SearchDisksToo()))
    , m_save(new QPushButton(Text::Save()))
    , m_find(new QPushButton(Text::Find()))
    , m_rows(new KVQueryEditorView)
    , m_header(new QWidget)
    , m_scroller(verticalScroller(m_rows))
    , m_everything(verticalScroller(new QWidget))
{
    // The pop-up needs its items before an index can be set. The handlers are connected last, so
    // that filling the controls doesn't call them.
    layOut();
    const findQueryRecord shown = query.rows.empty() ? findDefaultQuery() : query;
    m_scope->showQuery(shown);
    m_andOr->setCurrentIndex(shown.isAND ? 0 : 1);
    m_disks->setChecked(shown.searchSpotlight);
    m_rows->setRows(shown.rows);
    // The saved content is read back from the controls, so whatever they change in the query
    // doesn't count as an edit.
    noteSaved();
    connectControls();
}

void VXFindParamViewController::layOut()
{
    m_andOr->addItems({Text::MatchAll(), Text::MatchAny()});
    m_andOr->setAccessibleName(Text::HowManyConditions());
    m_andOr->setToolTip(Text::HowManyConditions());
    m_disks->setToolTip(Text::SearchDisksTip());
    m_save->hide();

    auto *line = new WrapLayout(m_header);
    line->setContentsMargins(12, 6, 12, 3);
    line->setSpacing(8);
    auto *buttons = new QWidget; // on the right
    buttons->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    auto *buttonRow = new QHBoxLayout(buttons);
    buttonRow->setContentsMargins({});
    buttonRow->addStretch();
    buttonRow->addWidget(m_save);
    buttonRow->addWidget(m_find);
    for (QWidget *control : std::initializer_list<QWidget *>{m_scope, m_andOr, m_disks, buttons})
        line->addWidget(control);

    // The widgets in the scroll areas fill their background with the window color of the palette,
    // which has to follow the appearance.
    const auto prepareAppearance = [this] {
        QPalette colors;
        colors.setColor(QPalette::Window, KVAppearance::singleton().secondaryBackgroundColor());
        m_everything->setPalette(colors);
    };
    prepareAppearance();
    Notifications::center().observe(
        Notify::AppearanceChanged, this, [prepareAppearance] { prepareAppearance(); });

    auto *parts = new QVBoxLayout(m_everything->widget());
    auto *column = new QVBoxLayout(this);
    for (QVBoxLayout *layout : {parts, column}) {
        layout->setContentsMargins({});
        layout->setSpacing(0);
    }
    parts->addWidget(m_header);
    parts->addWidget(m_scroller);
    column->addWidget(m_everything);
    column->addWidget(horizontalLine());
}

void VXFindParamViewController::connectControls()
{
    // The callbacks are read at the click, so the owner can set them after construction.
    connect(m_find, &QPushButton::clicked, this, [this] { findOrSave(buttonHitFind); });
    connect(m_save, &QPushButton::clicked, this, [this] { findOrSave(buttonHitSave); });
    m_rows->controlsChanged = [this] {
        fitHeight();
        if (controlsChanged)
            controlsChanged();
    };
    // As a member, m_focusWatcher is destroyed before the base class deletes the child widgets.
    // This ends the connection in time, because the focus can still change while they are deleted.
    connect(qApp, &QApplication::focusChanged, &m_focusWatcher, [this] { showFocus(); });
    connect(m_everything->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this] { showFocus(); });
    Notifications &center = Notifications::center();
    center.observe(Notify::CommandPlus, this, [this] {
        if (!isActiveWindow())
            return;
        // Without focus in a row, this is negative and the new row goes to the end.
        const int row = m_rows->rowWithFocus();
        m_rows->addRowAfterIndex(row < 0 ? m_rows->numRows() - 1 : row);
    });
    center.observe(Notify::CommandMinus, this, [this] {
        if (const int row = m_rows->rowWithFocus(); row >= 0 && isActiveWindow())
            m_rows->removeRowAtIndex(row);
    });
}

void VXFindParamViewController::enableSaveButton(bool enable)
{
    m_save->setVisible(enable);
}

void VXFindParamViewController::findOrSave(const std::function<void()> &act)
{
    // With an invalid scope or a callback that isn't set, the buttons and the Return key do
    // nothing.
    if (m_scope->isValid() && act)
        act();
}

findQueryRecord VXFindParamViewController::currentQuery() const
{
    findQueryRecord query =
        findPrepareFindQuery(FindSource::All, m_disks->isChecked(), false, m_andOr->currentIndex() == 0);
    m_scope->addTo(query);
    m_rows->addTo(query);
    return query;
}

VXFindParamViewController::Content VXFindParamViewController::content() const
{
    findQueryRecord query = currentQuery();
    // The IDs are left out, because the result of selectedCatalogs() stands for the catalogs in
    // the comparison.
    query.catIDList.clear();
    query.missingCatalogs.clear();
    return {findQueryAsXMLString(query), m_scope->selectedCatalogs()};
}

bool VXFindParamViewController::hasChanged() const
{
    return content() != m_saved;
}

void VXFindParamViewController::noteSaved()
{
    m_saved = content();
}

void VXFindParamViewController::searchTheseItems(const ItemList &items)
{
    m_scope->setSelectedCatalogs(uuidsOfCatalogs(items));
    m_scope->setSource(FindSource::CurrentSelection);
}

void VXFindParamViewController::makeFirstResponder()
{
    m_rows->makeFirstResponder();
}

void VXFindParamViewController::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        findOrSave(buttonHitFind);
    else
        KVColorView::keyPressEvent(event);
}

void VXFindParamViewController::setMostHeight(int height)
{
    m_mostHeight = height;
    fitHeight();
}

void VXFindParamViewController::resizeEvent(QResizeEvent *event)
{
    KVColorView::resizeEvent(event);
    // The heights depend on the width, as controls wrap, but not on the view's own height. The
    // resize that this causes therefore ends with the same values.
    fitHeight();
}

void VXFindParamViewController::fitHeight()
{
    const int header = m_header->heightForWidth(width());
    const int room = m_mostHeight - header;
    const int leastRows = 2 * m_find->sizeHint().height();
    // With a limit of 300 and a header of 40, 260 remain for the rows. If a button is 30 high, 60
    // are enough for the rows to scroll alone under the header, or less if they need less. With a
    // limit of 80, only 40 remain, so higher rows get their full height and everything scrolls.
    const bool everythingScrolls = room < std::min(leastRows, m_rows->heightForWidth(width()));
    // The outer scroll bar makes the rows narrower, which can make them higher.
    const int scrollBar = everythingScrolls ? m_everything->verticalScrollBar()->sizeHint().width() : 0;
    const int rows = m_rows->heightForWidth(width() - scrollBar);
    m_scroller->setFixedHeight(everythingScrolls ? rows : std::min(rows, room));
    m_everything->setFixedHeight(std::min(header + m_scroller->height(), m_mostHeight));
    showFocus();
}

// For a text field, QScrollArea::ensureWidgetVisible() would only show the cursor.
static void showWhole(const QWidget &control, QScrollArea &scroller)
{
    const QPoint middle = control.mapTo(scroller.widget(), control.rect().center());
    // For a control 24 high, the margin is 13 above and below its middle, which covers all of it.
    scroller.ensureVisible(middle.x(), middle.y(), 0, control.height() / 2 + 1);
}

void VXFindParamViewController::showFocus()
{
    const auto show = [this] {
        QWidget *focus = window()->focusWidget();
        // The inner area goes first, because scrolling it moves the control within the outer one.
        // If nothing has focus, isAncestorOf() gets null and returns false.
        for (QScrollArea *scroller : {m_scroller, m_everything}) {
            if (scroller->widget()->isAncestorOf(focus))
                showWhole(*focus, *scroller);
        }
    };
    RunLoop::after(0, m_scroller, show); // after new rows are in their places
}
