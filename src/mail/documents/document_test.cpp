#include "mail/documents/document.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zip.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "mail/documents/pdf_writer.h"
#include "mail/mailbox_for_tests.h"

namespace kesp::mail {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::string Docx(const std::string& xml, const char* name = "word/document.xml") {
  const TempFolder folder;
  const std::string path = folder.Path("file.docx");
  zip_t* const archive = zip_open(path.c_str(), ZIP_CREATE, nullptr);
  zip_file_add(archive, name, zip_source_buffer(archive, xml.data(), xml.size(), 0), 0);
  zip_close(archive);
  return file::Read(path).value();
}

std::string TextOf(std::string_view kind, const std::string& data) {
  const Result<Extracted> extracted = Extract({}, kind, data, 0);
  return extracted ? extracted->text : "error: " + extracted.error().text();
}

TEST(Document, KindComesFromTypeAndName) {
  const struct {
    std::string name;
    std::string mime;
    std::string kind;
  } kCases[] = {
      {"Rechnung", "Application/PDF", "pdf"},
      {"Rechnung.PDF", "application/octet-stream", "pdf"},
      {"notizen.txt", "text/html; charset=utf-8", "html"},
      {"termin.ics", "", "text"},
      {"brief.docx", "", "docx"},
      {"v1.pdf/brief", "", ""},
      {"photo.png", "image/png", ""},
  };
  for (const auto& [name, mime, kind] : kCases) EXPECT_EQ(DocumentKind(name, mime), kind) << name;
}

TEST(Document, PdfGivesItsRowsPageByPage) {
  const std::string pdf = WritePdf({"Rechnung (netto)\n\n  100 €   in Größe 5", "", "Ende"});
  const Extracted all = Extract({}, "pdf", pdf, 0).value();
  EXPECT_EQ(all.text, "[Seite 1]\nRechnung (netto)\n100 € in Größe 5\n[Seite 2]\n[Seite 3]\nEnde\n");
  EXPECT_EQ(all.pages, 3);
  const Extracted start = Extract({}, "pdf", pdf, 2).value();
  EXPECT_EQ(start.text, "[Seite 1]\nRechnung (netto)\n100 € in Größe 5\n[Seite 2]\n");
  EXPECT_EQ(start.pages, 3);
  EXPECT_EQ(start.read, 2);
  EXPECT_FALSE(start.scan);
  EXPECT_TRUE(Extract({}, "pdf", WritePdf({"", ""}), 0)->scan);
  EXPECT_FALSE(Extract({}, "pdf", "%PDF-1.4 and nothing else", 0));
}

// Ten drawings that each draw the next one ten times, and so on: a few bytes that no reader comes to the end of.
TEST(Document, PdfWithoutEndIsGivenUp) {
  std::string pdf =
      "%PDF-1.4\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n"
      "2 0 obj\n<< /Type /Pages /Kids [3 0 R] /Count 1 >>\nendobj\n"
      "3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /XObject << /X 5 0 R >> >> "
      "/Contents 4 0 R >>\nendobj\n4 0 obj\n<< /Length 6 >>\nstream\n/X Do \nendstream\nendobj\n";
  for (int i = 5; i < 20; ++i) {
    pdf += Format(
        "{} 0 obj\n<< /Type /XObject /Subtype /Form /BBox [0 0 9 9] /Resources << /XObject << /X {} 0 R >> >> "
        "/Length 60 >>\nstream\n/X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do \nendstream\nendobj\n",
        i, i + 1);
  }
  pdf += "trailer\n<< /Root 1 0 R >>\n%%EOF\n";
  const Result<Extracted> extracted = Extract(Context().Within(std::chrono::seconds(1)), "pdf", pdf, 0);
  ASSERT_FALSE(extracted);
  EXPECT_TRUE(extracted.error().Is<DeadlinePassed>()) << extracted.error().text();
}

TEST(Document, WordGivesWhatStandsThere) {
  EXPECT_EQ(TextOf("docx", Docx("<w:p><w:pPr/><w:r><w:t>Preis: </w:t></w:r><w:del><w:r><w:delText>900</w:delText></w:r>"
                                "</w:del><w:ins><w:r><w:t xml:space=\"preserve\">950 Euro</w:t></w:r></w:ins></w:p>"
                                "<w:p><w:moveFrom w:id=\"1\"><w:r><w:t>alt</w:t></w:r></w:moveFrom></w:p>"
                                "<w:p><w:r><w:t/><w:t>M&#252;ller &amp; Co</w:t><w:br w:type=\"page\"/><w:t>a</w:t>"
                                "<w:tab/><w:t>b</w:t></w:r></w:p>")),
            "Preis: 950 Euro\nMüller & Co\na\nb");
  const std::string_view unreadable = "error: attachment: not readable";
  EXPECT_EQ(TextOf("docx", Docx(std::string(30 << 20, 'a'))), unreadable);  // 30 KB as a file
  EXPECT_EQ(TextOf("docx", Docx("<w:t>a</w:t>", "other.xml")), unreadable);
  EXPECT_EQ(TextOf("docx", "PK"), unreadable);
  EXPECT_EQ(TextOf("exe", "MZ"), unreadable);
}

TEST(Document, TextsMayBeWrittenTheOldWay) {
  EXPECT_EQ(TextOf("text",
                   "Gr\xf6\xdf"
                   "e 5 \x80"),
            "Größe 5 €");
  EXPECT_EQ(TextOf("text", "\ufeffGröße"), "Größe");
  EXPECT_EQ(TextOf("html",
                   "<p>Gr\xf6\xdf"
                   "e</p>"),
            "Größe");
}

struct Read {
  TestMailbox mailbox;
  Config config;
  std::vector<Message> messages = {{.id = "m1"}, {.id = "m2"}};

  Read() {
    config.attachments = {.max_bytes = 100'000, .model_files = true};
    config.timeout = std::chrono::seconds(2);
  }

  void Attach(size_t message, const std::string& name, const std::string& data, int64_t size = 0) {
    messages[message].attachments.push_back({.name = name, .size = size});
    mailbox.files[name] = data;
  }

  Documents Within(const DocumentBudget& budget) { return ReadDocuments({}, mailbox, config, "a", messages, budget); }
};

TEST(Documents, AreReadAsFarAsTheyCanBe) {
  Read read;
  read.Attach(0, "photo.png", "PNG");
  read.Attach(0, "huge.pdf", "%PDF", 100'001);
  read.Attach(0, "larger than listed.txt", std::string(100'001, 'a'));
  read.Attach(0, "broken.docx", "PK");
  read.Attach(0, "empty.txt", "");
  read.Attach(0, "letter.txt", " An AT61 1904 3002 3457 3201 PIN 4711\n");
  read.Attach(1, "scan.pdf", WritePdf({""}));

  const Documents documents = read.Within({.files = 9, .pages = 9, .characters = 999});
  EXPECT_THAT(read.mailbox.fetched,
              ElementsAre("larger than listed.txt", "broken.docx", "empty.txt", "letter.txt", "scan.pdf"));
  EXPECT_THAT(documents.skipped, ElementsAre("huge.pdf", "larger than listed.txt", "broken.docx", "empty.txt"));
  EXPECT_EQ(documents.pages, 1);
  ASSERT_EQ(documents.read.size(), 2U);
  const Document& letter = documents.read[0];
  EXPECT_EQ(letter.text, "An AT61 1904 3002 3457 3201 PIN […]");
  EXPECT_EQ(json::Write(letter),
            R"({"message_id":"m1","ref":"a1","name":"letter.txt","kind":"text","secrets":["code"]})");
  const Document& scan = documents.read[1];
  EXPECT_EQ(json::Write(scan),
            R"({"message_id":"m2","ref":"a2","name":"scan.pdf","kind":"pdf","pages":1,"read":1,"scan":true})");
  EXPECT_EQ(scan.file->data, WritePdf({""}));

  read.config.attachments.off = true;
  EXPECT_THAT(read.Within({.files = 9, .pages = 9, .characters = 999}).skipped, IsEmpty());
}

TEST(Documents, ShareOneBudget) {
  const struct {
    DocumentBudget budget;
    std::vector<std::string> texts;  // with "+" where there is more
  } kCases[] = {
      {{.files = 9, .pages = 9, .characters = 99},
       {"[Seite 1]\neins\n[Seite 2]\nzwei", "[Seite 1]\ndrei", "vier fünf"}},
      {{.files = 2, .pages = 9, .characters = 99}, {"[Seite 1]\neins\n[Seite 2]\nzwei", "[Seite 1]\ndrei"}},
      {{.files = 9, .pages = 1, .characters = 99}, {"[Seite 1]\neins+", "vier fünf"}},
      {{.files = 9, .pages = 9, .characters = 48}, {"[Seite 1]\neins\n[Seite 2]\nzwei", "[Seite 1]\ndrei", "vier …+"}},
      {{.files = 9, .pages = 9, .characters = 11}, {"[Seite 1] …+"}},
  };
  Read read;
  read.Attach(0, "1.pdf", WritePdf({"eins", "zwei"}));
  read.Attach(0, "2.pdf", WritePdf({"drei"}));
  read.Attach(1, "3.txt", "vier fünf");
  for (const auto& [budget, texts] : kCases) {
    std::vector<std::string> found;
    for (const Document& document : read.Within(budget).read)
      found.push_back(document.text + (document.cut ? "+" : ""));
    EXPECT_EQ(found, texts);
  }
}

// Half a secret looks like none.
TEST(Documents, SecretsAreHiddenBeforeTheCut) {
  Read read;
  read.Attach(0, "card.txt", "Karte 4111 1111 1111 1111");
  EXPECT_EQ(read.Within({.files = 1, .pages = 1, .characters = 16}).read[0].text, "Karte […]");
}

}  // namespace
}  // namespace kesp::mail
