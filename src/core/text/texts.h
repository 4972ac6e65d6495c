#pragma once

#include <QString>

// The texts by table and index, for numbers that come from outside the code: code itself names its texts
// (textid.h). A key that the table lacks shows itself, "STR#1100:999".
QString PMRStringGetFromTable(quint32 table, quint32 index);
QString uGetUnicodeString(quint32 number); // the few texts that have a bare number
bool textExists(quint32 table, quint32 index);

QString StringFromTable(quint32 table, quint32 index); // the same as PMRStringGetFromTable
QString StringFromTableWithColon(quint32 table, quint32 index);
QString StringFromTableWithEllipsis(quint32 table, quint32 index);
QString XMPStringFromTable(quint32 index);
QString XMPContactStringFromTable(quint32 index);
