"""A minimal session manager for one X11 program."""
import ctypes, select, threading
from ctypes import CFUNCTYPE, POINTER, byref, c_char_p, c_int, c_ulong, c_void_p

ice, sm = ctypes.CDLL("libICE.so.6"), ctypes.CDLL("libSM.so.6")
for call in ice.IceComposeNetworkIdList, ice.IceAcceptConnection, sm.SmsGenerateClientID:
    call.restype = c_void_p
SAVE_ALL, ASK_ANYTHING = 2, 2
KEEP_RUNNING = CFUNCTYPE(None, c_void_p)(lambda connection: None)
ice.IceSetIOErrorHandler(KEEP_RUNNING)  # otherwise, libICE ends this process when the program exits

Told = CFUNCTYPE(c_int, c_void_p, c_void_p, c_void_p)  # callbacks use only the arguments they need


class Callbacks(ctypes.Structure):
    _fields_ = [(name + part, kind) for name in (
        "register", "interact_request", "interact_done", "save_request", "phase2_request", "save_done", "close",
        "set_properties", "delete_properties", "get_properties") for part, kind in (("", Told), ("_data", c_void_p))]


class LoginSession:
    """Asks a program before the session ends. Start the program with `address` in SESSION_MANAGER."""

    def __init__(self):
        self.agreed = None  # set when the program answers log_out()
        self._client = self._connection = None
        self._wanted = threading.Event()
        answers = {"register": self._register, "interact_request": self._let_ask, "interact_done": self._asked,
                   "save_done": self._saved}
        self._answers = {name: Told(answers.get(name, lambda *_: 1)) for name, _ in Callbacks._fields_[::2]}
        self._new_client = CFUNCTYPE(c_int, c_void_p, c_void_p, POINTER(c_ulong), POINTER(Callbacks), c_void_p)(self._accept)
        self._anybody = CFUNCTYPE(c_int, c_char_p)(lambda host: 1)
        error = ctypes.create_string_buffer(256)
        assert sm.SmsInitialize(b"Test", b"1", self._new_client, None, self._anybody, 256, error), error.value
        self._count, self._doors = c_int(), POINTER(c_void_p)()
        assert ice.IceListenForConnections(byref(self._count), byref(self._doors), 256, error), error.value
        for number in range(self._count.value):
            ice.IceSetHostBasedAuthProc(c_void_p(self._doors[number]), self._anybody)
        self.address = ctypes.string_at(ice.IceComposeNetworkIdList(self._count, self._doors)).decode()
        threading.Thread(target=self._run, daemon=True).start()

    def log_out(self):
        self.agreed = None
        self._wanted.set()

    def _run(self):
        doors = {ice.IceGetListenConnectionNumber(c_void_p(door)): door for door in self._doors[:self._count.value]}
        lines = {}
        while True:
            for ready in select.select([*doors, *lines], [], [], 0.05)[0]:
                if ready in doors:
                    line = ice.IceAcceptConnection(c_void_p(doors[ready]), byref(c_int()))
                    lines[ice.IceConnectionNumber(c_void_p(line))] = line
                elif ice.IceProcessMessages(c_void_p(lines[ready]), None, None):
                    del lines[ready]
            if self._wanted.is_set() and self._client:
                self._wanted.clear()
                self._canceled = False
                sm.SmsSaveYourself(c_void_p(self._client), SAVE_ALL, 1, ASK_ANYTHING, 0)

    def _accept(self, client, _, mask, callbacks, __):
        self._client = client
        mask[0] = (1 << 10) - 1
        for name, answer in self._answers.items():
            setattr(callbacks[0], name, answer)
        return 1

    def _register(self, client, *_):
        sm.SmsRegisterClientReply(c_void_p(client), c_void_p(sm.SmsGenerateClientID(c_void_p(client))))
        return 1

    def _let_ask(self, client, *_):
        sm.SmsInteract(c_void_p(client))
        return 1

    def _asked(self, _, __, cancels):
        self._canceled = bool((cancels or 0) & 0xFFFFFFFF)
        return 1

    def _saved(self, client, *_):
        self.agreed = not self._canceled
        (sm.SmsShutdownCancelled if self._canceled else sm.SmsDie)(c_void_p(client))
        return 1
