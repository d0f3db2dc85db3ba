import { expect, test } from 'vitest'
import { heldWords, startsIn } from './best-breaks'

/** Thousandths of the size that the letters of Helvetica take; all others take 556. */
const letters: Record<number, string> = {
  222: 'ijl’',
  278: ' .,:;!/|ftI',
  333: '()-r',
  500: 'cksvxyz',
  611: 'FTZ',
  667: 'ABEKPSVXY',
  722: 'CDHNRUw',
  778: 'GOQ',
  833: 'mM',
  944: 'W',
}

const widthOf = (words: string) =>
  [...words.normalize('NFD').replace(/\p{M}/gu, '')]
    .map(letter => Number(Object.entries(letters).find(([, alike]) => alike.includes(letter))?.[0] ?? 556) / 1000)
    .reduce((sum, width) => sum + width, 0)

/** The lines in a place so many times as wide as the letters are high. */
function linesOf(text: string, room: number, isEven = false): string {
  const words = text.split(/ |(?<=\p{L}-)(?=\p{L})/u)
  const spaces = words.map((_, i) => (words[i - 1]?.endsWith('-') ? 0 : widthOf(' ')))
  const look = { isEven, isFirm: isEven, isHeading: isEven, hasFirmHyphens: true }
  const measured = { words, widths: words.map(widthOf), spaces, room, ...look }
  const starts = startsIn(measured, heldWords(measured))
  const lines = words.map((word, i) => (starts.includes(i) ? `/ ${word}` : word)).join(' ')
  return lines.replace(/(?<=\p{L}-) (?=\p{L})/gu, '')
}

test.each([
  // As they come, where nothing is wrong with that.
  [8, 'Vorführpumpen / an die / Stützpunkte'],
  [7, 'Start HX 40 / und HX 65'],
  [5, 'Add two / clinics'],
  [13, 'Ab 2027 gelten strengere / Wirkungsgrade.'],
  // Numbers in words stay with what they count.
  [11, 'Train office staff, / half a day'],
  // No short word alone at the end.
  [13, 'Mentors were willing / to give time'],
  [11, 'Kunden zahlen heute / für Strom mehr als / für die Pumpe.'],
  // A shortened word is no end of a sentence.
  [12.5, 'mokyklos per ketverius / metus: 2022 m. rinkinį / turėjo 8, o 2026 m. – jau 46'],
  // No number without what it counts.
  [11.5, 'from employer within / 7 days'],
  [11, 'by phone, about / 90 minutes'],
  [13, 'Beim Vorgänger H4 dauert / der Dichtungswechsel / 3 Stunden. Das nervt alle.'],
  [20, 'entrées après 19 h entre le 6 octobre / et le 19 décembre 2025, soit 212 par soir / en moyenne'],
  [9, 'arrivent du mur / à la séance 4, / contre 22 % avant'],
  [10.9, 'Et qui va payer / le reste ? La ville.'],
  // A unit may end a line, and no label is parted from its noun.
  [15.4, 'A room of at least 65 m² / with a sink'],
  // No time without that until which it lasts.
  [16, 'Open 8:15 to 9:00 / and 15:00 to 16:00'],
  // Nor a number without the one up to which it goes.
  [8.6, 'De 186 a 439 / pacientes por / trimestre, con / crecimiento en'],
  // No line begins with the few letters after a hyphen.
  [10.3, 'Put it in the back-up / fridge within / five minutes'],
  // Nor does one end in a small word after a pause.
  [11.5, 'Une journée, / par un plombier'],
  // Lines of a longer text are full.
  [13, 'Two of three delays come / from copying a case by / hand from one database to / the next.'],
  // Nor does a line of running text end early for an article, or a longer one for a number.
  [11, 'Leurs racines tiennent / la berge dès la / deuxième crue.'],
  [11, 'Welcome. In 20 / minutes: the pump, / what nurses told us, / how it compares, what / it saves.'],
  // No line ends in a word of one letter.
  [13, 'Zapraszamy do współpracy / w nowym roku z nami / i z partnerami'],
])('a text %s times as wide as its letters breaks so: %s', (room, lines) => {
  expect(linesOf(lines.replaceAll('/ ', ''), room)).toBe(lines)
})

test('where another program has wider letters, no short word is alone on the last line', () => {
  const words = 'Who can join and who can’t'.split(' ')
  const measured = { words, widths: words.map(widthOf), spaces: words.map(() => widthOf(' ')), room: 12.6 }
  const held = heldWords(measured)
  expect(startsIn(measured, held)).toEqual([])
  expect(startsIn(measured, held, 0.9 * measured.room)).toEqual([4])
})

test('in running text, no more than a few letters are held to a word', () => {
  const words =
    'Im Schnitt 31 Minuten weniger je Schicht, und am meisten gewinnt, wer nichts mehr doppelt erfasst'.split(' ')
  const measured = { words, widths: words.map(widthOf), spaces: words.map(() => widthOf(' ')) }
  for (const room of [9, 10, 11, 12, 13, 14, 16, 18]) {
    for (const isEven of [false, true]) {
      const held = heldWords({ ...measured, room, isEven })
      expect([room, words.filter((_, i) => held.has(i) && held.has(i + 1) && held.has(i + 2))]).toEqual([room, []])
    }
  }
})

test('a few centred words that have even lines by themselves are left as they are', () => {
  const words = 'homes lost power in the five named storms of 2026'.split(' ')
  const measured = { words, widths: words.map(widthOf), spaces: words.map(() => widthOf(' ')), room: 14.5 }
  const held = heldWords({ ...measured, isEven: true, isFirm: true })
  expect([...held].map(i => words[i])).toEqual(['2026'])
})

test('the lines of a heading are about as long as each other', () => {
  expect(linesOf('Three checks before anyone joins', 7, true)).toBe('Three checks / before anyone / joins')
  const grown = 'De 186 a 439 / pacientes por / trimestre, con / crecimiento en / los tres hospitales'
  expect(linesOf(grown.replaceAll(' /', ''), 9.2, true)).toBe(grown)
  const heading = 'Our nearest branch is two buses away for every fourth member'
  expect(linesOf(heading, 20, true)).toBe('Our nearest branch is two buses / away for every fourth member')
  const dated = 'Les chiffres du premier semestre 2026 dépassent toutes nos prévisions'
  expect(linesOf(dated, 20, true)).toBe('Les chiffres du premier semestre 2026 / dépassent toutes nos prévisions')
  expect(linesOf('Der Ausschuss stimmt Variante B zu und gibt Mittel für die Planung frei.', 26, true)).toBe(
    'Der Ausschuss stimmt Variante B / zu und gibt Mittel für die Planung frei.',
  )
  expect(linesOf('for the move, €0.5m saved each year after it', 10, true)).toBe(
    'for the move, / €0.5m saved / each year after it',
  )
  expect(linesOf('Our plan for two schools', 8, true)).toBe('Our plan / for two schools')
  expect(linesOf('Opening phase 2 at your clinic', 12, true)).toBe('Opening phase 2 / at your clinic')
  expect(linesOf('La bibliothèque ouverte jusqu’à minuit', 12, true)).toBe('La bibliothèque / ouverte jusqu’à minuit')
})

test('a heading breaks at a hyphen only where nothing else keeps its size', () => {
  expect(linesOf('Prenez rendez-vous ce soir', 9.6, true)).toBe('Prenez rendez-vous / ce soir')
  expect(linesOf('Neuer Wochenend-Fahrplan', 10.6, true)).toBe('Neuer / Wochenend-Fahrplan')
  expect(linesOf('Neuer Wochenend-Fahrplan', 9, true)).toBe('Neuer Wochenend- / Fahrplan')
})

test('a word with a hyphen stays whole where its second half would leave one word alone', () => {
  const words = ['19', 'missed', 'by', 'the', 'heel-', 'prick', 'test']
  const spaces = words.map(word => (word === 'prick' ? 0 : widthOf(' ')))
  const measured = {
    words,
    spaces,
    widths: words.map(widthOf),
    room: 12.5,
    isEven: true,
    isFirm: true,
    hasFirmHyphens: true,
  }
  expect(startsIn(measured, heldWords(measured))).toEqual([3])
})
