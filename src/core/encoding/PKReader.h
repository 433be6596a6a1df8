#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>
#include <cstdio>

// A source of bytes. A file that did not open reads as empty.
class PKReader : public PKObject {
public:
    using PKObject::PKObject;
    // How many bytes arrived. Peeking keeps the position, and works with a PKMemoryReader only.
    virtual uint32_t readBytes(void* buffer, uint32_t count, bool peek = false) = 0;
    virtual uint32_t readAll(std::string& out) = 0;
    // CR, LF, CR LF and LF CR each end one line; false when nothing is left.
    virtual bool readLine(std::string& out) = 0;
    virtual std::string path() const = 0;
    virtual uint32_t size() const = 0;
    // What is left from the position on, so that a length from a file can be checked before it is believed.
    virtual uint32_t remaining() const = 0;
    virtual void rewind() = 0;
};

class PKFileReader final : public PKReader {
public:
    explicit PKFileReader(std::string_view path);
    ~PKFileReader() override;
    uint32_t readBytes(void* buffer, uint32_t count, bool peek = false) override;
    uint32_t readAll(std::string& out) override;
    bool readLine(std::string& out) override;
    std::string path() const override { return _path; }
    uint32_t size() const override { return _size; }
    uint32_t remaining() const override;
    void rewind() override;
    bool isOpen() const { return _file; }

private:
    std::FILE* _file = nullptr;
    std::string _path;
    uint32_t _size = 0;
};

// The bytes are borrowed: they must outlive the reader.
class PKMemoryReader final : public PKReader {
public:
    explicit PKMemoryReader(std::string_view bytes, std::string_view name = {})
        : PKReader(name)
        , _bytes(bytes)
    {
    }
    uint32_t readBytes(void* buffer, uint32_t count, bool peek = false) override;
    uint32_t readAll(std::string& out) override;
    bool readLine(std::string& out) override;
    std::string path() const override { return name(); }
    uint32_t size() const override { return uint32_t(_bytes.size()); }
    uint32_t remaining() const override { return uint32_t(_bytes.size()) - _position; }
    void rewind() override { _position = 0; }
    // All the bytes, for readers that walk them themselves.
    std::string_view bytes() const { return _bytes; }

private:
    std::string_view _bytes;
    uint32_t _position = 0;
};
