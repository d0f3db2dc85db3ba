import { chroma, colorDistance } from '../../../shared/slides/colors'
import { type SlideElement, slideSize } from '../../../shared/slides/elements'
import type { FrameBox, TemplateFrame, TemplateFrames, TemplateParts } from '../../../shared/slides/template'
import { areaOf, bottomOf, overlapOf, rightOf, wholePage } from '../layouts/pieces/geometry'
import { clearest, colorsOn, forLargeWords, forWords, type Palette } from '../look/colors-on'
import type { Ground } from '../look/ground'
import { pageColors } from './drawing/text'
import { contentFrame, type Examples, lookCover, pageFrame, plainFrame, sortExamples } from './example-frames'
import { readExampleSlide } from './example-slide'
import { readLayouts, type TemplateLayout, underlay } from './layouts'
import { isLike, withoutContent } from './own-looks'

/** Draws what lies under a slide. */
export type DrawGround = (under: SlideElement[]) => Promise<Ground>

/** Finds a design for each role that a slide can have: on the template's own slides, else among its layouts. */
export async function readTemplateFrames(parts: TemplateParts, draw: DrawGround): Promise<TemplateFrames> {
  const layouts = [parts, ...parts.others].flatMap(design => readLayouts(design, parts.size))
  const [first] = layouts
  if (!first) throw new Error('the template has no slide layout')
  const layoutOf = (part: string) =>
    layouts.find(layout => layout.part === part) ?? { ...first, part: part || first.part }
  const slides = withoutContent(parts.slides.map(slide => readExampleSlide(slide, layoutOf(slide.layout))))
  const examples = sortExamples(slides)

  const settled = await Promise.all(
    contentCandidates(layouts, examples).map(async ({ frame, bonus }) => {
      const ready = await settle(frame, paletteOf(layoutOf(frame.part)), draw)
      return { frame: ready, score: bonus + suitability(ready, await draw(frame.under)) }
    }),
  )
  const [best] = settled.toSorted((a, b) => b.score - a.score)
  const chosen = best?.frame ?? layoutFrame(first, 'content')
  const { master, context } = layoutOf(chosen.part)
  // A deck keeps to one master where it can.
  const alike = [...layouts.filter(layout => layout.master === master), ...layouts]
  const frames = { content: chosen, ...pagesBeside(chosen, alike, examples) }
  const seen = await seenColors([chosen, frames.cover], draw)
  const ready = (frame: TemplateFrame) => {
    const palette = paletteOf(layoutOf(frame.part))
    return settle(frame, isOfficeBlue(palette) ? { ...palette, accents: [...seen, ...palette.accents] } : palette, draw)
  }
  const [content, cover, section, end, blank] = await Promise.all([
    ready(frames.content),
    ready(frames.cover),
    frames.section && ready(frames.section),
    frames.end && ready(frames.end),
    frames.blank && ready(frames.blank),
  ])
  // A last page with no room for an address is one without words.
  const last = (end?.sub?.h ?? 0) >= leastSub ? end : undefined
  const fonts = { head: context.theme.major, body: context.theme.minor }
  return { fonts, content, cover, section, end: last, blank }
}

/** The frames of the other roles. The first layouts are those of the content's master. */
function pagesBeside(content: TemplateFrame, layouts: TemplateLayout[], { cover, dividers, end }: Examples) {
  const others = layouts.filter(({ title, part }) => title && part !== content.part)
  const page = (role: keyof typeof roles) => {
    const layout = others.find(roles[role])
    return layout && layoutFrame(layout, role)
  }
  // Whatever it is called, a template's first layout is for its first slide.
  const opening = layouts[0]?.title && layoutFrame(layouts[0], 'cover')
  const isDesigned = opening && JSON.stringify(opening.under) !== JSON.stringify(content.under)
  const blank = layouts.find(({ type, title }) => type === 'blank' && !title)
  return {
    cover:
      (cover && pageFrame(cover, 'cover')) ??
      (cover && cover.layout.part !== content.part ? plainFrame(cover, 'cover') : page('cover')) ??
      (isDesigned ? opening : { ...content, role: 'cover' as const, sub: content.body }),
    section: dividers.flatMap(slide => pageFrame(slide, 'section') ?? [])[0] ?? page('section'),
    end: (end && pageFrame(end, 'end')) ?? page('end'),
    blank: blank && layoutFrame(blank, 'blank'),
  }
}

/** Names of layouts in the languages that templates mostly come in. */
const named = {
  section: /section|divider|chapter|abschnitt|kapitel|trenn|intertitre|secci|章节|节标题|过渡|セクション/i,
  end: /thank|closing|^end|danke|schluss|merci|gracias|结束|致谢|谢谢/i,
  special:
    /greet|welcome|begr[uü]|kontakt|contact|agenda|quote|zitat|cita|image|picture|photo|bild|foto|cover|封面|目录|do not|nicht|ne pas|no usar|vertical|vertikal/i,
}

const roles = {
  cover: ({ type, hasCtr, sub, title }: TemplateLayout) => type === 'title' || hasCtr || (!!sub && !!title),
  section: ({ type, name }: TemplateLayout) => type === 'secHead' || named.section.test(name),
  end: ({ name }: TemplateLayout) => named.end.test(name),
}

interface Candidate {
  frame: TemplateFrame
  /** What speaks for it before it is looked at. */
  bonus: number
}

function contentCandidates(layouts: TemplateLayout[], { contents }: Examples): Candidate[] {
  const uses = (part: string) =>
    contents.filter(({ layout }) => layout.part === part).length / Math.max(1, contents.length)
  const bonusOf = ({ type, name, part }: TemplateLayout) => {
    const usual = { obj: 0.15, tx: 0.1, titleOnly: 0.05, twoObj: 0.05 }[type] ?? 0
    return usual - (named.special.test(name) ? 0.4 : 0) + 0.3 * uses(part)
  }
  const ofLayouts = layouts
    .filter(layout => layout.title && !Object.values(roles).some(holds => holds(layout)))
    .map((layout): Candidate => ({ frame: layoutFrame(layout, 'content'), bonus: bonusOf(layout) }))
  const usual = layouts.find(({ type, body }) => type === 'obj' && body) ?? {}
  const ofSlides = contents.flatMap((slide): Candidate[] => {
    const bonus = bonusOf(slide.layout) + 0.05
    const own = contentFrame(slide, usual)
    const plain = { frame: plainFrame(slide, 'content'), bonus }
    const shared = slide.looks.filter(look => contents.some(other => other !== slide && other.looks.some(isLike(look))))
    const design = 0.3 + 0.03 * Math.min(5, shared.length) - 0.1 * lookCover(slide)
    return own ? [{ frame: own, bonus: bonus + design }, plain] : [plain]
  })
  return [...ofLayouts, ...ofSlides]
}

/** How good slides will look in it, 0 to about 1: room, the place of the title, and words that can be read. */
function suitability({ title, body, colors }: TemplateFrame, ground: Ground): number {
  if (!title || !body) return 0
  const room = Math.min(1, body.w / 760) * Math.min(1, body.h / 300) * ground.evenness(body) ** 2
  const apart = 1 - Math.min(1, (4 * areaOf(overlapOf(title, body))) / areaOf(title))
  const heading = Math.min(1, (title.w * title.h) / (600 * 40)) * Math.min(1, title.h / 24) * apart
  return (0.6 * room + 0.4 * heading) * ground.readable(colors?.text ?? '', body, forLargeWords)
}

function layoutFrame(layout: TemplateLayout, role: TemplateFrame['role']): TemplateFrame {
  const { part, name, title, foot, num, bg, deco } = layout
  const body = role === 'cover' ? undefined : (layout.body ?? layout.masterBody)
  const second = layout.sub ?? (role === 'section' || role === 'end' ? layout.body : undefined)
  // Large words beside a section's title are its number.
  const isMark = role === 'section' && (second?.size ?? 0) > 1.4 * (title?.size ?? 40)
  const words = isMark ? { mark: second } : { sub: second }
  return { part, name, role, title, body, ...words, foot, num, under: underlay(bg, deco) }
}

const given = (...colors: (string | undefined)[]) => colors.flatMap(color => color ?? [])

function paletteOf({ context, body, title }: TemplateLayout): Palette {
  const { scheme } = context.theme
  const { text, background } = pageColors(context)
  return {
    texts: given(body?.color, text, title?.color, background, scheme.dk2, scheme.lt2),
    accents: given(...[1, 2, 3, 4, 5, 6].map(n => scheme[`accent${n}`])),
  }
}

/** Office's own main colours: a template that has them has set no colours, but only used some. */
const officeBlues = ['#4472C4', '#4F81BD', '#5B9BD5', '#156082', '#18A303']
const isOfficeBlue = ({ accents }: Palette) => officeBlues.includes(accents[0] ?? '')

async function seenColors(frames: TemplateFrame[], draw: DrawGround): Promise<string[]> {
  const titles = frames.flatMap(({ title }) => title?.color ?? []).filter(color => chroma(color) >= 40)
  const grounds = await Promise.all(frames.map(({ under }) => draw(under)))
  const all = [...titles, ...grounds.flatMap(ground => ground.vivid())]
  return all.filter((color, i) => all.slice(0, i).every(other => colorDistance(color, other) > 90)).slice(0, 4)
}

/** Looks at what lies beneath a frame: its boxes keep clear of pictures and shapes, and get colours that can be read. */
async function settle(frame: TemplateFrame, palette: Palette, draw: DrawGround): Promise<TemplateFrame> {
  const ground = await draw(frame.under)
  const place = (box: FrameBox | undefined, ratio: number) => {
    if (!box) return undefined
    const clear = { ...box, ...ground.clearPart(box) }
    return { ...clear, color: clearest([...given(box.color), ...palette.texts], ground, clear, ratio) }
  }
  const onPage = (box: FrameBox) => ({ ...box, y: Math.min(box.y, slideSize.h - 4 - Math.max(box.h, 14)) })
  const onPlain = (box?: FrameBox) => (box && ground.evenness(box) >= plain ? onPage(box) : undefined)
  const title = roomier(place(frame.title, forLargeWords), frame.role, ground)
  const [foot, num] = [frame.foot, frame.num].map(box => place(onPlain(box), forWords))
  const [heading, sub] = title && frame.role !== 'content' ? besideTitle(title, frame.sub, ground) : [title, frame.sub]
  const body = place(frame.body, forWords)
  return {
    ...frame,
    title: heading,
    body: body && frame.role === 'content' ? between(body, title, [foot, num]) : body,
    sub: place(sub, forWords),
    mark: place(frame.mark, forLargeWords),
    foot,
    num,
    colors: colorsOn(ground, body ?? title ?? wholePage, {
      ...palette,
      texts: [...given(body?.color), ...palette.texts],
    }),
  }
}

/** On a page of its own, a title whose box holds one line grows upwards. */
function roomier(title: FrameBox | undefined, role: TemplateFrame['role'], ground: Ground): FrameBox | undefined {
  if (!title || role === 'content' || title.h > 80) return title
  return { ...title, ...ground.withRoomAbove(title, 110), anchor: 'bottom' }
}

const leastSub = 48
/** From this evenness on, words have the ground for themselves. */
const plain = 0.85

/** A place for the words that go with a title: their own, else below it, with it in its box if that is high, or above. */
function besideTitle(title: FrameBox, own: FrameBox | undefined, ground: Ground): [title: FrameBox, sub: FrameBox] {
  const small = { ...title, size: undefined, bold: false }
  const below: FrameBox = { ...small, y: bottomOf(title) + 10, h: leastSub, anchor: 'top' }
  const isFree = own && areaOf(overlapOf(own, title)) < 0.15 * areaOf(own)
  const ownPlace = isFree && { ...own, y: own.y > title.y ? Math.max(own.y, bottomOf(title) + 4) : own.y }
  for (const place of ownPlace ? [ownPlace, below] : [below]) {
    const { align = title.align } = place
    // Only the words have to be clear of things, and a line of them is rarely full.
    const x = place.x + { l: 0, c: 0.25, r: 0.5 }[align ?? 'l'] * place.w
    const { h } = ground.clearBelow({ ...place, x, w: place.w / 2 }, 150)
    const clear = { ...place, align, h }
    if (h >= leastSub && (place === ownPlace || ground.evenness(clear) >= plain)) return [title, clear]
  }
  const above: FrameBox = { ...small, y: title.y - 90, h: 80, anchor: 'bottom' }
  if (title.h < 80 && above.y > 10 && ground.evenness(above) >= plain) return [title, above]
  const h = 0.55 * title.h
  return [
    { ...title, h, anchor: 'bottom' },
    { ...small, y: title.y + h + 6, h: title.h - h, anchor: 'top' },
  ]
}

/** A title that is higher than the body may not reach into it, nor may the foot. */
function between(body: FrameBox, title: FrameBox | undefined, feet: (FrameBox | undefined)[]): FrameBox {
  const meets = (box: FrameBox) => rightOf(box) > body.x && box.x < rightOf(body)
  const top = title && title.y < body.y && meets(title) ? Math.min(bottomOf(title), body.y + 0.3 * body.h) : body.y
  const below = feet.flatMap(foot => (foot && foot.y > body.y + 0.7 * body.h && meets(foot) ? foot.y - 8 : []))
  const y = Math.max(body.y, top)
  return { ...body, y, h: Math.min(bottomOf(body), ...below) - y }
}
