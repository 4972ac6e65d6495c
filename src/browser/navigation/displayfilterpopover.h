#pragma once

#include "browser/navigation/displayfilter.h"

#include <QFrame>
#include <functional>

class QButtonGroup;
class QCheckBox;
class QGridLayout;

// The panel behind the filter button: which kinds of item are shown, and what they must have. It closes, and
// deletes itself, at a click outside or at Escape.
class TavDisplayFilterViewController : public QFrame {
public:
    using Changed = std::function<void(const DisplayFilterSettings &)>;

    // Opens above the control, which owns it.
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
