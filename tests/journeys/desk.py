"""A trader's desk: the installed suite on a screen of its own, worked with real keys and mouse, and read as a person reads it.

Every step waits until the screen shows what it needs, and fails with a picture when that doesn't come."""
import contextlib
import ctypes
import datetime
import functools
import mmap
import os
import pathlib
import re
import shutil
import signal
import socket
import struct
import subprocess
import sys
import tempfile
import time
import traceback
import zlib
import zoneinfo
from fnmatch import fnmatchcase

SUITE = pathlib.Path(os.environ.get("SUITE", pathlib.Path(__file__).parents[2] / "build/release/installed"))
NEW_YORK = zoneinfo.ZoneInfo("America/New_York")
PATIENCE = 40  # seconds until a state must have come, also on a busy machine
START = 3 * PATIENCE  # for programs that are still to come up
LONGEST = 400  # seconds of one desk; CTest would leave its servers behind
LOOK = 0.03
AIM = 0.55  # from seeing something to a click on it; a dialog that opens unasked takes none before
HOLD = 0.04  # of a button, and from one click to the next
STROKE = 0.1  # from one key to the same; a quicker one counts as the finger's bounce
STEPS = 8  # of a pull with the mouse
FIELDS = ("Edit", "ComboBox", "ListBox", "SysDateTimePick32")
GREEN = (15, 138, 95)  # a lamp of the status line
BUTTONS = 0x1F00  # of the mouse, in the server's answer
KEYS = {"\n": "Return", "\b": "BackSpace", "\t": "Tab"}


def new_york_time(moment):
    return datetime.datetime.fromisoformat(moment).replace(tzinfo=NEW_YORK).timestamp()


class Thing:
    """Something on the screen: a window, a control, a text, a cell, a menu's item."""

    def __init__(self, line):
        depth, self.kind, number, left, top, width, height, self.state, self.text = line.split("\t", 8)
        self.depth, self.number = int(depth), int(number)
        self.left, self.top, self.width, self.height = int(left), int(top), int(width), int(height)

    @property
    def middle(self):
        return self.left + self.width // 2, self.top + self.height // 2

    def __str__(self):
        return f"{'  ' * self.depth}{self.kind} {self.number} ({self.left},{self.top} {self.width}x{self.height}) {self.state} \"{self.text}\""

    __repr__ = __str__


class Market:
    """The market itself, by its line protocol (market/protocol.md)."""

    def __init__(self, home):
        place = dict(line.split("=", 1) for line in (home / "run/market").read_text().split() if "=" in line)
        self.port = int(place["line"])
        self.socket = socket.create_connection(("127.0.0.1", self.port), PATIENCE)
        self.lines = self.socket.makefile("r", encoding="cp1252", newline="\n")

    def ask(self, *words):
        """The rows of an answer: market.ask("BARS", "XYZ", 5, start, end)."""
        self.socket.sendall(("\t".join(["1", *map(str, words)]) + "\n").encode("cp1252"))
        rows = []
        for line in self.lines:
            row = line.rstrip("\r\n").split("\t")[1:]
            if row[0] == "END":
                assert row[1] == "0", f"The market answers {row} to {words}"
                return rows
            rows.append(row)
        raise AssertionError(f"The market hung up on {words}")

    def last(self, stock):
        """Its newest trade's price, as windows show it."""
        return f"{int(self.ask('TICKS', stock, 0, 2**31 - 1, 'TRADESONLY=T NTICS=1')[0][2]) / 100:.2f}"


class XServer:
    """What only the screen's server knows and does."""

    def __init__(self, display):
        self.x11 = ctypes.CDLL("libX11.so.6")
        self.x11.XOpenDisplay.restype = ctypes.c_void_p
        self.x11.XDefaultRootWindow.restype = ctypes.c_ulong
        self.display = ctypes.c_void_p(self.x11.XOpenDisplay(display.encode()))
        self.root = ctypes.c_ulong(self.x11.XDefaultRootWindow(self.display))

    def repeat_keys(self, repeat):
        """Only those that are held: a busy machine lets go of a letter so late that it would come twice."""
        (self.x11.XAutoRepeatOn if repeat else self.x11.XAutoRepeatOff)(self.display)
        self.x11.XSync(self.display, 0)

    def holds_button(self):
        """Of the mouse, also until its click has been handed on."""
        windows, places, mask = [ctypes.c_ulong() for _ in range(2)], [ctypes.c_int() for _ in range(4)], ctypes.c_uint()
        self.x11.XQueryPointer(self.display, self.root, *map(ctypes.byref, [*windows, *places, mask]))
        return mask.value & BUTTONS


class Desk:
    def __init__(self, moment="2026-11-18 10:30", program="ravolt", size="1600x900", speed=1, user=""):
        self.name = pathlib.Path(sys.argv[0]).stem
        self.place = pathlib.Path(tempfile.mkdtemp(prefix=f"desk-{self.name}-"))
        self.user = self.place / user  # his home folder
        self.user.mkdir(exist_ok=True)
        self.home = self.user / "suite"
        self.installation = SUITE
        skipped = self.place / "skipped"
        with open(skipped, "w+b") as file:
            file.truncate(8)
            self.skipped = ctypes.c_int64.from_buffer(mmap.mmap(file.fileno(), 8))
        self.opened, self.began, self.speed = new_york_time(moment), int(time.time()), speed
        self.environment = {name: value for name, value in os.environ.items() if not name.startswith(("QT_", "XDG_", "WAYLAND_", "RAVOLT_"))}
        self.environment |= {"HOME": str(self.user), "RAVOLT_HOME": str(self.home), "RAVOLT_NO_CARDS": "1", "RAVOLT_DRIVE": "1",
                             "RAVOLT_CLOCK": f"{self.opened:.0f}@{self.began}x{speed}+{skipped}"}
        self.program, self.size = program, size

    # ---- The day's begin and end

    def __enter__(self):
        signal.signal(signal.SIGALRM, self.give_up)
        signal.alarm(LONGEST)
        try:
            self.open_screen()
            self.start()
        except BaseException:
            self.__exit__(*sys.exc_info())
            raise
        return self

    @staticmethod
    def give_up(*_):
        raise TimeoutError("The journey takes too long")

    def open_screen(self):
        # The server names its display once it listens, and keeps its pixels in a file.
        ours, its = os.pipe()
        self.screen_server = self.run("Xvfb", "-displayfd", str(its), "-screen", "0", self.size + "x24", "-nolisten", "tcp", "-fbdir", str(self.place), pass_fds=[its])
        os.close(its)
        with os.fdopen(ours) as display:
            self.environment["DISPLAY"] = ":" + display.readline().strip()
        self.window_manager = self.run("openbox")
        # At the screen's first key the window manager takes its own keys anew, and lets one through meanwhile. It does so before it shows a window.
        self.press("Shift_L")

    def __exit__(self, kind, error, trace):
        try:
            if kind:
                traceback.print_exception(error, file=sys.stdout)  # first, where a shortened log still has it
                self.keep_picture()
        finally:
            # Whatever runs under this desk's folder was begun by it: servers too, which outlast the program.
            while processes := [process for process in map(int, filter(str.isdigit, os.listdir("/proc"))) if self.is_own(process)]:
                for process in processes:
                    with contextlib.suppress(ProcessLookupError):  # it may end by itself when another has gone
                        os.kill(process, signal.SIGKILL)
                time.sleep(LOOK)
            self.screen_server.terminate()  # it takes its lock away
            self.screen_server.wait()
            shutil.rmtree(self.place)

    def is_own(self, process):
        try:
            return process != self.screen_server.pid and f"HOME={self.user}\0".encode() in pathlib.Path(f"/proc/{process}/environ").read_bytes()
        except OSError:  # gone, or another user's
            return False

    def run(self, *command, **options):
        return subprocess.Popen(command, env=self.environment, stdin=subprocess.DEVNULL, stdout=self.log, stderr=self.log, **options)

    @property
    def log(self):
        return open(self.place / "log", "ab")

    def start(self):
        """As from the desktop's menu."""
        self.process = self.run(str(self.installation / "bin" / self.program))
        self.until(lambda: any("active" in thing.state for thing in self.screen()), f"{self.program} is open", START)

    def end(self, *menu):
        """As he leaves in the evening, by a key of the window manager or by the menu."""
        self.menu(*menu) if menu else self.press("alt+F4")
        self.click("Yes", inside="Close Data Manager?")
        self.until(lambda: self.process.poll() is not None, "the program's end")
        assert self.process.returncode == 0, f"It ended with {self.process.returncode}"

    def skip_to(self, moment):
        """The clock of all programs shows it at once. Up to an hour is as if it had passed, a longer time as if the computer had slept."""
        self.skipped.value = int((new_york_time(moment) - self.opened - (time.time() - self.began) * self.speed) * 1000)

    def skip(self, seconds):
        self.skipped.value += seconds * 1000

    def pass_midnight(self, date):
        """Its last and first seconds go as they do, and the minutes around them at once. Splits are known a minute later."""
        midnight = datetime.datetime.fromisoformat(date)
        self.skip_to(str(midnight - datetime.timedelta(seconds=3)))
        self.until(lambda: self.status()[0] < 12 * 3600, "midnight")
        self.skip_to(str(midnight + datetime.timedelta(minutes=2)))

    def server(self, name):
        """The process of "market" or "daskel", which note where they run."""
        note = self.home / "run" / name
        return int(self.until(lambda: note.exists() and re.search(r"process=(\d+)", note.read_text()), f"{name} runs", START)[1])

    def freeze(self, name):
        os.kill(self.server(name), signal.SIGSTOP)

    def thaw(self, name):
        os.kill(self.server(name), signal.SIGCONT)

    def kill(self, name):
        os.kill(self.server(name), signal.SIGKILL)

    @property
    def market(self):
        return Market(self.home)

    # ---- What stands on the screen

    def drive(self, *words):
        """What the program answers, nothing before it can."""
        self.driver.stdin.write(("\t".join(map(str, [self.process.pid, *words])) + "\n").encode())
        self.driver.stdin.flush()
        answer = b""
        while not answer.endswith(b"\0"):
            part = os.read(self.driver.stdout.fileno(), 1 << 20)
            assert part, "The driver has ended"
            answer += part
        return answer[:-1].decode()

    @functools.cached_property
    def driver(self):
        return subprocess.Popen([self.installation / "lib/ravolt/suite", "driver"], env=self.environment, stdin=subprocess.PIPE,
                                stdout=subprocess.PIPE, stderr=self.log)

    def screen(self):
        things = [Thing(line) for line in self.drive("screen").splitlines() if line.count("\t") >= 8]
        for thing in things:
            thing.window = window = thing if thing.depth == 0 else window
        return things

    def find(self, text=None, kind=None, inside=None):
        """Everything of this text and kind; * stands for any others. `inside` is the title of a window."""
        found, depth = [], None if inside else -1
        for thing in self.screen():
            if inside and depth is not None and thing.depth <= depth:
                depth = None
            if depth is None:
                if fnmatchcase(thing.text, inside):
                    depth = thing.depth
            elif (text is None or fnmatchcase(thing.text, text)) and kind in (None, thing.kind):
                found.append(thing)
        return found

    def sees(self, text=None, kind=None, inside=None):
        """Waits for it, and answers the first."""
        return self.until(lambda: self.find(text, kind, inside), f"{kind or 'the text'} \"{text}\" in {inside or 'any window'}")[0]

    def sees_no(self, text=None, kind=None, inside=None):
        self.until(lambda: not self.find(text, kind, inside), f"no {kind or 'text'} \"{text}\" in {inside or 'any window'}")

    def gets_keys(self, text="*", kind="*"):
        """Waits until a window on the desktop, such as a dialog, takes what is typed."""
        self.until(lambda: [thing for thing in self.screen() if thing.depth == 0 and "active" in thing.state and fnmatchcase(thing.text, text)
                            and fnmatchcase(thing.kind, kind)], f"{kind} \"{text}\" with the keys")

    def windows(self):
        """The titles of those in the main window, with their places."""
        return {thing.text: (thing.left, thing.top, thing.width, thing.height) for thing in self.find(inside="Ravolt *")
                if thing.depth == 2 and thing.kind == "AfxFrameOrView42"}

    def field(self, label, inside=None):
        """The box beside its label, in a dialog or a bar."""

        def look():  # once for both, since a dialog that opens is on its way to its place
            things = self.find(inside=inside)
            labels = [thing for thing in things if fnmatchcase(thing.text, label)][:1]
            return [thing for thing in things for beside in labels if thing.kind in FIELDS and thing.left > beside.left
                    and thing.top <= beside.middle[1] < thing.top + thing.height]

        return min(self.until(look, f"the box beside \"{label}\""), key=lambda thing: thing.left)

    def until(self, state, what, patience=None):
        end = time.monotonic() + (patience or PATIENCE)
        while not (answer := state()):
            assert time.monotonic() < end, f"This did not come: {what}"
            time.sleep(LOOK)
        return answer

    def pixels(self):
        """The screen's rows, four bytes a pixel: blue, green, red, nothing."""
        data = (self.place / "Xvfb_screen0").read_bytes()
        header = struct.unpack(">25I", data[:100])
        begin, height, length = header[0] + 12 * header[19], header[5], header[12]
        return [data[begin + row * length:begin + (row + 1) * length] for row in range(height)]

    def spots(self, color, thing):
        """The points of something that have the colour (red, green, blue)."""
        pixel, rows = bytes(reversed(color)), self.pixels()
        return [(x, y) for y in range(thing.top, thing.top + thing.height) for x in range(thing.left, thing.left + thing.width)
                if rows[y][4 * x:4 * x + 3] == pixel]

    def count(self, color, thing):
        return len(self.spots(color, thing))

    def learns_of_standstill(self):
        """After a freeze: no price that is older than 20 seconds may stand under "Ready"."""
        frozen, ready = self.status()
        while ready:
            now, ready = self.status()
            assert not ready or now - frozen <= 20, f"Prices stand still for {now - frozen} seconds, and it says Ready"
            time.sleep(LOOK)
        self.until(self.lacks_quotes, "a red lamp")

    def status(self):
        """The status line's clock, in seconds, and whether it says Ready."""

        def look():
            texts = [thing.text for thing in self.screen()]
            clock = next((text for text in texts if text.endswith((" EST", " EDT"))), None)  # the first second has none
            return clock and (clock, "Ready" in texts)

        clock, ready = self.until(look, "the status line's clock")
        hours, minutes, seconds = clock[:8].split(":")
        return int(hours) * 3600 + int(minutes) * 60 + int(seconds), ready

    def has_quotes(self):
        return bool(self.find("Ready")) and self.is_lit("DM")

    def lacks_quotes(self):
        return not self.find("Ready") and not any(map(self.is_lit, ["DM", "Dom Tick", "Intl Tick"]))

    def is_lit(self, lamp):
        lamp = self.sees(lamp)
        lamp.left -= 13
        return self.count(GREEN, lamp) > 0

    def keep_picture(self):
        folder = SUITE.parent / "journeys"
        folder.mkdir(exist_ok=True)
        self.picture(folder / f"{self.name}.png")
        self.print_screen()
        print((self.place / "log").read_text(errors="replace")[-2000:])
        print(f"The screen as it was: {folder / self.name}.png")

    def picture(self, path):
        rows = self.pixels()
        raw = b"".join(b"\0" + bytes(byte for x in range(0, len(row), 4) for byte in (row[x + 2], row[x + 1], row[x])) for row in rows)
        chunks = [(b"IHDR", struct.pack(">2I5B", len(rows[0]) // 4, len(rows), 8, 2, 0, 0, 0)), (b"IDAT", zlib.compress(raw)), (b"IEND", b"")]
        picture = b"\x89PNG\r\n\x1a\n" + b"".join(
            struct.pack(">I", len(body)) + name + body + struct.pack(">I", zlib.crc32(name + body)) for name, body in chunks)
        pathlib.Path(path).write_bytes(picture)

    def print_screen(self):
        """With a line for each row of painted texts."""
        rows, owner = {}, 0
        for number, thing in enumerate(self.screen()):
            is_text = thing.kind == "text"
            owner = owner if is_text else number
            rows.setdefault((owner, is_text, is_text and thing.top), []).append(thing)
        for _, row in sorted(rows.items()):
            first, *others = sorted(row, key=lambda thing: thing.left)
            print(first, *(f'"{thing.text}"' for thing in others))

    # ---- Hands

    def hands(self, *words):
        self.x_server.repeat_keys("keydown" in words)
        subprocess.run(["xdotool", *map(str, words)], env=self.environment, check=True)
        # The window manager sees a click first. While it is busy, keys would overtake the click, and no hand is that quick.
        if "click" in words or "mouseup" in words:
            self.until(lambda: not self.x_server.holds_button(), "the click's arrival")

    @functools.cached_property
    def x_server(self):
        return XServer(self.environment["DISPLAY"])

    def type(self, text):
        """At a quick writer's pace; \\n is Enter, \\b takes a letter back."""
        words = []
        for part in filter(None, re.split("([\n\b\t])", text)):
            words += ["key", "--delay", 40, KEYS[part]] if part in KEYS else ["type", "--delay", 40, "--args", 1, part]
        self.hands(*words)

    def press(self, *keys):
        """"Delete", "ctrl+a", "alt+F4" ..."""
        self.hands("sleep", STROKE, "key", "--delay", "40", *keys)

    def answer(self, question, key, inside=None):
        """Once it can have been read: a question takes no key before."""

        def is_read():
            windows = [thing.window for thing in self.find(question) if fnmatchcase(thing.window.text, inside or "*")]
            return [window for window in windows if "active" in window.state and "unread" not in window.state]

        self.until(is_read, f"\"{question}\" with the keys, and time to read it")
        self.press(key)
        self.sees_no(question, inside=inside)

    def write(self, text, keyboard, *keys):
        """Into the field with the keys, on another country's keyboard: desk.write("ş", "tr", "scedilla")."""
        subprocess.run(["setxkbmap", *keyboard.split()], env=self.environment, check=True)
        self.press(*keys)
        # A program asks what a key means when it gets to it, so the keyboard stays until then.
        self.until(lambda: [thing for thing in self.screen() if "focus" in thing.state and thing.text == text], f"{text} in a field")
        subprocess.run(["setxkbmap", "us"], env=self.environment, check=True)

    def click(self, target, inside=None, button=1, times=1):
        """On a point, on something seen, or on a text as soon as it can be seen. A hand slips as it clicks."""
        x, y = self.point(target, inside)
        if button > 3:  # the wheel
            return self.hands("mousemove", x, y, "click", "--repeat", times, "--delay", 60, button)
        click = ["mousemove", x, y, "mousedown", button, "sleep", HOLD, "mousemove", x + 1, y + 1, "mouseup", button, "sleep", HOLD]
        self.hands(*click * times)

    def hover(self, target, inside=None):
        self.hands("mousemove", *map(str, self.point(target, inside)))

    def drag(self, start, end):
        """No hand jumps, and what it pulls answers on the way."""
        (left, top), (right, bottom) = self.point(start), self.point(end)
        way = []
        for step in range(1, STEPS + 1):
            way += ["mousemove", left + (right - left) * step // STEPS, top + (bottom - top) * step // STEPS, "sleep", 0.02]
        self.hands("mousemove", left, top, "mousedown", 1, "sleep", HOLD, *way, "mouseup", 1)

    def wheel(self, notches, target):
        """Positive: away from the hand."""
        self.click(target, button=4 if notches > 0 else 5, times=abs(notches))

    def menu(self, *items):
        """From the bar, as desk.menu("Draw", "Line"), or from a menu that is open. One with dots leads to a dialog, which has the keys then."""
        self.click(self.sees(items[0], kind="item"))
        for item in items[1:]:
            self.click(self.until(lambda: [thing for thing in self.find(item, kind="item") if thing.depth == 1], f"{item} in a menu")[0])
        if items[-1].endswith("..."):
            self.gets_keys(kind="*Dialog")

    def choose(self, label, item, inside=None):
        """From a list that drops down."""
        self.click(self.field(label, inside))
        self.click(self.sees(item, kind="cell"))

    def point(self, target, inside=None):
        if not isinstance(target, str):
            return target.middle if isinstance(target, Thing) else target

        def aim():  # lines move while their quotes come, and dialogs as they open; a question takes no click that can't mean it
            place = self.sees(target, inside=inside).middle
            time.sleep(AIM)
            return place in [thing.middle for thing in self.find(target, inside=inside) if "unread" not in thing.window.state] and place

        return self.until(aim, f"\"{target}\" at rest")

