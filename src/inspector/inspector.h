#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "inspector/sections/foldercounter.h"
#include "inspector/sectionstack.h"

#include <functional>

// The selection of a window in detail. It follows what is announced about the items, the preferences and the
// colour scheme by itself. However much changes, it is filled once in a turn of the event loop.
class VXInspector : public SectionStack {
public:
    explicit VXInspector(QWidget *parent = nullptr);

    void newSelection(const ItemList &items);
    void refreshDisplay();
    // Off around bulk changes. What was selected or changed meanwhile shows when they are on again.
    void enableUpdates(bool enable);
    // People may want the preview only beside lists. Call refreshDisplay() when the answer changes.
    void setViewStyleSource(std::function<VXViewStyle()> currentViewKind);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void observeChanges();
    void observePreferences();
    void mainChangeEvent(const pmrToken &changed, bool concernsOthers);
    void displayLater();
    void display();
    void displayLooseFile();
    void countFolder(const pmrToken &folder);
    void addUpSizes();
    bool hasRow(VXInspectorFieldTag tag) const;
    void setLateText(VXInspectorFieldTag tag, const QString &text);
    void showWithLateTexts(InspectorSections sections);

    ItemList m_items;
    ItemRef m_shownItem; // the one that the rows are of; the selection may be further already
    std::function<VXViewStyle()> m_currentViewKind = [] { return VXViewStyle::None; };
    bool m_updatesEnabled = true;
    bool m_isStale = true;
    bool m_displayIsDue = false;
    QMap<VXInspectorFieldTag, QString> m_lateTexts; // of the rows whose values come by themselves
    QSRFolderInfoAsync m_folderInfoMaker;
    LatestJob m_sizeAdder;
    ItemRef m_readFile; // of a file without a catalogue: itself until its metadata has come
    LatestJob m_fileReader;
};
