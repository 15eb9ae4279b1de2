/*
 * Writes values of the different kinds to temporary files, reads them back and checks that damaged
 * input is refused. Write and Read turn a value into bytes and bytes into a value, so the tests
 * can cut or invent the content of a file. A refused read must report a corrupted entity and also
 * leave a value of unknown type.
 */
#include "sources/util/BaseTypes/values/Dtk_Val.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <memory>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"

namespace {

std::string Write(Dtk_Val value) {
  // Declared before the Dtk_SerialFile, so the stream is closed only after that object is gone;
  // closing also deletes the file.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::tmpfile(), &std::fclose);
  Dtk_SerialFile file(stream.get(), Dtk_SerialFile::kWrite);
  EXPECT_EQ(value.Serialize(file), 0);
  // The position after writing equals the number of bytes written.
  std::string bytes(static_cast<size_t>(std::ftell(stream.get())), '\0');
  std::rewind(stream.get());
  EXPECT_EQ(std::fread(bytes.data(), 1, bytes.size(), stream.get()), bytes.size());
  return bytes;
}

Dtk_Result<Dtk_Val> Read(const std::string& bytes) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::tmpfile(), &std::fclose);
  std::fwrite(bytes.data(), 1, bytes.size(), stream.get());
  std::rewind(stream.get());
  Dtk_SerialFile file(stream.get(), Dtk_SerialFile::kRead);
  Dtk_Result<Dtk_Val> result;
  // Serialize works in both directions; the mode of the file decides that it fills the value here.
  result.status = result.value.Serialize(file);
  return result;
}

void ExpectRefused(const std::string& bytes) {
  const Dtk_Result<Dtk_Val> result = Read(bytes);
  EXPECT_EQ(result.status, dtkErrorCorruptedEntity) << bytes.size() << " bytes";
  EXPECT_EQ(result->GetType(), DTK_VAL_TYPE_UNKNOWN);
}

// Besides the round trip, this reads back each proper prefix of the bytes, from none to all but
// one, and expects a refusal. A getter of the wrong kind would give an empty optional, which
// equals no value.
template <class T>
void ExpectStored(const T& value, std::optional<T> (Dtk_Val::*get)() const, size_t size) {
  const std::string bytes = Write(value);
  EXPECT_EQ(bytes.size(), size);
  const Dtk_Result<Dtk_Val> result = Read(bytes);
  EXPECT_EQ(result.status, 0);
  EXPECT_EQ((result.value.*get)(), value);
  for (size_t length = 0; length < bytes.size(); ++length) ExpectRefused(bytes.substr(0, length));
}

TEST(Dtk_Val, ComesBackFromAFileAndNeverFromHalfOfIt) {
  // Sizes include 4 bytes for the kind: an int makes 4 + 4 = 8. Arrays add a count of 4 bytes, so
  // three ints make 4 + 4 + 12 = 20.
  ExpectStored<int32_t>(-70'000, &Dtk_Val::GetInt, 8);
  ExpectStored<char>('x', &Dtk_Val::GetChar, 5);
  ExpectStored<double>(0.1, &Dtk_Val::GetDouble, 12);
  ExpectStored<Dtk_string>("ab", &Dtk_Val::GetString, 10);
  ExpectStored<Dtk_RGB>({1, 2, 3, 4}, &Dtk_Val::GetRGB, 20);
  ExpectStored<Dtk_pnt>({1, 2, 3}, &Dtk_Val::GetPnt, 28);
  ExpectStored<Dtk_dir>({1, 2, 3}, &Dtk_Val::GetDir, 28);
  ExpectStored<Dtk_uuid>({1, 2, 3, 4}, &Dtk_Val::GetUuid, 20);
  ExpectStored<Dtk_tab<int32_t>>({1, -2, 3}, &Dtk_Val::GetIntArray, 20);
  ExpectStored<Dtk_tab<char>>({'a', '\0', 'c'}, &Dtk_Val::GetCharArray, 11);
}

TEST(Dtk_Val, StoresAColourWithoutItsIndex) {
  // The fifth member, 5, is not written and comes back as -1.
  EXPECT_EQ(Read(Write(Dtk_RGB{1, 2, 3, 4, 5}))->GetRGB(), (Dtk_RGB{1, 2, 3, 4, -1}));
}

TEST(Dtk_Val, RefusesKindsAndCountsThatCannotBe) {
  rusage before, after;
  getrusage(RUSAGE_SELF, &before);
  // Read as little-endian signed numbers, these are 2147483647 and -1.
  const std::string counts[] = {"\xFF\xFF\xFF\x7F", "\xFF\xFF\xFF\xFF"};
  for (const char kind : {DTK_VAL_TYPE_INTARRAY, DTK_VAL_TYPE_CHARARRAY})
    for (const std::string& count : counts)
      ExpectRefused(std::string{kind, 0, 0, 0} + count + "some bytes");
  getrusage(RUSAGE_SELF, &after);
  // Memory reserved and filled for the claimed count, about 8 GB of ints, would show here. Linux
  // reports the peak in kilobytes, so the limit is 64 MB.
  EXPECT_LT(after.ru_maxrss - before.ru_maxrss, 64 * 1024) << "kilobytes for a file of 18 bytes";

  // Kinds 11 and -1 have to be refused as well.
  ExpectRefused(std::string{11, 0, 0, 0} + "some bytes");
  ExpectRefused("\xFF\xFF\xFF\xFF");
}

TEST(Dtk_Val, AnswersOnlyForItsOwnKind) {
  Dtk_Val value = Dtk_string("text");
  const Dtk_Val& same = value;
  // Assigns the value to itself, which must not release the string before it is copied.
  value = same;
  EXPECT_EQ(value.GetString(), "text");
  EXPECT_FALSE(value.GetInt() || value.GetDouble() || value.GetCharArray());
  value.Clear();
  EXPECT_FALSE(value.GetString());
}

}  // namespace
