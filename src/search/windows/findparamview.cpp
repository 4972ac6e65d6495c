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

VXFindParamViewController::VXFindParamViewController(const findQueryRecord &query)
    : KVColorView(&KVAppearance::secondaryBackgroundColor)
    , m_scope(new SearchScope(SearchScope::Offers::CatalogsThemselvesToo))
    , m_andOr(new QComboBox)
    , m_disks(new QCheckBox(Text::SearchDisksToo()))
    , m_save(new QPushButton(Text::Save()))
    , m_find(new QPushButton(Text::Find()))
    , m_rows(new KVQueryEditorView)
    , m_header(new QWidget)
    , m_scroller(new QScrollArea)
{
    layOut();
    const findQueryRecord shown = query.rows.empty() ? findDefaultQuery() : query;
    m_scope->showQuery(shown);
    m_andOr->setCurrentIndex(shown.isAND ? 0 : 1);
    m_disks->setChecked(shown.searchSpotlight);
    m_rows->setRows(shown.rows);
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

    m_scroller->setWidget(m_rows);
    m_scroller->setWidgetResizable(true);
    m_scroller->setFrameShape(QFrame::NoFrame);
    m_scroller->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroller->setFocusPolicy(Qt::NoFocus);
    const auto prepareAppearance = [this] {
        QPalette colors;
        colors.setColor(QPalette::Window, KVAppearance::singleton().secondaryBackgroundColor());
        m_scroller->setPalette(colors);
    };
    prepareAppearance();
    Notifications::center().observe(
        Notify::AppearanceChanged, this, [prepareAppearance] { prepareAppearance(); });

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_header);
    column->addWidget(m_scroller);
    column->addWidget(horizontalLine());
}

void VXFindParamViewController::connectControls()
{
    connect(m_find, &QPushButton::clicked, this, [this] { findOrSave(buttonHitFind); });
    connect(m_save, &QPushButton::clicked, this, [this] { findOrSave(buttonHitSave); });
    m_rows->controlsChanged = [this] {
        fitHeight();
        if (controlsChanged)
            controlsChanged();
    };
    connect(qApp, &QApplication::focusChanged, &m_focusWatcher, [this] { showFocus(); });
    Notifications &center = Notifications::center();
    center.observe(Notify::CommandPlus, this, [this] {
        if (!isActiveWindow())
            return;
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
    fitHeight();
}

void VXFindParamViewController::fitHeight()
{
    const int header = m_header->heightForWidth(width());
    const int rows = m_rows->heightForWidth(width());
    const int leastRows = m_find->sizeHint().height(); // room for at least one row
    m_scroller->setFixedHeight(std::min(rows, std::max(m_mostHeight - header, leastRows)));
    showFocus();
}

void VXFindParamViewController::showFocus()
{
    const auto show = [this] {
        QWidget *focus = window()->focusWidget();
        if (m_rows->isAncestorOf(focus))
            m_scroller->ensureWidgetVisible(focus, 0, 0);
    };
    RunLoop::after(0, m_scroller, show); // after new rows are in their places
}
