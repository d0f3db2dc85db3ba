/*
 * Turns the icon names on slides into outlines and gives these to the designs that the slides use.
 * withNewIcons first finds out which designs are asked for and whether their old icons were lines,
 * then looks up each name in the fitting set of outlines. A slide that gets its icons is pointed
 * to a copy of its design that holds them; the job that came in stays as it was. What went wrong
 * is kept by slide number until there is a layout, when tellOfIcons passes it on.
 */
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { LayoutResult } from '../../../shared/slides/elements'
import type { PathSegment } from '../../../shared/slides/paths'
import { slideAt, type TemplateParts } from '../../../shared/slides/template'
import type { NamedDesign } from '../../../shared/slides/template-designs'
import { medianOf } from '../layouts/pieces/geometry'
import { parsePathData } from '../layouts/values/path-data'
import { tellingOf } from '../look/looked'
import { inkOfPicture } from '../pictures/ink'
import { leavesOf } from '../template/designs/leaves'
import { pictureIn } from '../template/drawing/paint'
import { slideMapping } from '../template/drawing/placement'
import { child, rootOfSlide } from '../template/nodes'

/** How people call icons that have other names here. */
const alsoCalled: Record<string, string> = {
  alert: 'warning',
  analytics: 'chart-line-up',
  award: 'medal',
  battery: 'battery-high',
  bike: 'bicycle',
  bolt: 'lightning',
  box: 'package',
  building: 'buildings',
  cart: 'shopping-cart',
  close: 'x',
  cog: 'gear',
  cost: 'coins',
  costs: 'coins',
  data: 'database',
  delivery: 'truck',
  doctor: 'stethoscope',
  document: 'file-text',
  dollar: 'currency-dollar',
  eco: 'leaf',
  education: 'graduation-cap',
  email: 'envelope',
  energy: 'lightning',
  euro: 'currency-eur',
  global: 'globe',
  goal: 'target',
  growth: 'trend-up',
  home: 'house',
  idea: 'lightbulb',
  innovation: 'lightbulb',
  law: 'scales',
  legal: 'scales',
  location: 'map-pin',
  machine: 'gear-six',
  mail: 'envelope',
  maintenance: 'wrench',
  message: 'chat-circle',
  oil: 'drop',
  partnership: 'handshake',
  people: 'users',
  person: 'user',
  planning: 'calendar-check',
  production: 'factory',
  quality: 'seal-check',
  report: 'file-text',
  road: 'road-horizon',
  safety: 'hard-hat',
  savings: 'piggy-bank',
  science: 'flask',
  search: 'magnifying-glass',
  secure: 'shield-check',
  security: 'shield-check',
  settings: 'gear',
  ship: 'boat',
  shipping: 'truck',
  shop: 'storefront',
  solar: 'solar-panel',
  speed: 'gauge',
  store: 'storefront',
  support: 'headset',
  sustainability: 'leaf',
  team: 'users-three',
  time: 'clock',
  tools: 'wrench',
  training: 'chalkboard-teacher',
  transport: 'truck',
  turbine: 'windmill',
  water: 'drop',
  web: 'globe',
  world: 'globe',
}

/**
 * Path data by icon name, with hyphens between the words of a name.
 */
type Outlines = Record<string, string>

/** By its name, whatever stands before or after that: "ShoppingCart", "delivery truck", "clock icon". */
function outlineOf(icon: string, outlines: Outlines): PathSegment[] | undefined {
  // Without hyphens, "shoppingcart" finds "shopping-cart" however the words were joined or parted.
  const names = new Map(Object.keys(outlines).map(name => [name.replaceAll('-', ''), name]))
  // Splits at signs and spaces, and where a capital follows a small letter: "ShoppingCart" gives
  // "shopping" and "cart".
  const words = icon.split(/[^A-Za-z\d]+|(?<=[a-z])(?=[A-Z])/).map(word => word.toLowerCase())
  const own = words.filter(word => word && !/^(ph|icon|fill|bold|regular|thin|duotone)$/.test(word))
  // Also a weight, but there are traffic lights.
  const unweighted = own.filter(word => word !== 'light')
  // The whole name goes first, then single words from the last to the first, as the last one
  // mostly names the thing: "delivery truck" is a truck. At each step, a name in `alsoCalled` goes
  // before an icon's own. `hasOwn` keeps words such as "constructor" from finding what every
  // object has.
  const found = [own.join(''), unweighted.join(''), ...own.toReversed()].flatMap(
    name => (Object.hasOwn(alsoCalled, name) ? alsoCalled[name] : names.get(name)) ?? [],
  )
  return parsePathData((found[0] && outlines[found[0]]) || '') ?? undefined
}

/**
 * Icons count only on slides with a design; on others they are passed over.
 */
const iconsOn = (slide: SlideSpec) => (slide.layout === 'design' ? (slide.icons ?? []) : [])

/** Of what the strokes of an icon cover: wider ones are no lines, but fill it. */
const widestLine = 0.14

/** Where its old icons are pictures, only these show whether they are drawn in lines. */
async function withInks(
  design: NamedDesign,
  template: TemplateParts,
  inkOf: typeof inkOfPicture,
): Promise<NamedDesign> {
  const slide = slideAt(template, design.slide)
  const tree = child(slide && rootOfSlide(slide), 'cSld', 'spTree')
  if (!slide || !tree || !design.oldIcons) return design
  const leaves = leavesOf(tree, slideMapping(1))
  // The old icons are numbers into the leaves of the slide. Those that aren't pictures drop out
  // here.
  const pictures = design.oldIcons.flatMap(order => pictureIn(child(leaves[order]?.node, 'blipFill'), slide.rels) ?? [])
  const read = pictures.map(async part => [part, await inkOf(template.media[part] ?? '')] as const)
  // Kept by the name of the picture, so one that is used at several parts counts once for the
  // median.
  const inks = Object.fromEntries((await Promise.all(read)).flatMap(([part, ink]) => (ink ? [[part, ink]] : [])))
  const strokes = Object.values(inks).map(({ stroke }) => stroke)
  // Without a readable picture, the design keeps what it already says about lines.
  if (strokes.length === 0) return design
  // One odd picture doesn't decide: strokes of 0.03, 0.05 and 0.2 have the median 0.05, so these
  // are lines.
  return { ...design, iconInks: inks, hasLineIcons: medianOf(strokes) < widestLine }
}

/** What is wrong with the icons of a slide, by its place in the deck. */
type Faults = Map<number, string>

/** Slides that name icons are in designs that have these at their parts. */
export async function withNewIcons<Job extends { deck: DeckSpec; template?: TemplateParts }>(
  job: Job,
  inkOf = inkOfPicture,
): Promise<Job & { faults: Faults }> {
  const { deck, template } = job
  const faults: Faults = new Map()
  // Decks that name no icons end here, before any outlines are loaded.
  if (!template?.designs || !deck.slides.some(slide => iconsOn(slide).length > 0)) return { ...job, faults }
  const nameOn = (slide: SlideSpec) => (iconsOn(slide).length > 0 && slide.layout === 'design' && slide.design) || ''
  // Only designs of slides with icons go on, so that the pictures in others needn't be read.
  const named = new Set(deck.slides.map(nameOn))
  const asked = template.designs.filter(({ name }) => named.has(name)).map(design => withInks(design, template, inkOf))
  const designs = await Promise.all(asked)
  const { default: filled } = await import('virtual:icon-outlines')
  // The second set is loaded only if a design needs it. Otherwise `lines` is just the filled set,
  // and no slide picks it.
  const { default: lines } = designs.some(design => design.hasLineIcons)
    ? await import('virtual:icon-lines')
    : { default: filled }
  const own: NamedDesign[] = []
  const slides = deck.slides.map((slide, i) => {
    const icons = iconsOn(slide)
    const design = designs.find(({ name }) => name === nameOn(slide))
    if (!design) return slide
    const outlines = design.hasLineIcons ? lines : filled
    // A design may show fewer parts than it has. Icons beyond `shown` are neither looked up nor
    // called unknown.
    const { parts = [], shown = parts.length, oldIcons } = design
    const found = icons.slice(0, shown).map(icon => outlineOf(icon, outlines))
    const unknown = icons.filter((_, at) => at < shown && !found[at])
    // A dot among icons is less of a gap than a row without any.
    const isMostlyKnown = unknown.length <= found.length / 2
    // One unknown name of two gives a circle. Two of three are too many: their places stay empty,
    // and the slide then keeps its old design.
    const newIcons = found.map(icon => icon ?? (isMostlyKnown ? outlineOf('circle', outlines) : undefined))
    // Only the first that applies is told: no place for icons, then unknown names, then too few of
    // them.
    const fault = !oldIcons
      ? 'its icons have no effect: the design has none — leave them out'
      : unknown.length > 0
        ? `there is no icon called ${unknown.map(name => JSON.stringify(name)).join(', ')} — give other names`
        : newIcons.length < shown && `it needs ${shown} icons, one for each part`
    if (fault) faults.set(i, fault)
    // This doesn't go by the fault: a slide with a circle for an unknown name goes on and has its
    // fault told as well.
    if (!oldIcons || newIcons.filter(Boolean).length < shown) return slide
    // With the icons in its name, slides that share a design but not their icons don't get each
    // other's.
    const name = `${design.name} with ${icons.join()}`
    // There is one for each shown part by now, so nothing drops out, and the order still fits that
    // of the parts.
    own.push({ ...design, name, newIcons: newIcons.flatMap(icon => (icon ? [icon] : [])) })
    return { ...slide, design: name }
  })
  // The old designs stay in the list, since slides without new icons still go by their names.
  return {
    ...job,
    deck: { ...deck, slides },
    template: { ...template, designs: [...template.designs, ...own] },
    faults,
  }
}

/**
 * The numbers are places in the deck, so it must have its slides in the same order as the one
 * given to withNewIcons.
 */
export function tellOfIcons(laid: LayoutResult, deck: DeckSpec, faults: Faults): void {
  for (const [i, fault] of faults) tellingOf(laid, deck, i).tell(fault)
}
