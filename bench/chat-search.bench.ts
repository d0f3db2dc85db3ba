/*
 * Writes 10,000 made-up chats into a temporary data folder, opens the program's stores on it and
 * puts the same 400 questions to two searches, the program's own and a MiniSearch index. Both are
 * wrapped as a function from a query to chat ids, so that measure can treat them alike. It yields
 * the time of the first search and of a usual one, the longest pause of this thread, the memory
 * kept and how often the chat meant was among the hits.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import MiniSearch from 'minisearch'
import { ChatSearch } from '../main/memory/search/chat-search'
import { conversationSearchDoc } from '../main/memory/search/search-doc'
import { type ConversationStore, openStores } from '../main/shell'
import { newAnswerMessage, newSentMessage } from '../shared/chat/conversation'
import { type Chat, type Corpus, chatCorpus, wordsIn } from './chat-corpus'
import { median, ms, row, times } from './measure'

/** Answers the ids of the first five. */
type Search = (query: string) => Promise<string[]>

/** The search in earlier chats beside a library for full-text search, which reads the same files to make its index. */
export async function main(): Promise<void> {
  // Either corpus is null when its manual isn't installed, and then nothing is measured.
  const [english, chinese] = [chatCorpus('English', 5000), chatCorpus('Chinese', 5000)]
  if (!english || !chinese) return row('Search in 10,000 chats', 'no manuals are installed')
  const dataDir = mkdtempSync(join(tmpdir(), 'chat-search-'))
  // The chats are on disk before the stores open.
  writeChats(join(dataDir, 'conversations'), [...english.chats, ...chinese.chats])
  const { conversations } = openStores(dataDir)
  await import('../main/memory/search/chat-thread?thread-file') // put together now; the program has it as a file
  const ours = await measure(ourSearch(conversations), [english, chinese])
  const theirs = await measure(indexedSearch(conversations), [english, chinese])
  rmSync(dataDir, { recursive: true })
  row('First search in 10,000 chats', ms(ours.first), `${times(ours.first, theirs.first)} minisearch with its index`)
  row('  a later one', ms(ours.later), `minisearch: ${ms(theirs.later)}`)
  row('  longest pause of the main process', ms(ours.pause), `minisearch: ${ms(theirs.pause)}`, '50 ms')
  row('  memory kept', `${ours.megabytes} MB`, `minisearch: ${theirs.megabytes} MB`)
  // The position in this list picks the count from found, so the order must be that of the corpora
  // given to measure.
  for (const [at, language] of ['English', 'Chinese'].entries()) {
    const what = `  the chat meant is among five, ${language}`
    row(what, `${ours.found[at]} of 200`, `minisearch: ${theirs.found[at]}`, 'as often')
  }
}

function ourSearch(conversations: ConversationStore): Search {
  const chats = new ChatSearch(conversations)
  return async query =>
    (await chats.search(query, { limits: { wasOn: true, services: null } })).hits.map(({ id }) => id)
}

/** It can't tell Chinese words apart by itself, so it is given the means. */
function indexedSearch(conversations: ConversationStore): Search {
  const index = new MiniSearch({ fields: ['title', 'text'], tokenize: wordsIn })
  return async query => {
    // Only the first query fills the index, as the list is empty once there are documents. The
    // time of the first search therefore includes reading and indexing all chats.
    for (const { id } of index.documentCount > 0 ? [] : conversations.listConversations()) {
      const conversation = conversations.getConversation(id)
      if (conversation) index.add(conversationSearchDoc(conversation, true))
    }
    const results = index.search(query)
    return results.slice(0, 5).map(({ id }) => id)
  }
}

async function measure(search: Search, corpora: Corpus[]) {
  const before = heldBytes()
  // A timer ticks as often as it can, and the longest gap between two ticks is the longest time
  // that something held the thread.
  let [pause, lastTick] = [0, performance.now()]
  const ticking = setInterval(() => {
    pause = Math.max(pause, performance.now() - lastTick)
    lastTick = performance.now()
  })
  const spent: number[] = []
  const found: number[] = []
  for (const { questions } of corpora) {
    let count = 0
    for (const { query, meant } of questions) {
      const start = performance.now()
      if ((await search(query)).includes(meant)) count++
      spent.push(performance.now() - start)
      // Gives the timer a turn between questions. A search that never leaves the thread would
      // otherwise run on into the next, and many short ones would look like one long pause.
      await new Promise(resolve => setTimeout(resolve, 2))
    }
    found.push(count)
  }
  clearInterval(ticking)
  // Weighed after the questions, so it counts what the search still holds, such as its index, and
  // not its passing garbage.
  const megabytes = Math.round((heldBytes() - before) / 1e6)
  await search('') // what it keeps must be in use while it is weighed
  return { first: spent[0] ?? 0, later: median(spent), pause, found, megabytes }
}

/**
 * Collects garbage first, so that only what is still referenced counts. The flag acts on contexts
 * made after it is set, which is why gc is fetched from a new one.
 */
function heldBytes(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  return process.memoryUsage().heapUsed
}

/** Spread over a year. */
function writeChats(folder: string, chats: Chat[]): void {
  mkdirSync(folder)
  // Texts at even places become the user's messages and those at odd places the model's, matching
  // the turns of the corpus.
  for (const [n, { id, title, messages: texts }] of chats.entries()) {
    const messages = texts.map((text, at) => {
      if (at % 2 === 0) return newSentMessage({ text })
      const answer = newAnswerMessage('model', 'Service')
      answer.variants[0].parts.push({ type: 'text', text })
      return answer
    })
    // Steps of 7919 hours, wrapped at the 8760 of a year: chats 0, 1 and 2 are 0, 7919 and 7078
    // hours old. The two numbers share no factor, so hours repeat only after 8760 chats.
    const updatedAt = Date.now() - ((n * 7919) % 8760) * 3_600_000
    writeFileSync(join(folder, `${id}.json`), JSON.stringify({ id, title, createdAt: updatedAt, updatedAt, messages }))
  }
}
