import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Relationship } from '../../../../shared/office/relationships'
import { el, presentationRoot, wrap } from '../../../../shared/office/write-xml'
import type { LaidSlide } from '../../../../shared/slides/elements'
import { languagesIn } from '../../../../shared/slides/language'
import type { DeckWriteInput } from '../deck-write-input'
import { masterColors, shapeTree } from '../package/masters'
import { notesOf, putNotesSlide } from '../package/notes'
import { type OfficePackage, relationship } from '../package/office-package'
import type { SlideWriteContext } from './context'
import { subjectOf } from './descriptions'
import { writeShape } from './shapes'
import { transitions, writeTiming } from './timing'
import type { Scaled } from './units'

export interface SlidesOptions extends Scaled {
  /** The part that a slide is bound to. */
  layout(slide: LaidSlide): string
  /** The notes master's part. There is one when a slide has notes. */
  notesMaster: string
  /** Begins the names of pictures and videos. */
  prefix: string
  /** What lies under a slide's own shapes. */
  look(slide: LaidSlide, relate: Relate, mediaPart: Deck['mediaPart']): SlideLook | undefined
}

/** As markup, but for the last. */
export interface SlideLook {
  bg: string
  shapes?: string
  colors?: string
  hidesLayout?: boolean
}

export type Relate = SlideWriteContext['relate']

type Deck = Pick<SlideWriteContext, 'theme' | 'languages' | 'emuScale' | 'mediaPart'>

/** Puts the slides into the package, with their notes, pictures and videos. Answers their parts. */
export async function writeSlides(
  file: OfficePackage,
  input: DeckWriteInput,
  options: SlidesOptions,
): Promise<string[]> {
  const deck = {
    theme: input.theme,
    languages: languagesIn(input.slides),
    emuScale: options.emuScale,
    mediaPart: mediaParts(file, input.media, options.prefix),
  }
  const parts: string[] = []
  for (const slide of input.slides) {
    parts.push(putSlide(file, slide, parts.length + 1, deck, options))
    await nextTurn() // answers go on streaming while a long deck is written
  }
  return parts
}

/** The entries of the presentation's list of slides. */
export function slideList(slides: readonly Relationship[]): string {
  return slides.map(({ id }, i) => el('p:sldId', { id: 256 + i, 'r:id': id })).join('')
}

function putSlide(file: OfficePackage, slide: LaidSlide, n: number, deck: Deck, options: SlidesOptions): string {
  const part = `ppt/slides/slide${n}.xml`
  const relationships: Relationship[] = []
  const relate: Relate = (type, to) => {
    const id = `rId${relationships.length + 1}`
    relationships.push(relationship(id, type, part, to))
    return id
  }
  relate('slideLayout', options.layout(slide))
  const own = { theme: slide.theme ?? deck.theme, subject: subjectOf(slide), relate }
  const context: SlideWriteContext = { ...deck, ...own, builds: [], videos: [] }
  // The tree that holds them has id 1.
  const written = slide.els
    .filter(({ tpl }) => !tpl)
    .map((element, i) => writeShape(element, { ...context, id: i + 2 }))
  const notes = notesOf(slide)
  if (notes) {
    const notesPart = `ppt/notesSlides/notesSlide${n}.xml`
    putNotesSlide(file, notesPart, { notes, slide: part, master: options.notesMaster }, deck.languages)
    relate('notesSlide', notesPart)
  }
  const look = options.look(slide, relate, deck.mediaPart)
  const xml = presentationRoot(
    'p:sld',
    { showMasterSp: look?.hidesLayout && 0 },
    wrap('p:cSld', look?.bg, shapeTree(look?.shapes, ...written)),
    look?.colors || masterColors,
    slide.transition && transitions[slide.transition],
    writeTiming(context.builds, context.videos),
  )
  file.putXml(part, xml, 'presentationml.slide+xml', relationships)
  return part
}

/** A picture or video is stored once, however many slides show it. */
function mediaParts(file: OfficePackage, media: DeckWriteInput['media'], prefix: string): Deck['mediaPart'] {
  const parts = new Map<string, string>()
  let count = 0
  return (key = '') => {
    if (key.startsWith('tpl:')) return file.has(key.slice(4)) ? key.slice(4) : undefined
    const entry = media.get(key)
    if (!entry || parts.has(key)) return parts.get(key)
    let part: string
    do part = `ppt/media/${prefix}${'path' in entry ? 'media' : 'image'}${++count}.${entry.ext}`
    while (file.has(part)) // the template may be a deck of ours
    file.put(part, 'path' in entry ? entry : entry.data)
    parts.set(key, part)
    return part
  }
}
