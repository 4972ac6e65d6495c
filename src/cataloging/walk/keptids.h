#pragma once

#include "cataloging/walk/scan.h"

// Gives the items of an updated catalog the IDs that they had before. Until then, they are numbered as they
// were found. `former` has the old ID of each item by that number, and 0 for new ones, which get higher IDs
// than any item ever had. So do items that have moved into a newer folder, because folders come before their
// contents. `isComplete` says whether each old item that isn't in `former` is certainly gone.
int keepIDs(const std::vector<quint32> &former, bool isComplete, ScanResult &scan);
