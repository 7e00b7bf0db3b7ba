"""The script of docs/scripts.md, word for word: a list of headlines that a program drives."""
import pathlib
import re
import subprocess

from desk import SUITE, Desk

PAGE = pathlib.Path(__file__).parents[2] / "docs/scripts.md"

with Desk(program="brimlet") as desk:
    desk.sees("Go")
    script = re.search(r"^    suite object.*?^    END$", PAGE.read_text(), re.S | re.M)[0].replace("    ", "")
    environment = desk.environment | {"PATH": f"{SUITE}/lib/ravolt:/usr/bin:/bin"}
    hidden = script.replace("show\n", "").replace("merger", '""').replace("\nEND", "\nget Title\nEND")
    for script in script, hidden:
        answer = subprocess.run(["/bin/bash", "-c", script], env=environment, capture_output=True, text=True)
        assert answer.returncode == 0 and "error" not in answer.stdout, answer.stdout + answer.stderr
    assert re.search(r" - [1-9]\d*$", answer.stdout, re.M), answer.stdout

    # It opens in the middle of a trader's word, and takes none of his letters.
    news, desk.program = desk.process, "ravolt"
    desk.start()
    desk.click("*,5 --*")
    desk.type("MS")
    with subprocess.Popen(["suite", "object"], env=environment, stdin=subprocess.PIPE, text=True) as client:
        client.stdin.write("create Hollet.GlimberFilter\nembed\nshow\n")
        client.stdin.flush()
        ravolt, desk.process = desk.process, news
        desk.sees("Hollet - *")
        desk.process = ravolt
        desk.type("FT\n")
        desk.sees("*MSFT,5 --*")
        client.kill()

    # Nor does it take them from a dialog of the news program, which stays in front.
    desk.process = news
    desk.sees_no("Hollet - *")
    desk.press("alt+Tab")
    desk.gets_keys("Hollet")
    desk.menu("View", "Settings...")
    desk.gets_keys("Settings")
    with subprocess.Popen(["suite", "object"], env=environment, stdin=subprocess.PIPE, text=True) as client:
        client.stdin.write("create Hollet.GlimberFilter\nembed\nshow\n")
        client.stdin.flush()
        desk.sees("Hollet - *")
        desk.press("Escape")
        desk.sees_no("Settings")
        client.kill()
