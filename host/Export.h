// Marks what the plug-in's shared library shows. All else in it is hidden.
#pragma once

#define NXPW_API __attribute__((visibility("default")))
