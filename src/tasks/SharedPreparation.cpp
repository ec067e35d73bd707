#include "tasks/SharedPreparation.h"

#include "common/DataLayerException.h"

#include <QDebug>

SharedPreparation::SharedPreparation(LongWorkScheduler* scheduler, PreparePart preparePart)
    : m_scheduler(scheduler),
      m_preparePart(std::move(preparePart))
{
}

LongWork<> SharedPreparation::wait()
{
    while (!m_waiting.isEmpty() || !m_preparePart()) {
        auto isPrepared = answerOf<bool>([this](const auto& receive) {
            m_waiting.append(receive);
            if (m_waiting.size() == 1)
                m_scheduler->start(prepare(), {.m_pace = LongWorkRun::Pace::Reading});
        });
        if (!co_await isPrepared)
            throw DataLayerException("SharedPreparation::wait", "What was waited for has failed");
    }
}

LongWork<> SharedPreparation::prepare()
{
    bool isReady = false;
    try {
        while (!m_preparePart()) {
            try {
                co_await nextTurn();
            } catch (const WritesLost&) {
                // Others have failed to write. What was prepared from that is made anew by the next part.
            }
        }
        isReady = true;
    } catch (const DataLayerException& exception) {
        qCritical().noquote() << exception.toString();
    }
    for (const auto& receive : std::exchange(m_waiting, {}))
        receive(isReady);
}
