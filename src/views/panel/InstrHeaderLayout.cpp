// How the strip above an instrument uses the width it has.
#include <algorithm>

#include "pvx/controls/Control.h"
#include "views/panel/InstrHeaderForm.h"

// Least widths at which the name and the snapshot menu are still shown. ArrangeMidi also uses
// kLeastMenu when it reserves room for the menu.
constexpr int32_t kLeastName = 50, kLeastMenu = 20;

// Enabling follows visibility here. The Refresh at the end of ArrangeControls then disables what
// is visible but locked or unused.
void InstrHeaderForm::Show(std::initializer_list<int32_t> ids, bool visible) {
    for (int32_t id : ids) {
        Control* control = GetControl(id);
        control->SetVisible(visible);
        control->SetEnabled(visible);
    }
}

// Takes an absolute position and keeps size and height on the strip, so repeated layouts do not
// add up.
void InstrHeaderForm::MoveTo(int32_t id, int32_t x) {
    Control* control = GetControl(id);
    TRect rect = control->GetRect();
    rect.OffsetHorizontal(x - rect.left);
    control->SetRect(rect);
}

// Works from left to right: a step answers the x at which the next may start, or its own x if it
// found no room. Distances come from the drawn form, not from the current positions, which an
// earlier layout has changed.
void InstrHeaderForm::ArrangeControls(Size /*oldSize*/) {
    if (!mBound) return;
    int32_t width = GetWidth();
    // Taken before ArrangeName, which may set width to 0.
    const bool isWide = width >= Drawn(kSnapshotDivider).right;
    ArrangePanelSwitches(mIsEnsemble ? 0 : width);
    const int32_t nameEnd = ArrangeName(width);
    const int32_t protectWidth = Drawn(kProtectEndLine).right - Drawn(kProtectLine).left;
    const int32_t nameToLine = Drawn(kProtectLine).left - Drawn(kName).right;
    const int32_t lampGap = Drawn(kExternalIn).left - Drawn(kProtectEndLine).right;

    int32_t midi = nameEnd;
    if (mIsEnsemble)
        midi = isWide ? Drawn(kExternalIn).left : nameEnd + lampGap + 2;
    else if (width >= nameEnd + nameToLine + protectWidth)
        midi += nameToLine + protectWidth;
    const int32_t midiEnd = ArrangeMidi(midi, width);

    int32_t snapshots = midiEnd + Drawn(kSnapshots).left - Drawn(kMidiDivider).right;
    if (mIsEnsemble && isWide) {
        MoveTo(kMidiDivider, Drawn(kMidiDivider).left + 2);
        snapshots = Drawn(kSnapshots).left + 2;
    }
    const int32_t snapshotsEnd = ArrangeSnapshots(snapshots, width);
    // ArrangeSnapshots answers its own x when the menu is hidden, so a different value means that
    // the menu is shown.
    ArrangeProtect(nameEnd, snapshotsEnd != snapshots, width);
    if (mIsEnsemble) {
        if (isWide) {
            MoveTo(kProtectLine, Drawn(kProtectEndLine).left - 1);
            MoveTo(kProtectEndLine, Drawn(kProtectEndLine).left);
        }
        // ArrangeSnapshots may just have shown the divider, so this has to follow it.
        Show({kSnapshotDivider, kVoicesLabel, kVoices, kUnisonLabel, kUnison, kEnd}, false);
    } else {
        ArrangeVoices(snapshotsEnd + Drawn(kVoicesLabel).left - Drawn(kSnapshotDivider).right, width);
        // The divider separates snapshots from voices and goes when no voices field follows it.
        Show({kSnapshotDivider}, GetControl(kVoices)->IsVisible());
    }
    // Comes last, since it reads the visibility that the steps above have set.
    Refresh();
}

void InstrHeaderForm::ArrangePanelSwitches(int32_t width) {
    constexpr int32_t kLeast = 48;
    Show({kPanelA, kPanelB, kMinimize, kPanelLine}, width > kLeast);
}

// Answers where the name ends. Without room for it there is none for anything behind it.
int32_t InstrHeaderForm::ArrangeName(int32_t& width) {
    const bool isWide = width >= Drawn(kSnapshotDivider).right;
    // A narrow ensemble strip starts the name further left, by the drawn position of the panel
    // line, as it has no panel switches.
    const int32_t x = mIsEnsemble && !isWide ? Drawn(kName).left - Drawn(kPanelLine).left : Drawn(kName).left;
    const int32_t behind = Drawn(kProtectEndLine).right - Drawn(kName).right;
    int32_t room = width - x;
    // Room for the protect switch is set aside only if the name keeps its least width. With 30
    // behind it, a room of 100 leaves the name 70; a room of 70 would leave 40, so the name may
    // use all 70.
    if (!mIsEnsemble && room - behind >= kLeastName) room -= behind;
    Show({kName}, room >= kLeastName);
    if (room < kLeastName) {
        // The caller's width becomes 0, which makes the later checks for room fail.
        width = 0;
        return x;
    }
    TRect rect = Drawn(kName);
    rect.OffsetHorizontal(x - rect.left);
    rect.right = rect.left + std::min(rect.GetWidth(), room);
    GetControl(kName)->SetRect(rect);
    return rect.right;
}

void InstrHeaderForm::ArrangeProtect(int32_t x, bool hasSnapshots, int32_t width) {
    const int32_t line = Drawn(kProtectLine).left, gap = line - Drawn(kName).right,
                  whole = Drawn(kProtectEndLine).right - line;
    // The ensemble has no switch here, just the lines, and these appear only together with the
    // snapshots.
    const bool isShown = width >= x + gap + whole && (hasSnapshots || !mIsEnsemble);
    const bool isAtEdge = !hasSnapshots;
    Show({kProtectLine}, isShown);
    Show({kProtectEndLine}, isShown && !isAtEdge);
    Show({kProtect}, isShown && !isAtEdge && !mIsEnsemble);
    Show({kProtectEdge}, isShown && isAtEdge && !mIsEnsemble);
    if (!isShown) return;
    // Without snapshots the switch sits at the right edge: at a width of 200 and 24 for the whole
    // group it starts at 176. Otherwise it follows the name.
    const int32_t start = isAtEdge ? width - whole : mIsEnsemble ? x : x + gap;
    MoveTo(kProtectLine, start);
    MoveTo(kProtectEdge, start + Drawn(kProtect).left - line);
    MoveTo(kProtect, start + Drawn(kProtect).left - line);
    MoveTo(kProtectEndLine, mIsEnsemble ? start + 1 : start + Drawn(kProtectEndLine).left - line);
}

int32_t InstrHeaderForm::ArrangeMidi(int32_t x, int32_t width) {
    const int32_t lampGap = Drawn(kExternalIn).left - Drawn(kProtectEndLine).right;
    const int32_t lampToLabel = Drawn(kExternalInLabel).left - Drawn(kExternalIn).left;
    const int32_t labelWidth = Drawn(kMidiDivider).left - Drawn(kExternalOutLabel).left;
    const int32_t outBlock = Drawn(kMidiDivider).left - Drawn(kExternalOut).left;
    const int32_t dividerWidth = Drawn(kSnapshotDivider).GetWidth(),
                  menuToDivider = Drawn(kSnapshotDivider).left - Drawn(kSnapshots).right;
    // Kept free for the snapshots: halfway between the menu's drawn and least width, plus the
    // least width once more, the gap and the divider. A menu drawn 100 wide reserves 60 + 20 and
    // these two.
    const int32_t reserve = (Drawn(kSnapshots).GetWidth() + kLeastMenu) / 2 + kLeastMenu + menuToDivider + dividerWidth;
    int32_t available = width - reserve;

    // An instrument also needs space for the output lamps, which the ensemble lacks.
    const bool hasLamps = available - x - lampGap >= (mIsEnsemble ? 9 : 18);
    Show({kExternalIn, kInternalIn, kMidiDivider}, hasLamps);
    Show({kExternalOut, kInternalOut}, hasLamps && !mIsEnsemble);
    if (!hasLamps) {
        Show({kExternalInLabel, kInternalInLabel, kExternalOutLabel, kInternalOutLabel, kInMenu, kOutMenu}, false);
        return x;
    }
    if (!mIsEnsemble) x += lampGap;
    const int32_t full = Drawn(kMidiDivider).right - Drawn(kExternalIn).left - (mIsEnsemble ? outBlock : 0);
    const bool hasLabels = available - x >= full;
    Show({kExternalInLabel, kInternalInLabel}, hasLabels);
    Show({kExternalOutLabel, kInternalOutLabel}, hasLabels && !mIsEnsemble);
    MoveTo(kExternalIn, x);
    MoveTo(kInternalIn, x);
    x += lampToLabel;
    if (hasLabels) {
        MoveTo(kExternalInLabel, x);
        MoveTo(kInternalInLabel, x);
        x += labelWidth;
    }
    // Keeps room for the output lamps, which come after the menus; without this the menus could
    // take it.
    if (!mIsEnsemble && !hasLabels) available -= lampToLabel + lampGap;
    x = ArrangeConnections(x, available);
    if (mIsEnsemble) {
        x += Drawn(kMidiDivider).left - Drawn(kExternalOutLabel).right;
    } else {
        x += lampGap;
        MoveTo(kExternalOut, x);
        MoveTo(kInternalOut, x);
        x += lampToLabel;
        if (hasLabels) {
            MoveTo(kExternalOutLabel, x);
            MoveTo(kInternalOutLabel, x);
            x += labelWidth;
        }
    }
    MoveTo(kMidiDivider, x);
    return x + Drawn(kMidiDivider).GetWidth();
}

int32_t InstrHeaderForm::ArrangeConnections(int32_t x, int32_t limit) {
    const int32_t width = Drawn(kExternalOut).left - Drawn(kInMenu).left;
    // The width runs to the output lamp as drawn and so includes the gap behind the menus. The two
    // menus come and go together.
    const bool fits = x + width < limit;
    Show({kInMenu, kOutMenu}, fits);
    if (!fits) return x;
    MoveTo(kInMenu, x);
    MoveTo(kOutMenu, x + Drawn(kOutMenu).left - Drawn(kInMenu).left);
    return GetControl(kOutMenu)->GetRect().right;
}

int32_t InstrHeaderForm::ArrangeSnapshots(int32_t x, int32_t width) {
    const int32_t gap = Drawn(kSnapshotDivider).left - Drawn(kSnapshots).right,
                  divider = Drawn(kSnapshotDivider).GetWidth();
    // The menu shrinks from its drawn width with the room left: 35 gives a menu of 35, while 19 is
    // below the least width and hides it.
    const int32_t menuWidth = std::min(Drawn(kSnapshots).GetWidth(), width - divider - gap - x);
    Show({kSnapshots, kSnapshotDivider}, menuWidth >= kLeastMenu);
    if (menuWidth < kLeastMenu) return x;
    TRect rect = Drawn(kSnapshots);
    rect.left = x;
    rect.right = x + menuWidth;
    GetControl(kSnapshots)->SetRect(rect);
    MoveTo(kSnapshotDivider, rect.right + gap);
    return rect.right + gap + divider;
}

void InstrHeaderForm::ArrangeVoices(int32_t x, int32_t width) {
    const int32_t room = width - x, label = Drawn(kVoicesLabel).left, end = Drawn(kEnd).left;
    const int32_t afterUnison = end - Drawn(kUnison).right, fieldOffset = Drawn(kVoices).left - label;
    const int32_t oneField = Drawn(kVoices).GetWidth() + afterUnison;
    const int32_t twoFields = oneField + Drawn(kUnison).GetWidth() + Drawn(kUnisonLabel).left - Drawn(kVoices).right;
    // As room shrinks, the unison label goes first, then the voices label, the unison field and
    // the voices field. With fields of 30, 4 between them, 2 at the end and 20 for either label,
    // the limits are 106, 86, 66 and 32; a room of 70 shows both fields without labels.
    const bool hasVoicesLabel = room >= twoFields + fieldOffset, hasUnisonLabel = room >= end - label;
    // The end mark serves only through its drawn position, as the right limit of the group.
    Show({kEnd}, false);
    Show({kVoices}, room >= oneField);
    Show({kUnison}, room >= twoFields);
    Show({kVoicesLabel}, hasVoicesLabel);
    Show({kUnisonLabel}, hasUnisonLabel);
    MoveTo(kVoicesLabel, x);
    MoveTo(kUnisonLabel, x + Drawn(kUnisonLabel).left - label);
    MoveTo(kVoices, hasVoicesLabel ? x + fieldOffset : x);
    if (hasUnisonLabel)
        MoveTo(kUnison, x + Drawn(kUnison).left - label);
    else
        MoveTo(kUnison, x + Drawn(kUnisonLabel).left - (hasVoicesLabel ? label : Drawn(kVoices).left));
}
