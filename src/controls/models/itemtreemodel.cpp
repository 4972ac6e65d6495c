#include "controls/models/itemtreemodel.h"

#include "catalog/items/vextalitem.h"

pmrToken identityOf(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.isNull() ? item.token() : real;
}
