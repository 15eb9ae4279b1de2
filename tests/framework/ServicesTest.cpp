// Temporary folders, the assertion switch and the JT library.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "framework/Exceptions.h"
#include "framework/IOUtil.h"
#include "framework/JtLibrary.h"
#include "framework/MemoryModel.h"

namespace ZEK {
namespace {

namespace fs = std::filesystem;

// RemoveAll has to delete a symbolic link itself and leave its target alone: a/link leads to the
// other folder, whose file must outlive the removal. Two calls must give different folders, with
// rights for nobody but the owner.
TEST(IOUtil, TemporaryFoldersArePrivateAndGoWithoutWhatTheyLinkTo) {
  const fs::path folder = IOUtil::ZEKTempFolderPath().Value();
  const fs::path other = IOUtil::ZEKTempFolderPath().Value();
  EXPECT_NE(folder, other);
  EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all);

  std::ofstream(other / "kept") << "data";
  fs::create_directories(folder / "a" / "b");
  fs::create_directory_symlink(other, folder / "a" / "link");
  EXPECT_TRUE(IOUtil::RemoveAll(folder.string()));
  EXPECT_FALSE(fs::exists(folder));
  EXPECT_TRUE(fs::exists(other / "kept"));
  EXPECT_TRUE(IOUtil::RemoveAll(other.string()));
}

// The switch belongs to the class and outlives the test, so it is put back to off at the end. The
// first message must be missing from the output, as nothing has switched it on yet.
TEST(AssertOption, WritesFailedChecksOnlyWhenItIsOn) {
  testing::internal::CaptureStderr();
  AssertOption::ReportFailure("first");
  AssertOption::SetAssertEnabled(true);
  AssertOption::ReportFailure("second");
  AssertOption::SetAssertEnabled(false);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "second\n");
}

TEST(JtLibrary, ExportsWhatTheHostsEncoderAnswers) {
  struct FirstMeshOnly : JtEncoder {
    std::vector<std::byte> Encode(const IPolygonMesh& mesh, const ParasolidBridgeRenderStyleCache&,
                                  int) override {
      return std::vector<std::byte>(mesh.Name() == u"first" ? 5 : 0);
    }
  };
  const ParasolidBridgeRenderStyleCache styles;
  MemoryPolygonMesh first, second;
  first.name = u"first";

  // Export yields nothing while no encoder is installed, when the encoder answers with 0 bytes,
  // and again after FiniToolkit, although the encoder is still installed then. The nullptr at the
  // end takes it away from later tests.
  JTUtilSession::InitToolkit();
  EXPECT_FALSE(JTUtilMeshExporter(first, styles, 0).Export());
  JTUtilSession::InstallEncoder(std::make_shared<FirstMeshOnly>());
  EXPECT_EQ(JTUtilMeshExporter(first, styles, 0).Export().value().size(), 5u);
  EXPECT_FALSE(JTUtilMeshExporter(second, styles, 0).Export());
  JTUtilSession::FiniToolkit();
  EXPECT_FALSE(JTUtilMeshExporter(first, styles, 0).Export());
  JTUtilSession::InstallEncoder(nullptr);
}

}  // namespace
}  // namespace ZEK
