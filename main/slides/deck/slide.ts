import { ellipsize, fieldsOf, oneOf } from '../../../shared/basics/values'
import {
  placedLayouts,
  type SlideLayout,
  type SlideSpec,
  slideLayouts,
  slideTransitions,
} from '../../../shared/slides/deck'
import { inUsualLayout, pageNamed } from './design'
import { codeText, compact, type Fields, present, textField, textOf } from './fields'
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
  remarks: Remark[] = [],
): SlideSpec | null {
  const known = errors.length
  const numbered = new Place(`slide ${number}`, errors, media, page, remarks)
  if (typeof value !== 'object' || value === null) return numbered.fault('not an object')
  const given = fieldsOf(value)
  const word = textOf(given, 40, 'layout', 'type').toLowerCase()
  // A drawing lies over the places that are filled. Alone, it has a page of its own.
  const isDrawn = (!!given.html || !!given.elements) && !has('places')(given)
  const ownPage = isDrawn ? undefined : pageNamed(given, page?.pages)
  if (page?.pages && word === 'design' && !ownPage && !isDrawn)
    numbered.note(
      `the template has no page ${JSON.stringify(given.design ?? '')}, so the slide has a usual layout — its pages: ${page.pages.map(({ name }) => JSON.stringify(name)).join(', ')}`,
    )
  const written = !ownPage && word === 'design' ? inUsualLayout(given) : given
  const layout = ownPage
    ? 'design'
    : (layoutNamed(textOf(written, 40, 'layout', 'type')) ?? tellingFields.find(([, tells]) => tells(written))?.[0])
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
    build: (written.build === true && !ownPage) || undefined,
    transition: oneOf(slideTransitions, written.transition),
  })
  tellLacks(layout, slide, place)
  if (!slide.title && ['title', 'section', ...titled].includes(layout)) place.fault('a title is needed')
  const isFree = layout === 'html' || layout === 'canvas'
  for (const name of isFree ? [] : ['size', 'build'])
    if (written[name] && !(name in slide)) place.note(`${name} has no effect on this slide`)
  const isToldEnough = errors.length > known || remarks.some(({ isLoss }) => isLoss)
  const said = isFree ? { places: given.places } : written
  for (const [name, words] of isToldEnough ? [] : unplaced(said, slide).slice(0, 5))
    place.loss(`"${ellipsize(words, 30)}" (${name}) isn't shown, or not to its end: the layout has no room for it`)
  return slide as unknown as SlideSpec // what its type demands has just been asked for
}

/** Layouts with content under a title, which they can't do without. An agenda has a usual one. */
const titled: SlideLayout[] = placedLayouts.filter(layout => layout !== 'agenda')

/** Layouts with room for a box below their content. A chart has its takeaway beside it. */
const boxed: SlideLayout[] = titled.filter(layout => layout !== 'chart')

/** What was written and isn't on the slide, or only its beginning, each with the name of its field: words and pictures. */
function unplaced(value: unknown, slide: Fields, name = ''): [name: string, text: string][] {
  if (typeof value === 'object' && value)
    return Object.entries(value).flatMap(([key, one]) => unplaced(one, slide, Array.isArray(value) ? name : key))
  const shown = linesWithin(slide)
  const isShown = (line: string) => {
    if (/^@?[iv]\d+$/i.test(line)) return shown.includes(line.toLowerCase().replace('@', ''))
    return unsaid.test(name) || lettersOf(shown.join('')).includes(lettersOf(line))
  }
  return linesWithin(value).flatMap(line => (isShown(line) ? [] : [[name, line]]))
}

/** Fields that hold no words for the page. */
const unsaid =
  /^(layout|design|type|kind|footer|id|icon|theme|style|variant|align|transition|background|image|picture|photo|video|svg|mermaid|html|script|(font_?)?size|.*colou?r)$/i

/** Marks and numbers are the layout's own. */
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{M}]/gu, '')

function backgroundOf(written: Fields, layout: SlideLayout, place: Place): string | undefined {
  const mayHaveOne = ['end', 'html', 'canvas'].includes(layout) ? ['background'] : []
  // Where there is no other place for it, a picture fills the page.
  const hasOnlyWords = ['title', 'section', 'statement', 'quote'].includes(layout)
  const value = present(written, ...(hasOnlyWords ? ['background', 'image', 'picture'] : mayHaveOne))
  const color = parseColor(value)
  if (color === undefined) return place.picture(value)
  if (!color || layout === 'html' || layout === 'canvas') return color
  place.note(`${textField(value, 40)} has no effect: here it takes a picture, and only html and canvas slides a colour`)
  return undefined
}

const pageTag = /<(div|section|style|p|h\d|ul|span|img|svg)\b/i

/** What a slide without a known layout is, going by its fields. First match wins. */
const tellingFields: [SlideLayout, (slide: Fields) => boolean][] = [
  ['canvas', ({ elements }) => Array.isArray(elements)],
  ['html', slide => pageTag.test(codeText(slide.html)) && !has('image', 'svg', 'mermaid')(slide)],
  ['bullets', has('bullets', 'points')],
  ['figure', has('image', 'video', 'svg', 'mermaid', 'html')],
  ['table', has('rows', 'table')],
  ['chart', has('chart')],
  ['equation', has('equation')],
  ['statement', has('statement')],
  ['cards', has('cards')],
  ['framework', has('parts')],
]

function linesWithin(value: unknown): string[] {
  if (typeof value === 'string') return value.split(/[\r\n|]+/).map(line => line.trim())
  return typeof value === 'object' && value ? Object.values(value).flatMap(linesWithin) : []
}

function withoutEmpty(slide: Fields): Fields {
  const isEmptyList = (name: string, value: unknown) => name !== 'bullets' && Array.isArray(value) && value.length === 0
  return Object.fromEntries(Object.entries(compact(slide)).filter(([name, value]) => !isEmptyList(name, value)))
}
