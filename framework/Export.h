// Marks what the framework's shared library shows. All else in it is hidden.
#pragma once

#define ZEK_API __attribute__((visibility("default")))
