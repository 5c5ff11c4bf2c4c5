/*
 * Checks that lists of addresses come out as the same records whatever their separator and
 * encoding, and how an address pattern is filled in.
 */
#include "formats/addresses/AddressBooks.h"

#include <gtest/gtest.h>

namespace {

TEST(AddressBooks, CsvFilesAreReadWhole) {
  const std::vector<TCsvRecord> expected{{u"Nom", u"Rue"}, {u"Zoé \"Z\"", u"3, rue; des\nLilas"}, {u"Éric", u""}};
  // The fields are parted by a comma, a tab, the sign named by "sep=" or a semicolon, and "é"
  // comes as UTF-8, as E9 or as 82. The expected records are the same.
  for (const char* bytes : {"Nom,Rue\r\n\"Zoé \"\"Z\"\"\", \"3, rue; des\nLilas\"\r\n\r\nÉric,",
                            "\xEF\xBB\xBFNom\tRue\nZoé \"Z\"\t\"3, rue; des\nLilas\"\nÉric\t\n",
                            "sep=|\r\nNom|Rue\r\nZoé \"Z\"|\"3, rue; des\nLilas\"\r\nÉric|\r\n",
                            "Nom;Rue\nZo\xE9 \"Z\";\"3, rue; des\nLilas\"\n\xC9ric;\n",
                            "Nom;Rue\r\nZo\x82 \"Z\";\"3, rue; des\nLilas\"\r\n\x90ric;\r\n"}) {
    EXPECT_EQ(ParseCsv(bytes), expected) << bytes;
  }
}

TEST(AddressBooks, APatternLeavesNoEmptyLines) {
  // The value "<Rue>" put in for <Nom> is not replaced again. The empty <Prénom> takes its space
  // with it, <Ville> has no value, and the unknown <autre> stays as written.
  EXPECT_EQ(FillAddressPattern(u"M. <Prénom> <Nom>\r\n<Rue>\r\n<Ville>\r\n<autre>",
                               {u"Nom", u"Prénom", u"Rue", u"Ville"}, {u"<Rue>", u"", u""}),
            u"M. <Rue>\r\n<autre>");
}

}  // namespace
