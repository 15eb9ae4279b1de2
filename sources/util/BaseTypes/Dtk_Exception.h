// Thrown by the containers and accessors of the model when they are misused. What can go wrong with
// good code is told by status codes instead.
#pragma once

#include <exception>

class Dtk_Exception : public std::exception {
 public:
  // The texts are literals: nothing is copied.
  Dtk_Exception(const char* file, unsigned line, const char* message)
      : m_message(message), m_file(file), m_line(line) {}

  const char* what() const noexcept override { return m_message; }
  const char* File() const { return m_file; }
  unsigned Line() const { return m_line; }

 private:
  const char* m_message;
  const char* m_file;
  unsigned m_line;
};

[[noreturn]] void dtk_ThrowOutOfRange();  // "Out Of Range"
