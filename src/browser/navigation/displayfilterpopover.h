#pragma once

#include "browser/navigation/displayfilter.h"

#include <QFrame>
#include <functional>

class QButtonGroup;
class QCheckBox;
class QGridLayout;

// The panel that the filter button opens, where people choose which kinds of items are shown and which
// attributes they must have. It closes and deletes itself after a click outside or when people press Escape.
class TavDisplayFilterViewController : public QFrame {
public:
    using Changed = std::function<void(const DisplayFilterSettings &)>;

    // Opens above the control, which becomes its parent.
    static TavDisplayFilterViewController *showdisplayFilterSettings(
        QWidget *control, const DisplayFilterSettings &settings, Changed changed);

private:
    TavDisplayFilterViewController(QWidget *control, const DisplayFilterSettings &settings, Changed changed);

    QLayout *makeKinds();
    QLayout *makeAttributes();
    void showOnly(DisplayFilterSettings::Kind kind);
    void settingsHaveChanged();
    void setupSettingsToGUI();

    DisplayFilterSettings m_settings;
    const Changed m_changed;
    std::array<QCheckBox *, DisplayFilterSettings::Kinds> m_kinds;
    std::array<QButtonGroup *, DisplayFilterSettings::Attributes> m_attributes;
};
