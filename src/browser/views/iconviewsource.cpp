/*
 * Supplies an icon grid with the names, annotations, badges and pictures of a model's items, and
 * handles renaming and drops. The grid asks by index and each answer is read from the model at
 * that moment; only pictures and display settings are kept here. When the model's rows change, the
 * grid is given a function from old to new indexes, so that what it keeps by index stays with the
 * same items. Changes to an album are put off until the drag is over, so they work with items
 * collected beforehand instead of indexes.
 */
#include "browser/views/iconviewsource.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/rowviewcontroller.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "controls/commands/itemmimedata.h"
#include "controls/iconview/iconview.h"
#include "controls/look/itemicons.h"
#include "controls/look/textsize.h"
#include "controls/models/itemmodel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/text/safetexts.h"
#include "editing/panels/quickedit.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/itemdrops.h"
#include "inspector/commands/vextaldelegate.h"
#include "organize/albums/albums.texts.h"
#include "organize/albums/albumsmanager.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <QDropEvent>

static constexpr int stripTextSize = 11;

IconViewSource::IconViewSource(QSRIconView &grid, const VXItemModel &model)
    : m_grid(&grid)
    , m_model(model)
    , m_pictures({[this](int index) { return itemAt(index); }, [&grid] { return grid.visibleItems(); },
          [&grid](int index) { grid.redrawItemAtIndex(index); }})
{
    grid.setDataSource(this);
    followModel();
    applyPreferences();
    for (const AnyPref &pref :
        std::initializer_list<AnyPref>{Prefs::viewTextSize, Prefs::showFilenameSuffix, Prefs::iconViewRatings,
            Prefs::iconViewNames, Prefs::iconViewGeotags, Prefs::iconViewQuickEdit, Prefs::markOnline})
        pref.observe(this, [this] { applyPreferences(); });
    Notifications::center().observe(
        {Notify::IconViewSettingsChanged, Notify::AnnotationFieldsChanged, Notify::DatabaseLoaded}, this,
        [this] { applyPreferences(); });
}

IconViewSource::~IconViewSource()
{
    // Either of the two may go first. If the grid is still there, it must not keep a pointer to
    // this source.
    if (m_grid)
        m_grid->setDataSource(nullptr);
}

void IconViewSource::applyPreferences()
{
    m_drawsGeotags = Prefs::iconViewGeotags.get();
    const bool isStrip = m_grid->mode() == QSRIconViewMode::Strip; // small cells of one size
    // The strip has no room for annotations and always shows names in a fixed text size, whatever
    // the preferences say. This runs again after every observed change and sets everything anew.
    m_annotations = isStrip ? QList<IconAnnotation>() : iconAnnotations();
    m_grid->setNumberOfAnnotations(int(m_annotations.size()));
    m_grid->setFontSize(textPixels(isStrip ? stripTextSize : Prefs::viewTextSize.get()));
    m_grid->setShowRatings(Prefs::iconViewRatings.get());
    m_grid->setDrawName(isStrip || Prefs::iconViewNames.get());
    m_grid->setAllowQuickEdit(Prefs::iconViewQuickEdit.get());
}

void IconViewSource::followModel()
{
    connect(&m_model, &VXItemModel::modelReset, this, [this] {
        // After a reset the indexes may stand for other items, so old pictures are dropped before
        // the grid asks again.
        m_pictures.clear();
        m_grid->reloadData();
    });
    connect(&m_model, &VXItemModel::rowsInserted, this, [this](const QModelIndex &, int first, int last) {
        // If rows 3 and 4 are inserted, index 2 stays, and index 3 becomes 3 + 4 - 3 + 1 = 5.
        m_grid->followItems([=](int index) { return index < first ? index : index + last - first + 1; });
    });
    connect(&m_model, &VXItemModel::rowsRemoved, this, [this](const QModelIndex &, int first, int last) {
        // -1 tells the grid that the item is gone. If rows 3 and 4 are removed, index 2 stays, 3
        // and 4 become -1, and 6 becomes 4.
        m_grid->followItems([=](int index) {
            return index < first ? index : index > last ? index - (last - first + 1) : -1;
        });
    });
    // The old order has to be saved now: once layoutChanged arrives, the model only knows the new
    // one.
    connect(
        &m_model, &VXItemModel::layoutAboutToBeChanged, this, [this] { m_beforeRearrangement = items(); });
    connect(&m_model, &VXItemModel::layoutChanged, this, [this] { followRearrangement(); });
    connect(&m_model, &VXItemModel::dataChanged, this,
        [this](const QModelIndex &index) { m_grid->redrawItemAtIndex(index.row()); });
}

// Goes through the items only once to find everything the grid wants to know.
void IconViewSource::followRearrangement()
{
    // Taking the list out of the member also frees it when this function ends.
    const ItemList before = std::exchange(m_beforeRearrangement, {});
    const RowSelection followed = m_grid->followedItems();
    QHash<pmrToken, int> missing;
    missing.reserve(followed.count());
    // Notes the old index of each item the grid follows, so other items are not searched for.
    for (int index = followed.first(); index >= 0; index = followed.next(index))
        missing.insert(before[index]->token(), index);

    // The place in this list is the old index and the value the new one, or -1 if the item isn't
    // shown anymore. If A, B, C, D becomes D, B, A and the grid follows A and D, entry 3 becomes 0
    // and entry 0 becomes 2.
    std::vector<int> newIndexes(before.size(), -1);
    const ItemList now = items();
    for (int index = 0; index < now.size() && !missing.isEmpty(); ++index) {
        prefetchAhead(now, index);
        if (const auto found = missing.constFind(now[index]->token()); found != missing.constEnd()) {
            newIndexes[*found] = index;
            missing.erase(found);
        }
    }
    m_grid->followItems([&](int index) { return newIndexes[index]; });
}

ItemList IconViewSource::items() const
{
    return m_model.shownItems({});
}

ItemRef IconViewSource::itemAt(int index) const
{
    return m_model.itemAt(m_model.index(index, 0));
}

int IconViewSource::numberOfItemsInView() const
{
    return m_model.rowCount();
}

QString IconViewSource::nameOfRootItem() const
{
    return m_model.root() ? m_model.root()->name() : QString();
}

QString IconViewSource::nameOfItemAtIndex(int index) const
{
    return listedNameOf(*itemAt(index));
}

QString IconViewSource::annotationOfItemAtIndex(int index, int line) const
{
    return m_annotations.at(line - 1).selector.text(*itemAt(index));
}

QString IconViewSource::helpTagForItem(int index, int line) const
{
    return m_annotations.at(line - 1).selector.helpTag(*itemAt(index));
}

int IconViewSource::ratingForItemAt(int index) const
{
    return itemAt(index)->rating();
}

QIcon IconViewSource::badgeForItemAtIndex(int index) const
{
    const ItemRef item = itemAt(index);
    // With geotags switched off, an item that has one gets no first badge, while items without one
    // keep theirs.
    return m_drawsGeotags || !item->hasGeotag() ? badgeForItem(*item) : QIcon();
}

QIcon IconViewSource::secondBadgeForItemAtIndex(int index) const
{
    return secondBadgeForItem(*itemAt(index));
}

IconViewSource::Picture IconViewSource::iconOfItemAtIndex(int index, const QSize &size, double scale)
{
    const ItemRef item = itemAt(index);
    // A printed page isn't redrawn when a picture arrives later, so printing needs it at once. On
    // the screen, m_pictures can have the cell redrawn.
    return m_grid->isPrinting() ? ItemPictures::pictureNow(*item, size, scale)
                                : m_pictures.pictureOf(*item, size, scale);
}

bool IconViewSource::canEditItemNameAtIndex(int index) const
{
    return itemAt(index)->isEditable();
}

IconViewSource::EditName IconViewSource::editNameOfItemAtIndex(int index) const
{
    const ItemRef item = itemAt(index);
    // A name that was typed but still waits to be stored goes before the stored one, so editing
    // again continues from what people typed last.
    const QString name = shownName(EditedItems::waitingValue(item, &TypedChange::name)
                                       .value_or(item->stringForType(StringType::PlainName)));
    // The number returned with the name is the length of the part before the suffix: 5 for
    // "IMG_1.jpg". A dot at the very start doesn't count, so ".profile" gives its full length of
    // 8, as does a name without a suffix.
    const qsizetype dot = hasSuffix(*item) ? name.lastIndexOf('.') : -1;
    return {name, int(dot > 0 ? dot : name.size()), item};
}

int IconViewSource::indexOfItem(const ItemRef &item) const
{
    return m_model.indexOf(identityOf(*item)).row();
}

void IconViewSource::renameItemAtIndex(int index, const QString &name)
{
    const ItemRef item = itemAt(index);
    if (!renameAndTell(*item, name))
        QApplication::beep();
}

bool IconViewSource::canShowQuickEditForItemAtIndex(int index) const
{
    return TavQuickEditController::canShowItem(*itemAt(index));
}

static bool takesDrops(const VextalItem &item)
{
    return item.isFolder() || item.isCatalogFolder() || item.isAlbumGroup() || item.isSmartFolderGroup();
}

// The index goes both ways: it comes in as the cell under the pointer and is set to -1 if the drop
// is meant for the whole view. acceptDrop understands a negative index in the same way.
Qt::DropAction IconViewSource::validateDrop(const QDropEvent &event, int *index)
{
    const VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    const ItemRef item = itemAt(*index);
    // Values can be dropped on any item, but other things only on items that hold others. If the
    // hub refuses the drop here, it is offered to the root below.
    if (item && (takesDrops(*item) || isDragOfValues(*event.mimeData()))) {
        if (const Qt::DropAction action = hub.validateDrop(*event.mimeData(), item);
            action != Qt::IgnoreAction)
            return action;
    } else if (item && ItemMimeData::of(*event.mimeData())) {
        // Only for our own items: files from outside go to the view, since there is little room between
        // cells.
        return Qt::IgnoreAction;
    }
    *index = -1;
    return hub.validateDrop(*event.mimeData(), m_model.root());
}

bool IconViewSource::acceptDrop(const QDropEvent &event, int index)
{
    return VXVextalDelegate::sharedDelegate().acceptDrop(
        *event.mimeData(), index < 0 ? m_model.root() : itemAt(index));
}

// Runs after the drag has ended, since people may be told about a failure.
void IconViewSource::changeAlbum(std::function<Result(VXAlbumsManager &, quint32)> change)
{
    const ItemRef root = m_model.root();
    if (!root || !root->isAlbum())
        return;
    // The root is captured because the view may show another folder by the time this runs. If
    // there is no albums manager, nothing is changed and no error is shown.
    RunLoop::after(0, this, [root, change = std::move(change)] {
        VXAlbumsManager *albums = VXAlbumsManager::sharedManager();
        const QString name = root->name(); // somebody else may have deleted the album
        if (const Result error = albums ? change(*albums, root->itemID()) : Result::Ok)
            ioErrorNameRef(Text::ToChangeAlbum, error, name);
    });
}

void IconViewSource::moveSelectionBeforeCurrentItemAtIndex(int index)
{
    ItemList moved;
    const RowSelection &selection = m_grid->selectionIndexes();
    // The items are collected right away, since the selection and the indexes may be different
    // when the change is carried out.
    for (int at = selection.first(); at >= 0; at = selection.next(at))
        moved << itemAt(at);
    changeAlbum([moved, before = itemAt(index)](VXAlbumsManager &albums, quint32 album) {
        return albums.moveItems(moved, album, before.get());
    });
}

void IconViewSource::insertItemsFromPasteBoard(const QMimeData &data, int beforeIndex)
{
    const ItemMimeData *dragged = ItemMimeData::of(data);
    if (!dragged)
        return;
    // Everything needed is taken out of the drag's data now, because that data need not exist
    // anymore when the function runs.
    changeAlbum([items = dragged->items(), seen = dragged->asSeen(), before = itemAt(beforeIndex)](
                    VXAlbumsManager &albums, quint32 album) {
        // If what was seen at the time of the drag doesn't hold anymore, nothing is added. Ok is
        // returned so that no error message appears.
        return seen.stillHold() ? albums.addItems(items, album, before.get()) : Result(Result::Ok);
    });
}
