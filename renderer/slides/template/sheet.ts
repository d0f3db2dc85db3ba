import type { SlideElement } from '../../../shared/slides/elements'
import { pageLike, type TemplatePart, type TemplateParts, type TemplateSlide } from '../../../shared/slides/template'
import { backgroundFill, pageFilledWith } from './drawing/background'
import { slideMapping } from './drawing/placement'
import { treeElements } from './drawing/shapes'
import { type PartContext, readTheme } from './drawing/theme'
import {
  attribute,
  child,
  descendants,
  flag,
  type Node,
  type Placeholder,
  placeholdersOf,
  readOnce,
  rootOfSlide,
} from './nodes'

/** What a slide has from its layout and that one's master. */
export interface Sheet {
  /** For the slide's own shapes. */
  context: PartContext
  /** The places of the layout, and those of the master. */
  above: Placeholder[][]
  /** The element that says which of the theme's colours they swap. */
  colors?: string
  /** The background, with what both draw on it. */
  under: SlideElement[]
}

type Inheriting = Pick<TemplateSlide, 'layout' | 'rels'> & { root?: Node }

/** Stands for the slide's number in what its master and layout draw. */
export const anyNumber = '‹#›'

export function openSheet(template: TemplateParts, { layout: part, rels, root }: Inheriting): Sheet | undefined {
  const designs = [template, ...template.others]
  const design = designs.find(({ layouts }) => layouts.some(layout => layout.part === part))
  const layout = design?.layouts.find(layout => layout.part === part)
  if (!design || !layout) return undefined
  const [ofMaster, ofLayout] = [soundRootOf(design.master), soundRootOf(layout)]
  const page = pageLike(template.size)
  const theme = readTheme(design)
  // Some swap what is dark and what is light, also in what their master draws.
  const swap = [root, ofLayout].map(one => child(one, 'clrMapOvr', 'overrideClrMapping')).find(Boolean)
  const map = [...((swap ?? child(ofMaster, 'clrMap'))?.attributes ?? [])].map(({ name, value }) => [name, value])
  const shared = {
    pal: { scheme: theme.scheme, map: Object.fromEntries(map) },
    theme,
    media: template.media,
    page,
    k: page.w / template.size.cx,
    textStyles: child(ofMaster, 'txStyles'),
  }
  const pages = [
    { root: ofMaster, rels: design.master.rels },
    { root: ofLayout, rels: layout.rels },
    { root, rels },
  ].map(one => ({ cSld: child(one.root, 'cSld'), context: { ...shared, rels: one.rels } }))
  const fills = pages.flatMap(({ cSld, context }) => backgroundFill(cSld, context) ?? [])
  const ground = fills.at(-1)
  const isHidden = [ofLayout, root].map(below => flag(below, 'showMasterSp') === false)
  const draw = () =>
    [ofMaster, ofLayout].flatMap((sheet, i) => {
      const { cSld, context } = pages[i] as (typeof pages)[number]
      if (!sheet || isHidden.slice(i).includes(true)) return []
      countPage(sheet, anyNumber)
      return treeElements(child(cSld, 'spTree'), slideMapping(context.k), { ...context, ground })
    })
  // All slides of a layout that change nothing of this share it, and drawings are large.
  const drawings = drawingsOn(layout)
  const kind = JSON.stringify([map, isHidden, ground])
  const drawn = drawings.get(kind) ?? draw()
  drawings.set(kind, drawn)
  return {
    context: { ...shared, rels, ground },
    above: [ofLayout, ofMaster].map(sheet => placeholdersOf(child(sheet, 'cSld', 'spTree'))),
    colors: swap?.parentElement ? new XMLSerializer().serializeToString(swap.parentElement) : undefined,
    under: [pageFilledWith(ground, page), ...drawn],
  }
}

const drawingsOn = readOnce((_: TemplatePart) => new Map<string, SlideElement[]>())

/** A deck would take the broken part along, and no program could open it. */
function soundRootOf(part: TemplatePart): Node {
  const root = rootOfSlide(part)
  if (part.xml && !root) throw new Error(`the template is damaged: its ${part.part} can't be read`)
  return root
}

/** Writes the number of its page where it is counted. */
export function countPage(root: Element, number: number | string): void {
  for (const field of numbersIn(root)) child(field, 't')?.replaceChildren(`${number}`)
}

const numbersIn = (root: Element) => descendants(root, 'fld').filter(one => attribute(one, 'type') === 'slidenum')

export const isNumbered = (shape: Element) => numbersIn(shape).length > 0
