/*
 * Turns the layouts of a template into designs: named lists of places with their kind, their room
 * for letters and, where it helps, their prompt. `readDesigns` has `layoutsOf` parse each master
 * with its layouts, where `placeOf` fills in from the master what a layout leaves out. Flat places
 * for content then grow, places are put in reading order and free room is added. Names and prompts
 * come last, since they depend on all masters together. The `order` of a place is its index among
 * the placeholders of its layout, by which `layoutOf` leads back to the shapes.
 */
import {
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import { named } from '../../../../../shared/slides/layout-names'
import { namesLogo } from '../../../../../shared/slides/old-pictures'
import { titleTypes } from '../../../../../shared/slides/own-layouts'
import { runsLeftwards } from '../../../../../shared/slides/paragraphs'
import { isPrompt } from '../../../../../shared/slides/prompts'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlaceKind, NamedDesign } from '../../../../../shared/slides/template-designs'
import { tellsHowToUse } from '../../../../../shared/slides/usage-notes'
import { freeRoom } from './free-room'
import {
  extentOf,
  frameOf,
  isLongLine,
  isOn,
  isRound,
  letterRows,
  lettersIn,
  lineOf,
  numberIn,
  type ReadPlace,
  uprightLetters,
  withSmallOnes,
} from './places'
import { inReadingOrder } from './reading-order'

/** A master with the name of its look. */
export interface NamedMaster extends TemplateDesign {
  look: string
}

/** All layouts with places for words or pictures. Where masters have layouts of one name, that of their look goes with it. */
export function readDesigns(masters: NamedMaster[], size: TemplateParts['size']): NamedDesign[] {
  const read = masters.flatMap(master => layoutsOf(master, size).map(design => ({ ...design, look: master.look })))
  // From all masters, as repetition shows which prompts are mere filler: with one master, words
  // found in three places are left out, unless their place is marked as having its own prompt.
  const texts = read.flatMap(({ places }) => places.map(({ prompt }) => prompt))
  const isTelling = ({ kind, prompt = '', isOwn }: ReadPlace) =>
    (kind === 'picture' && namesLogo(prompt)) ||
    (!['picture', 'chart', 'table'].includes(kind) &&
      (isOwn ||
        (!howTo.test(prompt) &&
          !isPrompt(prompt) &&
          texts.filter(text => text === prompt).length <= 2 * masters.length)))
  const names = new Set<string>()
  return read.map(({ name, look, part, places }) => {
    // Two layouts of one name and one look still clash after this, so `unused` numbers the later
    // ones: "Facts (Blue)", then "Facts (Blue) 2".
    const isTwice = read.filter(other => other.name === name).length > 1
    const called = unused(isTwice && look ? `${name} (${look})` : name, names)
    names.add(called)
    return {
      name: called,
      part,
      ...(tellsHowToUse(name) && { isUntold: true }),
      places: places.map(place => {
        const { kind, order, letters, extent, isRound, isSmall, points, isLine, upright, prompt, box, isGrown } = place
        return {
          kind,
          order,
          letters,
          ...(extent && { extent }),
          ...(kind === 'content' && { area: extentOf(place.inside?.(box) ?? box, size) }),
          ...(isRound && { isRound }),
          ...(isSmall && { isSmall, points }),
          ...(isLine && { isLine }),
          ...(upright && { upright }),
          ...((kind === 'room' || isGrown) && { box }),
          ...(isTelling(place) && { prompt }),
        }
      }),
    }
  })
}

/** Says only how to write there, in the languages that programs come in. */
const howTo = /click|klick|clic|clique|kliknij|щелк|tıkla|单击|点击|點選|クリック|入力|클릭|انقر/i

function unused(name: string, names: ReadonlySet<string>): string {
  for (let i = 1; ; i++) {
    const tried = i === 1 ? name : `${name} ${i}`
    if (!names.has(tried)) return tried
  }
}

/** What a slide has at its edges without being asked. */
const standing = ['dt', 'ftr', 'sldNum', 'hdr', 'sldImg']

function layoutsOf({ master, layouts }: NamedMaster, size: TemplateParts['size']) {
  const root = elementsOf(parseXml(master.xml))[0]
  const ofMaster = placeholdersIn(root)
  const styles = childOf(root, 'p:txStyles')
  // LibreOffice writes none: words in its places would be as small and as plain as each program likes.
  if (!styles) return []
  return layouts.flatMap(({ part, xml }) => {
    const layout = elementsOf(parseXml(xml))[0]
    const name = attributeOf(childOf(layout, 'p:cSld')?.attributes ?? '', 'name')?.trim()
    if (!name || (upright.test(xml) && !eastAsian.test(xml))) return []
    // Dates, footers and the like go only after they were counted. With a title, a date and a
    // body, the body keeps order 2, as `layoutOf` counts its shapes.
    const places = placeholdersIn(layout)
      .filter(({ type }) => !standing.includes(type))
      .flatMap(one => placeOf(one, ofMaster, styles, size) ?? [])
    const titles = places.filter(({ kind }) => kind === 'title')
    const rest = places.filter(({ kind }) => kind !== 'title').map(place => grown(place, places, size))
    // Either more than half of the places are set to run leftwards, or their prompts, taken
    // together, do.
    const isLeftwards =
      places.filter(place => place.isLeftwards).length > places.length / 2 ||
      runsLeftwards(places.map(({ prompt = '' }) => prompt).join(' '))
    const all = [...titles, ...inReadingOrder(rest, isLeftwards), ...roomIn(layout, places, ofMaster, size)]
    // This has to see the free room as well: a design with a place of that kind isn't taken for a
    // cover, where small letters are judged by a stricter measure.
    return [{ name, part, places: withSmallOnes(all, size) }]
  })
}

/** Many a place for content is one line high, and its words go on below it. */
function grown(place: ReadPlace, all: ReadPlace[], { cx, cy }: TemplateParts['size']): ReadPlace {
  const { kind, box, size, prompt = '' } = place
  if (kind !== 'content' || box.w < 0.35 * cx || letterRows(box, size).lines > 2) return place
  const bottom = box.y + box.h
  // Only places that share some of its width can stop it. The titles are among them, which is why
  // the caller passes all places.
  const below = all.filter(({ box: { x, y, w } }) => y >= bottom && x < box.x + box.w && x + w > box.x)
  const end = Math.min(0.9 * cy, ...below.map(one => one.box.y - 0.02 * cy))
  // Less than twice the height isn't worth a change. A place 40 high at 120, on a page 540 high,
  // may end at 486 and grows to 366; with another place at 190 it could only reach 59 and stays.
  if (end - box.y < 2 * box.h) return place
  const taller = { ...box, h: end - box.y }
  return { ...place, box: taller, letters: lettersIn(taller, size, prompt), isGrown: true }
}

/** Office adds two of these to every template. Only who writes Chinese, Japanese or Korean uses them. */
const upright = /<p:sldLayout [^<>]*type="vert/
/**
 * Tested on the whole XML of a layout, so a single such letter in its name or a prompt is enough
 * to keep an upright one.
 */
const eastAsian = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/

/** What has the title of a cover or of a chapter has none, and nor has what ends a talk. */
export function isForContent(layout: XmlElement | undefined): boolean {
  const name = attributeOf(childOf(layout, 'p:cSld')?.attributes ?? '', 'name') ?? ''
  const type = attributeOf(layout?.attributes ?? '', 'type') ?? ''
  return (
    !['title', 'secHead'].includes(type) &&
    !named.end.test(name) &&
    placeholdersIn(layout).every(place => place.type !== 'ctrTitle')
  )
}

function roomIn(
  layout: XmlElement | undefined,
  places: ReadPlace[],
  ofMaster: Placeholder[],
  size: TemplateParts['size'],
): ReadPlace[] {
  if (!isForContent(layout)) return []
  const own = placeholdersIn(layout)
  // The empty list lets `flatMap` drop placeholders that have no frame of their own.
  const boxOf = ({ shape }: Placeholder) => frameOf(childOf(shape, 'p:spPr', 'a:xfrm')) ?? []
  const feet = [...own, ...ofMaster].filter(({ type }) => standing.includes(type)).flatMap(boxOf)
  const [body, title] = ['body', 'title'].map(kind => ofMaster.filter(({ type }) => type === kind).flatMap(boxOf)[0])
  const box = freeRoom(places, feet, { body, title }, size)
  // No shape stands behind free room, so its order is -1, which can't be an index.
  return box ? [{ kind: 'room', order: -1, letters: 400, box, size: 0, isOwn: false }] : []
}

/**
 * As LibreOffice writes them: titles and points have no size that words could inherit, and each slide sets its own, with
 * all its looks.
 */
export function isUnstyled({ master, layouts }: TemplateDesign): boolean {
  const sheets = [master, ...layouts].map(({ xml }) => elementsOf(parseXml(xml))[0])
  const places = sheets.flatMap(placeholdersIn).filter(({ type }) => !standing.includes(type))
  const levels = [
    ...places.map(({ shape }) => childOf(shape, 'p:txBody', 'a:lstStyle', 'a:lvl1pPr')),
    ...['p:titleStyle', 'p:bodyStyle'].map(kind => childOf(sheets[0], 'p:txStyles', kind, 'a:lvl1pPr')),
  ]
  // One size anywhere, in the master's styles or in a placeholder, is enough to count as styled.
  // Without any places there is nothing to judge by, and the answer is false.
  return places.length > 0 && !levels.some(level => numberIn(childOf(level, 'a:defRPr'), 'sz'))
}

/**
 * A shape that a layout or master marks with `p:ph`. Its type is empty if the mark names none, and
 * `placeOf` then takes it for content.
 */
export interface Placeholder {
  type: string
  order: number
  isOwn: boolean
  shape: XmlElement
}

/** Where a design comes from. The `order` of its places counts these `shapes`. */
export function layoutOf({ part }: NamedDesign, sheets: TemplateDesign[]) {
  // Parts are looked up across all masters, and an unknown one gives undefined.
  const layout = sheets.flatMap(({ layouts }) => layouts).find(one => one.part === part)
  const root = elementsOf(parseXml(layout?.xml ?? ''))[0]
  return layout && { ...layout, root, shapes: placeholdersIn(root).map(({ shape }) => shape) }
}

export function placeholdersIn(sheet: XmlElement | undefined): Placeholder[] {
  const shapes = elementsOf(childOf(sheet, 'p:cSld', 'p:spTree')).filter(({ name }) => name === 'p:sp')
  // Looks only at shapes directly on the sheet, not inside groups. Numbers are given after those
  // without a mark are gone, so a plain shape between two placeholders takes none.
  return shapes
    .flatMap(shape => {
      const mark = childOf(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')
      return mark ? [{ shape, said: (name: string) => attributeOf(mark.attributes, name) }] : []
    })
    .map(({ shape, said }, order) => {
      return { type: said('type') ?? '', order, isOwn: isOn(said('hasCustomPrompt')), shape }
    })
}

const kinds: Record<string, DesignPlaceKind> = {
  title: 'title',
  ctrTitle: 'title',
  pic: 'picture',
  media: 'picture',
  clipArt: 'picture',
  chart: 'chart',
  tbl: 'table',
  body: 'text',
  subTitle: 'text',
}

/**
 * Each property is looked for in the layout's shape first, then in the master's title or body, and
 * for letters also in the master's text styles. Without a box in either shape there is no place.
 */
function placeOf(
  { type, order, isOwn, shape }: Placeholder,
  ofMaster: Placeholder[],
  styles: XmlElement | undefined,
  page: TemplateParts['size'],
): ReadPlace | undefined {
  const { cx, cy } = page
  const isTitle = titleTypes.includes(type)
  const above = ofMaster.find(one => one.type === (isTitle ? 'title' : 'body'))?.shape
  const box = [shape, above].flatMap(one => frameOf(childOf(one, 'p:spPr', 'a:xfrm')) ?? [])[0]
  // What lies beside the page is never seen.
  if (!box || box.x + box.w / 2 < 0 || box.x + box.w / 2 > cx || box.y + box.h / 2 < 0 || box.y + box.h / 2 > cy)
    return undefined
  const levels = [
    ...[shape, above].map(one => childOf(one, 'p:txBody', 'a:lstStyle', 'a:lvl1pPr')),
    childOf(styles, isTitle ? 'p:titleStyle' : 'p:bodyStyle', 'a:lvl1pPr'),
  ]
  const size = levels.map(level => numberIn(childOf(level, 'a:defRPr'), 'sz')).find(Boolean) ?? 1800
  // A "0" is a string that isn't empty, so a layout that says it keeps its direction even if the
  // master has "1".
  const direction = levels.map(level => attributeOf(level?.attributes ?? '', 'rtl')).find(Boolean)
  const paragraphs = elementsOf(childOf(shape, 'p:txBody')).filter(({ name }) => name === 'a:p')
  const prompt = paragraphs.length === 1 && paragraphs[0] ? textInside(paragraphs[0]).trim() : ''
  const known = kinds[type] ?? 'content'
  // Large letters in a narrow place are taken for a figure: at 40 points a letter is about 21
  // wide, so a place of 200 holds 9 and counts, while one of 400 holds 19 and stays text.
  const isFigure = known === 'text' && size >= 3600 && letterRows(box, size).perLine <= 14
  const setting = (name: string) =>
    [shape, above].flatMap(one => attributeOf(childOf(one, 'p:txBody', 'a:bodyPr')?.attributes ?? '', name) ?? [])[0]
  const room = withinMargins(box, setting)
  // A figure is measured on one line, however high its place is.
  const letters = lettersIn(isFigure ? lineOf(room, size) : room, size, prompt, isTitle)
  return {
    kind: isFigure ? 'figure' : known,
    order,
    prompt: prompt || undefined,
    letters,
    ...(known === 'text' && !isFigure && isLongLine(box, size, letters) && { isLine: true }),
    ...(isTitle && setting('vert') === 'eaVert' && { upright: uprightLetters(box, size) }),
    ...(known === 'picture' && { extent: extentOf(box, page), isRound: isRound(shape) }),
    box,
    // Takes the box as an argument, since a place may have grown by the time this is asked. Here
    // the margins count in full, unlike for the letters above.
    inside: box => withinMargins(box, setting, 0),
    size,
    isOwn: isOwn && !!prompt,
    isLeftwards: isOn(direction),
  }
}

/** `counted`: the share of usual margins that no room is lost to. Broad ones may leave a line of a whole page. */
function withinMargins(box: Box, setting: (name: string) => string | undefined, counted = 1): Box {
  // With `counted` at 1, a left margin of 3960000 loses 3868560, and one at or under the usual
  // 91440 loses nothing. With 0, the whole margin is lost. The corner of the box isn't moved, so
  // the result serves for its size only.
  const lost = (side: string, usual: number) => Math.max(0, Number(setting(side) ?? usual) - counted * usual)
  return {
    ...box,
    w: box.w - lost('lIns', 91_440) - lost('rIns', 91_440),
    h: box.h - lost('tIns', 45_720) - lost('bIns', 45_720),
  }
}
