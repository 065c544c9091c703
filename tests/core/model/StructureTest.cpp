/*
 * Edits small cells through their handles and checks what becomes of modules, wires, selection,
 * messages and compile results. Most edits run inside Do, which makes them one step for Undo and
 * Redo, and states are compared as text from Describe and DescribeSelection. Listener logs message
 * ids so that their order can be checked, while Board rebuilds the contents from messages and
 * compares them with the real structure. Several tests leave a transaction open, since they only
 * look at what an edit accepts or refuses.
 */
#include <gmock/gmock.h>

#include <list>
#include <set>

#include "core/model/Flatten.h"
#include "core/model/Instrument.h"
#include "core/model/Messages.h"
#include "core/types/AvailableModuleTypesOwner.h"
#include "support/sound/CoreStructures.h"

namespace StructureTests {

using namespace TestCore;
using namespace ZA::SD::IM;
using testing::ElementsAre;

struct Listener : SDI::Subscriber {
    void Listen(const SDI::AnyHandle& publisher) { subscriptions.emplace_back().Subscribe(publisher, this); }
    bool Notify(const SDI::AnyHandle&, int32_t, int32_t id, const SDI::Message&) override {
        heard.push_back(id);
        return true;
    }
    // Empties the log as it hands it over, so each check sees only what was heard since the one
    // before.
    std::vector<int32_t> Take() { return std::exchange(heard, {}); }

    // A list does not move its elements when it grows, so earlier subscriptions stay at their
    // addresses.
    std::list<SDI::Subscription> subscriptions;
    std::vector<int32_t> heard;
};

// Knows a structure from its messages alone, and like a board it answers a new pin by moving it.
struct Board : SDI::Subscriber {
    // The sets start empty and nothing present is read in, so a board has to be made before the
    // structure gets its first module.
    explicit Board(SDI::Structure shown) : structure(std::move(shown)) { subscription.Subscribe(structure, this); }
    bool Notify(const SDI::AnyHandle&, int32_t, int32_t id, const SDI::Message& data) override {
        if (id == SDI::kModuleAttached) {
            // The insert fails if a module is announced twice, and the erase below fails if one
            // goes that was never announced.
            EXPECT_TRUE(modules.insert(data.module).second);
            // This calls back into the structure from within its own message, so the structure
            // must bear being changed while it notifies.
            structure.MovePinAfter(data.module, {});
        } else if (id == SDI::kModuleRemoved) {
            EXPECT_TRUE(modules.erase(data.module));
        } else if (id == SDI::kConnectionMade) {
            EXPECT_TRUE(wires.insert(data.connection).second);
        } else if (id == SDI::kConnectionRemoved) {
            EXPECT_TRUE(wires.erase(data.connection));
        }
        return true;
    }
    // Gathers modules of all three roles and compares both sets in full, so a missed message shows
    // up as well as a surplus one.
    bool IsRight() const {
        std::set<SDI::Module> all;
        for (SD::PinRole role : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
            for (const SDI::Module& module : structure.GetModules(role)) all.insert(module);
        const std::vector<SDI::Connection> connections = structure.GetConnections();
        return all == modules && std::set(connections.begin(), connections.end()) == wires;
    }

    SDI::Structure structure;
    SDI::Subscription subscription;
    std::set<SDI::Module> modules;
    std::set<SDI::Connection> wires;
};

// Gives one digit per module, ordinary ones first, then input and output pins, and a sign per
// wire. A macro's digit is followed by the same text for its inside. Two modules with the first
// selected and no wires give "selected: 10".
static std::string DescribeSelection(const SDI::Structure& structure) {
    std::string out = "selected: ";
    for (const SD::PinRole role : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
        for (const SDI::Module& module : structure.GetModules(role)) {
            out += module.IsSelected() ? "1" : "0";
            if (module.IsMacro()) out += DescribeSelection(module.GetInnerStructure());
        }
    for (const SDI::Connection& wire : structure.GetConnections()) out += wire.IsSelected() ? "+" : "-";
    return out;
}

TEST(CoreStructureThreads, AnyEditsAreUndoneAndRedoneWithTheSelectionAndABoardFollows) {
    for (uint32_t first = 1; first <= 8; ++first) {
        LoneCell cell(first % 2);
        Board board(cell.root);
        uint32_t seed = first;
        const auto describe = [&] { return Describe(cell.root) + DescribeSelection(cell.root); };
        // Entry 0 is the empty cell and entry n the cell after n steps, which is what the undo and
        // redo loops count on.
        std::vector<std::string> states = {describe()};
        for (int32_t step = 0; step < 150; ++step) {
            // An aborted edit has to leave neither contents nor selection changed, whatever the
            // edit was.
            cell.history.BeginTransaction();
            EditAtRandom(cell.root, seed);
            cell.history.AbortTransaction();
            ASSERT_EQ(describe(), states.back());
            // Two edits go into one step, so a single Undo has to take back both.
            cell.Do([&] { EditAtRandom(cell.root, seed), EditAtRandom(cell.root, seed); });
            states.push_back(describe());
            if (step % 10 == 0) cell.Compile();
        }
        // The index is lowered before the body runs: with 151 states the first Undo is compared
        // with entry 149 and the last with entry 0. That makes 150 undos for 150 steps, after
        // which nothing may be left to undo.
        for (size_t i = states.size() - 1; i-- > 0;) {
            cell.history.Undo();
            ASSERT_EQ(describe(), states[i]);
            ASSERT_TRUE(board.IsRight());
        }
        EXPECT_FALSE(cell.history.CanUndo());
        for (size_t i = 1; i < states.size(); ++i) {
            cell.history.Redo();
            ASSERT_EQ(describe(), states[i]);
            ASSERT_TRUE(board.IsRight());
        }
    }
}

TEST(CoreStructureThreads, UndoOfAStepThatHasChangedTheSelectionSelectsOnlyWhatWasSelectedBefore) {
    LoneCell cell;
    SDI::Module a, b;
    cell.Do([&] {
        a = AddModule(cell.root, kConst);
        b = AddModule(cell.root, kConst);
    });
    cell.root.SelectOnlyModule(a);
    cell.Do([&] { cell.root.DeleteSelected(); });
    cell.root.SelectOnlyModule(b);
    // The deletion had taken a out of the selection, so undoing it restores that earlier
    // selection: a is selected again and b, chosen later, is not.
    cell.history.Undo();
    EXPECT_EQ(DescribeSelection(cell.root), "selected: 10");
    cell.history.Redo();
    EXPECT_EQ(DescribeSelection(cell.root), "selected: 1") << "as it was when the step was undone";

    // This step moves b but does not touch the selection. Undo therefore must not bring back the
    // selection b had at the time, and the clearing done afterwards stands.
    cell.Do([&] { b.SetPosition({40, 40}); });
    cell.root.ClearSelection();
    cell.history.Undo();
    EXPECT_EQ(DescribeSelection(cell.root), "selected: 0") << "The step has left it alone.";
}

TEST(CoreStructureThreads, ADeletedMacroIsGoneForAllWhoLookInsideAndComesBackWithItsId) {
    LoneCell cell;
    SDI::Module macro, inner;
    cell.Do([&] {
        macro = AddModule(cell.root, kMacro);
        inner = AddModule(macro.GetInnerStructure(), kIn);
        Connect(AddModule(cell.root, kConst), 0, macro, 0);
    });
    // The id is noted before the deletion, since the handles are of no use afterwards.
    const int32_t id = macro.GetInnerStructure().GetId();
    const SDI::Property name = macro.GetProperties().FindNameProperty();
    Listener outside, inside;
    outside.Listen(cell.root);
    inside.Listen(macro.GetInnerStructure());
    inside.Listen(inner.GetProperties());
    cell.Do([&] { Delete(macro); });
    // The wire is reported before the module it hangs on, so a listener never holds a wire to a
    // module already gone.
    EXPECT_THAT(outside.Take(), ElementsAre(SDI::kConnectionRemoved, SDI::kModuleRemoved));
    // One message comes from the inner structure and one from the properties of the module within
    // it.
    EXPECT_THAT(inside.Take(), ElementsAre(SDI::kGoing, SDI::kGoing));
    // All handles into the macro turn false, a late rename through a property taken earlier is
    // refused, and the id finds nothing.
    EXPECT_FALSE(macro || inner || name.SetString("late") || cell.studio.FindInstrument(id));

    cell.history.Undo();
    // Undo does not revive the old handle; the restored structure has to be looked up by its id.
    EXPECT_FALSE(macro);
    EXPECT_EQ(cell.studio.FindInstrument(id).GetModules(SD::kInputPin).size(), 1u);
}

TEST(CoreStructureThreads, WiresStayWithThePinsOfAMacro) {
    LoneCell cell;
    SDI::Module macro, source, a, b;
    cell.Do([&] {
        macro = AddModule(cell.root, kMacro);
        a = AddModule(macro.GetInnerStructure(), kIn, "A");
        b = AddModule(macro.GetInnerStructure(), kIn, "B");
        // Pin 1 of the macro belongs to B, the second input added inside.
        Connect(source = AddModule(cell.root, kConst), 0, macro, 1);
    });
    const SDI::Connection wire = macro.GetInputPin(1).GetConnection();
    // Putting A after B makes B pin 0. The very same wire has to be found there, since it belongs
    // to the pin and not to the position.
    cell.Do([&] { macro.GetInnerStructure().MovePinAfter(a, b); });
    EXPECT_EQ(macro.GetInputPin(0).GetName(), "B");
    EXPECT_EQ(macro.GetInputPin(0).GetConnection(), wire);
    // Deleting a pin inside the macro also removes the wire outside it, and the undo has to bring
    // back both, with the old source.
    cell.Do([&] { Delete(b); });
    EXPECT_TRUE(cell.root.GetConnections().empty());
    cell.history.Undo();
    EXPECT_EQ(macro.GetInputPin(0).GetConnection().GetSourcePin().GetModule(), source);
}

TEST(CoreStructureThreads, HiddenModulesHaveTextsAndGoWithTheirLastWire) {
    LoneCell cell;
    SDI::Module select, bus, namesake, pickup;
    cell.Do([&] {
        select = AddModule(cell.root, kSelect);
        bus = cell.root.CreateQuickBus("Gain", SD::kFloatSignal);
        namesake = cell.root.CreateQuickBus("Gain", SD::kFloatSignal);
        pickup = cell.root.CreateBusPickup().CreateMemberPickup(0, SD::kRateMember);
        Connect(bus, 0, select, 0), Connect(pickup, 0, select, 1), Connect(select, 0, namesake, 0);
    });
    // The second bus of the same name is told apart by a number in its text.
    EXPECT_EQ(namesake.GetShortText() + pickup.GetShortText(), "Gain(2)SR.R");
    EXPECT_EQ(cell.root.GetConnections().size(), 3u);
    // This is the only wire of the second bus, so the bus goes with it.
    cell.Do([&] { namesake.GetInputPin(0).GetConnection().Remove(); });
    EXPECT_EQ(bus.GetShortText(), "Gain");
    // The remaining bus and the pickup each lose their last wire here, so no module at all may be
    // left, hidden ones included.
    cell.Do([&] { Delete(select); });
    EXPECT_TRUE(cell.root.Get()->mModules.empty());
}

TEST(CoreStructureThreads, RefusesWhatCouldNotBeCompiledOrReadAgain) {
    LoneCell cell;
    cell.history.BeginTransaction();
    const SDI::Module array = AddModule(cell.root, kArray), read = AddModule(cell.root, kRead),
                      macro = AddModule(cell.root, kMacro);
    EXPECT_TRUE(Connect(array, 0, read, 0) && Connect(array, 1, read, 2));
    // Each refusal gives false, so the chain goes on to the next attempt, and the check holds only
    // if all of them were refused.
    EXPECT_FALSE(Connect(array, 0, read, 1) || Connect(read, 0, read, 0) ||
                 Connect(cell.root.CreateBusPickup(), 0, read, 1));
    // The two ends lie in different structures, and a wire cannot cross the border of a macro.
    EXPECT_FALSE(Connect(AddModule(macro.GetInnerStructure(), kConst), 0, read, 1));
    EXPECT_FALSE(AddModule(cell.root, kArrayIn) || macro.GetInnerStructure().CreateBusPickup());
    EXPECT_FALSE(array.GetProperties().Find(SD::kTableProperty).SetArray({}));

    int32_t pins = 0, depth = 0;
    while (pins < 100 && AddModule(cell.root, kIn)) ++pins;
    // Each round adds a macro inside the last one. A refused macro has no inner structure, which
    // ends the loop, so depth counts the levels that were accepted.
    for (SDI::Structure inner = cell.root; depth < 100 && (inner = AddModule(inner, kMacro).GetInnerStructure());)
        ++depth;
    EXPECT_EQ(pins, 40);
    EXPECT_EQ(depth, 64);

    // The lock is set directly on the data; from then on both the contents and the macro's own
    // name refuse changes.
    macro.GetInnerStructure().Get()->mIsLocked = true;
    EXPECT_FALSE(AddModule(macro.GetInnerStructure(), kAdd) ||
                 macro.GetProperties().FindNameProperty().SetString("Mine"));
}

TEST(CoreStructureThreads, PropertiesAndMenusDependOnThePlace) {
    LoneCell audio, event(false);
    const auto names = [](const SDI::Module& module) {
        std::string text;
        for (const SDI::Property& property : module.GetProperties().GetProperties()) text += property.GetName() + ";";
        return text;
    };
    const SDI::Structure inner = AddModule(audio.root, kMacro).GetInnerStructure();
    EXPECT_EQ(names(AddModule(audio.root, kIn)), "Name;Info;Signal Mode;");
    EXPECT_EQ(names(AddModule(event.root, kIn)), "Name;Info;");
    EXPECT_EQ(names(AddModule(inner, kIn)), "Name;Info;Signal Type;FP Precision;");
    // A name of 50 characters is cut to 23 and not refused.
    EXPECT_EQ(AddModule(inner, kOut, std::string(50, 'x')).GetName().size(), 23u);

    const SDI::Module constant = AddModule(inner, kConst);
    // The order matters: the value is entered while the constant is still a float, and the change
    // to integer then has to fit -1e20 into the range, which gives the lowest 32-bit number.
    SetNumber(constant, SD::kValueProperty, -1e20);
    SetNumber(constant, SD::kSignalTypeProperty, 1);
    EXPECT_EQ(constant.GetProperties().Find(SD::kValueProperty).GetValueType(), SD::kIntegerValue);
    EXPECT_EQ(constant.GetShortText(), "-2147483648");

    std::string menu;
    // Each entry adds its name and the number of entries below it, so "Const0" is a module to
    // choose directly and "Bit6" a submenu of six.
    for (const auto& entry : SD::AvailableModuleTypesOwner(inner).GetNode(SD::kOrdinary))
        menu += entry.name + std::to_string(entry.entries.size());
    EXPECT_EQ(menu, "Const0Arithmetic12Bit6Flow4Memory5Macro0");
    EXPECT_EQ(SD::AvailableModuleTypesOwner(audio.root).GetNode(SD::kInputPin).size(), 1u);
    EXPECT_EQ(SD::AvailableModuleTypesOwner(inner).GetNode(SD::kInputPin).size(), 2u);
}

TEST(CoreStructureThreads, ATableIsSharedUntilItIsWritten) {
    LoneCell cell;
    const SDI::Property property = AddModule(cell.root, kArray).GetProperties().Find(SD::kTableProperty);
    SD::ArrayValue copy = property.GetArray();
    // Equal data pointers show that getting the array twice copies no elements.
    EXPECT_EQ(copy.GetData(), property.GetArray().GetData());
    float value = 3;
    copy.WriteElement(1023, &value, 4);
    copy.WriteElement(1024, &value, 4);
    // The variable still holds 3, so reading 0 proves both that the read took place and that the
    // write to the copy did not reach the property.
    property.GetArray().ReadElement(1023, &value, 4);
    EXPECT_EQ(value, 0);
    cell.Do([&] { property.SetArray(copy); });
    property.GetArray().ReadElement(1023, &value, 4);
    EXPECT_EQ(value, 3);
}

TEST(CoreStructureThreads, OnlyWhatChangesTheSoundIsCompiled) {
    LoneCell cell;
    SDI::Module constant, out;
    cell.Do([&] { Connect(constant = AddModule(cell.root, kConst), 0, out = AddModule(cell.root, kOut), 0); });
    cell.Do([&] { constant.SetPosition({8, 8}); });  // cancels the job, so it must ask again
    Listener listener;
    listener.Listen(cell.instrument);
    cell.Compile();
    EXPECT_THAT(listener.Take(), ElementsAre(SDI::kCompiled));

    // The position, the way through a bus and the name all leave the sound as it was, so no
    // compile may be requested; only the new name of the output is reported.
    cell.Do([&] {
        constant.SetPosition({16, 8});
        const SDI::Module bus = cell.root.CreateQuickBus("Detour", SD::kFloatSignal);
        Connect(constant, 0, bus, 0), Connect(bus, 0, out, 0);
        out.GetProperties().FindNameProperty().SetString("Left");
    });
    cell.Compile();
    EXPECT_THAT(listener.Take(), ElementsAre(SDI::kOutputRenamed));

    // The change and its undo each request a compile, yet one Compile answers both. It still
    // reports a result, although the value is back where it was.
    cell.Do([&] { SetNumber(constant, SD::kValueProperty, 2); });
    cell.history.Undo();
    cell.Compile();
    EXPECT_THAT(listener.Take(), ElementsAre(SDI::kCompileRequested, SDI::kCompileRequested, SDI::kCompiled));
}

TEST(CoreStructureThreads, ALoopThroughASolidMacroIsMarkedOutsideOfIt) {
    LoneCell cell;
    SDI::Module macro, add, negate;
    cell.Do([&] {
        macro = AddModule(cell.root, kMacro);
        const SDI::Structure inner = macro.GetInnerStructure();
        Connect(AddModule(inner, kIn), 0, add = AddModule(inner, kAdd), 0);
        Connect(AddModule(inner, kIn), 0, add, 1);
        Connect(add, 0, negate = AddModule(inner, kNegate), 0);
        Connect(negate, 0, AddModule(inner, kOut), 0);
        // The macro's output feeds its own first input, so the loop runs through the inner add and
        // negate. The second input comes from outside the loop.
        Connect(macro, 0, macro, 0), Connect(AddModule(cell.root, kIn), 0, macro, 1),
            Connect(macro, 0, AddModule(cell.root, kOut), 0);
        // A solid macro counts as one unit, so the mark belongs on its outer pin and not on a wire
        // inside.
        SetNumber(macro, SD::kSolidProperty, 1);
    });
    Listener listener;
    listener.Listen(macro);
    cell.Compile();
    EXPECT_THAT(listener.Take(), ElementsAre(SDI::kCompileMarksChanged));
    EXPECT_EQ(macro.GetInputPin(0).GetCompileMarks(), SDI::InputPin::kClosesLoop);
    // The sum is 0 when neither pin has a mark: the second input is not part of the loop, and the
    // inner pin is hidden by the solid macro.
    EXPECT_EQ(macro.GetInputPin(1).GetCompileMarks() + negate.GetInputPin(0).GetCompileMarks(), 0);

    // With the wire gone the next compile has to take the old mark away, and must not move it to
    // the inside.
    cell.Do([&] { macro.GetInputPin(0).GetConnection().Remove(); });
    cell.Compile();
    EXPECT_EQ(macro.GetInputPin(0).GetCompileMarks() + add.GetInputPin(0).GetCompileMarks(), 0);
}

TEST(CoreStructureThreads, PinsDissolveUnlessTheyConvertAndARingOfThemCarriesNothing) {
    LoneCell cell;
    cell.history.BeginTransaction();
    const SDI::Module macro = AddModule(cell.root, kMacro), in = AddModule(cell.root, kIn),
                      out = AddModule(cell.root, kOut);
    const SDI::Module innerIn = AddModule(macro.GetInnerStructure(), kIn);
    Connect(innerIn, 0, AddModule(macro.GetInnerStructure(), kOut), 0);
    Connect(in, 0, macro, 0), Connect(macro, 0, out, 0);
    // Walks upstream from the cell's output, which is expected as entry 1 of the flat list, along
    // each first input until one is unconnected. The signals are therefore listed from the output
    // back to the source.
    const auto wayToOutput = [&] {
        const SEC::FlatList list = SD::Flatten(*cell.instrument.Get());
        std::vector<SEC::Signal> way;
        for (SEC::Source s = list.entries[1].inputs[0]; s.IsConnected(); s = list.entries[s.entry].inputs[0])
            way.push_back(list.entries[s.entry].signal);
        return way;
    };
    // One entry is left on the way, the cell's input; the macro and both of its pins have
    // dissolved.
    EXPECT_THAT(wayToOutput(), ElementsAre(SEC::Signal::kFloat));
    SetNumber(innerIn, SD::kSignalTypeProperty, 1);
    // Read backwards, the float input is turned into an integer by the inner pin and into a float
    // again after it, so two conversions join the way.
    EXPECT_THAT(wayToOutput(), ElementsAre(SEC::Signal::kFloat, SEC::Signal::kInt, SEC::Signal::kFloat));
    // This wire takes the place of the one from the cell's input. What is left is a ring of pins
    // with no source, and the walk has to find nothing instead of going round forever.
    Connect(macro, 0, macro, 0);
    EXPECT_THAT(wayToOutput(), ElementsAre());
}

}  // namespace StructureTests
