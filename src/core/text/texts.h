#pragma once

#include <QString>

// Texts by table and index, for numbers that come from outside. In code, use the names of texts instead
// (textid.h). If a key is missing, these return the key itself, such as "STR#1100:999".
QString PMRStringGetFromTable(quint32 table, quint32 index);
QString uGetUnicodeString(quint32 number); // for the few texts that have just a number
bool textExists(quint32 table, quint32 index);

QString StringFromTable(quint32 table, quint32 index); // the same as PMRStringGetFromTable
QString StringFromTableWithColon(quint32 table, quint32 index);
QString StringFromTableWithEllipsis(quint32 table, quint32 index);
QString XMPStringFromTable(quint32 index);
QString XMPContactStringFromTable(quint32 index);
