"""What the finger works on: the running program, seen through the walk's eyes, and the simulated instrument."""

import ctypes
import os
import shutil
import signal
import socket
import subprocess
import time
from pathlib import Path
from typing import NamedTuple

PATIENCE = int(os.environ.get("FINGER_PATIENCE", 120))  # seconds; no load makes a step this slow, only a hang
CONTROL_PORT = 19386
UNITS = ("Metric", "Imperial")


class Failure(Exception):
    pass


def watch(condition, seconds):
    """The condition's last result. It is asked once more when the time is up, however long we were kept from it."""
    end = time.monotonic() + seconds
    while True:
        is_late = time.monotonic() > end
        if (result := condition()) or is_late:
            return result
        time.sleep(0.01)


def wait_for(what, condition):
    if result := watch(condition, PATIENCE):
        return result
    raise Failure(f"waited in vain for {what}")


def protect_all_but(folder):
    """The program's file dialogs reach the whole computer. For us and our children it becomes read-only, and
    what is plugged in is out of sight."""
    libc = ctypes.CDLL(None, use_errno=True)
    new_mounts, bind, recursive, read_only, private = 0x20000, 0x1000, 0x8000, 1, 1 << 18
    attributes = ctypes.c_uint64 * 4  # to set, to clear, propagation, unused

    def change(path, *values):
        return libc.mount_setattr(-1, bytes(path), recursive, attributes(*values), ctypes.sizeof(attributes))

    if (
        libc.unshare(new_mounts)
        or change(b"/", read_only, 0, private)
        or libc.mount(bytes(folder), bytes(folder), None, bind, None)
        or change(folder, 0, read_only)
    ):
        raise SystemExit(f"finger: can't protect this computer's files: {os.strerror(ctypes.get_errno())}")
    for sticks in map(Path, ("/mnt", "/media", "/run/media")):
        if not any(own.is_relative_to(sticks) for own in (folder, Path(__file__))):
            libc.mount(b"none", bytes(sticks), b"tmpfs", read_only, None)


def write_samples(build, logs):
    environment = os.environ | {"KVORL_DRIVE_C": logs, "XDG_RUNTIME_DIR": logs}
    for unit in UNITS:
        (logs / unit).mkdir()
        subprocess.run([build / "tests/finger_samples", logs / unit, unit], env=environment, check=True)


class Thing(NamedTuple):
    touchable: int
    x: int
    y: int
    width: int
    height: int
    kind: str
    id: str
    text: str
    window: str

    def is_named(self, name):
        """As in the walk: Connect, ~part, #1011 or @Class."""
        return name in (self.text, "#" + self.id, "@" + self.kind) or (name[0] == "~" and name[1:] in self.text)

    def is_label(self):
        return "Static" in self.kind or "Label" in self.kind

    def point(self, across=0.5, down=0.5):
        return self.x + int(self.width * across), self.y + int(self.height * down)

    def holds(self, x, y):
        return 0 <= x - self.x < self.width and 0 <= y - self.y < self.height


def read_view(text):
    """The things that take input and that no window in front covers."""
    things, in_front = [], []
    for block in filter(None, text.split("\n\n")):
        rows = [line.split("\t") for line in block.strip("\n").split("\n") if line]
        own = [Thing(*map(int, row[:5]), *row[5:8], rows[0][5]) for row in rows]
        things += [t for t in own if t.touchable and not any(window.holds(*t.point()) for window in in_front)]
        if own and own[0].touchable:
            in_front.append(own[0])
    return things


class Hand:
    """Pointer and keys of the X display."""

    def __init__(self):
        self.x, self.test = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXtst.so.6")
        self.x.XOpenDisplay.restype = ctypes.c_void_p
        self.display = ctypes.c_void_p(self.x.XOpenDisplay(None))

    def send(self, function, *arguments):
        function(self.display, *arguments, ctypes.c_ulong(0))
        self.x.XSync(self.display, 0)

    def move(self, x, y):
        self.send(self.test.XTestFakeMotionEvent, -1, x, y)

    def press(self):
        self.send(self.test.XTestFakeButtonEvent, 1, True)

    def lift(self):
        self.send(self.test.XTestFakeButtonEvent, 1, False)

    def key(self, name):
        code = self.x.XKeysymToKeycode(self.display, self.x.XStringToKeysym(name.encode())) & 0xFF
        for down in (True, False):
            self.send(self.test.XTestFakeKeyEvent, code, down)


def target_of(link):
    try:
        return os.readlink(link)
    except OSError:  # closed meanwhile
        return ""


class Load(NamedTuple):
    kilobytes: int
    open_files: int


class Program:
    def __init__(self, build, logs, home):
        self.build, self.logs, self.home = build, logs, home
        self.view = logs / "view"
        self.starts = 0
        self.start()

    def start(self):
        self.home.mkdir(exist_ok=True)
        folders = {"KVORL_DRIVE_C": self.home, "TMPDIR": self.logs, "XDG_RUNTIME_DIR": self.logs}
        eyes = {"WALK_VIEW": self.view, "QT_PLUGIN_PATH": self.build / "tests/walk", "QT_QPA_GENERIC_PLUGINS": "walk_eyes"}
        environment = os.environ | folders | eyes | {"CUPS_SERVER": self.logs / "no-printers"}
        with open(self.logs / "program.log", "a") as log:
            self.process = subprocess.Popen(self.build / "KVorlQorn", env=environment, cwd=self.logs, stdout=log, stderr=log)
        self.starts += 1

    def lay_out_samples(self, name, unit):
        """Where the browser finds them, in place of what the finger has left of the last ones."""
        shelf = self.home / "KORVEL Vorl Qorn" / name
        shelf.mkdir(parents=True, exist_ok=True)
        for sample in (self.logs / unit).iterdir():
            shutil.copy(sample, shelf)

    def has_ended(self):
        if self.process.poll():
            raise Failure(f"the program ended with {self.process.returncode}")
        return self.process.returncode == 0

    def look(self):
        """Starts the program again when the finger has hit Exit."""
        self.view.unlink(missing_ok=True)
        wait_for("the program to answer: it hangs", lambda: self.view.exists() or self.has_ended())
        if self.view.exists():
            return read_view(self.view.read_text())
        self.start()
        return self.look()

    def stand_still(self, seconds):
        self.process.send_signal(signal.SIGSTOP)
        time.sleep(seconds)
        self.process.send_signal(signal.SIGCONT)

    def stop(self):
        """As when the computer is switched off, whatever is open."""
        self.look()
        self.process.terminate()
        # The signal itself ends a program that was on its way out already.
        wait_for("the end of the program", lambda: self.process.poll() == -signal.SIGTERM or self.has_ended())

    def measure(self):
        """None when it has just ended."""
        process = Path(f"/proc/{self.process.pid}")
        try:
            memory = next(line for line in (process / "status").read_text().splitlines() if line.startswith("RssAnon"))
            links = list((process / "fd").iterdir())
        except (OSError, StopIteration):
            return None
        # Without the event descriptors of Qt's pool of threads, which grows and shrinks by itself.
        return Load(int(memory.split()[1]), sum("[eventfd]" not in target_of(link) for link in links))


class Instrument:
    def __init__(self, build, logs, model):
        self.log = logs / "instrument.log"
        self.command = [build / "tests/simulator/kvorl_instrument_sim", "--control", str(CONTROL_PORT), "--quiet"]
        self.command += ["--pattern", "weld", "--speed", "20", "--model", model]
        self.command += ["--conv-channels", "2"] if model == "m600t" else []
        self.start()

    def start(self):
        with open(self.log, "a") as log:
            self.process = subprocess.Popen(self.command, stdout=log, stderr=log)
        wait_for("the instrument", lambda: self.ask("status"))

    def ask(self, line):
        try:
            with socket.create_connection(("127.0.0.1", CONTROL_PORT), PATIENCE) as control:
                control.sendall(line.encode() + b"\n")
                return control.makefile().readline().startswith("ok")
        except OSError:
            return False

    def tell(self, line):
        if not self.ask(line):
            raise Failure(f'the instrument refused "{line}"')

    def switch_off_and_on(self):
        self.process.kill()
        self.process.wait()
        self.start()

    def check(self):
        for line in self.log.read_text().splitlines():
            if "VIOLATION" in line:
                raise Failure(line)
