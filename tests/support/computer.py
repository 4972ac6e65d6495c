"""A copy of the program with its own home and message bus, for tests where computers share a database folder."""
import os, pathlib, subprocess, urllib.parse

from gi.repository import Gio, GLib

BUS, PATH = "de.kestrovel.tavrolind", "/de/kestrovel/tavrolind"
SCRIPTING = f"{BUS}.Scripting"
PATIENCE = 120  # seconds


class Computer:
    def __init__(self, home, settings, environment):
        """`settings` are added to those of quiet.ini, or replace them."""
        self.home, self.program, self.output = home, None, home / "output.txt"
        file = home / "config/Tavrolind/Tavrolind.ini"
        file.parent.mkdir(parents=True)
        home.chmod(0o700)
        quiet = pathlib.Path(__file__).with_name("quiet.ini").read_text().splitlines()
        lines = [line for line in quiet if line.split("=")[0] not in settings]
        file.write_text("\n".join(lines + [f"{key}={value}" for key, value in settings.items()]) + "\n")
        bus = f"unix:path={urllib.parse.quote(str(home))}/bus"
        (home / "bus.conf").write_text(f"""<busconfig><type>session</type><listen>{bus}</listen><policy context="default">
            <allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>
            <limit name="max_replies_per_connection">50000</limit></busconfig>""")
        self.daemon = subprocess.Popen(["dbus-daemon", "--nofork", "--print-address", "--config-file", home / "bus.conf"],
                                       stdout=subprocess.PIPE, stderr=subprocess.DEVNULL)
        self.daemon.stdout.readline()  # printed when the bus is ready
        flags = Gio.DBusConnectionFlags.AUTHENTICATION_CLIENT | Gio.DBusConnectionFlags.MESSAGE_BUS_CONNECTION
        self.bus = Gio.DBusConnection.new_for_address_sync(bus, flags, None, None)
        folders = {f"XDG_{kind}_HOME": str(home / kind.lower()) for kind in ("DATA", "CONFIG", "CACHE", "STATE")}
        self.environment = {**os.environ, **folders, "HOME": str(home), "XDG_RUNTIME_DIR": str(home),
                            "DBUS_SESSION_BUS_ADDRESS": bus, **environment}

    def launch(self, programs, *options):
        with self.output.open("a") as output:
            self.program = subprocess.Popen([f"{programs}/tavrolind", *options], env=self.environment, stdout=output,
                                            stderr=subprocess.STDOUT)

    def has_started(self):
        return self.ask("org.freedesktop.DBus", "/org/freedesktop/DBus", "NameHasOwner", "(s)", BUS)

    def ask(self, interface, path, method, kinds="()", *values):
        service = BUS if path == PATH else interface
        answer = self.bus.call_sync(service, path, interface, method, GLib.Variant(kinds, values), None, 0,
                                    1000 * PATIENCE, None).unpack()
        return answer[0] if answer else None

    def call(self, method, kinds="()", *values):
        """Calls a method described in docs/scripting.md."""
        return self.ask(SCRIPTING, PATH, method, kinds, *values)

    def property(self, name):
        return self.ask("org.freedesktop.DBus.Properties", PATH, "Get", "(ss)", SCRIPTING, name)

    def value(self, item, key):
        return self.call("GetValue", "(ss)", item, key)

    def close(self):
        for process in filter(None, (self.program, self.daemon)):
            process.kill()
            process.wait()
        self.daemon.stdout.close()
