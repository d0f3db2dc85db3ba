// Many companies have the background on their slides, and not on the layouts that these are made in.
import { isInLogoPlace } from '../../../../../shared/slides/old-pictures'
import type { SlideHabits, TemplateFrame, TemplateGround } from '../../../../../shared/slides/template-frames'
import { type TemplateLayout, underlay } from '../../layouts'
import { child } from '../../nodes'
import type { DesignedSlide } from '../designed-slide'
import type { Examples } from '../sort-examples'
import { firstWord, longest } from '../words/headings'
import { isOfMaster } from './same-looks'

type Grounds = Pick<SlideHabits, 'grounds' | 'groundsInTurn'>

/** By the paths of the layouts: what people put behind their slides in them, where the layout has something else. */
export function groundsOf(layouts: TemplateLayout[], slides: DesignedSlide[], examples: Examples): Grounds {
  const found: Grounds = { grounds: {}, groundsInTurn: {} }
  for (const layout of layouts) {
    const onIt = slides.filter(slide => slide.layout.part === layout.part)
    // A cover that was drawn on the empty layout, or on that of other pages, says nothing about these.
    const isForeign = (slide: DesignedSlide) =>
      slide === examples.cover && (layout.type === 'blank' || (layout.type !== 'title' && onIt.length > 1))
    const ofLayout = onIt.filter(slide => !isForeign(slide))
    const usual = usualGround(ofLayout.length > 0 ? ofLayout : likeIt(layout, examples))
    const isPhotograph =
      usual === examples.cover && layout.pictures.length === 0 && usual?.looks.some(look => look.hasPicture)
    // What a cover shows beside its background is as much its look.
    const isCover = ofLayout.length > 0 && usual?.part === examples.cover?.part
    const looks = isCover ? (usual?.looks ?? []) : []
    const standing = looks.filter(look => isInLogoPlace(look.box, layout.context.page) || isOfMaster(look, layout))
    const own = usual?.bg ?? (isPhotograph ? layout.bg : undefined)
    const bg = own ?? (standing.length > 0 ? layout.bg : undefined)
    if (usual && bg) found.grounds[layout.part] = groundWith(bg, usual, own ? looks : standing)
    else if (!usual) found.groundsInTurn[layout.part] = ownGrounds(ofLayout)
  }
  return found
}

function groundWith(
  bg: TemplateGround['bg'],
  { part, bgXml, words }: DesignedSlide,
  drawn: DesignedSlide['looks'],
): TemplateGround {
  const xml = drawn.map(look => look.xml).join('')
  const title = firstWord(words)
  return {
    bg,
    looks: drawn.flatMap(({ els }) => els),
    copy: { id: `${part} ground`, slide: part, xml, bg: bgXml },
    title: title?.box.color,
    text: longest(words.filter(word => word !== title))?.box.color,
  }
}

/** Each has one in colours of its own. A picture belongs to what one slide said. */
function ownGrounds(slides: DesignedSlide[]): TemplateGround[] {
  if (slides.length < 2 || !slides.every(({ bg, isBare }) => bg || isBare)) return []
  return slides.flatMap(slide => (slide.bg && slide.bg.t !== 'image' ? [groundWith(slide.bg, slide, [])] : []))
}

/** Nobody has made a slide in that layout yet. It may be dark where its sisters are light, or have its own ground. */
function likeIt(layout: TemplateLayout, { cover, dividers, contents }: Examples): DesignedSlide[] {
  const hasOwn = child(layout.sheets.at(-1)?.tree?.parentElement ?? undefined, 'bg')
  if (layout.isSwapped || hasOwn) return []
  const isCover = layout.type === 'title' || layout.hasCtr
  const alike = isCover ? (cover ? [cover] : []) : layout.type === 'secHead' ? dividers : contents
  return alike.filter(slide => slide.layout.master === layout.master)
}

/** One of those slides whose background most of them have. */
function usualGround(slides: DesignedSlide[]): DesignedSlide | undefined {
  const grounds = slides.map(({ bg }) => JSON.stringify(bg))
  return slides.find((_, i) => grounds.filter(other => other === grounds[i]).length > slides.length / 2)
}

export function onGround<Frame extends Pick<TemplateFrame, 'under' | 'copy'>>(
  frame: Frame,
  { bg: own, deco }: TemplateLayout,
  ground: TemplateGround | undefined,
): Frame {
  if (!ground || frame.copy || JSON.stringify(frame.under) !== JSON.stringify(underlay(own, deco))) return frame
  return { ...frame, under: underlay(ground.bg, [...deco, ...ground.looks]), copy: ground.copy }
}
