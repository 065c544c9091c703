/*
 * Reads a finished form record back, field by field, to prove that its layout holds together.
 * CheckForm takes the form's head and then each control, whose type name picks the fields to
 * expect. A wrong version, a record that is too short or bytes left at the end become a
 * SourceError for the form's file. The sizes here mirror what the form writer appends, so both
 * must change together.
 */
#include <stdexcept>

#include "Forms.h"

namespace {

// Walks over a record as the program reads it.
struct Stream {
    // Only a reference is held, so the record must outlive the stream. The position stays at or
    // below the size.
    const Bytes& bytes;
    size_t at = 0;

    void Skip(size_t n) {
        // Subtracting can't wrap, because the position is within the record; adding n to it first
        // could.
        if (n > bytes.size() - at) throw std::runtime_error("it ends too early");
        at += n;
    }
    uint32_t U8() {
        Skip(1);
        return bytes[at - 1];
    }
    uint32_t U32() {
        Skip(4);
        // The top byte is cast before the shift, since 0x80 or more shifted by 24 would not fit a
        // signed int.
        return bytes[at - 4] | bytes[at - 3] << 8 | bytes[at - 2] << 16 | uint32_t(bytes[at - 1]) << 24;
    }
    std::string Str() {
        const uint32_t n = U32();
        Skip(n);
        // Skip has already checked the length and moved behind the text, so the text starts n
        // bytes back.
        return std::string(bytes.begin() + long(at - n), bytes.begin() + long(at));
    }
    void Version(uint32_t expected) {
        if (U32() != expected) throw std::runtime_error("a record has another version");
    }

    void Base() {
        Version(6);
        Skip(4 * 4 + 1 + 4 + 4);
    }
    void Panel() {
        Version(1);
        Skip(4 * 4);
    }
    void TextPanel() {
        Version(2);
        Panel();
        Version(1);
        Skip(4 * 4);
        Str();
        Skip(4 * 4);
    }
    void Switch() {
        Version(10);
        TextPanel();
        Skip(4 + 5 + 3 * 4 + 1);
        Str();
    }

    void Control(const std::string& type) {
        Base();
        if (type == "Label") {
            Version(2);
            TextPanel();
            Skip(4);
        } else if (type == "Switch")
            Switch();
        else if (type == "ButtonMenu") {
            Switch();
            Version(2);
            Skip(1);
            Base();
            Version(1);
            // A separator has a nonzero flag and nothing else; other items go on with a text and a
            // four-byte command.
            for (uint32_t n = U32(); n; --n)
                if (!U8()) {
                    Str();
                    Skip(4);
                }
        } else if (type == "TextEdit") {
            Version(5);
            TextPanel();
            Skip(4);
        } else if (type == "ValueEdit") {
            Version(4);
            TextPanel();
            Skip(1 + 1 + 4 + 4 + 1);
            // The number is the value type. Type 4 stores its two limits as doubles, 16 bytes
            // together; the others take four bytes each.
            Skip(U32() == 4 ? 16 : 8);
            Str();
        } else if (type == "Selector") {
            Version(12);
            Skip(8);
            Panel();
            Skip(3 * 4 + 4 + 5 * 4 + 1 + 3 * 4);
        } else if (type == "LevelMonitor") {
            Version(3);
            Skip(4 * 4);
        } else if (type == "SubForm") {
            Version(1);
            Str();
            Skip(4);
        } else if (type == "List") {
            Version(9);
            TextPanel();
            TextPanel();
            Skip(4 * 4 + 5 * 4 + 1 + 3 * 4 + 2);
        } else if (type == "Tree View") {
            Version(4);
            Skip(1 + 8 * 4 + 1 + 2 * 4);
        } else if (type != "Generic")
            throw std::runtime_error("the program doesn't know " + type);
    }
};

}  // namespace

void CheckForm(const Form& form) {
    Stream s{form.record};
    try {
        s.Version(5);
        s.Panel();
        s.Skip(8);
        // The least width and height are there only if the form stretches.
        if (s.U8()) s.Skip(8);
        for (uint32_t n = s.U32(); n; --n) {
            s.Version(1);
            s.Skip(4);
            const std::string type = s.Str();
            s.Str();
            s.Control(type);
        }
        // A field that was written but not expected shows up here at the latest.
        if (s.at != form.record.size()) throw std::runtime_error("bytes are left over");
    } catch (const std::runtime_error& e) {
        throw SourceError(form.file, 1, std::string("the finished form doesn't read back: ") + e.what());
    }
}
