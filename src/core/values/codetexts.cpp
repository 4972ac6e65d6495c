// Texts for four-character codes, versions, media and file systems.
#include "core/values/conversions.h"
#include "core/values/values.texts.h"

#include "core/text/macroman.h"

#include <QtEndian>

static QByteArray codeBytes(quint32 code)
{
    // The lowest byte of the code comes first on every machine, so 0x64636261 gives "abcd".
    const quint32 inMemory = qToLittleEndian(code);
    return QByteArray(reinterpret_cast<const char *>(&inMemory), sizeof inMemory);
}

// Keeps all four characters, even 0 bytes, unlike convOSTypeToString().
QString PMRStringMakeOSTypeString(quint32 code)
{
    return fromMacRoman(codeBytes(code));
}

QString convOSTypeToString(quint32 code)
{
    return fromMacRoman(codeBytes(code).constData()); // ends at the first 0 byte
}

// The reverse of the functions above. Short texts are filled up with spaces and longer ones are
// cut: "ab" gives 0x20206261. A null text gives 0, but an empty one gives four spaces.
quint32 convStringToOSType(const QString &s)
{
    if (s.isNull())
        return 0;
    QByteArray bytes;
    for (const QChar c : s.left(4).leftJustified(4))
        bytes.append(toMacRomanCharacter(c, ' '));
    return qFromLittleEndian<quint32>(bytes.constData());
}

QString convTMVersionToString(quint32 code)
{
    static constexpr quint32 otherPlatform = 'W', firstWithNewName = 6;
    // The highest byte is the platform, followed by one byte each for the three numbers.
    // 0x57060102 has the platform 'W' and the version 6.1.2, and 6 is the first major number with
    // the new name.
    const quint32 major = code >> 16 & 0xFF, minor = code >> 8 & 0xFF, revision = code & 0xFF;
    const bool hasNewName = major >= firstWithNewName;
    const QString product = code >> 24 == otherPlatform ? (hasNewName ? "Ulvanor" : "Morvathe")
                                                        : (hasNewName ? "Tavrolind" : "Pellimor");
    return QString("%1 %2.%3.%4").arg(product).arg(major).arg(minor).arg(revision);
}

// Metadata stores its version as numbers (2, 3, 1) or as digits ('0', '2', '3', '1'). Both are converted to
// digits in one number, with the first one in the highest byte.
quint32 convGetVersion(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // A missing key gives an invalid value, so it ends up here as well.
    if (value.typeId() != QMetaType::QVariantList)
        return 1;
    const QVariantList list = value.toList();
    const auto digit = [&list](qsizetype index) {
        const quint32 number = index < list.size() ? quint32(convGetNumberFromArray(list, index)) : 0;
        // Small numbers become digits, while characters such as '2' (50) are kept. A 0 stays 0, as
        // does an entry that the list doesn't have.
        return number >= 1 && number < 32 ? number + '0' : number;
    };
    const quint32 first = digit(0), second = digit(1), third = digit(2), leadingZero = quint32('0') << 24;
    // The list (2, 3, 1) gives 0x30323331, the characters "0231".
    return first == '0' ? leadingZero + (second << 16) + (third << 8)
                        : leadingZero + (first << 16) + (second << 8) + third;
}

QString confFilesystemToString(quint32 code)
{
    const bool isKnown = code < Text::FileSystemNames.size(); // someone else's catalog can have any code
    // The run itself would give null for an unknown code. This way there is always a name to show.
    return Text::FileSystemNames[isKnown ? code : otherFileSystem];
}

QString confMediatypeToString(quint32 code, bool qualified)
{
    static constexpr quint32 audioCD = 5;
    // Unlike file systems, unknown media have no name, so callers must expect a null text.
    if (code >= Text::MediaNames.size())
        return {};
    const QString name = Text::MediaNames[code];
    return qualified && code != audioCD ? Text::FolderOnMedium() + name : name;
}
