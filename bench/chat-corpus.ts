import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Chat {
  id: string
  title: string
  /** The user's and the model's in turn. */
  messages: string[]
}

export interface Corpus {
  chats: Chat[]
  /** Three words that someone remembers of a chat. */
  questions: { query: string; meant: string }[]
}

/** Real sentences for made-up chats: manuals that `npm run bench` installs. */
const sources = {
  English: { folder: '/usr/share/doc/git-doc', sentence: /[A-Z][a-z ,'-]{40,240}\./g, gap: ' ' },
  Chinese: {
    folder: '/usr/share/debian-reference',
    sentence: /\p{Script=Han}[\p{Script=Han}\w ，、]{12,120}。/gu,
    gap: '',
  },
}
export type Language = keyof typeof sources

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** Nouns and verbs, more or less: short English words and single characters are mostly neither. */
export function wordsIn(text: string): string[] {
  const words = [...segmenter.segment(text.toLowerCase())].map(({ segment }) => segment)
  return words.filter(word => /^(\p{Script=Han}{2,}|[a-z]{4,})$/u.test(word))
}

/** Each chat has a subject, a stretch of the manual, and strays from it. */
export function chatCorpus(language: Language, count: number): Corpus | null {
  const sentences = sentencesOf(language)
  if (sentences.length === 0) return null
  let seed = 1
  const below = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit
  const chats = Array.from({ length: count }, (_, n): Chat => {
    const subject = below(sentences.length)
    const sentence = () => sentences[(subject + below(below(2) ? 30 : sentences.length)) % sentences.length] ?? ''
    const message = (length: number) => Array.from({ length }, sentence).join(sources[language].gap)
    const messages = Array.from({ length: 1 + below(5) }, () => [message(1), message(2 + below(10))]).flat()
    return {
      id: `${language}-${n}`,
      title: wordsIn(messages[0] ?? '')
        .slice(0, 3)
        .join(' '),
      messages,
    }
  })
  const uses = new Map<string, number>()
  for (const word of sentences.flatMap(wordsIn)) uses.set(word, (uses.get(word) ?? 0) + 1)
  const questions = chats.slice(0, 200).map(({ id, messages }) => {
    // People remember the unusual words: of a few that come to mind, the rarest.
    const words = wordsIn(messages.join(' '))
    const some = Array.from({ length: 12 }, () => words[below(words.length)] ?? '')
    const rarest = [...new Set(some)].sort((a, b) => (uses.get(a) ?? 0) - (uses.get(b) ?? 0))
    return { query: rarest.slice(0, 3).join(' '), meant: id }
  })
  return { chats, questions }
}

function sentencesOf(language: Language): string[] {
  const { folder, sentence } = sources[language]
  const pages = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.html')) : []
  const texts = pages.map(name =>
    readFileSync(join(folder, name), 'utf8')
      .replace(/<[^>]*>/g, '')
      .replace(/\s+/g, ' '),
  )
  return [...new Set(texts.flatMap(text => text.match(sentence) ?? []))]
}
