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
