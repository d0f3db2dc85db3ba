import type { ToolName } from '../tools/tool-facts'
import { factsIn, finished, notSearched, searched, theWeb } from './statements'
import { asksFor, givesOrder, ordersText } from './wishes'

/** What models like to say they have done when they have not called the tool for it. */
export type ClaimKind = 'image' | 'video' | 'search' | 'computer'

export interface Answered {
  /** The user's own words, with the text of what they attached. */
  question: string
  answer: string
  /** The tools called for it, also by agents. */
  tools: Iterable<string>
  /** The tools called for earlier answers of the conversation. */
  toolsBefore: Iterable<string>
}

/**
 * The result that an answer speaks of although nothing has brought it. Null when the answer is to be believed.
 *
 * A picture or video that the user asks for now has to come from a tool of this answer, or stand in it. Anything else may
 * come from any tool of the conversation, or from the user. Only when nothing can have brought it do the words count.
 */
export function inventedResult<Kind extends ClaimKind>(answered: Answered, possible: readonly Kind[]): Kind | null {
  if (ordersText(answered.question)) return null
  return possible.find(kind => isInvented[kind](answered)) ?? null
}

const isInvented: Record<ClaimKind, (answered: Answered) => boolean> = {
  image: one => isMediumInvented('image', one),
  video: one => isMediumInvented('video', one),
  search({ question, answer, tools, toolsBefore }) {
    const called = [...tools, ...toolsBefore]
    const isUsers = factsIn(question).some(fact => searched.test(fact)) // "I searched" is what they want put in words
    if (isUsers || notSearched.test(answer) || canBring(called, 'pages')) return false
    const hasSource = canBring(called, ...anyResult) || question.trim().includes('\n')
    return factsIn(answer).some(fact => searched.test(fact) && (!hasSource || theWeb.test(fact)))
  },
  computer({ question, answer, tools, toolsBefore }) {
    if (canBring(tools, ...anyResult) || canBring(toolsBefore, 'files')) return false
    return givesOrder(question) && factsIn(answer).some(fact => finished.test(fact))
  },
}

function isMediumInvented(kind: 'image' | 'video', { question, answer, tools }: Answered): boolean {
  if (!asksFor(kind, question, answer) || showsWork(question, answer)) return false
  const isThere = canBring(tools, 'files', kind === 'image' ? 'pictures' : 'videos')
  return !isThere && factsIn(answer).some(fact => finished.test(fact))
}

/** Code that draws, a table, or a medium stands in the answer itself; or a diagram, made of words. */
function showsWork(question: string, answer: string): boolean {
  if (/`|<svg|zivel-file:|\| *:?-{2,}/.test(answer)) return true
  const isDiagram = /导图|结构|流程|关系|时间线|\b(chart|diagram|map|timeline|tree)\b/i.test(question)
  return isDiagram && /^\s*([-*•├└]|\d+[.、:]) |→|->/m.test(answer)
}

/** What our tools bring. All others may bring anything, and the calls of an agent count for themselves. */
const results = {
  pages: ['web_search', 'fetch_url'],
  text: [
    'read_file',
    'list_directory',
    'search_files',
    'memory_view',
    'memory_edit',
    'search_chats',
    'look_back',
    'agent',
  ],
  files: ['write_file', 'make_file', 'edit_file', 'move_file', 'create_directory', 'delete_file'],
  pictures: ['generate_image', 'draw_figure', 'make_slides', 'pdf_figures', 'pdf_page'],
  videos: ['generate_video', 'edit_video', 'make_subtitles', 'render_animation'],
  nothing: ['update_plan', 'use_skill', 'load_tools', 'more_tools'],
} satisfies Record<string, ToolName[]>

type Brought = keyof typeof results
const anyResult: Brought[] = ['pages', 'text', 'files', 'pictures', 'videos']

function canBring(tools: Iterable<string>, ...wanted: Brought[]): boolean {
  const others = Object.entries(results).flatMap(([brought, names]) =>
    wanted.some(one => one === brought) ? [] : names,
  )
  return [...tools].some(tool => !others.some(name => name === tool))
}
