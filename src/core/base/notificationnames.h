#pragma once

#include <QString>

// Every notification, and what it carries. "Item" is a pmrToken (catalog/storage/token.h).
namespace Notify {
inline const QString DatabaseWillLoad = "1a"; // nothing: drop every reference to items
inline const QString DatabaseCleared = "1"; // nothing
inline const QString DatabaseLoaded = "2"; // nothing
inline const QString DatabaseFolderChanged = "1b"; // nothing
inline const QString SyncStatus = "CSNS"; // text: what the synchronisation of the database is doing
inline const QString ItemRenamed = "3"; // item
inline const QString ItemDeleted = "4"; // item: use its token only, the record may be gone
inline const QString ItemMoved = "5"; // item
inline const QString ItemAdded = "6"; // item
inline const QString CatalogCreated = "8"; // item, after ItemAdded
inline const QString LabelChanged = "9"; // item
inline const QString KeywordsChanged = "9a"; // item
inline const QString CommentChanged = "9b"; // item
inline const QString CatalogDataChanged = "10"; // item
inline const QString CatalogTextChanged = "11"; // item
inline const QString StatisticsReady = "nstats"; // item: a catalogue
inline const QString MetadataChanged = "12c"; // item
inline const QString CaptureDateChanged = "11exifdate"; // item, after MetadataChanged
inline const QString RatingChanged = "13r"; // item
inline const QString ItemsMetadataChanged = "miXMP"; // nothing: a command has changed that of several items
inline const QString CatalogWillUpdate = "catWillUpdate"; // item
inline const QString CatalogUpdated = "catUpdated"; // item
inline const QString CatalogingDone = "catalogingDone"; // CatalogingOutcome (cataloging/cataloging.h)
inline const QString CatalogReconnected = "catReconnected"; // item
inline const QString MountsChanged = "mntCacheMod"; // nothing: ask again whether catalogues are mounted
inline const QString SearchStarted = "searchStarted"; // nothing
inline const QString NewFounds = "newFounds"; // nothing
inline const QString SearchDone = "searchDone"; // nothing
inline const QString ClearedFounds = "clearedFounds"; // nothing
inline const QString ItemCountShown = "NiiVc"; // nothing: a view shows another number of items
inline const QString BulkStart = "bulkStart"; // nothing: the labels of several items will be changed
inline const QString BulkEnd = "bulkEnd"; // nothing
// These two carry an item that the library selects, with the folders above it open.
inline const QString RenameInLibrary = "editName"; // its name is edited at once
inline const QString RevealInLibrary = "8a";
inline const QString AlbumItemsChanged = "albumItemsChanged"; // item: an album
inline const QString AlbumItemsAdded = "albumItemsAdded"; // item: an album, after AlbumItemsChanged
inline const QString SmartFolderRestored = "smartFolderRestored"; // item: it has its former conditions again
inline const QString SourceSelectionRestored =
    "vxAppRestoreSoureSel"; // nothing: the library is as it was left
inline const QString StopUpdates = "stopUpdates"; // nothing: a bulk change begins
inline const QString BulkChangeDone = "muCompl"; // nothing
inline const QString Launched = "launch"; // nothing
inline const QString ResignedActive = "7"; // nothing: another program has come to the front
inline const QString TabKeyHit = "tabKeyHit"; // nothing; the focus has not moved yet
inline const QString CommandPlus = "cmdPlus"; // nothing: Ctrl and +
inline const QString CommandMinus = "cmdMinus"; // nothing: Ctrl and -
inline const QString Quitting = "qt"; // nothing: save your own state
inline const QString LabelsChanged = "colLaCha"; // nothing: a label's colour or name, or their use
inline const QString InspectorSettingsChanged = "inspSettChngd"; // nothing: which sections are shown
inline const QString IconViewSettingsChanged = "icnvwChgd"; // nothing: the annotations under icons
inline const QString AnnotationFieldsChanged = "cstfldChange"; // nothing: their names
inline const QString AppearanceChanged = "vxApprnce"; // nothing: draw again, in the new colours
// Nothing; always on the main thread.
inline const QString ProgressChanged = "progressChanged"; // multiProgressStates()
inline const QString ModalProgressChanged = "modalProgressChanged"; // VXModalProgress
inline const QString LogWritten = "tavlog"; // nothing, on the logging thread
}
