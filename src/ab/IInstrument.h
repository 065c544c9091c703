#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace ZA::AB {

// What a host that embeds an instrument sees of it: names, programs and parameters. Values run from 0 to 1. GUI thread.
class IInstrument {
public:
    // Hears of changes, on the thread that makes them. The program that stands alone has none.
    class Host {
    public:
        virtual ~Host() = default;
        virtual void OnProgramsChanged() = 0;
        virtual void OnParameterValueChanged(int32_t number, float value) = 0;
        virtual void OnProgramChanged() = 0;
        virtual void OnParametersChanged() = 0;
    };
    struct PinProperties {
        enum Flag : int32_t { kActive = 1, kStereo = 2 };
        int32_t maxNameLength = 0;
        std::string name;
        int32_t flags = 0;
    };
    struct ParameterProperties {
        int32_t maxNameLength = 0;  // 0: no name wanted
        std::string name, label;
        bool isEnabled = true;
        bool isPerChannel = false;  // it exists once for each channel
        int32_t group = 0;          // negative: none
        int32_t index = 0;          // inside the group
        float minimum = 0, maximum = 1, value = 0.5f;
    };

    virtual ~IInstrument() = default;

    void SetHost(Host* host) { mpHost = host; }            // while audio is suspended
    virtual int32_t CanDo(const std::string& capability);  // 1 yes, -1 no, 0 unknown
    virtual void GetInputPinName(int32_t pin, PinProperties& properties);
    virtual void GetOutputPinName(int32_t pin, PinProperties& properties);
    virtual int32_t GetNumChannels() { return 1; }
    virtual std::string GetChannelName(int32_t channel);

    // Program -1 is the current one. A size counts the zero that ends a text.
    virtual int32_t GetNumPrograms() { return 128; }
    virtual int32_t GetProgram(int32_t channel) = 0;
    virtual int32_t SetProgram(int32_t channel, int32_t program) = 0;
    virtual std::string GetProgramName(int32_t channel, int32_t program, int32_t size) = 0;
    virtual void SetProgramName(int32_t channel, int32_t program, const std::string& name) = 0;

    virtual int32_t GetNumParameters(int32_t channel) { return channel ? 0 : 1000; }
    virtual bool GetParameterProperties(int32_t number, ParameterProperties& properties);
    virtual bool SetParameterForChannel(int32_t frame, int32_t channel, int32_t number, float value);
    virtual std::string GetParameterValueText(int32_t number, int32_t channel);
    virtual std::string GetParameterDisplay(int32_t number, float value);
    virtual bool ParseParameterText(int32_t number, const std::string& text, float& value);
    virtual float GetParameterValue(int32_t number, int32_t channel) = 0;
    virtual std::string GetParameterName(int32_t number, int32_t maxLength) = 0;
    virtual void SetParameterValue(int32_t number, float value, int32_t channel, int32_t frame) = 0;

    // Between the host's flat numbers and parameters with their channel. Without the table they are the same.
    virtual bool RebuildParameterTable();
    virtual void SplitParameterNumber(int32_t hostNumber, int32_t& parameter, int32_t& channel);
    virtual int32_t JoinParameterNumber(int32_t parameter, int32_t channel);

protected:
    static std::string FormatNumber(const char* format, float number);
    static bool ReadNumber(const std::string& text, float& number);

    Host* mpHost = nullptr;
    bool mUsesParameterTable = false;

private:
    struct Place {
        size_t group;
        int32_t firstKey, count;
    };
    Place GetPlace(int32_t parameter);

    std::vector<std::map<int32_t, int32_t>> mGroups;  // host numbers by key
    std::vector<int32_t> mHostTable;                  // parameter x channels + channel
};

}  // namespace ZA::AB
