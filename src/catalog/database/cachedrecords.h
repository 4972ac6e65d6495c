#pragma once

#include "catalog/database/quicklaunchcache.h"
#include "core/base/bytes.h"

// The fixed-size records in the quick-launch cache. Other versions copy these records straight from memory.
// Fields that contain addresses there are 0 here, and nobody reads them.
//
// Catalog folder, 56 bytes:
//    0  u32  folder ID                   4  u32  created, in classic seconds like all dates
//    8  u32  modified                   12  u32  ID of the parent folder
//   16  i16  label                      18  u8   a byte used by other versions
//   19  u8   locked                     20  u8   information saved
//   21  u8   needs to be synchronized   22  u8   is a link              23  1 byte free
//   24  u32  date of the information file       28  4 bytes free
//   32  u64  address                    40  u64  node number            48  u64  address
//
// Catalog, 376 bytes:
//    0  u32  catalog ID                  4  u32  folder ID
//    8  i16  status                     10  u8   current format         11  1 byte free
//   12  u64  files                      20  u64  folders                28  u64  files + folders
//   36  u64  size of the volume         44  u64  free space on the volume
//   52  u32  volume created             56  u32  volume modified
//   60  u32  catalog created            64  u32  catalog modified
//   68  u16  label                      70  u8   load at start          71  1 byte free
//   72  u32  kind of volume             76  u32  kind of file system
//   80  u32  size of the file's header  84  u32  of the catalog's own fields
//   88  u32  of an item record          92  u64  of the item fields
//  100  u64  start of the data blocks  108  u64  their size
//  116  u32  flags                     120  u32  version that created it
//  124  u32  version that saved it     128  u32  feature flags         132  u32  feature flags
//  136  u32  file generation           140  u32  reserved
//  144  u32  version that updated it   148  u32  last updated
//  152  180  headers of the loaded items; we use only 324  u64  date of the file, nanoseconds since 1970
//  332  8 bytes: flags for the current run
//  340  u64  size of the file          348  u32  date of the file
//  352  u64  size of all cataloged files        360  u64  node number           368  u64  address
namespace CachedRecord {
constexpr int folderSize = 56;
constexpr int catalogSize = 376;

void write(ByteWriter &writer, const dbCatFolderRecord &folder);
void write(ByteWriter &writer, const QuickLaunchCache::CachedCatalog &catalog);
dbCatFolderRecord readFolder(ByteReader &reader);
QuickLaunchCache::CachedCatalog readCatalog(ByteReader &reader);
}
