#include "inspector/inspector.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/snapshot.h"
#include "controls/models/itemtreemodel.h"
#include "core/base/format.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/preferences/coreprefs.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/inspector.texts.h"
#include "inspector/sections/descriptions.h"
#include "inspector/sections/sectionactions.h"
#include "metadata/ondisk/finderitem.h"

#include <QUrl>

#include <QApplication>

using Tag = VXInspectorFieldTag;

static constexpr qsizetype sizesAtOnce = 2000; // more are added up in the background

VXInspector::VXInspector(QWidget *parent)
    : SectionStack(parent)
{
    setAccessibleName(Text::Inspector());
    observeChanges();
    observePreferences();
    connect(this, &SectionStack::commandChosen, this, [this](InspectorCommand command) {
        if (m_shownItem)
            runCommand(command, *m_shownItem);
        refreshDisplay();
    });
    showWithLateTexts({});
}

void VXInspector::observeChanges()
{
    Notifications &center = Notifications::center();
    const auto observeItems = [&](std::initializer_list<QString> names, bool concernsOthers) {
        for (const QString &name : names) {
            center.observe(name, this, [this, concernsOthers](const std::any &object) {
                if (const auto *token = std::any_cast<pmrToken>(&object))
                    mainChangeEvent(*token, concernsOthers);
            });
        }
    };
    using namespace Notify;
    observeItems(
        {LabelChanged, KeywordsChanged, CommentChanged, CatalogTextChanged, MetadataChanged, RatingChanged},
        false);
    // These also change paths, sizes and counts.
    observeItems({ItemRenamed, ItemDeleted, ItemMoved, ItemAdded, CatalogDataChanged, CatalogUpdated,
                     CatalogReconnected},
        true);
    for (const QString &name : {InspectorSettingsChanged, AnnotationFieldsChanged, LabelsChanged,
             MountsChanged, BulkChangeDone, DatabaseLoaded})
        center.observe(name, this, [this](const std::any &) { refreshDisplay(); });
    center.observe(DatabaseWillLoad, this, [this](const std::any &) {
        if (m_items.size() == 1 && m_items.first()->isFinderVextalItem())
            return;
        m_shownItem.reset();
        newSelection({});
    });
    center.observe(SyncStatus, this, [this](const std::any &object) {
        if (const auto *status = std::any_cast<QString>(&object))
            setLateText(Tag::SyncStatus, *status);
    });
}

void VXInspector::observePreferences()
{
    QList<AnyPref> shown{Prefs::inspectorIconOnlyInLists, Prefs::sortKeywords, Prefs::renameRealFile};
    for (int field = 1; field <= Prefs::extraFieldCount; ++field)
        shown.append(Prefs::extraFieldName(field));
    for (const AnyPref &pref : shown)
        pref.observe(this, [this] { QMetaObject::invokeMethod(this, [this] { refreshDisplay(); }); });
}

void VXInspector::mainChangeEvent(const pmrToken &changed, bool concernsOthers)
{
    if (m_items.size() != 1) {
        if (concernsOthers)
            refreshDisplay();
        return;
    }
    const pmrToken shown = identityOf(*m_items.first());
    const auto isOfCatalog = [](const pmrToken &token) {
        return token.theClass == ItemClass::Catalog || token.theClass == ItemClass::Item;
    };
    const bool inSameCatalog = isOfCatalog(shown) && isOfCatalog(changed) && shown.catID == changed.catID;
    const bool isItsCatalog = inSameCatalog && changed.theClass == ItemClass::Catalog;
    const bool mayAffectIt = inSameCatalog || shown.theClass == ItemClass::CatalogFolder;
    if (sameToken(shown, changed) || isItsCatalog || (concernsOthers && mayAffectIt))
        refreshDisplay();
}

void VXInspector::newSelection(const ItemList &items)
{
    if (items.size() == 1 && m_items.size() == 1 && items.first()->sameItem(*m_items.first()))
        return;
    m_items = items;
    m_folderInfoMaker.stopProcessing();
    m_sizeAdder.stop();
    m_fileReader.stop();
    m_readFile.reset();
    m_lateTexts.remove(Tag::FolderContents);
    m_lateTexts.remove(Tag::TotalSize);
    refreshDisplay();
    // The click that opens a context menu also selects, and "later" waits until the menu has closed.
    const QWidget *menu = QApplication::activePopupWidget();
    if (menu && !isAncestorOf(menu->parentWidget()) && m_updatesEnabled && isVisible())
        display();
}

void VXInspector::refreshDisplay()
{
    m_isStale = true;
    displayLater();
}

void VXInspector::enableUpdates(bool enable)
{
    m_updatesEnabled = enable;
    displayLater();
}

void VXInspector::setViewStyleSource(std::function<VXViewStyle()> currentViewKind)
{
    m_currentViewKind = std::move(currentViewKind);
    refreshDisplay();
}

void VXInspector::showEvent(QShowEvent *event)
{
    SectionStack::showEvent(event);
    displayLater();
}

void VXInspector::displayLater()
{
    if (!m_isStale || std::exchange(m_displayIsDue, true))
        return;
    RunLoop::after(0, this, [this] {
        m_displayIsDue = false;
        if (m_isStale && m_updatesEnabled && isVisible())
            display();
    });
}

void VXInspector::display()
{
    m_isStale = false;
    m_shownItem = m_items.size() == 1 ? m_items.first() : nullptr;
    if (m_shownItem && m_shownItem->isLooseFile()) {
        displayLooseFile();
    } else if (m_shownItem) {
        showWithLateTexts(describeItem(*m_shownItem, m_currentViewKind()));
        if (hasRow(Tag::FolderContents))
            countFolder(m_shownItem->realToken());
    } else if (m_items.isEmpty()) {
        showWithLateTexts({});
    } else {
        addUpSizes();
        showWithLateTexts(describeSeveralItems(m_items.size()));
    }
}

// What the disk tells shows at once, and what is inside the file when Glintwick has read it.
void VXInspector::displayLooseFile()
{
    if (!m_readFile && (m_shownItem->isFinderVextalItem() || m_shownItem->hasPhotoThumbnail())) {
        m_fileReader.start([this, path = m_shownItem->realFinderPath()](const LatestJob::IsWanted &isWanted) {
            return [this, file = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(path), isWanted)] {
                m_readFile = file;
                refreshDisplay();
            };
        });
    }
    if (!m_readFile)
        m_readFile = m_shownItem;
    showWithLateTexts(describeLooseFile(*m_shownItem, *m_readFile, m_currentViewKind()));
}

void VXInspector::countFolder(const pmrToken &folder)
{
    m_folderInfoMaker.startGeneratingInfos(
        folder.catID, folder.catItemID, [this](quint64 files, quint64 folders) {
            setLateText(Tag::FolderContents,
                formatText("%@ %@, %@ %@",
                    {Text::Files(), PMRStringMakeGroupedNumberString(files), Text::Folders(),
                        PMRStringMakeGroupedNumberString(folders)}));
        });
}

static QString totalSizeText(const ItemList &items, const LatestJob::IsWanted &isWanted)
{
    const ManyItemReads reads;
    quint64 sum = 0;
    for (qsizetype i = 0; i < items.size() && isWanted(); ++i)
        sum += items[i]->size().value_or(0);
    return exactSizeText(sum);
}

void VXInspector::addUpSizes()
{
    if (m_items.size() <= sizesAtOnce) {
        m_lateTexts[Tag::TotalSize] = totalSizeText(m_items, [] { return true; });
        return;
    }
    m_sizeAdder.start([this, items = m_items](const LatestJob::IsWanted &isWanted) {
        return [this, text = totalSizeText(items, isWanted)] { setLateText(Tag::TotalSize, text); };
    });
}

bool VXInspector::hasRow(Tag tag) const
{
    return std::ranges::any_of(sections(), [tag](const InspectorSection &section) {
        return std::ranges::find(section.rows, tag, &InspectorRow::tag) != section.rows.end();
    });
}

void VXInspector::setLateText(Tag tag, const QString &text)
{
    m_lateTexts[tag] = text;
    if (hasRow(tag))
        showWithLateTexts(sections());
}

void VXInspector::showWithLateTexts(InspectorSections sections)
{
    for (InspectorSection &section : sections) {
        for (InspectorRow &row : section.rows)
            row.text = m_lateTexts.value(row.tag, row.text);
    }
    showSections(sections, Text::SelectItemForDetails());
}
