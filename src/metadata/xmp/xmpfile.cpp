#include "metadata/xmp/xmpfile.h"

#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "metadata/tags/phototags.h"
#include "metadata/xmp/xmppacket.h"

#include <exempi/xmp.h>

XmpFile::XmpFile(const QString &path)
    : m_path(path)
{
    // The toolkit opens anything, and would block on a named pipe.
    int file;
    if (!XmpMeta::initialize() || feOpenExistingFilePath(path, &file, false) != 0)
        return;
    feCloseFile(file);
    int options = XMP_OPEN_READ;
    const quint32 kinds = fileKinds(path);
    // If the toolkit doesn't recognize the structure of a file, it searches the whole file, which takes
    // minutes for a long video.
    if (kinds & FileKind::Movie)
        options |= XMP_OPEN_LIMITSCANNING;
    // The toolkit's default method for EPS files fails if they have Mac line breaks.
    if (kinds & FileKind::Eps)
        options |= XMP_OPEN_USEPACKETSCANNING;
    m_file = xmp_files_open_new(fileSystemPath(path), XmpOpenFileOptions(options));
}

XmpFile::~XmpFile()
{
    if (isOpen())
        xmp_files_close(m_file, XMP_CLOSE_NOOPTION);
    if (m_file)
        xmp_files_free(m_file);
}

// The toolkit rejects raw files of some makers because of their names, and this is the only way to find out.
bool XmpFile::isOpen() const
{
    return m_file && xmp_files_get_file_info(m_file, nullptr, nullptr, nullptr, nullptr);
}

std::optional<QByteArray> XmpFile::packet() const
{
    const std::unique_ptr<_XmpString, decltype(&xmp_string_free)> text(xmp_string_new(), xmp_string_free);
    XmpPacketInfo packet = {};
    // The call always succeeds. If there is no XMP, the length is -1.
    if (!xmp_files_get_xmp_xmpstring(m_file, text.get(), &packet) || packet.length <= 0)
        return {};
    return QByteArray(xmp_string_cstr(text.get()), qsizetype(xmp_string_len(text.get())));
}

bool XmpFile::readAll(XmpMeta *meta, const QByteArray &packet) const
{
    // The toolkit prefers the title and names outside the packet, but edits don't change those.
    if (m_path.endsWith(".avi", Qt::CaseInsensitive) && !packet.isEmpty())
        return meta->parse(withoutBytesAroundPacket(packet)) == 0;
    if (!xmp_files_get_xmp(m_file, meta->m_meta.get()))
        return false;
    XmpMeta own;
    if (toolkitLosesLetters(packet) && own.parse(withoutBytesAroundPacket(packet)) == 0)
        meta->takeLostLetters(own);
    return true;
}

// The toolkit rejects raw files of some makers, and doesn't find the XMP that ImageMagick writes into PNG
// files.
QByteArray XmpFile::hiddenPacket() const
{
    const bool mayHaveOne = isOpen() ? fileKinds(m_path) & FileKind::Png : miIsRAWSuffix(m_path);
    return mayHaveOne ? readPhotoTags(m_path).xmpPacket : QByteArray();
}

int XmpFile::read(XmpMeta *meta, QByteArray *packet)
{
    const std::optional<QByteArray> found = isOpen() ? this->packet() : std::nullopt;
    const QByteArray bytes = found ? *found : hiddenPacket();
    const QByteArrayView own = withoutBytesAroundPacket(bytes);
    if (packet)
        *packet = own.toByteArray();
    if (!found)
        return own.isEmpty() ? int(Result::Missing) : meta->parse(own);
    if (readAll(meta, bytes))
        return 0;
    // The toolkit fails if a WebP file has other damaged metadata, or if a GIF file has bytes after the
    // packet.
    const int error = lastToolkitError();
    return meta->parse(own) == 0 && !own.isEmpty() ? 0 : error;
}

bool XmpFile::readForWriting(XmpMeta *meta)
{
    return isOpen() && readAll(meta, packet().value_or(QByteArray()));
}
