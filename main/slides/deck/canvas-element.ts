/*
 * Turns one loosely written canvas element into a CanvasElement, or reports a fault through the
 * Place and gives null. The type comes first, from the written word or, when there is none, from
 * the fields that are present. Elements with a box are then measured against the page, while
 * strokes skip that step and bring their own points. Last, the reader for the type picks out its
 * fields, and box, fields and step are merged. Some readers report missing content and still
 * return an element, so a result alone does not mean that no fault was reported.
 */
import { clamp, isRecord, listOf, oneOf } from '../../../shared/basics/values'
import {
  type CanvasElement,
  drawingKinds,
  type ElementFields,
  type ElementPlace,
  type ElementType,
  type WordsStyle,
} from '../../../shared/slides/deck'
import { checkedDrawing, drawingKindIn, normalizeChart, normalizeTable } from './content'
import {
  alignOf,
  bulletList,
  capped,
  codeText,
  compact,
  type Fields,
  given,
  integerIn,
  letterSize,
  numberOf,
  pageCoordinate,
  present,
  textOf,
  valignOf,
  vocabulary,
} from './fields'
import { normalizeBoxStyle, normalizeCrop, normalizeStroke, parseColor } from './paint'
import type { Place } from './place'

/**
 * Several words lead to one type, but the written word is kept for the readers: "arrow" is a line
 * with a head, and "svg" is a drawing whose kind is thereby known.
 */
const elementTypeAliases: Record<ElementType, string> = {
  box: 'box rect rectangle shape panel card frame band',
  ellipse: 'ellipse circle oval',
  text: 'text label heading title subtitle caption paragraph textbox',
  bullets: 'bullets list points',
  image: 'image picture figure photo img',
  video: 'video',
  line: 'line arrow divider connector rule',
  curve: 'curve arc curved-arrow curved_arrow curvedarrow bend',
  path: 'path freeform polyline',
  equation: 'equation math formula latex',
  table: 'table',
  chart: 'chart',
  drawing: 'drawing svg mermaid html diagram',
}

const typeNamed = vocabulary(elementTypeAliases)
const types = Object.keys(elementTypeAliases)
const typeChoices = `use ${types.slice(0, -1).join(', ')} or ${types.at(-1)}`
const sizeOfPage = ({ page }: Place) => `${page.w} × ${page.h}`
const onThePage = (place: Place) => `(points on the ${sizeOfPage(place)} page)`

export function normalizeCanvasElement(element: unknown, place: Place): CanvasElement | null {
  if (!isRecord(element)) return place.fault('not an object')
  const word = textOf(element, 24, 'type', 'kind', 'element').toLowerCase()
  // Guessing is only for elements without a type word. An unknown word is a fault, even if the
  // fields would give the type away.
  const type = word ? typeNamed(word) : guessElementType(element)
  if (!type) return place.fault(`${word ? `unknown type "${word}"` : 'its type is missing'} — ${typeChoices}`)
  const isStroke = ['line', 'curve', 'path'].includes(type)
  const at = isStroke ? place : place.at(`(${type})`)
  // The zero box of a stroke is a filler: line and curve overwrite its x and y, and a path keeps
  // the zeros because its points are in `d`.
  const box = isStroke ? { x: 0, y: 0, w: 0, h: 0 } : boxOf(element, type, at)
  // Content is read only once the box is good, so a bad box hides faults in the content until it
  // is mended.
  const own = box && readers[type](element, at, word)
  const step = integerIn(given(element, 'step', 'click', 'appear'), 1, 30)
  // `own` is spread after `box`, which lets the real start of a line replace the zeros.
  return own && (compact({ type, ...box, ...own, step }) as CanvasElement)
}

/**
 * The order decides when several fields are there. Text comes near the end because other types may
 * carry it too, and before fill, so {text, fill} is a text with a background and not an empty box.
 */
function guessElementType(element: Fields): ElementType | undefined {
  const has = (...names: string[]) => present(element, ...names) !== undefined
  if (typeof element.d === 'string') return 'path'
  if (given(element, 'x2', 'y2') !== undefined)
    return given(element, 'bend', 'via', 'curve') === undefined ? 'line' : 'curve'
  if (has('items', 'bullets', 'points')) return 'bullets'
  if (has('image', 'picture')) return 'image'
  if (has('video')) return 'video'
  if (has('latex', 'equation', 'formula')) return 'equation'
  if (has('rows', 'table')) return 'table'
  if (has('chart')) return 'chart'
  if (has(...drawingKinds)) return 'drawing'
  if (given(element, 'text') !== undefined) return 'text'
  return has('fill', 'border') ? 'box' : undefined
}

/** `word` is the type as the model wrote it, which may say more than the type: "arrow", "mermaid". */
type Reader<Result> = (element: Fields, place: Place, word: string) => Result | null

const across = (value: unknown, { page }: Place) => pageCoordinate(value, page.w)
const down = (value: unknown, { page }: Place) => pageCoordinate(value, page.h)
/**
 * Only NaN gives way to the other number; `||` would also replace a real 0, such as a bend of 0.
 */
const orElse = (number: number, other: number) => (Number.isNaN(number) ? other : number)

function endsOf(element: Fields, place: Place) {
  return {
    x: across(given(element, 'x1', 'x'), place),
    y: down(given(element, 'y1', 'y'), place),
    x2: across(element.x2, place),
    y2: down(element.y2, place),
  }
}

/**
 * A complete `via` point wins over any bend. Bends beyond 1.5 either way are read as percentages:
 * 30 becomes 0.3, while 1.2 stays, and 200 becomes 2 and is held at 1.5. Without a readable bend
 * it is 0.3.
 */
function bowOf(curve: Fields): Pick<ElementFields['curve'], 'via' | 'bend'> {
  const [x = Number.NaN, y = Number.NaN] = listOf(curve.via).map(numberOf)
  if (!Number.isNaN(x + y)) return { via: [x, y] }
  const bend = orElse(numberOf(given(curve, 'bend', 'curve', 'curvature')), 0.3)
  return { bend: clamp(Math.abs(bend) > 1.5 ? bend / 100 : bend, -1.5, 1.5) }
}

/** Words need no height: without one they are as tall as they come out. */
function boxOf(element: Fields, type: ElementType, place: Place): ElementPlace | null {
  const words = ['text', 'bullets', 'equation', 'table'].includes(type)
  const x = across(given(element, 'x', 'left'), place)
  const y = down(given(element, 'y', 'top'), place)
  const w = across(given(element, 'w', 'width'), place)
  const height = down(given(element, 'h', 'height'), place)
  // `!height` holds for NaN as well as 0, so a missing height leaves words free; `fixed: false`
  // frees them even when a height is given.
  const free = words && (!height || element.fixed === false)
  const h = free ? 0 : height
  if ([x, y, w, h].some(Number.isNaN)) return place.fault(`give x, y, w${words ? '' : ', h'} ${onThePage(place)}`)
  if (w <= 0 || (!free && h <= 0) || (words && w < 8)) {
    return place.fault(`it has no room (${Math.round(w)} × ${free ? '?' : Math.round(h)})`)
  }
  // Hanging over an edge is allowed, being wholly outside is not: x -40 with w 100 ends at 60 and
  // passes, x -100 with w 100 ends at 0 and fails. Free words have no known bottom, so above the
  // page they are not tested.
  if (x >= place.page.w || y >= place.page.h || x + w <= 0 || (!free && y + h <= 0)) {
    return place.fault(`it is off the page (x ${Math.round(x)}, y ${Math.round(y)}) — the page is ${sizeOfPage(place)}`)
  }
  return { x, y, w, h, fixed: words && !free ? true : undefined }
}

/**
 * Here `color` may mean the fill; in wordsStyle it is the colour of the letters and so is missing
 * from the fill names.
 */
const shapeFills = ['fill', 'color', 'background', 'bg']
const fontOf = vocabulary({ head: 'head heading title' })
const fitOf = vocabulary({ cover: 'cover crop fill-crop', fill: 'fill stretch' })

const readers: { [Type in ElementType]: Reader<Partial<ElementPlace> & ElementFields[Type]> } = {
  line(element, place, word) {
    const ends = endsOf(element, place)
    const { x, y } = ends
    // With neither end given, w and h are lengths from the start: x 330, y 200, w 90 ends at 420,
    // 200. With one of them given, the other repeats the start, which makes the line level or
    // upright.
    const byLength = Number.isNaN(ends.x2) && Number.isNaN(ends.y2)
    const x2 = byLength ? x + across(element.w, place) : orElse(ends.x2, x)
    const y2 = byLength ? y + orElse(down(element.h, place), 0) : orElse(ends.y2, y)
    if ([x, y, x2, y2].some(Number.isNaN)) return place.fault(`a line needs x, y, x2, y2 ${onThePage(place)}`)
    return { x, y, x2, y2, ...normalizeStroke(element, word === 'arrow') }
  },
  curve(element, place, word) {
    const { from, to } = element
    // The pairs are spread last, so `from` and `to` win over separate coordinates: from [186, 290]
    // becomes x1 186 and y1 290.
    const named = {
      ...element,
      ...(Array.isArray(from) && { x1: from[0], y1: from[1] }),
      ...(Array.isArray(to) && { x2: to[0], y2: to[1] }),
    }
    const ends = endsOf(named, place)
    if (Object.values(ends).some(Number.isNaN))
      return place.fault(`a curve needs its two ends — x, y and x2, y2 ${onThePage(place)}`)
    return { ...ends, ...bowOf(element), ...normalizeStroke(element, word.includes('arrow')) }
  },
  path(element, place, word) {
    const d = codeText(present(element, 'd', 'path')).trim()
    if (!/^m/i.test(d)) {
      return place.fault(
        'a path needs d — SVG path data in page points, starting with M ("M 100 300 C 60 360 60 420 140 440")',
      )
    }
    return { d, fill: parseColor(element.fill), ...normalizeStroke(element, word.includes('arrow')) }
  },
  box(element) {
    const alpha = numberOf(given(element, 'alpha', 'opacity'))
    const fraction = alpha > 1 ? alpha / 100 : alpha
    // 80 becomes 0.8 and 0.5 stays; 1 counts as the full fraction, not as one per cent. From 100
    // up, below 0 or unreadable, alpha is left out, since NaN fails both comparisons.
    return { ...normalizeBoxStyle(element, shapeFills), alpha: alpha >= 0 && alpha < 100 ? fraction : undefined }
  },
  ellipse(element) {
    const { fill, border, borderWidth } = normalizeBoxStyle(element, shapeFills)
    return { fill, border, borderWidth }
  },
  text(element, place) {
    const text = textOf(element, 4000, 'text', 'content', 'label', 'value')
    if (!text) place.fault('its text is missing')
    const weight = given(element, 'weight', 'fontWeight')
    return {
      text,
      ...wordsStyle(element),
      bold: element.bold === true || weight === 'bold' || numberOf(weight) >= 600 || undefined,
      font: fontOf(element.font),
      align: alignOf(given(element, 'align', 'textAlign')),
      valign: valignOf(given(element, 'valign', 'verticalAlign', 'anchor')),
    }
  },
  bullets(element, place) {
    const items = bulletList(present(element, 'items', 'bullets', 'points', 'text'))
    if (items.length === 0) place.fault('its items are missing')
    return {
      items,
      ...wordsStyle(element),
      marker: markerOf(given(element, 'marker', 'bullet', 'mark', 'symbol')),
      markerColor: parseColor(given(element, 'markerColor', 'bulletColor', 'markColor')),
      gap: capped(given(element, 'gap', 'spacing'), 80),
    }
  },
  image(element, place) {
    const image = place.picture(present(element, 'image', 'src', 'picture', 'photo', 'id'))
    if (image === undefined) return place.fault("give image — a picture's id")
    const { border, borderWidth, radius } = normalizeBoxStyle(element, [])
    // A fit that is written but unknown becomes "contain"; one that was not written stays
    // undefined.
    const fit = typeof element.fit === 'string' ? (fitOf(element.fit) ?? 'contain') : undefined
    return { image, fit, crop: normalizeCrop(element.crop), border, borderWidth, radius }
  },
  video(element, place) {
    const video = place.video(present(element, 'video', 'src', 'id'))
    return video === undefined ? place.fault("give video — a video's id") : { video }
  },
  equation(element, place) {
    const latex = textOf(element, 3000, 'latex', 'equation', 'formula', 'math', 'text')
    if (!latex) place.fault('its latex is missing')
    return { latex, ...wordsStyle(element), align: alignOf(element.align) }
  },
  table(element, place) {
    const table = normalizeTable(element.table || element, place)
    if (table.rows.length === 0) place.fault('its rows are missing')
    // A size on the element itself goes before the one inside its table.
    return { ...table, size: letterSize(element) ?? table.size }
  },
  chart(element, place) {
    const chart = normalizeChart(element.chart || element, place)
    return chart && { chart }
  },
  drawing(element, place, word) {
    // A field named after the kind decides first, then the type word: {type: "svg", code} has no
    // `svg` field, so "svg" comes from the word and the source from `code`.
    const kind = drawingKindIn(element) ?? oneOf(drawingKinds, word)
    const code = kind && [kind, 'code', 'content'].map(name => codeText(element[name]).trim()).find(Boolean)
    return code ? checkedDrawing(kind, code, place) : place.fault('give svg, mermaid or html')
  },
}

function wordsStyle(element: Fields): WordsStyle {
  return {
    size: letterSize(element),
    color: parseColor(given(element, 'color', 'textColor')),
    ...normalizeBoxStyle(element, ['fill', 'background', 'bg']),
    pad: capped(given(element, 'pad', 'padding'), 60),
  }
}

const markerWord = vocabulary({ number: 'number numbers numbered decimal 1 1.', none: 'none no' })

function markerOf(value: unknown): string | undefined {
  if (value === false) return 'none'
  const mark = typeof value === 'string' ? value.trim() : ''
  // Any other mark of up to two characters is used as it stands. Spreading counts code points, so
  // an emoji stored as two UTF-16 units counts once.
  return markerWord(mark) ?? ([...mark].length <= 2 ? mark : undefined)
}
