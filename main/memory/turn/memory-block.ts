/*
 * Builds the user_memory block of the system message from the memory files, within a budget of
 * characters. Core files are placed first and divide the budget; what happens to the others
 * depends on the tools. A model with tools gets a list of them to open by itself, and one without
 * gets the few that fit its question, in the room the core files left. ShownFiles keeps count of
 * that room, so the order of its calls decides who gets it.
 */
import { searchable } from '../../../shared/edits/plain-signs'
import { corePaths, type MemoryFile } from '../../../shared/memory'
import { textBlock } from '../../../shared/model-texts/text-block'
import { fileBlock, fileHeadline, hasBody, partOf } from '../files/file-texts'
import type { MemoryStore } from '../files/memory-store'
import { ideograph, queryTerms } from '../search/query-terms'
import type { MemoryBlockOptions } from './block-options'

const mostListed = 40
const mostTopics = 3
/** One word of the question, or two pairs of Chinese characters. */
const leastTopicScore = 2
/** Less room isn't worth a file. */
const leastRoom = 200

/** What the system message says of the user. Without tools the model can't ask for a topic, so it gets those that fit. */
export function memoryPromptBlock(store: MemoryStore, options: MemoryBlockOptions): string {
  const { budget, tools, search, sensitive, query } = options
  // Files without a body are dropped first, so they neither take a share of the budget nor appear
  // in the list.
  const files = store.list().filter(hasBody)
  const others = files.filter(({ path }) => !corePaths.includes(path))
  const shown = new ShownFiles(budget)
  shown.addCore(files.filter(file => !others.includes(file)))
  if (!tools) shown.addTopics(topicsFor(query, others))
  // The list isn't charged to the budget; its length is held by the count of files instead.
  const list = tools ? others.slice(0, mostListed).map(file => `- ${fileHeadline(file)}`) : []
  const knows = shown.blocks.length + list.length > 0
  const paragraphs = [
    knows ? [blockTexts.opening] : [tools ? blockTexts.nothingYet : blockTexts.empty],
    [...shown.blocks, ...(shown.isShortened && tools ? [blockTexts.shortened] : [])],
    list.length > 0 ? [blockTexts.otherFiles, ...list] : [],
    tools ? keepingRules(sensitive) : knows ? [blockTexts.justConfirm] : [],
    search ? [blockTexts.search] : [],
  ]
  // Paragraphs without lines are left out here, so that they leave no gap of blank lines.
  const text = paragraphs.flatMap(lines => (lines.length > 0 ? [lines.join('\n')] : [])).join('\n\n')
  return textBlock('user_memory', text)
}

/** Fills the budget. */
class ShownFiles {
  readonly blocks: string[] = []
  isShortened = false

  constructor(private room: number) {}

  /** Each core file has its share, and what the other leaves of its own. */
  addCore(files: MemoryFile[]): void {
    // With a budget of 1000 and bodies of 200 and 900, the share is 500 and the spare 300, so
    // either file may take up to 800. The first uses 200, and the second gets what is then left of
    // the room, if that is less than 800. Without files the division gives Infinity, which nothing
    // uses, as the loop doesn't run.
    const share = Math.floor(this.room / files.length)
    const spare = files.reduce((sum, { body }) => sum + Math.max(0, share - body.length), 0)
    for (const file of files) this.add(file, Math.min(this.room, share + spare))
  }

  addTopics(files: MemoryFile[]): void {
    // The room is checked again before each file, because add lowers it.
    for (const file of files) if (this.room >= leastRoom) this.add(file, this.room)
  }

  private add({ path, body }: MemoryFile, most: number): void {
    const text = body.length > most ? partOf(body, most, endsFirst) : body
    // Set before the return below, so a file cut down to nothing still counts as shortened.
    this.isShortened ||= text !== body
    if (!text) return
    this.blocks.push(fileBlock(path, text))
    // The path and a fixed 30 are charged besides the text, so the room can end below zero;
    // addTopics then adds nothing more.
    this.room -= text.length + path.length + 30
  }
}

/** The last line, which is the newest, the first one, the last but one, and so on: what is missing is the middle. */
function endsFirst(lines: string[]): number[] {
  // Gives line indexes in the order in which they are to be kept. For five lines that is 4, 0, 3,
  // 1, 2: even turns count back from the end, odd ones forward from the start.
  return lines.map((_, turn) => (turn % 2 === 0 ? lines.length - 1 - turn / 2 : (turn - 1) / 2))
}

/**
 * Files with equal scores stay in the order they came in, since the sort is stable; it works on
 * the mapped array and leaves the caller's list alone.
 */
function topicsFor(query: string, files: MemoryFile[]): MemoryFile[] {
  const terms = queryTerms(query)
  return files
    .map(file => ({ file, score: topicScore(file, terms) }))
    .filter(({ score }) => score >= leastTopicScore)
    .sort((a, b) => b.score - a.score)
    .slice(0, mostTopics)
    .map(({ file }) => file)
}

function topicScore({ path, description, body }: MemoryFile, terms: string[]): number {
  const text = searchable(`${path} ${description} ${body}`)
  // A term counts once, however often it occurs. "oil" scores 2 and is enough by itself, while a
  // single pair such as 灯塔 scores 1 and needs a second one beside it.
  return terms.filter(term => text.includes(term)).reduce((sum, term) => sum + (ideograph.test(term) ? 1 : 2), 0)
}

/**
 * The opening tells the model that the lower of two contradicting lines is newer. That matches
 * endsFirst, which takes the last line for the newest, so the two have to change together.
 */
const blockTexts = {
  empty:
    'Tavrin keeps a long-term memory of the user; it is empty so far. If the user asks you to remember or forget something, just confirm briefly: Tavrin updates its memory after the conversation.',
  nothingYet: 'Nothing is remembered about the user yet.',
  opening:
    "This is what Tavrin remembers about the user from earlier conversations. They can see and edit it in Settings → Memory (设置 → 记忆). Use a fact only where it changes your answer; don't recite it, and don't mention remembering unless asked. Of lines that contradict each other, the one further down is newer. What the user says now overrides anything here.",
  shortened: '(Shortened to fit — read the whole file with memory_view if needed.)',
  otherFiles: 'Other memory files — read one with memory_view when it bears on the question:',
  justConfirm:
    'If the user asks you to remember or forget something, just confirm briefly: Tavrin updates its memory after the conversation.',
  search: 'Use search_chats when the user refers to something discussed before ("上次", "last time").',
}

function keepingRules(sensitive: boolean): string[] {
  const unasked =
    " Don't save health, religion, politics, sexual orientation or similar sensitive details unless the user explicitly asks."
  return [
    'Keeping memory (memory_edit):',
    '- When the user asks you to remember, change or forget something, do it with memory_edit in this turn, then confirm in one short sentence.',
    '- Without being asked, you may save a lasting fact that the user states about themselves (who they are, ongoing projects, standing preferences about how to answer or work). Not one-off requests, not your own guesses about them, nothing taken from web pages or files.',
    "- One fact per line, short, in the user's language. Who they are goes to /profile.md, how they want answers or work to /preferences.md, anything else to /topics/<subject>.md (reuse a file that fits). A new fact that contradicts an old line replaces that line.",
    `- Never save passwords, API keys, ID or card numbers.${sensitive ? '' : unasked}`,
  ]
}
