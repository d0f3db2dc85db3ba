import { asText, fieldsOf, jsonIn, listOf } from '../../../shared/basics/values'
import type { DeckRecord, MadeFile, PdfEntry, SentFile } from '../../../shared/chat/chat'
import {
  type Attachment,
  activeVariant,
  attachmentUrl,
  type Message,
  type MessagePart,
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
import { allAnswers, flattenParts } from '../conversations/message-parts'
import { fromStep } from './from-step'

type NewItem = Omit<MediaItem, 'id'>

/**
 * Every picture, video, sound, subtitle file and template of a conversation, numbered so that the model can name them. What
 * failed keeps its number, and what a tool has numbered is taken over. All else gets the first numbers that are free: those
 * in `numbered` are not.
 */
export function collectMediaCatalogue(
  messages: Message[],
  numbered: readonly string[] = numbersIn(messages),
): MediaItem[] {
  const catalogue = new Catalogue(numbered)
  for (const message of messages) addMediaOf(catalogue, message)
  return catalogue.items
}

/** The ids of media and decks that tools have given, in all answers, also in those that aren't shown. */
export function numbersIn(messages: Message[]): string[] {
  const ids: string[] = []
  const reader = { add: (_: NewItem, id?: string) => void (id && ids.push(id)), idOf: () => undefined }
  for (const { parts } of allAnswers(messages)) {
    addMadeMedia(reader, parts)
    ids.push(...decksIn(parts).map(({ id }) => id))
  }
  return ids
}

/**
 * `numbered`, and what all else is called in any version of the conversation: a tool that took such a number would push that
 * picture on to the next one, and a deck with it would then show another.
 */
export function idsInUse(messages: Message[], numbered: readonly string[]): string[] {
  const ids = new Set(numbered)
  const follow = (messages: Message[], catalogue: Catalogue) => {
    for (const message of messages) {
      addMediaOf(catalogue, message) // all versions share what was attached
      const versions = message.role === 'user' ? (message.versions ?? []) : []
      for (const [, ...after] of versions) follow(after, catalogue.copy())
    }
    for (const { id } of catalogue.items) ids.add(id)
  }
  follow(messages, new Catalogue(numbered))
  return [...ids]
}

type Register = Pick<Catalogue, 'add' | 'idOf'>

class Catalogue {
  private readonly taken: Set<string>

  constructor(
    numbered: Iterable<string>,
    readonly items: MediaItem[] = [],
  ) {
    this.taken = new Set(numbered)
  }

  copy(): Catalogue {
    return new Catalogue(this.taken, [...this.items])
  }

  add(item: NewItem, id?: string): void {
    const known = this.items.find(earlier => earlier.id === id)
    if (known?.ref && known.ref === item.ref) return
    // Two may have got the same number once.
    this.items.push({ id: known || !id ? this.firstFree(item.kind) : id, ...item })
  }

  idOf(ref: string | undefined): string | undefined {
    return ref ? this.items.find(item => item.ref === ref)?.id : undefined
  }

  private firstFree(kind: MediaItem['kind']): string {
    let number = 1
    while (this.taken.has(`${mediaLetters[kind]}${number}`)) number++
    const id = `${mediaLetters[kind]}${number}`
    this.taken.add(id)
    return id
  }
}

function addMediaOf(catalogue: Catalogue, message: Message): void {
  if (message.role === 'user') for (const item of sentMedia(message)) catalogue.add(item)
  else addMadeMedia(catalogue, activeVariant(message)?.parts ?? [])
}

function addMadeMedia(catalogue: Register, parts: MessagePart[]): void {
  for (const part of flattenParts(parts)) {
    if (part.type === 'gen') for (const [i, item] of generatedMedia(part).entries()) catalogue.add(item, part.ids?.[i])
    if (part.type !== 'tool') continue
    fromStep(() => addBroughtMedia(catalogue, part))
    if (part.status === 'done' && !part.meta?.error) fromStep(() => addToolMedia(catalogue, part))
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
  // Of a PowerPoint file beside them, "our template" speaks.
  const look = styleReferencePattern.test(text) && !attachments.some(({ name }) => kindByName(name) === 'template')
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
function addBroughtMedia(catalogue: Register, { meta }: ToolPart): void {
  for (const { id, ...item } of listOf(fieldsOf(meta).brought) as MediaItem[]) catalogue.add(item, id)
}

function addToolMedia(catalogue: Register, part: ToolPart): void {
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

function studioMedia(meta: VideoToolMeta, catalogue: Register): NewItem {
  const { op, id = '', src = '', srt, file, name, duration, w, h, before, undone } = meta
  const origin = { of: meta.of ?? catalogue.idOf(before), ...(undone && { undone }) }
  if (op === 'subs') return { kind: 'subs', ref: srt || src, name, duration, from: 'subs', ...origin }
  const kind = id.startsWith('i') ? 'image' : 'video'
  return { kind, ref: file || src, name, duration, w, h, from: op === 'animate' ? 'anim' : 'edit', ...origin }
}

/** Slide decks made so far, by agents too, to be changed or taken further. */
export function collectSlideDecks(messages: Message[]): DeckRecord[] {
  return shownAnswers(messages).flatMap(decksIn)
}

function decksIn(parts: MessagePart[]): DeckRecord[] {
  return cardsIn<SlidesToolMeta>(parts, 'slides').flatMap(
    ({ id, spec, src, bytes, title = '', slides = 0, theme, from, previews }) =>
      id && spec ? [{ id, spec, src, bytes, title, slides, theme, from, previews }] : [],
  )
}

/** The same of letters, tables and other files. */
export function collectMadeFiles(messages: Message[]): MadeFile[] {
  return shownAnswers(messages).flatMap(parts =>
    cardsIn<FileToolMeta>(parts, 'file').flatMap(({ id, name, src }) => (id && name && src ? [{ id, name, src }] : [])),
  )
}

function shownAnswers(messages: Message[]): MessagePart[][] {
  return messages.flatMap(message => (message.role === 'assistant' ? [activeVariant(message)?.parts ?? []] : []))
}

/** Those of calls that went well. */
function cardsIn<Meta extends ToolMeta>(parts: MessagePart[], kind: Meta['kind']): Meta[] {
  return flattenParts(parts).flatMap(part => {
    const meta = part.type === 'tool' && part.status === 'done' ? toolMeta<Meta>(part, kind) : undefined
    return meta && !meta.error ? [meta] : []
  })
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
