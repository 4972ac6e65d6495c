#pragma once

#include "catalog/cataloglist.h"

// Catalogue files: read into the list, loaded, saved without ever leaving half a file, unloaded when the
// loaded catalogues outgrow half of the computer's memory.
bool lsIsValidCatalogFile(const QString &path);
int lsReadPossibleCatalogFile(const QString &path, quint32 folder, quint32 *id);
int lsReadTamblorHeader(const QString &path, quint32 folder, quint32 *id);
int lsLoadCatData(quint32 id);
void lsSetupMemoryQuota();
quint64 lsGetCatalogMemorySize(quint32 id);
void lsCleanUpMemory(quint64 bytesWanted); // 0 = everything that nobody uses
bool lsCatalogNeedsSave(quint32 id);
int lsSaveOneCatalog(quint32 id);
int lsSaveAll(bool writeCache);
// Takes in what somebody else has changed in the file; what is unsaved here stays.
int lsRealodCatalogIfNeeded(quint32 id);

// Keeps the items of a catalogue in memory while it lives.
enum class CatalogUse { Show, Find, Update };
class CatalogInUse {
public:
    CatalogInUse(const CatalogRef &catalog, CatalogUse use);
    ~CatalogInUse();
    CatalogInUse(const CatalogInUse &) = delete;

private:
    CatalogRef m_catalog;
    CatalogUse m_use;
};
bool lsCatalogIsBusy(quint32 id, CatalogUse use);

int dbGetBlock(quint32 catalog, quint32 item, quint32 type, QByteArray *bytes);
int dbPrepareBLOBData(quint32 catalog);
