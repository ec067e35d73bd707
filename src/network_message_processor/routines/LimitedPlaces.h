// Places for work that anybody can ask for, and that takes a thread or much memory each. When all are taken,
// the next wait in line. Only a client that has such work under way already is turned away then: it
// could ask for any number.
//
//     std::unique_ptr<Place> place = places->ask(connection);
//     if (!place)
//         return refuse();
//     connect(place.get(), &Place::given, this, &Delivery::begin);
#pragma once

#include <QObject>
#include <QPointer>

#include <memory>

class Place;

class LimitedPlaces
{
public:
    explicit LimitedPlaces(int count);

    // Nullptr if he is turned away. Once the requester has gone, he gets no place any more. Without a
    // requester nobody is turned away.
    [[nodiscard]] std::unique_ptr<Place> ask(const QObject* requester);

private:
    friend class Place;

    struct Line
    {
        void giveFreePlaces();

        int m_freeCount;
        QList<Place*> m_places; // in the order in which they were asked for
    };

    const std::shared_ptr<Line> m_line; // the places may outlive this object
};

// A place, or the wait for one. Its destruction gives it to the next in line.
class Place : public QObject
{
    Q_OBJECT

public:
    ~Place() override;

    bool isGiven() const { return m_isGiven; }

signals:
    // Once, and later than the construction, also if there was a free one.
    void given();

private:
    friend class LimitedPlaces;

    Place(const std::shared_ptr<LimitedPlaces::Line>& line, const QObject* requester);

    const std::shared_ptr<LimitedPlaces::Line> m_line;
    const QPointer<const QObject> m_requester;
    const bool m_hasRequester;
    bool m_isGiven = false;
};
