/*
 * Checks the text that is taken as an excerpt from documents, emails and web pages. Samples are
 * written to a folder and read by textOfFile, by the reader of a single format, or through a
 * catalog that stores the excerpt with its item. The first test sends one table of cases through
 * both textOfFile and a catalog, which must agree. The others look at limits, encodings, linked
 * files, run time and damaged input. The builders at the top wrap a few words in the markup of a
 * format, so that a case states little more than the words to be found.
 */
#include "cataloging/workbench/workbench.h"
#include "core/formats/propertylist.h"
#include "helper/documents/htmltext.h"
#include "helper/documents/mailtext.h"
#include "helper/documents/samples.h"
#include "metadata/readers/filetext.h"
#include "metadata/readers/plaintext.h"
#include "support/fuzz.h"
#include "support/pictures.h"

#include <QElapsedTimer>
#include <sys/inotify.h>
#include <unistd.h>

namespace {
// The root element gets the prefix a, bound to the namespace that ends in space, while sf and sfa
// are the same for every document. The element document with the space sl thus gives the root
// a:document of the a.pages case. The content may use all three prefixes.
QByteArray iWorkDocument(const QByteArray &element, const QByteArray &space, const QByteArray &content)
{
    const QByteArray spaces = "http://developer.apple.com/namespaces/";
    return "<?xml version='1.0'?><a:" + element + " xmlns:sfa='" + spaces + "sfa' xmlns:sf='" + spaces
        + "sf' xmlns:a='" + spaces + space + "' a:version='92008102400'>" + content + "</a:" + element + '>';
}

QByteArray iWorkText(const QByteArray &words)
{
    return "<sf:text-storage sf:kind='body'><sf:text-body><sf:p>" + words
        + "</sf:p></sf:text-body></sf:text-storage>";
}

// A table of one cell. Its prefix a is bound only once iWorkDocument wraps it, and its word is in
// an attribute, not between tags as in iWorkText.
const QByteArray iWorkTable = R"(<a:workspace-array><a:workspace><a:page-info><sf:layers><sf:layer>
    <sf:drawables><sf:tabular-info><sf:geometry><sf:naturalSize sfa:w="9" sfa:h="9"/></sf:geometry>
    <sf:tabular-model><sf:grid sf:numcols="1" sf:numrows="1">
    <sf:columns><sf:grid-column sf:width="9"/></sf:columns><sf:rows><sf:grid-row sf:height="9"/></sf:rows>
    <sf:datasource><sf:text-cell sf:col="0" sf:row="0"><sf:cell-text sfa:string="nuthatch"/></sf:text-cell>
    </sf:datasource></sf:grid></sf:tabular-model></sf:tabular-info></sf:drawables></sf:layer></sf:layers>
    </a:page-info></a:workspace></a:workspace-array>)";

// The namespaces are single letters, so the words must be found without the full names that real
// slides declare.
QByteArray slideWith(const QByteArray &words)
{
    return "<p:sld xmlns:p='p' xmlns:a='a'><a:p><a:r><a:t>" + words + "</a:t></a:r></a:p></p:sld>";
}

QByteArray clippingWith(const QString &words)
{
    return writePropertyList(QVariantMap{{"UTI-Data", QVariantMap{{"public.utf8-plain-text", words}}}}, true);
}

// Only the plain text part belongs in the excerpt: the line before the first edge, the picture and
// the HTML part must not appear. The subject mixes two encodings in one header. In the body, the
// equals sign at the end of a line is a soft break, so that "en" and "ough" become "enough".
const QByteArray partedMail = "Subject: =?iso-8859-1?B?R3L232U=?= and =?utf-8?Q?m=C3=B6re?=\r\n"
                              "To: b@example.org\r\nFrom: a@example.org\r\n"
                              "Content-Type: multipart/mixed; boundary=\"edge\"\r\n\r\nnot for people\r\n"
                              "--edge\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64\r\n\r\n"
                              "AAAA\r\n--edge\r\nContent-Type: text/plain; charset=koi8-r\r\n"
                              "Content-Transfer-Encoding: quoted-printable\r\n\r\n"
                              "=C4=C1, a text of more than fifty characters, which is en=\r\nough\r\n"
                              "--edge\r\nContent-Type: text/html\r\n\r\n<p>again\r\n--edge--\r\n";
}

TEST(Excerpts, AreReadFromEveryKindOfDocumentCatalogedOrNot)
{
    const SampleFolder folder;
    // Used twice, as a file of its own and inside a.epub, where container.xml has to lead the
    // reader to b.opf.
    const QByteArray book = "<package><dc:title>Egret</dc:title></package>";
    // The excerpt begins with the provider and the GlobalTitleName, its entity decoded, and passes
    // over the plain title. The unchanged source follows this summary.
    const QByteArray store = "<a><title>no</title><GlobalTitleName>T &amp; U</GlobalTitleName>"
                             "<provider>P</provider></a>";
    // Each row holds a saved file and its excerpt. In a.emlx the 18 of the first line is the
    // length of the mail, "Subject: Wren", two line ends, "ok" and a line end, so the list after
    // it is left out. The slides are stored with 10 before 2 but are read by number. In a.xlsx the
    // runs "o" and "wl" of one entry are joined, while the next entry starts a new line. The
    // clipping of 300 letters is cut to the limit of 256.
    const std::pair<QString, QString> cases[] = {
        {folder.save("a.TXT", "tern"), "tern"},
        {folder.save("please read.me", "rail"), "rail"},
        {folder.save("a.log", "chosen"), "chosen"},
        {folder.save("a.cpp", "of no kind"), ""},
        {folder.archive(
             "a.epub", {{"META-INF/container.xml", "<rootfile full-path='b.opf'/>"}, {"b.opf", book}}),
            "Title\nEgret\n\n"},
        {folder.save("a.opf", book), "Title\nEgret\n\n"},
        {folder.save("a.rtf", "{\\rtf1 robin}"), "robin"},
        {folder.save("a.webloc", writePropertyList(QVariantMap{{"URL", "http://a/?b&c"}}, false)),
            "http://a/?b&c"},
        {folder.save("b.webloc", writePropertyList(QVariantMap{{"URL", "http://b/"}}, true)), "http://b/"},
        {folder.save("a.mailtoloc", "<plist><string>mailto:a@b</string></plist>"), "mailto:a@b"},
        {folder.save("a.url", "[Other]\nURL=no\n[InternetShortcut]\nIDList=\nURL=http://c/?a=b\nHotKey=1\n"),
            "http://c/?a=b"},
        {folder.save("a.textClipping", clippingWith(QString(300, 'c'))), QString(256, 'c')},
        {folder.save("a.eml", "Subject: Swift\n\nmartin\n"), "Subject: Swift\n\nmartin\n"},
        {folder.save("a.emlx", "18   \nSubject: Wren\n\nok\n<plist/>"), "Subject: Wren\n\nok\n"},
        {folder.save("a.html",
             "<title>no</title><BODY>menu<pre>x</pre><P class='a>b'>h&ouml;ron <b>and</b>"
             "<script>no()</script><p>more"),
            "menu\nx\nhöron and\nmore"},
        {folder.save("a.htm", "<meta charset=koi8-r><body bgcolor=\"red\">\xC4\xC1"), "да"},
        {folder.save("d.htm", "<meta charset=iso-2022-jp><body>\x1B$BF|K\\\x1B(B"), "日本"},
        {folder.save("b.htm", "no body"), ""},
        {folder.save("e.htm", "<body><h1>Apple cake</h1><ul><li>apples</ul><p>Mix it."),
            "Apple cake\napples\nMix it."},
        {folder.save("f.htm", "<body>" + QByteArray(300, 'm') + "<p>" + QByteArray(256, 'x')),
            QString(256, 'x')},
        {folder.save("c.htm",
             "<body><!-- <script><p> --><SCRIPT>a('<p>no')</script><p>eider <script>for "
             "(;i<n;);</script>duck"),
            "eider duck"},
        {folder.save("metadata.xml", store), "Provider:\nP\n\nTitle:\nT & U\n\n\n\n" + store},
        {folder.archive("a.pages", {{"index.xml", iWorkDocument("document", "sl", iWorkText("pelican"))}}),
            "pelican"},
        {folder.archive("a.numbers", {{"index.xml", iWorkDocument("document", "ls", iWorkTable)}}),
            "nuthatch"},
        {folder.archive("a.key",
             {{"index.apxl",
                 iWorkDocument("presentation", "keynote2",
                     "<a:size sfa:w='8' sfa:h='6'/><a:slide-list><a:slide><a:notes>" + iWorkText("kite")
                         + "</a:notes></a:slide></a:slide-list>")}}),
            "kite"},
        {folder.save("a.xls", oldWorkbook("lark")), "lark"},
        {folder.archive("a.xlsx",
             {{"xl/sharedStrings.xml",
                 "<sst><si><r><t>o</t></r><r><t>wl</t></r><rPh><t>no</t></rPh></si><si><t>jay</t></si></"
                 "sst>"}}),
            "owl\njay"},
        {folder.archive("a.ods",
             {{"content.xml",
                 "<row "
                 "xmlns:text='text'><cell><text:p>Rent</text:p></cell><cell><text:p>650</text:p></cell></"
                 "row>"}}),
            "Rent\n650"},
        {folder.archive("a.odp", {{"content.xml", "<page xmlns:text='text'><text:p>Agenda</text:p></page>"}}),
            "Agenda"},
        {folder.archive("b.xlsx", {{"xl/worksheets/sheet1.xml", "<c><is><t>inline</t></is></c>"}}), "inline"},
        {folder.archive("a.pptx",
             {{"ppt/slides/slide10.xml", slideWith("ten")}, {"ppt/slides/slide2.xml", slideWith("two")}}),
            "two\nten"},
    };
    Workbench bench;
    for (const auto &[path, text] : cases) {
        // The suffix .log counts as text only because it is passed here, whereas a.cpp shows that
        // an unlisted suffix yields nothing.
        EXPECT_EQ(textOfFile(path, 256, {".log"}), text) << qPrintable(path);
        // QFile::copy does not overwrite, so each case needs a file name of its own, even where
        // the formats are the same.
        ASSERT_TRUE(QFile::copy(path, bench.path(path.section('/', -1))));
    }
    catSettingsBlock request = bench.request();
    // These settings match the arguments of textOfFile above, so the same table holds for the
    // catalog.
    request.textPreviews = true;
    request.textFileSuffixes = QStringList{".log"};
    const CatalogRef catalog = bench.catalog(request);
    for (const auto &[path, text] : cases)
        EXPECT_EQ(QString(fieldAt(catalog, path.section('/', -1), ItemField::TextExcerpt)), text)
            << qPrintable(path);

    // The file and the request are the same as before, so only this preference can account for the
    // empty excerpts.
    bench.prefer("readSpotlightText", false);
    EXPECT_EQ(fieldAt(bench.catalog(request), "a.pptx", ItemField::TextExcerpt), "");
    EXPECT_EQ(textOfFile(folder.path("a.pptx"), 256), "");
}

TEST(Excerpts, AndPicturesAreReadEvenIfTheOtherIsAlreadyKnown)
{
    const SampleFolder folder;
    const QString talk = folder.archive("a.pptx",
        {{"ppt/slides/slide1.xml", slideWith("words")},
            {"docProps/thumbnail.jpeg", savedAs(quarteredPicture(40, 30), "jpg")}});
    // Each round catalogs one half first, text or picture, and then asks for both. The file itself
    // does not change in between, so the update must notice from the settings that a half is
    // lacking.
    for (const bool textComesFirst : {true, false}) {
        Workbench bench;
        ASSERT_TRUE(QFile::copy(talk, bench.path("a.pptx")));
        catSettingsBlock request = bench.request();
        request.textPreviews = textComesFirst;
        request.photoMeta = request.videoMeta = !textComesFirst;
        const CatalogRef catalog = bench.catalog(request);
        // This changes only the local request. The update learns of it through the settings field
        // that storeSettings writes into the catalog.
        request.textPreviews = request.photoMeta = true;
        const auto storeSettings = [&](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::Settings, request.encode());
            return 0;
        };
        ASSERT_EQ(catalog->editFields(storeSettings), 0);
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(fieldAt(catalog, "a.pptx", ItemField::TextExcerpt), "words") << textComesFirst;
        EXPECT_NE(thumbnailAt(catalog, "a.pptx"), "") << textComesFirst;
    }
}

TEST(Excerpts, OfPlainTextEndWithACompleteCharacter)
{
    using namespace std::string_view_literals;
    const struct {
        // A view with a length, because the UTF-16 samples contain zero bytes. Some literals are
        // split after a hex escape, since a following letter such as a or e would be read as
        // another hex digit.
        std::string_view bytes;
        // Counted in bytes of the file. In "größer" the ö takes bytes 3 and 4, so a limit of 3
        // leaves "gr" and 4 leaves "grö". In the UTF-16 cases, 7 bytes end in the middle of the b,
        // and 6 bytes end after the first half of a surrogate pair, which is dropped.
        quint32 limit;
        const char *text;
    } cases[] = {
        {"größer", 3, "gr"},
        {"größer", 4, "grö"},
        {"\xEF\xBB\xBFmark", 99, "mark"},
        {"gr\xF6\xDF"
         "er \x80",
            99, "größer €"},
        {"caf\xE9", 99, "café"},
        {"\xFF\xFE"
         "a\0\xE4\0b\0"sv,
            7, "aä"},
        {"\xFE\xFF\0a\xD8\x3D\xDE\0"sv, 6, "a"},
        {"", 99, ""},
    };
    const SampleFolder folder;
    for (const auto &c : cases) {
        const QString path = folder.save("a.txt", QByteArray(c.bytes.data(), qsizetype(c.bytes.size())));
        EXPECT_EQ(plainTextOf(path, c.limit), QString(c.text));
    }
    // A missing file gives no result at all, unlike the empty file above, whose result is an empty
    // text.
    EXPECT_FALSE(plainTextOf(folder.path("missing.txt"), 99));
}

TEST(Excerpts, OfEmailsUseTheirDeclaredEncoding)
{
    const struct {
        QByteArray mail;
        // Zero means the whole text. Otherwise only the body counts: with a limit of 6, both
        // header lines remain and "a=41 ä" is exactly six characters. Its "=41" is left alone
        // because that mail declares no transfer encoding.
        quint32 limit;
        const char *text;
    } cases[] = {
        {partedMail, 0,
            "From: a@example.org\nTo: b@example.org\nSubject: Größe and möre\n\n"
            "да, a text of more than fifty characters, which is enough\n"},
        {"Bcc: d\nCc: c\nContent-Type: text/plain; charset=iso-8859-1\n\na=41 \xE4 and so on", 6,
            "Cc: c\nBcc: d\n\na=41 ä"},
        {"Subject: =?utf-8?B?w6Q?=\nContent-Type: text/html\nContent-Transfer-Encoding: "
         "base64\n\nPGI+Ym9sZDwvYj4=\n",
            0, "Subject: ä\n\nbold\n"},
        {"From a@b Mon Jan  1 00:00:00 2001\nTo: b\n\nundeclared \xE4\n", 0, "To: b\n\nundeclared ä\n"},
        {"To: b\nContent-Type: multipart/encrypted; boundary=e\n\n--e\n\nsecret\n--e--\n", 0,
            "To: b\n\nContent-Type: multipart/encrypted; boundary=e"},
        {"", 0, ""},
    };
    const SampleFolder folder;
    // The expected texts list the headers in a fixed order, such as From, To and Subject or Cc
    // before Bcc, whatever their order in the mail.
    for (const auto &c : cases)
        EXPECT_EQ(miReadAppleMailFiles(folder.save("a.eml", c.mail), c.limit), c.text);
}

TEST(Excerpts, LoadNothingThatAPageOrEmailLinksTo)
{
    const SampleFolder folder;
    const QByteArray named = folder.save("named/a.css", "p { display: none }").toUtf8();
    // Names the file in four ways: as a linked style sheet, an import, a picture and a table
    // background.
    const QByteArray page = "<body><p>words<link rel=stylesheet type=text/css href='" + named
        + "'><style>@import url(" + named + ");</style><img src='file://" + named + "'><table background='"
        + named + "'><tr><td></table>";
    // Without IN_NONBLOCK, the first read below would wait forever when all is well, as no event
    // is expected.
    const int watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    // The watch is added after the file has been written, so that saving it leaves no event
    // behind.
    ASSERT_GE(inotify_add_watch(watch, named, IN_OPEN), 0);
    EXPECT_EQ(textOfFile(folder.save("a.html", page), 99), "words");
    EXPECT_EQ(textOfFile(folder.save("a.eml", "Content-Type: text/html\n\n" + page), 99), "words\n");
    char events[256];
    EXPECT_LT(read(watch, events, sizeof events), 0);
    // Opening the file on purpose proves that the watch works. Otherwise the absence of events
    // above would mean nothing.
    firstBytesOf(named, 1);
    EXPECT_GT(read(watch, events, sizeof events), 0);
    close(watch);
}

TEST(Excerpts, ReadOnlyTheBeginningOfALongPage)
{
    const SampleFolder folder;
    // The limit of 5 includes line ends, so three of the 40,000 nested blocks are enough for
    // "a\na\na".
    const QByteArray unclosed = "<body>" + QByteArray("<div>a").repeated(40'000);
    EXPECT_EQ(textOfFile(folder.save("a.html", unclosed), 5), "a\na\na");
    EXPECT_EQ(textOfFile(folder.save("a.eml", "Content-Type: text/html\n\n" + unclosed), 5), "a\na\na");
    // No tag is ever closed here, so there is no body to read, however long the search goes on.
    EXPECT_EQ(miGetContentOfHTML(folder.save("b.html", QByteArray("<body a=\"").repeated(200'000))), "");
    // A portion can end anywhere, even inside a tag or entity.
    const QString markup = "<script>if (a<b) c()</script><!-- d > e --><a href='f>g'>&ouml;</a>";
    // The markup is 67 characters long and starts at 4047 plus shift. A cut at a fixed place
    // further on, say at 4200, thus falls on each of its positions once during the loop, inside
    // the script, the comment, the quoted link and the entity.
    for (int shift = 0; shift < markup.size(); ++shift) {
        const QString page = "<i></i>" + QString(4040 + shift, ' ') + markup.repeated(50);
        // Only three characters are compared, so a result that runs on past the limit is accepted
        // as well.
        EXPECT_EQ(extractTextFromHTML(page, 3).left(3), "ööö") << shift;
    }
}

TEST(Excerpts, OfLongListsAndUnclosedTagsAreFast)
{
    QElapsedTimer time;
    time.start();
    for (const char *item : {"<li>a", "<div>a", "<table><tr><td>a", "<pre>a"}) {
        // The cut matters only for the table, whose 16 characters would make 320,000. The other
        // items stay at 120,000 or less.
        const QString page = "<ul>" + QString(item).repeated(20'000).left(250'000);
        EXPECT_EQ(extractTextFromHTML(page).left(5), "a\na\na") << item;
    }
    // One clock runs for all four items. The tags are never closed, so work that grows with the
    // square of the depth would show here.
    EXPECT_LT(time.elapsed(), 15'000);
}

TEST(Excerpts, OfPagesHaveALineForEachBlock)
{
    // Nested blocks that end together make one line break, but two br tags in a row leave an empty
    // line. A line end in the source counts as a space except inside pre. A "less than" sign
    // before a space is text, and one in quotes does not matter to the tag around it. A tag that
    // is cut off at the end of the page is dropped.
    const std::pair<const char *, const char *> cases[] = {
        {"<title>no</title> One "
         "<b>wo</b>rd,\n&nbsp;a&amp;b<div><section>two</section></div>three<br/><BR>four",
            "One word,  a&b\ntwo\nthree\n\nfour"},
        {"<OL class=x><li>a<ul><li>b</ul></ol>c<dl><dt>d<dd>e</dl><table><td>f<td>g</table>h",
            "a\nb\nc\nd\ne\nf\ng\nh"},
        {"a <pre>b\n  c &lt;d></pre> e", "a\nb\n  c <d>\ne"},
        {"<title /><style>p {}</style>One<img src='data:image/png;base64,iVBORw0KGgo", "One"},
        {"<p>3 < 4 and <!doctype x><?y z?>5 > 4<img alt='>'>", "3 < 4 and 5 > 4"},
    };
    for (const auto &[page, text] : cases)
        EXPECT_EQ(extractTextFromHTML(page), text);
}

TEST(Excerpts, OfDamagedEmailsAndPagesRespectTheirLimit)
{
    const SampleFolder folder;
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        const QString mail = folder.save("a.emlx", fuzzer.damaged("420\n" + partedMail).toByteArray());
        // Header lines come on top of the limit of 20, so the bound is taken from the size of the
        // mail.
        EXPECT_LE(miReadAppleMailFiles(mail, 20).size(), 2 * partedMail.size());
        const QByteArray page =
            fuzzer.damaged("<meta charset=koi8-r><body a='>'><p b=\"c\">\xC4").toByteArray();
        // Decoding and removing tags must not yield more characters than the page has bytes,
        // wherever the damage lies.
        EXPECT_LE(miGetContentOfHTML(folder.save("a.html", page)).size(), page.size());
    }
}
