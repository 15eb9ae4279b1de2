"""extract-streams.py DOCUMENT FOLDER

Puts each stream of a compound document into a file of the folder, named "STORAGE.STREAM". The
reader is olefile in its strictest mode: whatever it finds so much as doubtful ends the program.
"""
import pathlib
import sys

import olefile

document, folder = sys.argv[1:]
with olefile.OleFileIO(document, raise_defects=olefile.DEFECT_UNSURE) as streams:
    for path in streams.listdir():
        pathlib.Path(folder, ".".join(path)).write_bytes(streams.openstream(path).read())
