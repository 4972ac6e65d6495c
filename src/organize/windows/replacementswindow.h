#pragma once

#include "controls/dialogs/toolwindow.h"
#include "organize/words/textreplacements.h"

class EmptyStateView;
class QTableWidget;

// Lists the short codes that are replaced with longer texts while people type, and the delimiter that
// surrounds codes.
class VXTextReplacementsController : public ToolWindow {
public:
    static constexpr Keys keys = {"textReplacementsFrame", "txtPeplacementsWO"};

    VXTextReplacementsController();

protected:
    bool event(QEvent *event) override;
    void databaseLoaded() override { showTexts(); }

private:
    QWidget *options();
    void showTexts();
    void addRow(const QString &code, const QString &text);
    void addReplacement();
    void removeReplacements();
    void rowWasEdited(int row);
    bool change(const std::function<void(TextReplacements::Texts &)> &edit);
    void showAsStored();
    void setDelimiter(const QString &text);

    QTableWidget *const m_table;
    EmptyStateView *const m_nothing;
    TextReplacements::Texts m_shown;
};
