#pragma once

#include <QString>

// Several computers can create catalogs in the same database folder, but serial numbers must be unique.

// Returns an unused number for a new catalog; empty if numbering is off. Any thread.
QString newSerialNumber();

// Call this after the new catalog was saved. If another computer has used the same number at the same time,
// one of the two catalogs gets a new number within a minute. `isLate` means that saving had to wait, so the
// other computer may have stopped looking. Main thread.
void keepSerialNumberUnique(quint32 catalog, bool isLate = false);

// Call this for catalogs that appear in the database folder without us, because only those can come from
// another computer. Catalog files that people open and lists that they import bring their own numbers, which
// others may share. Main thread.
void setMadeElsewhere(quint32 catalog, bool isMadeElsewhere);
