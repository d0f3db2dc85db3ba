import { rm, stat } from 'node:fs/promises'
import { messageOf } from '../../../shared/basics/values'
import type { DeckRecord } from '../../../shared/chat/chat'
import { attachmentUrl } from '../../../shared/chat/conversation'
import type { MediaIndex } from '../../../shared/media/media-item'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide, Size } from '../../../shared/slides/elements'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { storeFile } from '../../shell'
import type { NormalizedDeck } from '../deck/deck'
import { withAddresses } from '../deck/deck-media'
import { type DeckWriteInput, type LoadedTemplate, loadPptxTemplate, sayingAnew, writeDeck } from '../pptx'
import { deckFileName, type SlidesContext, shortMessage } from '../tool-context'
import { drawDeck } from '../window/draw-deck'
import { lightParts } from '../window/pictures'
import { embedMedia } from './embedded-media'

/** A deck that has been drawn, written and stored. */
export interface MadeDeck extends NormalizedDeck {
  id: string
  /** The PowerPoint file. */
  file: { src: string; name: string; bytes: number }
  /** Address of the deck as written, for later changes. */
  spec: string
  laid: LaidSlide[]
  page: Size
  /** A JPEG of each slide, and their addresses. */
  shots: Uint8Array[]
  previews: string[]
  templateName?: string
  /** Other versions that were made of the same deck since. What they changed isn't in this one. */
  beside: string[]
  /** At least one video is in the file. */
  playsVideos: boolean
  /** What isn't shown, or didn't fit. */
  warnings: string[]
}

export type DeckStage = 'layout' | 'render' | 'write'
type Progress = (stage: DeckStage, done: number, total: number) => void

/** Nothing is stored before the PowerPoint file is whole, so a stop or a failure leaves nothing behind. */
export async function makeDeck(
  normalized: NormalizedDeck,
  context: SlidesContext,
  progress: Progress,
): Promise<MadeDeck> {
  const { index, signal } = context
  const { title, theme, slides } = normalized.deck
  progress('layout', 0, 1)
  const template = await templateOf(normalized.deck, context)
  const { deck, used } = withAddresses(normalized.deck, index)
  const { media, notes, losses } = await embedMedia(used, context)
  const look = { template: template?.parts, signal, progress }
  const { laid, shots, parts } = await drawDeck(context.window, deck, look)

  progress('write', 0, 1)
  const file = await storeDeck(context, {
    title,
    theme: laid.theme,
    slides: laid.slides,
    media: new Map([...media, ...parts]),
    author: deck.author,
    fixedWords: deck.fixedWords,
    template,
    copies: laid.copies,
  })
  const previews = await Promise.all(shots.map(shot => storeFile(context, 'slide.jpg', shot)))
  const spec = await storeFile(context, 'slides.json', Buffer.from(JSON.stringify(normalized.deck)))
  const { src, bytes } = file
  const from = normalized.edit?.from
  const beside = from ? versionsSince(from, context.decks) : []
  const { id } = index.addDeck({ ...{ spec, src, bytes, title, theme, previews, from }, slides: slides.length })
  const misfits = [...laid.warnings, ...checkPdfFigureSizes(laid.slides, index, slides)]
  return {
    ...normalized,
    id,
    file,
    spec,
    laid: laid.slides,
    page: laid.page,
    shots,
    previews,
    beside,
    templateName: template?.name,
    playsVideos: [...media.values()].some(entry => 'path' in entry),
    warnings: [...normalized.losses, ...losses, ...misfits].slice(0, 30),
    notes: [...normalized.notes, ...notes],
  }
}

/** All that was made of a deck, also of its versions. */
function versionsSince(id: string, decks: readonly DeckRecord[]): string[] {
  const versions = [id]
  for (const deck of decks) if (deck.from && versions.includes(deck.from)) versions.push(deck.id)
  return versions.slice(1)
}

/** `ref`: the template's address. */
export function openTemplate(ref: string, { templates, attachments }: SlidesContext): Promise<LoadedTemplate> {
  const name = templates.find(sent => sent.ref === ref)?.name ?? 'template.pptx'
  return loadPptxTemplate({ ref, name }, { attachments })
}

/** With parts that are fit to be drawn from. */
async function templateOf(
  { template: ref, fixedWords }: DeckSpec,
  sources: SlidesContext,
): Promise<LoadedTemplate | undefined> {
  if (!ref) return undefined
  try {
    const template = await openTemplate(ref, sources)
    const parts = fixedWords ? sayingAnew(template.parts, fixedWords) : template.parts
    return { ...template, parts: await lightParts(sources.window, parts) }
  } catch (error) {
    const message = messageOf(error)
    throw new Refusal(
      translate('模板读不了：{0}', shortMessage(message)),
      `the template can't be read (${message}) — make the deck without it (with template: "none"), or ask the user for the .pptx file again.`,
    )
  }
}

/** The labels of a printed figure have about 8 points. Below this scale nobody in a room reads them. */
const leastScale = 1.15

/** Warns of figures out of a PDF that are shown too small, once for each on a slide. */
function checkPdfFigureSizes(laid: readonly LaidSlide[], index: MediaIndex, written: readonly SlideSpec[]): string[] {
  return laid.flatMap(({ els }, i) => {
    const warnings = new Map<string, string>()
    for (const image of els.filter(element => element.t === 'image')) {
      const { id, pt } = index.items.find(({ ref, from }) => ref === image.src && from === 'pdf') ?? {}
      if (!id || !pt || warnings.has(id)) continue
      const [left, , right] = image.crop ?? [0, 0, 0, 0]
      const scale = image.w / (pt * Math.max(0.05, 1 - left - right))
      if (scale >= leastScale) continue
      warnings.set(
        id,
        `slide ${i + 1} (${written[i]?.layout}): ${id} (cut out of the PDF) is shown at ${Math.round(scale * 100)} % of its size in print — its labels come out about ${Math.max(3, Math.round(8 * scale))} pt, too small to read; show it bigger, or only the part that matters (cut out with pdf_page box), bigger`,
      )
    }
    return [...warnings.values()]
  })
}

async function storeDeck({ attachments, signal }: SlidesContext, input: DeckWriteInput): Promise<MadeDeck['file']> {
  const name = deckFileName(input.title, 'pptx')
  const draft = attachments.draftPath()
  try {
    await writeDeck(input, draft)
    const { size: bytes } = await stat(draft)
    signal.throwIfAborted()
    return { src: attachmentUrl(await attachments.adoptAttachment(name, draft)), name, bytes }
  } finally {
    await rm(draft, { force: true })
  }
}
