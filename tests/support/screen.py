"""A virtual screen with a window manager, both of which can die."""
import os, subprocess


class Screen:
    """Programs and xdotool use the latest screen. A new one takes the last one's number if that's free."""

    def __init__(self):
        self.number = None
        self.start()

    def start(self):
        self.number = self.number and self.start_server(f":{self.number}") or self.start_server()
        os.environ["DISPLAY"] = f":{self.number}"
        self.start_manager()

    def start_server(self, *name):
        """Its number, or "" if it couldn't start."""
        receiver, sender = os.pipe()
        options = "-displayfd", str(sender), "-screen", "0", "1280x800x24", "-nolisten", "tcp"
        self.server = subprocess.Popen(["Xvfb", *name, *options], pass_fds=[sender], stderr=subprocess.DEVNULL)
        os.close(sender)
        with os.fdopen(receiver) as told:
            return told.readline().strip()

    def start_manager(self):
        """Clicks get lost until the manager has taken over all windows, and it runs the command only after that."""
        self.manager = subprocess.Popen(["openbox", "--startup", "echo ready"], stdout=subprocess.PIPE,
                                        stderr=subprocess.DEVNULL, text=True)
        while self.manager.stdout.readline() != "ready\n":
            pass

    def lose_manager(self):
        self.manager.kill()
        self.manager.communicate()

    def close(self):
        self.server.kill()
        self.server.wait()
        self.manager.communicate()  # ends with its screen
