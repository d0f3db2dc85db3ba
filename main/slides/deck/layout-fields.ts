/*
 * Turns loosely written slide fields into the contents that each layout holds. A reader looks for
 * a value under several accepted names, sets limits of length and count, and hands on what it
 * found even if that is too little; tellLacks then reports what is missing. Lists of records go
 * through entries, which evens out plain texts and records before the reader sees them. The design
 * reader comes back to this same table, both for layouts that stand in its places and for a
 * drawing over the page. Faults go to the place that is handed down, narrowed with at() to the
 * part concerned.
 */
import { fieldsOf, isRecord, oneOf } from '../../../shared/basics/values'
import { type LayoutFields, type PlacedLayout, placedLayouts, type SlideLayout } from '../../../shared/slides/deck'
import { normalizeCanvasElement } from './canvas-element'
import { normalizeChart, normalizeColumnContent, normalizeFigureContent, normalizeTable } from './content'
import { checkHtmlMedia } from './deck-media'
import { normalizeDesign } from './design'
import {
  bodyNames,
  bulletList,
  cardLine,
  codeText,
  compact,
  type Fields,
  integerIn,
  listOf,
  present,
  textField,
  textList,
  textOf,
} from './fields'
import { layoutNamed, tellLacks } from './layout-needs'
import type { Place } from './place'

/** Reads what a layout holds. Whether that is enough for a slide is asked afterwards. */
type Reader<Layout extends SlideLayout> = (slide: Fields, place: Place) => Partial<LayoutFields[Layout]> | null

const mostElements = 100

/**
 * The mapped type asks for a reader for every SlideLayout, so a new layout without one does not
 * compile.
 */
export const layoutReaders: { [Layout in SlideLayout]: Reader<Layout> } = {
  title: slide => ({
    subtitle: textField(slide.subtitle, 400),
    authors: namesOf(present(slide, 'authors', 'author', 'speaker', 'speakers', 'presenter'), 400),
    affiliation: textOf(slide, 400, 'affiliation', 'institution', 'organization', 'organisation', 'company', 'role'),
    venue: textOf(slide, 200, 'venue', 'event', 'location', 'place'),
    date: textField(slide.date, 80),
  }),
  agenda(slide, place) {
    const written = listOf(present(slide, 'items', 'bullets', 'sections'))
    // A record gives its title; one without a title stays as it is and is left to textList.
    const names = written.map(item => (isRecord(item) ? textOf(item, 300, 'title', 'label', 'name') : '') || item)
    const items = place.first(withoutNumbers(textList(names)), 10)
    // The count starts at 1 and ends at the items that were kept: of twelve written ones ten
    // remain, and 11 is out of range.
    return { items, current: integerIn(slide.current, 1, items.length) }
  },
  section: slide => ({
    subtitle: textOf(slide, 300, 'subtitle', 'text', 'description'),
    number: textField(slide.number, 6),
  }),
  bullets: (slide, place) => ({
    ...normalizeFigureContent(slide, place),
    bullets: bulletList(present(slide, 'bullets', 'points', 'items', 'content', 'body', 'text')),
  }),
  statement: slide => ({
    statement: textOf(slide, 600, 'statement', 'text', 'message'),
    source: textField(slide.source, 300),
  }),
  // The caption and the bullets stand after the spread, so they replace fields of the same name
  // from the figure content.
  figure: (slide, place) => ({
    ...normalizeFigureContent(slide, place),
    caption: captionOf(slide),
    bullets: place.first(bulletList(present(slide, 'bullets', 'points', 'items', 'text')), 6),
  }),
  'two-column': (slide, place) => ({
    left: normalizeColumnContent(slide.left, place.at('left')),
    right: normalizeColumnContent(slide.right, place.at('right')),
    leftTitle: columnTitle(slide, 'left'),
    rightTitle: columnTitle(slide, 'right'),
  }),
  // A number in the slide's highlight counts columns from 0, unlike the agenda's current: 1 marks
  // the second column. It is compared before empty columns are filtered out, so it means the
  // column as written. A column without heading and points is dropped.
  comparison: (slide, place) => ({
    columns: entries(place, present(slide, 'columns', 'options'), 3, null, (column, i) => ({
      heading: textOf(column, 120, 'heading', 'title', 'name'),
      points: place.first(textList(present(column, 'points', 'bullets', 'items', 'text', ...bodyNames)), 8),
      good: column.good === true || column.highlight === true || slide.highlight === i || undefined,
    })).filter(({ heading, points }) => heading || points.length > 0),
  }),
  table(slide, place) {
    const { table, highlight, size } = slide
    // Highlight and size may stand beside the table instead of in it. Spread last, the table's own
    // values win over those of the slide.
    const own = isRecord(table) ? { highlight, size, ...table } : table
    // Rows on the slide itself come first: then the slide is read as the table. Otherwise the
    // table field is, if it is an object, a list or a text.
    const apart = !present(slide, 'rows') && table && (typeof table === 'object' || typeof table === 'string')
    return { ...normalizeTable(apart ? own : slide, place), caption: captionOf(slide) || captionOf(fieldsOf(table)) }
  },
  metrics: (slide, place) => ({
    metrics: entries(place, present(slide, 'metrics', 'numbers', 'items'), 4, null, metric => ({
      value: withUnit(textOf(metric, 24, 'value', 'number'), textField(metric.unit, 12)),
      label: textOf(metric, 120, 'label', 'name', 'title'),
      note: textOf(metric, 160, 'note', ...bodyNames, 'change', 'trend'),
    })).filter(({ value }) => value),
    caption: captionOf(slide),
  }),
  equation: (slide, place) => ({
    equation: textOf(slide, 3000, 'equation', 'latex', 'formula'),
    where: entries(place, symbolsOf(present(slide, 'where', 'symbols')), 8, null, entry => ({
      symbol: textOf(entry, 200, 'symbol', 'sym'),
      meaning: textOf(entry, 300, 'meaning', 'desc', 'description'),
    })).filter(({ symbol }) => symbol),
    caption: captionOf(slide),
  }),
  chart(slide, place) {
    const chart = normalizeChart(slide.chart || slide, place)
    // Without a readable chart nothing is returned, so a takeaway or a caption alone does not pass
    // for a chart.
    return (
      chart && {
        chart,
        takeaway: textOf(slide, 300, 'takeaway', 'kicker', 'text'),
        caption: captionOf(slide) || captionOf(fieldsOf(slide.chart)),
      }
    )
  },
  timeline: (slide, place) => stepsOf(slide, place, 7, withDateFirst),
  pipeline: (slide, place) => stepsOf(slide, place, 8),
  // The number in a card's place is its position as written, counted from 1, because cards without
  // a title are only filtered out afterwards. A fault about "card 3" thus points to the third one
  // written.
  cards: (slide, place) => ({
    cards: entries(place, present(slide, 'cards', 'items'), 6, 'title', (card, i) => ({
      title: textOf(card, 120, 'title', 'heading', 'name'),
      text: textOf(card, 400, 'text', ...bodyNames, 'points', 'bullets', 'items'),
      // An empty one asks for no number.
      tag: textOf(card, 80, 'tag', 'value', 'label', 'number') || (typeof card.tag === 'string' ? ' ' : ''),
      image: place.at(`card ${i + 1}`).picture(card.image),
    })).filter(({ title }) => title),
  }),
  framework: (slide, place) => ({
    goal: textOf(slide, 300, 'goal', 'question', 'aim', 'top'),
    goalLabel: textOf(slide, 40, 'goalLabel', 'goal_label', 'label'),
    parts: entries(place, present(slide, 'parts', 'columns', 'contents'), 4, 'title', part => ({
      title: textOf(part, 120, 'title', 'heading', 'name'),
      items: place.first(textList(present(part, 'items', 'points', 'bullets', 'text', ...bodyNames)), 8),
    })).filter(({ title }) => title),
    base: textOf(slide, 300, 'base', 'foundation', 'bottom'),
    caption: captionOf(slide),
  }),
  profile: (slide, place) => ({
    name: textField(slide.name, 60),
    role: textField(present(slide, 'role', 'position', 'affiliation'), 300),
    photo: place.at('photo').picture(present(slide, 'photo', 'image', 'picture')),
    items: entries(
      place,
      present(slide, 'items', 'path', 'experience', 'timeline', 'bullets', 'bio', 'text'),
      8,
      'text',
      item => ({
        time: textOf(item, 40, 'time', 'date', 'year', 'period'),
        text: textField(cardLine(item), 200),
      }),
    ).filter(({ text }) => text),
    honors: place.first(textList(present(slide, 'honors', 'awards')), 8),
  }),
  papers: (slide, place) => ({
    items: entries(place, present(slide, 'items', 'papers'), 8, 'title', paper => ({
      venue: textOf(paper, 40, 'venue', 'journal', 'conference'),
      year: textField(paper.year, 10),
      title: textField(paper.title, 300),
      authors: namesOf(paper.authors, 300),
      note: textOf(paper, 200, 'note', 'impact', 'highlight'),
    })).filter(({ title }) => title),
    caption: captionOf(slide),
  }),
  // A video wins where both are written, and the picture is then not read at all.
  image: (slide, place) => ({
    text: textOf(slide, 400, 'text', 'subtitle', 'caption'),
    ...(slide.video
      ? { video: place.video(slide.video) }
      : { image: place.picture(present(slide, 'image', 'picture', 'background')) }),
  }),
  // A dash before the author is cut off, and a missing author or role leaves no stray comma.
  quote: slide => ({
    quote: textOf(slide, 600, 'quote', 'text'),
    author: [textOf(slide, 160, 'author', 'source').replace(/^[-–—―]\s*/, ''), textOf(slide, 160, 'role', 'position')]
      .filter(Boolean)
      .join(', '),
  }),
  // Records become lines of text first, so that withoutNumbers can judge all references alike.
  references: (slide, place) => ({
    items: place.first(
      withoutNumbers(textList(listOf(present(slide, 'items', 'references', 'refs')).map(referenceText), 400)),
      30,
    ),
  }),
  end: slide => ({
    title: textField(slide.title, 300),
    subtitle: textOf(slide, 300, 'subtitle', 'text', 'message'),
    contact: ['contact', 'email', 'phone', 'website'].flatMap(name => textField(slide[name], 300) || []).join(' · '),
  }),
  design(slide, place) {
    // placedLayout is handed over as a function, so that a place of the design can hold a whole
    // layout, read by the same readers.
    const page = normalizeDesign(slide, place, placedLayout)
    const over = (['html', 'canvas'] as const).flatMap(layout => {
      const drawing = slide[layout === 'html' ? 'html' : 'elements'] ? layoutReaders[layout](slide, place) : null
      // The needs of html and canvas must be told here: the table of requirements has no entry for
      // a design, so a check of the slide under that name would not find them.
      if (drawing) tellLacks(layout, drawing, place)
      return drawing ?? []
    })
    // The fields of a drawing are laid over those of the page. Without a page the result stays
    // empty, though faults of the drawing have been told by then.
    return page && Object.assign(page, ...over)
  },
  canvas(slide, place) {
    const written = listOf(present(slide, 'elements', 'shapes', 'objects'))
    // Too many elements are a fault, yet the first hundred are still read, so their own faults are
    // told in the same go.
    if (written.length > mostElements) place.fault(`at most ${mostElements} elements (got ${written.length})`)
    const elements = written
      .slice(0, mostElements)
      .flatMap((element, i) => normalizeCanvasElement(element, place.at(`element ${i + 1}`)) ?? [])
    return { elements, footer: footerOf(slide) }
  },
  html(slide, place) {
    const html = codeText(present(slide, 'html', 'content', 'page'))
    checkHtmlMedia(html, place)
    // Nothing but whitespace becomes an empty string; any other page is kept with its outer
    // whitespace.
    return { html: html.trim() && html, footer: footerOf(slide) }
  },
}

/** What is to stand in a place of a design, if it is one of our layouts, and more than a plain chart or the like. */
function placedLayout(written: Fields, place: Place): PlacedLayout | null {
  // A name that is written comes first. Failing that, the fields decide, in the order of
  // impliedLayouts: a record with both cards and steps is read as cards.
  const layout =
    oneOf(placedLayouts, layoutNamed(textField(written.layout, 40))) ??
    impliedLayouts.find(([name]) => written[name])?.[1]
  // A layout listed in plainLayouts counts only with one of its extra fields: a chart with a
  // takeaway is placed as a layout, one without gives null. Layouts that are not listed there
  // always count.
  const isMore = layout && (layout in plainLayouts ? present(written, ...(plainLayouts[layout] ?? [])) : true)
  const own = isMore && layoutReaders[layout](written, place)
  if (!own) return null
  // The layout and the kicker come after the spread, so nothing that was read can replace them.
  const placed = { ...compact(own), layout, kicker: textOf(written, 300, 'kicker') || undefined }
  tellLacks(layout, placed, place)
  return compact(placed) as PlacedLayout // what its type demands has just been asked for
}

const impliedLayouts = [
  ['cards', 'cards'],
  ['metrics', 'metrics'],
  ['steps', 'pipeline'],
] as const

/** What these hold, a place takes by itself, unless there is this, too. */
const plainLayouts: Partial<Record<SlideLayout, string[]>> = {
  agenda: ['current'],
  bullets: ['image', 'video', 'svg', 'mermaid', 'html', 'kicker'],
  figure: ['bullets', 'points'],
  table: ['kicker'],
  equation: ['where', 'symbols'],
  chart: ['takeaway', 'kicker'],
}

/** The first records of a list. An entry that is a plain text is read as a record with only the field `plain`. */
function entries<Entry extends object>(
  place: Place,
  list: unknown,
  count: number,
  plain: string | null,
  read: (entry: Fields, index: number) => Entry,
): Entry[] {
  // With `plain` set to 'title', the text "Speed" is read as { title: 'Speed' }, so callers need
  // only one way to read an entry.
  const recordOf = (entry: unknown) => (plain && !isRecord(entry) ? { [plain]: entry } : fieldsOf(entry))
  // The limit applies before callers filter out incomplete entries, and these use up room: of five
  // metrics the first four are read, and if one of them has no value, three remain.
  return place.first(listOf(list), count).map((entry, i) => compact(read(recordOf(entry), i)))
}

function withUnit(value: string, unit: string): string {
  // Three letters at the start of the unit make it a word.
  const gap = /^[a-z]{3}/i.test(unit) ? ' ' : '' // "5 years", but "8ms"
  // An empty value stays empty, so that a unit alone does not pass for a metric. A value that ends
  // with its unit does not get it twice: "12 %" with "%" is unchanged.
  return value && !value.endsWith(unit) ? value + gap + unit : value
}

/**
 * `read` may rearrange a step before its label and text are taken from it; by default it changes
 * nothing. A step left without a label is dropped, even if it has text.
 */
function stepsOf(slide: Fields, place: Place, count: number, read = (step: Fields) => step) {
  const steps = entries(place, present(slide, 'steps', 'items', 'stages', 'events'), count, 'label', written => {
    const step = read(written)
    return {
      label: textOf(step, 120, 'label', 'title', 'name', 'date', 'time', 'year'),
      text: stepText(step),
    }
  })
  return { steps: steps.filter(({ label }) => label), caption: captionOf(slide) }
}

const stepText = (step: Fields) => textOf(step, 300, 'text', ...bodyNames, 'points', 'items')

/** On a line of time the date is the label, and what happened then begins the words under it. */
function withDateFirst(step: Fields): Fields {
  const date = textOf(step, 120, 'date', 'time', 'year')
  // Asterisks in the event would clash with those put around it below.
  const event = textOf(step, 120, 'label', 'title', 'name', 'event').replaceAll('*', '')
  // With only one of the two there is nothing to move: an event keeps its step as written, and a
  // date alone becomes the label.
  if (!date || !event) return event ? step : { ...step, label: date }
  return {
    label: date,
    text: [`**${event}**`, stepText(step)].filter(Boolean).join('\n'),
  }
}

/** Symbols come as records, as texts such as "x: the input", or as one record of their meanings. */
function symbolsOf(written: unknown): Fields[] {
  // Here the keys are the symbols: { x: 'the input' } gives one entry with symbol x and that
  // meaning.
  if (isRecord(written) && !written.symbol)
    return Object.entries(written).map(([symbol, meaning]) => ({ symbol, meaning }))
  return listOf(written).map(entry => {
    if (isRecord(entry)) return entry
    // A colon or a long dash parts the two anywhere, but an equals sign, a hyphen or a short dash
    // only between spaces. So "x-1: the shift" gives the symbol "x-1". A text without any of these
    // yields no symbol, and the equation reader drops it.
    const [, symbol, meaning] = /^(.+?)\s*(?:[:：—]|\s[=–-]\s)\s*(.+)$/s.exec(textField(entry, 500)) ?? []
    return { symbol, meaning }
  })
}

function referenceText(entry: unknown): unknown {
  if (!isRecord(entry) || entry.text) return entry
  const venue = textOf(entry, 200, 'venue', 'journal', 'conference')
  // Parts that are missing leave no empty sentence between the others.
  return [namesOf(entry.authors, 300), textField(entry.title, 400), venue, textField(entry.year, 10)]
    .filter(Boolean)
    .join('. ')
}

/** Authors come as a list as often as in one text, and nobody may go missing from a cover. */
function namesOf(value: unknown, limit: number): string {
  return textField(Array.isArray(value) ? textList(value).join(', ') : value, limit)
}

function columnTitle(slide: Fields, side: 'left' | 'right'): string {
  // A title on the slide goes before one inside the column.
  return textOf(slide, 120, `${side}Title`, `${side}_title`) || textOf(fieldsOf(slide[side]), 120, 'title', 'heading')
}

function footerOf({ footer, chrome, bare }: Fields): false | undefined {
  // Only the real booleans count. Undefined means that nothing was said, which is not the same as
  // asking for a footer.
  return footer === false || chrome === false || bare === true ? false : undefined
}

/** A remark, and where it is from. */
function captionOf(slide: Fields): string {
  const [remark, source] = [textOf(slide, 300, 'caption', 'note', 'footnote'), textField(slide.source, 300)]
  // A source that the remark already names is not repeated: "Sales, own data" with the source "own
  // data" stays as it is. An empty source is part of any text and so drops out, too.
  return [remark, !remark.includes(source) && source].filter(Boolean).join(' · ')
}

/** The layout counts them itself. */
function withoutNumbers(items: string[]): string[] {
  // The lookahead keeps decimals whole: "1.5 million users" does not begin with a number of this
  // kind, but "1. Users" and "[1] Users" do.
  const number = /^(?:\[\d+\]|\d{1,2}[.)、])\s*(?!\d)/
  // Numbers go only if every item has one. A single item without one suggests that they belong to
  // the text, and all stay.
  return items.every(item => number.test(item)) ? items.map(item => item.replace(number, '')) : items
}
