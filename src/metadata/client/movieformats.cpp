#include "metadata/client/movieformats.h"

#include "catalog/media/mediainfo.h"

static constexpr MovieFormat movieFormats[] = {
    {".mov", MovieFormat::QuickTime, MediaType::QuickTime},
    {".mp4", MovieFormat::QuickTime, MediaType::QuickTime},
    {".m4v", MovieFormat::QuickTime, MediaType::QuickTime},
    {".qt", MovieFormat::QuickTime, MediaType::QuickTime},
    {".mpg", MovieFormat::QuickTime, MediaType::Mpeg},
    {".mpeg", MovieFormat::QuickTime, MediaType::Mpeg},
    {".dv", MovieFormat::QuickTime, MediaType::Dv},
    {".flv", MovieFormat::Container, MediaType::Flv},
    {".avi", MovieFormat::Container, MediaType::Avi},
    {".divx", MovieFormat::Container, MediaType::Avi},
    {".mxf", MovieFormat::Container, MediaType::Mpeg},
    {".webm", MovieFormat::Container, MediaType::WebM},
    {".insv", MovieFormat::Container, MediaType::Mpeg},
    {".m2v", MovieFormat::Container, MediaType::Mpeg},
    {".mpv", MovieFormat::Container, MediaType::Mpeg},
    {".vob", MovieFormat::Container, MediaType::Mpeg},
    {".m2ts", MovieFormat::Container, MediaType::Mpeg},
    {".mts", MovieFormat::Container, MediaType::Mpeg},
    {".ts", MovieFormat::Container, MediaType::Mpeg},
    {".mkv", MovieFormat::Container, MediaType::Matroska},
    {".wmv", MovieFormat::Container, MediaType::Wmv},
    {".3gp", MovieFormat::Container, MediaType::Mobile3gp},
    {".3g2", MovieFormat::Container, MediaType::Mobile3gp},
    {".360", MovieFormat::Container, MediaType::QuickTime},
    {".cine", MovieFormat::Container, MediaType::Mpeg},
    {".lrv", MovieFormat::Container, MediaType::Mpeg},
    {".r3d", MovieFormat::Red, MediaType::Red, "RED or NEV Metadata:"},
    {".braw", MovieFormat::BlackmagicRaw, MediaType::BlackmagicRaw, "BRAW Meta Data:"},
    {".crm", MovieFormat::ExifTool, MediaType::CanonCrm, "CRM Meta Data:"},
    {".nev", MovieFormat::ExifTool, MediaType::Nev, "NEV Meta Data:"},
};

std::span<const MovieFormat> allMovieFormats()
{
    return movieFormats;
}

const MovieFormat &movieFormatOf(const QString &name)
{
    for (const MovieFormat &format : movieFormats) {
        if (name.endsWith(QLatin1String(format.suffix), Qt::CaseInsensitive))
            return format;
    }
    return movieFormats[0];
}
