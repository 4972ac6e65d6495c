/*
 * Extracts text excerpts from documents, guided by a table that tells for each suffix which
 * command delivers the text and whether the remaining readers are skipped. textReaders() turns
 * each entry into a row for cataloging, which reads through miReadFileContents(). textOfFile()
 * needs no row: it picks the entry by the path and returns the text directly. Plain text is read
 * in this process, the other kinds through the helper.
 */
#include "core/preferences/pref.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperpicture.h"
#include "metadata/readers/filetext.h"
#include "metadata/readers/plaintext.h"
#include "metadata/readers/readers.h"

#include <algorithm>

namespace {
const Pref<bool> readsOfficeText{"readSpotlightText", true};

struct TextKind {
    // Tells when the remaining readers are skipped.
    enum Takes { Never, WithText, Always };
    // Stands in `command` in place of a helper command, so no command in the table may have the
    // value 0.
    static constexpr quint32 readHere = 0;

    QStringList suffixes;
    quint32 command; // HelperCommand
    Takes takes;
};

// The first match wins.
const std::vector<TextKind> &textKinds()
{
    // The first entry must stay the one for plain text, because textKindOf() and textReaders()
    // attach the suffixes that people choose to front(). The entries must also outlive the rows,
    // whose functions refer to them.
    static const std::vector<TextKind> kinds = {
        {{".nfo", ".txt", ".text", ".sh", ".md", ".applescript", ".srt", "read.me"}, TextKind::readHere,
            TextKind::Always},
        {{".epub"}, HelperCommand::BookText, TextKind::WithText},
        {{".opf"}, HelperCommand::BookPackageText, TextKind::WithText},
        {{".doc", ".docx", ".odt", ".ott", ".rtf"}, HelperCommand::Text, TextKind::Never},
        {{".webloc", ".mailtoloc"}, HelperCommand::WebLocation, TextKind::WithText},
        {{".url"}, HelperCommand::InternetShortcut, TextKind::Always},
        {{".textclipping"}, HelperCommand::Clipping, TextKind::WithText},
        {{".emlx", ".eml"}, HelperCommand::MailText, TextKind::WithText},
        {{".htm", ".html"}, HelperCommand::HtmlText, TextKind::WithText},
        {{"metadata.xml"}, HelperCommand::StorePackageText, TextKind::Always},
        {{".pages", ".numbers", ".key", ".xls", ".xlsx", ".pptx", ".ods", ".odp"}, HelperCommand::OfficeText,
            TextKind::Never},
    };
    return kinds;
}

bool isKindWanted(const TextKind &kind)
{
    return kind.command != HelperCommand::OfficeText || readsOfficeText.get();
}

const TextKind *textKindOf(const QString &name, const QStringList &textFileSuffixes)
{
    const auto isEnd = [&](const QString &end) { return name.endsWith(end, Qt::CaseInsensitive); };
    // Chosen suffixes come before the table: if people add ".html", such a file is read as plain
    // text and not by HtmlText.
    if (std::ranges::any_of(textFileSuffixes, isEnd))
        return &textKinds().front();
    for (const TextKind &kind : textKinds()) {
        // The search ends at the first match even if that kind is unwanted; the file then has no
        // kind at all.
        if (std::ranges::any_of(kind.suffixes, isEnd))
            return isKindWanted(kind) ? &kind : nullptr;
    }
    return nullptr;
}

QString textByHelper(crashGuardBlock &helper, const TextKind &kind, const QString &path, quint32 limit)
{
    return QString::fromUtf8(crashGuardGetInfo(helper, kind.command, path, limit));
}

ReaderAnswer miReadEPub(FileReading &reading)
{
    return addRecords(reading, HelperCommand::Book, reading.path) ? ReaderAnswer::Taken
                                                                  : ReaderAnswer::NotTaken;
}

ReaderAnswer miReadFileContents(FileReading &reading, const TextKind &kind)
{
    // The row is in the table whatever the preference says, so the preference is checked for each
    // file.
    if (!isKindWanted(kind))
        return ReaderAnswer::NotTaken;
    // In cataloging, books are read with the command Book, and the outcome of addRecords() decides
    // the answer instead of `takes`. textOfFile() still uses BookText.
    if (kind.command == HelperCommand::BookText)
        return miReadEPub(reading);
    const quint32 limit = excerptLength(reading.settings);
    const QString text = kind.command == TextKind::readHere
        ? plainTextOf(reading.path, limit).value_or(QString())
        : textByHelper(reading.helper, kind, reading.path, limit);
    reading.result.addText(text);
    // With no text found, a .txt file is taken but an .html file goes on to the next readers. A
    // .docx file goes on even if it has text.
    const bool takes =
        kind.takes == TextKind::Always || (kind.takes == TextKind::WithText && !text.isEmpty());
    return takes ? ReaderAnswer::Taken : ReaderAnswer::NotTaken;
}

ReaderAnswer readInternetLocation(FileReading &reading)
{
    // The row matches by type code alone, so the creator has to be checked here.
    if (reading.record.creator != fileCode("drag"))
        return ReaderAnswer::NotTaken;
    return miReadFileContents(reading, {{}, HelperCommand::Clipping, TextKind::WithText});
}
}

std::vector<MediaReader> textReaders()
{
    const MediaReader common{.step = ReaderStep::Text, .label = "Text Content", .isKnown = hasExcerpt};
    std::vector<MediaReader> rows;
    for (const TextKind &kind : textKinds()) {
        MediaReader &row = rows.emplace_back(common);
        row.suffixes = kind.suffixes;
        row.takesFile = kind.takes != TextKind::Never;
        // Captures the entry in the static table, not the loop's reference, so the function stays
        // valid after the loop.
        row.read = [&kind](FileReading &reading) { return miReadFileContents(reading, kind); };
    }
    rows.front().chosenSuffixes = &ReaderSettings::textFileSuffixes;
    MediaReader &location = rows.emplace_back(common);
    location.types = {fileCode("ilht")};
    location.read = readInternetLocation;
    return rows;
}

QString textOfFile(const QString &path, quint32 limit, const QStringList &textFileSuffixes,
    const std::function<bool()> &isWanted)
{
    const TextKind *kind = textKindOf(path, textFileSuffixes);
    // Stays empty if no kind matches or the kind is switched off.
    QString text;
    if (kind && kind->command == TextKind::readHere)
        text = plainTextOf(path, limit).value_or(QString());
    else if (kind)
        withIdleHelper(isWanted, [&](auto &helper) { text = textByHelper(helper, *kind, path, limit); });
    return text;
}
