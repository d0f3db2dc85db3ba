/**
 * Holds the content of a slide deck as plain data, in German, with this line of text at the foot
 * of every slide but the title. A slide with the layout "design" names a page and fills its places
 * in order, so moving an entry puts it in another place. An entry is a text, a list of points, a
 * chart or a table. Order also carries meaning: on slide 4 each figure comes before its caption,
 * while on slide 6 four years come first and then their four steps, 2027 with "Planung und
 * Antrag". The comparison has columns and a footer field instead.
 */
const foot = 'Hafenkontor GmbH · Landstrom 2030'

/** Eight slides as a model writes them for `company.pptx`: most on pages of that file. */
export const companyDeck = [
  {
    layout: 'design',
    design: 'slide 1',
    title: 'Landstrom für alle Liegeplätze',
    places: ['Vorschlag an den Aufsichtsrat · Hamburg, 3. März 2027'],
  },
  {
    layout: 'design',
    design: 'slide 2',
    title: 'Agenda',
    places: ['1   Ausgangslage\n2   Der Vorschlag\n3   Kosten\n4   Zeitplan', foot],
  },
  {
    layout: 'design',
    design: 'slide 3',
    title: 'Die Nachfrage wächst jedes Jahr',
    places: [
      ['12 Anläufe mit Landstrom im Jahr 2024', '110 sind es schon 2027', 'Ab 2030 verlangt ihn die EU'],
      {
        chart: {
          type: 'bar',
          labels: ['2024', '2025', '2026', '2027'],
          series: [
            {
              name: 'Anläufe',
              values: [12, 31, 64, 110],
            },
          ],
        },
      },
      foot,
    ],
  },
  {
    layout: 'design',
    design: 'slide 4',
    title: 'Das bringt der Ausbau',
    places: ['−78 %', 'Abgase am Kai', '6 Jahre', 'bis zur Amortisation', '22 Mio. €', 'Investition', foot],
  },
  {
    layout: 'design',
    design: 'slide 5',
    title: 'Die Hälfte der Kosten trägt der Bund',
    places: [
      {
        table: {
          header: ['Posten', 'Kosten', 'Förderung'],
          rows: [
            ['Trafos', '9,1 Mio. €', '4,6 Mio. €'],
            ['Kabel und Kai', '8,4 Mio. €', '4,2 Mio. €'],
            ['Steuerung', '4,5 Mio. €', '1,9 Mio. €'],
          ],
        },
      },
      foot,
    ],
  },
  {
    layout: 'design',
    design: 'slide 6',
    title: 'In drei Jahren sind alle Liegeplätze am Netz',
    places: ['2027', '2028', '2029', '2030', 'Planung und Antrag', 'Kai Nord', 'Kai Süd', 'Kreuzfahrt', foot],
  },
  {
    layout: 'comparison',
    title: 'Landstrom oder LNG?',
    columns: [
      {
        heading: 'Landstrom',
        points: ['Keine Abgase am Kai', '40 % Förderung', 'Leise'],
        good: true,
      },
      {
        heading: 'LNG an Bord',
        points: ['Weniger Ruß, aber Lärm', 'Keine Förderung', 'Nur neue Schiffe'],
      },
    ],
    footer: foot,
  },
  {
    layout: 'design',
    design: 'slide 7',
    title: 'Vielen Dank!',
    places: ['energie@hafenkontor.example', foot],
  },
]
