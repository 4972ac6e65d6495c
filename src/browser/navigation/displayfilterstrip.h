#pragma once

#include "browser/navigation/displayfilter.h"
#include "controls/look/colorview.h"

#include <QPointer>
#include <functional>

class KVColorButton;
class QMenu;
class SearchField;
class VXPopupButton;

// The controls for a window's display filter: the text and the field to look in, the button for kinds and
// attributes, and the menus for ratings and labels. They also store the filter. Everything except rating and
// label is kept after a restart.
class DisplayFilterStrip : public KVColorView {
public:
    // The settings are stored under `saveName`. `changed` is called when people change something.
    DisplayFilterStrip(const QString &saveName, std::function<void()> changed, QWidget *parent);
    ~DisplayFilterStrip() override;

    const DisplayFilter &filter() const { return m_filter; }
    void focusText();
    void reset();
    // Search results have their own filter, which isn't stored. The filter for folders returns when people
    // leave the results.
    void setIsOfResults(bool isOfResults);
    void beginResults(); // call this before new search results are shown; they start without a filter
    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void prepareTextField();
    void addFields(QMenu *menu);
    void fillRatings();
    void fillLabels();
    void togglePopover();
    void setSettings(const DisplayFilterSettings &settings);
    void saveText() const;
    void takeFilter(const DisplayFilter &filter);
    void filterHasChanged();
    void showFilter();
    void layOut();

    const QString m_saveName;
    const std::function<void()> m_changed;
    DisplayFilter m_filter;
    DisplayFilter m_waitingFilter; // the filter for folders while results are shown, and the other way around
    bool m_isOfResults = false;
    SearchField *m_text;
    KVColorButton *m_options;
    VXPopupButton *m_ratings;
    VXPopupButton *m_labels;
    QPointer<QWidget> m_popover;
};
