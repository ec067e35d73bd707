#include "network_message_processor/routines/LimitedPlaces.h"

LimitedPlaces::LimitedPlaces(int count) : m_line(new Line{count, {}}) {}

std::unique_ptr<Place> LimitedPlaces::ask(const QObject* requester)
{
    const auto isHis = [&](const Place* place) { return requester && place->m_requester == requester; };
    if (m_line->m_freeCount == 0 && std::ranges::any_of(m_line->m_places, isHis))
        return nullptr;

    std::unique_ptr<Place> place(new Place(m_line, requester));
    m_line->m_places.append(place.get());
    m_line->giveFreePlaces();
    return place;
}

void LimitedPlaces::Line::giveFreePlaces()
{
    for (Place* place : std::as_const(m_places)) {
        if (m_freeCount == 0)
            return;
        const bool hasLeft = place->m_hasRequester && !place->m_requester;
        if (place->m_isGiven || hasLeft)
            continue;
        place->m_isGiven = true;
        --m_freeCount;
        QMetaObject::invokeMethod(place, &Place::given, Qt::QueuedConnection);
    }
}

Place::Place(const std::shared_ptr<LimitedPlaces::Line>& line, const QObject* requester)
    : m_line(line),
      m_requester(requester),
      m_hasRequester(requester != nullptr)
{
}

Place::~Place()
{
    m_line->m_places.removeOne(this);
    m_line->m_freeCount += m_isGiven;
    m_line->giveFreePlaces();
}
