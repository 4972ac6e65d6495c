#include "browser/details/detailsviewcontroller.h"

#include "browser/details/details.texts.h"
#include "browser/details/detailscell.h"
#include "browser/details/detailsmodel.h"
#include "browser/details/detailstable.h"
#include "browser/navigation/browserprefs.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/tableprinting.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "editing/panels/quickedit.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"
#include "search/query/findquery.h"

#include <QPainter>
#include <QScrollBar>

static void findInCatalog(const ItemRef &catalog, qint16 fileKind)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::CurrentSelection, false, false, true);
    findAddCatIDListToQuery(query, {catalog->realToken().catID});
    findAddKindParamToQuery(query, FindKind::Kind, 0, fileKind);
    ask<ItemWindows>()->runQuery(query);
}

QWidget *VXDetailsViewController::makeView()
{
    m_table = new DetailsTable;
    m_table->setAccessibleName(Text::ItemsWithDetails());
    connectRows(*m_table);
    connectTable();
    followPreferences();
    return m_table;
}

void VXDetailsViewController::connectTable()
{
    const auto closeQuickEdit = [] { TavQuickEditController::singleton().closeQuickEdit(); };
    connect(m_table, &KVOutlineView::selectedItemsChanged, this, closeQuickEdit);
    connect(m_table->verticalScrollBar(), &QScrollBar::valueChanged, this, closeQuickEdit);
    m_table->rate = [this](const ItemRef &item, int rating) {
        hub().runCommand("setStarRating", {item}, windowController(), rating);
    };
    m_table->findKind = findInCatalog;
    m_table->takesDrop = [takes = m_table->takesDrop](const QMimeData &data, const ItemRef &row) {
        return !row->isCatalog() && takes(data, row);
    };
    m_table->showQuickEdit = [this](const ItemRef &item, const QPoint &inWindow) {
        TavQuickEditController::singleton().showItem(item, inWindow, m_table->window(), getSelection());
    };
    Notifications::center().observe(Notify::StatisticsReady, this, [this] { m_table->viewport()->update(); });
}

void VXDetailsViewController::followPreferences()
{
    m_table->showAnnotations();
    for (int place = 1; place <= Prefs::detailsAnnotationCount; ++place)
        Prefs::detailsAnnotation(place).observe(m_table, [this] { m_table->showAnnotations(); });
    Notifications::center().observe({Notify::AnnotationFieldsChanged, Notify::DatabaseLoaded}, this,
        [this] { m_table->showAnnotations(); });
    for (const Pref<bool> &pref : {Prefs::iconViewGeotags, Prefs::markOnline})
        pref.observe(m_table, [this] { m_table->viewport()->update(); });
    Prefs::iconViewQuickEdit.follow(m_table, [this](bool allow) { m_table->setAllowQuickEdit(allow); });
    Prefs::sortFoldersTogether.observe(m_table, [this] { updateSortOrder(); });
}

QWidget *VXDetailsViewController::actualView() const
{
    return m_table;
}

KVOutlineView *VXDetailsViewController::outline() const
{
    return m_table;
}

void VXDetailsViewController::dropItems()
{
    disconnectRows(*m_table);
    RowViewController::dropItems();
}

bool VXDetailsViewController::writeEditedValue(const ItemRef &item, int column, const QString &text)
{
    return column == DetailsModel::Comment ? setStringAndTell(*item, text, StringType::Comment)
                                           : RowViewController::writeEditedValue(item, column, text);
}

void VXDetailsViewController::deleteSelectedItems()
{
    hub().deleteItems(getSelection(), false);
}

VXItemModel &VXDetailsViewController::model() const
{
    return m_table->itemModel();
}

void VXDetailsViewController::updateSortOrder()
{
    if (sortAgain())
        scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}

void VXDetailsViewController::itemChanged(const pmrToken &item, Change change)
{
    if (change == Change::CatalogData)
        m_table->pictures().itemChanged(item);
    RowViewController::itemChanged(item, change);
}

void VXDetailsViewController::bulkChangeDone()
{
    RowViewController::bulkChangeDone();
    m_table->pictures().allItemsChanged();
}

Result VXDetailsViewController::print(QPrinter &printer)
{
    const DetailsCell cell(m_table->itemModel(), nullptr);
    QStyleOptionViewItem option;
    option.font = m_table->font();
    option.palette = QPalette(Qt::black, Qt::white);
    option.palette.setColor(QPalette::PlaceholderText, Qt::darkGray);
    const auto drawRow = [&](QPainter &painter, const QRect &rect, const QModelIndex &row) {
        option.rect = rect;
        cell.paint(&painter, option, row);
        painter.setPen(Qt::lightGray);
        painter.drawLine(rect.bottomLeft(), rect.bottomRight());
    };
    return printTable(*m_table, nameOfRootItem(), printer, {cell.heightOfRow(option.font), drawRow});
}
