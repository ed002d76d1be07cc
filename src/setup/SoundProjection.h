// Where the sound of one beam is after a given path: made once for a beam, asked for every echo on it. Lengths in the
// set-up's unit. x: 0 at the wedge's front edge, growing towards the weld. y: 0 on the probe's surface, growing
// downwards.
#pragma once

class SoundProjection {
 public:
    // The beam enters at x = entry. `legs` is the number of passes through the wall that the beam was made for: the
    // last one runs on into root or cap.
    static SoundProjection OnPlate(float degrees, float entry, float thickness, int legs);  // thickness 0: not folded
    static SoundProjection OnPipe(float degrees, float entry, float thickness, float diameter, int legs);

    float X(float path) const;
    float Y(float path) const;

 private:
    int Leg(double path) const;
    double FromLegStart(double path, int leg) const;
    double FromCentre(double path) const;

    double m_sine = 0, m_cosine = 1;
    double m_entry = 0;
    double m_thickness = 0;
    double m_radius = 0;     // 0: a plate
    double m_legLength = 0;  // 0: no reflections
    double m_legArc = 0;     // angle at the pipe's centre
    bool m_reachesBore = true;
    int m_legs = 1;
};
