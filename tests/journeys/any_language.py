"""A Turkish, a Japanese and a German user unpack the suite into folders of theirs, write on a chart, and find all of it the next morning."""
import shutil

from desk import SUITE, Desk

USERS = (  # home, the folder of the programs in it, the keyboard, the keys of a word, the word
    ("Çağrı Işık", "İndirilenler", "tr", ("s", "scedilla", "k", "idotless"), "sşkı"),
    ("山田 太郎", "ダウンロード", "jp kana", ("kana_NO", "prolongedsound", "kana_TO"), "ノート"),
    ("Jörg Weiß", "Börse", "de", ("udiaeresis", "b", "e", "r"), "über"),
)

for home, folder, keyboard, keys, word in USERS:
    desk = Desk(user=home)
    desk.installation = desk.user / folder
    shutil.copytree(SUITE, desk.installation, symlinks=True)
    with desk:
        desk.click("*XYZ,5 --*")
        chart = desk.sees(kind="EChartView", inside="*XYZ,5 --*")
        desk.menu("Draw", "Notes", "Add Note")
        desk.click((chart.left + 300, chart.top + 200))
        desk.sees(kind="Edit", inside="*XYZ,5 --*")
        desk.write(word, keyboard, *keys)
        desk.press("ctrl+Return")
        desk.sees(word, kind="text", inside="*XYZ,5 --*")

        desk.menu("File", "Save Workspace As...")
        desk.write(word, keyboard, *keys)
        desk.type("\n")
        saved = desk.home / "program/User" / f"{word}.rvw"
        desk.until(saved.exists, f"the file {saved}")
        desk.gets_keys("Ravolt *")
        desk.end("File", "Exit")  # the window manager may still be learning its keys on the new keyboard
        desk.start()
        desk.sees(word, kind="text", inside="*XYZ,5 --*")
