#pragma once
#include "PonBufferedFile.h"
#include <filesystem>
#include <string>
#include <string_view>

// The value of one group of a DXF file, converted only when it is asked for.
class DVariant {
public:
    enum eType { VarString, VarInt, VarFloat };

    void SetInt(int a_nInt) { mVariantType = VarInt, nInt = a_nInt; }
    void SetDouble(double a_dFloat) { mVariantType = VarFloat, dFloat = a_dFloat; }
    std::string& SetString() { // for the reader to fill
        mVariantType = VarString;
        return szBuffer;
    }

    std::string_view Text() const {
        return mVariantType == VarString ? std::string_view(szBuffer) : std::string_view();
    }
    int GetInt() const;
    int GetIntWithPrecision(int nPrec) const; // times 10^nPrec; a whole number stays as it is
    double GetDouble() const;

private:
    std::string szBuffer;
    int32_t nInt = 0;
    double dFloat = 0;
    eType mVariantType = VarString;
};

// DXF files as groups, each a code and a value. Reads the ASCII and the binary form, writes the
// ASCII form.
class DDXFFile {
public:
    int OpenRead(const std::filesystem::path& szFile); // 0, or -1 when it can't be opened
    int OpenWrite(const std::filesystem::path& szFile);
    // false when something was not written; the old file stands then
    bool Close() { return hF.Close(); }

    bool IsEOF() const { return hF.IsEOF(); }
    void ReadUtf8() { bUtf8 = true; } // from now on; otherwise texts are in code page 1252

    int ReadVariantGroup(DVariant& varn); // the code; -1, without a value, for a negative one
    void Backup() { hF.Seek(lPrevPos); }  // the group read last comes again

    void WriteGroup(int nCode, int nInt);
    void WriteGroup(int nCode, double dFloat);
    void WriteGroup(int nCode, std::string_view szStr);
    void WriteGroup(int nCode, const char* szStr) { WriteGroup(nCode, std::string_view(szStr)); }

private:
    int ReadCode();
    int ReadGroup(DVariant& varn);
    template <typename Number> bool ReadNumber(Number& number) {
        return hF.Read(&number, sizeof number) == sizeof number;
    }
    void ReadString(std::string& text);
    void ReadBinaryChunk(std::string& text);

    DBufferedFile hF;
    bool bBinary = false, bUtf8 = false;
    int32_t lPrevPos = 0; // where the group read last begins
    std::string line;
};
