/*
 * Builds made-up conversations for pictures, in the shapes that the app stores. Small makers give
 * parts, parts go into an answer, and answers and sent messages go into a chat. The makers with a
 * `more` argument spread it last, so a caller can replace any default, and their times hang on one
 * fixed moment.
 */
import type {
  AnswerMessage,
  Conversation,
  Message,
  MessagePart,
  SentMessage,
  ToolPart,
} from '../../shared/chat/conversation'

/** The words in the language of the window. */
export type Say = (zh: string, en: string) => string

/**
 * Read once when the module loads, so spans between recorded times stay exact however long the
 * building takes.
 */
export const now = Date.now()

/**
 * Created 600,000 ms, ten minutes, before `now` and changed 100 seconds later, which agrees with
 * the default times of messages and answers.
 */
export function chat(id: string, title: string, messages: Message[]): Conversation {
  const modelRef = { providerId: 'practice', model: 'ginkgo-3' }
  return { id, title, createdAt: now - 6e5, updatedAt: now - 5e5, messages, modelRef, folders: ['/home/ding/thesis'] }
}

/**
 * Shared by the makers below, so ids are unique within one load and depend on the order of calls.
 * In `answer` the variant takes its number before the message around it.
 */
let count = 0
const nextId = () => `recorded-${++count}`

export function sent(text: string, more: Partial<SentMessage> = {}): SentMessage {
  return { id: nextId(), role: 'user', createdAt: now - 6e5, text, ...more }
}

/**
 * `more` changes the single variant, not the message. `active` is 0 because there is just that
 * one.
 */
export function answer(parts: MessagePart[], more: Partial<AnswerMessage['variants'][number]> = {}): AnswerMessage {
  const variant = {
    id: nextId(),
    model: 'ginkgo-3',
    providerName: '练习',
    parts,
    status: 'done' as const,
    createdAt: now - 6e5,
    finishedAt: now - 5e5,
    effort: 'high' as const,
    usage: { input: 11_200, output: 1200, cached: 0, reasoning: 300 },
    ...more,
  }
  return { id: nextId(), role: 'assistant', createdAt: now - 6e5, variants: [variant], active: 0 }
}

export const text = (words: string): MessagePart => ({ type: 'text', text: words })

/**
 * The length is turned into an end time: 12 seconds give an end 12,000 ms after the start.
 */
export const thought = (words: string, seconds: number): MessagePart => ({
  type: 'reasoning',
  text: words,
  startedAt: now - 6e5,
  endedAt: now - 6e5 + seconds * 1000,
})

/**
 * Arguments are kept as JSON text, so callers pass a plain object and it is turned into a string
 * here.
 */
export function tool(name: string, args: object, more: Partial<ToolPart> = {}): ToolPart {
  return { type: 'tool', id: nextId(), name, args: JSON.stringify(args), status: 'done', startedAt: now - 6e5, ...more }
}

/**
 * The encoding is needed because a bare # in a colour or in url(#a) would end the data address and
 * begin a fragment.
 */
export const picture = (from: string, to: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="640" height="420"><linearGradient id="a" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><rect width="640" height="420" fill="url(#a)"/></svg>`)}`

/** A picture of a screen with a window on it. */
export const screen = (width = 1280, height = 800) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 1280 800"><rect width="1280" height="800" fill="#7f9bb0"/><rect x="120" y="80" width="1040" height="620" rx="12" fill="#fff"/><rect x="120" y="80" width="1040" height="48" rx="12" fill="#e8e8ea"/><rect x="180" y="190" width="420" height="28" fill="#333"/><g fill="#c9c9ce">${[250, 280, 310, 340, 370].map(y => `<rect x="180" y="${y}" width="${900 - (y % 70) * 4}" height="14"/>`).join('')}</g><rect x="180" y="560" width="180" height="52" rx="8" fill="#2f6690"/></svg>`)}`

/** A slide or a figure: a few lines and bars on white. */
export const drawing = (title: string, width = 960, height = 540, ground = '#fff') =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="${width}" height="${height}" fill="${ground}"/><text x="60" y="90" font-size="42" font-family="sans-serif" fill="#2b2a27">${title}</text>${[0.4, 0.7, 0.55, 0.9].map((share, i) => `<rect x="${60 + i * 110}" y="${height - 50 - share * height * 0.5}" width="70" height="${share * height * 0.5}" fill="${i === 3 ? '#c4633f' : '#8a9aa5'}"/>`).join('')}</svg>`)}`
