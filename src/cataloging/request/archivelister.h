#pragma once

#include "core/base/hook.h"

class CatalogBuilder;
struct FoundEntry;
struct FoundFolder;

// Looks into archives. On the thread of a run that wants them opened.
class ArchiveLister : public Hook<ArchiveLister> {
public:
    // For each file of the run: adds what the file holds.
    virtual void listArchive(CatalogBuilder &, const FoundFolder &, const FoundEntry & /*file*/) { }

protected:
    ArchiveLister() = default;
};
