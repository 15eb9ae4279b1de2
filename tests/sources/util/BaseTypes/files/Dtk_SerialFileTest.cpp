/*
 * Checks a class that moves values between memory and a stream, where the same Transfer call reads
 * or writes depending on the mode given to the constructor. The tests run it on temporary files
 * and compare the bytes, the values and the status. A failure stays with the object and turns
 * everything read later into zero or empty.
 */
#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

using Stream = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

// Rewinding puts the position at the first byte and also allows the change from writing to
// reading.
Stream StreamOf(std::string_view bytes = "") {
  Stream stream(std::tmpfile(), &std::fclose);
  std::fwrite(bytes.data(), 1, bytes.size(), stream.get());
  std::rewind(stream.get());
  return stream;
}

TEST(Dtk_SerialFile, ScramblesKeysInTheFileOnly) {
  const Stream stream = StreamOf();
  Dtk_string key = "abc";
  Dtk_SerialFile writer(stream.get(), Dtk_SerialFile::kWrite | 2);
  writer.Transfer(key, true);
  EXPECT_EQ(key, "abc");

  std::rewind(stream.get());
  // One byte larger than expected, so that a surplus byte would raise the count above 2 + 3 * 2 =
  // 8.
  char bytes[9] = {};
  EXPECT_EQ(std::fread(bytes, 1, sizeof bytes, stream.get()), 8u);
  EXPECT_EQ(std::string(bytes, 8), std::string("\x03\0h\0p\0x\0", 8));

  std::rewind(stream.get());
  Dtk_SerialFile reader(stream.get(), Dtk_SerialFile::kRead | 2);
  key = "old";
  reader.Transfer(key, true);
  EXPECT_EQ(key, "abc");
}

TEST(Dtk_SerialFile, WritesTextsUpToTheGreatestLength) {
  for (const size_t length : {size_t{65'535}, size_t{65'536}}) {
    const Stream stream = StreamOf();
    Dtk_string text(std::u16string_view(std::u16string(length, u'é')));
    Dtk_SerialFile writer(stream.get(), Dtk_SerialFile::kWrite);
    writer.Transfer(text);
    EXPECT_EQ(writer.Status(), length < 65'536 ? dtkNoError : dtkErrorOutputFile);
    // The length takes two bytes and each character two more. A length of 65,536 does not fit into
    // 16 bits, and then nothing is written, not even the length.
    EXPECT_EQ(std::ftell(stream.get()), length < 65'536 ? 2 + 2 * 65'535 : 0);
  }
}

TEST(Dtk_SerialFile, ReadsCountsOnlyWhenTheirElementsFit) {
  // Each text is split after the zeros because "\0" directly before "12" would be read as the
  // octal escape "\012".
  const std::string three32(
      "\x03\0\0\0"
      "123456789012",
      16);
  const std::string three64(
      "\x03\0\0\0\0\0\0\0"
      "123456789012",
      20);
  const std::string tooMany(8, '\xFF');
  const struct {
    const std::string& bytes;
    void (Dtk_SerialFile::*transfer)(size_t&, size_t);
    // After the count 3 there are 12 bytes left: enough for elements of 4 bytes, but not for 3 * 5
    // = 15. The last case is refused even though elements of size 0 would need no bytes.
    size_t smallestElement, count;
  } cases[] = {
      {three32, &Dtk_SerialFile::TransferCount, 4, 3},
      {three32, &Dtk_SerialFile::TransferCount, 5, 0},
      {three64, &Dtk_SerialFile::TransferLongCount, 4, 3},
      {three64, &Dtk_SerialFile::TransferLongCount, 5, 0},
      {tooMany, &Dtk_SerialFile::TransferCount, 1, 0},
      {tooMany, &Dtk_SerialFile::TransferLongCount, 0, 0},
  };
  for (const auto& [bytes, transfer, smallestElement, expected] : cases) {
    const Stream stream = StreamOf(bytes);
    Dtk_SerialFile reader(stream.get(), Dtk_SerialFile::kRead);
    size_t count = 99;
    (reader.*transfer)(count, smallestElement);
    EXPECT_EQ(count, expected);
    EXPECT_EQ(reader.HasFailed(), expected == 0);
  }
}

TEST(Dtk_SerialFile, ReadsZeroFromTheFirstFailureOn) {
  const Stream stream = StreamOf("123456");
  Dtk_SerialFile reader(stream.get(), Dtk_SerialFile::kRead);
  double number = 1;
  reader.Transfer(number);
  EXPECT_EQ(number, 0);
  // Rewinding also clears the stream's own error and end marks, so the reader has to remember the
  // failure itself.
  std::rewind(stream.get());  // bytes are there again, but who knows which
  uint8_t byte = 1;
  Dtk_string text = "old";
  reader.Transfer(byte);
  reader.Transfer(text);
  EXPECT_EQ(byte, 0);
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_EQ(reader.Status(), dtkErrorCorruptedEntity);
}

TEST(Dtk_SerialFile, ReportsAFullDisk) {
  const Stream stream(std::fopen("/dev/full", "w"), &std::fclose);
  ASSERT_TRUE(stream);
  // With a buffer the write would seem to succeed and fail only in fclose, after the status was
  // checked.
  std::setvbuf(stream.get(), nullptr, _IONBF, 0);
  Dtk_SerialFile writer(stream.get(), Dtk_SerialFile::kWrite);
  int32_t number = 1;
  writer.Transfer(number);
  EXPECT_EQ(writer.Status(), dtkErrorOutputFile);
  EXPECT_EQ(number, 1);
}

}  // namespace
