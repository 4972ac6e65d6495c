/*
 * Turns label names and colors into the XML that people exchange, and back. An export runs
 * ofPreferences() and then encode(), an import decode() and then storeInPreferences(). A label's
 * place in the list is its number in both directions, so a label with missing parts still takes up
 * its place.
 */
#include "app/settings/labelfile.h"

#include "core/formats/xmlscanning.h"
#include "core/preferences/coreprefs.h"
#include "core/text/strings.h"

#include <QStringDecoder>

static constexpr float fullColorPart = 255;

QByteArray LabelFile::encode() const
{
    // The cast cuts off the fraction: 0.5 becomes 127.5 and is written as 127.
    const auto whole = [](double part) { return QString::number(int(float(part) * fullColorPart)); };
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<labels>\n";
    for (const Label &label : labels) {
        const RgbColor color = label.color.value_or(RgbColor());
        text += "<lbl>\n<txt>" + label.name.value_or(QString()) + "</txt>\n<rgb>" + whole(color.red) + ','
            + whole(color.green) + ',' + whole(color.blue) + "</rgb>\n</lbl>\n";
    }
    return (text + "</labels>\n").toUtf8();
}

static std::optional<RgbColor> colorOfParts(const QStringList &parts)
{
    // An empty string splits into one empty part, so a label without a color ends here too.
    if (parts.size() != 3)
        return {};
    const auto part = [&](int index) {
        // Clamped to 0 to 1: 300 gives 1.0 and -5 gives 0. A part without a number counts as 0.
        return qBound(0.0, leadingDouble(parts[index].trimmed()).value_or(0) / fullColorPart, 1.0);
    };
    return RgbColor{part(0), part(1), part(2)};
}

LabelFile LabelFile::decode(QByteArrayView bytes)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(bytes);
    // Ask for errors only after the conversion above, because that is what decodes the bytes.
    const QString all = utf8.hasError() ? QString() : PMRStringSimpleXMLParserFindData(text, "labels");
    LabelFile file;
    for (int number = 1; number <= Prefs::labelCount; ++number) {
        const QString label = PMRStringSimpleXMLParserFindNthData(all, "lbl", number);
        if (label.isNull())
            break;
        const QString name = PMRStringSimpleXMLParserFindData(label, "txt");
        file.labels.append({name.isNull() ? std::nullopt : std::optional(name),
            colorOfParts(PMRStringSimpleXMLParserFindData(label, "rgb").split(','))});
    }
    return file;
}

LabelFile LabelFile::ofPreferences()
{
    LabelFile file;
    for (int number = 1; number <= Prefs::labelCount; ++number)
        file.labels.append({Prefs::labelName(number).get(), Prefs::labelColor(number).get()});
    return file;
}

void LabelFile::storeInPreferences() const
{
    for (int number = 1; const Label &label : labels) {
        // What the file doesn't say leaves the preference as it is.
        if (label.name)
            Prefs::labelName(number).set(*label.name);
        if (label.color)
            Prefs::labelColor(number).set(*label.color);
        ++number;
    }
}
