"""photomover.py PROGRAMS SCRATCH SECONDS SEED: moves photos about between updates, for tests/randomuse.

In each round, the program catalogs a small disk, and photos get comments, labels and albums. Then they are renamed,
renumbered, exchanged, edited, replaced, copied and restored from backups, as people and other programs do. In between,
people update single folders. After each update of the whole disk, every photo must have its own comment, label and
albums. Each round has its own seed, one more than that of the
round before, so SEED repeats a failed round. After a failure, the script leaves out whatever isn't needed for it, and
prints the steps that are left. The rules are in photos/judge.py."""
import collections, contextlib, dataclasses, datetime, itertools, json, os, pathlib, random, shutil, signal, subprocess
import sys, time

import computer
from gi.repository import Gio, GLib
from photos.disk import PHOTOS, Camera, Disk, Marks
from photos.judge import Judge, folder_faults

programs, scratch, seconds, seed = sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])
ALBUMS = 7  # a photo is in those whose bits are in its number, so the albums tell which photo they mean
ZONES = "UTC", "America/New_York", "Asia/Tokyo", "Asia/Kolkata"
COPYING = 3  # seconds, after which a file that changes its name or attributes is no longer a new one
SHRINKING = 90  # seconds
MONTH = 30 * 86_400


class Round(computer.Computer):
    """A new disk and a new database."""
    number = itertools.count(1)

    def __init__(self, number):
        home = scratch / f"round {next(Round.number)}"
        self.disk, self.dice, self.steps = Disk(home / "disk", camera), random.Random(number), []
        self.seed, self.zone, self.files, self.folders = number, ZONES[0], [], []
        self.copied = 0  # when the last copy was made
        self.has_updated_folder = False  # since the last update of the disk
        self.albums_waiting = collections.defaultdict(frozenset)
        database = home / "database"
        database.mkdir()
        volumes = home / "volumes.json"
        volumes.write_text(json.dumps([{"mountPath": "/", "name": "System"}, {
            "mountPath": str(self.disk.path), "name": "Disk", "fileSystem": "ext4", "totalBytes": 64_000_000_000,
            "birth": 1_700_000_000, "uuid": "0001-0000", "removable": True, "internal": False}]))
        super().__init__(home, {"dbFolderPath": database},
                         {"TAVROLIND_VOLUMES": str(volumes), "QT_QPA_PLATFORM": "offscreen"})
        self.bus.signal_subscribe(None, computer.SCRIPTING, "AlertShown", computer.PATH, None, Gio.DBusSignalFlags.NONE,
                                  lambda *_: self.answer())

    # The program

    def start(self):
        self.environment["TZ"] = self.zone
        self.launch(programs, "--unattended")
        self.until(lambda: self.has_started())

    def has_started(self):
        try:
            return self.property("numCatalogs") is not None
        except GLib.Error:
            return False

    def until(self, test):
        end = time.monotonic() + computer.PATIENCE
        while not test():
            if self.program.poll() is not None or time.monotonic() > end:
                sys.exit(f"{self.output.read_text()}\nthe program ended or hangs, with the seed {self.seed}")
            time.sleep(0.005)

    def quit(self):
        self.program.send_signal(signal.SIGTERM)
        self.program.wait(computer.PATIENCE)

    def scan(self, **options):
        options = {name: GLib.Variant("b", value) for name, value in options.items()}
        if result := self.call("SimpleCatalog", "(sa{sv})", str(self.disk.path), options):
            sys.exit(f"cataloging failed with {result}, with the seed {self.seed}")
        self.until(lambda: not self.property("catalogingInProgress"))

    def answer(self):
        """Presses the first button, which never removes anything."""
        self.bus.call(computer.BUS, computer.PATH, computer.SCRIPTING, "AnswerAlert", GLib.Variant("(i)", (1000,)), None,
                      0, 1000 * computer.PATIENCE, None, None)

    def ask_all(self, method, kinds, questions):
        """Asks everything at once, which is much faster."""
        results = {}

        def take(_, result, number):
            results[number] = result

        for number, question in enumerate(questions):
            self.bus.call(computer.BUS, computer.PATH, computer.SCRIPTING, method, GLib.Variant(kinds, question), None,
                          0, 1000 * computer.PATIENCE, None, take, number)
        while len(results) < len(questions):
            GLib.MainContext.default().iteration(True)
        answers = (self.bus.call_finish(results[number]).unpack() for number in range(len(questions)))
        return [answer[0] if answer else None for answer in answers]

    def values(self, items, *keys):
        items = list(items)
        answers = iter(self.ask_all("GetValue", "(ss)", [(item, key) for item in items for key in keys]))
        return {item: [next(answers) for _ in keys] for item in items}

    def items(self):
        """The IDs of all files and folders by path."""
        found, folders = {}, self.property("catalogList")
        while folders:
            lists = self.ask_all("Elements", "(ssuu)", [(folder, "subNodes", 0, 1000) for folder in folders])
            facts = self.values(itertools.chain(*lists), "POSIXPath", "isFolder")
            # Folders that have become empty keep their files until people agree, but those have no path.
            found |= {os.path.relpath(path, self.disk.path): item for item, (path, _) in facts.items() if path}
            folders = [item for item, (_, is_folder) in facts.items() if is_folder]
        return found

    # What people say about their photos

    def wanted_marks(self, photo):
        dice = random.Random(f"{self.seed} {photo}")
        comment, label, name, albums = (dice.random() < chance for chance in (0.6, 0.4, 0.2, 0.5))
        inside = (album for album in range(ALBUMS) if albums and photo + 1 >> album & 1)
        return Marks(f"photo {photo}" if comment else "", photo % 15 + 1 if label else 0,
                     f"Best {photo}" if name else "", frozenset(inside))

    def catalog(self):
        self.start()
        self.scan()
        items, changes, albums = self.items(), [], collections.defaultdict(list)
        for path, photo in self.disk.shown.items():
            marks = self.wanted_marks(photo)
            changes += [(items[path], key, value) for key, value in (
                ("comment", GLib.Variant("s", marks.comment)), ("labelIndexNumber", GLib.Variant("i", marks.label)),
                ("name", GLib.Variant("s", marks.name))) if value.unpack()]
            for album in marks.albums:
                albums[album].append(path)
        changes += [(items[path], "comment", GLib.Variant("s", f"folder {number}"))
                    for path, number in self.disk.folders.items() if random.Random(f"{self.seed} {path}").randrange(2)]
        self.ask_all("SetValue", "(ssv)", changes)
        self.make_albums(albums, items)
        self.look()
        for file in self.files:
            if file.marks != self.wanted_marks(file.photo):
                sys.exit(f"{file} was not marked as wanted, with the seed {self.seed}")

    def make_albums(self, albums, items):
        """Opens album files, as people do who got them from somebody else."""
        catalog, = self.property("catalogList")
        (uuid, name), = self.values([catalog], "UUID", "name").values()
        born = self.values(items.values(), "creationDate")
        for album, paths in albums.items():
            file, references = self.home / f"{album}.album", []
            for path in paths:
                folder, _, own_name = path.rpartition("/")
                item = items[path]
                age = datetime.datetime.fromisoformat(born[item][0]) - datetime.datetime(1960, 1, 1)
                references.append(
                    f"<item>\n<uuid>{uuid}</uuid>\n<catName>{name}</catName>\n"
                    f"<itemID>{item.rpartition('-')[2]}</itemID>\n<iName>{own_name}</iName>\n"
                    f"<iCrRWDate>{int(age.total_seconds()) // 60}</iCrRWDate>\n"
                    f"<iPFolder>{folder.rpartition('/')[2] or '/'}</iPFolder>\n</item>\n")
            file.write_text(f"<VextalAlbum>\n{''.join(references)}</VextalAlbum>\n")
            self.ask("org.freedesktop.Application", computer.PATH, "Open", "(asa{sv})", [file.as_uri()], {})
        self.until(lambda: self.property("numAlbums") == len(albums))

    def look(self):
        """Remembers what is on the disk and what the program says about it."""
        items, inside = self.items(), collections.defaultdict(set)
        for album, (name,) in self.values(self.property("albumList"), "name").items():
            for item in self.call("Elements", "(ssuu)", album, "subNodes", 0, 1000):
                inside[item].add(int(name))
        said = self.values(items.values(), "comment", "labelIndexNumber", "name")
        self.files = []
        for file in self.disk.look():
            comment, label, name = said[item := items[file.path]]
            marks = Marks(comment, label, name if name != file.name else "", frozenset(inside[item]))
            self.files.append(dataclasses.replace(file, marks=marks))
        self.folders = [dataclasses.replace(folder, comment=said[items[folder.path]][0])
                        for folder in self.disk.look_at_folders()]

    def update(self):
        if not self.disk.shown:  # an update doesn't believe that everything is gone
            return []
        self.scan(update=True)
        files, folders = self.files, self.folders
        self.look()
        judge = Judge(files, self.files, self.wanted_marks, self.albums_waiting)
        faults = [*itertools.chain(*map(judge.faults, self.files))]
        # "Update Folder" takes folders that have exchanged their names for those they were.
        if not self.has_updated_folder:
            faults += folder_faults(folders, self.folders)
        self.has_updated_folder = False
        return faults

    def update_folder(self, folder):
        """Updates one folder at the top, or all of them. The program can't recognize everything yet, but the next
        update of the disk must still find out."""
        self.has_updated_folder = True
        name, = self.values(self.property("catalogList"), "name").popitem()[1]
        self.ask_all("SelectCatalogByName", "(s)", [(name,)])
        if folder:
            with contextlib.suppress(GLib.Error):  # a new one isn't in the catalog, which stays selected
                self.ask_all("SelectContentItemByName", "(s)", [(folder,)])
        self.ask_all("RunMenuCommand", "(ss)", [("Update Folder", "File")])
        self.ask_all("SelectCatalogByName", "(s)", [(name,)])  # waits for its turn

    def travel(self, zone):
        """Starts the program again in another time zone."""
        self.quit()
        self.zone = zone
        self.start()
        self.until(lambda: self.property("catalogList"))

    # What happens to them

    def do(self, name, *values):
        self.steps.append((name, *values))
        if name in ("put", "copy", "restore"):
            self.copied = time.monotonic()
        elif name == "move":
            time.sleep(max(0, self.copied + COPYING - time.monotonic()))
            if (self.disk.path / values[0]).is_dir():
                time.sleep(1)  # later than the last change in it
        return getattr(self if hasattr(Round, name) else self.disk, name)(*values)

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

    def play(self):
        """Returns what is wrong after an update."""
        events = {self.rename: 4, self.renumber: 4, self.exchange_files: 4, self.exchange_namesakes: 4,
                  self.exchange_folders: 3, self.move_folder: 2, self.move_file: 4, self.move_over: 2, self.remove: 2,
                  self.copy_file: 2, self.replace: 4, self.add: 1, self.write_metadata: 4, self.write_all: 3,
                  self.edit_file: 4, self.restore_backup: 1, self.go_elsewhere: 1, self.update_one_folder: 4}
        self.fill()
        self.do("catalog")
        for _ in range(3):
            for event in self.dice.choices([*events], [*events.values()], k=self.dice.randrange(1, 7)):
                if self.disk.shown:
                    event()
                    counts[event.__name__] += 1
            counts["updates"] += 1
            if faults := self.do("update"):
                return faults
        return []

    def repeat(self, steps):
        for step in steps:
            if faults := self.do(*step):
                return faults
        return []

    def close(self):
        super().close()
        shutil.rmtree(self.home, ignore_errors=True)


def attempt(number, steps=None):
    one = Round(number)
    try:
        return one.steps, one.repeat(steps) if steps else one.play()
    finally:
        one.close()


def shrink(number, steps, faults):
    """Leaves out as many steps as possible, at first all other photos."""
    concerned = [step for step in steps if step[0] != "put" or step[1] in faults[0].photos]
    if found := attempt(number, concerned)[1]:
        steps, faults = concerned, found
    size, end = len(steps) // 2, time.monotonic() + SHRINKING
    while size:
        for start in reversed(range(0, len(steps), size)):
            if time.monotonic() > end:
                return steps, faults
            fewer = steps[:start] + steps[start + size:]
            if ("catalog",) in fewer and fewer[-1] == ("update",) and (found := attempt(number, fewer)[1]):
                steps, faults = fewer, found
        size //= 2
    return steps, faults


def pretend_cores(count):
    """The program starts a helper for each core, which takes longer than reading a small disk."""
    (scratch / "cores").write_text(f"0-{count - 1}\n")
    subprocess.run(["mount", "--bind", scratch / "cores", "/sys/devices/system/cpu/online"], check=True)


pretend_cores(2)
camera, counts = Camera(scratch / "camera"), collections.Counter()
end = time.monotonic() + seconds
for number in itertools.count(seed):
    steps, faults = attempt(number)
    counts["rounds"] += 1
    if faults:
        print(*(fault.text for fault in faults), f"with the seed {number}. The steps that matter:", sep="\n",
              flush=True)
        steps, faults = shrink(number, steps, faults)
        for name, *values in steps:
            print("  ", name, *map(repr, values))
        sys.exit("\n".join(fault.text for fault in faults))
    if time.monotonic() > end:
        break
print(dict(counts))
