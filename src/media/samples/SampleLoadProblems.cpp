/*
 * Tells the user how many samples couldn't be loaded and tries to find the missing files. After
 * the counts for lack of memory and corrupt files, each missing sample is looked for where others
 * have moved, then in the map's folder, and at last the user is asked. A sample's pending flag is
 * cleared once it is dealt with, so that another call doesn't report it again. What one search
 * learns serves the later ones of the same report.
 */
#include <algorithm>
#include <map>

#include "gp/FileKind.h"
#include "media/samples/TAudioFileBuf.h"
#include "model/DocumentHost.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Text.h"
#include "tools/TMessageText.h"

namespace {

// The path without its drive, then without one folder after the other, down to the name.
std::vector<std::string> GetEnds(const std::string& path) {
    std::vector<std::string> ends;
    // "C:\A\B\K.WAV" gives "A\B\K.WAV", "B\K.WAV" and "K.WAV", the longest first. A path without a
    // backslash gives none.
    for (size_t at = path.find('\\'); at != path.npos; at = path.find('\\', at + 1))
        ends.push_back(path.substr(at + 1));
    return ends;
}

bool IsMissing(const TAudioFileBuf& buffer) {
    // The comparison relies on the embedded locations lying side by side in the enum.
    const bool isEmbedded =
        buffer.location >= TAudioFileBuf::kInDocument && buffer.location <= TAudioFileBuf::kInMapFile;
    return !isEmbedded && buffer.isProblemPending && buffer.loadState == TAudioFileBuf::kNotFound;
}

class Report {
public:
    Report(TEnsemble& ensemble, const std::string& folder)
        : mEnsemble(ensemble), mApp(*ensemble.mApp), mMapFolder(folder) {
        for (const TAudioFileBuf* buffer : ensemble.mSampleBuffers) {
            if (folder.empty() || !IsMissing(*buffer)) continue;
            const std::string path = SampleList::GetKey(buffer->fileName);
            for (const std::string& end : GetEnds(path)) {
                // An end belongs to a path as long as no other missing path has it. With
                // "\A\808\KICK.WAV" and "\B\909\KICK.WAV", "KICK.WAV" loses its owner while
                // "808\KICK.WAV" keeps one. An emptied owner stays empty, since no path equals it.
                std::string& owner = mMissingEnds.try_emplace(end, path).first->second;
                if (owner != path) owner.clear();
            }
        }
    }

    void TellCount(TAudioFileBuf::LoadState state, const char* one, const char* several, bool evenIfQuiet) {
        int32_t count = 0;
        for (TAudioFileBuf* buffer : mEnsemble.mSampleBuffers) {
            if (!buffer->isProblemPending || buffer->loadState != state) continue;
            // Cleared even when quiet mode holds the message back.
            buffer->isProblemPending = false;
            ++count;
        }
        if (count && (evenIfQuiet || !mApp.IsQuiet())) Tell(count, one, several);
    }

    // True when a sample's path is another one now.
    bool FindMissing() {
        int32_t missing = 0;
        bool hasMoved = false;
        const std::vector<TAudioFileBuf*> buffers(mEnsemble.mSampleBuffers.begin(),
                                                  mEnsemble.mSampleBuffers.end());  // loading may bring others in
        for (TAudioFileBuf* buffer : buffers) {
            if (!IsMissing(*buffer)) continue;
            buffer->isProblemPending = false;
            const ZA::GP::FileName before = buffer->fileName;
            // After a Cancel only the questions stop; the search in known folders goes on.
            if (!LookWhereOthersWere(*buffer) && !mStopsAsking) AskFor(*buffer);
            hasMoved |= !(buffer->fileName == before);
            // Claims the place for the old path, also when the sample wasn't found and stayed
            // where it was. LookIn then refuses it to samples with another old path, while two
            // with the same one may share the file.
            mFound.emplace(SampleList::GetKey(buffer->fileName), SampleList::GetKey(before));
            if (buffer->loadState == TAudioFileBuf::kNotFound) ++missing;
        }
        if (!missing) return hasMoved;
        if (mApp.IsQuiet()) {
            mApp.WriteLog("\tWARNING: some audio files not found!");
            mApp.MarkWarningsLogged();
        } else {
            Tell(
                missing,
                "A Soundfile was referenced but not found.\nYou may want to locate / replace this File in the Module's "
                "Properties Dialog.\nTo avoid Loss of Sample Data, check the \"Store Map with Module\" - Option.",
                "%d Soundfiles were referenced but not found.\nYou may want to locate / replace these Files in the "
                "Module's Properties Dialog.\nTo avoid Loss of Sample Data, check the \"Store Map with Module\" - "
                "Option.");
        }
        return hasMoved;
    }

private:
    static void Tell(int32_t count, const char* one, const char* several) {
        TStr text = one;
        if (count > 1) {
            text = several;
            text.ReplaceAll("%d", std::to_string(count));
        }
        ShowTextMessageOk(text);
    }

    static bool TryToLoad(TAudioFileBuf& buffer) {
        try {
            buffer.LoadData();
        } catch (const std::exception&) {
        }
        // The state decides, not the exception: anything other than kNotFound ends the search.
        return buffer.loadState != TAudioFileBuf::kNotFound;
    }

    bool LookIn(const std::string& folder, TAudioFileBuf& buffer) {
        // Each folder is looked up on disk just once per report, however many samples point to it.
        const auto [known, isNew] = mFolders.try_emplace(folder);
        if (isNew) known->second = platform::GetFileInfo(folder).isFolder;
        if (!known->second) return false;
        const ZA::GP::FileName before = buffer.fileName;
        ZA::GP::FileName moved = before;
        moved.SetFolder(folder);
        const auto taken = mFound.find(SampleList::GetKey(moved));
        if (taken != mFound.end() && taken->second != SampleList::GetKey(before)) return false;
        // LoadData takes no name, so the new one is set first. It goes back when no file is there,
        // and the next folder is tried from the old name.
        buffer.SetFileName(moved);
        if (TryToLoad(buffer)) return true;
        buffer.SetFileName(before);
        return false;
    }

    bool LookWhereOthersWere(TAudioFileBuf& buffer) {
        const std::string folder = buffer.fileName.GetFolder();
        for (const auto& [from, to] : mMoves) {
            if (folder.starts_with(from) && LookIn(to + folder.substr(from.size()), buffer)) return true;
        }
        // All or some of its folders may have moved with the map, as long as they tell it from other samples.
        const std::string path = SampleList::GetKey(buffer.fileName);
        // The key is as long as the path, so the difference in length is where the end begins in
        // the folder too. For "C:\A\B\K.WAV" and the end "B\K.WAV" that is 12 - 7 = 5, which
        // leaves "B\" to add to the map's folder. For "K.WAV" nothing is left, and the map's
        // folder itself is tried.
        return !mMapFolder.empty() && std::ranges::any_of(GetEnds(path), [&](const std::string& end) {
            return mMissingEnds[end] == path && LookIn(mMapFolder + folder.substr(path.size() - end.size()), buffer);
        });
    }

    // Once "\Old\808\" is found as "\New\808\", all of "\Old\" is looked for in "\New\", but each folder's sounds
    // only in that folder: others may have the same names.
    void LearnMove(const std::string& from, const std::string& to) {
        // In the example the common tail begins at index 4, the backslash behind "Old". The cut
        // comes after it, so 4 of 9 characters are kept, "808\", and the move is from "\Old\" to
        // "\New\". Going on to the next backslash keeps folder names whole: "\Bold\" and "\Gold\"
        // share "old\", yet the move is from "\Bold\" to "\Gold\".
        const auto sameEnd = std::mismatch(from.rbegin(), from.rend(), to.rbegin(), to.rend()).first.base();
        const size_t kept = from.size() - (from.find('\\', sameEnd - from.begin()) + 1);
        mMoves.emplace_back(from.substr(0, from.size() - kept), to.substr(0, to.size() - kept));
    }

    void AskFor(TAudioFileBuf& buffer) {
        if (mApp.IsQuiet()) return;
        const int32_t answer =
            TMessageText(TStr("$1 could not be found.\nWould you like to locate / replace this file now?"))
                .SetArg(1, buffer.fileName.GetShownPath())
                .Show(kButtonsYesNoCancel);
        mStopsAsking = answer == kButtonCancel;
        if (answer != kButtonYes) return;
        ZA::GP::FileName name = buffer.fileName;
        const std::string folder = mApp.GetLastFolder(DocumentHost::kSampleFolder);
        if (!folder.empty()) name.SetFolder(folder);
        const std::string title = "Where is \"" + name.GetFileName() + "\"?";
        if (!mApp.RunOpenFileDialog(title, name, GetStandardFileKindGroup(ZA::GP::kAudioGroup))) return;
        // One that has got another name there tells nothing of its neighbours.
        if (platform::CompareNoCase(name.GetFileName(), buffer.fileName.GetFileName()) == 0)
            LearnMove(buffer.fileName.GetFolder(), name.GetFolder());
        // LearnMove needed the old folder, so the name changes only now. Unlike in LookIn, it
        // stays even if loading fails.
        buffer.SetFileName(name);
        TryToLoad(buffer);
    }

    TEnsemble& mEnsemble;
    DocumentHost& mApp;
    const std::string mMapFolder;
    std::map<std::string, std::string> mMissingEnds;  // of paths, and whose it is; empty: of several
    std::map<std::string, bool> mFolders;             // that were looked for: are they there?
    std::map<std::string, std::string> mFound;        // where a sample is now, and was: no other is looked for there
    std::vector<std::pair<std::string, std::string>> mMoves;  // of folders: from, to
    bool mStopsAsking = false;
};

}  // namespace

bool ReportSampleLoadProblems(TEnsemble& ensemble, const std::string& folder) {
    // The report must be built before FindMissing runs, since that clears the flags by which the
    // path ends are collected. An empty folder turns the search beside the map off.
    Report report(ensemble, folder);
    report.TellCount(TAudioFileBuf::kOutOfMemory, "A Soundfile could not be loaded due to insufficient memory",
                     "%d Soundfiles could not be loaded due to insufficient memory", false);
    report.TellCount(TAudioFileBuf::kCorrupt, "A Soundfile could not be loaded because it is corrupt.",
                     "%d Soundfiles could not be loaded because they are corrupt.", true);
    return report.FindMissing();
}
