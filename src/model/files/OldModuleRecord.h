#pragma once

#include <cstdint>
#include <string>

#include "model/Forward.h"
#include "model/files/OldPanelSettings.h"

// Versions with which the records changed in more than one place.
constexpr int32_t kOldestInputRecord = 309;  // of inputs with one source
constexpr int32_t kFirstWithViewRecords = 313;
constexpr int32_t kFirstWithParameters = 317;

std::string FormatVersionText(int32_t version);  // 426 is "4.2.6"

// A module's type from the category and code that stood for it; 0 none. May set a bit of the flag word.
int32_t ConvertOldType(int32_t category, int32_t code, uint32_t& flags);

// The earliest records of parameters hold snapshots as whole numbers. Those of some controls wait in their slots, below
// the mark of an empty one, until the whole module is read.
bool HoldsOldNumbers(const TSModul& module);
float PutOldNumberAside(int32_t number);

// What module records of earlier versions hold otherwise, or not at all. TSModul::ReadRecord calls these in the order
// in which they stand here; with a present record they read the present fields or nothing.
class OldModuleRecord {
public:
    OldModuleRecord(TInOut& stream, TSModul& module);

    int32_t ReadType();
    bool IsRootInEnsembleRecord() const { return mVersion < 99; }  // its instrument is there already
    bool StoresParameterX() const;
    bool StoresParameterY() const;
    void ReadCounts();
    bool HasViewRecords() const { return mVersion >= kFirstWithViewRecords; }
    uint32_t PutFlagsInOrder(uint32_t word) const;  // of a big-endian file
    void ReadFlagsAndWindows();                     // in place of view records and flag word
    void ReadBehindTexts();                         // up to the type's own block
    void AdaptSettings();

private:
    void ReadWindows();
    void ReadValueBlocks();
    void ReadValueBlock(TSrcVar& parameter);
    void ReadInstrumentHeader();
    void AdaptModes();
    void AdaptLampsAndMeters();

    TInOut& mStream;
    TSModul& mModule;
    int32_t mVersion;
    OldPanelSettings mPanel;
    TPoint mBox;
    bool mIsMono = false;
    bool mHasFixedLength = false, mIsUninterpolated = false;  // kinds of delay that had codes of their own
};

// Reads the inputs that a module of an earlier version has otherwise. Answers how many records of inputs remain.
int32_t ReadOldInputs(TInOut& stream, TSModul& module, int32_t count);
