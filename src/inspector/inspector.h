#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "inspector/rowowner.h"
#include "inspector/sections/commonvalues.h"
#include "inspector/sections/foldercounter.h"
#include "inspector/sectionstack.h"
#include "typing/editeditems.h"

#include <functional>

class KVAudioPlayerView;

// Shows the selected items of a window in detail and lets people edit them. It updates when the items, the
// preferences or the color scheme change, but at most once per turn of the event loop. What people type is
// written once, and to the items that were shown when they began.
class VXInspector : public SectionStack, private RowOwner {
    Q_OBJECT
public:
    explicit VXInspector(QWidget *parent = nullptr);
    ~VXInspector() override;

    void newSelection(const ItemList &items);
    // If people have renamed a file that isn't in a catalog, only these items know its new name.
    const ItemList &shownItems() const { return m_shownItems; }
    std::function<void()> displayed = [] {}; // called each time the rows were updated
    void refreshDisplay();
    // Turn updates off before bulk changes and on again afterwards. The inspector then shows what was
    // selected or changed meanwhile.
    void enableUpdates(bool enable);
    // People can choose to see the preview only next to lists. Call refreshDisplay() when the view style
    // changes.
    void setViewStyleSource(std::function<VXViewStyle()> currentViewKind);

    // Identifies a field, whichever items are shown.
    struct FieldID {
        VXInspectorFieldTag tag = VXInspectorFieldTag::None;
        QString title; // only for annotations
    };
    std::optional<FieldID> currentlyEditedFieldID() const;
    bool isEditingExistingItems() const; // false if an item has been deleted since people entered the field
    // Moves the focus there now, if the items have this field.
    void activateEditFieldByID(const FieldID &field);
    void endEditing(); // saves what people typed
    // Call this after Notify::Quitting, which stops writing other files. Some changes had to wait for that.
    static void writeWhatStillWaits();
    static bool hasUnwrittenEdits();

    // Plays the stored preview of a song.
    bool canPlayPause() const { return soundPlayer() != nullptr; }
    void playKeyPressed();

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void runRowCommand(InspectorCommand command) override;
    void changeValue(const InspectorRow &row, const QVariant &value) override;
    QStringList suggestions(const InspectorRow &row, const QString &typed) override;
    void addLabelCommands(QMenu &menu, const InspectorRow &row) override;
    bool hasSectionCommands(const QString &section, bool isFirst) override;
    void addSectionCommands(QMenu &menu, const QString &section, bool isFirst) override;
    void addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token) override;

    void observeChanges();
    void observePreferences();
    void mainChangeEvent(const pmrToken &changed, bool concernsOthers);
    void displayLater();
    void displayIfStale();
    static void showInFocusedInspector();
    void display();
    void displayLooseFile();
    void countFolder(const pmrToken &folder);
    void displaySeveral();
    void noteShownItems();
    void followEditedItems();
    void startDueEditing();
    ItemList itemsToEdit(const InspectorRow &row) const;
    void endFieldEditing(); // writes only what was typed in the current field
    RowView *rowInEdit() const;
    RowView *rowWithFocus() const;
    KVAudioPlayerView *soundPlayer() const;
    bool mustKeepFieldIn(const InspectorSections &sections);
    bool hasRow(VXInspectorFieldTag tag) const;
    void setLateText(VXInspectorFieldTag tag, const QString &text);
    void showWithWaitingValues(InspectorSections sections);
    void showWithLateTexts(InspectorSections sections);

    ItemList m_items;
    ItemList m_shownItems; // the items in the rows; the selection may already be different
    EditedItems m_edited; // the same items, from the moment when people enter a field
    std::optional<CommonValues> m_common; // values that several items have in common
    std::optional<FieldID> m_fieldToActivate;
    // The field in which people were typing; these items don't have it, but the next ones may.
    std::optional<FieldID> m_missingField;
    bool m_editsExcerpt = false;
    std::function<VXViewStyle()> m_currentViewKind = [] { return VXViewStyle::None; };
    bool m_updatesEnabled = true;
    bool m_isStale = true;
    bool m_displayIsDue = false;
    QMap<VXInspectorFieldTag, QString> m_lateTexts; // values that arrive later than their rows
    QSRFolderInfoAsync m_folderInfoMaker;
    LatestJob m_comparer;
    // For a file that isn't in a catalog: the item itself until its metadata has been read.
    ItemRef m_readFile;
    bool m_fileHasChanged = false; // since m_readFile was read
    LatestJob m_fileReader;
};
