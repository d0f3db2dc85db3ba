/*
 * Puts the lines of a cover or last page into the fields of the template's form. The fields are
 * found first, by pairing body places with short labels right above them; each line then looks for
 * a field whose label asks for it and whose width holds it. Lines without one go on to the usual
 * title layout, and fields still empty at the end are named in a single warning.
 */
import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import { speaks } from '../../../../shared/slides/names'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext, Placed } from '../context'
import { placeholderText } from '../pieces/footer'
import { bottomOf, touches } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { mailAddress, plain } from '../pieces/text'
import { type TitleWords, templateTitleSlide } from './template-title'

/** A place for a few words, under the label that the template draws for it: "PREPARED BY". */
interface Field {
  label: string
  place: FrameBox
}

/** What a label asks for, and the lines that say it. */
const asked: [label: RegExp, isSaidIn: (line: string) => boolean][] = [
  [/mail|correo|courriel|почта|邮箱|メール/i, line => mailAddress.test(line)],
  [/phone|^tel|^tél|mobil|телефон|电话|電話/i, line => !mailAddress.test(line) && /\d[\d\s()/.-]{5,}\d/.test(line)],
  [
    /\b(prepared|presented|created) by|\b(speaker|presenter|author|contact|name)\b|(erstellt|vorgestellt|vorgelegt) von|referent|verfasser|kontakt|ansprechpartner|préparé par|présenté par|auteur|preparado por|presentado por|autor|contacto|preparato da|relatore|contatto/i,
    line => speaks(line.split(/,| (?:and|und|et|y|e|en|och|og|i|&) /)[0]),
  ],
]

/** The words of a cover or a last page. Where the template has a form there, its fields have what their labels ask for. */
export function titleOverForm(
  words: TitleWords,
  title: FrameBox,
  context: LayoutContext,
  day: SlideElement[] = [],
): Placed {
  const free = fieldsOn(context)
  const written: SlideElement[] = []
  const lines = words.lines?.filter(line => {
    const field = free.find(one => isFor(one, line, context))
    if (!field) return true
    // A field holds one line at most. A second line that suits the same label has to find another
    // field or stays among the title's lines.
    free.splice(free.indexOf(field), 1)
    written.push(...layers(placeholderText('Authors', plain(line, 'l'), field.place, context.theme, largest)))
    return false
  })
  // Has to come after the filter, which decides what lines are left for the title.
  const { els, ...rest } = templateTitleSlide({ ...words, lines }, title, context)
  const all = layers(els, written, day)
  // Tested against everything on the slide, because a subtitle or the day may cover a place too.
  // Elements without a height can't be compared and are passed over.
  const empty = free.filter(({ place }) => !all.some(one => 'h' in one && touches(one, place)))
  if (empty.length > 0) context.warn(emptyUnder(empty.map(({ label }) => label)))
  return { els: all, ...rest }
}

/** As the day beside them. */
const largest = 14

const emptyUnder = (labels: string[]) =>
  `its page has a form, and nothing stands under ${labels.map(label => `"${label}"`).join(', ')}: the template's design for that page has places for them`

function isFor({ label, place }: Field, line: string, { m }: LayoutContext): boolean {
  const isAsked = asked.some(([asks, isSaidIn]) => asks.test(label) && isSaidIn(line))
  return isAsked && m.width(plain(line), { size: Math.min(place.size ?? 10, largest), bold: place.bold }) <= place.w
}

/** None where a single line stands over a place: a form has several. */
function fieldsOn({ frame }: LayoutContext): Field[] {
  // Without a frame both lists are empty, so there are no fields, no warning, and all lines go to
  // the title.
  const { places = [], under = [] } = frame ?? {}
  const drawn = under.flatMap(one => (one.t === 'text' ? one : []))
  const fields = places.flatMap(({ type, look }): Field[] => {
    const { box, size, color, bold, face } = look ?? {}
    const label = box && type === 'body' ? drawn.find(one => isRightAbove(one, box)) : undefined
    if (!box || !label) return []
    return [{ label: wordsOf(label), place: { ...box, size, color, bold, face, anchor: 'top' } }]
  })
  return fields.length > 1 ? fields : []
}

const wordsOf = ({ paras }: TextElement) => paras.map(({ runs }) => runsText(runs)).join(' ')

/**
 * Near in both directions: left edges less than 12 apart, and a gap between -8 and 12, so a slight
 * overlap still counts. A label that ends at 416 over a place at 418 has a gap of 2. The limits on
 * height and on 30 characters keep longer texts from passing as labels.
 */
function isRightAbove(label: TextElement, place: Box): boolean {
  const gap = place.y - bottomOf(label)
  return Math.abs(label.x - place.x) < 12 && gap > -8 && gap < 12 && label.h < 40 && wordsOf(label).length <= 30
}
