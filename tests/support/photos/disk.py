"""A disk with photos on which people and other programs do what they like."""
import atexit, collections, dataclasses, datetime, itertools, os, shutil, subprocess

PHOTOS = 84  # as many as the camera has taken
BIRTH = "user.crtime_usec"  # where disks without settable creation dates store them


@dataclasses.dataclass(frozen=True)
class Marks:
    """What people have said about a file."""
    comment: str = ""
    label: int = 0
    name: str = ""  # only in the catalog
    albums: frozenset = frozenset()


@dataclasses.dataclass(frozen=True)
class File:
    """What is known about a file on the disk, and which picture it really shows."""
    path: str
    folder: int  # its number
    photo: int
    taken: tuple  # the date and exposure that the camera wrote, if any
    size: int
    minute: int
    scan: str = ""  # the pixels of a picture without camera data
    number: str = ""  # which it keeps when it's renamed or moved, but not when a program edits it
    marks: Marks = Marks()

    @property
    def name(self):
        return self.path.rpartition("/")[2]

    def is_in_place_of(self, old):
        """The folder may have been renamed, or exchanged with another one."""
        return self.path == old.path or (self.folder, self.name) == (old.folder, old.name)


@dataclasses.dataclass(frozen=True)
class Folder:
    path: str
    number: int
    photos: frozenset  # directly in it
    contents: frozenset  # what can be read about them in a list
    comment: str = ""

    def common(self, other):
        return len(self.contents & other.contents)


class ExifTool:
    """Stays open, since it takes long to start."""

    def __init__(self):
        self.process = subprocess.Popen(["exiftool", "-stay_open", "True", "-@", "-"], text=True,
                                        stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL)
        atexit.register(self.process.kill)

    def __call__(self, *options):
        self.process.stdin.write("\n".join([*map(str, options), "-execute\n"]))
        self.process.stdin.flush()
        while self.process.stdout.readline().strip() != "{ready}":
            pass


class Camera:
    """Has already taken all photos. Each dozen starts with a file that has no camera data, and has two scans.
    The seed decides what they show."""

    def __init__(self, folder, seed):
        folder.mkdir()
        self.folder, self.taken, self.suffix, self.exif = folder, {}, {}, ExifTool()
        views = itertools.chain(*(("-seed", str(seed + photo), "plasma:") for photo in range(PHOTOS)))
        subprocess.run(["convert", "-size", "96x64", *views, folder / "%d.jpg"], check=True)
        for photo in range(PHOTOS):
            kind = "jpg" if photo % 12 else ("png", "txt", "jpg", "mp4")[photo // 12 % 4]
            self.suffix[photo], self.taken[photo] = kind, ()
            file = self.file(photo)
            if kind == "png":
                subprocess.run(["convert", folder / f"{photo}.jpg", "-strip", file], check=True)
            elif kind == "txt":
                file.write_text(f"text {photo}\n" * (photo + 1))
            elif kind == "mp4":
                pattern = f"testsrc=size=64x48:duration={photo / 50}"
                subprocess.run(["ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", pattern, file], check=True,
                               stdin=subprocess.DEVNULL)
            elif photo % 12 not in (0, 5, 6):
                self.shoot(file, photo)

    def shoot(self, file, photo):
        """Of each dozen, four photos have the same size."""
        date, speed = f"{self.moment(photo):%Y:%m:%d %H:%M:%S}", 100 * (self.moment(photo).minute % 5 + 1)
        self.taken[photo] = date, speed
        self.exif("-overwrite_original", f"-EXIF:DateTimeOriginal={date}", f"-EXIF:CreateDate={date}",
                  "-EXIF:Make=Maker", "-EXIF:Model=Model", f"-EXIF:ISO={speed}", file)
        if photo % 12 > 7:
            os.truncate(file, 16_384)

    @staticmethod
    def moment(photo):
        """Of each dozen, four photos are a burst."""
        dozen, place = divmod(photo, 12)
        minutes = 1000 * dozen + (place if place > 4 else 0)
        return datetime.datetime(2024, 5, 17, 9, 30, tzinfo=datetime.timezone.utc) + datetime.timedelta(minutes=minutes)

    def file(self, photo):
        return self.folder / f"{photo}.{self.suffix[photo]}"


class Disk:
    """Each method is a step that people or other programs take. Steps without their files do nothing."""

    def __init__(self, path, camera, minute=None):
        self.path, self.camera = path, camera
        self.minute = minute  # of a file's date, as the program sees it
        self.shown = {}  # the photo that each file shows
        self.folders = {}  # the number that each folder keeps wherever it goes
        self.numbers = itertools.count(1)
        path.mkdir(parents=True)

    def files(self, folder=""):
        return [path for path in self.shown if path.startswith(folder)]

    def make_folder(self, path):
        """Also makes the folders around it."""
        for folder in [*reversed(path.parents), path]:
            if not folder.exists():
                folder.mkdir()
                self.folders[str(folder.relative_to(self.path))] = next(self.numbers)

    def look(self):
        def known(path, number):
            facts, photo = (self.path / path).stat(), self.shown[path]
            taken = self.camera.taken[photo]
            return File(path, self.folders.get(os.path.dirname(path), 0), photo, taken, facts.st_size,
                        self.minute(facts.st_mtime_ns), "" if taken else self.pixels(path), number)
        if not self.shown:
            return []
        # A new file can get the number of a deleted one, but not its creation date.
        numbers = subprocess.run(["stat", "--format", "%i %w", *self.shown], cwd=self.path, check=True, text=True,
                                 stdout=subprocess.PIPE).stdout.splitlines()
        return [*map(known, self.shown, numbers)]

    def pixels(self, path):
        if not path.endswith((".jpg", ".png")):
            return ""
        return subprocess.run(["identify", "-format", "%#", self.path / path], capture_output=True, text=True).stdout

    def look_at_folders(self):
        inside = collections.defaultdict(list)
        for file in self.look():
            inside[file.folder].append(file)
        return [Folder(path, number, frozenset(file.photo for file in inside[number]),
                       frozenset((file.name, file.size, file.minute) for file in inside[number]))
                for path, number in self.folders.items()]

    def put(self, photo, path, modified=None, born=None):
        """The file is new, or replaces another one."""
        file = self.path / path
        self.make_folder(file.parent)
        file.unlink(missing_ok=True)
        shutil.copyfile(self.camera.file(photo), file)
        if modified:
            os.utime(file, (modified, modified))
        if born:
            self.remember_birth(file, born)
        self.shown[path] = photo

    def remember_birth(self, file, born):
        os.setxattr(file, BIRTH, (born * 1_000_000).to_bytes(8, "little"))
        if BIRTH not in os.listxattr(file.parent):
            os.setxattr(file.parent, BIRTH, (born * 1_000_000).to_bytes(8, "little"))

    def move(self, old, new):
        """Moves a file, also over another one, or a folder."""
        if (self.path / old).is_dir() and not (self.path / new).exists():
            moved = {path: new + path[len(old):] for path in self.files(f"{old}/")}
        elif old in self.shown and old != new and not (self.path / new).is_dir():
            moved = {old: new}
        else:
            return
        self.make_folder((self.path / new).parent)
        (self.path / old).rename(self.path / new)
        self.folders = {new + path[len(old):] if f"{path}/".startswith(f"{old}/") else path: number
                        for path, number in self.folders.items()}
        self.shown |= {new: self.shown.pop(old) for old, new in moved.items()}

    def delete(self, path):
        if self.shown.pop(path, None) is not None:
            (self.path / path).unlink()

    def copy(self, old, new, *options):
        """As `cp` does. With -p, the copy has the original's date, but never its creation date."""
        if old in self.shown and old != new and not (self.path / new).is_dir():
            self.make_folder((self.path / new).parent)
            (self.path / new).unlink(missing_ok=True)
            shutil.copyfile(self.path / old, self.path / new)
            if "-p" in options:
                dates = (self.path / old).stat()
                os.utime(self.path / new, ns=(dates.st_atime_ns, dates.st_mtime_ns))
            self.shown[new] = self.shown[old]

    def restore(self, folder, *options):
        """Everything in the folder is copied back from a backup. The copies don't get the numbers of one another."""
        files = self.files(folder)
        for path in files:
            self.copy(path, f"{path}.part", *options)
        for path in files:
            self.move(f"{path}.part", path)

    def write(self, path, *options):
        """Changes the metadata with exiftool. By default, that leaves a backup of the old file."""
        if path in self.shown:
            backup = f"{path}_original"
            self.camera.exif(*options, self.path / path)
            if (self.path / backup).exists():
                self.shown.setdefault(backup, self.shown[path])

    def edit(self, path, *options):
        """Saves a changed picture as editors do: a new file takes the old one's name."""
        if path not in self.shown:
            return
        file, new = self.path / path, self.path / "new.part"
        if path.endswith((".jpg", ".png")):
            subprocess.run(["convert", file, *options, f"{path.rpartition('.')[2]}:{new}"], check=True)
        else:
            new.write_bytes(file.read_bytes() + b"another line\n")
        new.rename(file)
