/*
 * Keeps the blocks of a part in file order, with a map beside the list that finds them by number.
 * The list owns the blocks; the map and the lookups give plain pointers that last as long as the
 * block does. Blocks enter through AppendBloc, which fills both, and AddBloc goes through it too.
 */
#include "ugw/file/File.h"

#include <algorithm>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/StandardBloc.h"

namespace Dtk_Ugw {
namespace {

// "C:\parts\old.prt" and the name "new" give "C:\parts\new.prt".
Dtk_string PathBeside(const Dtk_string& path, const Dtk_string& partName) {
  const Dtk_PathParts parts = path.SplitPath();
  return parts.drive + parts.directory + partName + parts.extension;
}

}  // namespace

File::File(const Dtk_string& partName, const Dtk_string& path, Header header)
    : m_header(std::move(header)), m_partName(partName), m_outputPath(PathBeside(path, partName)) {}

File::~File() = default;

void File::Rename(const Dtk_string& partName, const Dtk_string& path, const std::string& identity) {
  m_partName = partName;
  m_outputPath = PathBeside(path, partName);
  m_header.identity = identity;
}

void File::AppendBloc(std::unique_ptr<BigBloc> block) {
  BigBloc& appended = *m_blocs.emplace_back(std::move(block));
  // The pointer stays good when the list grows or is reordered, as the block itself doesn't move.
  // For a number that is there already, the map keeps the earlier block.
  m_blocOfUGID.emplace(appended.UGID(), &appended);
}

void File::AddBloc(std::unique_ptr<BigBloc> block) {
  AppendBloc(std::move(block));
  const size_t count = m_blocs.size();
  // One swap is enough, because the empty block was last before: A, empty, B becomes A, B, empty.
  if (count > 1 && m_blocs[count - 2]->Type() == BlocType::kEmpty) {
    std::swap(m_blocs[count - 2], m_blocs[count - 1]);
  }
}

BigBloc* File::GetBlocByUGID(uint32_t ugid) const {
  const auto found = m_blocOfUGID.find(ugid);
  return found == m_blocOfUGID.end() ? nullptr : found->second;
}

BigBloc* File::GetBlocByType(BlocType type) const {
  const auto found =
      std::ranges::find(m_blocs, type, [](const auto& bloc) { return bloc->Type(); });
  return found == m_blocs.end() ? nullptr : found->get();
}

std::vector<ParasolidBloc*> File::GetParasolidBlocs() const {
  std::vector<ParasolidBloc*> found;
  for (const auto& bloc : m_blocs) {
    // Asks for the class, not the type, since two block types share ParasolidBloc.
    if (auto* const parasolid = dynamic_cast<ParasolidBloc*>(bloc.get())) {
      found.push_back(parasolid);
    }
  }
  return found;
}

std::vector<StandardBloc*> File::GetFBBlocs() const {
  std::vector<StandardBloc*> found;
  for (const auto& bloc : m_blocs) {
    // The cast is unchecked, so a block of type kFB has to be a StandardBloc.
    if (bloc->Type() == BlocType::kFB) found.push_back(static_cast<StandardBloc*>(bloc.get()));
  }
  return found;
}

File::BodyTags File::NextBodyTags() {
  // The first call gives 13 and 14, the next 15 and 16.
  const BodyTags tags{m_nextBodyTag, m_nextBodyTag + 1};
  m_nextBodyTag += 2;
  return tags;
}

}  // namespace Dtk_Ugw
