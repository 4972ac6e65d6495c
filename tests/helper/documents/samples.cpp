#include "helper/documents/samples.h"

#include "core/zipfile.h"

#include <QDir>
#include <QFileInfo>
#include <gtest/gtest.h>

QByteArray pdfWith(const PdfPage &page)
{
    QByteArrayList objects{
        "<< /Type /Catalog /Pages 2 0 R >>",
        "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        "<< /Type /Page /Parent 2 0 R /MediaBox [" + page.mediaBox + "] " + page.entries
            + " /Contents 4 0 R /Resources << /Font << /F 5 0 R >> /XObject << " + page.drawings
            + " >> >> >>",
        "<< /Length " + QByteArray::number(page.content.size()) + " >> stream\n" + page.content
            + "\nendstream",
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
        "<< " + page.info + " >>",
    };
    objects += page.more;
    QByteArray file = "%PDF-1.4\n", positions = "0000000000 65535 f \n";
    int number = 0;
    for (const QByteArray &object : std::as_const(objects)) {
        positions += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    const QByteArray start = QByteArray::number(file.size());
    const QByteArray count = QByteArray::number(number + 1);
    return file + "xref\n0 " + count + "\n" + positions + "trailer << /Size " + count
        + " /Root 1 0 R /Info 6 0 R >>\nstartxref\n" + start + "\n%%EOF\n";
}

QByteArray epsWith(const QByteArray &program)
{
    return "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 100 200 400 300\n%%EndComments\n" + program
        + "\nshowpage\n%%EOF\n";
}

QString SampleFolder::save(const QString &name, const QByteArray &content) const
{
    QDir().mkpath(QFileInfo(path(name)).path());
    QFile file(path(name));
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
    return file.fileName();
}

QString SampleFolder::archive(const QString &name, const QMap<QString, QByteArray> &members) const
{
    const SampleFolder unpacked;
    for (auto member = members.begin(); member != members.end(); ++member)
        unpacked.save("in/" + member.key(), member.value());
    EXPECT_EQ(compressToZIPFile(unpacked.path("in"), path(name), false), 0);
    return path(name);
}
