/*
 * Identifies items by their real token, or else their own.
 */
#include "controls/itemtreemodel.h"

#include "catalog/vextalitem.h"

pmrToken identityOf(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.isNull() ? item.token() : real;
}
