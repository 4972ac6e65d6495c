#include "controls/commands/itemmimedata.h"

#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "catalog/items/selectedfiles.h"
#include "core/base/parallel.h"
#include "core/base/runloop.h"
#include "core/files/temporaryfolder.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSet>
#include <QUrl>

namespace {
const QString urlsType = "text/uri-list";
const QString textType = "text/plain";

// Kept, because the other program may read them long after the drop.
std::vector<std::unique_ptr<TemporaryFolder>> exportFolders;

// Other programs get a copy of a catalog, because the catalog's own file must stay in the database.
QStringList exportedCatalog(const VextalItem &catalog)
{
    exportFolders.push_back(std::make_unique<TemporaryFolder>(TemporaryFolder::Readers::OtherPrograms));
    const QString folder = exportFolders.back()->path();
    const QString path = folder + '/' + QFileInfo(catalog.currentPath(false)).fileName();
    return !folder.isNull() && catalog.writePromiseToPath(path) == Result::Ok ? QStringList{path}
                                                                              : QStringList();
}

QVariantList urlsOf(const ItemList &items)
{
    QVariantList urls;
    for (const ItemRef &item : eachFileOnce(items)) {
        for (const QString &path :
            RealItem(*item).isCatalog() ? exportedCatalog(*item) : filesForOthers(*item))
            urls << QUrl::fromLocalFile(path);
    }
    return urls;
}

bool isDraggedFile(const ItemRef &item)
{
    return RealItem(*item).isItem() || item->isLooseFile();
}
}

const QString ItemMimeData::itemsType = "com.kestrovel.VextalItemsPBoardType";

ItemMimeData::ItemMimeData(const ItemList &items)
    : m_items(items)
    , m_seen(::asSeen(items))
{
}

// A question would block the pointer and the other program. So if it isn't clear which of two identical disks
// the files are on, the other program gets none, and people are asked afterward. Then they can drag again.
ItemMimeData::~ItemMimeData()
{
    if (!m_urls)
        return;
    QSet<quint32> catalogs;
    for (const ItemRef &item : std::as_const(m_items))
        catalogs << RealItem(*item).catID;
    catalogs.removeIf([](quint32 catalog) { return !ask<Volumes>()->hasTwin(catalog); });
    const auto askPeople = [catalogs] {
        FileFinder finder;
        for (const quint32 catalog : catalogs)
            finder.bringMedium(catalog);
    };
    if (!catalogs.isEmpty())
        RunLoop::after(0, qApp, askPeople);
}

const ItemMimeData *ItemMimeData::of(const QMimeData &data)
{
    return dynamic_cast<const ItemMimeData *>(&data);
}

Qt::DropActions ItemMimeData::actions() const
{
    return std::ranges::any_of(m_items, isDraggedFile) ? Qt::CopyAction : Qt::CopyAction | Qt::MoveAction;
}

QStringList ItemMimeData::formats() const
{
    return {itemsType, urlsType, textType};
}

QVariant ItemMimeData::retrieveData(const QString &type, QMetaType) const
{
    if (type == textType)
        return namesOfItems(m_items);
    if (type != urlsType)
        return type == itemsType ? QByteArray::number(m_items.size()) : QVariant();
    if (!m_urls)
        m_urls = urlsOf(m_items);
    return *m_urls;
}

void ItemMimeData::removeExportedFiles()
{
    exportFolders.clear();
}

QString namesOfItems(const ItemList &items)
{
    std::vector<QString> parts(parallelParts(size_t(items.size())));
    runInStretches(size_t(items.size()), [&](size_t part, size_t begin, size_t end) {
        const ManyItemReads reads;
        for (size_t i = begin; i < end; ++i)
            parts[part].append(items[qsizetype(i)]->name()).append('\n');
    });
    QString names;
    for (const QString &part : parts)
        names += part;
    names.chop(1); // the last line break
    return names;
}
