import { asText, ellipsize, fieldsOf, isRecord, oneOf } from '../../../shared/basics/values'
import {
  placedLayouts,
  type SlideLayout,
  type SlideSpec,
  slideLayouts,
  slideTransitions,
} from '../../../shared/slides/deck'
import { inUsualLayout, pageNamed } from './design'
import { compact, type Fields, letterSize, listOf, present, textField, textOf } from './fields'
import { layoutReaders } from './layout-fields'
import { has, layoutNamed, tellLacks } from './layout-needs'
import { parseColor } from './paint'
import { type DeckPage, type MediaCheck, Place, type Remark } from './place'

/** A slide as the model wrote it, with all that is wrong with it added to `errors`. */
export function normalizeSlide(
  value: unknown,
  number: number,
  errors: string[],
  media: MediaCheck,
  page?: DeckPage,
  remarks?: Remark[],
): SlideSpec | null {
  const known = errors.length
  const numbered = new Place(`slide ${number}`, errors, media, page, remarks)
  if (typeof value !== 'object' || value === null) return numbered.fault('not an object')
  const given = fieldsOf(value)
  const word = textOf(given, 40, 'layout', 'type').toLowerCase()
  const isDrawn = !!given.html || !!given.elements
  const ownPage = isDrawn ? undefined : pageNamed(given, page?.pages)
  if (page?.pages && word === 'design' && !ownPage && !isDrawn)
    numbered.note(
      `the template has no page ${JSON.stringify(given.design ?? '')}, so the slide has a usual layout — its pages: ${page.pages.map(({ name }) => JSON.stringify(name)).join(', ')}`,
    )
  const written = !ownPage && word === 'design' ? inUsualLayout(given) : given
  const layout = ownPage ? 'design' : (layoutNamed(textOf(written, 40, 'layout', 'type')) ?? guessLayout(written))
  if (!layout) return numbered.fault(`unknown layout "${word}" — use one of ${slideLayouts.join(', ')}`)

  const place = numbered.at(`(${layout})`)
  const own = layoutReaders[layout](written, place)
  if (!own) return null
  const slide = withoutEmpty({
    layout,
    title: textField(written.title, 300),
    ...own,
    kicker: boxed.includes(layout)
      ? textOf(written, 300, 'kicker', 'takeaway', ...('caption' in own ? [] : ['caption', 'source']))
      : '',
    background: backgroundOf(written, layout, place.at('background')),
    notes: textOf(written, 6000, 'notes', 'speaker_notes', 'script'),
    build: written.build === true || undefined,
    transition: oneOf(slideTransitions, written.transition),
  })
  tellLacks(layout, slide, place)
  if (!slide.title && !titleOptional.includes(layout)) place.fault('a title is needed')
  if (letterSize(written) && !['table', 'canvas', 'html'].includes(layout))
    place.note(`size has no effect: its letters are as large as the design has them`)
  const isMarked = [written, ...listOf(written.steps)].some(one => isRecord(one) && 'highlight' in one)
  if (isMarked && (layout === 'timeline' || layout === 'pipeline'))
    place.note('highlight has no effect: put **…** around the words to stress')
  for (const [text, over] of cutTexts(written, slide))
    place.loss(
      `"${ellipsize(text, 40)}" is ${over} letters too long for its place, and its end was left out — say it in fewer words`,
    )
  if (ownPage && slide.build)
    place.note("build has no effect on the template's own pages: their words are there at once")
  const isFree = !!ownPage || layout === 'html' || layout === 'canvas'
  for (const [name, words] of errors.length > known || isFree ? [] : unplaced(written, slide))
    place.loss(`"${ellipsize(words, 30)}" (${name}) isn't shown: the layout has no place for it`)
  return slide as unknown as SlideSpec // what its type demands has just been asked for
}

/** Layouts with room for a box below their content. A chart has its takeaway beside it. */
const boxed: SlideLayout[] = placedLayouts.filter(layout => layout !== 'agenda' && layout !== 'chart')

type Unplaced = [name: string, text: string]

/** What was written and has no place on the slide, each with the name of its field: texts, lists of them, and pictures. */
function unplaced(written: Fields, slide: Fields): Unplaced[] {
  const lines = linesWithin(slide)
  const placed = lettersOf(lines.join(''))
  // Long ones may have been cut.
  const isPlaced = (text: string) => placed.includes(lettersOf(text).slice(0, 20))
  const isShown = (id: string) => !/^@?[iv]\d+$/i.test(id) || lines.includes(id.replace('@', ''))
  const isLost = (name: string, figure: string) =>
    /\d/.test(figure) && !lettersOf(figure) && !counting.test(name) && !lines.some(line => line.includes(figure))
  const missingIn = (record: Fields, isEntry = false): Unplaced[] =>
    Object.entries(record).flatMap(([name, value]): Unplaced[] => {
      // Its labels may stand among the words.
      if (name === 'chart' && isRecord(value) && !hasChart.test(JSON.stringify(slide)))
        return [[name, linesWithin(value.labels).join(', ') || name]]
      const figure = typeof value === 'object' ? '' : asText(value).trim()
      if (isEntry && !unsaid.test(name) && isLost(name, figure)) return [[name, figure]]
      if (typeof value === 'string') {
        const isThere = ofMedia.test(name) ? isShown(value) : unsaid.test(name) || isPlaced(value)
        return isThere ? [] : [[name, value]]
      }
      const texts = unsaid.test(name) ? [] : linesWithin(value).filter(lettersOf)
      // The few letters of a table's cell may stand within any word.
      const isOfRows = Array.isArray(value) && value.some(Array.isArray)
      const telling = texts.filter(text => isOfRows && lettersOf(text).length > 3)
      // Of a list that is too long, the end has been told of.
      if (texts.length > 0 && !(telling.length > 0 ? telling : texts).some(isPlaced)) return [[name, texts.join(', ')]]
      const entries = Array.isArray(value) ? value : [value]
      return entries
        .filter(isRecord)
        .flatMap(entry => (linesWithin(entry).some(isSaid) ? missingIn(entry, entries === value) : []))
    })
  const isSaid = (text: string) => !!lettersOf(text) && isPlaced(text)
  return missingIn(written).slice(0, 5)
}

const hasChart = /"chart":\{/

const ofMedia = /^(image|picture|photo|video)$/i

/** Fields that hold no words for the page. */
const unsaid =
  /^(layout|design|type|kind|footer|id|icon|theme|style|variant|align|transition|background|image|picture|photo|video|svg|mermaid|html|script|(font_?)?size|.*colou?r)$/i

/** Fields of an entry that count it, which the layout does itself, or that say how it is drawn. */
const counting =
  /^(number|no|n|index|order|step|level|current|highlight|(border|line)?_?width|height|opacity|tension)$/i

/** Marks and numbers are the layout's own. */
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{M}]/gu, '')

/** Where there is no other place for it, a picture fills the page. */
const behindWords = ['background', 'image', 'picture']

const backgroundFields: Partial<Record<SlideLayout, string[]>> = {
  title: behindWords,
  section: behindWords,
  statement: behindWords,
  quote: behindWords,
  end: ['background'],
  html: ['background'],
  canvas: ['background'],
}

function backgroundOf(written: Fields, layout: SlideLayout, place: Place): string | undefined {
  const value = present(written, ...(backgroundFields[layout] ?? []))
  const color = parseColor(value)
  if (color === undefined) return place.picture(value)
  if (!color || layout === 'html' || layout === 'canvas') return color
  place.note(`${textField(value, 40)} has no effect: here it takes a picture, and only html and canvas slides a colour`)
  return undefined
}

const titleOptional: SlideLayout[] = [
  'statement',
  'agenda',
  'end',
  'references',
  'image',
  'profile',
  'design',
  'canvas',
  'html',
  'quote',
]

/** What a slide without a known layout is, going by its fields. First match wins. */
const tellingFields: [SlideLayout, (slide: Fields) => boolean][] = [
  ['canvas', ({ elements }) => Array.isArray(elements)],
  ['html', slide => isPage(slide.html) && !has('image', 'svg', 'mermaid')(slide)],
  ['bullets', has('bullets', 'points')],
  ['figure', has('image', 'video', 'svg', 'mermaid', 'html')],
  ['table', has('rows', 'table')],
  ['chart', has('chart')],
  ['equation', has('equation')],
  ['statement', has('statement')],
  ['cards', has('cards')],
  ['framework', has('parts')],
]

function guessLayout(slide: Fields): SlideLayout | undefined {
  return tellingFields.find(([, tells]) => tells(slide))?.[0]
}

function isPage(html: unknown): boolean {
  return typeof html === 'string' && /<(div|section|style|p|h\d|ul|span|img|svg)\b/i.test(html)
}

/** Texts of which only the beginning came through. */
function cutTexts(written: unknown, slide: unknown): [text: string, over: number][] {
  const kept = linesWithin(slide)
  const keeping = (piece: string) => kept.find(text => text.includes(piece))
  return linesWithin(written).flatMap(line => {
    const start = line.length > 60 && !keeping(line.slice(-20)) ? keeping(line.slice(10, 50)) : undefined
    return start ? [[line, line.length - start.length]] : []
  })
}

function linesWithin(value: unknown): string[] {
  if (typeof value === 'string') return value.split(/[\r\n|]+/).map(line => line.trim())
  return typeof value === 'object' && value ? Object.values(value).flatMap(linesWithin) : []
}

function withoutEmpty(slide: Fields): Fields {
  const isEmptyList = (name: string, value: unknown) => name !== 'bullets' && Array.isArray(value) && value.length === 0
  return Object.fromEntries(Object.entries(compact(slide)).filter(([name, value]) => !isEmptyList(name, value)))
}
