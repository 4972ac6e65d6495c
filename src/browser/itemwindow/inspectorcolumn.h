#pragma once

#include "controls/widgets/splitview.h"
#include "core/preferences/pref.h"

// The inspector of a window with a map below. The map keeps its height, even after a restart.
class InspectorColumn : public SplitView {
public:
    InspectorColumn(QWidget *inspector, QWidget *map, const Pref<int> &mapHeight);

    bool showsMap() const { return !m_map->isHidden(); }
    void setShowsMap(bool shows);

private:
    QWidget *const m_map;
    const Pref<int> m_mapHeight;
};
