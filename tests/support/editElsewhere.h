#pragma once

#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"

#include <gtest/gtest.h>

// Edits the file of an open document, as a program on another computer does.
template <class Document, class Edit> void editElsewhere(const Document& open, Edit edit)
{
    std::string bytes, error;
    ASSERT_TRUE(PKApp::current()->readFile(open.path(), bytes, error)) << error;
    PKMemoryReader reader(bytes, open.path());
    Document document;
    ASSERT_TRUE(document.loadDocument(reader, {}, error)) << error;
    edit(document);
    PKMemoryWriter writer;
    ASSERT_TRUE(document.writeDocument(writer));
    ASSERT_TRUE(PKApp::current()->writeFile(open.path(), writer.bytes(), error)) << error;
}
