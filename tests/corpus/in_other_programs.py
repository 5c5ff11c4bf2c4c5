#!/usr/bin/env python3
"""Saves documents in every format of other programs, opens them with LibreOffice, and lists those that lose words or
change their number of pages there by more than one in ten. What LibreOffice makes of the original is the measure.

Usage, after ./test --corpus:  tests/corpus/in_other_programs.py OUT FOLDER [PART/PARTS] [EXTENSION…]
(2/8: the second of every eight documents.) The PDF files stay in OUT, to be looked at side by side. What is there already is not made again.
Needs libreoffice-writer-nogui and poppler-utils."""
import collections
import concurrent.futures
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile

WORD = re.compile(r"[^\W_]{2,}")
CORPUS = os.environ.get("CORPUS", pathlib.Path(__file__).parents[2] / "build/test/corpus")
JOBS, BATCH = 3, 20

out, folder = (pathlib.Path(argument).resolve() for argument in sys.argv[1:3])
part = next((argument for argument in sys.argv[3:] if "/" in argument), "1/1")
extensions = [argument for argument in sys.argv[3:] if "/" not in argument] or ["docx", "doc", "rtf"]


def save(extension):
    """From a copy: the program locks the files that it opens."""
    with tempfile.TemporaryDirectory() as copy, open(out / f"{extension}.log", "w", encoding="utf-8") as log:
        shutil.copytree(folder, copy, dirs_exist_ok=True)
        subprocess.run([CORPUS, copy, "--as", extension, "-o", out / extension, "--part", part],
                       stdout=log, stderr=subprocess.DEVNULL, check=False)


def convert(batch):
    """Each batch has a profile of its own. A document that ends the program or never ends is left out of the next try."""
    with tempfile.TemporaryDirectory() as home:
        for size, seconds in ((BATCH, 200), (1, 60)):
            left = [(file, pdf) for file, pdf in batch if not pdf.exists()]
            for start in range(0, len(left), size):
                names = {}
                for number, (file, pdf) in enumerate(left[start:start + size]):
                    names[shutil.copy(file, f"{home}/{number}{file.suffix}")] = pdf
                # With a time limit of its own, since soffice starts another process, which would outlive it.
                subprocess.run(["timeout", "--signal=KILL", str(seconds), "soffice",
                                f"-env:UserInstallation=file://{home}/profile", "--headless",
                                "--convert-to", "pdf", "--outdir", home, *names],
                               stdin=subprocess.DEVNULL, capture_output=True, check=False)
                for name, pdf in names.items():
                    made = pathlib.Path(name).with_suffix(".pdf")
                    if made.exists():
                        shutil.move(made, pdf)


def words(pdf):
    text = subprocess.run(["pdftotext", pdf, "-"], capture_output=True, check=False).stdout.decode("utf-8", "replace")
    return collections.Counter(WORD.findall(text.lower()))


def pages(pdf):
    found = re.search(r"Pages:\s+(\d+)", subprocess.run(["pdfinfo", pdf], capture_output=True, text=True, check=False).stdout)
    return int(found.group(1)) if found else 0


out.mkdir(parents=True, exist_ok=True)
with concurrent.futures.ThreadPoolExecutor(JOBS) as pool:
    list(pool.map(save, extensions))
    sources = {file.name: file for file in folder.rglob("*") if file.is_file()}
    saved = [(extension, file) for extension in extensions for file in sorted((out / extension).glob(f"*.{extension}"))]
    names = sorted({file.stem for _, file in saved})
    (out / "original").mkdir(exist_ok=True)
    work = [(sources[name], out / "original" / f"{name}.pdf") for name in names]
    work += [(file, file.with_name(file.name + ".pdf")) for _, file in saved]
    list(pool.map(convert, (work[start:start + BATCH] for start in range(0, len(work), BATCH))))

for extension in extensions:
    rows = []
    for _, file in (row for row in saved if row[0] == extension):
        original, ours = out / "original" / f"{file.stem}.pdf", file.with_name(file.name + ".pdf")
        if not original.exists():
            continue
        if not ours.exists():
            rows.append((1, 0, pages(original), file.stem, "isn't opened"))
            continue
        want, missing = words(original), words(original) - words(ours)
        rows.append((sum(missing.values()) / max(10, sum(want.values())), pages(ours), pages(original), file.stem,
                     " ".join(word for word, _ in missing.most_common(6))))
    good = sum(row[0] < 0.02 and abs(row[1] - row[2]) * 10 <= row[2] for row in rows)
    print(f"{extension}: {good} of {len(rows)} have their words and pages")
    for lost, ours, original, name, shown in sorted(rows, key=lambda row: -row[0] - abs(row[1] - row[2]) / max(row[1:3]))[:20]:
        print(f"  {lost:4.0%}  {original:3} pages, now {ours:3}  {name}  {shown}")
