// A file in which an entity is stored, and from which another one reads it.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/entities/Dtk_Entity.h"

class EntityFile {
 public:
  long Write(Dtk_Entity& entity) {  // the number of bytes
    std::rewind(m_stream.get());
    Dtk_SerialFile file(m_stream.get(), Dtk_SerialFile::kWrite);
    EXPECT_EQ(entity.Serialize(file), dtkNoError);
    return std::ftell(m_stream.get());
  }
  int Read(Dtk_Entity& entity) {
    std::rewind(m_stream.get());
    Dtk_SerialFile file(m_stream.get(), Dtk_SerialFile::kRead);
    return entity.Serialize(file);
  }

  // Cuts what was written, or replaces one of its bytes.
  void Truncate(long size) {
    std::fflush(m_stream.get());
    EXPECT_EQ(ftruncate(fileno(m_stream.get()), size), 0);
  }
  void SetByte(long position, int value) {
    std::fseek(m_stream.get(), position, SEEK_SET);
    std::fputc(value, m_stream.get());
  }

 private:
  std::unique_ptr<std::FILE, int (*)(std::FILE*)> m_stream{std::tmpfile(), &std::fclose};
};
