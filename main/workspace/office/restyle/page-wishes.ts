/*
 * Reads the words of a page rule into one set of wishes about paper, margins, columns, colour and
 * the texts at the page's edges. pageWishesOf looks up a reader for each word in `steps` and
 * merges what it answers, in the order written. A reader may give undefined for a value it can't
 * make out, which is then refused in the same way as an unknown word.
 */
import { colorOf, type Words, yes } from '../../style-words'
import { lengthOf, refuseLook } from './wished-look'

export const sides = ['top', 'right', 'bottom', 'left'] as const
type Side = (typeof sides)[number]

export type Edge = 'header' | 'footer'

export interface EdgeText {
  edge: Edge
  align: string
  /** Of numbers: "Page 1 of 9". */
  text: string
  isNumber: boolean
}

/** What is told of the paper. */
export interface PageWishes {
  /** Width and height when upright. These, and the margins, are in twentieths of a point. */
  paper?: [width: number, height: number]
  landscape?: boolean
  margins: Partial<Record<Side, number | undefined>>
  columns?: number
  /** The paper's colour; empty for none. */
  shade?: string
  texts: EdgeText[]
}

/** Reads `page {margin: 2cm; landscape; numbers: bottom center}`. */
export function pageWishesOf(words: Words): PageWishes {
  const wishes: PageWishes = { margins: {}, texts: [] }
  for (const [name, value] of words) {
    const [, read] = steps.find(([names]) => names.test(name)) ?? []
    const { margins, texts = [], ...others } = read?.(value, name) ?? refuseLook(`page {${name}: ${value}}`)
    // Margins are merged by side, so `margin: 2cm; margin-left: 3cm` changes only the left one.
    // Texts pile up, while for the other wishes the last word counts.
    Object.assign(wishes.margins, margins)
    wishes.texts.push(...texts)
    Object.assign(wishes, others)
  }
  return wishes
}

/** What each word asks for; `undefined` for a value that isn't understood. */
const steps: [names: RegExp, read: (value: string, name: string) => Partial<PageWishes> | undefined][] = [
  [/^margin(?:-(?:top|right|bottom|left))?$/, marginsOf],
  [/^(?:size|landscape|portrait|orientation)$/, paperOf],
  [
    /^columns$/,
    value => {
      const columns = Number.parseInt(value, 10)
      return Number.isNaN(columns) ? undefined : { columns }
    },
  ],
  [
    /^background/,
    value => {
      // Empty is a valid answer here, so only undefined is refused.
      const shade = colorOf(value)
      return shade === undefined ? undefined : { shade }
    },
  ],
  [/^(?:page-)?numbers?$/, numbersOf],
  [/^(?:header|footer)$/, edgeTextOf],
]

function marginsOf(value: string, name: string): Partial<PageWishes> | undefined {
  const lengths = (value.match(/[\d.]+\s*[^\s\d]*/g) ?? []).map(lengthOf)
  if (lengths.length === 0 || lengths.includes(undefined)) return undefined
  // As in CSS, missing lengths come from the side across or from the top: `2cm 3cm` means 2cm
  // above and below, 3cm right and left.
  const [top, right = top, bottom = top, left = right] = lengths
  const margins = { top, right, bottom, left }
  const side = sides.find(one => name === `margin-${one}`)
  return { margins: side ? { [side]: margins[side] } : margins }
}

const papers: Record<string, [width: number, height: number]> = {
  ...{ a3: [16838, 23811], a4: [11906, 16838], a5: [8391, 11906], b5: [9979, 14173] },
  ...{ letter: [12240, 15840], legal: [12240, 20160] },
}

/** "A4 landscape". `landscape` also stands alone. */
function paperOf(value: string, name: string): Partial<PageWishes> | undefined {
  // The name counts as a word, too, so `landscape` with an empty value says enough. One unknown
  // word refuses the whole wish.
  const words = [name, ...value.toLowerCase().split(/[\s,]+/)].filter(
    word => word && !/^(?:size|orientation)$/.test(word),
  )
  const isKnown = (word: string) => /^(?:landscape|portrait)$/.test(word) || Object.hasOwn(papers, word)
  if (!words.every(isKnown)) return undefined
  const paper = papers[words.find(word => Object.hasOwn(papers, word)) ?? '']
  const isTurned = words.includes('landscape') || words.includes('portrait')
  // Only what was told is set. With `size: a4; landscape`, the second answer would otherwise wipe
  // out the paper of the first.
  return { ...(paper && { paper }), ...(isTurned && { landscape: words.includes('landscape') }) }
}

function numbersOf(value: string): Partial<PageWishes> {
  const [, quoted] = /["“](.*)["”]/.exec(value) ?? []
  // Quoted words are taken out first, so that "top" within them isn't read as a place. `bottom
  // right "Page 1 of 9"` stands in the footer, on the right.
  const place = value.replace(/["“].*["”]/, '')
  const edge = /top|header/.test(place) ? 'header' : 'footer'
  const align = /left|right/.exec(place)?.[0] ?? 'center'
  return { texts: [{ edge, align, text: yes(value) ? (quoted ?? '1') : '', isNumber: true }] }
}

/** `left "Draft"`, or only the words. */
function edgeTextOf(value: string, name: string): Partial<PageWishes> {
  // A side counts only before a quote: `left "Draft"` puts Draft on the left, but `left over` is a
  // centred text as it stands.
  const align = /^(?:left|center|right)(?=\s+["“])/.exec(value)?.[0] ?? 'center'
  const text = value.replace(/^(?:left|center|right)\s+(?=["“])/, '').replace(/^["“](.*)["”]$/, '$1')
  return { texts: [{ edge: name === 'header' ? 'header' : 'footer', align, text, isNumber: false }] }
}
