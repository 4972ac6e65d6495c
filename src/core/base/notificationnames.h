#pragma once

#include "core/base/notification.h"

class QString;
struct CatalogingOutcome; // cataloging/cataloging.h
struct pmrToken; // an item (catalog/storage/token.h)

// Events that concern the whole program. Others are declared next to the code that posts them.
namespace Notify {
inline constexpr Notification<> DatabaseWillLoad{"1a"}; // drop every reference to items
inline constexpr Notification<> DatabaseCleared{"1"};
inline constexpr Notification<> DatabaseLoaded{"2"};
inline constexpr Notification<> DatabaseFolderChanged{"1b"};
inline constexpr Notification<QString> SyncStatus{"CSNS"}; // the text to show
inline constexpr Notification<pmrToken> ItemRenamed{"3"};
inline constexpr Notification<pmrToken> ItemDeleted{"4"}; // use only its token; the record may be gone
inline constexpr Notification<pmrToken> ItemMoved{"5"};
inline constexpr Notification<pmrToken> ItemAdded{"6"};
inline constexpr Notification<pmrToken> CatalogCreated{"8"}; // after ItemAdded; the library selects it
inline constexpr Notification<pmrToken> LabelChanged{"9"};
inline constexpr Notification<pmrToken> KeywordsChanged{"9a"};
inline constexpr Notification<pmrToken> CommentChanged{"9b"};
inline constexpr Notification<pmrToken> CatalogDataChanged{"10"};
inline constexpr Notification<pmrToken> CatalogTextChanged{"11"};
inline constexpr Notification<pmrToken> StatisticsReady{"nstats"}; // of a catalog
inline constexpr Notification<pmrToken> MetadataChanged{"12c"};
inline constexpr Notification<pmrToken> CaptureDateChanged{"11exifdate"}; // after MetadataChanged
inline constexpr Notification<pmrToken> RatingChanged{"13r"};
inline constexpr Notification<> ItemsMetadataChanged{"miXMP"}; // a command changed several items
inline constexpr Notification<pmrToken> CatalogWillUpdate{"catWillUpdate"};
// Another computer has updated the catalog. CatalogUpdated follows at once. Until then, RememberedItems takes
// the old IDs that windows still have.
inline constexpr Notification<pmrToken> CatalogUpdatedElsewhere{"catUpdatedElsewhere"};
inline constexpr Notification<pmrToken> CatalogUpdated{"catUpdated"};
inline constexpr Notification<pmrToken> CatalogUpdateFailed{"catUpdateFailed"}; // after CatalogWillUpdate
inline constexpr Notification<CatalogingOutcome> CatalogingDone{"catalogingDone"};
inline constexpr Notification<pmrToken> CatalogReconnected{"catReconnected"};
// Its server was away, or another computer was saving it. What couldn't be read can be read now.
inline constexpr Notification<pmrToken> CatalogFileReturned{"catFileReturned"};
// Write what people have typed, because the next disk in this place may be a backup.
inline constexpr Notification<> DatabaseDiskRemoved{"dbDiskRemoved"};
inline constexpr Notification<> MountsChanged{"mntCacheMod"}; // check again whether catalogs are mounted
inline constexpr Notification<> SearchStarted{"searchStarted"};
inline constexpr Notification<> NewFounds{"newFounds"};
inline constexpr Notification<> SearchDone{"searchDone"};
inline constexpr Notification<> ClearedFounds{"clearedFounds"};
inline constexpr Notification<> ItemCountShown{"NiiVc"}; // a view shows a different number of items
inline constexpr Notification<> BulkStart{"bulkStart"}; // the labels of several items are about to change
inline constexpr Notification<> BulkEnd{"bulkEnd"};
// Both carry an item, which the library selects after opening its parent folders.
inline constexpr Notification<pmrToken> RenameInLibrary{"editName"}; // and starts to edit its name
inline constexpr Notification<pmrToken> RevealInLibrary{"8a"};
inline constexpr Notification<pmrToken> AlbumItemsChanged{"albumItemsChanged"}; // an album
inline constexpr Notification<pmrToken> AlbumItemsAdded{"albumItemsAdded"}; // after AlbumItemsChanged
inline constexpr Notification<pmrToken> SmartFolderRestored{"smartFolderRestored"}; // to its old conditions
inline constexpr Notification<> SourceSelectionRestored{"vxAppRestoreSoureSel"}; // as it was on quit
inline constexpr Notification<> StopUpdates{"stopUpdates"}; // a bulk change begins
inline constexpr Notification<> BulkChangeDone{"muCompl"}; // reload everything
inline constexpr Notification<> Launched{"launch"};
inline constexpr Notification<> ResignedActive{"7"}; // another program is now in front
inline constexpr Notification<> TabKeyHit{"tabKeyHit"}; // before the focus moves
inline constexpr Notification<> CommandPlus{"cmdPlus"}; // Ctrl and +
inline constexpr Notification<> CommandMinus{"cmdMinus"}; // Ctrl and -
inline constexpr Notification<> Quitting{"qt"}; // save your state now
inline constexpr Notification<> LabelsChanged{"colLaCha"}; // labels were edited or turned on or off
inline constexpr Notification<> InspectorSettingsChanged{"inspSettChngd"}; // which sections are visible
inline constexpr Notification<> IconViewSettingsChanged{"icnvwChgd"}; // the annotations under icons
inline constexpr Notification<> AnnotationFieldsChanged{"cstfldChange"}; // their names changed
inline constexpr Notification<> AppearanceChanged{"vxApprnce"}; // redraw with the new colors
// These two are always posted on the main thread.
inline constexpr Notification<> ProgressChanged{"progressChanged"}; // multiProgressStates()
inline constexpr Notification<> ModalProgressChanged{"modalProgressChanged"}; // VXModalProgress
inline constexpr Notification<> LogWritten{"tavlog"}; // posted on the logging thread
}
