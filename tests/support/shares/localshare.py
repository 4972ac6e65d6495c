"""A folder that is mounted with sshfs, but without a network. It can hang or go away."""
import os, signal, subprocess, threading, time


class LocalShare:
    def __init__(self, folder, mount_point):
        self.folder, self.mount_point = folder, mount_point
        for path in folder, mount_point:
            path.mkdir(parents=True, exist_ok=True)
        self.mount()

    def mount(self):
        """sshfs talks to the server over a socket that it takes for its standard input and output."""
        ours, theirs = os.pipe(), os.pipe()
        self.server = subprocess.Popen(["/usr/lib/openssh/sftp-server"], stdin=ours[0], stdout=theirs[1])
        self.client = subprocess.Popen(["sshfs", "-f", "-o", "passive", f"here:{self.folder}", self.mount_point],
                                       stdin=theirs[0], stdout=ours[1])
        for end in (*ours, *theirs):
            os.close(end)
        while not os.path.ismount(self.mount_point):
            if self.client.poll() is not None:
                raise RuntimeError(f"sshfs ended with {self.client.returncode}")
            time.sleep(0.02)

    def unmount(self):
        """The connection breaks, even for files that are open."""
        subprocess.run(["umount", "--lazy", self.mount_point], check=True)
        for process in self.server, self.client:
            process.kill()
            process.wait()

    def hang(self, seconds):
        """The server stops answering for that long."""
        self.server.send_signal(signal.SIGSTOP)
        threading.Timer(seconds, self.server.send_signal, [signal.SIGCONT]).start()
