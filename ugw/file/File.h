// A part file: its header, its blocks and its JT data.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "ugw/file/BigBloc.h"
#include "ugw/file/Header.h"
#include "ugw/file/JtFileBloc.h"

namespace Dtk_Ugw {

class ParasolidBloc;
class StandardBloc;

// The modelling preferences that a part stores.
struct ModelingPreferences {
  double distanceTolerance = 0.001;
  double angleTolerance = 0.5;  // degrees
  double density = 7830.64;
  int32_t densityUnits = 4;  // 1 lb/in3, 2 lb/ft3, 3 g/m3, 4 kg/m3
};

// Opened from the seed part of its format, filled, and saved once. Knows nothing of the model.
class File {
 public:
  // The file gets the folder and extension of this path, and the part's name.
  File(const Dtk_string& partName, const Dtk_string& path, Header header);
  ~File();

  // For a file that was opened before its part was known. Links that are made later use the name.
  void Rename(const Dtk_string& partName, const Dtk_string& path, const std::string& identity);

  const Header& GetHeader() const { return m_header; }
  int format() const { return m_header.format; }
  const Dtk_string& GetPartName() const { return m_partName; }
  const Dtk_string& GetOutputPath() const { return m_outputPath; }
  ModelingPreferences preferences;
  JtFileBloc jtData;

  // Opening answers 0 or a status code. dtkErrorCorruptedFile means that something is damaged:
  // what could be read is there to be looked at. Only the blocks of records of format 60 have check
  // values; elsewhere a changed value that is a possible one can't be noticed.

  // The seed is a part stream of the file's format. The file keeps its own header, and is ready to
  // be filled and saved. -1 for a format that can't be written.
  int OpenFromSeed(std::span<const std::byte> seed);
  // A part file in either container, to be looked at. dtkErrorFileNotExist without one,
  // dtkErrorVersionNotSupported for records in the compact form.
  int OpenFromFile(const Dtk_string& path);
  // The same from its three streams; the last two may be empty.
  int ReadFromBuffer(std::span<const std::byte> part, std::span<const std::byte> externalReferences,
                     std::span<const std::byte> jtBytes);

  // The first half of saving makes the records, on the thread that filled the part. The second
  // numbers and writes them, on any other. A failure leaves the file that was there.
  int FinalizeForSave();  // 0, or -34 when a block can't be built
  // 0, or -1002 in format 60 and -1003 in format 45. The wait comes between making the bytes and
  // beginning the file.
  int WriteStreams(const std::function<void()>& wait = [] {});
  int Save();  // both
  // In place of the second half: header and blocks without a container, as ReadFromBuffer takes
  // them. Throws a FluxError for what the format can't hold.
  std::vector<std::byte> GetPartStream();

  // In the order of the file. The empty block that ends every part stays last.
  const std::vector<std::unique_ptr<BigBloc>>& GetBlocs() const { return m_blocs; }
  void AddBloc(std::unique_ptr<BigBloc> block);
  BigBloc* GetBlocByUGID(uint32_t ugid) const;  // or null
  // The first of this type, or null: `GetBloc<StandardBloc>(BlocType::kCM)`.
  BigBloc* GetBlocByType(BlocType type) const;
  template <class T>
  T* GetBloc(BlocType type) const {
    return dynamic_cast<T*>(GetBlocByType(type));
  }
  std::vector<ParasolidBloc*> GetParasolidBlocs() const;
  std::vector<StandardBloc*> GetFBBlocs() const;

  // Numbers for what is added to the part.
  uint32_t NextBlocID() { return m_nextBlocID++; }
  struct BodyTags {  // in the modelling block; the transmit data names them
    int32_t feature, bodyReference;
  };
  BodyTags NextBodyTags();

 private:
  int ReadBlocs(std::span<const std::byte> part);
  void ArrangeObjects();
  void AppendBloc(std::unique_ptr<BigBloc> block);

  Header m_header;
  Dtk_string m_partName, m_outputPath;
  std::vector<std::unique_ptr<BigBloc>> m_blocs;
  std::unordered_map<uint32_t, BigBloc*> m_blocOfUGID;  // a part may have one for each mesh face
  uint32_t m_nextBlocID = 8;  // the lower ones belong to the blocks that every part has
  int32_t m_nextBodyTag = 13;
};

}  // namespace Dtk_Ugw
