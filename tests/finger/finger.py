"""The random finger; `run` starts it. It goes on an errand that leads deep into the program, plays there, finds its way
back to the connect screen, and so on. In the end the files that were written are opened.

It fails on a crash, a hang, a screen without a way out, a breach of the protocol and a damaged file, never on what it finds
on the screen: an errand that can't go on is given up. The seed fixes its choices; what there is to choose from also depends
on timing, so a failure comes with its last actions.
"""

import collections
import json
import random
import shutil
import signal
import subprocess
import sys
import time
import zipfile
from pathlib import Path

from world import PATIENCE, Failure, Hand, Instrument, Program, protect_all_but, wait_for

# Of the names between bars, one is tapped. With a question mark it is only waited for, in brackets it may be missing.
# <Right> is a key.
UNFOLD = ["KORVEL Vorl Qorn", "<Right>"]
PICKER = ["Connect", "File Selection", "[Clear All]", *UNFOLD]
PLATE = PICKER + ["KORVEL PA Mavron Scan", "~.msb", "Add To Both", "Next"]
PIPE = PICKER + ["KORVEL PA Mavron CU Scan", "~.tkm", "Add To Both", "Next"]
JOINT = PICKER + ["KORVEL PA Mavron A Scan", "~West.asb", "Add To West", "~East.asb", "Add To East", "Next"]
LIVE = ["@CDLG_BScanPreview?", "#1031", "Freeze?"]
RECORD = LIVE + ["#1082", "@CDLG_CScan?", "Start"]
SAVE = RECORD + ["~L = 1|~L = 2|~L = 3|~L = 4?", "Stop", "Save"]
BROWSER = ["Postprocessing", *UNFOLD]
RESULT = BROWSER + ["KORVEL Vorl Qorn Results Files", "~.crs", "Open", "@CDLG_CScanPP?"]
MAP = BROWSER + ["KORVEL Vorl Results Files", "~.msc|~.tmc|~.cas", "Open", "@CDLGT_CScanPP?"]
ERRANDS = [
    PLATE + SAVE + ["CScan", "#1"],
    RESULT + ["File", "Save Strip", "#1"],
    MAP,
    RESULT + ["View", "~Defect"],
    PIPE + SAVE + ["BScan", "#1"],
    BROWSER + ["KORVEL Vorl Qorn Setup Files", "~.bsr", "Open"],
    JOINT + SAVE + ["CScan", "#1"],
    RESULT + ["File", "Save Strip", "#1"],
    MAP,
    PLATE + LIVE,
    BROWSER + ["~KORVEL PA Mavron", "~.msb|~.tkm|~.asb", "Open"],
    PIPE + SAVE + ["CScan", "#1"],
    RESULT,
    MAP,
    JOINT + LIVE,
    PLATE + RECORD,
    BROWSER + ["~KORVEL", "~.", "Open"],
    PLATE + ["#1056"],
    PIPE,
    ["Connect", "Encoder Settings|Open Saved Set|File Selection"],
    [],
]
TAP_PATIENCE, WAIT_PATIENCE, HOLD = 4, 15, 0.7  # seconds
PLAY_ACTIONS = 150

WAYS_OUT = ["No", "Cancel", "Close", "Back", "Exit", "Done", "OK", "Stop"]
LEAVING = {"Back", "Close", "Exit", "Escape"}
KEYS = "Escape Return Tab Tab space Left Right Up Down Home End Prior Next BackSpace Delete minus period 0 1 5 9 a".split()
KEYS += [f"F{number}" for number in range(1, 13)]
MOODS = ["fault off"] * 12 + ["speed 0", "speed 50", "speed -20", "position 5000", "coupling lost", "coupling good"]
FAULTS = "silence no-ack double-ack late-ack:1500 reset split odd short-tail wrong-size unknown-code cut-payload bad-conv"
MOODS += [f"fault {name}" for name in FAULTS.split()]
NO_VIEWERS = ("CKORVELVorlDlg", "ProgressWindow")
STARTERS = ("Plate ", "Pipe ", "Joint ", "K-Pattern ")
VIEWED = ".crs .bsr .bsd .msb .tkm .asb .msc .tmc .cas .cdl .kclr .par .prt .ptc .ptf .pta".split()


def find(things, name):
    return [thing for thing in things if thing.is_named(name)]


class Finger:
    def __init__(self, program, instrument, seed):
        self.program, self.instrument = program, instrument
        self.hand = Hand()
        self.random = random.Random(seed)
        self.actions = collections.deque(maxlen=100)
        self.count = 0
        self.touched = collections.Counter()
        self.windows = set()

    def look(self):
        things = self.program.look()
        self.windows.update(name for t in things for name in (t.window, t.kind) if name == t.window or "DLG" in name)
        return things

    def note(self, what):
        self.count += 1
        self.actions.append(f"{self.count} {what}")

    def aim(self, gesture, thing, point):
        self.note(f'{gesture} {point} {thing.window} {thing.kind} #{thing.id} "{thing.text}"')
        self.hand.move(*point)

    def tap(self, thing, point=None, times=1):
        self.aim("tap" if times == 1 else "double tap", thing, point or thing.point())
        for _ in range(times):
            self.hand.press()
            self.hand.lift()

    def key(self, name):
        self.note(f"key {name}")
        self.hand.key(name)

    def see(self, name):
        return wait_for(name, lambda: find(self.look(), name))[0]

    def tap_named(self, *names):
        for name in names:
            self.tap(self.see(name))

    # --- Play

    def choose(self, things):
        """Rather what is new than what is known, and seldom the way out. The rows of a list share their weight."""
        groups = collections.defaultdict(list)
        for thing in things:
            goes_by_text = "Menu" in thing.kind or (thing.id == "0" and thing.kind != "QWidget")
            groups[thing.window, thing.kind, thing.id, thing.text if goes_by_text else ""].append(thing)

        def weigh(group):
            thing = groups[group][0]
            kind = 0.1 if thing.text in LEAVING or "Static" in thing.kind or "Label" in thing.kind else 1
            kind *= 10 if thing.kind == "CSubMenu" else 1
            is_view = "CCTL" in thing.kind or "Painter" in thing.kind
            return kind * (0.5 if is_view else (1 + self.touched[group]) ** -0.7)

        group = self.random.choices(list(groups), [weigh(group) for group in groups])[0]
        self.touched[group] += 1
        return self.random.choice(groups[group])

    def place_in(self, thing):
        return thing.point(self.random.random(), self.random.random())

    def drag(self, thing):
        self.aim("drag from", thing, self.place_in(thing))
        self.hand.press()
        for _ in range(self.random.randint(1, 2)):
            self.look()
            self.aim("drag to", thing, thing.point(self.random.uniform(-0.2, 1.2), self.random.uniform(-0.2, 1.2)))
        if self.random.random() < 0.1:
            self.key(self.random.choice(KEYS))
        self.hand.lift()

    def hold(self, thing):
        self.aim("hold", thing, self.place_in(thing))
        self.hand.press()
        time.sleep(HOLD)
        self.hand.lift()

    def disturb(self):
        if self.random.random() < 0.03:
            self.note("instrument: off and on")
            self.instrument.switch_off_and_on()
        else:
            self.note(f"instrument: {(mood := self.random.choice(MOODS))}")
            self.instrument.tell(mood)

    def play(self):
        things = self.look()
        is_home = find(things, "@CDLG_Connect")  # the program shall live long: there Exit and Escape are left alone
        things = [thing for thing in things if not (is_home and thing.text == "Exit")]
        if not things:
            return
        thing = self.choose(things)
        key = self.random.choice(KEYS[1:] if is_home else KEYS)
        gestures = {
            lambda: self.tap(thing, self.place_in(thing)): 58,
            lambda: self.tap(thing, self.place_in(thing), times=2): 8,
            lambda: self.drag(thing): 14,
            lambda: self.hold(thing): 1,
            lambda: self.key(key): 16,
            self.disturb: 2,
        }
        self.random.choices(list(gestures), gestures.values())[0]()

    # --- Errands

    def seek(self, names, seconds):
        end = time.monotonic() + seconds
        while True:
            is_late = time.monotonic() > end
            things = self.look()
            found = [thing for name in names for thing in find(things, name)]
            if found or is_late:
                return found
            if find(things, "@FramedBox") and (answers := find(things, "OK") + find(things, "Yes")):
                print("finger: told on an errand:", *[thing.text[:80] for thing in find(things, "@QLabel")])
                self.tap(answers[0])

    def take(self, step):
        if step.startswith("<"):
            self.look()
            self.key(step.strip("<>"))
            return True
        only_wait, is_optional = step.endswith("?"), step.startswith("[")
        seconds = WAIT_PATIENCE if only_wait else TAP_PATIENCE / 10 if is_optional else TAP_PATIENCE
        found = self.seek(step.strip("[]?").split("|"), seconds)
        if found and not only_wait:
            self.tap(self.random.choice(found))
        elif not found and not is_optional:
            print(f"finger: errand given up at {step}")
        return bool(found) or is_optional

    def go_home(self):
        self.instrument.tell("fault off")
        self.instrument.tell("speed 20")
        tries, end = 0, time.monotonic() + PATIENCE
        while not find(things := self.look(), "@CDLG_Connect"):
            tries += 1
            if tries > 500 and time.monotonic() > end:
                raise Failure("no way leads back to the connect screen")
            ways = [thing for name in WAYS_OUT for thing in find(things, name)]
            if ways and self.random.random() < 0.8:
                self.tap(ways[0] if self.random.random() < 0.7 else self.random.choice(ways))
            elif things and tries > 20 and self.random.random() < 0.3:
                self.tap(self.choose(things))
            else:
                self.key("Escape")

    def roam(self, seconds):
        end = time.monotonic() + seconds
        errands = collections.deque(ERRANDS)
        while time.monotonic() < end:
            for _ in range(2):
                self.go_home()
                print(f"finger: {self.count} actions, start {self.program.starts}: {self.program.measure()}")
                if all(self.take(step) for step in errands[0]):
                    break
            errands.rotate(-1)
            for _ in range(PLAY_ACTIONS):
                if time.monotonic() < end:
                    self.play()
            self.instrument.check()

    # --- No play: the same inspection again and again

    def inspect(self, number):
        self.see("Idle")
        self.tap_named("Connect", "File Selection", "Plate 20 mm.msb", "Add To Both", "Next")
        self.see("@CDLG_BScanPreview")
        self.tap_named("#1031")
        self.see("Freeze")
        self.tap_named("#1082")
        self.see("Start")
        if number == 1:  # by encoder, from now on
            self.tap(scan_type := self.see("#1016"), scan_type.point(0.93))
        self.see("#1087")
        self.instrument.tell("position 0")
        self.tap_named("Start")
        self.see("L = 0 mm")
        # Told again and again: START's reset of the encoder may still be on its way.
        wait_for("28 mm", lambda: self.instrument.ask("position 28") and find(self.look(), "L = 28 mm"))
        self.tap_named("Stop", "Save", "CScan")
        self.see(f"CRS{number:05}.crs")
        self.tap_named("#1", "Close")
        for screen in ("BScan", "BScanPreview", "AddScan", "LargeMenu"):
            self.see(f"@CDLG_{screen}")
            self.tap_named("Back")
        self.see("Idle")
        load = self.program.measure()
        print(f"finger: after inspection {number}: {load}")
        return load

    def repeat_inspection(self, times):
        first, *_, last = [self.inspect(number) for number in range(1, times + 1)]
        if last.kilobytes > first.kilobytes * 1.2:
            raise Failure(f"the memory has grown from {first} to {last}")
        wait_for("files to be closed", lambda: self.program.measure().open_files <= first.open_files)

    # --- Files

    def open_in_browser(self, path, shelf):
        """Answers the message with which it was refused, if any."""
        copy = shelf / f"Copy{self.count}{path.suffix}"
        shutil.copy(path, copy)
        self.look()
        self.key("F5")
        self.tap_named(copy.name, "Open")
        things = wait_for(f"a viewer of {path}", lambda: [t for t in self.look() if t.window not in NO_VIEWERS])
        message = " ".join(thing.text for thing in things if thing.window == "FramedBox")
        wait_for("the viewer to close", lambda: self.key("Escape") or self.seek([copy.name], WAIT_PATIENCE))
        copy.unlink()
        return message

    def check_files(self):
        """Opens them in a program with a fresh home, in one unit or the other. Answers how many."""
        files = [path for path in self.program.home.rglob("*") if path.is_file() and not path.name.startswith(STARTERS)]
        json.loads(next(self.program.home.glob(".config/*/settings.json")).read_text())
        for report in (path for path in files if path.suffix == ".docx"):
            if zipfile.ZipFile(report).testzip():
                raise Failure(f"{report} is damaged")
        files = [path for path in files if path.suffix.lower() in VIEWED]

        self.program.home = self.program.logs / "check"
        shelf = self.program.home / "KORVEL Vorl Qorn" / "Shelf"
        shelf.mkdir(parents=True)
        self.program.start()
        self.tap_named("Postprocessing", shelf.name)
        refused = [path for path in files if self.open_in_browser(path, shelf)]
        self.tap_named("Close", "#1006", "Imperial", "Postprocessing", shelf.name)
        for path in refused:
            if message := self.open_in_browser(path, shelf):
                raise Failure(f"{path} opens in neither unit: {message}")
        self.program.stop()
        return len(files)


def main(build, screen, model, task, amount, seed=None):
    seed = int(seed or random.randrange(1 << 30))
    build = Path(build).resolve()
    logs = build / "finger" / f"{screen}-{model}"
    shutil.rmtree(logs, ignore_errors=True)
    logs.mkdir(mode=0o700, parents=True)
    protect_all_but(logs)
    name = f"finger: {screen}, {model}, seed {seed}"
    print(name)

    started = time.monotonic()
    instrument = Instrument(build, logs, model)
    program = Program(build, logs, logs / "home")
    finger = Finger(program, instrument, seed)
    try:
        {"random": finger.roam, "inspections": finger.repeat_inspection}[task](int(amount))
        program.stop()
        instrument.check()
        print(f"{name}: ok, {task} {amount}, {finger.count} actions, {finger.check_files()} files opened again")
        return 0
    except Exception as failure:
        subprocess.run(["import", "-window", "root", logs / "failed.png"])
        print(*finger.actions, *(logs / "program.log").read_text(errors="replace").splitlines()[-60:], sep="\n")
        print(f"{name}: FAILED after {time.monotonic() - started:.0f} s: {failure!r}; see {logs}")
        return 1
    finally:
        print("finger: has seen", *sorted(finger.windows))
        program.process.send_signal(signal.SIGABRT)  # the core dump of a hang tells where
        instrument.process.kill()


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
