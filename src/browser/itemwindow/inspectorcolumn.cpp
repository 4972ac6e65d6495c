#include "browser/itemwindow/inspectorcolumn.h"

static constexpr int lowestInspector = 100;

InspectorColumn::InspectorColumn(QWidget *inspector, QWidget *map, const Pref<int> &mapHeight)
    : SplitView(Qt::Vertical)
    , m_map(map)
    , m_mapHeight(mapHeight)
{
    addWidget(inspector);
    addWidget(map);
    inspector->setMinimumHeight(lowestInspector);
    map->setMinimumHeight(mapHeight.range().least);
    map->setMaximumHeight(mapHeight.range().most);
    setStretchFactor(0, 1);
    connect(this, &QSplitter::splitterMoved, this, [this] { m_mapHeight.set(m_map->height()); });
}

void InspectorColumn::setShowsMap(bool shows)
{
    m_map->setVisible(shows);
    setSizes({lowestInspector, m_mapHeight.get()}); // the inspector gets the remaining height
}
