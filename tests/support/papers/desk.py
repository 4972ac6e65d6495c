"""A disk with the paperwork of a household."""
import dataclasses, os, shutil

from photos.disk import Disk, Marks

TEXTS = ".txt", ".odt", ".ods", ".docx"
SCANS = ".jpg", ".png"
ALIKE = *SCANS, ".mp3", ".m4a", ".mp4"  # tell after an edit which one they are


@dataclasses.dataclass(frozen=True)
class Words(Marks):
    """What people have said about a document."""
    caption: str = ""  # of a film, in its sidecar


@dataclasses.dataclass(frozen=True)
class Paper:
    """A document in a catalog. However people save, rename and move it, it keeps its number."""
    document: int
    path: str
    folder: int  # its number
    is_changed: bool  # since the last update that found it
    is_copy: bool  # made since then from a backup
    words: Words = Words()

    @property
    def name(self):
        return os.path.basename(self.path)

    @property
    def suffix(self):
        return os.path.splitext(self.path)[1]

    @property
    def place(self):
        """The folder may have been renamed."""
        return self.folder, self.name

    @property
    def catalog(self):
        return self.path.partition("/")[0]


class Desk(Disk):
    """Each method is a step that people or other programs take. Steps without their files do nothing."""

    def __init__(self, path, office):
        super().__init__(path, office)
        self.changes = {}  # to each document since it was made
        self.origins = {}  # the document that another one was made from
        self.changed, self.copied = set(), set()  # documents, since the last update that found them

    def papers(self, catalogs):
        def paper(path, document):
            return Paper(document, path, self.folders[os.path.dirname(path)], document in self.changed,
                         document in self.copied)
        return {document: paper(path, document) for path, document in self.shown.items() if path.startswith(catalogs)}

    def put(self, document, path, modified=None):
        """A new document arrives here, or replaces another one. Unpacked files keep their old dates."""
        self.changes[document] = ()
        self.make_folder((self.path / path).parent)
        self.write(document, path, "anew")
        if modified:
            os.utime(self.path / path, (modified, modified))

    def write(self, document, path, way):
        """LibreOffice and GNOME's editor write a new file and then replace the old one. Others write into it."""
        file, new = self.path / path, self.path / "saving.part"
        shutil.copyfile(self.camera.file(document, self.changes[document], path.rpartition(".")[2]),
                        file if way == "in place" else new)
        if way != "in place":
            new.rename(file)
        self.shown[path] = document

    def save(self, path, way):
        """With changes, or new tags."""
        self.change(path, "saved", way)

    def edit(self, path, change):
        """Improves a scan. Nobody turns one that is already straight."""
        if change != "straightened" or change not in self.changes.get(self.shown.get(path), ()):
            self.change(path, change, "anew")

    def change(self, path, change, way):
        if document := self.shown.get(path):
            self.changes[document] += (change,)
            self.changed.add(document)
            self.write(document, path, way)

    def save_as(self, document, old, new):
        """Under another name or in another folder. The old file stays as it is."""
        if origin := self.shown.get(old):
            self.origins[document] = origin
            self.put(document, new)

    def copy(self, document, old, new, *options):
        if origin := self.shown.get(old):
            super().copy(old, new, *options)
            self.shown[new], self.origins[document], self.changes[document] = document, origin, self.changes[origin]

    def empty_folders(self):
        return [folder for folder in self.folders if folder.count("/") and not os.listdir(self.path / folder)]

    def tidy(self):
        """Removes empty folders."""
        while empty := self.empty_folders():
            for folder in empty:
                (self.path / folder).rmdir()
                del self.folders[folder]

    def restore(self, folder, *options):
        """Everything in the folder is copied back from a backup."""
        for path in self.files(f"{folder}/"):
            Disk.copy(self, path, f"{path}.part", *options)
            self.move(f"{path}.part", path)
            self.copied.add(self.shown[path])
            if "-p" not in options:
                self.changed.add(self.shown[path])
