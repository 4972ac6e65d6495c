/*
 * Encodes known texts in old encodings and checks that they are recognised from their bytes and
 * the language of the desktop. One test covers running text, one covers file names as DOS stored
 * them, and the last covers bytes that end inside a character. The expected text is the source
 * itself, so each table needs just the encoding and the locale.
 */
#include "core/text/unknownencoding.h"

#include <QStringDecoder>
#include <QStringEncoder>
#include <gtest/gtest.h>

TEST(UnknownEncoding, IsTheOneThatMakesSenseOfTheText)
{
    const struct {
        const char *text;
        // The text must be recovered from each of these. Windows-1250 and ISO-8859-2, for example,
        // share most Czech letters but place š, ť and ž at different bytes.
        QByteArrayList encodings;
        // Applies where a case names no desktop. Other values are either a hint for a text too
        // short to decide, as with the same Chinese words for zh_CN and zh_TW, or a wrong hint
        // that the text must overrule, as with German on a Czech desktop.
        const char *desktop = "en_US";
    } cases[] = {
        {"Milá babička píše o žluťoučkém koni, zdraví Tomáš Dvořák z Třebíče.",
            {"windows-1250", "ISO-8859-2"}},
        {"Zażółć gęślą jaźń. Pozdrowienia z Łodzi, do zobaczenia wkrótce!", {"windows-1250", "ISO-8859-2"}},
        {"Привет из Москвы, до скорой встречи!", {"windows-1251", "KOI8-R"}},
        {"祖母の手紙は東京から届きました。お元気ですか。", {"Shift_JIS", "EUC-JP"}},
        {"東京の夜", {"Shift_JIS"}},
        {"亲爱的奶奶，我们从北京给您写信。", {"GB18030"}},
        {"親愛的奶奶，我們從台北給您寫信。", {"Big5"}},
        {"할머니께 서울에서 편지를 씁니다.", {"windows-949"}},
        {"Αγαπητή γιαγιά, σου γράφω από την Αθήνα.", {"windows-1253"}},
        {"Milí žáci, v pátek píšeme písemku. Přineste si tužku.", {"IBM852"}},
        {"Liebe Schüler, am Freitag schreiben wir über Österreich.", {"IBM850", "IBM437"}, "cs_CZ"},
        {"Привет из Москвы, до скорой встречи!", {"IBM866"}},
        // Signs that are letters in other encodings
        {"“Don´t”, he said – John’s 5×5 m² in New\u00A0York, IR£25†", {"windows-1252"}},
        {"20 °C, ½ cup, naïve café", {"windows-1252"}, "cs_CZ"},
        // A few words that would make sense in two languages
        {"Grüße aus MÜNCHEN, 20 °C, 5 m², © Zoë", {"windows-1252"}, "ja_JP"},
        {"Motörhead, Beyoncé, Señor Núñez, Søren, São Paulo, où, più", {"windows-1252"}},
        {"Motörhead, Beyoncé, Señor Núñez, Søren, São Paulo, où, più", {"windows-1252"}, "cs_CZ"},
        {"L'unità è già stata montata, perciò non è più possibile.", {"windows-1252"}, "cs_CZ"},
        {"Včela a babička", {"windows-1250", "ISO-8859-2"}, "cs_CZ"},
        {"Kuća na moru", {"windows-1250", "ISO-8859-2"}, "hr_HR"},
        {"手紙", {"Shift_JIS", "EUC-JP"}, "ja_JP"},
        {"奶奶的信", {"GB18030"}, "zh_CN"},
        {"奶奶的信", {"Big5"}, "zh_TW"},
        {"é", {"windows-1252", "UTF-8"}, "zh_CN"},
        {"DET ÄR JUL", {"windows-1252"}},
        {"JØRGEN NØRREGAARD", {"windows-1252"}, "cs_CZ"},
        {"CORAÇÃO", {"windows-1252"}},
        {"ПРИВЕТ ИЗ МОСКВЫ", {"windows-1251"}},
    };
    for (const auto &c : cases) {
        for (const QByteArray &encoding : c.encodings) {
            // Needs a Qt that has a converter for the name, as ICU provides. Most of these
            // encodings are not built into Qt itself.
            const QByteArray bytes = QStringEncoder(encoding.constData())(QString(c.text));
            // Qt reads the char pointer as UTF-8, so this compares characters and not the encoded
            // bytes.
            EXPECT_EQ(textOfUnknownEncoding(bytes, QLocale(c.desktop)), c.text) << encoding.toStdString();
        }
    }
}

TEST(UnknownEncoding, OfFileNamesIsThatOfDos)
{
    const struct {
        // The desktop must not outweigh the name: "mañana" is found on a Polish one. A single
        // letter such as "Я" says little by itself and comes with a matching desktop.
        const char *name, *encoding, *desktop = "en_US";
    } cases[] = {{"Übung für Größe.doc", "IBM850"}, {"ÉTÉ/à la plage.jpg", "IBM850"},
        {"mañana.jpg", "IBM850", "pl_PL"}, {"Zdjęcia z wakacji/Łódź.jpg", "IBM852"}, {"Łódź.txt", "IBM852"},
        {"Kraków i Poznań.jpg", "IBM852"}, {"Мама и папа.png", "IBM866"}, {"Я.txt", "IBM866", "ru_RU"},
        {"写真.jpg", "Shift_JIS"}, {"テスト.txt", "Shift_JIS"}, {"照片.jpg", "GB18030"},
        {"新資料夾.txt", "Big5"}, {"사진.jpg", "windows-949"}};
    for (const auto &[name, encoding, desktop] : cases) {
        const QByteArray stored = QStringEncoder(encoding)(QString(name));
        // The names contain slashes and ASCII extensions, which have to come through unchanged
        // beside the decoded letters.
        EXPECT_EQ(nameFromDos(stored, QLocale(desktop)), name);
    }
}

TEST(UnknownEncoding, LeavesOutACharacterThatIsCutOff)
{
    const QString text = "祖母の手紙";
    for (const char *encoding : {"UTF-8", "Shift_JIS", "EUC-JP"}) {
        const QByteArray bytes = QStringEncoder(encoding)(text);
        // One byte less leaves 14 of 15 bytes in UTF-8 and 9 of 10 in the other two, so the last
        // character is torn. With true as the last argument its remains are left out, and they
        // neither show up as a wrong sign nor speak against the right encoding.
        EXPECT_EQ(textOfUnknownEncoding(bytes.chopped(1), QLocale("ja_JP"), true), text.chopped(1))
            << encoding;
    }
}
