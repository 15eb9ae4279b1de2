# The test programs, in the same tree shape as the sources.
nxpw_tests(framework USES framework)
nxpw_tests(examples USES examples/save_model framework geom/numeric)
nxpw_tests(geom/numeric USES geom/numeric)
nxpw_tests(sources/util/BaseTypes USES sources/util/BaseTypes)
foreach(folder curves surfaces topology mesh DrawingPmi entities)
  nxpw_tests(sources/util/${folder} USES sources/util)
endforeach()
nxpw_tests(ugw/serial USES ugw/serial)
nxpw_tests(ugw/om USES ugw/om)
nxpw_tests(ugw/file USES ugw/file)
nxpw_tests(ugw/writer USES ugw/writer framework LINKS z)
nxpw_tests(xt/graph USES xt/graph framework LINKS z)
nxpw_tests(xt/model USES xt/model)

nxpw_tests(host USES host)
target_sources(test.host PRIVATE ${PROJECT_SOURCE_DIR}/ugw/writer/SanitizePartName.cpp
  ${PROJECT_SOURCE_DIR}/examples/save_model/ExampleModel.cpp)
