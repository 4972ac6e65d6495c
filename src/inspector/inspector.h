#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/editeditems.h"
#include "inspector/rowowner.h"
#include "inspector/sections/commonvalues.h"
#include "inspector/sections/foldercounter.h"
#include "inspector/sectionstack.h"

#include <functional>

class KVAudioPlayerView;

// The selection of a window in detail, where people also change it. It follows what is announced about the
// items, the preferences and the colour scheme by itself. However much changes, it is filled once in a turn
// of the event loop. What people type goes into the items for which they began, and is written once.
class VXInspector : public SectionStack, private RowOwner {
public:
    explicit VXInspector(QWidget *parent = nullptr);
    ~VXInspector() override;

    void newSelection(const ItemList &items);
    void refreshDisplay();
    // Off around bulk changes. What was selected or changed meanwhile shows when they are on again.
    void enableUpdates(bool enable);
    // People may want the preview only beside lists. Call refreshDisplay() when the answer changes.
    void setViewStyleSource(std::function<VXViewStyle()> currentViewKind);

    // A field that people can be in, whichever items are shown.
    struct FieldID {
        VXInspectorFieldTag tag = VXInspectorFieldTag::None;
        QString title; // of an annotation
    };
    std::optional<FieldID> currentlyEditedFieldID() const;
    void activateEditFieldByID(const FieldID &field); // at once, if the items have it
    void endEditing(); // writes what was typed
    // After Notify::Quitting, which ends the writing of other files that this had to wait for.
    static void writeWhatStillWaits();

    // The stored preview of a song.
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
    void display();
    void displayLooseFile();
    void countFolder(const pmrToken &folder);
    void displaySeveral();
    void noteShownItems();
    void followEditedItems();
    bool keepsFieldOpen() const;
    void startDueEditing();
    RowView *rowInEdit() const;
    KVAudioPlayerView *soundPlayer() const;
    void endEditingUnlessIn(const InspectorSections &sections);
    bool hasRow(VXInspectorFieldTag tag) const;
    void setLateText(VXInspectorFieldTag tag, const QString &text);
    void showWithLateTexts(InspectorSections sections);

    ItemList m_items;
    ItemList m_shownItems; // those that the rows are of; the selection may be further already
    EditedItems m_edited; // the same, from when people enter a field
    std::optional<CommonValues> m_common; // of several
    std::optional<FieldID> m_fieldToActivate;
    std::optional<FieldID> m_missingField; // in which people were; these items have none, but the next may
    bool m_editsExcerpt = false;
    std::function<VXViewStyle()> m_currentViewKind = [] { return VXViewStyle::None; };
    bool m_updatesEnabled = true;
    bool m_isStale = true;
    bool m_displayIsDue = false;
    QMap<VXInspectorFieldTag, QString> m_lateTexts; // of the rows whose values come by themselves
    QSRFolderInfoAsync m_folderInfoMaker;
    LatestJob m_comparer;
    ItemRef m_readFile; // of a file without a catalogue: itself until its metadata has come
    LatestJob m_fileReader;
};
