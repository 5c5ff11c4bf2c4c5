#!/usr/bin/env bash
# Formats.sh PROGRAM CORPUS: the real program, without a screen, makes a PDF of one small document of each format that it
# reads without a password. CORPUS (tests/corpus) writes the Word files.
. "$(dirname "$0")/Desktop.sh"
unset QT_QPA_PLATFORM
export DISPLAY=:gone
program=$(realpath "$1") corpus=$(realpath "$2")
mkdir "$HOME/source"
cd "$HOME"

echo '{\rtf1 la for\u234?t\par}' >source/a.rtf
echo 'la forêt' >a.txt
for format in doc docx; do "$corpus" source --as $format -o . >/dev/null; done
perl -MIO::Compress::Zip -e '
  my $zip = IO::Compress::Zip->new("a.odt", Name => "mimetype", Method => 0, Minimal => 1, Stream => 0);
  $zip->print("application/vnd.oasis.opendocument.text");
  $zip->newStream(Name => "content.xml");
  my $names = join " ", map { qq(xmlns:$_="urn:oasis:names:tc:opendocument:xmlns:$_:1.0") } qw(office text);
  $zip->print("<office:document-content $names><office:body><office:text><text:p>la forêt</text:p></office:text>",
    "</office:body></office:document-content>");
  $zip->close'
perl -e 'my $runs = pack("V V v x117 C", 128, 138, 0xFFFF, 1);
  print pack("v x2 v x8 V v6 x66 v x30 a128", 0xBE31, 0xAB00, 138, 3, (4) x 5, 4, "la for\xEAt\r\n"), $runs x 2' >a.wri

echo "For a window it needs one"
"$program" a.txt 2>said
[ $? = 1 ] && grep -q -- '-pt' said || { echo Failed; exit 1; }

for file in source/a.rtf a.txt a.rtf.doc a.rtf.docx a.odt a.wri; do
  echo "$file"
  rm -f a.pdf
  "$program" -pt "$file" a.pdf && [[ $(pdftotext a.pdf - | xargs) == 'la forêt'* ]] || { echo Failed; exit 1; }
done

echo "Printing says what is missing"
echo '{\rtf1 la' >cut.rtf
"$program" -pt cut.rtf a.pdf 2>said && grep -q 'cut.rtf : fin du fichier manquante' said || { echo Failed; exit 1; }
echo '{\rtf1 Voir {\field{\*\fldinst PAGEREF perdu}{\fldrslt 3}}.\par}' >lost.rtf
"$program" -pt lost.rtf a.pdf 2>said && grep -q "lost.rtf : Un champ renvoie à un endroit qui n'existe plus" said ||
  { echo Failed; exit 1; }
