#include "inspector/inspector.h"

#include "catalog/database/database.h"
#include "catalog/hooks/wordlists.h"
#include "catalog/items/taggercache.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/typing.h"
#include "controls/dialogs/unsavedtext.h"
#include "controls/displays/transparentnotification.h"
#include "controls/models/itemtreemodel.h"
#include "controls/players/audioplayer.h"
#include "core/base/format.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/preferences/coreprefs.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/editing/fieldmenus.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/editing/sectioncommands.h"
#include "inspector/editing/waitingvalues.h"
#include "inspector/inspector.texts.h"
#include "inspector/roweditor.h"
#include "inspector/rowview.h"
#include "inspector/sections/descriptions.h"
#include "inspector/sections/sectionactions.h"
#include "metadata/ondisk/finderitem.h"
#include "online/places/placecompletions.h"

#include <QApplication>
#include <QMainWindow>
#include <QPointer>
#include <QScopedValueRollback>
#include <QUrl>

using Tag = VXInspectorFieldTag;

static constexpr qsizetype mostComparedAtOnce = 500; // larger selections are compared in the background
static constexpr int linesOfExcerpt = 8; // while it is edited

VXInspector::VXInspector(QWidget *parent)
    : SectionStack(*this, parent)
{
    setAccessibleName(Text::Inspector());
    observeChanges();
    observePreferences();
    showWithLateTexts({});
}

// Disconnect now, because the fields lose the focus only when they are deleted after this.
VXInspector::~VXInspector()
{
    disconnect(qApp, nullptr, this, nullptr);
}

void VXInspector::runRowCommand(InspectorCommand command)
{
    if (command == InspectorCommand::EditExcerpt)
        m_editsExcerpt = true;
    else if (m_shownItems.size() == 1)
        runCommand(command, *m_shownItems.first());
    refreshDisplay();
    if (command == InspectorCommand::EditExcerpt)
        m_fieldToActivate = FieldID{Tag::Excerpt, {}};
}

// Edits that wait to be written, in the order in which people typed them. While several files are being
// written, people can keep typing and end the next edit or close the window. Two changes to a file at the
// same time would conflict.
static QList<std::function<void()>> &waitingEdits()
{
    static QList<std::function<void()>> edits;
    return edits;
}

static void writeWaitingEdits()
{
    static bool isWriting = false;
    if (isWriting)
        return;
    const QScopedValueRollback writing(isWriting, true);
    while (VXInspector::hasUnwrittenEdits()) {
        const UnsavedTexts unsaved; // people are told at the end of each round
        do
            VXInspector::writeWhatStillWaits();
        while (!unsaved.isEmpty() && Typing::awaitPause() && VXInspector::hasUnwrittenEdits());
    }
}

bool VXInspector::hasUnwrittenEdits()
{
    return !waitingEdits().isEmpty();
}

void VXInspector::writeWhatStillWaits()
{
    while (!waitingEdits().isEmpty())
        waitingEdits().takeFirst()();
}

// For a file found by a search on disk, the result itself has only a label.
ItemList VXInspector::itemsToEdit(const InspectorRow &row) const
{
    const bool isInFoundFile = row.tag != Tag::Label && m_readFile && m_shownItems.size() == 1
        && m_shownItems.first()->isRealFinderFoundItem();
    return isInFoundFile ? ItemList{m_readFile} : m_shownItems;
}

void VXInspector::changeValue(const InspectorRow &row, const QVariant &value)
{
    if (row.tag == Tag::Excerpt)
        m_editsExcerpt = false;
    const ItemList items = itemsToEdit(row);
    const bool isEarlierEdit = !m_edited.asBegun().isEmpty() && items == m_shownItems;
    const EditedItems edited = isEarlierEdit ? m_edited : EditedItems(items);
    const quint64 moment = UndoManager::singleton().nextMoment();
    waitingEdits().append([self = QPointer(this), edited, row, value, moment] {
        {
            const UndoScope step(moment);
            writeField(edited, row, value);
        }
        if (self)
            self->refreshDisplay(); // also restores an old value
    });
    // Writing several files handles events. The next field must have the focus before that starts. Otherwise
    // it would get the focus late and select what people have already typed there.
    if (m_shownItems.size() > 1)
        RunLoop::after(0, qApp, writeWaitingEdits);
    else
        writeWaitingEdits();
}

QStringList VXInspector::suggestions(const InspectorRow &row, const QString &typed)
{
    const auto lists = ask<WordLists>();
    if (row.kind == InspectorRow::Kind::Tokens)
        return lists->suggestions(
            row.tag == Tag::People ? WordLists::Kind::People : WordLists::Kind::Keywords, typed);
    if (row.tag == Tag::Annotation && row.isMixed && m_common)
        return m_common->annotationValues[row.title].filter(typed, Qt::CaseInsensitive);
    if (const std::optional<PlaceName> name = placeNameOf(row))
        return placeCompletions(typed, *name);
    const QString name = nameInTaggerCache(row);
    if (name.isNull() || !Prefs::remembersTypedValues.get())
        return {};
    return TavTaggerCache::sharedController().copyCompletions(typed, name);
}

void VXInspector::addLabelCommands(QMenu &menu, const InspectorRow &row)
{
    addFieldCommands(menu, itemsToEdit(row), row);
}

void VXInspector::addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token)
{
    addWordCommands(menu, itemsToEdit(row), row, token);
}

bool VXInspector::hasSectionCommands(const QString &section, bool isFirst)
{
    return ::hasSectionCommands(section, isFirst);
}

void VXInspector::addSectionCommands(QMenu &menu, const QString &section, bool isFirst)
{
    ::addSectionCommands(menu, section, isFirst, m_shownItems);
}

RowView *VXInspector::rowInEdit() const
{
    const QList<RowView *> all = rows();
    const auto found = std::ranges::find_if(all, &RowView::isInEdit);
    return found == all.end() ? nullptr : *found;
}

KVAudioPlayerView *VXInspector::soundPlayer() const
{
    for (const RowView *row : rows()) {
        if (auto *player = dynamic_cast<KVAudioPlayerView *>(row->field()))
            return player;
    }
    return nullptr;
}

void VXInspector::playKeyPressed()
{
    if (KVAudioPlayerView *player = soundPlayer())
        player->playerKeyPressed();
}

void VXInspector::endEditing()
{
    endFieldEditing();
    writeWaitingEdits();
}

void VXInspector::endFieldEditing()
{
    if (const RowView *row = rowInEdit())
        row->editor()->endEditing();
}

RowView *VXInspector::rowWithFocus() const
{
    const QWidget *focus = window()->focusWidget();
    const QList<RowView *> all = rows();
    const auto found = std::ranges::find_if(all, [focus](const RowView *row) {
        return row->editor() && focus && (focus == row->field() || row->field()->isAncestorOf(focus));
    });
    return found == all.end() ? nullptr : *found;
}

std::optional<VXInspector::FieldID> VXInspector::currentlyEditedFieldID() const
{
    if (window()->focusWidget() == this)
        return wasClicked() ? std::nullopt : m_missingField;
    const RowView *row = rowWithFocus();
    return row ? std::optional(FieldID{row->row().tag, row->row().title}) : std::nullopt;
}

bool VXInspector::isEditingExistingItems() const
{
    return currentlyEditedFieldID() && !m_edited.asBegun().isEmpty() && m_edited.missing().isNull();
}

void VXInspector::activateEditFieldByID(const FieldID &field)
{
    m_fieldToActivate = field;
    if (!m_isStale)
        startDueEditing();
    else if (m_updatesEnabled && isVisible())
        display(); // before people press the next key
}

void VXInspector::startDueEditing()
{
    const std::optional<FieldID> field = std::exchange(m_fieldToActivate, std::nullopt);
    if (field)
        m_missingField = field;
    for (RowView *row : field ? rows() : QList<RowView *>()) {
        const bool isIt = row->editor() && row->row().tag == field->tag
            && (field->tag != Tag::Annotation
                || row->row().title.compare(field->title, Qt::CaseInsensitive) == 0);
        if (isIt) {
            m_missingField.reset();
            openSectionOf(*row); // otherwise people wouldn't see what they type
            row->editor()->startEditing();
            ensureWidgetVisible(row); // shows the middle of a long text
            const QPoint start = row->mapTo(widget(), QPoint());
            return ensureVisible(start.x(), start.y());
        }
    }
    if (field)
        setFocus(Qt::OtherFocusReason); // or the text would run commands in the view
}

void VXInspector::observeChanges()
{
    Notifications &center = Notifications::center();
    const auto observeItems = [&](std::initializer_list<Notification<pmrToken>> names, bool concernsOthers) {
        for (const auto &name : names) {
            center.observe(name, this,
                [this, concernsOthers](const pmrToken &item) { mainChangeEvent(item, concernsOthers); });
        }
    };
    using namespace Notify;
    observeItems(
        {LabelChanged, KeywordsChanged, CommentChanged, CatalogTextChanged, MetadataChanged, RatingChanged},
        false);
    center.observe(CatalogUpdated, this, [this] { followEditedItems(); });
    // These changes also affect paths, sizes and counts.
    observeItems({ItemRenamed, ItemDeleted, ItemMoved, ItemAdded, CatalogDataChanged, CatalogUpdated,
                     CatalogReconnected, CatalogFileReturned},
        true);
    center.observe({InspectorSettingsChanged, AnnotationFieldsChanged, LabelsChanged, MountsChanged,
                       BulkChangeDone, DatabaseLoaded, CatalogingDone, WaitingEditsChanged},
        this, [this] { refreshDisplay(); });
    center.observe({Quitting, ResignedActive}, this, [this] { endEditing(); });
    center.observe(StopUpdates, this, [this] { enableUpdates(false); });
    center.observe(BulkChangeDone, this, [this] { enableUpdates(true); });
    // When people come from outside with the Tab key, the next field may be scrolled out of view.
    center.observe(TabKeyHit, this, [this] {
        RunLoop::after(0, this, [this] {
            QWidget *focus = window()->focusWidget();
            if (focus && widget()->isAncestorOf(focus) && focus->visibleRegion().isEmpty())
                ensureWidgetVisible(focus);
        });
    });
    // Writes what people have typed so far. They can keep typing, but the rest is written later.
    const auto writeSoFar = [this] {
        const RowView *row = rowInEdit();
        const bool isWhole =
            row && row->row().kind != InspectorRow::Kind::Tokens && row->row().tag != Tag::Name;
        if (isWhole) // otherwise an incomplete name or keyword would be written to the file
            endEditing();
        refreshDisplay();
    };
    center.observe(DatabaseDiskRemoved, this, writeSoFar);
    center.observe(DatabaseWillLoad, this, [this] {
        if (m_items.size() == 1 && m_items.first()->isFinderVextalItem())
            return;
        endEditing();
        m_shownItems.clear();
        newSelection({});
    });
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *, const QWidget *now) {
        if (now && isAncestorOf(now) && m_edited.asBegun().isEmpty())
            m_edited = EditedItems(m_shownItems);
        else if (now && isAncestorOf(now))
            m_edited.readAgain();
        displayLater(); // updates may have been waiting until people left a field
        // The other window may show the same items, and people expect to see there what they have typed here.
        if (now && now->window() != window() && qobject_cast<const QMainWindow *>(now->window()))
            RunLoop::after(0, this, [this] { // writing may handle events
                endFieldEditing();
                showInFocusedInspector();
            });
    });
    center.observe(SyncStatus, this, [this](const QString &status) { setLateText(Tag::SyncStatus, status); });
}

// After a slow write, the keys that people have pressed meanwhile would reach their field before its display
// is due. They would change the old text.
void VXInspector::showInFocusedInspector()
{
    for (QWidget *widget = QApplication::focusWidget(); widget; widget = widget->parentWidget()) {
        if (auto *inspector = dynamic_cast<VXInspector *>(widget))
            return inspector->displayIfStale();
    }
}

void VXInspector::observePreferences()
{
    QList<AnyPref> shown{
        Prefs::inspectorIconOnlyInLists, Prefs::sortKeywords, Prefs::renameRealFile, Prefs::forbidChanges};
    for (int field = 1; field <= Prefs::extraFieldCount; ++field)
        shown.append(Prefs::extraFieldName(field));
    for (const AnyPref &pref : shown)
        pref.observe(this, [this] { QMetaObject::invokeMethod(this, [this] { refreshDisplay(); }); });
}

void VXInspector::mainChangeEvent(const pmrToken &changed, bool concernsOthers)
{
    if (m_items.size() != 1) {
        const auto isChanged = [&](const ItemRef &item) { return sameToken(identityOf(*item), changed); };
        // If it is stale already, don't search: a command may change each of a hundred thousand items.
        if (concernsOthers || m_isStale || std::ranges::any_of(m_items, isChanged))
            refreshDisplay();
        return;
    }
    // Undo changes the file through the item that was shown when people edited it. If they have selected the
    // file again since, m_readFile is another one and still has the old values.
    if (m_readFile && sameToken(m_readFile->token(), changed)) {
        m_fileHasChanged = true;
        return refreshDisplay();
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

static bool areSame(const ItemList &some, const ItemList &others)
{
    return std::ranges::equal(
        some, others, [](const ItemRef &one, const ItemRef &other) { return one->sameItem(*other); });
}

void VXInspector::newSelection(const ItemList &items)
{
    const std::optional<FieldID> field = currentlyEditedFieldID();
    if ((items.size() == 1 || field) && areSame(items, m_items))
        return;
    endEditing();
    // If people are typing, the text must not end up in other items, unless activateEditFieldByID() moves
    // them there.
    if (field)
        setFocus(Qt::OtherFocusReason);
    m_items = items;
    m_common.reset();
    m_editsExcerpt = false;
    m_folderInfoMaker.stopProcessing();
    m_comparer.stop();
    m_fileReader.stop();
    m_readFile.reset();
    m_fileHasChanged = false;
    m_lateTexts.remove(Tag::FolderContents);
    refreshDisplay();
    // The click that opens a context menu also changes the selection. displayLater() would wait until the
    // menu has closed.
    const auto displayBesideMenu = [this] {
        const QWidget *menu = QApplication::activePopupWidget();
        if (menu && !isAncestorOf(menu->parentWidget()) && m_isStale && m_updatesEnabled && isVisible())
            display();
    };
    RunLoop::after(0, this, displayBesideMenu, RunLoop::During::Always);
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

// This is the last chance to save if the window closes. Several files are written later, when the window may
// be deleted.
void VXInspector::hideEvent(QHideEvent *event)
{
    endFieldEditing();
    SectionStack::hideEvent(event);
}

void VXInspector::displayLater()
{
    if (!m_isStale || std::exchange(m_displayIsDue, true))
        return;
    RunLoop::after(0, this, [this] {
        m_displayIsDue = false;
        displayIfStale();
    });
}

void VXInspector::displayIfStale()
{
    if (m_isStale && m_updatesEnabled && isVisible())
        display();
}

void VXInspector::display()
{
    m_isStale = false;
    if (m_items.size() > 1)
        return displaySeveral();
    noteShownItems();
    if (m_items.isEmpty())
        return showWithLateTexts({});
    const VextalItem &item = *m_items.first();
    if (item.isLooseFile())
        return displayLooseFile();
    showWithWaitingValues(describeItem(item, m_currentViewKind()));
    if (hasRow(Tag::FolderContents))
        countFolder(item.realToken());
}

// What people are typing stays with the items for which they began.
void VXInspector::noteShownItems()
{
    if (rowInEdit())
        return;
    m_shownItems = m_items;
    m_edited = currentlyEditedFieldID() ? EditedItems(m_items) : EditedItems();
}

// After an update the items have new IDs, and the window is about to select them again.
void VXInspector::followEditedItems()
{
    if (!currentlyEditedFieldID() || m_items != m_shownItems || m_edited.asBegun().isEmpty())
        return;
    if (const QString gone = m_edited.missing(); gone.isNull())
        m_items = m_shownItems = m_edited.now();
    else if (!rowInEdit()) // otherwise this happens when the edit ends
        TavTransparentNotification::showTransparentNotification(Text::ItemIsGone(gone), this);
}

void VXInspector::displaySeveral()
{
    const QStringList annotations =
        VXCoreDatabase::instance() ? VXCoreDatabase::instance()->annoationsFieldNames() : QStringList();
    const auto show = [this, annotations](const CommonValues &common) {
        noteShownItems();
        m_common = common;
        showWithWaitingValues(describeSeveralItems(m_items, common, annotations));
    };
    if (m_items.size() <= mostComparedAtOnce)
        return show(commonValues(m_items, annotations, [] { return true; }));
    if (!m_common)
        showWithLateTexts(describeSeveralItems(m_items.size()));
    m_comparer.start([show, annotations, items = m_items](const LatestJob::IsWanted &isWanted) {
        return [show, common = commonValues(items, annotations, isWanted)] { show(common); };
    });
}

// Shows what the disk says about a file immediately, and its metadata when Glintwick has read it.
void VXInspector::displayLooseFile()
{
    const ItemRef item = m_items.first();
    const bool isUnread = std::exchange(m_fileHasChanged, false) || !m_readFile;
    if (isUnread && (item->isFinderVextalItem() || item->hasPhotoThumbnail())) {
        const QString path = (m_readFile ? m_readFile : item)->realFinderPath();
        m_fileReader.start([this, path](const LatestJob::IsWanted &isWanted) {
            return [this, file = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(path), isWanted)] {
                m_readFile = file;
                refreshDisplay();
            };
        });
    }
    if (!m_readFile)
        m_readFile = item;
    if (item->isFinderVextalItem() && !rowInEdit()) {
        m_shownItems = {m_readFile};
        m_edited = {};
    }
    const ItemRef shown = item->isFinderVextalItem() ? m_readFile : item; // people may have renamed the file
    showWithLateTexts(describeLooseFile(*shown, *m_readFile, m_currentViewKind()));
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

static bool haveRow(const InspectorSections &sections, const RowView &view)
{
    return std::ranges::any_of(sections, [&view](const InspectorSection &section) {
        return std::ranges::any_of(
            section.rows, [&view](const InspectorRow &row) { return view.canShow(row); });
    });
}

// A field disappears if its file is no longer available or if people hide the field in another window. While
// they are typing, it stays until they pause, or the next keys would be lost.
bool VXInspector::mustKeepFieldIn(const InspectorSections &sections)
{
    const RowView *row = rowWithFocus();
    if (!row || m_items != m_shownItems || haveRow(sections, *row) || !Typing::watch().isUnderWay())
        return false;
    RunLoop::after(Typing::watch().untilPause() / 1000.0, this, [this] { refreshDisplay(); });
    return true;
}

void VXInspector::showWithWaitingValues(InspectorSections sections)
{
    showWaitingValues(sections, m_items);
    showWithLateTexts(std::move(sections));
}

void VXInspector::showWithLateTexts(InspectorSections sections)
{
    for (InspectorSection &section : sections) {
        for (InspectorRow &row : section.rows) {
            row.text = m_lateTexts.value(row.tag, row.text);
            if (row.tag == Tag::Excerpt && m_editsExcerpt) {
                row.isEditable = true;
                row.lines = linesOfExcerpt;
            }
        }
    }
    if (mustKeepFieldIn(sections))
        return;
    if (const RowView *edited = rowInEdit(); edited && !haveRow(sections, *edited))
        endEditing();
    showSections(sections, Text::SelectItemForDetails());
    startDueEditing();
    displayed();
}
