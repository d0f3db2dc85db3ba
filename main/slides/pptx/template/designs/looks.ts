// A file with several masters may hold several looks: an old and a new one, or a dark and a light one.
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { NamedMaster } from './read-designs'

const fewestSlides = 5
const few = 0.25

/** Marks those whose look only few of the slides have: among the others, a page in it stands out. Covers may have their own. */
export function withRareLooks(
  designs: NamedDesign[],
  masters: NamedMaster[],
  slides: TemplateParts['slides'],
): NamedDesign[] {
  const lookOf = (part = '') => masters.find(master => has(master, part))?.look
  const looks = slides.map(({ layout }) => lookOf(layout))
  const isRare = (look: string | undefined) =>
    !!look &&
    slides.length >= fewestSlides &&
    looks.includes(look) &&
    looks.filter(other => other === look).length <= few * looks.length &&
    ![looks[0], looks.at(-1)].includes(look)
  return designs.map(design => (isRare(lookOf(design.part)) ? { ...design, isRare: true } : design))
}

/**
 * What a deck in a chosen look is made of. The model was told of all designs that the file has, so each can be named, as it
 * was then. Those of other looks are never taken unasked.
 */
export function withOtherLooks(chosen: TemplateParts, whole: TemplateParts): TemplateParts {
  const isOwn = ({ part }: NamedDesign) => has(chosen, part)
  // Beside the others, the cover of another look may stand for its layout.
  const ownOf = (name: string) => chosen.designs?.find(one => one.name === name && !one.slide && isOwn(one))
  const designs = whole.designs?.map(design => (isOwn(design) ? design : (ownOf(design.name) ?? design))) ?? []
  const others = designs.filter(design => !isOwn(design) && !design.isForQuotes)
  return {
    ...chosen,
    spare: [whole, ...whole.others, ...(whole.spare ?? [])].filter(({ master }) => master.part !== chosen.master.part),
    otherSlides: whole.slides.filter(({ layout }) => !has(chosen, layout)),
    designs: [...designs.filter(isOwn), ...others.map(({ end, ...design }) => ({ ...design, isUntold: true }))],
    media: whole.media,
  }
}

const has = ({ layouts }: TemplateDesign, layout: string) => layouts.some(({ part }) => part === layout)
