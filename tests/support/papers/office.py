"""Makes the papers, scans, recordings, songs and films of a household, as common programs save them. Everything is
made when it's first needed, and kept for the next round. It only depends on the document's number and its changes."""
import io, random, subprocess, zipfile, zlib

KINDS = "txt", "odt", "ods", "docx", "pdf", "jpg", "png", "m4a", "mp3", "mp4"  # the last digits of their numbers
BATCH = 24  # pages that are drawn at once
DRAFTS = 3  # versions of a letter that look different
EDITS = {"cropped": ("-crop", "85%x90%+20+30", "+repage"), "turned": ("-rotate", "90"),
         "brightened": ("-brightness-contrast", "10x20"), "straightened": ("-background", "white", "-rotate", "1.5")}
WORDS = """the of and to in is that for it with as was on be at by this have from or one had not but what all were
when we there can an your which their said if will each about how up out them then she many some so these would
other into has more her two like him see time could no make than first been its who now people my made over did down
only way find use may water long little very after words called just where most know account payment office
insurance contract amount invoice delivery kind regards letter enclosed please number city house garden school
meeting monday friday january april september""".split()
SHOPS = "Miller & Sons", "City Power and Water", "Northern Telephone", "Garden Center West", "Bookshop at the Bridge"


def pdf_of(pages):
    """Each page is a list of lines with their place and size."""
    objects = [b"<< /Type /Catalog /Pages 2 0 R >>", b"", b"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"]
    kids = []
    for lines in pages:
        text = "".join(f"BT /F1 {size} Tf {x} {y} Td ({words}) Tj ET\n" for x, y, size, words in lines)
        data = zlib.compress(text.encode())
        objects.append(b"<< /Length %d /Filter /FlateDecode >>\nstream\n%s\nendstream" % (len(data), data))
        objects.append(b"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents %d 0 R "
                       b"/Resources << /Font << /F1 3 0 R >> >> >>" % len(objects))
        kids.append(b"%d 0 R" % len(objects))
    objects[1] = b"<< /Type /Pages /Kids [%s] /Count %d >>" % (b" ".join(kids), len(kids))
    file, places = bytearray(b"%PDF-1.4\n"), []
    for number, content in enumerate(objects, 1):
        places.append(len(file))
        file += b"%d 0 obj\n%s\nendobj\n" % (number, content)
    start = len(file)
    file += b"xref\n0 %d\n0000000000 65535 f \n" % (len(objects) + 1)
    file += b"".join(b"%010d 00000 n \n" % place for place in places)
    return bytes(file + b"trailer\n<< /Size %d /Root 1 0 R >>\nstartxref\n%d\n%%%%EOF\n" % (len(objects) + 1, start))


def paragraphs(document, version):
    """Whoever changes a letter changes a few words and adds some."""
    dice, changes = random.Random(document), random.Random(f"{document} {version}")
    found = [[dice.choice(WORDS) for _ in range(dice.randrange(8, 90))] for _ in range(dice.randrange(2, 8))]
    for _ in range(version):
        paragraph = changes.choice(found)
        paragraph[changes.randrange(len(paragraph))] = changes.choice(WORDS)
        paragraph += changes.choices(WORDS, k=changes.randrange(12))
    return [f"Document {document}", *(" ".join(words).capitalize() + "." for words in found)]


def letter_page(document, version=0):
    lines, y = [(72, 780, 16, random.Random(document).choice(SHOPS))], 730
    for paragraph in paragraphs(document, version):
        line = ""
        for word in [*paragraph.split(), None]:
            if word is None or len(line) + len(word) > 82:
                lines.append((72, y, 11, line))
                line, y = "", y - 14
            line += f"{word} "
        y -= 10
    return lines


def bill_pages(document, version):
    """Bills of the same shop look much the same."""
    dice = random.Random(f"{document} {version}")
    lines = [(72, 780, 20, SHOPS[document // 10 % len(SHOPS)]), (72, 740, 11, f"Invoice {1000 + document}"),
             (400, 740, 11, f"Date: {dice.randrange(1, 29)} {dice.choice(('January', 'May', 'July'))}")]
    for row in range(dice.randrange(2, 14)):
        lines += [(72, 690 - 16 * row, 11, " ".join(dice.choices(WORDS, k=3))),
                  (460, 690 - 16 * row, 11, f"{dice.randrange(100, 90_000) / 100:.2f}")]
    return [lines, *(letter_page(document) for _ in range(document % 3 // 2))]


def zipped(files):
    data = io.BytesIO()
    with zipfile.ZipFile(data, "w") as archive:
        for name, content in files.items():
            archive.writestr(zipfile.ZipInfo(name), content,
                             zipfile.ZIP_STORED if name == "mimetype" else zipfile.ZIP_DEFLATED)
    return data.getvalue()


def open_document(kind, texts, thumbnail):
    """A letter (odt) or table (ods) as LibreOffice saves it."""
    body = {"odt": "text", "ods": "spreadsheet"}[kind]
    names = " ".join(f'xmlns:{prefix}="urn:oasis:names:tc:opendocument:xmlns:{prefix}:1.0"'
                     for prefix in ("office", "text", "table", "meta", "manifest"))
    content = "".join(f"<text:p>{text}</text:p>" for text in texts)
    if kind == "ods":
        rows = "".join(f"<table:table-row><table:table-cell><text:p>{text}</text:p></table:table-cell>"
                       "</table:table-row>" for text in texts)
        content = f'<table:table table:name="Sheet1">{rows}</table:table>'
    mime = f"application/vnd.oasis.opendocument.{body}"
    return zipped({
        "mimetype": mime, "Thumbnails/thumbnail.png": thumbnail,
        "content.xml": f'<?xml version="1.0" encoding="UTF-8"?><office:document-content {names} office:version="1.3">'
                       f"<office:body><office:{body}>{content}</office:{body}></office:body></office:document-content>",
        "META-INF/manifest.xml": f'<manifest:manifest {names}><manifest:file-entry manifest:full-path="/" '
                                 f'manifest:media-type="{mime}"/></manifest:manifest>'})


def word_document(texts):
    schema = "http://schemas.openxmlformats.org"
    main = "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"
    content = "".join(f"<w:p><w:r><w:t>{text}</w:t></w:r></w:p>" for text in texts)
    return zipped({
        "[Content_Types].xml": f'<Types xmlns="{schema}/package/2006/content-types"><Default Extension="rels" '
                               'ContentType="application/vnd.openxmlformats-package.relationships+xml"/>'
                               f'<Override PartName="/word/document.xml" ContentType="{main}"/></Types>',
        "_rels/.rels": f'<Relationships xmlns="{schema}/package/2006/relationships"><Relationship Id="rId1" '
                       f'Type="{schema}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/>'
                       "</Relationships>",
        "word/document.xml": f'<w:document xmlns:w="{schema}/wordprocessingml/2006/main"><w:body>{content}</w:body>'
                             "</w:document>"})


class Office:
    def __init__(self, folder):
        folder.mkdir()
        self.folder = folder

    def file(self, document, changes, suffix):
        """Two versions of a song, recording or film differ only in their tags."""
        file = self.folder / f"{' '.join([str(document), *changes])}.{suffix}"
        if not file.exists():
            getattr(self, f"make_{suffix}")(document, changes, file)
        return file

    def make_txt(self, document, changes, file):
        file.write_text("\n\n".join(paragraphs(document, len(changes))))

    def make_odt(self, document, changes, file):
        thumbnail = self.page(document * DRAFTS + len(changes) % DRAFTS, "small", "-sDEVICE=pnggray", "-r22")
        texts = paragraphs(document, len(changes))
        file.write_bytes(open_document(file.suffix[1:], texts, thumbnail.read_bytes()))

    make_ods = make_odt

    def make_docx(self, document, changes, file):
        file.write_bytes(word_document(paragraphs(document, len(changes))))

    def make_pdf(self, document, changes, file):
        file.write_bytes(pdf_of(bill_pages(document, len(changes))))

    def page(self, number, size, *options):
        """A picture of a letter, and of others with the same last digit, because those are needed next."""
        batch, place = divmod(number // 10, BATCH)
        name = f"{size} {batch} {number % 10}"
        if not (self.folder / f"{name} 1").exists():
            pages = [letter_page(*divmod((batch * BATCH + page) * 10 + number % 10, DRAFTS)) for page in range(BATCH)]
            subprocess.run(["gs", "-q", "-dBATCH", "-dNOPAUSE", "-dTextAlphaBits=4", *options,
                            f"-sOutputFile={self.folder}/{name} %d", "-"], input=pdf_of(pages), check=True)
        return self.folder / f"{name} {place + 1}"

    def make_jpg(self, document, changes, file):
        """A scanned page."""
        source, options = self.page(document, "large", "-sDEVICE=jpeggray", "-r75"), ()
        if changes:
            source, options = self.file(document, changes[:-1], file.suffix[1:]), EDITS[changes[-1]]
        subprocess.run(["convert", source, *options, file], check=True)

    make_png = make_jpg

    def make_m4a(self, document, changes, file):
        dice = random.Random(document)
        pitch, rate, length = dice.randrange(100, 900), dice.uniform(1, 9), dice.uniform(3, 40)
        sound = f"sine=frequency={pitch}:duration={length:.2f},tremolo=f={rate:.2f}"
        self.encode(["-f", "lavfi", "-i", sound, "-ar", "16000", "-b:a", "24k"], document, changes, file)

    make_mp3 = make_m4a

    def make_mp4(self, document, changes, file):
        length = random.Random(document).uniform(1, 9)
        film = f"life=size=96x64:rate=5:random_seed={document}:ratio=0.3:mold=10,trim=duration={length:.1f}"
        self.encode(["-f", "lavfi", "-i", film, "-c:v", "mpeg4", "-q:v", "4"], document, changes, file)

    def encode(self, options, document, changes, file):
        """Phones and cameras write no title. Programs for music do."""
        if changes:
            options = ["-i", self.file(document, (), file.suffix[1:]), "-c", "copy"]
        title = f"title=Song {document}" + f" ({len(changes)})" * bool(changes)
        has_title = changes or file.suffix == ".mp3"
        subprocess.run(["ffmpeg", "-loglevel", "error", *options, *["-metadata", title] * bool(has_title), file],
                       check=True, stdin=subprocess.DEVNULL)
