#include "sources/util/BaseTypes/values/Dtk_Val.h"

#include <utility>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"

namespace {

// Makes it a fresh value of this kind; false when there is no such kind.
template <class... Kinds>
bool SetKind(std::variant<Kinds...>& value, int32_t kind) {
  return [&]<size_t... I>(std::index_sequence<I...>) {
    return ((kind == static_cast<int32_t>(I) && (value.template emplace<I>(), true)) || ...);
  }
  (std::index_sequence_for<Kinds...>());
}

struct ValueTransfer {
  Dtk_SerialFile& file;

  void operator()(std::monostate&) {}

  template <class T>
  void operator()(T& value) {
    file.Transfer(value);
  }

  void operator()(Dtk_RGB& color) {  // without its index, which holds for one session only
    for (int32_t* component : {&color.red, &color.green, &color.blue, &color.alpha})
      file.Transfer(*component);
  }

  template <class T>
  void operator()(Dtk_tab<T>& values) {
    size_t count = values.Count();
    file.TransferCount(count, sizeof(T));
    values.Resize(count);
    file.TransferBytes(values.data(), count * sizeof(T));
  }
};

}  // namespace

int Dtk_Val::Serialize(Dtk_SerialFile& file) {
  int32_t kind = GetType();
  file.Transfer(kind);
  if (!file.IsWriting() && !SetKind(m_value, kind)) file.Fail();
  std::visit(ValueTransfer{file}, m_value);
  if (!file.IsWriting() && file.HasFailed()) Clear();
  return file.Status();
}
