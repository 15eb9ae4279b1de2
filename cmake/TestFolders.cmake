# The test programs, in the same tree shape as the sources.
nxpw_tests(framework USES framework)
nxpw_tests(geom/numeric USES geom/numeric)
nxpw_tests(sources/util/BaseTypes USES sources/util/BaseTypes)
foreach(folder curves surfaces topology mesh DrawingPmi entities)
  nxpw_tests(sources/util/${folder} USES sources/util)
endforeach()
