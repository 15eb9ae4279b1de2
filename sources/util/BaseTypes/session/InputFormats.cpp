#include "sources/util/BaseTypes/session/InputFormats.h"

#include <algorithm>
#include <fstream>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/files/CompoundFile.h"
#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace {

using Kind = Dtk_FileType::Kind;

struct Format {
  int index;
  int fileType;
  const char* name;
};
constexpr int kOneWayFormat = 40;  // its files lead to it, but it doesn't lead back to them
constexpr Format kFormats[] = {
    {0, 17, "CATIAV5"},   {1, 53, "VDA"},       {3, 41, "CATIAV4"},   {4, 1, "UNIGRAPHICS"},
    {5, 0, "XMT"},        {6, 5, "SOLIDWORKS"}, {7, 12, "SOLIDEDGE"}, {8, 54, "IGES"},
    {9, 50, "STEP"},      {10, 0, "PARASOLID"}, {11, 33, "PROE"},     {13, 39, "JT"},
    {14, 31, "CGR"},      {15, 56, "CADDS"},    {16, 49, "ACIS"},     {17, 61, "PROCERA"},
    {18, 62, "CERCON"},   {19, 65, "CEREC"},    {20, 63, "DCM"},      {22, 67, "XML"},
    {23, 66, "CATIAV6"},  {25, 68, "PLMXML"},   {26, 69, "LAVA3M"},   {29, 73, "RNXML"},
    {30, 74, "3DM"},      {32, 75, "OBJ"},      {33, 77, "IFC"},      {34, 78, "UnknownFormat"},
    {36, 80, "CREOVIEW"}, {37, 82, "STL"},      {39, 85, "CGM"},      {kOneWayFormat, 84, "SDNF"},
    {41, 86, "ART"},      {42, 87, "SMG"},      {43, 71, "PRC"},      {45, 90, "DSTV"},
    {46, 89, "GLTF"},     {48, 92, "QIF"},
};

// Files that their extension tells apart.
struct ExtensionRow {
  std::string_view extensions;
  int code;
  Kind kind = Kind::kOther;
  int detail = -1;  // -1: the code
};
constexpr ExtensionRow kRowsBeforeContent[] = {
    {".ifc .ifcxml .ifczip", 77},    {".sldprt", 5, Kind::kOther, 6},
    {".sldasm", 5, Kind::kOther, 7}, {".slddrw", 5, Kind::kDrawing, 8},
    {".cgm", 85, Kind::kDrawing},    {".ol .ed .edz .pvz .pvs", 80},
};
constexpr std::string_view kGraphics = ".cgr .3drep .navrep";
constexpr ExtensionRow kRowsWithoutVersions[] = {
    {kGraphics, 31},
    {".ncgm", 17},
    {".3dm", 74},
    {".obj", 75},
};
constexpr ExtensionRow kRows[] = {
    {".3dxml", 66, Kind::kReadByModule},
    {".dft", 12, Kind::kDrawing, 15},
    {".xas", 33, Kind::kOther, 35},
    {".xpr", 33, Kind::kOther, 34},
    {".jt .wbi", 39},
    {".model .dlv .exp .session", 41, Kind::kReadByModule},
    {".xmt_txt .xmt_bin .x_t .x_b .p_b", 0},
    {".sat .sab .asat .asab", 49},
    {".stp .step .stpx .p21 .stpz .stpxz .stpa .stpnc", 50},
    {".igs .iges .ige .ig2 .jama .jmis", 54, Kind::kReadByModule},
    {".vda", 53},
    {".c3s", 61},
    {".sdt .cdt .idt", 65},
    {".ccd0 .ccd1 .ccd2", 69},
    {".dtk", 67, Kind::kReadByModule},
    {".dcm", 63},
    {".plmxml", 68},
    {".xml", 73},
    {"._pd ._db", 56},
    {".brep", 78},
    {".stl", 82},
    {".sdnf", 84},
    {".nc .ncc .nc1", 90},
    {".art .rlf", 86},
    {".smg .smggeom", 87},
    {".prc", 71},
    {".gltf .glb", 89},
    {".qif", 92},
};

// The lists have a dot only where an extension starts.
bool IsListed(std::string_view extensions, const std::string& extension) {
  return !extension.empty() &&
         (std::string(extensions) + ' ').find(extension + ' ') != std::string::npos;
}

Dtk_FileType MakeType(int code, Kind kind, int detail = -1) {
  return {code, kind, detail < 0 ? code : detail};
}

std::optional<Dtk_FileType> FindType(std::span<const ExtensionRow> rows,
                                     const std::string& extension) {
  for (const ExtensionRow& row : rows) {
    if (IsListed(row.extensions, extension)) return MakeType(row.code, row.kind, row.detail);
  }
  return std::nullopt;
}

std::string LowerExtension(const Dtk_string& file) {
  Dtk_string extension = file.GetExtension();
  extension.ToLower();
  return extension.ToUtf8();
}

// "pin.prt.12" and "pin.prt.z" are versions of "pin.prt".
bool IsVersionSuffix(std::string_view extension) {
  const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  if (extension == ".z") return true;
  return extension.size() >= 2 && isDigit(extension[1]) && isDigit(extension.back());
}

// Up to so many bytes from a position on; a negative one counts from the end.
std::string ReadBytes(const Dtk_string& path, std::streamoff position, size_t count) {
  std::ifstream file(dtk_SystemPath(path), std::ios::binary);
  file.seekg(position, position < 0 ? std::ios::end : std::ios::beg);
  std::string bytes(count, '\0');
  file.read(bytes.data(), static_cast<std::streamsize>(count));
  bytes.resize(static_cast<size_t>(file.gcount()));
  return bytes;
}

bool StartsWith(const Dtk_string& file, std::string_view signature) {
  return ReadBytes(file, 0, signature.size()) == signature;
}

bool FirstLineHolds(const Dtk_string& file, std::string_view text) {
  constexpr size_t kLongestLine = 100;
  const std::string start = ReadBytes(file, 0, kLongestLine);
  return std::string_view(start).substr(0, start.find('\n')).find(text) != std::string::npos;
}

bool IsCompoundDocument(const Dtk_string& file) { return StartsWith(file, "\xD0\xCF\x11\xE0"); }

bool IsCompoundDocumentWith(const Dtk_string& path, std::u16string_view name) {
  const Dtk_OpenFile file(path.FOpen("rb"));
  return file && dtk_CompoundFileHolds(file.get(), name);
}

// The two containers of part files.
bool IsNxPart(const Dtk_string& file) {
  return StartsWith(file, "SPLMSSTR") || IsCompoundDocumentWith(file, u"UG_PART");
}

bool IsSolidWorksPart(const Dtk_string& file) {
  return IsCompoundDocumentWith(file, u"swXmlContents");
}

// Records of 80 bytes, the last of which is a mark of four bytes and blanks.
bool IsCatiaV4Model(const Dtk_string& file) {
  constexpr size_t kRecord = 80;
  static const std::string kLastRecord = std::string(4, '\xFF') + std::string(kRecord - 4, '\x40');
  return file.GetFileSize() % kRecord == 0 &&
         ReadBytes(file, -static_cast<std::streamoff>(kRecord), kRecord) == kLastRecord;
}

Dtk_FileType CatiaV5Type(const std::string& extension) {
  if (extension == ".catdrawing") return MakeType(17, Kind::kDrawing, 28);
  return MakeType(IsListed(kGraphics, extension) ? 31 : 17, Kind::kOther);
}

// Extensions that several formats share.
std::optional<Dtk_FileType> FindTypeByContent(const Dtk_string& file,
                                              const std::string& extension) {
  const auto isProE = [&file] { return FirstLineHolds(file, "#UGC"); };
  if (extension.empty() || extension == ".prt") {
    if (IsNxPart(file)) return MakeType(1, Kind::kReadByModule);
    if (isProE()) return MakeType(33, Kind::kOther, 34);
    if (IsSolidWorksPart(file)) return MakeType(5, Kind::kOther, 6);
  }
  if (IsListed(".par .asm .psm .pwd", extension)) {
    if (isProE()) return MakeType(33, Kind::kOther, 35);
    if (IsSolidWorksPart(file)) return MakeType(5, Kind::kOther, 7);
    return MakeType(12, Kind::kOther, extension == ".asm" ? 14 : 13);
  }
  if (extension == ".drw" && isProE()) return MakeType(33, Kind::kDrawing, 34);
  if (extension == ".art" && !IsCompoundDocument(file)) return MakeType(62, Kind::kOther);
  return std::nullopt;
}

const Format* FindFormat(int Format::*key, int value) {
  const auto* const found =
      std::find_if(std::begin(kFormats), std::end(kFormats),
                   [&](const Format& format) { return format.*key == value; });
  return found == std::end(kFormats) ? nullptr : found;
}

}  // namespace

Dtk_FileType Dtk_GetFileType(const Dtk_string& file) {
  if (file.IsNull()) return {};
  std::string extension = LowerExtension(file);
  if (const auto type = FindType(kRowsBeforeContent, extension)) return *type;
  if (FirstLineHolds(file, "V5_CFV")) return CatiaV5Type(extension);
  if (const auto type = FindType(kRowsWithoutVersions, extension)) return *type;

  Dtk_string name = file.GetFileName();
  if (IsVersionSuffix(extension)) {
    extension = LowerExtension(name);
    name = name.GetFileName();
  }
  if (const auto type = FindTypeByContent(file, extension)) return *type;
  if (const auto type = FindType(kRows, extension)) return *type;
  if (name == "_pd" || name == "_db") return MakeType(56, Kind::kOther);
  if (IsCatiaV4Model(file)) return MakeType(41, Kind::kReadByModule);
  return {};
}

int Dtk_API::GetFormatIndex(const Dtk_string& file) {
  const Format* const format = FindFormat(&Format::fileType, Dtk_GetFileType(file).code);
  return format ? format->index : kUnknownFormat;
}

int Dtk_GetFileTypeOfFormat(int index) {
  const Format* const format = FindFormat(&Format::index, index);
  return format && index != kOneWayFormat ? format->fileType : kUnknownFileType;
}

Dtk_string Dtk_GetFormatName(int index) {
  const Format* const format = FindFormat(&Format::index, index);
  return format ? format->name : "UnknownFormat";
}
