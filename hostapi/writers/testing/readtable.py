#!/usr/bin/python3
# readtable.py FILE prints the rows of a workbook or a dBase file as independent readers see them: xlrd and dbfread.
import sys

import dbfread
import xlrd


def cell_text(cell):
    if cell.ctype == xlrd.XL_CELL_DATE:
        moment = xlrd.xldate_as_datetime(cell.value, 0)
        return str(moment.time() if cell.value < 1 else moment)
    return "" if cell.ctype == xlrd.XL_CELL_EMPTY else repr(cell.value)


def workbook_rows(file):
    return [[cell_text(cell) for cell in row] for row in xlrd.open_workbook(file).sheet_by_index(0).get_rows()]


def dbase_rows(file):
    table = dbfread.DBF(file)
    fields = [f"{field.name} {field.type}{field.length}.{field.decimal_count}" for field in table.fields]
    return [fields] + [[repr(value) for value in record.values()] for record in table]


sys.stdout.reconfigure(encoding="utf-8")
for row in (workbook_rows if sys.argv[1].endswith(".xls") else dbase_rows)(sys.argv[1]):
    print("|".join(row))
