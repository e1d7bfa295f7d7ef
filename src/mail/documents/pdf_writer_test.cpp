#include "mail/documents/pdf_writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kesp::mail {
namespace {

using ::testing::HasSubstr;

TEST(PdfWriter, PlacesEachObjectWhereTheTableSays) {
  const std::string pdf = WritePdf({"Seite eins\nZeile zwei", " \n"});
  EXPECT_EQ(pdf.size(), 900U);
  EXPECT_THAT(pdf, HasSubstr("xref\n0 8\n0000000000 65535 f \n0000000009 00000 n \n0000000058 00000 n \n"
                             "0000000121 00000 n \n0000000218 00000 n \n0000000344 00000 n \n0000000477 00000 n \n"
                             "0000000603 00000 n \ntrailer\n<< /Size 8 /Root 1 0 R >>\nstartxref\n677\n%%EOF\n"));
  EXPECT_EQ(WritePdf({"Rechnung"}).size(), 610U);
  EXPECT_EQ(WritePdf({}).size(), 350U);
}

TEST(PdfWriter, WritesTheLettersOfItsFont) {
  EXPECT_THAT(WritePdf({"Preis (netto): 100 € – Größe\xff"}),
              HasSubstr("(Preis \\(netto\\): 100 \\200 ? Gr\\366\\337e?) Tj"));
}

}  // namespace
}  // namespace kesp::mail
