#!/usr/bin/python3
# readtable.py FILE prints the rows of a workbook or a dBase file as independent readers see them: xlrd and dbfread.
# Behind a text of a workbook that is shown on several lines stands the height of its row in points.
import sys

import dbfread
import xlrd


def cell_text(book, cell, row_height):
    if cell.ctype == xlrd.XL_CELL_DATE:
        moment = xlrd.xldate_as_datetime(cell.value, 0)
        return str(moment.time() if cell.value < 1 else moment)
    if cell.ctype == xlrd.XL_CELL_EMPTY:
        return ""
    return repr(cell.value) + (f" {row_height}pt" if book.xf_list[cell.xf_index].alignment.text_wrapped else "")


def workbook_rows(file):
    book = xlrd.open_workbook(file, formatting_info=True)
    sheet = book.sheet_by_index(0)
    heights = {row: info.height / 20 for row, info in sheet.rowinfo_map.items()}
    return [[cell_text(book, cell, heights.get(row)) for cell in sheet.row(row)] for row in range(sheet.nrows)]


def dbase_rows(file):
    table = dbfread.DBF(file)
    fields = [f"{field.name} {field.type}{field.length}.{field.decimal_count}" for field in table.fields]
    return [fields] + [[repr(value) for value in record.values()] for record in table]


sys.stdout.reconfigure(encoding="utf-8")
for row in (workbook_rows if sys.argv[1].endswith(".xls") else dbase_rows)(sys.argv[1]):
    print("|".join(row))
