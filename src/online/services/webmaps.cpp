#include "online/services/webmaps.h"

#include "core/base/format.h"
#include "core/feedback/alerts.h"
#include "core/feedback/webpage.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/text/namedtexts.h"
#include "online/services/services.texts.h"
#include "platform/desktop/applications.h"

static QString webMapText(char kind, int number)
{
    const QString key = kind + QString::number(number), text = StringFromTable(key, "GPS");
    return text == key ? QString() : text;
}

QStringList webMapTitles()
{
    QStringList titles;
    for (QString title; !(title = webMapText('a', int(titles.size()) + 1)).isEmpty();)
        titles << title;
    return titles;
}

QString webMapAddress(int number, const ExifPosition &position)
{
    const QString form = webMapText('b', number);
    switch (form.count('%')) {
    case 2:
        return formatText(form, {position.latitude, position.longitude});
    case 3: // the first placeholder is for a name
        return formatText(form, {QString(), position.latitude, position.longitude});
    default:
        return {};
    }
}

void openWebMap(int number, const ExifPosition &position)
{
    if (const QString address = webMapAddress(number, position); !address.isEmpty())
        openWebPage(address);
}

// Finds a program for KML files, but ignores those for XML in general, which may just be text editors.
static std::optional<platform::Application> programForKml()
{
    QList<QStringList> editors;
    for (const platform::Application &editor : platform::applicationsFor("view.xml"))
        editors << editor.command;
    std::optional<platform::Application> found;
    for (const platform::Application &program : platform::applicationsFor("view.kml")) {
        if (!editors.contains(program.command) && (!found || program.name.startsWith("Google Earth")))
            found = program;
    }
    return found;
}

void gpsFlyGoogleEarthToLocation(const ExifPosition &position, double azimuth, double tilt, double distance)
{
    static const TemporaryFolder folder(TemporaryFolder::Readers::OtherPrograms);
    const QString path = folder.path() + "/Tavrolind.kml";
    const QString view = formatText("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                    "<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Document><LookAt>"
                                    "<longitude>%f</longitude><latitude>%f</latitude><altitude>0</altitude>"
                                    "<heading>%f</heading><tilt>%f</tilt><range>%f</range>"
                                    "</LookAt></Document></kml>\n",
        {position.longitude, position.latitude, azimuth, tilt == 0 ? 44 : tilt,
            distance == 0 ? 400 : distance});
    const Result error = feSaveFile(path, view.toUtf8());
    const auto program = programForKml();
    if (error || !program || !platform::launch(*program, {path}))
        runAlert({.message = Text::NoProgramForKml(), .information = Text::NoProgramForKmlDetails()});
}
