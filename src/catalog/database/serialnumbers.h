#pragma once

#include <QString>

// Several computers may make catalogs in one database folder, and no number is to be there twice.

// For a new catalog: one that no other has; empty while numbering is off. Any thread.
QString newSerialNumber();

// Once that catalog is saved: another computer may have given the same number at the same moment. Then this
// catalog or the other one gets a new number, within a minute. Main thread.
void keepSerialNumberUnique(quint32 catalog);
