#include "importers/importformat.h"

#include "core/files/fileengine.h"
#include "importers/binary/binary.h"
#include "importers/exports/exports.h"
#include "importers/folders/folders.h"
#include "importers/importers.texts.h"
#include "importers/listings/listings.h"
#include "importers/markup/markup.h"
#include "importers/sqlite/sqlite.h"
#include "importers/tapes/tapes.h"
#include "metadata/readers/plaintext.h"

#include <QFileInfo>
#include <QtEndian>

static std::vector<std::vector<ImportFormat>> allFormats()
{
    return {
        {
            {
                .name = Text::PellimorFolderFormat,
                .title = Text::ReadingPellimorFolder,
                .choice = ImportFormat::Choice::Folders,
                .read = copyPellimorDatabase,
            },
            {
                .name = Text::PellimorCatalogFormat,
                .title = Text::ReadingPellimorCatalog,
                .codes = {{fileCode("CTLG"), fileCode("KVCD")}},
                .read = readPellimorCatalog,
            },
        },
        {
            {
                .name = Text::CumulusFormat,
                .title = Text::ReadingCumulus,
                .choice = ImportFormat::Choice::OneFile,
                .suffixes = {"cre"},
                .read = readCumulus,
            },
            {
                .name = Text::PortfolioFormat,
                .title = Text::ReadingPortfolio,
                .choice = ImportFormat::Choice::OneFile,
                .suffixes = {"txt"},
                .read = readPortfolio,
            },
            {
                .name = Text::IViewFormat,
                .title = Text::ReadingIView,
                .choice = ImportFormat::Choice::OneFile,
                .suffixes = {"xml"},
                .read = readIView,
            },
        },
        {
            {
                .name = Text::CanisterFormat,
                .title = Text::ReadingCanister,
                .choice = ImportFormat::Choice::Folders,
                .folder = "~/Library/Application Support/Canister/Catalogs",
                .read = readCanister,
            },
            {
                .name = Text::YoyottaFormat,
                .title = Text::ReadingYoyotta,
                .suffixes = {"csv"},
                .read = readYoyotta,
            },
            {
                .name = Text::PreRollPostFormat,
                .title = Text::ReadingPreRollPost,
                .suffixes = {"csv"},
                .read = readPreRollPost,
            },
            {
                .name = Text::StorageDnaFormat,
                .title = Text::ReadingStorageDna,
                .suffixes = {"csv"},
                .read = readStorageDna,
            },
            {
                .name = Text::LtfsFormat,
                .title = Text::ReadingLtfs,
                .suffixes = {"xml", "schema"},
                .read = readLtfs,
                .editionOf = ltfsEdition,
            },
            {
                .name = Text::BruFormat,
                .title = Text::ReadingBru,
                .folder = "/var/lib/bru/Archives",
                .suffixes = {"txt", "gz"},
                .canIgnoreInvisible = true,
                .read = readBru,
            },
            {
                .name = Text::CacheAFormat,
                .title = Text::ReadingCacheA,
                .folder = "~/Library/Application Support/media/catalog",
                .suffixes = {"xml"},
                .canIgnoreInvisible = true,
                .read = readCacheA,
            },
            {
                .name = Text::ProMaxFormat,
                .title = Text::ReadingProMax,
                .suffixes = {"xml", "schema"},
                .read = readProMax,
            },
        },
        {
            {
                .name = Text::DiskCatalogMakerFormat,
                .title = Text::ReadingDiskCatalogMaker,
                .suffixes = {"txt"},
                .read = readDiskCatalogMaker,
            },
            {
                .name = Text::DiskTracker1Format,
                .title = Text::ReadingDiskTracker1,
                .codes = {{fileCode("CTLG"), fileCode("dTrK")}},
                .knowsBeginning = isDiskTracker1,
                .read = readDatabaseFile<readDiskTracker1>,
            },
            {
                .name = Text::DiskTracker2Format,
                .title = Text::ReadingDiskTracker2,
                .suffixes = {"dtc"},
                .codes = {{fileCode("CTL2"), fileCode("dTrK")}},
                .knowsBeginning = isDiskTracker2,
                .read = readDatabaseFile<readDiskTracker2>,
            },
            {
                .name = Text::DiskLibraryFormat,
                .title = Text::ReadingDiskLibrary,
                .choice = ImportFormat::Choice::OneFile,
                .folder = "~/Library/Application Support/DiskLibrary",
                .suffixes = {"disklibrary"},
                .read = readDiskLibrary,
            },
            {
                .name = Text::CatFinderFormat,
                .title = Text::ReadingCatFinder,
                .codes = {{fileCode("CDFL"), fileCode("CDMN")}},
                .read = readDatabaseFile<readCatFinder>,
            },
            {
                .name = Text::DeliciousLibraryFormat,
                .title = Text::ReadingDeliciousLibrary,
                .choice = ImportFormat::Choice::OneFile,
                .suffixes = {"xml"},
                .read = readDeliciousLibrary,
            },
            {
                .name = Text::IomegaFindItFormat,
                .title = Text::ReadingIomegaFindIt,
                .codes = {{fileCode("disk"), fileCode("FdIt")}},
                .read = readDatabaseFile<readDiskWizard>,
            },
            {
                .name = Text::DiskWizardFormat,
                .title = Text::ReadingDiskWizard,
                .codes = {{fileCode("disk"), fileCode("Mgc?")}},
                .read = readDatabaseFile<readDiskWizard>,
            },
            {
                .name = Text::NeometricCatalogFormat,
                .title = Text::ReadingNeometricCatalog,
                .folder = "~/Library/Application Support/Catalog",
                .suffixes = {"catalog"},
                .read = readDatabaseFile<readNeometricCatalog>,
            },
            {
                .name = Text::DiskRecallFormat,
                .title = Text::ImportTitle,
                .codes = {{fileCode("FCDA"), fileCode("F1CT")}},
                .read = readDatabaseFile<readDiskRecall>,
            },
            {
                .name = Text::CatalogueFormat,
                .title = Text::ReadingCatalogue,
                .codes = {{fileCode("catd"), fileCode("catl")}, {fileCode("catd"), fileCode("cat3")}},
                .read = readDatabaseFile<readCatalogue>,
            },
            {
                .name = Text::FileFinderFormat,
                .title = Text::ReadingFileFinder,
                .suffixes = {"txt"},
                .read = readFileFinder,
            },
            {
                .name = Text::MediaCatalogFormat,
                .title = Text::ReadingMediaCatalog,
                .suffixes = {"csv"},
                .read = readMediaCatalog,
            },
        },
        {
            {
                .name = Text::WhereIsItFormat,
                .title = Text::ReadingWhereIsIt,
                .suffixes = {"xml"},
                .read = readWhereIsIt,
            },
            {
                .name = Text::BrokenCrossFormat,
                .title = Text::ReadingBrokenCross,
                .suffixes = {"xml"},
                .read = readBrokenCross,
            },
            {
                .name = Text::AdcFormat,
                .title = Text::ReadingAdc,
                .folder = "~/Desktop",
                .suffixes = {"xml"},
                .read = readAdc,
            },
            {
                .name = Text::SupercatFormat,
                .title = Text::ReadingSupercat,
                .suffixes = {"idx"},
                .read = readSuperCat,
            },
            {
                .name = Text::WinCatalogFormat,
                .title = Text::ReadingWinCatalog,
                .choice = ImportFormat::Choice::OneFile,
                .suffixes = {"w3cat"},
                .read = readWinCatalog,
            },
            {
                .title = Text::ReadingToast, // not in the menu: only for files that people open
                .suffixes = {"toastcat"},
                .read = readToast,
            },
        },
    };
}

std::span<const std::vector<ImportFormat>> importFormats()
{
    static const auto formats = allFormats();
    return formats;
}

ImportCandidate::ImportCandidate(const QString &path)
    : suffix(QFileInfo(path).suffix())
{
    constexpr quint32 beginningSize = 1024;
    if (feGetFileTypeAndCreator(path, &type, &creator) != 0)
        type = creator = 0;
    if (!type && !creator)
        beginning = firstBytesOf(path, beginningSize);
}

bool ImportFormat::mayRead(const ImportCandidate &file) const
{
    // A file's codes have their first character in the most significant byte, those of items in the least
    // significant one.
    const auto areThisFiles = [&](Codes one) {
        return one.type == qbswap(file.type) && one.creator == qbswap(file.creator);
    };
    return suffixes.contains(file.suffix, Qt::CaseInsensitive) || std::ranges::any_of(codes, areThisFiles)
        || (knowsBeginning && !file.type && !file.creator && knowsBeginning(file.beginning));
}
