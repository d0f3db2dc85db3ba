import type { Box, SlideElement, TextPlace } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../shared/slides/template'
import type { FrameBox, TemplateFrames } from '../../../shared/slides/template-frames'
import { areaOf, boxOf, liesInside, rightOf, spanOf } from '../layouts/pieces/geometry'
import { isInColumnOfTitle } from './around-titles'
import { backgroundFill, readBackground } from './drawing/background'
import type { TemplatePalette } from './drawing/colors'
import { nodeBox, slideMapping } from './drawing/placement'
import { treeElements } from './drawing/shapes'
import { linesIn } from './drawing/text'
import { type PartContext, readTheme } from './drawing/theme'
import { attribute, child, flag, type Node, rootOf } from './nodes'
import { standingFooter } from './old-slides/words/old-words'
import {
  bulletRoom,
  datePlaces,
  marksOf,
  numberPlaces,
  type Placeholder,
  type Places,
  placeholderBox,
  placeholdersOf,
  placesOf,
  plateOf,
  textPlacesOf,
} from './placeholders'
import { aroundNumber, withoutOldLine, writtenNumber } from './written-numbers'

/** One of a template's layouts, with all that it inherits from its master. */
export interface TemplateLayout extends Places {
  part: string
  /** The path of its master. */
  master: string
  name: string
  /** Its words are light where those of its master are dark, or the other way round. */
  isSwapped: boolean
  /** What it says it is for: "title", "obj", "secHead" … */
  type: string
  /** The layout has the title of a cover. */
  hasCtr: boolean
  /** Its frames for pictures. */
  pictures: FrameBox[]
  foot?: FrameBox
  /** The same where it stands upright beside the slide. */
  uprightFoot?: FrameBox
  num?: FrameBox
  /** Where its master named the old talk on every slide, perhaps with the page number in the same line (`around`). */
  line?: FrameBox
  date?: FrameBox
  /** Where the layout's master has the body. */
  masterBody?: FrameBox
  texts: TextPlace[]
  marks: TemplateFrames['marks']
  bulletRoom: number
  /** What shows behind a title. */
  plate?: SlideElement
  bg?: SlideElement
  /** The master's decorations, then its own. */
  deco: SlideElement[]
  /** What its master draws, where the layout hides that. */
  hidden: SlideElement[]
  /** What its places for words are filled with. */
  plates: SlideElement[]
  /** And those for subtitles. */
  subPlates: SlideElement[]
  /** What draws them: the master, where the layout shows it, and the layout. */
  sheets: { part: string; tree: Node; context: PartContext }[]
  /** The box that a slide's placeholder inherits. */
  near(placeholder: Placeholder): FrameBox | undefined
  context: PartContext
}

interface Sheet {
  tree: Node
  placeholders: Placeholder[]
  bg?: SlideElement
  deco: SlideElement[]
  context: PartContext
  /** Where it writes the page's number itself. */
  num?: FrameBox
  line?: FrameBox
  /** The master's place for it, where no layout has one. */
  spareNum?: Placeholder
  /** A program made the page larger and left the master's places where they were. */
  isForOtherPage?: boolean
}

export function readLayouts(
  { theme: themeXml, master, layouts }: TemplateDesign,
  size: TemplateParts['size'],
  page: Box,
): TemplateLayout[] {
  const [theme, root] = [readTheme(themeXml), soundRootOf(master)]
  const inColors = (map: TemplatePalette['map']) =>
    readSheet(root, {
      pal: { scheme: theme.scheme, map },
      theme,
      rels: master.rels,
      page,
      k: page.w / size.cx,
      textStyles: child(root, 'txStyles'),
    })
  const map = mapOf(child(root, 'clrMap'))
  const sheet = inColors(map)
  const isNumbered = layouts.some(({ xml }) => xml.includes('type="sldNum"'))
  const spareNum = isNumbered ? undefined : sheet.placeholders.find(({ type }) => type === 'sldNum')
  const isForOtherPage = fitsOtherPage(sheet.placeholders, size.cx)
  return layouts.map(layout => {
    const layoutRoot = soundRootOf(layout)
    // Some layouts swap what is dark and what is light, also in what their master draws.
    const own = child(layoutRoot, 'clrMapOvr', 'overrideClrMapping')
    const isSwapped = !!own && attribute(own, 'bg1') !== map.bg1
    const inherited = isSwapped ? inColors(mapOf(own)) : sheet
    return {
      ...readLayout(layout, layoutRoot, { ...inherited, spareNum, isForOtherPage, part: master.part }),
      isSwapped,
      master: master.part,
    }
  })
}

/** Which of the theme's colours stand for paper, words and the rest. */
const mapOf = (node: Node) => Object.fromEntries([...(node?.attributes ?? [])].map(({ name, value }) => [name, value]))

/** The widths of the pages that programs begin with. */
const usualWidths = [9144000, 12192000]

/** The places lie in the middle of a page of another width. */
function fitsOtherPage(places: Placeholder[], width: number): boolean {
  const all = spanOf(places.flatMap(({ sp }) => nodeBox(sp, slideMapping(1)) ?? []))
  const meant = all && all.x + rightOf(all)
  return (
    !!meant &&
    usualWidths.some(usual => Math.abs(usual - meant) < 0.002 * usual && Math.abs(usual - width) > 0.1 * width)
  )
}

/** A deck would take the broken part along, and no program could open it. */
function soundRootOf({ part, xml }: TemplatePart): Node {
  const root = rootOf(xml)
  if (xml && !root) throw new Error(`the template is damaged: its ${part} can't be read`)
  return root
}

/** What a master and a layout have alike. */
function readSheet(root: Node, around: PartContext): Sheet {
  const context = { ...around, ground: backgroundFill(child(root, 'cSld'), around) ?? around.ground }
  const { tree, line } = withoutOldLine(child(root, 'cSld', 'spTree'), context)
  return {
    tree,
    line,
    placeholders: placeholdersOf(tree),
    bg: readBackground(child(root, 'cSld'), context),
    deco: treeElements(tree, slideMapping(context.k), context),
    context,
    num: writtenNumber(tree, context),
  }
}

const noBox = { w: 0, h: 0 }

function readLayout(
  { part, rels }: TemplatePart,
  root: Node,
  master: Sheet & { part: string },
): Omit<TemplateLayout, 'master' | 'isSwapped'> {
  const { tree, placeholders, bg, deco, context, num, line } = readSheet(root, { ...master.context, rels })
  const boxOf = (placeholder?: Placeholder) => placeholder && placeholderBox(placeholder, master.placeholders, context)
  const showsMaster = flag(root, 'showMasterSp') !== false
  const ofType = (...types: string[]) => placeholders.filter(({ type }) => types.includes(type))
  const [title] = ofType(...titleTypes)
  const inPlace = (place?: Placeholder) => (master.isForOtherPage ? undefined : boxOf(place))
  const plate = (place: Placeholder) => plateOf(place, master.placeholders, context)
  const atFoot = (place?: Placeholder) => {
    const box = inPlace(place)
    // Beside the page's words, a line that stands upright there would run through them if it were level.
    return place && box && !box.turn ? { ...box, plate: plate(place) } : undefined
  }
  const counted = (place?: Placeholder) => {
    const box = atFoot(place)
    return place && box && { ...box, around: aroundNumber(place.sp) }
  }
  const dateIn = (place?: Placeholder) => {
    const box = inPlace(place)
    return place && box && !box.turn ? { ...box, words: wordsOf(place.sp) } : undefined
  }
  const footers = [...ofType('ftr'), ...master.placeholders.filter(({ type }) => type === 'ftr')]
  const ownFoot = inPlace(ofType('ftr')[0])
  const foot = ownFoot && { ...ownFoot, words: footers.flatMap(({ sp }) => standingFooter(wordsOf(sp)) ?? [])[0] }
  // A line under the title may come before the place for points.
  const largestFirst = ofType('body', 'obj').toSorted((a, b) => areaOf(boxOf(b) ?? noBox) - areaOf(boxOf(a) ?? noBox))
  const _inherited = { placeholders: master.placeholders, rels: master.context.rels }
  const type = attribute(root, 'type') ?? ''
  const places = placesOf(placeholders, context.page, type, boxOf)
  const behindTitle = title && plate(title)
  const masterBody = boxOf(master.placeholders.find(({ type }) => type === 'body'))
  const _around = { ...places, body: places.body ?? masterBody }
  const plates = ofType('body', 'obj').flatMap(one => plate(one) ?? [])
  // A topic over the title says nothing about points: those are as the master has them.
  const forPoints = places.body && largestFirst[0]
  return {
    part,
    name: attribute(child(root, 'cSld'), 'name') ?? '',
    type,
    hasCtr: ofType('ctrTitle').length > 0,
    ...places,
    body: isInColumnOfTitle(places, masterBody) ? undefined : withPlate(places.body, plates),
    mark: withPlate(places.mark, plates),
    // LibreOffice writes no styles, and makes up the places without a look at what its masters draw.
    title: places.title && { ...places.title, isMadeUp: !context.textStyles },
    pictures: ofType('pic').flatMap(one => boxOf(one) ?? []),
    foot: foot?.turn ? undefined : foot,
    uprightFoot: foot?.turn ? foot : undefined,
    num: num ?? (showsMaster ? master.num : undefined) ?? counted(numberPlaces(placeholders)[0] ?? master.spareNum),
    line: [line, showsMaster ? master.line : undefined].find(one => one?.around || (one && !foot)),
    date: dateIn(
      datePlaces(placeholders)[0] ?? (places.sub && ofType('body').find(one => asksForDate.test(wordsOf(one.sp)))),
    ),
    texts: textPlacesOf(placeholders, master.placeholders, context),
    marks: marksOf(forPoints, master.placeholders, context, master.context.rels),
    bulletRoom: bulletRoom(forPoints, master.placeholders, context),
    plate: behindTitle && { ...behindTitle, tpl: true },
    masterBody,
    bg: bg ?? master.bg,
    deco: showsMaster ? [...master.deco, ...deco] : deco,
    hidden: showsMaster ? [] : master.deco,
    plates,
    subPlates: ofType('subTitle').flatMap(one => plate(one) ?? []),
    sheets: [...(showsMaster ? [master] : []), { part, tree, context }],
    near({ type, idx }) {
      const alike = [...ofType(type), ...(titleTypes.includes(type) ? ofType(...titleTypes) : [])]
      const ofMaster = titleTypes.includes(type) ? master.placeholders.find(one => one.type === 'title') : undefined
      return boxOf(alike.find(one => idx && one.idx === idx) ?? alike[0] ?? ofMaster)
    },
    context,
  }
}

/** With its fill and outline, where it is one place and not several together. */
function withPlate(box: FrameBox | undefined, plates: SlideElement[]): FrameBox | undefined {
  const plate = box && plates.find(one => liesInside(box, boxOf(one), 2))
  return plate ? { ...box, plate } : box
}

function wordsOf(sp: Element): string {
  return linesIn(child(sp, 'txBody')).join('\n').trim()
}

/** On a cover, a place of its own: "City, date". */
const asksForDate = /\b(date|dat[ou]m?|fecha|data|pvm|tarih)\b|日付|日期|날짜|дата/i

/** What lies under a slide. */
export function underlay(bg: SlideElement | undefined, decorations: SlideElement[]): SlideElement[] {
  return [...(bg ? [bg] : []), ...decorations]
}
