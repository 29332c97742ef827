// Makes the levels of detail of an `ARasterImage`, each by halving the one before.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Ownership/ThreadSafe.h"
#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"

class MFCView; // the application's

namespace Pictor {
class Image;
}

using ImageLevels = ThreadSafe<OwnerArr<Pictor::Image>>;

// Decides whether a worker may refine the levels: the key "ParallelImageLODCreation" of the performance
// settings.
class ImageLODMonitor final : public ThreadMonitor {
public:
    ImageLODMonitor() : ThreadMonitor(u"ImageLODMonitor") {}

protected:
    bool getPerformanceOptimizationsSetting(AString* setting) const override;
};

ImageLODMonitor& getImageLODMonitor();

// Fills every entry of the levels; each is replaced under their lock once it is complete. If one cannot be
// made, the array ends at the first entry that is missing.
class TaskCreateImageLOD final : public Task {
public:
    // A `parallel` task runs twice: on the calling thread it picks the nearest pixels, and on a worker it
    // resamples and then raises a ViewRedrawEvent. Any other resamples at once.
    TaskCreateImageLOD(const Pictor::Image& image, ImageLevels& levels, MFCView* view, bool parallel)
        : m_image(image), m_levels(levels), m_view(view), m_parallel(parallel) {}
    ~TaskCreateImageLOD() override { awaitResults(); }

    unsigned produceResults() override;
    CostAccumulator& getCostAccumulator() const override;

private:
    bool makeLevels();

    const Pictor::Image& m_image;
    ImageLevels& m_levels;
    MFCView* const m_view;
    const bool m_parallel;
};

class ImageLODLoader {
public:
    // The image and the levels must outlive the loader, whose destructor waits for its worker.
    ImageLODLoader(const Owner<Pictor::Image>& image, ImageLevels& levels, MFCView* view, bool parallel)
        : m_image(image), m_levels(levels), m_view(view), m_parallel(parallel) {}

    // All levels exist when it returns. Do not hold their lock during these two calls: the worker needs it.
    void load();
    // Call it before the image is replaced.
    void awaitResults() { m_secondPass.destroy(); }

private:
    const Owner<Pictor::Image>& m_image;
    ImageLevels& m_levels;
    MFCView* const m_view;
    const bool m_parallel;
    Owner<TaskRunHandle<TaskCreateImageLOD>> m_secondPass;
};
