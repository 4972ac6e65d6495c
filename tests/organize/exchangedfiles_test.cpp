#include "catalogedvolume.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/records/foldernumber.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/folders/folderupdater.h"
#include "cataloging/request/keywordlists.h"
#include "cataloging/timezone.h"
#include "cataloging/update/metadataupdater.h"
#include "core/base/bytes.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "organize/albums/albumsmanager.h"
#include "platform/files/attributes.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDirIterator>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {
// "Update Folder" reads few files and adds nothing outside the folder. It leaves the rest to the next update
// of the whole catalog.
enum class WithFolder { Noticed, LeftToWholeCatalog };

// What people did on the disk between two updates. Before, each file and folder gets a label, a comment and
// an album of its own, except for those called "unmarked". The shell script runs in the volume's top folder.
// `after` lists items with the ones they were before. If one was two items, its album shows the first of
// them. All others must have nothing.
struct Case {
    const char *what;
    QStringList before;
    const char *script;
    std::vector<std::pair<QString, QString>> after;
    const char *zone = "UTC"; // of the computer's clock after a trip
    WithFolder withFolder = WithFolder::Noticed;
    const char *folder = ""; // that is updated first, such as "Day 1/"; by default, the top folder
};

const std::vector<Case> &cases()
{
    static const std::vector<Case> all = {
        {"folders exchanged their names",
            {"Day 1/IMG_1.jpg", "Day 1/IMG_2.jpg", "Day 2/IMG_1.jpg", "Day 1/", "Day 2/"},
            "mv 'Day 1' x; mv 'Day 2' 'Day 1'; mv x 'Day 2'",
            {{"Day 1/", "Day 2/"}, {"Day 1/IMG_1.jpg", "Day 2/IMG_1.jpg"}, {"Day 2/", "Day 1/"},
                {"Day 2/IMG_1.jpg", "Day 1/IMG_1.jpg"}, {"Day 2/IMG_2.jpg", "Day 1/IMG_2.jpg"}}},
        {"folders were renumbered", {"Day 1/", "Day 1/1.jpg", "Day 1/2.jpg", "Day 2/", "Day 2/1.jpg"},
            "mv 'Day 2' 'Day 3'; mv 'Day 1' 'Day 2'",
            {{"Day 2/", "Day 1/"}, {"Day 2/1.jpg", "Day 1/1.jpg"}, {"Day 2/2.jpg", "Day 1/2.jpg"},
                {"Day 3/", "Day 2/"}, {"Day 3/1.jpg", "Day 2/1.jpg"}}},
        {"a photo was copied from a folder that was then renamed", {"a/1.jpg", "a/2.jpg", "b/3.jpg"},
            "copy a/1.jpg b; mv a c",
            {{"c/1.jpg", "a/1.jpg"}, {"b/1.jpg", "a/1.jpg"}, {"c/2.jpg", "a/2.jpg"}, {"b/3.jpg", "b/3.jpg"}}},
        {"folders exchanged their names on a trip",
            {"Day 1/1.jpg", "Day 1/2.jpg", "Day 1/", "Day 2/1.jpg", "Day 2/2.jpg", "Day 2/"},
            "mv 'Day 1' x; mv 'Day 2' 'Day 1'; mv x 'Day 2'",
            {{"Day 1/", "Day 2/"}, {"Day 1/1.jpg", "Day 2/1.jpg"}, {"Day 1/2.jpg", "Day 2/2.jpg"},
                {"Day 2/", "Day 1/"}, {"Day 2/1.jpg", "Day 1/1.jpg"}, {"Day 2/2.jpg", "Day 1/2.jpg"}},
            "America/New_York"},
        {"folders were renumbered, and a text in one was edited",
            {"Day 1/IMG_1.jpg", "Day 1/notes.txt", "Day 2/IMG_1.jpg", "Day 2/notes.txt", "Day 2/"},
            "mv 'Day 2' 'Day 3'; mv 'Day 1' 'Day 2'; echo more >> 'Day 2/notes.txt'",
            {{"Day 3/", "Day 2/"}, {"Day 3/IMG_1.jpg", "Day 2/IMG_1.jpg"},
                {"Day 3/notes.txt", "Day 2/notes.txt"}, {"Day 2/IMG_1.jpg", "Day 1/IMG_1.jpg"},
                {"Day 2/notes.txt", "Day 1/notes.txt"}}},
        {"two folders were renamed, one took the other's name, and a new folder took the free one",
            {"Day 1/1.jpg", "Day 1/2.jpg", "Day 1/3.txt", "Day 2/1.jpg", "Day 2/3.txt", "Trip/3.jpg"},
            "mv 'Day 1' Lake; mv 'Day 2' 'Day 1'; mkdir 'Day 2'; mv Trip/3.jpg 'Day 2'",
            {{"Lake/1.jpg", "Day 1/1.jpg"}, {"Lake/2.jpg", "Day 1/2.jpg"}, {"Lake/3.txt", "Day 1/3.txt"},
                {"Day 1/1.jpg", "Day 2/1.jpg"}, {"Day 1/3.txt", "Day 2/3.txt"},
                {"Day 2/3.jpg", "Trip/3.jpg"}}},
        {"folders exchanged their names, and another one has photos of the same names, sizes and dates",
            {"burst 1/1.jpg", "burst 1/2.jpg", "burst 1/3.jpg", "burst 1/", "burst 2/4.jpg", "burst 2/",
                "burst 3/1.jpg", "burst 3/2.jpg", "burst 3/"},
            "mv 'burst 1' x; mv 'burst 2' 'burst 1'; mv x 'burst 2'",
            {{"burst 1/", "burst 2/"}, {"burst 1/4.jpg", "burst 2/4.jpg"}, {"burst 2/", "burst 1/"},
                {"burst 2/1.jpg", "burst 1/1.jpg"}, {"burst 2/2.jpg", "burst 1/2.jpg"},
                {"burst 2/3.jpg", "burst 1/3.jpg"}, {"burst 3/", "burst 3/"},
                {"burst 3/1.jpg", "burst 3/1.jpg"}, {"burst 3/2.jpg", "burst 3/2.jpg"}}},
        {"folders with photos of a burst exchanged their names, and the photos were rated",
            {"burst 1/1.jpg", "burst 1/2.txt", "burst 1/", "burst 2/1.jpg", "burst 2/3.txt", "burst 2/"},
            "mv 'burst 1' x; mv 'burst 2' 'burst 1'; mv x 'burst 2'; edit -Rating=5 burst*/1.jpg",
            {{"burst 1/", "burst 2/"}, {"burst 1/1.jpg", "burst 2/1.jpg"}, {"burst 1/3.txt", "burst 2/3.txt"},
                {"burst 2/", "burst 1/"}, {"burst 2/1.jpg", "burst 1/1.jpg"},
                {"burst 2/2.txt", "burst 1/2.txt"}}},
        {"photos of the same name exchanged their folders",
            {"a/IMG_1.jpg", "b/IMG_1.jpg", "a/", "b/", "a/2.txt", "b/3.txt"},
            "mv a/IMG_1.jpg x; mv b/IMG_1.jpg a; mv x b/IMG_1.jpg",
            {{"a/", "a/"}, {"b/", "b/"}, {"a/2.txt", "a/2.txt"}, {"b/3.txt", "b/3.txt"},
                {"a/IMG_1.jpg", "b/IMG_1.jpg"}, {"b/IMG_1.jpg", "a/IMG_1.jpg"}}},
        {"a folder was renamed, and a new one got its name", {"Inbox/1.jpg", "Inbox/2.jpg"},
            "mv Inbox Trip; edit -Rating=5 Trip/1.jpg; mkdir Inbox; cp ../new.jpg Inbox/3.jpg",
            {{"Trip/1.jpg", "Inbox/1.jpg"}, {"Trip/2.jpg", "Inbox/2.jpg"}}},
        {"a folder was renamed, and a new one has its name, files of the same names and one more",
            {"Trip/", "Trip/page1.jpg", "Trip/2.jpg", "Trip/3.txt"},
            "mv Trip Lake; mkdir Trip; convert ../new.jpg -strip Trip/page1.jpg; cp ../burst.jpg Trip/2.jpg; "
            "echo new > Trip/3.txt; cp ../letter.pdf Trip",
            {{"Lake/", "Trip/"}, {"Lake/page1.jpg", "Trip/page1.jpg"}, {"Lake/2.jpg", "Trip/2.jpg"},
                {"Lake/3.txt", "Trip/3.txt"}},
            "UTC", WithFolder::LeftToWholeCatalog, "Trip/"},
        {"photos were moved into another day's folder",
            {"Day 1/1.jpg", "Day 1/2.jpg", "Day 1/", "Day 2/3.jpg", "Day 2/"},
            "mv 'Day 1'/* 'Day 2'; cp ../new.jpg 'Day 1'",
            {{"Day 1/", "Day 1/"}, {"Day 2/", "Day 2/"}, {"Day 2/1.jpg", "Day 1/1.jpg"},
                {"Day 2/2.jpg", "Day 1/2.jpg"}, {"Day 2/3.jpg", "Day 2/3.jpg"}}},
        {"a new photo got the name of a renamed one", {"IMG_1.jpg"},
            "mv IMG_1.jpg old.jpg; cp ../new.jpg IMG_1.jpg", {{"old.jpg", "IMG_1.jpg"}}},
        {"the same, and the renamed one was rated", {"IMG_1.jpg"},
            "mv IMG_1.jpg old.jpg; cp ../new.jpg IMG_1.jpg; edit -Rating=5 old.jpg",
            {{"old.jpg", "IMG_1.jpg"}}},
        {"a photo was moved, renamed and rated, and a scan got its old name", {"a/1.jpg", "b/2.txt"},
            "mv a/1.jpg b/Lake.jpg; edit -Rating=5 b/Lake.jpg; convert ../new.jpg -strip a/1.jpg",
            {{"b/Lake.jpg", "a/1.jpg"}, {"b/2.txt", "b/2.txt"}}, "UTC", WithFolder::LeftToWholeCatalog, "a/"},
        {"photos were moved, one of them was rated, and new ones got their old names",
            {"a/1.jpg", "a/2.jpg", "b/3.jpg"},
            "mv a/1.jpg b; mv a/2.jpg b/4.jpg; edit -Rating=5 b/4.jpg; cp ../new.jpg a/1.jpg; cp ../new.jpg "
            "a/2.jpg",
            {{"b/1.jpg", "a/1.jpg"}, {"b/4.jpg", "a/2.jpg"}, {"b/3.jpg", "b/3.jpg"}}, "UTC",
            WithFolder::LeftToWholeCatalog, "b/"},
        {"a photo was moved into a new folder, and a new one got its name", {"Trip/1.jpg", "Trip/2.jpg"},
            "mkdir Best; mv Trip/2.jpg Best; cp ../new.jpg Trip/2.jpg",
            {{"Trip/1.jpg", "Trip/1.jpg"}, {"Best/2.jpg", "Trip/2.jpg"}}},
        {"a photo was moved, and a new one got its name", {"a/1.jpg", "b/2.txt"},
            "mv a/1.jpg b; cp ../new.jpg a/1.jpg", {{"b/1.jpg", "a/1.jpg"}, {"b/2.txt", "b/2.txt"}}, "UTC",
            WithFolder::Noticed, "a/"},
        {"a photo was moved, and the next one got its name", {"a/1.jpg", "a/2.jpg", "b/3.txt"},
            "mv a/1.jpg b; mv a/2.jpg a/1.jpg",
            {{"b/1.jpg", "a/1.jpg"}, {"a/1.jpg", "a/2.jpg"}, {"b/3.txt", "b/3.txt"}}, "UTC",
            WithFolder::Noticed, "b/"},
        {"files were copied, and then the originals were edited", {"1.jpg", "2.jpg", "3.txt", "b/4.jpg"},
            "copy *.* b; edit -Rating=5 1.jpg; exiftool -q -Rating=5 2.jpg; echo more >> 3.txt",
            {{"1.jpg", "1.jpg"}, {"2.jpg", "2.jpg"}, {"2.jpg_original", "2.jpg"}, {"3.txt", "3.txt"},
                {"b/1.jpg", "1.jpg"}, {"b/2.jpg", "2.jpg"}, {"b/3.txt", "3.txt"}, {"b/4.jpg", "b/4.jpg"}},
            "UTC", WithFolder::LeftToWholeCatalog, "b/"},
        {"photos were backed up, and then the originals were rated in place and renamed",
            {"1.jpg", "2.jpg", "page3.jpg", "4.txt"},
            "mkdir b; cp 1.jpg page3.jpg b; copy 2.jpg b; "
            "exiftool -q -overwrite_original_in_place -Rating=5 *.jpg; mv 1.jpg Lake.jpg; mv 2.jpg Sea.jpg; "
            "mv page3.jpg Map.jpg",
            {{"Lake.jpg", "1.jpg"}, {"Sea.jpg", "2.jpg"}, {"b/2.jpg", "2.jpg"}, {"Map.jpg", "page3.jpg"},
                {"4.txt", "4.txt"}}},
        {"one of two equal photos was copied and deleted, and the other one rated in place and renamed",
            {"1.jpg", "copy.jpg"},
            "mkdir Best; copy 1.jpg Best; rm 1.jpg; "
            "exiftool -q -overwrite_original_in_place -Rating=5 copy.jpg; mv copy.jpg Eve.jpg",
            {{"Best/1.jpg", "1.jpg"}, {"Eve.jpg", "copy.jpg"}}},
        {"equal photos were renamed in their folders", {"a/1.jpg", "copy.jpg"},
            "mv a/1.jpg a/Lake.jpg; mv copy.jpg Best.jpg",
            {{"a/Lake.jpg", "a/1.jpg"}, {"Best.jpg", "copy.jpg"}}},
        {"a scan got a title, its copy became a backup, and then the scan was cropped",
            {"page1.jpg", "2.txt"},
            "edit -Title=Lake page1.jpg; mkdir old; copy page1.jpg old; convert page1.jpg -crop 40x30+0+0 "
            "x.jpg; "
            "mv x.jpg page1.jpg",
            {{"page1.jpg", "page1.jpg"}, {"old/page1.jpg", "page1.jpg"}, {"2.txt", "2.txt"}}},
        {"photos exchanged their names and were rated", {"1.jpg", "2.jpg"},
            "mv 1.jpg x; mv 2.jpg 1.jpg; mv x 2.jpg; edit -Rating=5 1.jpg 2.jpg",
            {{"1.jpg", "2.jpg"}, {"2.jpg", "1.jpg"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"the same with pages that have no capture date", {"page1.jpg", "page2.jpg"},
            "mv page1.jpg x; mv page2.jpg page1.jpg; mv x page2.jpg; edit -Rating=5 *.jpg",
            {{"page1.jpg", "page2.jpg"}, {"page2.jpg", "page1.jpg"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"rated pages were renumbered, two of which are blank",
            {"page1.jpg", "page2 blank.jpg", "page3.jpg", "page4 blank.jpg"},
            "edit -Rating=5 *.jpg; mv 'page4 blank.jpg' page5.jpg; mv page3.jpg 'page4 blank.jpg'; "
            "mv 'page2 blank.jpg' page3.jpg; mv page1.jpg 'page2 blank.jpg'",
            {{"page2 blank.jpg", "page1.jpg"}, {"page3.jpg", "page2 blank.jpg"},
                {"page4 blank.jpg", "page3.jpg"}, {"page5.jpg", "page4 blank.jpg"}}},
        {"a photo got the name of one of a burst, which was renamed",
            {"burst 1/1.jpg", "burst 1/2.jpg", "b/1.jpg", "b/3.txt"},
            "mv 'burst 1/1.jpg' 'burst 1/4.jpg'; mv b/1.jpg 'burst 1'",
            {{"burst 1/4.jpg", "burst 1/1.jpg"}, {"burst 1/2.jpg", "burst 1/2.jpg"},
                {"burst 1/1.jpg", "b/1.jpg"}, {"b/3.txt", "b/3.txt"}}},
        {"a rated page was moved and renamed", {"a/page1.jpg", "b/2.txt"},
            "edit -Rating=5 a/page1.jpg; mv a/page1.jpg b/cover.jpg",
            {{"b/cover.jpg", "a/page1.jpg"}, {"b/2.txt", "b/2.txt"}}, "UTC", WithFolder::Noticed, "b/"},
        {"a rated photo replaced another one", {"1.jpg", "2.jpg"}, "edit -Rating=5 1.jpg; mv 1.jpg 2.jpg",
            {{"2.jpg", "1.jpg"}}},
        {"a photo about which nobody wrote anything replaced another one", {"1.jpg", "unmarked.jpg"},
            "mv unmarked.jpg 1.jpg", {}},
        {"the same with texts, which have no capture date", {"1.txt", "unmarked.txt"},
            "mv unmarked.txt 1.txt", {}},
        {"the same with a scan, which was rated", {"1.jpg", "unmarked blank.jpg"},
            "edit -Rating=5 *blank.jpg; mv *blank.jpg 1.jpg", {}},
        {"a new photo got the name of a deleted one", {"IMG_1.jpg", "2.txt"}, "cp ../new.jpg IMG_1.jpg",
            {{"2.txt", "2.txt"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"a photo was copied over another one", {"1.jpg", "2.jpg", "scan.jpg"},
            "cp 1.jpg 2.jpg; cp 1.jpg scan.jpg", {{"1.jpg", "1.jpg"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"a photo was copied over another one of its burst", {"burst1.jpg", "burst2.jpg"},
            "sleep 3; cp -p burst2.jpg burst1.jpg", {{"burst2.jpg", "burst2.jpg"}}, "UTC",
            WithFolder::LeftToWholeCatalog},
        {"a photo that already had a copy was turned and kept its date", {"1.jpg", "copy.jpg"},
            "convert 1.jpg -rotate 90 1.jpg; touch -r copy.jpg 1.jpg",
            {{"1.jpg", "1.jpg"}, {"copy.jpg", "copy.jpg"}}},
        {"a photo of a burst was copied, and the next one was turned and renamed",
            {"burst1.jpg", "burst2.jpg"},
            "sleep 3; cp burst1.jpg 3.jpg; convert burst2.jpg -rotate 90 4.jpg; rm burst2.jpg",
            {{"burst1.jpg", "burst1.jpg"}, {"4.jpg", "burst2.jpg"}}},
        {"a photo was copied without its date, and the original became smaller", {"1.jpg"},
            "mkdir Best; cp 1.jpg Best/Lake.jpg; convert 1.jpg -resize 50% x.jpg; mv x.jpg 1.jpg",
            {{"1.jpg", "1.jpg"}, {"Best/Lake.jpg", "1.jpg"}}},
        {"a photo was turned and its date corrected", {"1.jpg"},
            "convert 1.jpg -rotate 90 1.jpg; edit -AllDates+=0:0:1 1.jpg", {{"1.jpg", "1.jpg"}}},
        {"a photo was retouched", {"IMG_1.jpg"}, "cp ../retouched.jpg IMG_1.jpg",
            {{"IMG_1.jpg", "IMG_1.jpg"}}},
        {"photos were renamed with their sidecars, which had changed",
            {"1.jpg", "1.xmp", "2.jpg", "2.jpg.pp3"},
            "mkdir Best; mv 1.jpg Best/Lake.jpg; mv 1.xmp Best/Lake.xmp; mv 2.jpg 3.jpg; mv 2.jpg.pp3 "
            "3.jpg.pp3; "
            "echo more | tee -a Best/Lake.xmp 3.jpg.pp3",
            {{"Best/Lake.jpg", "1.jpg"}, {"Best/Lake.xmp", "1.xmp"}, {"3.jpg", "2.jpg"},
                {"3.jpg.pp3", "2.jpg.pp3"}}},
        {"the same, and they exchanged their names", {"1.jpg", "1.xmp", "2.jpg", "2.xmp"},
            "for end in jpg xmp; do mv 1.$end x; mv 2.$end 1.$end; mv x 2.$end; done; echo more | tee -a "
            "*.xmp",
            {{"1.jpg", "2.jpg"}, {"1.xmp", "2.xmp"}, {"2.jpg", "1.jpg"}, {"2.xmp", "1.xmp"}}},
        {"photos were renamed with their unchanged sidecars, which have the same size",
            {"1.jpg", "1.xmp", "2.jpg", "2.xmp"},
            "for end in jpg xmp; do mv 1.$end Lake.$end; mv 2.$end Sea.$end; done",
            {{"Lake.jpg", "1.jpg"}, {"Lake.xmp", "1.xmp"}, {"Sea.jpg", "2.jpg"}, {"Sea.xmp", "2.xmp"}}},
        {"an editor kept the original", {"1.jpg", "letter.txt"},
            "exiftool -q -Rating=5 1.jpg; mv letter.txt letter.txt~; echo new > letter.txt",
            {{"1.jpg", "1.jpg"}, {"1.jpg_original", "1.jpg"}, {"letter.txt", "letter.txt"},
                {"letter.txt~", "letter.txt"}}},
        {"a photo of a burst was renamed, and then an editor kept the original", {"burst1.jpg", "burst2.jpg"},
            "mv burst1.jpg Lake.jpg; exiftool -q -Rating=5 Lake.jpg",
            {{"Lake.jpg", "burst1.jpg"}, {"Lake.jpg_original", "burst1.jpg"}, {"burst2.jpg", "burst2.jpg"}}},
        {"the clock of the camera was corrected by the time between two photos", {"1.jpg", "2.jpg", "3.jpg"},
            "edit -AllDates+=0:0:1 *.jpg", {{"1.jpg", "1.jpg"}, {"2.jpg", "2.jpg"}, {"3.jpg", "3.jpg"}}},
        {"photos are named after their dates, and each got the date and name of the next one",
            {"1.jpg", "2.jpg", "3.jpg"},
            "edit -AllDates+=0:0:1 *.jpg; mv 3.jpg 4.jpg; mv 2.jpg 3.jpg; mv 1.jpg 2.jpg",
            {{"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}, {"4.jpg", "3.jpg"}}},
        {"the same, and the files kept their modification dates", {"1.jpg", "2.jpg", "3.jpg"},
            "edit -P -AllDates+=0:0:1 *.jpg; mv 3.jpg 4.jpg; mv 2.jpg 3.jpg; mv 1.jpg 2.jpg",
            {{"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}, {"4.jpg", "3.jpg"}}},
        {"a photo without a capture date was rated as its copy had been before the last update",
            {"scan.jpg", "scan rated.jpg"}, "echo 5 >> scan.jpg; touch -r 'scan rated.jpg' scan.jpg",
            {{"scan.jpg", "scan.jpg"}, {"scan rated.jpg", "scan rated.jpg"}}},
        {"the same with songs", {"song1.mp3", "song1 rated.mp3"},
            "echo 5 >> song1.mp3; touch -r 'song1 rated.mp3' song1.mp3",
            {{"song1.mp3", "song1.mp3"}, {"song1 rated.mp3", "song1 rated.mp3"}}},
        {"a song was copied over another one with the same cover", {"song1.mp3", "song2 rated.mp3"},
            "copy 'song2 rated.mp3' song1.mp3", {{"song2 rated.mp3", "song2 rated.mp3"}}, "UTC",
            WithFolder::LeftToWholeCatalog},
        {"songs of the same length got the same title and new names", {"song1.mp3", "song2.mp3", "song3.mp3"},
            "retitle song1 Live; retitle song2 Live; retitle song3 Live; "
            "mv song1.mp3 3.mp3; mv song2.mp3 1.mp3; mv song3.mp3 2.mp3",
            {{"3.mp3", "song1.mp3"}, {"1.mp3", "song2.mp3"}, {"2.mp3", "song3.mp3"}}},
        {"songs had each other's titles, and people corrected those and the names",
            {"song1.mp3", "song2.mp3"},
            "retitle song1 song2; retitle song2 song1; mv song1.mp3 x; mv song2.mp3 song1.mp3; mv x "
            "song2.mp3",
            {{"song2.mp3", "song1.mp3"}, {"song1.mp3", "song2.mp3"}}},
        {"files were renamed, and new ones got their old names", {"page1.jpg", "3.txt", "letter.pdf"},
            "mv page1.jpg Map.jpg; mv 3.txt ideas.txt; mv letter.pdf 'To Bob.pdf'; "
            "convert ../new.jpg -strip page1.jpg; echo new > 3.txt; cp ../letter.pdf .",
            {{"Map.jpg", "page1.jpg"}, {"ideas.txt", "3.txt"}, {"To Bob.pdf", "letter.pdf"}}},
        {"the same names, but some old files are called like backups of edited ones",
            {"page1.jpg", "page2.jpg", "3.txt", "Letters/4.txt"},
            "mkdir old; mv page1.jpg old; mv page2.jpg 'Backup of page2.jpg'; mv 3.txt 'Letters/3 old.txt'; "
            "convert ../new.jpg -strip page1.jpg; convert Backup* -rotate 90 page2.jpg; echo new > 3.txt",
            {{"old/page1.jpg", "page1.jpg"}, {"page2.jpg", "page2.jpg"}, {"Backup of page2.jpg", "page2.jpg"},
                {"3.txt", "3.txt"}, {"Letters/3 old.txt", "3.txt"}, {"Letters/4.txt", "Letters/4.txt"}}},
        {"a page was copied, and an edited one replaced the original", {"page1.jpg"},
            "copy page1.jpg Map.jpg; convert page1.jpg -rotate 90 x.jpg; mv x.jpg page1.jpg",
            {{"page1.jpg", "page1.jpg"}, {"Map.jpg", "page1.jpg"}}},
        {"scans and documents got titles and new names, and two have the same cover",
            {"page1.png", "page2.png", "letter.pdf", "report4.pdf", "report5.pdf"},
            "edit -Title=Lake *.png *.pdf; mv page1.png Map.png; mv page2.png page1.png; "
            "mv letter.pdf 'To Bob.pdf'; mv report4.pdf x; mv report5.pdf report4.pdf; mv x report5.pdf",
            {{"Map.png", "page1.png"}, {"page1.png", "page2.png"}, {"To Bob.pdf", "letter.pdf"},
                {"report4.pdf", "report5.pdf"}, {"report5.pdf", "report4.pdf"}}},
        {"a document was deleted, and a new one with the same cover got a title", {"report1.pdf", "2.txt"},
            "rm report1.pdf; cp ../report.pdf .; edit -Title=Lake report.pdf", {{"2.txt", "2.txt"}}},
        {"a film got a title and a new name, and the next one of the series replaced another one",
            {"film1.mp4", "film2.mp4", "film3.mp4"},
            "edit -Title=Lake film1.mp4; mv film1.mp4 Lake.mp4; rm film2.mp4; cp ../film.mp4 film4.mp4",
            {{"Lake.mp4", "film1.mp4"}, {"film3.mp4", "film3.mp4"}}},
        {"capture dates were corrected, photos were named after them, and the originals were kept",
            {"1.jpg", "2.jpg"},
            "for i in 1 2; do mv $i.jpg ${i}_original.jpg; "
            "exiftool -q -AllDates+=1:0 -o \"11.00.0$i.jpg\" ${i}_original.jpg; done",
            {{"11.00.01.jpg", "1.jpg"}, {"1_original.jpg", "1.jpg"}, {"11.00.02.jpg", "2.jpg"},
                {"2_original.jpg", "2.jpg"}}},
        {"the same, and each got the date and name of the next one", {"1.jpg", "2.jpg", "3.jpg"},
            "exiftool -q -AllDates+=0:0:1 *.jpg; mv 3.jpg 4.jpg; mv 2.jpg 3.jpg; mv 1.jpg 2.jpg",
            {{"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}, {"4.jpg", "3.jpg"}, {"1.jpg_original", "1.jpg"},
                {"2.jpg_original", "2.jpg"}, {"3.jpg_original", "3.jpg"}}},
        {"photos of a burst were renamed", {"burst1.jpg", "burst2.jpg", "burst3.jpg"},
            "mv burst1.jpg c.jpg; mv burst2.jpg a.jpg; mv burst3.jpg b.jpg",
            {{"a.jpg", "burst2.jpg"}, {"b.jpg", "burst3.jpg"}, {"c.jpg", "burst1.jpg"}}},
        {"the same with thumbnails of the same size", {"burst checks.jpg", "burst checks negative.jpg"},
            "mv 'burst checks.jpg' 2.jpg; mv 'burst checks negative.jpg' 1.jpg",
            {{"2.jpg", "burst checks.jpg"}, {"1.jpg", "burst checks negative.jpg"}}},
        {"the same, and they were rated", {"burst checks.jpg", "burst checks negative.jpg"},
            "edit -Rating=5 *.jpg; mv 'burst checks.jpg' 2.jpg; mv 'burst checks negative.jpg' 1.jpg",
            {{"2.jpg", "burst checks.jpg"}, {"1.jpg", "burst checks negative.jpg"}}},
        {"the next photo of a burst got the name of a renamed one and was turned",
            {"burst1.jpg", "burst2.jpg"},
            "mv burst2.jpg burst3.jpg; mv burst1.jpg burst2.jpg; convert burst2.jpg -rotate 90 burst2.jpg",
            {{"burst2.jpg", "burst1.jpg"}, {"burst3.jpg", "burst2.jpg"}}},
        {"a photo replaced another one of its burst", {"burst1.jpg", "burst2.jpg"},
            "sleep 3; mv burst2.jpg burst1.jpg", {{"burst1.jpg", "burst2.jpg"}}},
        {"a photo of a burst was copied and rated, and the next one was deleted",
            {"burst1.jpg", "burst2.jpg"}, "copy burst1.jpg 3.jpg; edit -Rating=5 burst1.jpg; rm burst2.jpg",
            {{"burst1.jpg", "burst1.jpg"}, {"3.jpg", "burst1.jpg"}}},
        {"a photo was rated and replaced another one in a renamed folder",
            {"a/1.jpg", "a/4.txt", "unmarked/2.jpg", "unmarked/3.txt"},
            "edit -Rating=5 a/1.jpg; mv a/1.jpg unmarked/2.jpg; mv unmarked c",
            {{"c/2.jpg", "a/1.jpg"}, {"a/4.txt", "a/4.txt"}}, "UTC", WithFolder::LeftToWholeCatalog, "a/"},
        {"photos of a burst were renumbered on a trip", {"burst1.jpg", "burst2.jpg", "burst3.jpg"},
            "sleep 3; rm burst1.jpg; mv burst2.jpg burst1.jpg; mv burst3.jpg burst2.jpg",
            {{"burst1.jpg", "burst2.jpg"}, {"burst2.jpg", "burst3.jpg"}}, "America/New_York"},
        {"a rated photo exchanged its name with another one, and exiftool kept the original",
            {"1.jpg", "2.jpg"}, "exiftool -q -Rating=5 1.jpg; mv 1.jpg x; mv 2.jpg 1.jpg; mv x 2.jpg",
            {{"2.jpg", "1.jpg"}, {"1.jpg", "2.jpg"}, {"1.jpg_original", "1.jpg"}}},
        {"another photo replaced a rated one, and exiftool kept the original", {"1.jpg", "2.jpg"},
            "exiftool -q -Rating=5 1.jpg; mv 2.jpg 1.jpg", {{"1.jpg", "2.jpg"}, {"1.jpg_original", "1.jpg"}}},
        {"a page got a name like that of a backup, and a lookalike was rated",
            {"page1 blank.jpg", "page2 blank.jpg"},
            "mv 'page1 blank.jpg' 'Map old.jpg'; edit -Rating=5 'page2 blank.jpg'",
            {{"Map old.jpg", "page1 blank.jpg"}, {"page2 blank.jpg", "page2 blank.jpg"}}},
        {"a page was rated, and the original that exiftool kept got another name", {"page1.jpg"},
            "exiftool -q -Rating=5 page1.jpg; mv page1.jpg_original Map.jpg_original",
            {{"page1.jpg", "page1.jpg"}, {"Map.jpg_original", "page1.jpg"}}},
        {"a photo was rated and renamed, and exiftool kept the original", {"1.jpg"},
            "exiftool -q -Rating=5 1.jpg; mv 1.jpg Lake.jpg",
            {{"Lake.jpg", "1.jpg"}, {"1.jpg_original", "1.jpg"}}},
        {"the same, and its extension became shorter", {"1.jpeg"},
            "exiftool -q -Rating=5 1.jpeg; mv 1.jpeg 1.jpg",
            {{"1.jpg", "1.jpeg"}, {"1.jpeg_original", "1.jpeg"}}},
        {"the same for a photo of a burst, and another one was turned", {"burst1.jpg", "burst2.jpg"},
            "convert burst1.jpg -rotate 90 burst1.jpg; exiftool -q -Rating=5 burst2.jpg",
            {{"burst1.jpg", "burst1.jpg"}, {"burst2.jpg", "burst2.jpg"},
                {"burst2.jpg_original", "burst2.jpg"}}},
        {"a photo was renamed before and after it was rated, and exiftool kept the original", {"1.jpg"},
            "mv 1.jpg 2.jpg; exiftool -q -Rating=5 2.jpg; mv 2.jpg 3.jpg",
            {{"3.jpg", "1.jpg"}, {"2.jpg_original", "1.jpg"}}},
        {"a photo was copied and renamed, and exiftool kept the original of the copy", {"1.jpg"},
            "copy 1.jpg 2.jpg; mv 1.jpg 3.jpg; exiftool -q -Rating=5 2.jpg", {{"3.jpg", "1.jpg"}}},
        {"photos of a burst were edited, and one of them got a thumbnail as large as that of the other",
            {"burst checks.jpg", "burst2.jpg"},
            "convert 'burst checks.jpg' -rotate 90 'burst checks.jpg'; cp ../negative.jpg burst2.jpg",
            {{"burst checks.jpg", "burst checks.jpg"}, {"burst2.jpg", "burst2.jpg"}}},
        {"a photo of a burst was turned and renamed, and the next one has a thumbnail of the same size",
            {"burst checks.jpg", "burst checks negative.jpg"},
            "convert 'burst checks.jpg' -rotate 90 3.jpg; rm 'burst checks.jpg'",
            {{"3.jpg", "burst checks.jpg"}, {"burst checks negative.jpg", "burst checks negative.jpg"}}},
        {"a photo of a burst was moved, and exiftool kept another one of that name",
            {"burst 1/1.jpg", "burst 2/1.jpg"}, "exiftool -q -Rating=5 'burst 1/1.jpg'; mv 'burst 2/1.jpg' .",
            {{"burst 1/1.jpg", "burst 1/1.jpg"}, {"burst 1/1.jpg_original", "burst 1/1.jpg"},
                {"1.jpg", "burst 2/1.jpg"}}},
        {"the same, but its folder was renamed, and it was rated in place",
            {"burst 1/1.jpg", "burst 2/1.jpg"},
            "mv 'burst 1' 3; exiftool -q -Rating=5 -overwrite_original_in_place 3/1.jpg; "
            "exiftool -q -Rating=5 'burst 2/1.jpg'",
            {{"3/1.jpg", "burst 1/1.jpg"}, {"burst 2/1.jpg", "burst 2/1.jpg"},
                {"burst 2/1.jpg_original", "burst 2/1.jpg"}}},
        {"a photo replaced a rated one, and another folder has one of the same name, size and date",
            {"burst 2/1.jpg", "burst 1/1.jpg", "burst 1/2.txt", "3.jpg"},
            "exiftool -q -Rating=5 'burst 1/1.jpg'; mv 3.jpg 'burst 1/1.jpg'",
            {{"burst 2/1.jpg", "burst 2/1.jpg"}, {"burst 1/1.jpg", "3.jpg"},
                {"burst 1/2.txt", "burst 1/2.txt"}, {"burst 1/1.jpg_original", "burst 1/1.jpg"}}},
        {"a photo of a burst was copied and changed a lot, and another one was deleted",
            {"burst 1/1.jpg", "burst 1/2.jpg"},
            "mkdir copies; cp -p 'burst 1/1.jpg' copies/3.jpg; rm 'burst 1/2.jpg'; "
            "mogrify -negate 'burst 1/1.jpg'",
            {{"burst 1/1.jpg", "burst 1/1.jpg"}, {"copies/3.jpg", "burst 1/1.jpg"}}},
        {"a photo took the name of another one, whose original exiftool had kept",
            {"burst 1/1.jpg", "burst 1/2.jpg"},
            "exiftool -q -Rating=5 'burst 1/2.jpg'; mv 'burst 1/1.jpg' 'burst 1/2.jpg'",
            {{"burst 1/2.jpg", "burst 1/1.jpg"}, {"burst 1/2.jpg_original", "burst 1/2.jpg"}}},
        {"a photo of a burst was moved and rated, and exiftool kept the original of another one",
            {"burst 1/1.jpg", "burst 2/2.jpg"},
            "exiftool -q -Rating=5 'burst 1/1.jpg'; mv 'burst 2/2.jpg' 3.jpg; edit -Rating=5 3.jpg",
            {{"burst 1/1.jpg", "burst 1/1.jpg"}, {"burst 1/1.jpg_original", "burst 1/1.jpg"},
                {"3.jpg", "burst 2/2.jpg"}}},
        {"a photo replaced another one of its burst, and exiftool kept the original of a third one elsewhere",
            {"burst 1/1.jpg", "burst 1/2.jpg", "burst 2/3.jpg"},
            "sleep 3; mv 'burst 1/2.jpg' 'burst 1/1.jpg'; exiftool -q -Rating=5 'burst 2/3.jpg'",
            {{"burst 1/1.jpg", "burst 1/2.jpg"}, {"burst 2/3.jpg", "burst 2/3.jpg"},
                {"burst 2/3.jpg_original", "burst 2/3.jpg"}},
            "UTC", WithFolder::LeftToWholeCatalog, "burst 1/"},
        {"a photo of a burst got the name of a moved one and was rated, and exiftool kept the original",
            {"burst 1/1.jpg", "burst 2/1.jpg"},
            "mv 'burst 1/1.jpg' 'burst 2/3.jpg'; mv 'burst 2/1.jpg' 'burst 1'; "
            "exiftool -q -Rating=5 'burst 1/1.jpg'",
            {{"burst 2/3.jpg", "burst 1/1.jpg"}, {"burst 1/1.jpg", "burst 2/1.jpg"},
                {"burst 1/1.jpg_original", "burst 2/1.jpg"}}},
        {"a rated photo replaced another one, and exiftool kept the original", {"1.jpg", "2.jpg"},
            "exiftool -q -Rating=5 1.jpg; mv 1.jpg 2.jpg", {{"2.jpg", "1.jpg"}, {"1.jpg_original", "1.jpg"}}},
        {"the same, and the folder with nothing else was moved", {"Scans/1.jpg", "Scans/", "Best/2.txt"},
            "exiftool -q -Rating=5 Scans/1.jpg; mv Scans Best/Lake",
            {{"Best/Lake/", "Scans/"}, {"Best/Lake/1.jpg", "Scans/1.jpg"},
                {"Best/Lake/1.jpg_original", "Scans/1.jpg"}, {"Best/2.txt", "Best/2.txt"}}},
        {"all photos were copied to another folder and then rated", {"Trip/", "Trip/1.jpg", "Trip/2.jpg"},
            "copy Trip Originals; edit -Rating=5 Trip/*",
            {{"Trip/", "Trip/"}, {"Trip/1.jpg", "Trip/1.jpg"}, {"Trip/2.jpg", "Trip/2.jpg"},
                {"Originals/1.jpg", "Trip/1.jpg"}, {"Originals/2.jpg", "Trip/2.jpg"}}},
        {"files were copied to another folder and then renamed", {"1.txt", "page2.jpg", "3.jpg"},
            "mkdir Copies; copy *.* Copies; mv 1.txt Lake.txt; mv page2.jpg Map.jpg; mv 3.jpg Sea.jpg",
            {{"Lake.txt", "1.txt"}, {"Copies/1.txt", "1.txt"}, {"Map.jpg", "page2.jpg"},
                {"Copies/page2.jpg", "page2.jpg"}, {"Sea.jpg", "3.jpg"}, {"Copies/3.jpg", "3.jpg"}}},
        {"a folder was restored from a backup under a new name, and the old one was deleted",
            {"Trip/", "Trip/1.jpg", "Trip/2.txt", "Trip/3.txt", "4.txt"},
            "mkdir Best; copy Trip Best/Lake; rm -r Trip",
            {{"Best/Lake/", "Trip/"}, {"Best/Lake/1.jpg", "Trip/1.jpg"}, {"Best/Lake/2.txt", "Trip/2.txt"},
                {"Best/Lake/3.txt", "Trip/3.txt"}, {"4.txt", "4.txt"}}},
        {"the same, but most of its files are gone",
            {"Trip/", "Trip/1.jpg", "Trip/2.txt", "Trip/3.txt", "4.txt"},
            "copy Trip Lake; rm -r Trip; rm Lake/2.txt Lake/3.txt; echo new > Lake/5.txt",
            {{"Lake/1.jpg", "Trip/1.jpg"}, {"4.txt", "4.txt"}}},
        {"files of the same size and date got longer names",
            {"1.txt", "same 1.adf", "same 2.adf", "same 21.adf"},
            "for disk in same*; do mv \"$disk\" \"Amiga $disk\"; done",
            {{"1.txt", "1.txt"}, {"Amiga same 1.adf", "same 1.adf"}, {"Amiga same 2.adf", "same 2.adf"},
                {"Amiga same 21.adf", "same 21.adf"}}},
        {"scans of the same size and date were renumbered, and a new one got the free name",
            {"page1.bmp", "page2.bmp", "page3.bmp"},
            "for i in 3 2 1; do mv page$i.bmp page$((i + 1)).bmp; done; "
            "convert page2.bmp -negate BMP3:page1.bmp; touch -r page2.bmp page1.bmp",
            {{"page2.bmp", "page1.bmp"}, {"page3.bmp", "page2.bmp"}, {"page4.bmp", "page3.bmp"}}},
        {"the same with texts that are all alike", {"same 1.txt", "same 2.txt", "same 3.txt"},
            "for i in 3 2 1; do mv \"same $i.txt\" \"same $((i + 1)).txt\"; done",
            {{"same 2.txt", "same 1.txt"}, {"same 3.txt", "same 2.txt"}, {"same 4.txt", "same 3.txt"}}},
        {"one of them was deleted, and another one got its name", {"same 1.txt", "same 2.txt"},
            "mv 'same 2.txt' 'same 1.txt'", {{"same 1.txt", "same 2.txt"}}},
        {"they exchanged their names", {"same 1.txt", "same 2.txt", "page1.bmp", "page2.bmp"},
            "for end in 1.txt 2.txt; do mv \"same $end\" $end; done; mv 1.txt 'same 2.txt'; mv 2.txt 'same "
            "1.txt'; mv page1.bmp x; mv page2.bmp page1.bmp; mv x page2.bmp",
            {{"same 1.txt", "same 2.txt"}, {"same 2.txt", "same 1.txt"}, {"page1.bmp", "page2.bmp"},
                {"page2.bmp", "page1.bmp"}}},
        {"they were restored from a backup", {"same 1.txt", "same 2.txt", "page1.bmp", "page2.bmp"},
            "mkdir ../backup; copy * ../backup; rm *; copy ../backup/page2.bmp ../backup/* .",
            {{"same 1.txt", "same 1.txt"}, {"same 2.txt", "same 2.txt"}, {"page1.bmp", "page1.bmp"},
                {"page2.bmp", "page2.bmp"}}},
        {"a scan was turned and kept its size and date, in place or with a new file",
            {"page1.bmp", "page2.bmp", "page3.bmp"},
            "for i in 1 2; do convert page$i.bmp -rotate 180 BMP3:$i; touch -r page3.bmp $i; done; "
            "cp -p 1 page1.bmp; rm 1; mv 2 page2.bmp",
            {{"page1.bmp", "page1.bmp"}, {"page2.bmp", "page2.bmp"}, {"page3.bmp", "page3.bmp"}}},
        {"a page was copied with its dates, and another one deleted", {"page1.bmp", "page2.bmp"},
            "cp --preserve=all page1.bmp 3.bmp; rm page2.bmp", {{"page1.bmp", "page1.bmp"}}},
        {"photos were copied", {"Trip/", "Trip/1.jpg", "Trip/2.txt", "3.jpg"},
            "copy Trip Copied; copy 3.jpg Copied; copy 3.jpg 4.jpg",
            {{"Trip/", "Trip/"}, {"Trip/1.jpg", "Trip/1.jpg"}, {"Trip/2.txt", "Trip/2.txt"},
                {"3.jpg", "3.jpg"}, {"Copied/1.jpg", "Trip/1.jpg"}, {"Copied/2.txt", "Trip/2.txt"},
                {"Copied/3.jpg", "3.jpg"}}},
        {"a new photo of a burst took the place of a moved one", {"burst1.jpg", "2.txt"},
            "mkdir Best; mv burst1.jpg Best; cp ../burst.jpg burst1.jpg; touch -r Best/burst1.jpg burst1.jpg",
            {{"Best/burst1.jpg", "burst1.jpg"}, {"2.txt", "2.txt"}}},
        {"the same, and the moved one was rated", {"burst1.jpg", "2.txt"},
            "mkdir Best; mv burst1.jpg Best/Lake.jpg; edit -Rating=5 Best/Lake.jpg; cp ../burst.jpg "
            "burst1.jpg",
            {{"Best/Lake.jpg", "burst1.jpg"}, {"2.txt", "2.txt"}}},
        {"a folder took the name of a deleted one and lost photos",
            {"Day 1/", "Day 1/1.jpg", "Day 2/", "Day 2/2.jpg", "Day 2/3.jpg", "Day 2/4.jpg"},
            "rm -r 'Day 1'; mv 'Day 2' 'Day 1'; rm 'Day 1/4.jpg'",
            {{"Day 1/", "Day 2/"}, {"Day 1/2.jpg", "Day 2/2.jpg"}, {"Day 1/3.jpg", "Day 2/3.jpg"}}},
        {"the only folder was renamed on a trip", {"Scans/", "Scans/1.txt", "Scans/22.txt"},
            "mv Scans Trip; mv Trip/1.txt Trip/3.txt",
            {{"Trip/", "Scans/"}, {"Trip/3.txt", "Scans/1.txt"}, {"Trip/22.txt", "Scans/22.txt"}},
            "Asia/Tokyo"},
        {"files and folders were renamed on a trip",
            {"Scans/", "Scans/1.txt", "2.txt", "3.txt", "burst1.jpg", "burst2.jpg"},
            "mv Scans Trip; mv 2.txt Trip; convert burst2.jpg -rotate 90 4.jpg; rm burst2.jpg",
            {{"Trip/", "Scans/"}, {"Trip/1.txt", "Scans/1.txt"}, {"Trip/2.txt", "2.txt"}, {"3.txt", "3.txt"},
                {"burst1.jpg", "burst1.jpg"}, {"4.jpg", "burst2.jpg"}},
            "Asia/Tokyo"},
    };
    return all;
}

// What people do with letters, bills and scans, which have no capture date.
const std::vector<Case> &paperwork()
{
    static const std::vector<Case> all = {
        {"an invoice was filed away, and the next one was downloaded",
            {"Downloads/invoice.txt", "Bills/4.txt"},
            "mv Downloads/invoice.txt Bills; echo new > Downloads/invoice.txt",
            {{"Bills/invoice.txt", "Downloads/invoice.txt"}, {"Bills/4.txt", "Bills/4.txt"}}},
        {"the same, and only its old folder is updated first", {"Downloads/3.txt", "Bills/4.txt"},
            "mv Downloads/3.txt Bills; echo new > Downloads/3.txt",
            {{"Bills/3.txt", "Downloads/3.txt"}, {"Bills/4.txt", "Bills/4.txt"}}, "UTC", WithFolder::Noticed,
            "Downloads/"},
        {"an invoice was filed away, and the next one was downloaded, as PDFs",
            {"Downloads/invoice.pdf", "Bills/4.txt"},
            "mv Downloads/invoice.pdf Bills; cp ../letter.pdf Downloads/invoice.pdf",
            {{"Bills/invoice.pdf", "Downloads/invoice.pdf"}, {"Bills/4.txt", "Bills/4.txt"}}},
        {"the same with a page", {"page1.jpg", "Bills/4.txt"},
            "mv page1.jpg Bills; convert ../new.jpg -strip page1.jpg",
            {{"Bills/page1.jpg", "page1.jpg"}, {"Bills/4.txt", "Bills/4.txt"}}},
        {"the same with a song", {"song1.mp3", "Bills/4.txt"}, "mv song1.mp3 Bills; cp ../song.mp3 song1.mp3",
            {{"Bills/song1.mp3", "song1.mp3"}, {"Bills/4.txt", "Bills/4.txt"}}},
        {"files got longer names, and new ones their old names", {"page1.jpg", "3.txt", "song1.mp3", "4.pdf"},
            "mv page1.jpg 'page1 tax 2025.jpg'; mv 3.txt '3 Miller.txt'; mv song1.mp3 'song1 Grandma.mp3'; "
            "mv 4.pdf '2025 4.pdf'; "
            "convert ../new.jpg -strip page1.jpg; echo new > 3.txt; cp ../song.mp3 song1.mp3; cp "
            "../letter.pdf 4.pdf",
            {{"page1 tax 2025.jpg", "page1.jpg"}, {"3 Miller.txt", "3.txt"},
                {"song1 Grandma.mp3", "song1.mp3"}, {"2025 4.pdf", "4.pdf"}}},
        {"the same, and the longer names end like those of backups", {"page1.jpg", "3.txt", "4.pdf"},
            "mv page1.jpg 'passport copy.jpg'; mv 3.txt 'Miller old.txt'; mv 4.pdf 'contract "
            "(original).pdf'; "
            "convert ../new.jpg -strip page1.jpg; echo new > 3.txt; cp ../letter.pdf 4.pdf",
            {{"passport copy.jpg", "page1.jpg"}, {"Miller old.txt", "3.txt"},
                {"contract (original).pdf", "4.pdf"}}},
        {"a bill got a longer name, the next one its old name, and the folder a new one",
            {"Bills/3.txt", "Bills/4.txt", "5.txt"},
            "mv Bills/3.txt 'Bills/3 Miller.txt'; echo new > Bills/3.txt; mv Bills 'Bills 2025'",
            {{"Bills 2025/3 Miller.txt", "Bills/3.txt"}, {"Bills 2025/4.txt", "Bills/4.txt"},
                {"5.txt", "5.txt"}}},
        {"the same with a scan", {"Bills/sheet1.jpg", "Bills/4.txt", "5.txt"},
            "mv Bills/sheet1.jpg 'Bills/sheet1 Miller.jpg'; convert ../new.jpg -strip Bills/sheet1.jpg; mv "
            "Bills 'Bills 2025'",
            {{"Bills 2025/sheet1 Miller.jpg", "Bills/sheet1.jpg"}, {"Bills 2025/4.txt", "Bills/4.txt"},
                {"5.txt", "5.txt"}}},
        {"a bill was moved to old ones and renamed, and the next one got its name", {"3.txt", "Old/4.txt"},
            "mv 3.txt 'Old/May.txt'; echo new > 3.txt",
            {{"Old/May.txt", "3.txt"}, {"Old/4.txt", "Old/4.txt"}}},
        {"ten pages came before the first", {"1.txt", "2.txt", "3.txt"},
            "for i in 1 2 3; do mv $i.txt 1$i.txt; done; for i in 1 2 3 4 5 6 7 8 9 10; do echo new $i > "
            "$i.txt; done",
            {{"11.txt", "1.txt"}, {"12.txt", "2.txt"}, {"13.txt", "3.txt"}}},
        {"a letter was saved anew and filed away", {"Letters/3.txt", "Sent/4.txt", "Letters/2.txt"},
            "(cat Letters/3.txt; echo more) > x; rm Letters/3.txt; mv x Sent/3.txt",
            {{"Sent/3.txt", "Letters/3.txt"}, {"Sent/4.txt", "Sent/4.txt"},
                {"Letters/2.txt", "Letters/2.txt"}}},
        {"a scan was cropped and filed away", {"sheet1.jpg", "Sent/4.txt"},
            "convert sheet1.jpg -crop 400x300+0+0 x.jpg; rm sheet1.jpg; mv x.jpg Sent/sheet1.jpg",
            {{"Sent/sheet1.jpg", "sheet1.jpg"}, {"Sent/4.txt", "Sent/4.txt"}}},
        {"a letter was saved anew and filed away, and the next one was begun",
            {"Letters/3.txt", "Sent/4.txt"},
            "(cat Letters/3.txt; echo more) > x; rm Letters/3.txt; mv x Sent/3.txt; echo new > Letters/5.txt",
            {{"Sent/3.txt", "Letters/3.txt"}, {"Sent/4.txt", "Sent/4.txt"}}},
        {"a text was deleted, and an older one with its name came from elsewhere",
            {"a/README.md", "b/4.txt", "a/5.txt"},
            "rm a/README.md; echo other > b/README.md; touch -d '1 hour ago' b/README.md",
            {{"b/4.txt", "b/4.txt"}, {"a/5.txt", "a/5.txt"}}},
        {"a film that can't be read was deleted, and another one with its name is elsewhere",
            {"a/1.mov", "a/3.txt", "b/4.txt"}, "rm a/1.mov; echo new > b/1.mov",
            {{"a/3.txt", "a/3.txt"}, {"b/4.txt", "b/4.txt"}}},
        {"letters were put into an archive, and one of them was then edited", {"3.txt", "4.txt"},
            "zip -q letters.zip *.txt; echo more >> 3.txt", {{"3.txt", "3.txt"}, {"4.txt", "4.txt"}}},
        {"a scan was deleted, and another one with its name is elsewhere", {"page1.jpg", "b/4.txt"},
            "rm page1.jpg; convert ../new.jpg -strip b/page1.jpg", {{"b/4.txt", "b/4.txt"}}},
        {"the first scan was deleted, and the others cropped and renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "for i in 1 2 3; do convert sheet$((i + 1)).jpg -crop 560x420+40+30 +repage x.jpg; mv x.jpg "
            "sheet$i.jpg; done; "
            "rm sheet4.jpg",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}, {"sheet3.jpg", "sheet4.jpg"}}},
        {"the first of some long receipts was deleted, and the others were brightened and renumbered",
            {"receipt1.jpg", "receipt2.jpg", "receipt3.jpg", "receipt4.jpg"},
            "mogrify -brightness-contrast 10x20 receipt*.jpg; "
            "for i in 1 2 3; do mv receipt$((i + 1)).jpg receipt$i.jpg; done",
            {{"receipt1.jpg", "receipt2.jpg"}, {"receipt2.jpg", "receipt3.jpg"},
                {"receipt3.jpg", "receipt4.jpg"}}},
        {"the first of some slips was deleted, and the others were cropped and renumbered",
            {"slip1.jpg", "slip2.jpg", "slip3.jpg", "slip4.jpg"},
            "mogrify -crop 340x1180+20+40 +repage slip*.jpg; "
            "for i in 1 2 3; do mv slip$((i + 1)).jpg slip$i.jpg; done",
            {{"slip1.jpg", "slip2.jpg"}, {"slip2.jpg", "slip3.jpg"}, {"slip3.jpg", "slip4.jpg"}}},
        {"the first sheet was deleted, and the others were cut to a strip and renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "mogrify -crop 640x160+0+100 +repage sheet*.jpg; "
            "for i in 1 2 3; do mv sheet$((i + 1)).jpg sheet$i.jpg; done",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}, {"sheet3.jpg", "sheet4.jpg"}}},
        {"all scans were straightened, one was deleted, and only the last one renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "rm sheet3.jpg; mv sheet4.jpg sheet3.jpg; mogrify -background white -rotate 3 sheet*.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"sheet2.jpg", "sheet2.jpg"}, {"sheet3.jpg", "sheet4.jpg"}}},
        {"the first sheet was deleted, and the others were cropped, made smaller and renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "for i in 1 2 3; do mv sheet$((i + 1)).jpg sheet$i.jpg; done; "
            "mogrify -crop 560x420+40+30 +repage -resize 70% sheet*.jpg",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}, {"sheet3.jpg", "sheet4.jpg"}}},
        {"photos on a flatbed were cropped to a quarter and renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "for i in 1 2 3; do mv sheet$((i + 1)).jpg sheet$i.jpg; done; "
            "mogrify -crop 310x230+20+30 +repage sheet*.jpg",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}, {"sheet3.jpg", "sheet4.jpg"}}},
        {"a page was deleted, the others were straightened, and a new one was scanned",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg"},
            "for i in 1 2; do mv sheet$((i + 1)).jpg sheet$i.jpg; done; "
            "mogrify -background white -rotate 3 sheet*.jpg; convert ../new.jpg -strip sheet3.jpg",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}}},
        {"scans were turned, the last one was deleted, and a new one inserted",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg"},
            "mogrify -rotate 90 sheet*.jpg; mv sheet3.jpg sheet4.jpg; convert ../new.jpg -strip sheet3.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"sheet2.jpg", "sheet2.jpg"}, {"sheet4.jpg", "sheet3.jpg"}}, "UTC",
            WithFolder::LeftToWholeCatalog},
        {"a design was changed to look like another one, which was changed a little",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg"},
            "composite -blend 60 sheet2.jpg sheet1.jpg x.jpg; mv x.jpg sheet1.jpg; "
            "mogrify -brightness-contrast 10x20 sheet2.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"sheet2.jpg", "sheet2.jpg"}, {"sheet3.jpg", "sheet3.jpg"}}},
        {"a page was mirrored, and a similar one was rated and renamed, with a backup",
            {"page1.jpg", "page2.jpg", "3.txt"},
            "convert page1.jpg -flop x.jpg; mv x.jpg page1.jpg; "
            "mv page2.jpg best.jpg; exiftool -q -Rating=5 best.jpg",
            {{"page1.jpg", "page1.jpg"}, {"best.jpg", "page2.jpg"}, {"best.jpg_original", "page2.jpg"},
                {"3.txt", "3.txt"}}},
        {"a page was mirrored, and an old copy of a similar one was renamed", {"page1 copy.jpg", "page2.jpg"},
            "convert page2.jpg -flop x.jpg; mv x.jpg page2.jpg; mv 'page1 copy.jpg' page3.jpg",
            {{"page3.jpg", "page1 copy.jpg"}, {"page2.jpg", "page2.jpg"}}},
        {"a page got a name like that of a backup, and a similar one is new",
            {"1.txt", "Bills/blank.jpg", "page3.jpg"},
            "mv Bills/blank.jpg 'Bills/blank old.jpg'; convert page3.jpg -quality 80 Bills/new.jpg",
            {{"1.txt", "1.txt"}, {"Bills/blank old.jpg", "Bills/blank.jpg"}, {"page3.jpg", "page3.jpg"}}},
        {"a scan was filed away in a new folder and cropped, and the next one got its name",
            {"Bills/sheet1.jpg", "2.txt"},
            "mkdir Bills/May; convert Bills/sheet1.jpg -crop 560x420+40+30 +repage Bills/May/sheet1.jpg; "
            "rm Bills/sheet1.jpg; convert ../new.jpg -strip Bills/sheet1.jpg",
            {{"Bills/May/sheet1.jpg", "Bills/sheet1.jpg"}, {"2.txt", "2.txt"}}},
        {"a scan was copied elsewhere and then made smaller", {"Scans/sheet1.jpg", "Bills/2.txt"},
            "cp Scans/sheet1.jpg Bills/sheet3.jpg; convert Scans/sheet1.jpg -resize 50% x; mv x "
            "Scans/sheet1.jpg",
            {{"Scans/sheet1.jpg", "Scans/sheet1.jpg"}, {"Bills/2.txt", "Bills/2.txt"}}},
        {"a scan was straightened, and a small copy is beside it", {"sheet1.jpg", "2.txt"},
            "convert sheet1.jpg -resize 50% web.jpg; mogrify -background white -rotate 3 sheet1.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"2.txt", "2.txt"}}},
        {"a scan was cropped and filed away, and a small copy stayed", {"Scans/sheet1.jpg", "Bills/2.txt"},
            "convert Scans/sheet1.jpg -crop 560x420+40+30 +repage Bills/sheet1.jpg; "
            "convert Scans/sheet1.jpg -resize 50% web.jpg; rm -r Scans",
            {{"Bills/sheet1.jpg", "Scans/sheet1.jpg"}, {"Bills/2.txt", "Bills/2.txt"}}},
        {"a scan was straightened, and a small copy replaced another one elsewhere",
            {"Scans/sheet1.jpg", "Bills/sheet2.jpg", "3.txt"},
            "convert Scans/sheet1.jpg -resize 50% Bills/sheet2.jpg; "
            "mogrify -background white -rotate 3 Scans/sheet1.jpg",
            {{"Scans/sheet1.jpg", "Scans/sheet1.jpg"}, {"Bills/sheet2.jpg", "Bills/sheet2.jpg"},
                {"3.txt", "3.txt"}}},
        {"a scan was turned and made smaller, and the next one was deleted",
            {"sheet1.jpg", "sheet2.jpg", "3.txt"}, "mogrify -rotate 90 -resize 50% sheet1.jpg; rm sheet2.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"3.txt", "3.txt"}}},
        {"a scan was made smaller, and the others were deleted",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg", "5.txt"},
            "mogrify -resize 50% sheet1.jpg; rm sheet2.jpg sheet3.jpg sheet4.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"5.txt", "5.txt"}}},
        {"the first scan was deleted, and the others made smaller and renumbered",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "sheet4.jpg", "5.txt"},
            "mogrify -resize 45% sheet*.jpg; for i in 1 2 3; do mv sheet$((i + 1)).jpg sheet$i.jpg; done",
            {{"sheet1.jpg", "sheet2.jpg"}, {"sheet2.jpg", "sheet3.jpg"}, {"sheet3.jpg", "sheet4.jpg"},
                {"5.txt", "5.txt"}}},
        {"a page that already had a copy was turned and renamed", {"blank.jpg", "blank copy.jpg"},
            "convert blank.jpg -rotate 90 best.jpg; rm blank.jpg",
            {{"best.jpg", "blank.jpg"}, {"blank copy.jpg", "blank copy.jpg"}}},
        {"scans were brightened, and the only one left was filed away and got the name of another one",
            {"sheet1.jpg", "sheet2.jpg", "Bills/4.txt"},
            "convert sheet2.jpg -brightness-contrast 10x20 Bills/sheet1.jpg; rm *.jpg",
            {{"Bills/sheet1.jpg", "sheet2.jpg"}, {"Bills/4.txt", "Bills/4.txt"}}},
        {"scans were deleted, and one of the next ones looks much like one of them",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg"},
            "composite -blend 60 sheet1.jpg sheet3.jpg sheet4.jpg; convert sheet3.jpg -flop sheet5.jpg; "
            "rm sheet1.jpg sheet2.jpg",
            {{"sheet3.jpg", "sheet3.jpg"}}},
        {"the same, and another one beside the new one was brightened",
            {"Bills/sheet1.jpg", "Notes/sheet2.jpg", "Notes/3.txt"},
            "composite -blend 70 Notes/sheet2.jpg Bills/sheet1.jpg Bills/sheet3.jpg; rm Notes/sheet2.jpg; "
            "convert Bills/sheet1.jpg -brightness-contrast 10x20 x.jpg; mv x.jpg Bills/sheet1.jpg",
            {{"Bills/sheet1.jpg", "Bills/sheet1.jpg"}, {"Notes/3.txt", "Notes/3.txt"}}},
        {"scans from two folders were straightened, renamed and gathered in a new one",
            {"Notes/sheet1.jpg", "Scans/sheet3.jpg", "Notes/2.txt", "Scans/4.txt"},
            "mkdir Bills; convert Notes/sheet1.jpg -background white -rotate 1.5 Bills/first.jpg; "
            "convert Scans/sheet3.jpg -background white -rotate 1.5 Bills/second.jpg; rm */sheet*.jpg",
            {{"Bills/first.jpg", "Notes/sheet1.jpg"}, {"Bills/second.jpg", "Scans/sheet3.jpg"},
                {"Notes/2.txt", "Notes/2.txt"}, {"Scans/4.txt", "Scans/4.txt"}}},
        {"a new page that looks like a deleted one came to a new folder together with a brightened page",
            {"Scans/sheet1.jpg", "Scans/2.txt", "Notes/sheet2.jpg", "Notes/3.txt"},
            "mkdir Bills; composite -blend 70 Scans/sheet1.jpg Notes/sheet2.jpg Bills/sheet4.jpg; "
            "convert Notes/sheet2.jpg -brightness-contrast 10x20 Bills/sheet5.jpg; rm Scans/*.jpg "
            "Notes/*.jpg",
            {{"Bills/sheet5.jpg", "Notes/sheet2.jpg"}, {"Scans/2.txt", "Scans/2.txt"},
                {"Notes/3.txt", "Notes/3.txt"}}},
        {"letters of the same name were saved anew and filed away, so people are asked",
            {"Home/letter.txt", "Home/2.txt", "Work/letter.txt", "Work/4.txt"},
            "mkdir Sent 2025; for i in Home/letter.txt Work/letter.txt; do (cat $i; echo more) > x; rm $i; "
            "[ -e Sent/letter.txt ] && mv x 2025/letter.txt || mv x Sent/letter.txt; done",
            {{"Home/letter.txt", "Home/letter.txt"}, {"Home/2.txt", "Home/2.txt"},
                {"Work/letter.txt", "Work/letter.txt"}, {"Work/4.txt", "Work/4.txt"}},
            "UTC", WithFolder::LeftToWholeCatalog},
        {"a scan became a negative, and a new page of the same form looks much like the old one",
            {"sheet1.jpg", "2.txt"},
            "convert sheet1.jpg -fill gray -draw 'rectangle 50,50 450,400' sheet2.jpg; "
            "convert sheet1.jpg -negate x.jpg; mv x.jpg sheet1.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"2.txt", "2.txt"}}},
        {"a scan was straightened, renamed and filed away, and the next one got its name",
            {"sheet1.jpg", "Notes/2.txt"},
            "mkdir Bills; convert sheet1.jpg -background white -rotate 1.5 Bills/tax.jpg; "
            "convert ../new.jpg -strip sheet1.jpg",
            {{"Notes/2.txt", "Notes/2.txt"}}, "UTC", WithFolder::LeftToWholeCatalog, "Notes/"},
        {"the only scan was straightened and renamed, so people are asked", {"sheet1.jpg", "2.txt"},
            "convert sheet1.jpg -background white -rotate 1.5 tax.jpg; rm sheet1.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"2.txt", "2.txt"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"the same, and it got the name of a deleted one",
            {"sheet1.jpg", "sheet2.jpg", "sheet3.jpg", "Notes/4.txt"},
            "convert sheet3.jpg -background white -rotate 1.5 x.jpg; rm sheet*.jpg; mv x.jpg sheet1.jpg; "
            "echo new > 5.txt",
            {{"sheet3.jpg", "sheet3.jpg"}, {"Notes/4.txt", "Notes/4.txt"}}, "UTC",
            WithFolder::LeftToWholeCatalog, "Notes/"},
        {"the same, and no file has a new name", {"sheet1.jpg", "sheet2.jpg", "3.txt"},
            "convert sheet2.jpg -background white -rotate 1.5 sheet1.jpg; rm sheet2.jpg",
            {{"sheet2.jpg", "sheet2.jpg"}, {"3.txt", "3.txt"}}, "UTC", WithFolder::LeftToWholeCatalog},
        {"the first scan was deleted, the others cropped and renumbered, and a large poster edited elsewhere",
            {"Scans/sheet1.jpg", "Scans/sheet2.jpg", "Scans/sheet3.jpg", "poster.jpg"},
            "for i in 1 2; do convert Scans/sheet$((i + 1)).jpg -crop 560x420+40+30 +repage x.jpg; mv x.jpg "
            "Scans/sheet$i.jpg; done; rm Scans/sheet3.jpg; convert poster.jpg -brightness-contrast 10x20 "
            "x.jpg; mv x.jpg poster.jpg",
            {{"Scans/sheet1.jpg", "Scans/sheet2.jpg"}, {"Scans/sheet2.jpg", "Scans/sheet3.jpg"},
                {"poster.jpg", "poster.jpg"}}},
        {"copies of scans were made for the web, and then the scans were brightened or turned a little",
            {"sheet1.jpg", "sheet2.jpg", "Web/3.txt"},
            "convert sheet1.jpg -quality 60 Web/sheet1.jpg; convert sheet2.jpg -resize 80% Web/sheet2.jpg; "
            "convert sheet1.jpg -brightness-contrast 10x20 x.jpg; mv x.jpg sheet1.jpg; "
            "convert sheet2.jpg -background white -rotate 7 x.jpg; mv x.jpg sheet2.jpg",
            {{"sheet1.jpg", "sheet1.jpg"}, {"sheet2.jpg", "sheet2.jpg"}, {"Web/3.txt", "Web/3.txt"}}},
        {"a different song got the name of an old one", {"song1.mp3", "2.txt"},
            "cp ../song.mp3 x; mv x song1.mp3", {{"2.txt", "2.txt"}}, "UTC", WithFolder::LeftToWholeCatalog},
    };
    return all;
}

// On a disk that doesn't number its folders, nobody could tell which is which.
const std::vector<Case> &casesWithNumberedFolders()
{
    static const std::vector<Case> all = {
        {"a folder was renamed, and a new one has its name and one of its photos",
            {"Trip/", "Trip/1.jpg", "Trip/2.jpg", "Trip/3.txt"},
            "mv Trip Lake; mkdir Trip; mv Lake/1.jpg Trip; echo new > Trip/3.txt",
            {{"Lake/", "Trip/"}, {"Trip/1.jpg", "Trip/1.jpg"}, {"Lake/2.jpg", "Trip/2.jpg"},
                {"Lake/3.txt", "Trip/3.txt"}}},
        {"folders with equal files exchanged their names", {"a/", "a/blank.jpg", "b/", "b/blank.jpg"},
            "mv a x; mv b a; mv x b",
            {{"b/", "a/"}, {"b/blank.jpg", "a/blank.jpg"}, {"a/", "b/"}, {"a/blank.jpg", "b/blank.jpg"}}},
        {"the same on a trip", {"a/", "a/blank.jpg", "b/", "b/blank.jpg"}, "mv a x; mv b a; mv x b",
            {{"b/", "a/"}, {"b/blank.jpg", "a/blank.jpg"}, {"a/", "b/"}, {"a/blank.jpg", "b/blank.jpg"}},
            "Asia/Tokyo"},
    };
    return all;
}

// An APP1 segment with an exposure time and a capture date.
QByteArray exifSegment(int exposure, int second)
{
    const QByteArray date = "2019:07:10 10:00:" + QByteArray::number(second).rightJustified(2, '0') + '\0';
    ByteWriter tiff(ByteReader::LittleEndian);
    tiff.u16(0x4949).u16(42).u32(8);
    tiff.u16(1).u16(0x8769).u16(4).u32(1).u32(26).u32(0);
    tiff.u16(2).u16(0x829A).u16(5).u32(1).u32(56).u16(0x9003).u16(2).u32(20).u32(64).u32(0);
    tiff.u32(quint32(exposure)).u32(1);
    const QByteArray content = QByteArray("Exif\0\0", 6) + tiff.result() + date;
    return ByteWriter(ByteReader::BigEndian).u16(0xFFE1).u16(quint16(content.size() + 2)).result() + content;
}

// Photos look different and were taken one after the other, the first eight of them with the same exposure.
// Those of a burst have the same date and size.
QByteArray photo(int number, bool isOfBurst, const QImage &look = {})
{
    constexpr int size = 6000; // of those of a burst
    const QByteArray bytes = savedAs(look.isNull() ? variedPicture(number) : look, "jpg")
                                 .insert(2, exifSegment(1 + number / 9, isOfBurst ? 0 : number));
    return isOfBurst ? bytes.leftJustified(size, '\0') : bytes;
}

// Light and dark squares. JPEGs of this picture and its negative need the same number of bytes.
QImage checks(bool isNegative)
{
    constexpr int square = 16, contrast = 40;
    QImage picture(64, 48, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const bool isLight = (x / square + y / square) % 2 != int(isNegative);
            const int gray = 128 + (isLight ? 1 : -1) * contrast;
            picture.setPixelColor(x, y, QColor(gray, gray, gray));
        }
    }
    return picture;
}

// All songs have the same duration and cover.
QByteArray song(const QString &title)
{
    const QTemporaryDir folder;
    const QString tone =
        QString("-f lavfi -i sine=duration=2:frequency=%1 ").arg(title.back().unicode() * 10);
    const QString inputs = tone + "-f lavfi -i color=red:size=64x48:rate=1:duration=1 ";
    return contentOf(madeByFfmpeg(folder.filePath("song.mp3"),
        inputs + "-map 0 -map 1 -disposition:v attached_pic -metadata title=" + title));
}

QByteArray document(int number, int cover)
{
    QBuffer file;
    file.open(QBuffer::WriteOnly);
    QPdfWriter writer(&file);
    writer.setCreator(QString::number(number));
    QPainter(&writer).drawImage(QRect(0, 0, 6400, 4800), variedPicture(cover));
    return file.data();
}

// All reports have the same cover and size.
QByteArray report(int number)
{
    return document(number, 0);
}

// All films are equally long and begin with the same picture.
QByteArray film(int number)
{
    const QTemporaryDir folder;
    const QString inputs = "-f lavfi -i color=red:size=480x360:rate=10:duration=1 -f lavfi -i "
                           "mandelbrot=size=480x360:rate=10:start_scale=%1 -filter_complex concat -t 3";
    return contentOf(madeByFfmpeg(folder.filePath("film.mp4"), inputs.arg(number)));
}

// A page with large shapes of its own.
QImage sheet(int number)
{
    QImage small(8, 6, QImage::Format_RGB32);
    QRandomGenerator(number).fillRange(reinterpret_cast<quint32 *>(small.bits()), 48);
    return small.scaled(640, 480, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

void PrintTo(const Case &test, std::ostream *stream)
{
    *stream << test.what;
}

class ExchangedFiles : public testing::TestWithParam<Case> {
protected:
    enum class Checked { All, Files };
    void SetUp() override;
    void check(Checked checked = Checked::All);

    const Case &m_test = GetParam();
    const TimeZone m_home{"UTC"};
    Workbench m_bench;
    const ModelServices m_services;
    const Installed<VXAlbumsManager> m_albums;
    CatalogRef m_catalog;
    std::map<QString, quint32> m_albumOf;
    std::optional<TimeZone> m_away;
};
class ExchangedFilesInFolders : public ExchangedFiles { };

void ExchangedFiles::SetUp()
{
    int number = 0;
    for (const QString &path : m_test.before) {
        ++number;
        const QByteArray rating = path.contains("rated") ? "5\n" : "";
        m_bench.write(path,
            path == "poster.jpg"                  ? savedAs(sheet(number).scaled(2560, 1920), "jpg")
                : path.contains("sheet")          ? savedAs(sheet(number), "jpg")
                : path.contains("slip")           ? savedAs(sheet(number).scaled(384, 1280), "jpg")
                : path.contains("receipt")        ? savedAs(sheet(number).scaled(160, 1280), "jpg")
                : path.startsWith("scan")         ? savedAs(quarteredPicture(64, 48), "jpg") + rating
                : path.contains("blank")          ? savedAs(variedPicture(0), "jpg")
                : path.startsWith("page")         ? savedAs(variedPicture(number), path.last(3).toLatin1())
                : path.startsWith("song")         ? song(path.first(5)) + rating
                : path.startsWith("film")         ? film(number)
                : path.startsWith("report")       ? report(number)
                : path.endsWith(".pdf")           ? document(number, number)
                : path == "copy.jpg"              ? photo(number - 1, false)
                : path.startsWith("burst checks") ? photo(number, true, checks(path.contains("negative")))
                : path.endsWith("g")              ? photo(number, path.startsWith("burst"))
                : path.endsWith(".xmp")           ? QByteArray("x")
                : path.startsWith("same")         ? QByteArray("a disk")
                                                  : QByteArray(number, 'x'));
    }
    if (m_test.withFolder == WithFolder::LeftToWholeCatalog)
        m_bench.answer = AlertAnswer::FirstButton; // keeps items whose files may be missing
    // What the script makes is newer than this.
    const qint64 date = QDateTime::currentSecsSinceEpoch() - 10 * 60;
    for (const QString &path : m_test.before) {
        ASSERT_EQ(platform::storeCreationDate(m_bench.path(path).toUtf8(), date * 1'000'000'000), 0);
        m_bench.setModified(path, date);
    }
    writeFile(m_bench.path("../new.jpg"), photo(9, false));
    writeFile(m_bench.path("../burst.jpg"), photo(8, true) + '\0');
    writeFile(m_bench.path("../retouched.jpg"), photo(1, false, variedPicture(8)));
    writeFile(m_bench.path("../negative.jpg"), photo(2, true, checks(true)));
    if (strstr(m_test.script, ".pdf")) { // making them takes longer than all the others
        writeFile(m_bench.path("../letter.pdf"), document(9, 9));
        writeFile(m_bench.path("../report.pdf"), report(9));
    }
    if (strstr(m_test.script, "../song.mp3"))
        writeFile(m_bench.path("../song.mp3"), song("song9"));
    if (!m_test.before.filter("film").isEmpty())
        writeFile(m_bench.path("../film.mp4"), film(int(m_test.before.size()) + 1));
    m_catalog = m_bench.catalog();
    number = 0;
    for (const QString &path : m_test.before) {
        ++number;
        if (path.startsWith("unmarked"))
            continue;
        annotate(m_catalog, path, number);
        pmrToken album;
        const ItemRef item = VextalItem::itemWithCatItem(m_catalog->id(), recordAt(m_catalog, path).id);
        ASSERT_EQ(m_albums->newAlbum(QString::number(number), 0, {item}, &album), 0);
        m_albumOf[path] = album.catID;
    }

    const QString tools = "edit() { exiftool -q -m -overwrite_original \"$@\"; }; "
                          "copy() { cp -r --preserve=timestamps \"$@\"; }; "
                          // Writes into the file itself, as many programs for music do.
                          "retitle() { LC_ALL=C sed \"s/$1/$2/\" $1.mp3 > ../x; cat ../x > $1.mp3; }; "
                          "set -e; cd \"$0\"; ";
    ASSERT_EQ(platform::runChild("bash", {"-c", tools + m_test.script, m_bench.path()}, 30'000).exitCode, 0);
    m_away.emplace(m_test.zone);
}

void ExchangedFiles::check(Checked checked)
{
    const auto isLeftOut = [&](const QString &path) {
        return checked == Checked::Files && path.endsWith('/');
    };
    std::map<QString, QString> former, shown;
    for (const auto &[now, before] : m_test.after) {
        former.emplace(now, before);
        shown.emplace(before, now);
    }
    for (const QString &path : pathsOf(m_catalog)) {
        if (isLeftOut(path))
            continue;
        const auto before = former.find(path);
        EXPECT_EQ(annotation(m_catalog, path),
            before == former.end() ? 0 : int(m_test.before.indexOf(before->second)) + 1)
            << qPrintable(path);
    }
    for (const auto &[before, album] : m_albumOf) {
        if (isLeftOut(before))
            continue;
        QStringList paths;
        for (const ItemRef &item : VextalItem::itemWithPMRToken({ItemClass::Album, album, 0})->subNodes())
            paths << item->fullItemPath().section(':', 1).replace(':', '/') + (item->isFolder() ? "/" : "");
        const auto now = shown.find(before);
        EXPECT_EQ(paths, now == shown.end() ? QStringList() : QStringList(now->second)) << qPrintable(before);
    }
}
}

TEST_P(ExchangedFiles, KeepTheirLabelsCommentsAndAlbums)
{
    ASSERT_EQ(m_bench.update(m_catalog).result, 0);
    check();
}

// There, only the files in a folder tell which one it is.
TEST_P(ExchangedFilesInFolders, KeepThemOnADiskThatDoesNotNumberItsFolders)
{
    m_bench.mount(R"(, "fileSystem": "exfat")");
    ASSERT_EQ(m_bench.update(m_catalog).result, 0);
    check();
}

static QStringList pathsOnDisk(const QString &folder)
{
    QStringList paths;
    QDirIterator files(folder, QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next().sliced(folder.size() + 1);
        paths << path + (files.fileInfo().isDir() ? "/" : "");
    }
    return paths;
}

TEST_P(ExchangedFiles, KeepThemIfTheirFolderIsUpdatedFirst)
{
    const quint32 folder = *m_test.folder ? recordAt(m_catalog, m_test.folder).id : 0;
    const ItemRef updated = folder ? VextalItem::itemWithCatItem(m_catalog->id(), folder)
                                   : VextalItem::itemWithCatalog(m_catalog->id());
    ASSERT_EQ(VXFolderUpdater::updateFolder(updated), Result::Ok);
    if (m_test.withFolder != WithFolder::LeftToWholeCatalog) { // otherwise, missing items may stay until then
        EXPECT_THAT(pathsOf(m_catalog), testing::UnorderedElementsAreArray(pathsOnDisk(m_bench.path())));
    }
    if (m_test.withFolder == WithFolder::Noticed)
        check();
    ASSERT_EQ(m_bench.update(m_catalog).result, 0);
    check();
}

TEST_P(ExchangedFilesInFolders, KeepThemIfOneFolderAfterTheOtherIsUpdatedFirst)
{
    for (const QString &path : pathsOf(m_catalog)) {
        if (path.count('/') != 1 || !path.endsWith('/') || !feFileExists(m_bench.path(path)))
            continue;
        const ItemRef folder = VextalItem::itemWithCatItem(m_catalog->id(), recordAt(m_catalog, path).id);
        ASSERT_EQ(VXFolderUpdater::updateFolder(folder), Result::Ok);
    }
    ASSERT_EQ(m_bench.update(m_catalog).result, 0);
    check(Checked::Files);
}

// "Update Folder" doesn't read all changed files of a large folder.
TEST(RenumberedFiles, KeepTheirCommentsIfTheirFolderIsUpdatedFirst)
{
    constexpr int count = 250, labels = 7;
    const ModelServices services;
    Workbench bench;
    const auto name = [](int number) { return QString::number(number) + ".txt"; };
    for (int number = 1; number <= count; ++number)
        bench.write(name(number), QByteArray(number, 'x'));
    const CatalogRef catalog = bench.catalog();
    for (int number = 1; number <= count; ++number)
        annotate(catalog, name(number), number % labels + 1);
    for (int number = count; number > 0; --number)
        ASSERT_TRUE(QFile::rename(bench.path(name(number)), bench.path(name(number + 1))));
    bench.write(name(1), QByteArray(count + 1, 'x'));
    ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (int number = 1; number <= count; ++number)
        EXPECT_EQ(annotation(catalog, name(number + 1)), number % labels + 1) << number;
}

// Pages of a form look much alike, and even more so after edits.
TEST(ScansOfTheSameForm, KeepTheirComments)
{
    const struct {
        const char *what;
        std::vector<double> before, now; // how much each page is like another one; -1 is a different scan
        std::vector<int> after;
    } cases[] = {
        // Now the first one looks more like the second one did than like itself, and only that one's own
        // partner tells which is which.
        {"they were cropped, brightened a lot and renumbered", {-1, 0.34, 0.61}, {0, 0.5}, {2, 3}},
        {"the second one was changed a lot, and a new one looks more like it", {0, 0.5}, {0.02, 0.92, 0.27},
            {1, 2, 0}},
    };
    const auto page = [](double likeNext) {
        QImage page = sheet(likeNext < 0 ? 3 : 1);
        QPainter painter(&page);
        painter.setOpacity(std::max(likeNext, 0.0));
        painter.drawImage(0, 0, sheet(2));
        painter.end();
        return savedAs(page, "jpg");
    };
    const auto name = [](size_t index) { return QString("%1.jpg").arg(index + 1); };
    const ModelServices services;
    for (const auto &[what, before, now, after] : cases) {
        SCOPED_TRACE(what);
        Workbench bench;
        for (size_t i = 0; i < before.size(); ++i)
            bench.write(name(i), page(before[i]));
        const CatalogRef catalog = bench.catalog();
        for (size_t i = 0; i < before.size(); ++i) {
            annotate(catalog, name(i), int(i) + 1);
            QFile::remove(bench.path(name(i)));
        }
        for (size_t i = 0; i < now.size(); ++i) {
            bench.write(name(i), page(now[i]));
            bench.setModified(name(i), QDateTime::currentSecsSinceEpoch());
        }
        ASSERT_EQ(bench.update(catalog).result, 0);
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_EQ(annotation(catalog, name(i)), after[i]) << i + 1;
    }
}

// Such small pages of text look much alike, but all names are still there.
TEST(PagesOfText, KeepTheirCommentsIfAllAreCroppedAndMadeSmaller)
{
    const auto page = [](int number) {
        QImage page(620, 877, QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        QRandomGenerator random(number);
        for (int y = 60; y < 800; y += 18) {
            for (int x = 60, word = 0; x < 540 && random.bounded(30); x += word + 7) {
                word = 10 + int(random.bounded(50));
                painter.fillRect(x, y, std::min(word, 560 - x), 8, QColor(60, 60, 60));
            }
        }
        return page;
    };
    constexpr int pages = 15;
    const auto name = [](int number) { return QString("%1.jpg").arg(number); };
    const ModelServices services;
    Workbench bench;
    for (int number = 1; number <= pages; ++number)
        bench.write(name(number), savedAs(page(number), "jpg"));
    const CatalogRef catalog = bench.catalog();
    for (int number = 1; number <= pages; ++number) {
        annotate(catalog, name(number), number);
        const QImage smaller = page(number)
                                   .copy(55, 55, 510, 760)
                                   .scaledToWidth(number % 2 ? 400 : 310, Qt::SmoothTransformation);
        QFile::remove(bench.path(name(number)));
        bench.write(name(number), savedAs(smaller, "jpg"));
        bench.setModified(name(number), QDateTime::currentSecsSinceEpoch() + 60);
    }
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (int number = 1; number <= pages; ++number)
        EXPECT_EQ(annotation(catalog, name(number)), number);
}

// There, a folder keeps its date if files in it are renamed.
TEST(RenumberedFiles, AreNoticedOnADiskThatDoesNotDateItsFolders)
{
    const ModelServices services;
    Workbench bench;
    bench.mount(R"(, "fileSystem": "exfat")");
    bench.write("a.txt", "1");
    bench.write("b.txt", "22");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "a.txt", 1);
    annotate(catalog, "b.txt", 2);
    const auto afterTheChange = [](dbmemCatBlock &block, CatalogFields &) {
        return block.mCatalogUpdated += 60, 0;
    };
    ASSERT_EQ(catalog->editFields(afterTheChange), 0);
    ASSERT_TRUE(QFile::rename(bench.path("a.txt"), bench.path("c.txt")));
    ASSERT_TRUE(QFile::rename(bench.path("b.txt"), bench.path("a.txt")));
    ASSERT_TRUE(QFile::rename(bench.path("c.txt"), bench.path("b.txt")));
    ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
    EXPECT_EQ(annotation(catalog, "a.txt"), 2);
    EXPECT_EQ(annotation(catalog, "b.txt"), 1);
}

// It wasn't clear which of the new ones it was, so the catalog has kept its item.
TEST(MissingFile, KeepsItsCommentIfItComesBackAndIsEdited)
{
    const ModelServices services;
    for (const bool hasCreationDate : {true, false}) { // otherwise, it could be a new file
        SCOPED_TRACE(hasCreationDate);
        Workbench bench;
        const auto write = [&](const QString &path, const QByteArray &text) {
            bench.write(path, text);
            EXPECT_TRUE(hasCreationDate // 1000 counts as none
                || platform::storeCreationDate(bench.path(path).toUtf8(), 1000) == 0);
        };
        write("a/notes.txt", "notes");
        write("a/stays.txt", "text");
        const CatalogRef catalog = bench.catalog();
        annotate(catalog, "a/notes.txt", 1);
        setUpdated(catalog, -60);
        bench.move("a/notes.txt", "../notes.txt");
        for (const char *other : {"b/notes.txt", "c/notes.txt"}) {
            write(other, "other notes");
            bench.setModified(other, QDateTime::currentSecsSinceEpoch());
        }
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(annotation(catalog, "a/notes.txt"), 1);
        bench.move("../notes.txt", "a/notes.txt");
        write("a/notes.txt", "the same notes with more");
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(annotation(catalog, "a/notes.txt"), hasCreationDate ? 1 : 0);
    }
}

// Most programs write a new file when they save.
TEST(UpdatedFolder, DoesNotAskAboutFilesElsewhereIfAFileInItWasEdited)
{
    const ModelServices services;
    Workbench bench;
    bench.write("a/letter.txt", "Dear");
    bench.write("b/notes.txt", "notes");
    bench.write("b/stays.txt", "text");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "a/letter.txt", 1);
    annotate(catalog, "b/notes.txt", 2);
    setUpdated(catalog, -60);
    bench.move("b/notes.txt", "../notes.txt");
    for (const char *other : {"c/notes.txt", "d/notes.txt"})
        bench.write(other, "other notes");
    bench.write("a/new.txt", "Dear all");
    ASSERT_TRUE(QFile::remove(bench.path("a/letter.txt")));
    bench.move("a/new.txt", "a/letter.txt");
    const quint32 folder = recordAt(catalog, "a/").id;
    ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatItem(catalog->id(), folder)), Result::Ok);
    EXPECT_EQ(bench.alerts.size(), 0u);
    EXPECT_EQ(annotation(catalog, "a/letter.txt"), 1);
    EXPECT_EQ(annotation(catalog, "b/notes.txt"), 2);
}

// The files that may not be changed if the shell script runs after they were cataloged.
static QStringList refusedAfter(const char *script, Workbench &bench)
{
    const CatalogRef catalog = bench.catalog();
    const QStringList arguments = {"-ec", QString("cd \"$0\"; ") + script, bench.path()};
    EXPECT_EQ(platform::runChild("bash", arguments, 30'000).exitCode, 0);
    QStringList refused;
    for (const QString &path : pathsOf(catalog)) {
        const quint32 item = recordAt(catalog, path).id;
        const QString there = dbGetCatalogItemPath(catalog->id(), item);
        if (feFileExists(there) && CatalogedFile(catalog->id(), item).check(there))
            refused << path;
    }
    refused.sort();
    return refused;
}

TEST(ExchangedFile, GetsNoChangesThatWereMeantForAnotherOne)
{
    const struct {
        const char *script;
        QStringList refused;
    } cases[] = {
        {"mv a/1.bmp x; mv a/2.bmp a/1.bmp; mv x a/2.bmp", {"a/1.bmp", "a/2.bmp"}},
        {"rm a/1.bmp; mv a/2.bmp a/1.bmp", {"a/1.bmp"}},
        {"mv b/1.bmp a/1.bmp", {"a/1.bmp"}},
        {"mv a/2.bmp a/3.bmp; mv a/1.bmp a/2.bmp; cp -p a/2.bmp a/1.bmp", {"a/1.bmp", "a/2.bmp"}},
        {"mv a x; mv b a; mv x b", {"a/", "a/1.bmp", "a/2.bmp", "b/", "b/1.bmp", "b/2.bmp"}},
        {"mv a c; mkdir a", {"a/"}},
        {"mv a/1.bmp a/3.bmp; mv a/2.bmp a/4.bmp", {}},
        {"cp -p a/1.bmp x; mv x a/1.bmp", {}}, // restored from a backup
        {"mv a/1.bmp a/1.bmp_original; cp a/1.bmp_original a/1.bmp", {}}, // edited
        {"cp a/1.bmp x; cat x > a/1.bmp", {}},
    };
    const ModelServices services;
    for (const auto &[script, refused] : cases) {
        SCOPED_TRACE(script);
        Workbench bench;
        for (int minutes = 0; const char *path : {"a/1.bmp", "a/2.bmp", "b/1.bmp", "b/2.bmp"}) {
            bench.write(path, savedAs(variedPicture(++minutes), "bmp"));
            bench.setModified(path, QDateTime::currentSecsSinceEpoch() - minutes * 60);
        }
        EXPECT_EQ(refusedAfter(script, bench), refused);
    }
}

// Catalogs store no numbers for files of different sizes.
TEST(ExchangedFile, IsAlsoRecognizedByItsSizeAndDate)
{
    const struct {
        const char *script;
        QStringList refused;
    } cases[] = {
        {"mv 1.txt x; mv 2.txt 1.txt; mv x 2.txt", {"1.txt", "2.txt"}},
        {"mv 2.txt 1.txt", {"1.txt"}},
        {"cp -p 2.txt 1.txt", {}}, // people have replaced it by a copy
        {"echo more >> 1.txt; echo more >> 2.txt", {}},
        {"mv 1.txt~ 1.txt", {}}, // people have gone back to an earlier version
        {"mv b/1.txt 1.txt", {"1.txt"}},
        {"mv b 'b old'; mkdir b; echo new > b/1.txt", {"b/", "b/1.txt"}},
    };
    const ModelServices services;
    for (const auto &[script, refused] : cases) {
        SCOPED_TRACE(script);
        Workbench bench;
        for (int size = 1; const char *path : {"1.txt", "2.txt", "1.txt~", "b/1.txt"}) {
            bench.write(path, QByteArray(size, 'x'));
            bench.setModified(path, QDateTime::currentSecsSinceEpoch() - 3600 * size++);
        }
        EXPECT_EQ(refusedAfter(script, bench), refused);
    }
}

// Songs that were copied together can have the same size and date. Those of a recorder that begins a new file
// every hour look as if the computer's clock had changed to another time zone.
TEST(InsertedFile, GetsNothingOfTheOneThatHadItsName)
{
    const struct {
        const char *type;
        bool hasCreationDate;
        bool isFolderFirst;
        int minutesApart;
    } cases[] = {{"bmp", true, false, 5}, {"bmp", true, true, 5}, {"png", true, false, 5},
        {"png", false, false, 5}, {"png", false, true, 5}, {"mp3", false, false, 0}, {"mp3", false, true, 0},
        {"mp3", false, false, 60}};
    const ModelServices services;
    for (const auto &[type, hasCreationDate, isFolderFirst, minutesApart] : cases) {
        SCOPED_TRACE(
            std::string(type) + (isFolderFirst ? ", folder first, " : ", ") + std::to_string(minutesApart));
        Workbench bench;
        const qint64 now = QDateTime::currentSecsSinceEpoch();
        const auto name = [&](int number) { return QString("%1.%2").arg(number).arg(type); };
        const auto write = [&](int number, int picture) {
            const bool isSong = type == QByteArrayView("mp3");
            bench.write(name(number),
                isSong ? song(QString::number(picture)) : savedAs(variedPicture(picture), type));
            bench.setModified(name(number), now + (picture - 10) * minutesApart * 60 - 3600);
            if (!hasCreationDate) {
                const QByteArray path = bench.path(name(number)).toUtf8();
                ASSERT_EQ(platform::storeCreationDate(path, 1000), 0); // counts as none
            }
        };
        for (const int number : {1, 2, 3, 4})
            write(number, number);
        const CatalogRef catalog = bench.catalog();
        for (const int number : {1, 2, 3, 4}) {
            annotate(catalog, name(number), number);
            if (!hasCreationDate) { // then there's no lasting number either
                const quint32 file = recordAt(catalog, name(number)).id;
                const auto forgetNumber = [](ItemEditor &item) { return item.setField(fileNumberField, {}); };
                ASSERT_EQ(editItem(catalog->id(), file, forgetNumber), Result::Ok);
            }
        }
        write(0, 5);
        if (type == QByteArrayView("mp3"))
            QThread::sleep(3); // new names don't count as changes right after a file was created
        for (const int number : {4, 3, 2})
            ASSERT_TRUE(QFile::rename(bench.path(name(number)), bench.path(name(number + 1))));
        ASSERT_TRUE(QFile::rename(bench.path(name(0)), bench.path(name(2))));
        if (isFolderFirst) {
            ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
        } else {
            ASSERT_EQ(bench.update(catalog).result, 0);
        }
        for (const auto &[now, before] : {std::pair(1, 1), {2, 0}, {3, 2}, {4, 3}, {5, 4}})
            EXPECT_EQ(annotation(catalog, name(now)), before) << now;
    }
}

TEST(BackupOfARatedPhoto, GetsNothingThatBelongedToADeletedOne)
{
    const ModelServices services;
    Workbench bench;
    for (const int number : {1, 2})
        bench.write(QString("burst%1.jpg").arg(number), photo(number, true));
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "burst1.jpg", 1);
    annotate(catalog, "burst2.jpg", 2);
    const QString rated = bench.path("burst2.jpg");
    ASSERT_EQ(platform::runChild("exiftool", {"-q", "-Rating=5", rated}, 30'000).exitCode, 0);
    ASSERT_EQ(VXMetadataUpdater::readAgain(catalog->id(), recordAt(catalog, "burst2.jpg").id, rated)(), 0);
    ASSERT_TRUE(QFile::remove(bench.path("burst1.jpg")));
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "burst2.jpg"), 2);
    EXPECT_EQ(annotation(catalog, "burst2.jpg_original"), 0);
}

TEST(BackupOfARatedPhoto, KeepsItsCommentIfItsFolderIsExchangedAfterAnUpdate)
{
    const ModelServices services;
    Workbench bench;
    const QStringList burst = {"a/1.jpg", "a/2.jpg", "b/1.jpg", "b/2.jpg"};
    const qint64 date = QDateTime::currentSecsSinceEpoch() - 10 * 60;
    for (const QString &path : burst) {
        bench.write(path, photo(int(burst.indexOf(path)) + 1, true));
        bench.setModified(path, date);
    }
    const CatalogRef catalog = bench.catalog();
    for (const QString &path : burst)
        annotate(catalog, path, int(burst.indexOf(path)) + 1);
    for (const char *script : {"exiftool -q -Rating=5 b/1.jpg", "mv a x; mv b a; mv x b"}) {
        ASSERT_EQ(platform::runChild("bash", {"-ec", QString("cd \"$0\"; ") + script, bench.path()}, 30'000)
                      .exitCode,
            0);
        ASSERT_EQ(bench.update(catalog).result, 0);
    }
    EXPECT_EQ(annotation(catalog, "a/1.jpg"), 3);
    EXPECT_EQ(annotation(catalog, "a/1.jpg_original"), 3);
    EXPECT_EQ(annotation(catalog, "b/1.jpg"), 1);
}

TEST(CommentsOnPhotos, StayThroughSeveralUpdates)
{
    const struct {
        const char *what;
        QStringList photos;
        std::vector<const char *> scripts; // one before each update
        std::map<QString, int> after; // the number of the photo whose comment each file has
    } cases[] = {
        {"a rated photo and its backup were restored", {"1.jpg"},
            {"exiftool -q -Rating=5 1.jpg", "touch *.jpg*"}, {{"1.jpg", 1}, {"1.jpg_original", 1}}},
        {"a photo was cataloged, copied and rated in the minute in which it came to the disk", {"1.jpg"},
            {"mkdir b; cp -p 1.jpg b/2.jpg; exiftool -q -overwrite_original -Rating=5 1.jpg"},
            {{"1.jpg", 1}, {"b/2.jpg", 1}}},
    };
    const ModelServices services;
    for (const auto &[what, photos, scripts, after] : cases) {
        SCOPED_TRACE(what);
        Workbench bench;
        for (const QString &path : photos)
            bench.write(path, photo(int(photos.indexOf(path)) + 1, false));
        const CatalogRef catalog = bench.catalog();
        for (const QString &path : photos)
            annotate(catalog, path, int(photos.indexOf(path)) + 1);
        for (const char *script : scripts) {
            const QStringList arguments = {"-ec", QString("cd \"$0\"; ") + script, bench.path()};
            ASSERT_EQ(platform::runChild("bash", arguments, 30'000).exitCode, 0);
            ASSERT_EQ(bench.update(catalog).result, 0);
        }
        for (const auto &[path, number] : after)
            EXPECT_EQ(annotation(catalog, path), number) << qPrintable(path);
    }
}

// People may have written about a photo only after an editor had kept its original.
TEST(BackupOfAnEditedFile, GetsItsCommentWhenPeopleGoBackToIt)
{
    const ModelServices services;
    Workbench bench;
    const QStringList files = {"1.jpg", "2.txt", "page3.jpg"};
    bench.write(files[0], photo(1, false));
    bench.write(files[1], "letter");
    bench.write(files[2], savedAs(variedPicture(3), "jpg"));
    const CatalogRef catalog = bench.catalog();
    const auto run = [&](const char *script) {
        const QStringList arguments = {"-ec", QString("cd \"$0\"; ") + script, bench.path()};
        ASSERT_EQ(platform::runChild("bash", arguments, 30'000).exitCode, 0);
        ASSERT_EQ(bench.update(catalog).result, 0);
    };
    run("exiftool -q -Rating=5 1.jpg; mv 2.txt 2.txt~; echo more > 2.txt; "
        "mv page3.jpg page3_original.jpg; convert page3_original.jpg -rotate 90 page3.jpg");
    for (const QString &file : files)
        annotate(catalog, file, int(files.indexOf(file)) + 1);
    run("mv 1.jpg_original 1.jpg; mv 2.txt~ 2.txt; mv page3_original.jpg page3.jpg");
    for (const QString &file : files)
        EXPECT_EQ(annotation(catalog, file), int(files.indexOf(file)) + 1) << qPrintable(file);
}

TEST(MovedPhoto, StaysInItsAlbumWhicheverFolderIsUpdatedFirst)
{
    struct {
        const char *script;
        const char *folder; // where the photo is now
        bool isLeftToWholeCatalog = false;
    } const cases[] = {
        {"mv a/1.jpg b", ":b:"},
        {"mv a/1.jpg b/2.jpg", ":b:"},
        {"exiftool -q -overwrite_original -Rating=5 a/1.jpg; mv a/1.jpg b/2.jpg", ":b:"},
        {"mv a/1.jpg b; rm -r a", ":b:"},
        {"exiftool -q -overwrite_original -Rating=5 a/1.jpg; mv a/1.jpg b/2.jpg; rm -r a", ":b:"},
        {"exiftool -q -Rating=5 a/1.jpg; mv a/1.jpg b/2.jpg", ":b:"},
        {"exiftool -q -Rating=5 a/1.jpg; mv a/1.jpg x; mv b/3.jpg a/1.jpg; mv x b/3.jpg", ":b:", true},
        {"mv a c; cp -p c/1.jpg b", ":c:"},
        {"mv a c; cp c/1.jpg b; exiftool -q -overwrite_original -Rating=5 b/1.jpg", ":c:"},
    };
    const ModelServices services;
    for (const auto &[script, now, isLeftToWholeCatalog] : cases) {
        for (const QStringList &folders : {QStringList{"a/", "b/"}, QStringList{"b/", "a/"}}) {
            SCOPED_TRACE(std::string(script) + ", " + folders.first().toStdString());
            Workbench bench;
            const Installed<VXAlbumsManager> albums;
            bench.write("a/1.jpg", photo(1, false));
            bench.write("a/other");
            bench.write("b/other");
            bench.write("b/3.jpg", photo(3, false));
            const CatalogRef catalog = bench.catalog();
            const auto item = [&](const QString &path) {
                return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
            };
            pmrToken album;
            ASSERT_EQ(albums->newAlbum("Best", 0, {item("a/1.jpg")}, &album), 0);
            ASSERT_EQ(
                platform::runChild("bash", {"-ec", QString("cd \"$0\"; ") + script, bench.path()}, 30'000)
                    .exitCode,
                0);
            for (const QString &folder : folders) {
                // A folder that is gone can only be updated with the whole catalog.
                const int error = feFileExists(bench.path(folder))
                    ? int(VXFolderUpdater::updateFolder(item(folder)))
                    : bench.update(catalog).result;
                EXPECT_EQ(error, 0);
            }
            if (isLeftToWholeCatalog) {
                EXPECT_EQ(bench.update(catalog).result, 0);
            }
            const ItemList shown = VextalItem::itemWithPMRToken(album)->subNodes();
            ASSERT_EQ(shown.size(), 1);
            EXPECT_TRUE(shown.first()->fullItemPath().contains(now))
                << qPrintable(shown.first()->fullItemPath());
        }
    }
}

TEST(MovedPhoto, StaysInItsAlbumIfANewOneGetsItsNameInTheSameMinute)
{
    const ModelServices services;
    Workbench bench;
    const Installed<VXAlbumsManager> albums;
    bench.write("1.jpg", photo(1, false));
    const CatalogRef catalog = bench.catalog();
    const ItemRef item = VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "1.jpg").id);
    pmrToken album;
    ASSERT_EQ(albums->newAlbum("Best", 0, {item}, &album), 0);
    bench.move("1.jpg", "b/1.jpg");
    bench.write("1.jpg", photo(2, false) + "x");
    ASSERT_EQ(bench.update(catalog).result, 0);
    const ItemList shown = VextalItem::itemWithPMRToken(album)->subNodes();
    ASSERT_EQ(shown.size(), 1);
    EXPECT_TRUE(shown.first()->fullItemPath().contains(":b:"));
}

TEST(CopiedPhoto, KeepsItsCommentIfItIsEditedAndItsCopyReplacedInTheSameMinute)
{
    const ModelServices services;
    Workbench bench;
    bench.write("1.jpg", photo(1, false));
    const qint64 earlier = QDateTime::currentSecsSinceEpoch() - 600;
    ASSERT_EQ(platform::storeCreationDate(bench.path("1.jpg").toUtf8(), earlier * 1'000'000'000), 0);
    bench.write("2.jpg", photo(1, false));
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "1.jpg", 1);
    for (const auto &[name, content] :
        {std::pair("1.jpg", photo(1, false) + "x"), {"2.jpg", photo(2, false)}}) {
        QFile::remove(bench.path(name));
        bench.write(name, content);
    }
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "1.jpg"), 1);
    EXPECT_EQ(annotation(catalog, "2.jpg"), 0);
}

TEST(EditedFilm, KeepsItsCommentForItselfIfANewOneGetsItsNameAfterUpdateFolder)
{
    const ModelServices services;
    Workbench bench;
    bench.write("MVI_1.mp4", film(1));
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "MVI_1.mp4", 1);
    bench.write("Lake.mp4", film(1) + "title"); // most programs write a new file when they save
    QFile::remove(bench.path("MVI_1.mp4"));
    ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
    ASSERT_EQ(annotation(catalog, "Lake.mp4"), 1);
    bench.move("Lake.mp4", "Films/Lake.mp4");
    bench.write("Lake.mp4", film(2));
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "Films/Lake.mp4"), 1);
    EXPECT_EQ(annotation(catalog, "Lake.mp4"), 0);
}

// Windows can show albums again while an update is being saved, and as soon as the first album has changed.
TEST(Albums, KeepTheirPhotosIfTheyAreShownDuringAnUpdate)
{
    struct Saving : KeywordLists {
        explicit Saving(const std::function<void()> &show)
            : show(show)
        {
        }
        void addKeywordsFromCatalog(quint32) override { show(); }
        const std::function<void()> show;
    };
    const ModelServices services;
    for (const bool isSaving : {true, false}) {
        SCOPED_TRACE(isSaving ? "during the save" : "after the first change");
        Workbench bench;
        const Installed<VXAlbumsManager> albums;
        const QStringList photos = {"1.jpg", "2.jpg", "3.jpg"};
        for (const QString &name : photos)
            bench.write(name, photo(name.first(1).toInt(), false));
        const CatalogRef catalog = bench.catalog();
        std::map<QString, pmrToken> albumOf;
        for (const QString &name : photos) {
            const ItemRef item = VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, name).id);
            ASSERT_EQ(albums->newAlbum(name.first(1), 0, {item}, &albumOf[name]), 0);
        }
        const auto shown = [&] {
            QStringList names;
            for (const auto &[name, album] : albumOf) {
                for (const ItemRef &item : VextalItem::itemWithPMRToken(album)->subNodes())
                    names << item->name();
            }
            return names;
        };
        QObject window;
        std::optional<Installed<Saving>> saving;
        if (isSaving)
            saving.emplace(shown);
        else
            Notifications::center().observe(Notify::AlbumItemsChanged, &window, [&] { shown(); });
        bench.write("0.jpg", photo(4, false)); // so the others get new IDs
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(shown(), photos);
    }
}

TEST(Albums, GoOnAfterAnotherComputerHasOvertakenAnUpdate)
{
    const ModelServices services;
    Workbench bench;
    const Installed<VXAlbumsManager> albums;
    bench.write("b");
    bench.write("c");
    const CatalogRef catalog = bench.catalog();
    const auto item = [&](const QString &path) {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
    };
    pmrToken album;
    ASSERT_EQ(albums->newAlbum("Best", 0, {item("b")}, &album), 0);
    const auto shown = [&] {
        QStringList names;
        for (const ItemRef &one : VextalItem::itemWithPMRToken(album)->subNodes())
            names << one->name();
        return names;
    };
    CatalogRef theirs;
    ASSERT_EQ(CatalogStorage::open(catalog->path(), 0, &theirs), 0);
    theirs->setPlace(0, "any", catalog->path());
    bench.beforeFolder([&, isDone = false](const QString &) mutable {
        const ItemData found = sampleItems({{"a"}, {"b"}, {"c"}});
        if (!std::exchange(isDone, true)) {
            EXPECT_EQ(
                CatalogStorage::replace(theirs, {theirs->block(), theirs->fields(), found, nullptr}), 0);
        }
        return 0;
    });
    EXPECT_EQ(bench.update(catalog).result, Result::UpdateOvertaken);
    bench.beforeFolder({});
    EXPECT_EQ(shown(), QStringList("b"));
    RunLoop::runFor(0); // windows hear of it
    ASSERT_EQ(dbCatItemAddItem(catalog->id(), 0, {.name = "d"}, nullptr), 0);
    EXPECT_EQ(albums->addItems({item("d")}, album.catID), 0);
    EXPECT_EQ(shown(), QStringList({"b", "d"}));
}

static std::string nameOfCase(const testing::TestParamInfo<Case> &info)
{
    static const QRegularExpression betweenWords("\\W+");
    return QString(info.param.what).replace(betweenWords, "_").toStdString();
}

static std::vector<Case> casesWithFolders()
{
    std::vector<Case> found;
    std::ranges::copy_if(cases(), std::back_inserter(found),
        [](const Case &one) { return !one.before.filter("/").isEmpty(); });
    return found;
}

INSTANTIATE_TEST_SUITE_P(After, ExchangedFiles, testing::ValuesIn(cases()), nameOfCase);
INSTANTIATE_TEST_SUITE_P(
    AfterNumbering, ExchangedFiles, testing::ValuesIn(casesWithNumberedFolders()), nameOfCase);
INSTANTIATE_TEST_SUITE_P(After, ExchangedFilesInFolders, testing::ValuesIn(casesWithFolders()), nameOfCase);
INSTANTIATE_TEST_SUITE_P(Paperwork, ExchangedFiles, testing::ValuesIn(paperwork()), nameOfCase);
INSTANTIATE_TEST_SUITE_P(Paperwork, ExchangedFilesInFolders, testing::ValuesIn(paperwork()), nameOfCase);
