#pragma once
// The bar of a day from 4:00 to 20:00: night, shade and sun.

#include "main/lights/suncourse.h"

#include <QWidget>

class SunGraph : public QWidget
{
public:
    static constexpr int FirstHour = 4, LastHour = 20;
    SunGraph() { setMinimumSize(240, 38); }
    /// An empty one is a grey bar.
    void setCourse(SunCourse course);

protected:
    void paintEvent(QPaintEvent *) override;

private:
    SunCourse m_course;
};
