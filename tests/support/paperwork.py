"""paperwork.py PROGRAMS SCRATCH SECONDS SEED: does paperwork between updates, for tests/randomuse.

Letters, bills, scans, recordings, songs and films are saved, filed away, renumbered, retagged and replaced, as people
and common programs do it every week. Meanwhile, days pass for the program's clock and the dates of files. After each
update, every document must have its own comment, label and place in albums, and new ones get theirs. The rules are in
papers/judge.py."""
import collections, dataclasses, os, random, re

from gi.repository import GLib
from papers.desk import TEXTS, Desk, Words
from papers.judge import Judge
from papers.office import EDITS, KINDS, Office
from updates import rounds
from updates.rounds import ZONES, Fault, counts

CATALOGS = "Home", "Archive"
CAPTION = "IPTCCaption"
UPDATES = 6  # in each round
MINUTE, DAY = 60, 86_400
UNPACKED = 1_500_000_000  # the date of files in an old archive
# Disks with lasting file numbers, without them, and without even creation dates
FILE_SYSTEMS = "ext4", "ext4", "exfat", "ntfs"
FOLDERS = {"Letters": ("odt", "docx", "txt"), "Tables": ("ods",), "Notes": ("txt",), "Garden": ("txt", "pdf"),
           "Bills": ("pdf",), "Scans": ("jpg",), "Receipts": ("png",), "Recordings": ("m4a",), "Music": ("mp3",),
           "Stick": ("mp3",), "Videos": ("mp4",)}


class Round(rounds.Round):
    def __init__(self, number):
        self.file_system = random.Random(f"disk {number}").choice(FILE_SYSTEMS)
        super().__init__(number, self.file_system, {"TAVROLIND_NO_BIRTHS": "1"} if self.file_system == "ntfs" else {})
        self.disk = Desk(self.disk_path, office)
        for name in CATALOGS:
            self.disk.make_folder(self.disk_path / name)
        self.numbers = collections.Counter()
        self.trash = {}  # where things were, by their paths there
        self.papers = {}  # at the last update
        self.last = {}  # each document as it was when it was last in a catalog
        self.words, self.folder_words = {}, {}  # what people have said about each document and folder
        self.by_name = set()  # catalogs in which people have updated a folder since their last update

    # The program

    def catalog(self):
        self.start()
        for name in CATALOGS:
            for number in range(3):  # an update doesn't believe that everything is gone
                (self.disk_path / name / f"Manual {number}.txt").write_text(f"Read this carefully. {number}\n" * 9)
            self.scan(self.disk_path / name)
        self.papers = self.disk.papers(CATALOGS)
        self.last = dict(self.papers)

    def comment(self):
        """People say something about the documents and folders that are new to them."""
        items = self.items()
        new = {path: document for path, document in self.disk.shown.items()
               if path in items and document in self.papers and document not in self.words}
        wanted = {path: self.wanted_words(document) for path, document in new.items()}
        folders = {path: number for path, number in self.folders().items()
                   if number not in self.folder_words and path in items}
        comments = {path: f"folder {number}" if random.Random(f"{self.seed} folder {number}").randrange(2) else ""
                    for path, number in folders.items()}
        self.say(items, wanted | {path: Words(comment) for path, comment in comments.items()})
        self.ask_all("SetValue", "(ssv)", [(items[path], CAPTION, GLib.Variant("s", words.caption))
                                           for path, words in wanted.items() if words.caption])
        self.words |= {new[path]: words for path, words in wanted.items()}
        self.folder_words |= {folders[path]: comment for path, comment in comments.items()}

    def take_back(self, path):
        """People remove a comment and label."""
        document, items = self.disk.shown.get(path), self.items()
        if path in items and document in self.words:
            self.ask_all("SetValue", "(ssv)", [(items[path], "comment", GLib.Variant("s", "")),
                                               (items[path], "labelIndexNumber", GLib.Variant("i", 0))])
            self.words[document] = dataclasses.replace(self.words[document], comment="", label=0)

    def folders(self):
        """Those in catalogs, with their numbers."""
        return {path: number for path, number in self.disk.folders.items()
                if path.startswith(CATALOGS) and path not in CATALOGS}

    def wanted_words(self, document):
        dice = random.Random(f"{self.seed} {document}")
        comment, label, album, caption = (dice.random() < chance for chance in (0.6, 0.4, 0.4, 0.5))
        return Words(f"document {document}" if comment else "", document // 10 % 15 + 1 if label else 0,
                     albums=frozenset({document} if album else ()),
                     caption=f"film {document}" if caption and KINDS[document % 10] == "mp4" else "")

    def update(self, *catalogs):
        before, now = self.papers, self.disk.papers(CATALOGS)
        # Words may arrive with the second update if a file has moved to the other catalog.
        have_crossed = any(document in before and before[document].catalog != paper.catalog
                           for document, paper in now.items())
        for name in catalogs * (2 if have_crossed else 1):
            self.scan(self.disk_path / name, update=True)
        items = self.items()
        if missed := [paper for paper in now.values() if paper.path not in items]:
            return [Fault(f"the update missed '{missed[0].path}'", {missed[0].document})]
        said, captions = self.marks(items), self.values((items[paper.path] for paper in now.values()), CAPTION)
        self.papers = {document: dataclasses.replace(paper, words=Words(
            **vars(said[paper.path]), caption=captions[items[paper.path]][0])) for document, paper in now.items()}
        judge = Judge(before, self.papers, self.words, self.last, self.disk.origins, self.file_system)
        faults = [fault for paper in self.papers.values() for fault in judge.faults(paper)]
        self.last |= self.papers
        folders = {path: (number, said[path].comment) for path, number in self.folders().items()}
        # If a disk has no folder numbers, "Update Folder" goes by the names of folders, too.
        if self.file_system == "ext4" or not self.by_name.intersection(catalogs):
            faults += judge.folder_faults(self.folder_words, folders)
        self.by_name.difference_update(catalogs)
        self.folder_words |= folders.values()
        self.words |= {document: paper.words for document, paper in self.papers.items()
                       if document in self.words or paper.words != Words()}
        self.disk.changed -= now.keys()
        self.disk.copied -= now.keys()
        return faults

    def update_folder(self, catalog, folder):
        self.by_name.add(catalog)
        super().update_folder(catalog, folder)

    def changed_catalogs(self):
        """In any order."""
        def contents(papers, catalog):
            return {paper.path: paper.document for paper in papers.values() if paper.catalog == catalog}
        now = self.disk.papers(CATALOGS)
        changed = {paper.catalog for paper in now.values() if paper.is_changed or paper.is_copy}
        return [name for name in self.dice.sample(CATALOGS, 2)
                if name in changed or contents(now, name) != contents(self.papers, name)]

    def do(self, name, *values):
        self.calendar.advance(5 * DAY if name == "update" else DAY if name == "put" and not self.papers else 3 * MINUTE)
        return super().do(name, *values)

    # What happens to the files

    def number(self, kind=""):
        self.numbers[kind] += 1
        return self.numbers[kind]

    def new(self, path):
        """The number of a new document of this kind."""
        kind = path.rpartition(".")[2]
        return 10 * self.number(kind) + KINDS.index(kind)

    def add(self, path, *dates):
        self.do("put", self.new(path), path, *dates)

    def fill(self):
        for folder, suffixes in FOLDERS.items():
            for number in range(1, self.dice.randrange(3, 8)):
                suffix = self.dice.choice(suffixes)
                name = {"jpg": f"scan{number:04}", "png": f"receipt {number}", "mp3": f"{number:02}",
                        "mp4": f"MVI_{number:04}", "m4a": f"Interview {number}"}.get(suffix, f"{folder} {number}")
                self.add(f"Home/{folder}/{name}.{suffix}")
        for path in ("Notes/notes.txt", "Garden/notes.txt", "Downloads/invoice.pdf", "Downloads/statement.pdf",
                     "Recordings/Recording.m4a", "Letters/Sent/letter.odt", "Letters/letter.odt"):
            self.add(f"Home/{path}")
        for number in range(1, 6):
            self.add(f"Archive/Old/paper {number}.{self.dice.choice(('pdf', 'odt', 'jpg', 'mp4'))}")

    def file(self, *suffixes):
        """A random file of these kinds, or an empty text."""
        found = [path for path in self.disk.shown if path.endswith(suffixes) and path.startswith(CATALOGS)]
        return self.dice.choice(found) if found else ""

    def series(self, *suffixes):
        """Files of one kind in a folder, in the order of their names."""
        folder, suffix = os.path.split(file := self.file(*suffixes))[0], os.path.splitext(file)[1]
        return sorted(path for path in self.disk.shown if os.path.dirname(path) == folder and path.endswith(suffix))

    def way(self):
        return self.dice.choice(("anew", "anew", "in place"))

    def save_text(self):
        self.do("save", self.file(*TEXTS), self.way())

    def save_and_file(self):
        if file := self.file(*TEXTS):
            self.do("save", file, self.way())
            self.move_into(file, self.dice.choice(("Sent", "2025")))

    def move_into(self, file, folder):
        """A folder beside the file. Nothing is replaced."""
        new = f"{os.path.dirname(file)}/{folder}/{os.path.basename(file)}"
        if new not in self.disk.shown:
            self.do("move", file, new)

    def save_new_version(self):
        if file := self.file(*TEXTS):
            name, suffix = os.path.splitext(file)
            self.do("save_as", self.new(file), file, f"{name} v{self.number()}{suffix}")
            if self.dice.randrange(2):
                self.do("delete", file)

    def change_copy(self):
        """Last month's letter is the model for the next one."""
        if file := self.file(*TEXTS):
            name, suffix = os.path.splitext(file)
            copy = f"{name} (copy){suffix}"
            self.do("copy", self.new(file), file, copy, "-p")
            self.do("save", copy, self.way())
            self.do("move", copy, f"{os.path.dirname(file)}/Letter {self.number()}{suffix}")

    def put_aside(self):
        if file := self.file(*TEXTS):
            old = f"{os.path.dirname(file)}/old/{os.path.basename(file)}"
            if old not in self.disk.shown:
                self.do("move", file, old)
                self.do("save_as", self.new(file), old, file)

    def write_notes(self):
        """One notes.txt is deleted, and another one written elsewhere."""
        if file := self.file("/notes.txt"):
            self.do("delete", file)
            self.add(f"{self.folder()}/notes.txt")

    def folder(self):
        return self.dice.choice(sorted({os.path.dirname(path) for path in self.disk.shown if path.startswith("Home/")}))

    def download(self):
        """The old download is filed away, perhaps with a better name, and the next one gets its name."""
        file = f"Home/Downloads/{self.dice.choice(('invoice', 'statement', 'scan'))}.pdf"
        if file in self.disk.shown:
            folder = self.dice.choice(("Bills", "Bills/2025", "Downloads"))
            addition = self.dice.choice(("", f" {self.number()}", " tax 2025"))
            new = f"Home/{folder}/{os.path.basename(file)[:-4]}{addition}.pdf"
            if new in self.disk.shown:
                return
            self.do("move", file, new)
        self.add(file)

    def download_twice(self):
        if file := self.file(".pdf"):
            second = f"{file[:-4]} (1).pdf"
            self.do("copy", self.new(file), file, second)
            if not self.dice.randrange(3):
                self.update_one_folder()
            self.do("delete", file)
            self.do("move", second, file)

    def replace_by_corrected(self):
        self.do("save", self.file(".pdf"), "anew")

    def unpack(self):
        number = self.number()
        for name in ("notes.txt", "invoice.pdf", "letter.odt", "scan0001.jpg", "01.mp3"):
            self.add(f"Home/Downloads/archive {number}/{name}", UNPACKED + number * DAY)

    def renumber(self, files, first=1):
        """All files get numbers without gaps. None is replaced."""
        moves = [(old, self.numbered(old, number)) for number, old in enumerate(files, first)]
        for old, new in moves if all(new <= old for old, new in moves) else reversed(moves):
            if new not in self.disk.shown:
                self.do("move", old, new)

    @staticmethod
    def numbered(path, number):
        return re.sub(r"\d+(?=\.\w+$)", lambda old: f"{number:0{len(old[0])}}", path)

    def scans(self):
        return [path for path in self.series("jpg", "png", "mp4") if path[-5].isdigit()]

    def delete_page(self):
        if scans := self.scans():
            self.do("delete", scans.pop(self.dice.randrange(len(scans))))
            self.renumber(scans)

    def insert_page(self):
        if scans := self.scans():
            place = self.dice.randrange(len(scans))
            self.renumber(scans[place:], int(re.search(r"(\d+)\.\w+$", scans[place])[1]) + 1)
            if scans[place] not in self.disk.shown:
                self.add(scans[place])

    def edit_scans(self):
        """All pages are cropped, turned or corrected, and some are left out."""
        if scans := [path for path in self.scans() if not path.endswith("mp4")]:
            edit = self.dice.choice([*EDITS])
            for path in scans:
                self.do("edit", path, edit)
            for path in scans[:(left_out := self.dice.randrange(3))]:
                self.do("delete", path)
            self.renumber(scans[left_out:])

    def scan_more(self):
        """The old pages are filed away, and the scanner begins at 1 again."""
        if scans := self.scans():
            folder = self.number()
            for path in scans:
                self.move_into(path, f"Papers {folder}")
            for path in scans[:self.dice.randrange(1, len(scans) + 1)]:
                if path not in self.disk.shown:
                    self.add(path)

    def record(self):
        file = "Home/Recordings/Recording.m4a"
        self.do("move", file, f"Home/Recordings/{self.dice.choice(('Interview', 'Song'))} {self.number()}.m4a")
        self.add(file)

    def retag(self):
        """As programs for music do it: the new name comes from the new tags."""
        for path in self.series("mp3", "m4a", "mp4"):
            folder, suffix = os.path.dirname(path), os.path.splitext(path)[1]
            self.do("save", path, "anew")
            self.do("move", path, f"{folder}/Album/Title {self.disk.shown[path]}{suffix}")

    def replace_songs(self):
        songs = self.series("mp3")
        for path in songs:
            self.do("delete", path)
        for path in songs:
            self.add(path)

    def rename_folder(self):
        folder = self.folder()
        if folder.count("/"):
            self.do("move", folder, f"{os.path.dirname(folder)}/Folder {self.number()}")

    def update_one_folder(self):
        self.do("update_folder", "Home", self.dice.choice(("", self.folder().split("/")[1])))

    def move_to_other_catalog(self):
        file = self.file("")
        folder = {"Home": "Archive/Old", "Archive": "Home/Garden"}[file.partition("/")[0]]
        for path in self.dice.choice(([file], self.series(os.path.splitext(file)[1]))):
            if (new := f"{folder}/{os.path.basename(path)}") not in self.disk.shown:
                self.do("move", path, new)

    def delete_by_mistake(self):
        """A scheduled update runs before people notice it, which may take weeks."""
        thing, trashed = self.dice.choice((self.file(""), self.folder())), f"Trash/{self.number()}"
        self.do("move", thing, trashed)
        self.trash[trashed] = thing
        self.clear_up()
        faults = self.do("update", *CATALOGS)
        if self.dice.randrange(2):
            self.restore_from_trash()
        return faults

    def clear_up(self):
        """Otherwise, the program asks about folders that are empty now, and keeps what was in them."""
        if self.disk.empty_folders():
            self.do("tidy")

    def restore_from_trash(self):
        if self.trash:
            trashed, thing = self.trash.popitem()
            if not (self.disk_path / thing).exists():
                self.do("move", trashed, thing)

    def think_again(self):
        """Before the next update, the program may take edited scans for other files."""
        if known := [paper.path for paper in self.papers.values()
                     if self.disk.shown.get(paper.path) == paper.document not in self.disk.changed]:
            self.do("take_back", self.dice.choice(known))

    def restore_backup(self):
        self.do("restore", self.folder(), *self.dice.choice(((), ("-p",))))

    def go_elsewhere(self):
        self.do("travel", self.dice.choice(ZONES))

    def play(self):
        """Returns what is wrong after an update."""
        habits = {
            self.save_text: 4, self.save_and_file: 4, self.save_new_version: 2, self.change_copy: 2, self.put_aside: 1,
            self.write_notes: 1, self.download: 7, self.download_twice: 2, self.replace_by_corrected: 1, self.unpack: 1,
            self.delete_page: 1.5, self.insert_page: 1.5, self.edit_scans: 3, self.scan_more: 2, self.record: 3,
            self.retag: 2, self.replace_songs: 2, self.rename_folder: 3, self.update_one_folder: 2,
            self.move_to_other_catalog: 2, self.delete_by_mistake: 1, self.restore_from_trash: 1,
            self.restore_backup: 1, self.think_again: 1, self.go_elsewhere: 0.5}
        self.fill()
        self.do("catalog")
        self.do("comment")
        for _ in range(UPDATES):
            for habit in self.dice.choices([*habits], [*habits.values()], k=self.dice.randrange(1, 6)):
                if faults := habit():
                    return faults
                counts[habit.__name__] += 1
            self.clear_up()
            counts["updates"] += 1
            if faults := self.do("update", *self.changed_catalogs()):
                return faults
            self.do("comment")
        return []


office = Office(rounds.scratch / "office")
rounds.play_rounds(Round)
