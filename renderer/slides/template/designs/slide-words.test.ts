/*
 * Checks how words put into an old shape take over the looks of the lines they replace. Most cases
 * build a shape from raw paragraphs with `line` and `shapeWith`, replace its text through
 * `written`, and read one attribute of each new paragraph with `looksOf`. Old lines mostly differ
 * in size or weight, so an expected list tells which old line a new one was matched with. Some
 * cases ask readers such as `headedLines` or `unitBeside` directly.
 */
import { expect, test } from 'vitest'
import { prefixes, shape } from '../../../../shared/office/template.fixture'
import type { TextElement, TextRun } from '../../../../shared/slides/elements'
import { children, descendants, rootOf } from '../nodes'
import { partUnlikeLines } from './broken-lines'
import { headedLines, stressedLine } from './headed-lines'
import { withWords } from './new-words'
import { unitBeside } from './slide-words'

/**
 * `look` goes as it is into the tag of the run's properties, and neither it nor the text is
 * escaped. Tests cut this markup at `</a:p>`, `<a:p>` and the closed `<a:rPr/>` to add runs,
 * breaks and gaps, so in another form those replacements would silently do nothing.
 */
const line = (text: string, look: string) => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`

function shapeWith(old: string[]): Element {
  const body = `<p:txBody><a:bodyPr/>${old.join('')}</p:txBody>`
  const node = children(rootOf(`<p:t ${prefixes}>${shape('', body)}</p:t>`))[0]
  if (!node) throw new Error('no shape')
  return node
}

/** How new lines look in place of old ones. */
function written(old: string[], lines: (string | TextRun[])[]): Element[] {
  // A new node for each call, since `withWords` changes the shape it is given; so one list of old
  // lines can serve several calls in a test.
  const node = shapeWith(old)
  // Only the second new line asks for a gap, 24, whatever the old shape had. The tests of gaps
  // below thus also show where it is not written: `Thank you.` is second and gets no `spcBef`.
  const paras = lines.map((said, i) => ({
    runs: typeof said === 'string' ? [{ text: said }] : said,
    before: i === 1 ? 24 : 0,
  }))
  const text = { t: 'text', x: 0, y: 0, w: 9, h: 9, size: 32, line: 40, color: '#000000', paras } as TextElement
  withWords(node, text, 1 / 12700)
  return descendants(node, 'p')
}

/**
 * Only the first run properties of a paragraph count. Where they lack the attribute the result is
 * null, and where a paragraph has no such properties it is undefined.
 */
const looksOf = (paragraphs: Element[], name: string) =>
  paragraphs.map(one => descendants(one, 'rPr')[0]?.getAttribute(name))

test('under a quote, a name keeps the free line before it, and what that person does is not bold as that is', () => {
  // Speech stands at paragraphs 0, 2 and 3, which `speakerUnder` counts as 2 - 0 - 1 = 1 free
  // line. Four paragraphs become three: the empty one is expected to come back as a gap before the
  // name.
  const old = [line('“Owls!”', 'sz="3200"'), '<a:p/>', line('Bo', 'sz="2000" b="1"'), line('Ranger', 'sz="2000" b="0"')]
  const paragraphs = written(old, ['“Bats!”', 'Ann', 'Cook'])
  expect(looksOf(paragraphs, 'b')).toEqual([null, '1', '0'])
  expect(paragraphs.map(one => descendants(one, 'spcBef').length)).toEqual([0, 1, 0])
})

test('beside a stressed name, its office is plain, whatever the old line was', () => {
  const said = [{ text: 'Ann Wren', bold: true }, { text: ', cook' }]
  const [paragraph] = written([line('Bo Finch', 'sz="2000" b="1"'), line('Owl Barn', 'sz="2000"')], [said, 'Bat Cave'])
  expect(paragraph && descendants(paragraph, 'rPr').map(run => run.getAttribute('b'))).toEqual(['1', '0'])
})

test('who speaks looks the same on a cover with and without a line above, and has no look of a title', () => {
  const phone = line('Phone:', 'sz="2400" b="1"').replace('</a:p>', '<a:r><a:rPr b="0"/><a:t> 12</a:t></a:r></a:p>')
  const person = [line('Bo Finch', 'sz="2400" b="1"'), line('Ranger', 'sz="2400" b="0"'), phone]
  const titled = [line('What do they hunt?', 'sz="3200" b="0"'), ...person]
  const ann = ['Ann Wren', 'Cook', 'Phone: 34']
  // The same three lines replace a title with its speaker, then stand under a new title, then
  // replace a speaker alone. For the first of these, `isOther` in `underFigure` holds from index 0
  // on when the first new line is who speaks; by its index alone that line would count as the
  // title.
  const looks = [written(titled, ann), written(titled, ['Why bats?', ...ann]), written(person, ann)]
  expect(looks.map(one => looksOf(one, 'b'))).toEqual([
    ['1', '0', '0'],
    ['0', '1', '0', '0'],
    ['1', '0', '0'],
  ])
  expect(looks.map(one => looksOf(one, 'sz')[0])).toEqual(['2400', '3200', '2400'])
})

test('a name under a small line that tells what to ask that person is no speaker: each line keeps its own look', () => {
  // 1100 is less than 1500, so `speakerUnder` takes the first line for a label and finds no
  // speaker, which lets `eachLineIn` go on to read the lines in order.
  const old = [
    line('Loans', 'sz="1100" b="1"'),
    line('Bo Finch', 'sz="1500" b="1"'),
    line('bo@owls.example', 'sz="1000"'),
  ]
  expect(looksOf(written(old, ['Rooms', 'Ann Wren', 'ann@owls.example']), 'sz')).toEqual(['1100', '1500', '1000'])
})

test('below a name, new lines are as small and as far apart as the old ones that say the same, and addresses look like links', () => {
  const gap = '<a:pPr><a:spcAft><a:spcPts val="1000"/></a:spcAft></a:pPr>'
  const office = line('Ranger', 'sz="1600"').replace('<a:p>', `<a:p>${gap}`)
  const old = [
    line('Bo Finch', 'sz="2000"'),
    office,
    line('0123 456', 'sz="1600"'),
    line('bo@owls.example', 'sz="1600"').replace(/<a:rPr(.*?)\/>/, '<a:rPr$1><a:hlinkClick/></a:rPr>'),
  ]
  const paragraphs = written(old, ['Ann Wren', 'Cook', '0123 789', 'ann@owls.example'])
  expect(looksOf(paragraphs, 'sz')).toEqual(['2000', '1600', '1600', '1600'])
  // The old address has no `u` of its own, only a link, while the new one is to be underlined by
  // an attribute.
  expect(looksOf(paragraphs, 'u')).toEqual([null, null, null, 'sng'])
  expect(paragraphs.map(one => descendants(one, 'spcAft').length)).toEqual([0, 1, 0, 0])
  // A second person has all of it again, and one without an office no gap for that.
  const two = ['Ann Wren', 'Cook', 'ann@owls.example', 'Eve Lark', '0123 789']
  // Five new lines meet four old ones: the second name goes back to 2000 and the number after it
  // to 1600, so lines are matched by what they say and not by their index.
  expect(looksOf(written(old, two), 'sz')).toEqual(['2000', '1600', '1600', '2000', '1600'])
})

test('each line of a card has the look of the old one that says the same, though a name was broken or a line is missing', () => {
  const [first, last] = ['Bartholomew', 'Featherstone'].map(text => line(text, 'sz="2000"'))
  // The name becomes one paragraph with a break, so the old card has three paragraphs but four
  // lines.
  const name = `${first}${last}`.replace('</a:p><a:p>', '<a:br/>')
  const person = [name, line('Ranger', 'sz="1600"'), line('0123 456', 'sz="1800"')]
  const fact = [line('Owls', 'sz="2000"'), line('All year', 'sz="1600"'), line('They hunt by night.', 'sz="1400"')]
  const sizesOf = (old: string[], ...lines: string[]) => looksOf(written(old, lines), 'sz')
  expect(sizesOf(person, 'Ann', 'Wren', 'Cook', '0123 789')).toEqual(['2000', '2000', '1600', '1800'])
  expect(sizesOf(person, 'Ann Wren', 'Cook', 'North Barn', '0123 789')).toEqual(['2000', '1600', '1600', '1800'])
  expect(sizesOf(person, 'Ann Wren', 'Cook')).toEqual(['2000', '1600'])
  expect(sizesOf(person, 'Ann', 'Cook', '0123 789')).toEqual(['2000', '1600', '1800'])
  // By index the second line would get 1600; as a sentence it takes the 1400 of the old sentence.
  expect(sizesOf(fact, 'Bats', 'They sleep in winter.')).toEqual(['2000', '1400'])
  expect(sizesOf(fact, 'Bats', 'Summer', 'They fly.', 'They rest.')).toEqual(['2000', '1600', '1400', '1400'])
})

test('rows that are all alike may be more or fewer, and the lines over and under them keep their looks', () => {
  const rows = ['1 owl', '2 bats', '3 mice'].map(text => line(text, 'sz="1400"'))
  const old = [line('Barn', 'sz="1800" b="1"'), line('08:14', 'sz="1100"'), ...rows, line('All: 6', 'sz="2000"')]
  const sizesOf = (count: number) => {
    const lines = Array.from({ length: count }, (_, i) => `${i} wrens`)
    return looksOf(written(old, ['Mill', '09:20', ...lines, 'All: 9']), 'sz')
  }
  expect(sizesOf(1)).toEqual(['1800', '1100', '1400', '2000'])
  // Six rows stand where three were, so the last line is the ninth and not the sixth, and still
  // has to find the 2000 of the old last one.
  expect(sizesOf(6)).toEqual(['1800', '1100', ...Array(6).fill('1400'), '2000'])
})

test('heads and what stands under them keep their two looks, also where there are more lines than before', () => {
  const [head, text] = ['sz="1600" b="1"', 'sz="2000"']
  const old = [
    line('We look for', head),
    line('A barn with a view.', text),
    line('You get', head),
    line('No mice.', text),
  ]
  const looksIn = (before: string[], lines: string[]) => looksOf(written(before, lines), 'sz')
  const [h, t] = ['1600', '2000']
  expect(looksIn(old, ['By day', 'We sleep.', 'By night', 'We fly.'])).toEqual([h, t, h, t])
  const longer = [
    'We need',
    'A date in May, or one in June.',
    'A yes to bats.',
    'You hear from us',
    'Each Monday, with all that we saw.',
  ]
  expect(looksIn(old, longer)).toEqual([h, t, t, h, t])
  const unit = line('Owls in a barn', 'sz="1200"')
  expect(looksIn([unit, ...old], ['Bats', 'By day', 'We sleep.', 'By night', 'We fly.'])).toEqual(['1200', h, t, h, t])
  expect(looksIn(old, ['All of this is only one long sentence about owls.'])).toEqual([t])
})

test('the line over a cover’s small ones stays large, also where these were one paragraph', () => {
  const small = line('Town Hall', 'sz="1600"').replace(
    '</a:p>',
    '<a:br/><a:r><a:rPr sz="1600"/><a:t>5 May</a:t></a:r></a:p>',
  )
  const said = ['All owls of the town come', 'The old barn', '6 June']
  // Two old paragraphs hold three lines here, as the second has a break, and the roles still have
  // to come out line by line.
  expect(headedLines(shapeWith([line('From Sunday', ''), small]))?.rolesOf(said)).toEqual(['first', 'text', 'text'])
})

test('whom to ask keeps the gap above it under a sentence', () => {
  const old = [line('The door is open.', ''), line('Bo Finch, 0123', 'b="1"'), line('bo@owls.example', '')]
  const gap = '<a:pPr><a:spcBef><a:spcPts val="800"/></a:spcBef></a:pPr>'
  const apart = old.map((one, i) => (i === 1 ? one.replace('<a:p>', `<a:p>${gap}`) : one))
  const gapsIn = (lines: string[]) => written(apart, lines).map(one => descendants(one, 'spcBef').length)
  expect(gapsIn(['Come and see.', 'Ann Wren, 0456', 'ann@owls.example'])).toEqual([0, 1, 0])
  expect(gapsIn(['Come and see.', 'Thank you.'])).toEqual([0, 0])
})

test('words look as most of an old line does, which began with a stressed one', () => {
  const risk = line('Risk:', 'sz="1400" b="1"').replace(
    '</a:p>',
    '<a:r><a:rPr sz="1400"/><a:t> the barn is full</a:t></a:r></a:p>',
  )
  // `usualRun` passes over `Risk:`, a bold lead with a colon, for the plain run of the same 1400
  // behind it. That one has no `b`, hence null.
  expect(looksOf(written([risk], ['Owls come late']), 'b')).toEqual([null])
})

test('lines that begin with a stressed sentence are alike, however long that is', () => {
  const stressed = (sentence: string) =>
    line(sentence, 'b="1"').replace('</a:p>', '<a:r><a:rPr/><a:t> They come late in the year.</a:t></a:r></a:p>')
  const old = ['The barn is full.', 'Owls need a new barn before the first snow.'].map(stressed)
  expect(headedLines(shapeWith(old))).toBeUndefined()
})

test('a title in two colours keeps them on as many lines, and the one bold line of a text is known', () => {
  const inked = (text: string, color: string, look = 'sz="6000"') =>
    line(text, look).replace(
      /<a:rPr(.*?)\/>/,
      `<a:rPr$1><a:solidFill><a:srgbClr val="${color}"/></a:solidFill></a:rPr>`,
    )
  const title = [inked('Owl', 'FFFFFF'), inked('Barn', 'E3A52F')]
  const colorsOf = (lines: string[]) =>
    written(title, lines).map(one => descendants(one, 'srgbClr')[0]?.getAttribute('val'))
  expect([colorsOf(['Bat', 'Tower']), colorsOf(['Bats'])]).toEqual([['FFFFFF', 'E3A52F'], ['FFFFFF']])
  const [plain, whom] = [inked('Come and see', 'FFFFFF', ''), inked('Bo, 0123', 'E3A52F', 'b="1"')]
  const found = [
    [plain, whom, plain],
    [whom, plain, plain],
  ].map(old => !!stressedLine(shapeWith(old)))
  expect(found).toEqual([true, false])
})

test('lines of one paragraph that look unlike are read as several, and an address stays one', () => {
  const broken = (...lines: string[]) => lines.join('').replaceAll('</a:p><a:p>', '<a:br/>')
  const gap = '<a:pPr><a:spcBef><a:spcPts val="900"/></a:spcBef></a:pPr>'
  const node = shapeWith([
    broken(line('Bo Finch', 'b="1"'), line('Ranger', '')).replace('<a:p>', `<a:p>${gap}`),
    broken(line('Mill Lane 4', ''), line('Owlham', '')),
  ])
  partUnlikeLines(node)
  const gaps = descendants(node, 'p').map(one => descendants(one, 'spcPts')[0]?.getAttribute('val'))
  // The first paragraph falls into two: the name keeps the gap of 900, and the line cut from it
  // gets an explicit 0, so the gap does not come twice. The address, whose lines look alike, keeps
  // its one break.
  expect([gaps, descendants(node, 'br').length]).toEqual([['900', '0', undefined], 1])
})

test('a unit that stands small beside its figure is no note behind a sentence', () => {
  const unitIn = (text: string, unit: string) =>
    unitBeside(
      shapeWith([line(text, 'sz="4000"').replace('</a:p>', `<a:r><a:rPr sz="2000"/><a:t>${unit}</a:t></a:r></a:p>`)]),
    )
  // 2000 / 4000 = 0.5 lies under the limit of 0.75. `Owls` does not end in a digit, and ` of 30`
  // has digits of its own, so neither pair is a figure with its unit.
  expect([unitIn('97.8', ' %'), unitIn('Owls', ' (all)'), unitIn('12', ' of 30')]).toEqual([0.5, undefined, undefined])
})
