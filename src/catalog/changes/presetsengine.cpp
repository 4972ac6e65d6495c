/*
 * Stores each preset as one XML file whose name, without the suffix, is the preset's name.
 * presetPath() turns a name into a path, and the methods that read, save, rename or delete build
 * on it. Apart from presets() and copyPresetByName(), they wait for a hanging server before they
 * touch the folder, and give up if that fails. Adding, renaming and deleting post PresetsChanged
 * on success, while changePreset() leaves the names as they are and posts nothing.
 * setValueInPreset() edits the text of a preset without touching files.
 */
#include "catalog/changes/presetsengine.h"

#include "catalog/database/database.h"
#include "catalog/items/items.texts.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "platform/files/hangingservers.h"

#include <QDir>
#include <QRegularExpression>
#include <cerrno>

namespace {
const QString folderName = "XMPPresets", suffix = ".xml";
constexpr quint64 largestPreset = 1 << 20;

// Null if no database is open or the folder can't be created.
QString presetFolder(bool create)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database)
        return {};
    return create ? database->sharedDatabaseInfoSubFolder(folderName)
                  : database->sharedDatabaseInfoFolder(false) + '/' + folderName;
}

QString presetPath(const QString &name, bool create = false)
{
    const QString folder = presetFolder(create);
    // The name is checked here too, so that one such as "../a" gives a null path instead of a path
    // outside the folder.
    return folder.isNull() || !VXXMPPresetsEngine::canBeName(name) ? QString() : folder + '/' + name + suffix;
}

// Passes the error on unchanged, so callers can return it directly. Only success is announced.
Result tellChange(Result error, const QString &added = {})
{
    if (!error)
        Notifications::center().post(Notify::PresetsChanged, added);
    return error;
}

QString asName(QString wanted)
{
    static const QRegularExpression unfit("[/\\p{C}]+");
    wanted.replace(unfit, " ");
    while (wanted.startsWith('.') || wanted.startsWith(' '))
        wanted.remove(0, 1);
    // Cutting can leave a space at the end, which canBeName() refuses, so trimming comes last. 60
    // UTF-16 units are at most 180 bytes in UTF-8, which leaves room for the number that
    // addPresetWithFreeName() may append.
    wanted = wanted.left(60).trimmed();
    return VXXMPPresetsEngine::canBeName(wanted) ? wanted : Text::Untitled();
}
}

VXXMPPresetsEngine &VXXMPPresetsEngine::singleton()
{
    static VXXMPPresetsEngine engine;
    return engine;
}

// The name must not lead out of the folder. Hidden files are presets that are being saved. A file name can
// have 255 bytes.
bool VXXMPPresetsEngine::canBeName(const QString &name)
{
    static const QRegularExpression unfit("^$|^[.\\s]|\\s$|[/\\p{C}\\x{FFFD}]");
    // With the suffix, 240 bytes become 244.
    return !name.contains(unfit) && name.toUtf8().size() <= 240;
}

static QStringList presetsIn(const QString &folder)
{
    QStringList names;
    for (const QString &file : QDir(folder).entryList({'*' + suffix}, QDir::Files | QDir::NoSymLinks)) {
        // Names that presetPath() would refuse aren't offered.
        if (const QString name = file.chopped(suffix.size()); VXXMPPresetsEngine::canBeName(name))
            names << name;
    }
    std::ranges::sort(
        names, [](const QString &a, const QString &b) { return compareNaturalOrder(a, b) < 0; });
    return names;
}

// While the server hangs, menus offer what was last seen. Commands wait for the preset they need.
QStringList VXXMPPresetsEngine::presets() const
{
    static QString seenFolder;
    static QStringList seen;
    const QString folder = presetFolder(false);
    if (folder.isNull())
        return {};
    if (platform::mayAskFor(fileSystemPath(folder))) {
        seen = presetsIn(folder);
        seenFolder = folder;
    }
    // If another database was opened while its server hangs, `seen` still belongs to the former
    // folder and must not be shown.
    return folder == seenFolder ? seen : QStringList();
}

static bool awaitPresets()
{
    return awaitHangingServer(CatalogFolders::singleton().databasePath());
}

static int readPreset(const QString &name, QString &preset)
{
    QByteArray content;
    const int error = feLoadFile(presetPath(name), &content, largestPreset);
    // After an error the text is null, whatever was loaded until then.
    preset = error ? QString() : QString::fromUtf8(content);
    return error;
}

QString VXXMPPresetsEngine::copyPresetByName(const QString &name) const
{
    QString preset;
    // This neither waits for the server nor tells people about an error.
    std::ignore = readPreset(name, preset);
    return preset;
}

std::optional<QString> VXXMPPresetsEngine::presetForFiles(const QString &name) const
{
    QString preset;
    if (const Result error = awaitPresets() ? readPreset(name, preset) : ETIMEDOUT) {
        ioErrorNameRef(Text::ToReadPreset, error, name);
        return {};
    }
    return preset;
}

Result VXXMPPresetsEngine::addPreset(const QString &preset, const QString &name)
{
    if (!canBeName(name))
        return Result::BadParameter;
    if (!awaitPresets())
        return ETIMEDOUT;
    const QString path = presetPath(name, true);
    if (path.isNull())
        return VXCoreDatabase::whyNoInfoFolder();
    return tellChange(feSaveFileItself(path, preset.toUtf8(), false), name);
}

Result VXXMPPresetsEngine::addPresetWithFreeName(const QString &preset, const QString &wantedName)
{
    // presets() may return old names while the server hangs, so this wait must come first.
    if (!awaitPresets())
        return ETIMEDOUT;
    const QString wanted = asName(wantedName);
    const QStringList taken = presets();
    QString name = wanted;
    // If "Trip" exists, "trip" becomes "trip 2", or "trip 3" if that is taken as well.
    for (int number = 2; taken.contains(name, Qt::CaseInsensitive); ++number)
        name = wanted + ' ' + QString::number(number);
    return addPreset(preset, name);
}

Result VXXMPPresetsEngine::changePreset(const QString &name, const std::function<void(QString &preset)> &edit)
{
    QString preset;
    if (!awaitPresets())
        return ETIMEDOUT;
    if (const int error = readPreset(name, preset))
        return error;
    // The copy shows whether `edit` changed anything. If not, the file isn't written at all.
    const QString before = preset;
    edit(preset);
    return preset == before ? Result(Result::Ok) : feSaveFileItself(presetPath(name), preset.toUtf8(), true);
}

Result VXXMPPresetsEngine::renamePreset(const QString &name, const QString &newName)
{
    if (!canBeName(newName))
        return Result::BadParameter;
    if (!awaitPresets())
        return ETIMEDOUT;
    return tellChange(feMoveItem(presetPath(name), presetPath(newName)), newName);
}

Result VXXMPPresetsEngine::deletePreset(const QString &name)
{
    return awaitPresets() ? tellChange(feDeleteFileAtPath(presetPath(name))) : Result(ETIMEDOUT);
}

QString emptyPreset()
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n</XMPPreset>\n";
}

// Values aren't escaped. If one contains a tag of a preset, it would end there or change another value, so
// this adds a space to the tag.
void setValueInPreset(QString &preset, const QString &element, const QString &value)
{
    // Only the "<" itself is matched, so "a</xmpB>" becomes "a< /xmpB>", and a "<" before other
    // text stays.
    static const QRegularExpression tag("<(?=/?(xmp|XMPPreset))");
    const QString opening = '<' + element + '>', closing = "</" + element + '>';
    qsizetype place = -1;
    // Removes every occurrence, but remembers where the first one was, so that the new value can
    // take its place. Each round searches from the start again, and the loop ends because the text
    // gets shorter.
    for (qsizetype start; (start = preset.indexOf(opening)) >= 0; place = place < 0 ? start : place) {
        const qsizetype end = preset.indexOf(closing, start);
        // Without a closing tag, only the opening tag goes and the text behind it stays.
        const qsizetype behind = end < 0 ? start + opening.size() : end + closing.size();
        // The comparison adds 1 if a line break follows, so no empty line remains. For
        // "<xmpA>x</xmpA>\n", 14 + 1 characters are removed.
        preset.remove(start, behind - start + (preset.mid(behind, 1) == "\n"));
    }
    if (value.isEmpty())
        return;
    if (!preset.contains("<XMPPreset>"))
        preset = emptyPreset();
    if (place < 0 || place > preset.size())
        place = preset.lastIndexOf("</XMPPreset>");
    // If there is no closing tag to insert before, the value goes to the end of the text.
    preset.insert(
        place < 0 ? preset.size() : place, opening + QString(value).replace(tag, "< ") + closing + '\n');
}
