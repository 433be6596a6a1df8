/*
 * Lets code write bytes without knowing whether they go to a file or stay in memory. Text goes
 * through the same virtual writeBytes as all other data, so a new kind of sink has to supply only
 * that and a path.
 */
#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>
#include <cstdio>

// A sink of bytes.
class PKWriter : public PKObject {
public:
    using PKObject::PKObject;
    [[nodiscard]] bool writeString(std::string_view text)
    {
        return writeBytes(text.data(), uint32_t(text.size()));
    }
    [[nodiscard]] virtual bool writeBytes(const void* bytes, uint32_t count) = 0;
    virtual std::string path() const = 0;
};

class PKFileWriter final : public PKWriter {
public:
    explicit PKFileWriter(std::string_view path);
    ~PKFileWriter() override;
    bool writeBytes(const void* bytes, uint32_t count) override;
    std::string path() const override { return _path; }
    // Only a successful close means that every byte arrived: a full disk often shows here first.
    [[nodiscard]] bool close();

private:
    // Owned by the writer; null when opening failed and after close().
    std::FILE* _file = nullptr;
    std::string _path;
    // Never reset, so a later write that succeeds cannot hide an earlier loss.
    bool _failed = false;
};

class PKMemoryWriter final : public PKWriter {
public:
    using PKWriter::PKWriter;
    bool writeBytes(const void* bytes, uint32_t count) override;
    std::string path() const override { return name(); }
    const std::string& bytes() const { return _bytes; }
    // Empties the writer by moving, so take the bytes last and do not rely on bytes() afterwards.
    std::string takeBytes() { return std::move(_bytes); }

private:
    std::string _bytes;
};
