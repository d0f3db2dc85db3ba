import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, TextPlace } from '../../../../shared/slides/elements'
import { named } from '../../../../shared/slides/layout-names'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, liesInside, middleAcross, middleDown } from '../../layouts/pieces/geometry'
import { isQuoted } from '../../layouts/pieces/quotation'
import type { Ground } from '../../look/ground'
import { isForQuotes, isForWords, layoutFrame, roles } from '../layout-roles'
import type { TemplateLayout } from '../layouts'
import type { DesignedSlide } from '../old-slides/designed-slide'
import { pageFrame, plainFrame } from '../old-slides/example-frames'
import { smallPicture } from '../old-slides/slide-look'
import type { Examples } from '../old-slides/sort-examples'
import { isContents } from '../old-slides/words/old-words'
import { withRoomForParts } from './rows-for-parts'

/** The frames of the other roles. The first layouts are those of the content's master. */
export function pagesBeside(
  content: TemplateFrame,
  layouts: TemplateLayout[],
  { cover: first, dividers, contents, end }: Examples,
) {
  const usual = layouts.find(({ part }) => part === content.part)
  // Where there is a layout for covers, an empty first slide on another is none, nor is the only slide or a usual page.
  const isExample = first?.words.length === 0 || dividers.length + contents.length === 0 || (!!first && isUsual(first))
  const isPage = isExample && !!first && !roles.cover(first.layout) && layouts.some(roles.cover)
  // Another master than that of the content says by itself that a slide is none.
  const isOther = !!first && first.layout.master !== usual?.master
  const cover = isPage && !(isOther && first.places.title) ? undefined : first
  const others = layouts.filter(({ title, part }) => title && part !== content.part)
  const forWords = others.filter(isForWords)
  // Where the slides carry the look, a bare layout is what their program began with.
  const isUnused = ({ deco, bg }: TemplateLayout) =>
    !!content.copy?.xml && deco.length === 0 && JSON.stringify(bg) === JSON.stringify(usual?.bg)
  const page = (role: keyof typeof roles, among = others) => {
    const layout = among.filter(isForLogo).find(roles[role])
    return layout && !isUnused(layout) ? layoutFrame(layout, role) : undefined
  }
  const subOf = (master: string) => layouts.find(layout => layout.master === master && roles.cover(layout))?.sub
  // Whatever it is called, a template's first layout is for its first slide.
  const opening = layouts[0]?.title && layoutFrame(layouts[0], 'cover')
  const isDesigned = opening && JSON.stringify(opening.under) !== JSON.stringify(content.under)
  const blank = layouts.find(({ type, title }) => type === 'blank' && !title)
  const listed = (isNamed: (name: string) => boolean) => {
    const layout = others.find(one => isNamed(one.name) && one.master === usual?.master && isForListAlone(one))
    const frame = layout && layoutFrame(layout, 'content')
    return frame && (withRoomForParts(frame, layout) ?? { ...frame, isForList: true })
  }
  // A picture in a place goes with its slide, unless that is the cover or the last one. A logo alone doesn't fill the page.
  const isOpener = ({ layout, looks }: DesignedSlide) =>
    isForWords(layout) || looks.some(look => look.hasPicture && look.share >= smallPicture)
  const openers = dividers.filter(slide => isOpener(slide) && !showsQuote(slide))
  // A list of contents has numbers, too.
  const isSaid = ({ type }: TemplateLayout) => Number(type === 'secHead')
  const forSections = forWords
    .filter(one => isSaid(one) || !isForAgenda(one.name))
    .toSorted((one, other) => isSaid(other) - isSaid(one))
  const opener =
    openers.flatMap(slide => pageFrame(slide, 'section') ?? [])[0] ??
    page('section', forSections) ??
    openers.flatMap(({ layout }) => (layout.part === content.part ? [] : layoutFrame(layout, 'section')))[0]
  const drawn = layouts.find(({ part }) => part === opener?.part)
  const withParts = opener && drawn && withRoomForParts(opener, drawn)
  return {
    cover:
      (cover && pageFrame(cover, 'cover')) ??
      (cover && cover.layout.part !== content.part
        ? { sub: subOf(cover.layout.master), ...plainFrame(cover, 'cover') }
        : page('cover')) ??
      (isDesigned ? opening : { ...content, role: 'cover' as const, sub: content.body }),
    section: withParts ? { ...withParts, isForParts: true } : opener,
    quote: page('quote'),
    agenda: listed(isForAgenda) ?? (withParts && { ...withParts, role: 'content' as const, sub: undefined }),
    references: listed(name => named.references.test(name)),
    end: (end && pageFrame(end, 'end')) ?? page('end', forWords),
    blank: blank && layoutFrame(blank, 'blank'),
  }
}

const showsQuote = ({ layout, words }: DesignedSlide) => isForQuotes(layout) || words.some(({ text }) => isQuoted(text))

/** Nothing is drawn on it, and its heading stands where the other pages have theirs, or is that of an agenda. */
function isUsual({ looks, bg, words, alike }: DesignedSlide): boolean {
  const heading = words.find(({ ph }) => titleTypes.includes(ph))
  return looks.length === 0 && !bg && !!heading && (alike.includes(heading) || isContents([heading]))
}

/** "Two contents" are those of a page. */
const isForAgenda = (name: string) => isContents([{ text: name.replace(/(?<=\S)(?<!\bof) contents\b/gi, '') }])

/** What is drawn for other words beside the list would stay empty. */
function isForListAlone({ body, texts, deco, context: { page } }: TemplateLayout): boolean {
  const boxes = deco.flatMap(one => ('h' in one && one.h > 0.3 * page.h && areaOf(one) < 0.5 * areaOf(page) ? one : []))
  const isInBox = ({ look }: TextPlace) => boxes.some(box => !!look?.box && liesInside(look.box, box, 2))
  const others = texts.filter(({ type = '' }) => !titleTypes.includes(type))
  return !!body && (others.every(isInBox) || !others.some(isInBox))
}

/** A logo that was put on the master is for its paper. */
export const isForLogo = ({ isSwapped, deco }: TemplateLayout) =>
  !isSwapped || !deco.some(one => one.t === 'image' && one.h < 80)

/** A template may have no cover, but begin with a usual page: then the title stands large in its middle. */
export function asOpening(cover: TemplateFrame, { title: usual, under }: TemplateFrame, ground: Ground): TemplateFrame {
  const { title } = cover
  const { page } = ground
  const isUsual = !!title && !!usual && Math.abs(title.y - usual.y) < 3 && middleDown(title) < 0.33 * page.h
  if (!isUsual || title.turn || JSON.stringify(cover.under) !== JSON.stringify(under)) return cover
  // It would be left empty.
  if (isOnBand(title, ground)) return cover
  if (isBetweenOrnaments(title, page)) {
    const words = cover.sub && { ...cover.sub, align: title.align, anchor: 'middle' as const, size: 22 }
    return { ...cover, title: { ...title, isBetween: true }, sub: words }
  }
  return { ...cover, ...cover.untitled, ...inMiddle(title, page) }
}

/** A title in large letters, and words under it. */
export function inMiddle(title: FrameBox, page: Box): Required<Pick<TemplateFrame, 'title' | 'sub'>> {
  return {
    title: { ...title, y: 0.26 * page.h, h: 0.26 * page.h, size: Math.max(title.size ?? 28, 40), anchor: 'bottom' },
    sub: { ...title, y: 0.55 * page.h, h: 0.27 * page.h, size: 22, bold: false, caps: false, anchor: 'top' },
  }
}

/** Nobody makes a title so narrow but for what is drawn at both of its sides. */
function isBetweenOrnaments({ align, w, ...title }: FrameBox, page: Box): boolean {
  return align === 'c' && w < 0.5 * page.w && Math.abs(middleAcross({ ...title, w }) - page.w / 2) < 12
}

/** A band or a ribbon is drawn there. */
export function isOnBand(title: Box, ground: Ground): boolean {
  const place = { ...title, w: 0.7 * title.w, h: 2 * Math.max(title.h, 50) }
  return colorDistance(ground.main(title), ground.main(ground.page)) > 40 && ground.evenness(place) < 0.9
}
