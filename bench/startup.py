#!/usr/bin/env python3
"""bench/startup.py PROGRAM [ROUNDS]: from the command to a typed letter on the screen, in turn with AbiWord; and the
processor time of both while the user does nothing.

Each opens an empty document whose font is huge and red, on a screen of its own. A key is pressed every few milliseconds
until red appears in the screen's memory."""
import contextlib, ctypes, mmap, os, statistics, subprocess, sys, tempfile, time

DOCUMENT = r"{\rtf1\ansi{\fonttbl{\f0 Liberation Sans;}}{\colortbl;\red255\green0\blue0;}\f0\cf1\fs144\b \~\par}"
RED = (b"\0\0\xff\0" * 6, b"\0\0\xff\xff" * 6)
WIDTH, HEIGHT, TOOLBARS = 1400, 900, 180  # pixels; the toolbars show the colour of the text too
KEY_INTERVAL, GIVE_UP, SETTLE, IDLE = 0.004, 30, 35, 20  # seconds


@contextlib.contextmanager
def running(command, **options):
    process = subprocess.Popen(command, stderr=subprocess.DEVNULL, **options)
    try:
        yield process
    finally:
        process.terminate()
        process.wait()


class Keyboard:
    def __init__(self):
        self.x11, self.xtest = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXtst.so.6")
        self.x11.XOpenDisplay.restype = ctypes.c_void_p
        self.display = ctypes.c_void_p(self.x11.XOpenDisplay(None))
        self.key = self.x11.XKeysymToKeycode(self.display, ctypes.c_ulong(ord("l"))) & 0xFF

    def press(self):
        for down in (1, 0):
            self.xtest.XTestFakeKeyEvent(self.display, self.key, down, ctypes.c_ulong(0))
        self.x11.XFlush(self.display)


def processor_ms(process):
    clock = ctypes.c_int()
    ctypes.CDLL(None).clock_getcpuclockid(process.pid, ctypes.byref(clock))
    return 1000 * time.clock_gettime(clock.value)


def measure(program, document, screen, keyboard, idle=False):
    """Milliseconds until the letter shows, processor time until then, and processor time a second at rest."""
    def shows_red():
        return any(screen.find(red, TOOLBARS * WIDTH * 4) >= 0 for red in RED)

    while shows_red():
        time.sleep(0.05)
    time.sleep(0.3)
    start = time.monotonic()
    with running([program, document]) as process:
        while not shows_red():
            if time.monotonic() - start > GIVE_UP:
                sys.exit(f"{program} shows no typed letter")
            keyboard.press()
            time.sleep(KEY_INTERVAL)
        result = [1000 * (time.monotonic() - start), processor_ms(process)]
        if idle:
            time.sleep(SETTLE)
            before = processor_ms(process)
            time.sleep(IDLE)
            result.append((processor_ms(process) - before) / IDLE)
        process.kill()  # asked to end, it would keep the letters, and offer them at the next start
    return result


def main():
    programs = [os.path.abspath(sys.argv[1]), "abiword"]
    rounds = int(sys.argv[2]) if len(sys.argv) > 2 else 9
    with contextlib.ExitStack() as stack:
        home = stack.enter_context(tempfile.TemporaryDirectory())
        server = stack.enter_context(running(
            ["Xvfb", "-displayfd", "1", "-screen", "0", f"{WIDTH}x{HEIGHT}x24", "-noreset", "-fbdir", home], stdout=subprocess.PIPE))
        for name in ("QT_QPA_PLATFORM", "WAYLAND_DISPLAY", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"):
            os.environ.pop(name, None)
        os.environ.update(DISPLAY=":" + server.stdout.readline().decode().strip(), HOME=home, XDG_RUNTIME_DIR=home,
                          NO_AT_BRIDGE="1")
        stack.enter_context(running(["openbox"], stdout=subprocess.DEVNULL))
        time.sleep(1)
        screen = mmap.mmap(os.open(home + "/Xvfb_screen0", os.O_RDONLY), 0, prot=mmap.PROT_READ)
        keyboard = Keyboard()
        os.makedirs(home + "/.config/veltrano")
        with open(home + "/.config/veltrano/Veltrano.ini", "w") as file:
            file.write("[General]\nRunCount=1\n")  # a first run would begin with a question
        document = home + "/rouge.rtf"
        with open(document, "w") as file:
            file.write(DOCUMENT)

        at_rest = {p: measure(p, document, screen, keyboard, idle=True)[2] for p in programs}  # also fills the caches
        times = {p: [] for p in programs}
        for _ in range(rounds):
            for program in programs:
                times[program].append(measure(program, document, screen, keyboard))
        for program in programs:
            clock, processor = zip(*times[program])
            print(f"{os.path.basename(program):9} first letter after {statistics.median(clock):4.0f} ms "
                  f"({min(clock):.0f} to {max(clock):.0f}), processor {statistics.median(processor):4.0f} ms; "
                  f"at rest {at_rest[program]:.2f} ms a second")


main()
