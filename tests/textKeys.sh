#!/usr/bin/env bash
# textKeys.sh BUILD_FOLDER: edits texts with all the keys that an X server has for it. The invisible screen of the other
# tests knows fewer.
source "$(dirname "$0")/../tools/ownScreen.sh"
ZEQ_X11=1 "$1/tests/test_controls" --gtest_brief=1 --gtest_filter='TextEdit.*'
