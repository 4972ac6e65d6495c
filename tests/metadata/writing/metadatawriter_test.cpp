#include "metadata/writing/metadatawriter.h"

#include "catalog/records/metadatafields.h"
#include "catalog/records/stringtypes.h"
#include "metadata/images/photostage.h"
#include "metadata/tags/exiftool.h"
#include "support/pictures.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// What cataloguing finds in a photo.
struct Catalogued {
    explicit Catalogued(const QString &path)
    {
        cgSimpleParam param;
        param.kind = cgSimpleParam::Photo;
        param.wantMetadata = true;
        cgSimpleResult result;
        trThumbGetPhotoThumbAndMetaData(path, param, &result);
        iptc = iptcFullData::decode(result.compressedIPTCData).value_or(iptcFullData());
        packed = result.compressedIPTCData;
        details = result.itemExtrasFDA;
    }
    QString text(const MetadataField &field) const
    {
        if (field.detail)
            return details.text(*field.detail);
        QString text;
        return iptcGetText(packed, IptcText::Code(field.code), &text) == 0 ? text : QString();
    }

    iptcFullData iptc;
    QByteArray packed;
    ItemDetails details;
};

class MetadataWriterTest : public testing::Test {
protected:
    QString picture(const QString &name, const QStringList &tags = {})
    {
        const QString path = m_folder.filePath(name);
        writeFile(path, savedAs(quarteredPicture(16, 12), qPrintable(QFileInfo(name).suffix())));
        if (!tags.isEmpty())
            setTags(path, tags);
        return path;
    }
    QStringList files() const { return QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden); }

    QTemporaryDir m_folder;
};

bool isPlainText(const MetadataField &field)
{
    using Form = MetadataField::Form;
    return field.form == Form::Text || field.form == Form::LocalizedText || field.form == Form::FirstOfList;
}
}

TEST_F(MetadataWriterTest, PutsEveryTextWhereTheReaderFindsIt)
{
    for (const char *name : {"a.jpg", "b.bmp"}) { // inside, and in a new sidecar
        const QString path = picture(name);
        MetadataChange change, removal;
        for (const MetadataField &field : metadataFields()) {
            if (!isPlainText(field))
                continue;
            change.texts.insert(field.code, QString("%1 日本\n%$@&<").arg(field.code));
            removal.texts.insert(field.code, QString());
        }
        const MetadataWritten written = writeMetadata(path, change);
        ASSERT_EQ(written.error, 0) << name;
        EXPECT_TRUE(written.wroteFile);
        EXPECT_FALSE(writeMetadata(path, change).wroteFile) << "again";
        for (const auto &[code, text] : change.texts.asKeyValueRange())
            EXPECT_EQ(Catalogued(path).text(*metadataField(code)), text) << name << " " << code;

        EXPECT_EQ(writeMetadata(path, removal).error, 0);
        for (const auto &[code, text] : change.texts.asKeyValueRange())
            EXPECT_EQ(Catalogued(path).text(*metadataField(code)), "") << name << " " << code;
    }
    EXPECT_THAT(files(), ElementsAre("a.jpg", "b.bmp", "b.xmp"));
}

TEST_F(MetadataWriterTest, AddsKeywordsToThoseOfTheFile)
{
    const QString path = picture("a.jpg", {"-IPTC:Keywords=old", "-IPTC:Keywords=2020", "-IPTC:City=Rome"});
    const MetadataWritten written =
        writeMetadata(path, {.keywords = {.add = {"new", "Places|Rome"}}, .rating = 4});
    ASSERT_EQ(written.error, 0);
    EXPECT_THAT(*written.keywords, ElementsAre("old", "2020", "new", "Places", "Rome"));
    EXPECT_THAT(*written.hierarchicalKeywords, ElementsAre("Places|Rome"));
    const Catalogued now(path);
    EXPECT_EQ(now.iptc.texts[IptcText::Keywords], "old\r2020\rnew\rPlaces\rRome");
    EXPECT_EQ(now.iptc.hierarchicalKeywords, "Places|Rome");
    EXPECT_EQ(now.iptc.rating, 4);
    EXPECT_EQ(ExifTool::singleton().value(path, "IPTC:Keywords"), "old\n2020\nnew\nPlaces\nRome");

    const MetadataWritten emptied =
        writeMetadata(path, {.keywords = {.remove = {"Places|Rome", "old", "new", "2020"}}});
    EXPECT_TRUE(emptied.keywords->isEmpty() && emptied.hierarchicalKeywords->isEmpty());
    EXPECT_EQ(Catalogued(path).iptc.texts[IptcText::Keywords], "");
    EXPECT_EQ(Catalogued(path).iptc.texts[IptcText::City], "Rome");
}
