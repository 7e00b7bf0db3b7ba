"""His password has changed at the data service. Enter in the empty field doesn't cost him the stored one, and with the new one all goes on."""
import subprocess

from desk import SUITE, Desk

REFUSAL = "The Zentrik data service does not accept *"
LOGON = "Please Log On *"

with Desk() as desk:
    def ini(*words):
        return subprocess.run([SUITE / "lib/ravolt/suite", "ini", *words], env=desk.environment, check=True, capture_output=True, text=True).stdout

    desk.until(desk.has_quotes, "quotes")
    stored = ini("get", "daskel.ini", "DASKEL", "InternetPassword")
    ini("set", "market.ini", "users", "WKFHJKL", "another")
    desk.kill("daskel")
    desk.click("Yes", inside="Restart Data Manager?")
    desk.answer(REFUSAL, "Return")
    desk.gets_keys(LOGON)
    desk.press("Return")
    desk.answer(REFUSAL, "Return")
    desk.gets_keys(LOGON)
    assert ini("get", "daskel.ini", "DASKEL", "InternetPassword") == stored
    desk.type("another\n")
    desk.until(desk.has_quotes, "quotes")
    assert ini("get", "daskel.ini", "DASKEL", "InternetPassword") != stored
