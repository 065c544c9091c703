#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "tools/MemoryFile.h"
#include "tools/TPoint.h"

class TXYViewParams;

// Writes a document as an earlier version of the program did. What today's modules can't express is said beside them.
//
//     OldFile file(312);
//     file.looks[lamp] = {.code = 301};
//     folder.Write("old.ens", file.Write(doc.Root()));
class OldFile {
public:
    struct Looks {  // up to version 312
        int32_t code = 0, variant = 0;
        TPoint size = {};
        uint32_t bits = 1 << 24;  // of the flag word: shown on panel A
    };
    struct PanelsetPlace {
        TPoint free, inGrid;
        bool isAutomatic;
        int32_t panel;
    };

    explicit OldFile(int32_t version) : mVersion(version) {}
    std::string Write(TSModul* top);  // of the root: an ensemble

    bool isBigEndian = false;
    std::map<const TSModul*, Looks> looks;
    std::map<const TInPort*, std::vector<TOutPort*>> furtherSources;  // below version 309
    std::vector<TOutPort*> masterLevel;                               // what feeds an Audio Out's, up to version 312
    std::set<const TSModul*> oldForms;  // a Quantize without its second input, a Noise with two outputs
    std::map<const TSModul*, std::vector<std::vector<PanelsetPlace>>> panelsets;  // by group, below version 414

private:
    void Ints(std::initializer_list<int32_t> values);
    void Zeros(int32_t count);
    void WriteEnsembleRecord(TEnsemble& ensemble);
    void WriteWindowLayouts();
    void WriteTree(TSModul& module);
    void WriteRecord(TSModul& module);
    void WriteValueBlocks(const TSModul& module);
    void WriteType(const TSModul& module);
    void WriteCounts(const TSModul& module);
    void WritePanelRecords(TSModul& module);
    void WriteOldFlagsAndWindows(const TSModul& module);
    void WriteOldDisplay(const TSModul& module);
    void WriteOldViewParams(const TSModul& module);
    void WriteOldXYParams(const TXYViewParams& xy);
    int32_t GetPanelFormat() const { return mVersion < 400 ? 6 : mVersion < 408 ? 7 : 8; }  // they came in this order
    void WriteEntries(const ICtrlData& data);
    void WritePicture(int32_t id);
    void WriteFlagWord(uint32_t word);
    void WriteSamples(const TSModul& module);
    void WriteInstrumentHeader(TInstr& instrument);
    void WriteInstrument(TInstr& instrument);
    void WriteInput(const TInPort& port, std::vector<TOutPort*> sources);
    void WriteOutput(const TOutPort& port);

    int32_t mVersion;
    TSModul* mTop = nullptr;
    std::set<int32_t> mWrittenPictures;
    MemoryFile mOut;
};
