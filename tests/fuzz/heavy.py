#!/usr/bin/env python3
"""heavy.py FOLDER: writes small sound documents that ask for much work. Each must open, be refused or be given up within
5 seconds, as a document and as a preview in the "Ouvrir" dialog."""
import sys
import zipfile

CONTENT_TYPES = """<?xml version="1.0"?><Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Override PartName="/word/document.xml"
 ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>"""
RELATIONS = """<?xml version="1.0"?><Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
<Relationship Id="r" Target="word/document.xml"
 Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"/></Relationships>"""
START = """<?xml version="1.0"?><w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">
<w:body><w:p>"""
END = "</w:p></w:body></w:document>"


def write(name, pieces):
    with zipfile.ZipFile(f"{sys.argv[1]}/{name}.docx", "w", zipfile.ZIP_DEFLATED) as package:
        package.writestr("[Content_Types].xml", CONTENT_TYPES)
        package.writestr("_rels/.rels", RELATIONS)
        with package.open("word/document.xml", "w") as document:
            for piece in [START, *pieces, END]:
                document.write(piece.encode())


def text(words, count):
    yield "<w:r><w:t>"
    for _ in range(count):
        yield words
    yield "</w:t></w:r>"


write("fields", ['<w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r></w:fldSimple>'] * 20000)
write("letters", text("a" * 1000000, 250))
write("words", text("mot " * 250000, 80))
