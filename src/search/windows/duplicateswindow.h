#pragma once

#include "controls/dialogs/toolwindow.h"

class QComboBox;
class SearchScope;
struct dupSearchParamBlock;

// Lets people choose what counts as a duplicate, and starts the search. The window then closes, and the main
// window shows the results.
class QSRFindDuplicatesController : public ToolWindow {
public:
    static constexpr Keys keys = {"findDuplicatesFrame"};

    QSRFindDuplicatesController();

    dupSearchParamBlock chosenSearch() const;
    void findDuplicatesButtonHit();

protected:
    void appWillTerminate() override { saveScope(); }
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void modeSelectorChanged();
    void saveScope() const;

    QComboBox *const m_globalModeSelector;
    SearchScope *const m_scope;
    QComboBox *const m_sameSelector;
    QComboBox *const m_fileTypeSelector;
    QWidget *m_fileTypeSelectorLabel = nullptr;
};
