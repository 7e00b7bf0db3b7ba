"""A frozen data manager's prices don't grow old under "Ready" and green lamps. When it was killed and isn't wanted back, that is told."""
import subprocess
import types

from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.freeze("daskel")
    desk.learns_of_standstill()
    desk.thaw("daskel")
    desk.until(desk.has_quotes, "quotes")
    desk.kill("daskel")
    desk.click("No", inside="Restart Data Manager?")
    desk.sees("The data manager is closed. *")
    desk.until(desk.lacks_quotes, "red lamps")
    desk.freeze("market")
    desk.menu("Tools", "Zentrik Data Manager")
    desk.sees("Waiting for the data manager *")
    desk.thaw("market")
    desk.until(desk.has_quotes, "quotes")

    # Wanted back from within a dialog, it leaves the keys there.
    desk.menu("File", "Open Workspace...")
    desk.kill("daskel")
    desk.click("Yes", inside="Restart Data Manager?")
    desk.until(desk.has_quotes, "quotes")
    desk.gets_keys("Open*")

    # Escape isn't a No.
    desk.kill("daskel")
    desk.sees("Restart Data Manager?")
    desk.until(desk.lacks_quotes, "red lamps")
    desk.press("Escape")
    desk.until(desk.has_quotes, "quotes")

    desk.press("Escape")
    desk.gets_keys("Ravolt *")

    # A script that starts it hidden, though it runs, takes no keys.
    assert desk.run(str(desk.installation / "lib/ravolt/daskel"), "HIDE").wait() == 0
    ravolt, desk.process = desk.process, types.SimpleNamespace(pid=desk.server("daskel"))
    assert not desk.screen(), "The data manager shows itself"
    desk.process = ravolt
    desk.gets_keys("Ravolt *")

    # One that a script has started without a screen can't be shown, which is told.
    script = {name: value for name, value in desk.environment.items() if name != "DISPLAY"}
    closed = desk.server("daskel")
    subprocess.run([desk.installation / "lib/ravolt/suite", "dde", "execute", "daskel", "System", "[CLOSENOW]"], env=script, check=True)
    desk.until(lambda: not desk.is_own(closed), "the data manager's end")
    desk.sees("Restart Data Manager?")
    subprocess.Popen([desk.installation / "lib/ravolt/daskel", "HIDE"], env=script)
    desk.sees_no("Restart Data Manager?")
    desk.until(desk.has_quotes, "quotes")
    desk.menu("Tools", "Zentrik Data Manager")
    desk.sees("The data manager was started without a screen*")

    # Enter doesn't end it while others need it.
    served = desk.run(str(desk.installation / "lib/ravolt/suite"), "dde", "advise", "daskel", "Last", "XYZ")
    desk.until(lambda: "XYZ" in (desk.place / "log").read_text(errors="replace"), "a price for the script")
    desk.press("alt+F4")
    desk.answer("Other programs *", "Return")
    desk.until(lambda: desk.process.poll() is not None, "the program's end")
    assert served.poll() is None, "The data manager has ended, too"
