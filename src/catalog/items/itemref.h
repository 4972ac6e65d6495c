#pragma once

#include <QList>
#include <memory>

// For headers that only pass items on. Everything else is in catalog/items/vextalitem.h.
class VextalItem;
using ItemRef = std::shared_ptr<VextalItem>;
using ItemList = QList<ItemRef>; // copies share memory until one of them changes
