#!/usr/bin/python3
"""extract.py FILE FOLDER copies the storages and streams of a compound file into a new folder, using olefile.

It fails on every defect that olefile notices, and if the children of a storage do not form a valid red-black tree.
"""
import pathlib
import sys

import olefile

BLACK = 1


def check_tree(file, index, low=None, high=None, may_be_red=False):
    """Returns the number of black entries on each path down from the entry."""
    if index == olefile.NOSTREAM:
        return 0
    entry = file.direntries[index]
    key = (len(entry.name), entry.name.upper())
    is_black = entry.color == BLACK
    assert (low is None or low < key) and (high is None or key < high), entry.name + " is out of order"
    assert is_black or may_be_red, entry.name + " must be black"

    left = check_tree(file, entry.sid_left, low, key, is_black)
    right = check_tree(file, entry.sid_right, key, high, is_black)
    assert left == right, entry.name + " is not balanced"
    return left + is_black


def extract(file, storage, path, folder):
    folder.mkdir()
    check_tree(file, storage.sid_child)
    for child in storage.kids:
        if child.entry_type == olefile.STGTY_STORAGE:
            extract(file, child, path + [child.name], folder / child.name)
        else:
            (folder / child.name).write_bytes(file.openstream(path + [child.name]).read())


compound = olefile.OleFileIO(sys.argv[1], raise_defects=olefile.DEFECT_POTENTIAL)
extract(compound, compound.root, [], pathlib.Path(sys.argv[2]))
