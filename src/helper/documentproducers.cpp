/*
 * Enters the functions that read documents into the table from which CommandLoop picks a producer
 * by command. These functions return either a text or optional records, so producerOf() wraps them
 * into the table's signature and replyOf() turns their answer into bytes. A function that has this
 * signature already is entered as it is.
 */
#include "helper/documentproducers.h"

#include "core/text/strings.h"
#include "helper/documents/book.h"
#include "helper/documents/bookpackage.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/documenttext.h"
#include "helper/documents/filmlibrary.h"
#include "helper/documents/htmltext.h"
#include "helper/documents/indesign.h"
#include "helper/documents/mailtext.h"
#include "helper/documents/recording.h"
#include "helper/documents/smalldocuments.h"
#include "helper/findericon.h"
#include "helper/producers.h"
#include "metadata/images/dpx.h"
#include "metadata/images/fits.h"
#include "metadata/readers/plaintext.h"

namespace {
// Both overloads have to stand above producerOf(), because its lambdas look the name up from
// there.
QByteArray replyOf(const QString &text)
{
    return PMRStringGetUTF8Bytes(text);
}

QByteArray replyOf(const std::optional<cgSimpleResult> &records)
{
    // Missing records and an empty text look the same to the client: a reply without data.
    return records ? records->encode() : QByteArray();
}

// Makes a producer from a function that returns a text or records. The function gets the path and, if it
// wants, the request's parameter.
template <typename Answer>
Producers::ForCommand producerOf(Answer (*read)(const QString &, quint32))
{
    // Captures by value, because the lambda outlives this call and its argument. The media info
    // isn't touched, so the reply's head keeps its defaults.
    return
        [=](const QString &path, quint32 parameter, tmMediaInfo *) { return replyOf(read(path, parameter)); };
}

// The compiler chooses between the two templates by the parameters of the function that is passed.
template <typename Answer>
Producers::ForCommand producerOf(Answer (*read)(const QString &))
{
    return [=](const QString &path, quint32, tmMediaInfo *) { return replyOf(read(path)); };
}

QString bookPackageText(const QString &path)
{
    constexpr quint32 largestPackage = 32 << 20;
    // Here the package document is a file of its own, without an archive that could say whether
    // the book is encrypted, hence false. Of a file above 32 MB, only the beginning is decoded.
    return processOPFData(BookPackage::decode(firstBytesOf(path, largestPackage)), false);
}
}

void addDocumentProducers(Producers &all)
{
    // CommandLoop looks for a command among the archive producers first, so a command entered
    // there, too, would never reach its entry here. It calls these producers only with a path that
    // isn't empty.
    all.commands.insert({
        {HelperCommand::Text, pmrThumbGetRTFContent},
        {HelperCommand::OfficeText, producerOf(officeDocumentText)},
        {HelperCommand::HtmlText, producerOf(excerptOfWebPage)},
        {HelperCommand::MailText, producerOf(miReadAppleMailFiles)},
        {HelperCommand::WebLocation, producerOf(webLocationText)},
        {HelperCommand::InternetShortcut, producerOf(internetShortcutText)},
        {HelperCommand::Clipping, producerOf(clippingText)},
        {HelperCommand::StorePackageText, producerOf(miReadiTunesProducerMetadata)},
        {HelperCommand::BookText, producerOf(bookText)},
        {HelperCommand::BookPackageText, producerOf(bookPackageText)},
        {HelperCommand::Book, producerOf(bookRecords)},
        {HelperCommand::InDesign, producerOf(inDesignRecords)},
        {HelperCommand::Recording, producerOf(recordingRecords)},
        {HelperCommand::FilmLibrary, producerOf(filmLibraryRecords)},
        {HelperCommand::Dpx, producerOf(dpxRecords)},
        {HelperCommand::Fits, producerOf(fitsRecords)},
        {HelperCommand::FinderIcon, producerOf(finderIconRecords)},
    });
}
