#pragma once

#include <QList>
#include <memory>

// For headers that only pass items around; see catalog/items/vextalitem.h.
class VextalItem;
using ItemRef = std::shared_ptr<VextalItem>;
using ItemList = QList<ItemRef>; // copies share their memory
