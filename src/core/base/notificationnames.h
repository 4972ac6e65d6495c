#pragma once

#include "core/base/notification.h"

class QString;
struct CatalogingOutcome; // cataloging/cataloging.h
struct pmrToken; // an item (catalog/storage/token.h)

// What the whole program may want to know. Others are beside what posts them.
namespace Notify {
inline constexpr Notification<> DatabaseWillLoad{"1a"}; // drop every reference to items
inline constexpr Notification<> DatabaseCleared{"1"};
inline constexpr Notification<> DatabaseLoaded{"2"};
inline constexpr Notification<> DatabaseFolderChanged{"1b"};
inline constexpr Notification<QString> SyncStatus{
    "CSNS"}; // what the synchronization of the database is doing
inline constexpr Notification<pmrToken> ItemRenamed{"3"};
inline constexpr Notification<pmrToken> ItemDeleted{"4"}; // use its token only, the record may be gone
inline constexpr Notification<pmrToken> ItemMoved{"5"};
inline constexpr Notification<pmrToken> ItemAdded{"6"};
inline constexpr Notification<pmrToken> CatalogCreated{"8"}; // after ItemAdded
inline constexpr Notification<pmrToken> LabelChanged{"9"};
inline constexpr Notification<pmrToken> KeywordsChanged{"9a"};
inline constexpr Notification<pmrToken> CommentChanged{"9b"};
inline constexpr Notification<pmrToken> CatalogDataChanged{"10"};
inline constexpr Notification<pmrToken> CatalogTextChanged{"11"};
inline constexpr Notification<pmrToken> StatisticsReady{"nstats"}; // a catalog
inline constexpr Notification<pmrToken> MetadataChanged{"12c"};
inline constexpr Notification<pmrToken> CaptureDateChanged{"11exifdate"}; // after MetadataChanged
inline constexpr Notification<pmrToken> RatingChanged{"13r"};
inline constexpr Notification<> ItemsMetadataChanged{"miXMP"}; // a command has changed that of several items
inline constexpr Notification<pmrToken> CatalogWillUpdate{"catWillUpdate"};
inline constexpr Notification<pmrToken> CatalogUpdated{"catUpdated"};
inline constexpr Notification<CatalogingOutcome> CatalogingDone{"catalogingDone"};
inline constexpr Notification<pmrToken> CatalogReconnected{"catReconnected"};
inline constexpr Notification<> MountsChanged{"mntCacheMod"}; // ask again whether catalogs are mounted
inline constexpr Notification<> SearchStarted{"searchStarted"};
inline constexpr Notification<> NewFounds{"newFounds"};
inline constexpr Notification<> SearchDone{"searchDone"};
inline constexpr Notification<> ClearedFounds{"clearedFounds"};
inline constexpr Notification<> ItemCountShown{"NiiVc"}; // a view shows another number of items
inline constexpr Notification<> BulkStart{"bulkStart"}; // the labels of several items will be changed
inline constexpr Notification<> BulkEnd{"bulkEnd"};
// These two carry an item that the library selects, with the folders above it open.
inline constexpr Notification<pmrToken> RenameInLibrary{"editName"}; // its name is edited at once
inline constexpr Notification<pmrToken> RevealInLibrary{"8a"};
inline constexpr Notification<pmrToken> AlbumItemsChanged{"albumItemsChanged"}; // an album
inline constexpr Notification<pmrToken> AlbumItemsAdded{
    "albumItemsAdded"}; // an album, after AlbumItemsChanged
inline constexpr Notification<pmrToken> SmartFolderRestored{
    "smartFolderRestored"}; // it has its former conditions again
inline constexpr Notification<> SourceSelectionRestored{
    "vxAppRestoreSoureSel"}; // the library is as it was left
inline constexpr Notification<> StopUpdates{"stopUpdates"}; // a bulk change begins
inline constexpr Notification<NotificationName> BulkChangeDone{"muCompl"}; // what each item would have posted
inline constexpr Notification<> Launched{"launch"};
inline constexpr Notification<> ResignedActive{"7"}; // another program has come to the front
inline constexpr Notification<> TabKeyHit{"tabKeyHit"}; // the focus has not moved yet
inline constexpr Notification<> CommandPlus{"cmdPlus"}; // Ctrl and +
inline constexpr Notification<> CommandMinus{"cmdMinus"}; // Ctrl and -
inline constexpr Notification<> Quitting{"qt"}; // save your own state
inline constexpr Notification<> LabelsChanged{"colLaCha"}; // a label's color or name, or their use
inline constexpr Notification<> InspectorSettingsChanged{"inspSettChngd"}; // which sections are shown
inline constexpr Notification<> IconViewSettingsChanged{"icnvwChgd"}; // the annotations under icons
inline constexpr Notification<> AnnotationFieldsChanged{"cstfldChange"}; // their names
inline constexpr Notification<> AppearanceChanged{"vxApprnce"}; // draw again, in the new colors
// Always on the main thread.
inline constexpr Notification<> ProgressChanged{"progressChanged"}; // multiProgressStates()
inline constexpr Notification<> ModalProgressChanged{"modalProgressChanged"}; // VXModalProgress
inline constexpr Notification<> LogWritten{"tavlog"}; // on the logging thread
}
