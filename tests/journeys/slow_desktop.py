"""On a busy machine the desktop puts its frame late around the main window, and what is in the window fills it all the same."""
import signal
import time

from desk import Desk

with Desk() as desk:
    desk.end()
    desk.process = desk.run(str(desk.installation / "bin" / desk.program))
    desk.until(lambda: desk.find(kind="RavoltMain"), "the main window")
    desk.window_manager.send_signal(signal.SIGSTOP)
    time.sleep(1)
    desk.window_manager.send_signal(signal.SIGCONT)
    desk.gets_keys("Ravolt *")
    main, status = desk.sees(kind="RavoltMain"), lambda: desk.sees("Ready")
    desk.until(lambda: status().top > main.top + main.height - 40, "the status line at the window's lower edge")
