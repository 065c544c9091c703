/*
 * Gives WaveformView the buffer and name of the sample shown in the module's map, and adds a
 * sampler's own double click, menu items and commands.
 */
#pragma once

#include "views/samplers/WaveformView.h"

// The sample that a sampler or a Lookup plays.
class SamplerView : public WaveformView {
public:
    using WaveformView::WaveformView;

    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

protected:
    const TAudioBuf* GetBuffer() const override;
    std::string GetName() const override;
    void AppendOwnMenuItems(ZA::UIA::HMenu& menu) override;

private:
    const TAudioFileBuf* GetSample() const;
};
