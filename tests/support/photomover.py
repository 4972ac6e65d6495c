"""photomover.py PROGRAMS SCRATCH SECONDS SEED: moves photos about between updates, for tests/randomuse.

In each round, the program catalogs a small disk, and photos get comments, labels and albums. Then they are renamed,
renumbered, exchanged, edited, replaced, copied and restored from backups, as people and other programs do. In between,
people update single folders. After each update of the whole disk, every photo must have its own comment, label and
albums. The rules are in photos/judge.py."""
import collections, dataclasses, os, random, sys

from gi.repository import GLib
from photos.disk import PHOTOS, Camera, Disk, Marks
from photos.judge import Judge, folder_faults
from updates import rounds
from updates.rounds import ZONES, Fault, counts

ALBUMS = 7  # a photo is in those whose bits are in its number, so the albums tell which photo they mean
COPYING = 3  # seconds, after which a file that changes its name or attributes is no longer a new one
MONTH = 30 * 86_400
ABOUT_A_DAY = 86_400 + 7 * 60  # files written exactly a day later could look like those of another time zone


class Round(rounds.Round):
    def __init__(self, number):
        super().__init__(number)
        self.disk, self.files, self.folders = Disk(self.disk_path, camera, self.calendar.minute), [], []
        self.noticed = []  # files that each "Update Folder" may have found since the last update of the disk
        self.albums_waiting = collections.defaultdict(frozenset)

    # What people say about their photos

    def wanted_marks(self, photo):
        dice = random.Random(f"{self.seed} {photo}")
        comment, label, name, albums = (dice.random() < chance for chance in (0.6, 0.4, 0.2, 0.5))
        inside = (album for album in range(ALBUMS) if albums and photo + 1 >> album & 1)
        return Marks(f"photo {photo}" if comment else "", photo % 15 + 1 if label else 0,
                     f"Best {photo}" if name else "", frozenset(inside))

    def catalog(self):
        self.start()
        self.scan(self.disk_path)
        items = self.items()
        self.say(items, {path: self.wanted_marks(photo) for path, photo in self.disk.shown.items()})
        self.ask_all("SetValue", "(ssv)", [
            (items[path], "comment", GLib.Variant("s", f"folder {number}"))
            for path, number in self.disk.folders.items() if random.Random(f"{self.seed} {path}").randrange(2)])
        self.look()
        for file in self.files:
            if file.marks != self.wanted_marks(file.photo):
                sys.exit(f"{file} was not marked as wanted, with the seed {self.seed}")

    def look(self):
        """Remembers what is on the disk and what the program says about it. Returns a fault if it missed a file."""
        items = self.items()
        if missed := [path for path in self.disk.shown if path not in items]:
            return [Fault(f"{self.output.read_text()}\nthe update missed '{missed[0]}'", {self.disk.shown[missed[0]]})]
        said = self.marks(items)
        self.files = [dataclasses.replace(file, marks=said[file.path]) for file in self.disk.look()]
        self.folders = [dataclasses.replace(folder, comment=said[folder.path].comment)
                        for folder in self.disk.look_at_folders()]
        return []

    def update(self):
        if not self.disk.shown:  # an update doesn't believe that everything is gone
            return []
        if not self.scan(self.disk_path, update=True):
            return [Fault(f"{self.output.read_text()}\nthe update was refused", set())]
        files, folders = self.files, self.folders
        if missed := self.look():
            return missed
        judge = Judge(files, self.files, self.wanted_marks, self.albums_waiting, self.noticed)
        faults = [fault for file in self.files if file.path not in self.twins for fault in judge.faults(file)]
        # "Update Folder" takes folders that have exchanged their names for those they were.
        if not self.noticed:
            faults += folder_faults(folders, self.folders)
        self.noticed = []
        return faults

    def update_folder(self, folder):
        """Updates one folder at the top, or all of them. The program can't recognize everything yet, but the next
        update of the disk must still find out. Only missing files about which people wrote nothing are forgotten."""
        marks = {file.photo: file.marks for file in self.files}
        self.noticed.append([dataclasses.replace(file, marks=marks.get(file.photo, Marks()))
                             for file in self.disk.look()])
        self.files = [file for file in self.files if file.path in self.disk.shown or file.marks != Marks()]
        name, = self.values(self.property("catalogList"), "name").popitem()[1]
        super().update_folder(name, folder)

    # What happens to them

    def do(self, name, *values):
        if name == "move":
            self.calendar.advance(COPYING)
        return super().do(name, *values)

    def fill(self):
        """Cameras number the photos of each folder from 1."""
        numbers, dates = collections.Counter(), self.dice.choice(("camera", "copied", "now"))
        folders = self.dice.sample(["100MAKER", "101MAKER", "Trip", "Trip/Day 1", "Trip/Day 2", "Scans"], 4)
        start = self.dice.randrange(PHOTOS)
        for place in range(self.dice.randrange(20, 64)):
            photo = (start + place) % PHOTOS
            folder = folders[place // 7 % len(folders)]
            numbers[folder] += 1
            shot = int(camera.moment(photo).timestamp())
            modified = shot if dates == "camera" else shot + MONTH if dates == "copied" and photo % 2 else 1_720_000_000
            self.do("put", photo, f"{folder}/IMG_{numbers[folder]:04}.{camera.suffix[photo]}", modified,
                    {"camera": shot, "copied": 1_720_000_000, "now": None}[dates])

    def exchange(self, one, other):
        between = f"between{os.path.splitext(one)[1]}"
        for old, new in (one, between), (other, one), (between, other):
            self.do("move", old, new)

    def file(self, suffix=""):
        return self.dice.choice([path for path in self.disk.shown if path.endswith(suffix)])

    def series(self):
        """The files of one kind in a folder."""
        folder, suffix = os.path.dirname(file := self.file()), os.path.splitext(file)[1]
        return sorted(path for path in self.disk.shown
                      if os.path.dirname(path) == folder and os.path.splitext(path)[1] == suffix)

    def folder(self):
        return self.dice.choice(sorted({os.path.dirname(path) for path in self.disk.shown}))

    def new_name(self):
        return f"{self.folder()}/{self.dice.choice(('IMG', 'Holiday'))}_{self.dice.randrange(1, 30):04}.jpg"

    def rename(self):
        file = self.file()
        self.do("move", file, f"{os.path.dirname(file)}/Renamed {self.dice.randrange(1000)}{os.path.splitext(file)[1]}")

    def renumber(self):
        """Each photo of a series gets the name of the next or previous one."""
        if series := self.series()[self.dice.randrange(3):][:self.dice.randrange(2, 10)]:
            folder, suffix = os.path.dirname(series[0]), os.path.splitext(series[0])[1]
            upwards = [*zip(series, [*series[1:], f"{folder}/IMG_0099{suffix}"])][::-1]
            downwards = zip(series[1:], series)  # the first one is replaced
            for old, new in self.dice.choice((upwards, downwards)):
                self.do("move", old, new)

    def exchange_files(self):
        series = self.series()
        self.exchange(self.dice.choice(series), self.dice.choice(series))

    def exchange_namesakes(self):
        file = self.file()  # cameras give the same names in each folder
        namesakes = [other for other in self.disk.shown if os.path.basename(other) == os.path.basename(file)]
        self.exchange(file, self.dice.choice(namesakes))

    def exchange_folders(self):
        one, other = self.folder(), self.folder()
        if not f"{one}/".startswith(f"{other}/") and not f"{other}/".startswith(f"{one}/"):
            self.exchange(one, other)

    def move_folder(self):
        self.do("move", self.folder(), self.dice.choice(("", "New/")) + f"Folder {self.dice.randrange(100)}")

    def move_file(self):
        file = self.file()
        self.do("move", file, f"{self.folder()}/{os.path.basename(file)}")

    def move_over(self):
        self.do("move", self.file("jpg"), self.file("jpg"))

    def remove(self):
        self.do("delete", self.file())

    def copy_file(self):
        self.do("copy", self.file("jpg"), self.new_name(), *self.dice.choice(((), ("-p",))))

    def replace(self):
        """A new photo gets the name of an old one, which is deleted or renamed."""
        file = self.file("jpg")
        if self.dice.randrange(2):
            self.do("move", file, self.new_name())
        self.add(file)

    def add(self, path=None):
        known = {step[1] for step in self.steps if step[0] == "put"}
        if new := [photo for photo in range(PHOTOS) if camera.suffix[photo] == "jpg" and photo not in known]:
            self.do("put", self.dice.choice(new), path or self.new_name(), *self.dice.choice(((), (1_725_000_000,))))

    def write_metadata(self):
        how = self.dice.choice(((), ("-overwrite_original",), ("-overwrite_original_in_place",),
                                ("-overwrite_original", "-P")))
        self.do("write", self.file("jpg"), f"-XMP:Rating={self.dice.randrange(1, 6)}",
                f"-IPTC:Keywords+=word {self.dice.randrange(99)}", *how)

    def write_all(self):
        """Keywords for a whole folder."""
        for file in self.series():
            if file.endswith("jpg"):
                self.do("write", file, f"-IPTC:Keywords+=Trip {self.dice.randrange(99)}", "-overwrite_original")

    def edit_file(self):
        self.do("edit", self.file(), *self.dice.choice((("-rotate", "90"), ("-resize", "50%"), ("-negate",))))

    def restore_backup(self):
        self.do("restore", self.dice.choice(("", f"{self.folder()}/")), *self.dice.choice(((), ("-p",))))

    def update_one_folder(self):
        self.do("update_folder", self.dice.choice(("", self.folder().partition("/")[0])))

    def go_elsewhere(self):
        self.do("travel", self.dice.choice(ZONES))

    def wait(self, seconds):
        self.calendar.advance(seconds)

    def play(self):
        """Returns what is wrong after an update. Most updates are about a day apart. The others follow at once, so new
        files can have the same date as older ones."""
        events = {self.rename: 4, self.renumber: 4, self.exchange_files: 4, self.exchange_namesakes: 4,
                  self.exchange_folders: 3, self.move_folder: 2, self.move_file: 4, self.move_over: 2, self.remove: 2,
                  self.copy_file: 2, self.replace: 4, self.add: 1, self.write_metadata: 4, self.write_all: 3,
                  self.edit_file: 4, self.restore_backup: 1, self.go_elsewhere: 1, self.update_one_folder: 4}
        self.fill()
        self.do("catalog")
        for _ in range(3):
            if self.dice.randrange(3):
                self.do("wait", ABOUT_A_DAY)
            for event in self.dice.choices([*events], [*events.values()], k=self.dice.randrange(1, 7)):
                if self.disk.shown:
                    event()
                    counts[event.__name__] += 1
            counts["updates"] += 1
            if faults := self.do("update"):
                return faults
        return []


SAME_VIEWS = 1000  # seeds that share their pictures, so that a failed round can be repeated on its own
camera = Camera(rounds.scratch / "camera", rounds.seed // SAME_VIEWS * SAME_VIEWS)
rounds.play_rounds(Round)
