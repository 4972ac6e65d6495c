#pragma once

#include "browser/navigation/displayfilter.h"
#include "controls/look/colorview.h"

#include <QPointer>
#include <functional>

class KVColorButton;
class QMenu;
class SearchField;
class VXPopupButton;

// The controls of a window's display filter, which they keep: the text with its field, the button for kinds
// and attributes, and the menus of ratings and labels. All but rating and label last from run to run.
class DisplayFilterStrip : public KVColorView {
public:
    // The settings are kept under `saveName`. `changed` is called for what people change.
    DisplayFilterStrip(const QString &saveName, std::function<void()> changed, QWidget *parent);
    ~DisplayFilterStrip() override;

    const DisplayFilter &filter() const { return m_filter; }
    void focusText();
    void reset();
    // Search results have a filter of their own, which isn't kept. That of folders waits until people leave
    // them.
    void setIsOfResults(bool isOfResults);
    void beginResults(); // other ones, which nothing filters yet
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
    DisplayFilter m_waitingFilter; // of folders while results are shown, else of the results
    bool m_isOfResults = false;
    SearchField *m_text;
    KVColorButton *m_options;
    VXPopupButton *m_ratings;
    VXPopupButton *m_labels;
    QPointer<QWidget> m_popover;
};
