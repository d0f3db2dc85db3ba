import { asText, fieldsOf, jsonIn, listOf } from '../../../shared/basics/values'
import type { DeckRecord, MadeFile, PdfEntry, SentFile } from '../../../shared/chat/chat'
import {
  type Attachment,
  activeVariant,
  attachmentUrl,
  type Message,
  type SentMessage,
  type ToolPart,
  toolMeta,
} from '../../../shared/chat/conversation'
import { type GenPart, promptStart } from '../../../shared/chat/generation'
import { fileKind } from '../../../shared/formats/file-kinds'
import { type MediaItem, mediaLetters } from '../../../shared/media/media-item'
import { isSubtitleFile } from '../../../shared/media/srt'
import type { ToolMeta } from '../../../shared/tools/tool'
import type {
  DrawToolMeta,
  FileToolMeta,
  PdfFigureCard,
  PdfToolMeta,
  SlidesToolMeta,
  VideoToolMeta,
} from '../../../shared/tools/tool-cards'
import { flattenParts } from '../conversations/message-parts'
import { fromStep } from './from-step'

type NewItem = Omit<MediaItem, 'id'>

/**
 * Every picture, video, sound, subtitle file and template of a conversation, numbered so that the model can name them. The
 * numbers hold from turn to turn: what failed keeps its own, and what a tool has numbered is taken over.
 */
export function collectMediaCatalogue(messages: Message[]): MediaItem[] {
  const catalogue = new Catalogue()
  for (const message of messages) {
    if (message.role === 'user') for (const item of sentMedia(message)) catalogue.add(item)
    else {
      for (const part of flattenParts(activeVariant(message)?.parts ?? [])) {
        if (part.type === 'gen')
          for (const [i, item] of generatedMedia(part).entries()) catalogue.add(item, part.ids?.[i])
        else if (part.type === 'tool') {
          fromStep(() => addBroughtMedia(catalogue, part))
          if (part.status === 'done' && !part.meta?.error) fromStep(() => addToolMedia(catalogue, part))
        }
      }
    }
  }
  return catalogue.items
}

class Catalogue {
  readonly items: MediaItem[] = []
  /** Highest number so far, by letter. */
  private readonly counts = new Map<string, number>()

  /** Without an id the item gets the next one of its kind. */
  add(item: NewItem, id = this.nextId(item.kind)): void {
    const [, letter, number] = /^([a-z])(\d+)$/.exec(id) ?? []
    if (letter) this.counts.set(letter, Math.max(this.counts.get(letter) ?? 0, Number(number)))
    // Older conversations gave subtitles and drawings that were sent no number, and theirs to the first that were made.
    const sent = this.items.find(earlier => earlier.id === id && earlier.from === 'user')
    if (sent) sent.id = this.nextId(sent.kind)
    this.items.push({ id, ...item })
    if (sent) this.counts.set(mediaLetters[sent.kind], Number(sent.id.slice(1)))
  }

  private nextId(kind: MediaItem['kind']): string {
    return `${mediaLetters[kind]}${(this.counts.get(mediaLetters[kind]) ?? 0) + 1}`
  }

  idOf(ref: string | undefined): string | undefined {
    return ref ? this.items.find(item => item.ref === ref)?.id : undefined
  }
}

/** Pictures sent with such words are examples of a style, not material. Papers speak of a "reference group", too. */
const styleReferencePattern =
  /参考(?!文献|资料|值|范围|人群|组|基因|序列)|风格|样式|模板|版式|配色|照着|仿照|模仿|类似|像这|同款|\b(style|looks? like|similar|reference(?! (list|number|population|group|value|range|genome|sequence|level|line)s?\b)|template|inspired by)\b/i

function kindByName(name: string): MediaItem['kind'] | undefined {
  if (isSubtitleFile(name)) return 'subs'
  if (fileKind(name) === 'pptx') return 'template'
  return /\.svg$/i.test(name) ? 'image' : undefined // models read drawings as text, too
}

function sentMedia({ text, attachments = [] }: SentMessage): NewItem[] {
  const look = styleReferencePattern.test(text)
  return attachments.flatMap(({ kind: sort, file, name, facts }) => {
    const kind = kindByName(name) ?? sort
    return file && kind !== 'file'
      ? [
          {
            kind,
            ref: attachmentUrl(file),
            name,
            ...(facts && { duration: facts.duration, w: facts.w, h: facts.h }),
            from: 'user',
            ...(look && kind === 'image' && { look }),
          },
        ]
      : []
  })
}

function generatedMedia(part: GenPart): NewItem[] {
  const kind = part.kind ?? 'video'
  const prompt = promptStart(asText(part.prompt))
  return part.jobs.map(({ status, src, facts, w, h }) => {
    if (status === 'done' && src) return { kind, ref: src, prompt, duration: facts?.duration, w, h, from: 'gen' }
    return { kind, ref: '', prompt, from: 'gen', ...(status === 'running' ? { pending: true } : { failed: true }) }
  })
}

/** Files of an open folder that a call has named. */
function addBroughtMedia(catalogue: Catalogue, { meta }: ToolPart): void {
  for (const { id, ...item } of listOf(fieldsOf(meta).brought) as MediaItem[]) catalogue.add(item, id)
}

function addToolMedia(catalogue: Catalogue, part: ToolPart): void {
  const pdf = toolMeta<PdfToolMeta>(part, 'pdf')
  if (pdf?.op === 'figures')
    for (const figure of pdf.figures ?? []) catalogue.add(pdfFigure(figure, pdf.file), figure.id)
  if (pdf?.op === 'cut' && pdf.id && pdf.src) {
    const { id, src, name, file: of, w, h, pt } = pdf
    catalogue.add({ kind: 'image', ref: src, name, w, h, from: 'pdf', of, pt }, id)
  }
  const drawn = toolMeta<DrawToolMeta>(part, 'draw')
  if (drawn?.id && drawn.src) {
    const { id, src, name, w, h, args = fieldsOf(jsonIn(part.args)) } = drawn
    catalogue.add({ kind: 'image', ref: src, name, w, h, from: 'draw', args }, id)
  }
  const video = toolMeta<VideoToolMeta>(part, 'video')
  if (video?.id && video.src) catalogue.add(studioMedia(video, catalogue), video.id)
}

function pdfFigure({ src, label, page, w, h, pt }: PdfFigureCard, of?: string): NewItem {
  return { kind: 'image', ref: src, name: `${label} · p.${page}`, w, h, from: 'pdf', of, pt }
}

function studioMedia(meta: VideoToolMeta, catalogue: Catalogue): NewItem {
  const { op, id = '', src = '', srt, file, name, duration, w, h, before, undone } = meta
  const origin = { of: meta.of ?? catalogue.idOf(before), ...(undone && { undone }) }
  if (op === 'subs') return { kind: 'subs', ref: srt || src, name, duration, from: 'subs', ...origin }
  const kind = id.startsWith('i') ? 'image' : 'video'
  return { kind, ref: file || src, name, duration, w, h, from: op === 'animate' ? 'anim' : 'edit', ...origin }
}

/** Slide decks made so far, by agents too, to be changed or taken further. */
export function collectSlideDecks(messages: Message[]): DeckRecord[] {
  return cardsOf<SlidesToolMeta>(messages, 'slides').flatMap(
    ({ id, spec, src, bytes, title = '', slides = 0, theme, previews }) =>
      id && spec ? [{ id, spec, src, bytes, title, slides, theme, previews }] : [],
  )
}

/** The same of letters, tables and other files. */
export function collectMadeFiles(messages: Message[]): MadeFile[] {
  return cardsOf<FileToolMeta>(messages, 'file').flatMap(({ id, name, src }) =>
    id && name && src ? [{ id, name, src }] : [],
  )
}

/** Those of calls that went well. */
function cardsOf<Meta extends ToolMeta>(messages: Message[], kind: Meta['kind']): Meta[] {
  return messages.flatMap(message =>
    flattenParts(message.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []).flatMap(part => {
      const meta = part.type === 'tool' && part.status === 'done' ? toolMeta<Meta>(part, kind) : undefined
      return meta && !meta.error ? [meta] : []
    }),
  )
}

/** PDFs the user sent: "f1", "f2", … */
export function pdfAttachments(messages: Message[]): PdfEntry[] {
  return sentFiles(messages, name => fileKind(name) === 'pdf').map(({ file, name, pages }, i) => ({
    id: `f${i + 1}`,
    ref: attachmentUrl(file),
    name,
    ...(pages && { pages }),
  }))
}

export function allSentFiles(messages: Message[]): SentFile[] {
  return sentFiles(messages).map(({ file, name, truncated }) => ({
    name,
    src: attachmentUrl(file),
    ...(truncated && { cut: true }),
  }))
}

function sentFiles(messages: Message[], isWanted = (_name: string) => true): (Attachment & { file: string })[] {
  return messages
    .flatMap(message => (message.role === 'user' ? (message.attachments ?? []) : []))
    .filter((one): one is Attachment & { file: string } => Boolean(one.file) && isWanted(one.name))
}
