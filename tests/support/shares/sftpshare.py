"""A folder that several computers mount with sshfs, through a simulated slow network to sshd on 127.0.0.1. Where
nothing can be mounted, likesshfs.cpp imitates it."""
import getpass, os, pathlib, queue, signal, socket, subprocess, threading, time


class SftpShare:
    """`latency` is in seconds, and can be changed at any time. close() ends all processes that were started."""

    def __init__(self, scratch, latency=0.0):
        self.scratch, self.latency, self.mounts = scratch, latency, {}
        self.environment = {}  # for programs that use the share
        self.folder = scratch / "server"  # the same folder on the server, a local disk
        self.folder.mkdir()
        for key in "host", "user":
            subprocess.run(["ssh-keygen", "-q", "-t", "ed25519", "-N", "", "-f", scratch / key], check=True)
        self.port = free_port()
        (scratch / "sshd.conf").write_text(f"""
            ListenAddress 127.0.0.1:{self.port}
            HostKey {scratch}/host
            AuthorizedKeysFile {scratch}/user.pub
            PermitRootLogin prohibit-password
            PasswordAuthentication no
            StrictModes no
            UsePAM no
            PidFile none
            Subsystem sftp internal-sftp
            ForceCommand internal-sftp
            """)
        if os.getuid() == 0:
            os.makedirs("/run/sshd", mode=0o755, exist_ok=True)  # usually created by the ssh service
        self.log = open(scratch / "sshd.txt", "w")
        self.server = subprocess.Popen(["/usr/sbin/sshd", "-D", "-e", "-f", scratch / "sshd.conf"], stderr=self.log)
        while not self._is_listening():
            time.sleep(0.02)
        self.listener = socket.create_server(("127.0.0.1", 0))
        threading.Thread(target=self._accept, daemon=True).start()

    def mount(self, path):
        """Mounts the share and returns where to find it. Each mount has its own cache, like a separate computer."""
        path.mkdir(parents=True)
        port = self.listener.getsockname()[1]
        key = (self.scratch / "host.pub").read_text()
        (self.scratch / "known").write_text(f"[127.0.0.1]:{port} {key}")
        options = f"IdentityFile={self.scratch}/user,UserKnownHostsFile={self.scratch}/known,StrictHostKeyChecking=yes"
        self.mounts[path] = subprocess.Popen(["sshfs", "-f", "-F", "/dev/null", "-p", str(port), "-o", options,
                                              f"{getpass.getuser()}@127.0.0.1:{self.folder}", path], stderr=self.log)
        while not os.path.ismount(path):
            if self.mounts[path].poll() is not None:
                self._imitate()
                return self.folder
            time.sleep(0.02)
        return path

    def hang(self, hangs=True):
        """Makes the server hang, which means that it stops answering but stays connected, or wakes it up again."""
        for process in self._sessions():
            os.kill(process, signal.SIGSTOP if hangs else signal.SIGCONT)

    def close(self):
        self.hang(False)
        for path, process in self.mounts.items():
            subprocess.run(["fusermount3", "-u", "-z", path], stderr=subprocess.DEVNULL)
            process.terminate()
            process.wait()
        self.server.terminate()
        self.server.wait()
        self.listener.close()

    def _imitate(self):
        if self.environment:
            return
        print("sshfs can't mount anything here, so it is imitated:", (self.scratch / "sshd.txt").read_text())
        library = self.scratch / "likesshfs.so"
        subprocess.run(["g++", "-std=c++20", "-O1", "-shared", "-fPIC", "-o", library,
                        pathlib.Path(__file__).with_name("likesshfs.cpp")], check=True)
        self.environment = {"LD_PRELOAD": str(library), "TAVROLIND_SHARE": str(self.folder)}

    def _is_listening(self):
        if self.server.poll() is not None:
            raise RuntimeError(f"sshd ended: {(self.scratch / 'sshd.txt').read_text()}")
        with socket.socket() as attempt:
            return attempt.connect_ex(("127.0.0.1", self.port)) == 0

    def _sessions(self):
        found, parents = [], [self.server.pid]
        while parents:
            listed = subprocess.run(["pgrep", "-P", ",".join(map(str, parents))], capture_output=True, text=True).stdout
            parents = [int(process) for process in listed.split()]
            found += parents
        return found

    def _accept(self):
        while True:
            try:
                client, _ = self.listener.accept()
            except OSError:  # closed
                return
            server = socket.create_connection(("127.0.0.1", self.port))
            for end in client, server:
                end.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
            threading.Thread(target=pass_on, args=(client, server, lambda: 0), daemon=True).start()
            threading.Thread(target=pass_on, args=(server, client, lambda: self.latency), daemon=True).start()


def pass_on(source, target, delay):
    """Delays each piece of data separately, so that delays don't add up."""
    waiting = queue.SimpleQueue()

    def deliver():
        while data := waiting.get():
            due, content = data
            time.sleep(max(0, due - time.monotonic()))
            try:
                target.sendall(content)
            except OSError:
                break
        try:
            target.shutdown(socket.SHUT_WR)
        except OSError:
            pass

    threading.Thread(target=deliver, daemon=True).start()
    try:
        while content := source.recv(1 << 16):
            waiting.put((time.monotonic() + delay(), content))
    except OSError:
        pass
    waiting.put(None)


def free_port():
    with socket.create_server(("127.0.0.1", 0)) as taken:
        return taken.getsockname()[1]
