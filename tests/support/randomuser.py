"""randomuser.py PROGRAMS SCRATCH SECONDS SEED: plays a careless person for tests/randomuse."""
import json, os, pathlib, random, re, shutil, signal, subprocess, sys, time

from screen import Screen

programs, scratch, seconds, seed = sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])
dice = random.Random(seed)
database = scratch / "database"
volumes = {name: scratch / "volumes" / name for name in ("Holiday", "Work", "Card", "Holiday backup")}
log = scratch / "log"
deleted = set()  # catalogs deleted by another computer
bus = "de.kestrovel.tavrolind"
keys = ("Return Escape Tab shift+Tab space Up Down Left Right Home End Page_Up Page_Down Delete BackSpace F2 F10 "
        "ctrl+a ctrl+z ctrl+shift+z ctrl+c ctrl+v ctrl+x ctrl+f ctrl+i ctrl+n ctrl+o ctrl+w ctrl+1 ctrl+2 ctrl+3 "
        "ctrl+4 ctrl+5 alt+Left alt+Right alt+Up alt+f alt+e alt+v alt+i alt+w a b 1 5 period slash").split()


def fill_volumes():
    picture = scratch / "picture.jpg"
    subprocess.run(["convert", "-size", "640x480", "plasma:", picture], check=True)
    for folder in volumes.values():
        for number in range(40):
            inside = folder / f"folder {number % 5}"
            inside.mkdir(parents=True, exist_ok=True)
            shutil.copy(picture, inside / f"photo {number}.jpg")
            (inside / f"text {number}.txt").write_text(f"line {number}\n" * 20)


def mount(names):
    rows = [{"mountPath": str(volumes[name]), "name": name.removesuffix(" backup"), "uuid": name, "fileSystem": "exfat",
             "totalBytes": 64_000_000_000, "removable": True, "ejectable": True, "internal": False} for name in names]
    new = scratch / "volumes.new"
    new.write_text(json.dumps(rows))
    new.rename(scratch / "volumes.json")


def call(method, *arguments, limit=30):
    return subprocess.run(["busctl", "--user", f"--timeout={limit}", "call", bus, "/de/kestrovel/tavrolind",
                           f"{bus}.Scripting", method, *arguments], capture_output=True, text=True)


def ours(names):
    """Processes with these names that this run has started, even indirectly. You may be using the same programs."""
    mark, found = f"XDG_RUNTIME_DIR={scratch}/run\0".encode(), []
    for folder in pathlib.Path("/proc").glob("[0-9]*"):
        try:
            name = (folder / "comm").read_text().strip()
            if re.match(names, name) and mark in (folder / "environ").read_bytes():
                found.append((int(folder.name), name))
        except OSError:  # it has ended or belongs to another user
            pass
    return sorted(found)


def end_newest(names):
    for process, _ in ours(names)[-1:]:
        try:
            os.kill(process, signal.SIGKILL)
        except ProcessLookupError:
            pass


def lose_screen():
    """Afterwards, the program must end by itself, as after Quit."""
    screen.close()
    try:
        program.wait(120)
    except subprocess.TimeoutExpired:
        fail("the program survived its screen", steps)
    screen.start()


def new_hand():
    return subprocess.Popen(["xdotool", "-"], stdin=subprocess.PIPE, text=True, stderr=subprocess.DEVNULL)


def start():
    return subprocess.Popen([f"{programs}/tavrolind"], stdout=log.open("a"), stderr=subprocess.STDOUT)


def change_the_world():
    files = [path for folder in volumes.values() for path in folder.rglob("*.*")]
    catalogs = list(database.rglob("*.tavrolind7")) if database.exists() else []
    what = dice.randrange(9)
    if what == 0:
        mount(dice.sample(sorted(volumes), dice.randrange(len(volumes) + 1)))
    elif what == 1 and files:
        dice.choice(files).unlink()
    elif what == 2 and files:
        one = dice.choice(files)
        shutil.copy(one, one.with_name(f"copy {dice.randrange(1000)} of {one.name}"))
    elif what == 3 and catalogs:
        one = dice.choice(catalogs)  # simulates another computer
        if dice.randrange(3):
            os.utime(one)
        else:
            deleted.add(one.stem)
            one.unlink()
    elif what in (4, 5):
        name = dice.choice(sorted(volumes))
        subprocess.Popen(["busctl", "--user", "--timeout=30", "call", bus, "/de/kestrovel/tavrolind",
                          f"{bus}.Scripting", "SimpleCatalog", "sa{sv}", str(volumes[name]), "1", "update", "b",
                          "true"], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    elif what == 6:
        end_newest("glintwick$")
    elif what == 7 and files:  # simulates another photo manager
        subprocess.Popen(["exiftool", "-q", "-overwrite_original", f"-XMP-dc:Subject+=word {dice.randrange(20)}",
                          f"-XMP:Rating={dice.randrange(6)}", dice.choice(files)], stderr=subprocess.DEVNULL)
    elif what == 8 and dice.randrange(4) == 0:
        lose_screen()


def answers():
    return subprocess.run(["busctl", "--user", "--timeout=60", "call", bus, "/de/kestrovel/tavrolind",
                           "org.freedesktop.DBus.Peer", "Ping"], capture_output=True).returncode == 0


def ended_badly(code):
    """Changes to a deleted catalog can't be saved. In that case, the program exits with 3 and logs the catalog's name,
    which can end with spaces that its file doesn't have."""
    unsaved = re.findall(r"changes could not be saved \(.*?\): (.*?) *$", log.read_text(errors="replace"), re.M)
    return complaint() or (code != 0 and not (code == 3 and unsaved and deleted.issuperset(unsaved)))


def complaint():
    found = re.search(r"AddressSanitizer|runtime error:|ASSERT|Segmentation|core dumped", log.read_text(errors="replace"))
    return found and found.group()


def fail(why, done):
    if program.poll() is None and shutil.which("gdb"):
        subprocess.run(["gdb", "-p", str(program.pid), "-batch", "-ex", "thread apply all bt 40"], stderr=log.open("a"),
                       stdout=log.open("a"))
    program.kill()
    print("\n".join(log.read_text(errors="replace").splitlines()[-400:]))
    sys.exit(f"{why} after {done} steps, with the seed {seed}")


settings = scratch / "home/config/Tavrolind/Tavrolind.ini"
settings.parent.mkdir(parents=True)
shutil.copy(pathlib.Path(__file__).with_name("quiet.ini"), settings)
with settings.open("a") as file:
    file.write(f"dbFolderPath={database}\n")
database.mkdir()
fill_volumes()
mount(volumes)
screen = Screen()
program = start()
for name in volumes:
    call("SimpleCatalog", "sa{sv}", str(volumes[name]), "0", limit=60)
hand = new_hand()
end, steps, starts, last_look = time.time() + seconds, 0, 1, time.time()
while time.time() < end:
    steps += 1
    what = dice.randrange(100)
    if what < 62:
        button = 3 if what < 8 else 1
        repeat = " --repeat 2 --delay 60" if 8 <= what < 18 else ""
        hand.stdin.write(f"mousemove {dice.randrange(1280)} {dice.randrange(800)} click{repeat} {button}\n")
    elif what < 66:
        hand.stdin.write(f"mousedown 1 mousemove {dice.randrange(1280)} {dice.randrange(800)} mouseup 1\n")
    elif what < 72:  # chooses a menu entry
        hand.stdin.write(f"key alt+{dice.choice('feviw')}{' Down' * dice.randrange(25)} Return\n")
    else:
        hand.stdin.write(f"key {dice.choice(keys)}\n")
    if steps % 25 == 0:
        hand.stdin.write("key Escape Escape\n")  # closes a dialog that blocks all clicks
    hand.stdin.flush()
    time.sleep(0.05)
    if steps % 40 == 0:
        change_the_world()
    if steps % 200 == 0:  # other programs that opened and may hide the window
        end_newest("display|eog|gimp")
        subprocess.run(["xdotool", "search", "--name", "^Tavrolind", "windowactivate"], capture_output=True)
    if program.poll() is not None:
        if ended_badly(program.returncode):
            fail(f"the program ended with {program.returncode}", steps)
        program = start()  # the last action chose Quit or took the screen away
        hand = new_hand()
        starts += 1
        time.sleep(3)
    if time.time() - last_look > 20:
        last_look = time.time()
        while not answers() and program.poll() is None:
            if time.time() - last_look > 120:
                fail("the program hangs", steps)
            time.sleep(1)  # it may be starting
program.send_signal(signal.SIGTERM)
try:
    code = program.wait(120)
except subprocess.TimeoutExpired:
    fail("the program does not end", steps)
if ended_badly(code):
    fail(f"the program ended with {code}", steps)
time.sleep(2)
left = ours("(glintwick|ffmpeg|mpv|exiftool)$")
files = [path.name for path in (scratch / "tmp").iterdir() if not re.match(r"\.|dbus-|magick", path.name)]
if files or left:
    fail(f"it left {files[:10]} {left}", steps)
print(f"{steps} steps and {starts} starts went well")
