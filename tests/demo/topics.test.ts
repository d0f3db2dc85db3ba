/*
 * Asks the demo's answer function what it would do for a message, without a window or a server,
 * and compares the results as data. The words to try are read from the welcome text itself, so a
 * word added there in bold is tested at once, and the notes that the program puts around a message
 * must not change its answer.
 */
import { expect, test } from 'vitest'
import { sentNote } from '../../shared/model-texts/sent-note'
import { textBlock } from '../../shared/model-texts/text-block'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import { nextActs } from '../services/model'
import { demoAnswer, scriptOf } from './topics'

const tools = 'agent make_slides generate_image generate_video list_directory memory_edit cron_create'
  .split(' ')
  .map(name => ({ name }))
const answerTo = (content: string) =>
  nextActs({ model: '', stream: true, tools, messages: [{ role: 'user', content }] }, demoAnswer)

test.each(['zh', 'en'] as const)(
  'each word that the demo offers has its own answer, also after a tool ran (%s)',
  language => {
    const words = [...scriptOf('welcome', language).matchAll(/\*\*(.+?)\*\*/g)].map(([, word = '']) => word)
    const note = '[Tavrin: record, not written by the user: tools your last reply called:\n- agent, slides]\n\n'
    const sent = sentNote(new Date(2026, 11, 27, 16, 30).getTime())
    const answers = ['hi', '你好', ...words].map(word => JSON.stringify(answerTo(note + word)))
    // The two greetings make the 2; if any two messages had the same answer, the set would be
    // smaller.
    expect(new Set(answers).size).toBe(words.length + 2)
    expect(words.map(word => answerTo(note + sent + word))).toEqual(words.map(answerTo))
    // The file speaks of slides, but the user's own word has to decide.
    const file = `${textBlock('file', 'A story of slides', { name: 'list.txt' })}\n\n`
    expect(words.map(word => answerTo(sent + file + word))).toEqual(words.map(answerTo))
    const early = '\n\n[Tavrin: the user sent this while you were working.]'
    expect(words.map(word => answerTo(sent + word + early))).toEqual(words.map(answerTo))
  },
)

test('in the middle of other work, a reminder’s tool is asked for and then used', () => {
  const asked = { role: 'user' as const, content: 'reminder' }
  const call = { id: 'a', type: 'function' as const, function: { name: 'more_tools', arguments: '{}' } }
  const fetched = [{ role: 'assistant' as const, content: null, tool_calls: [call] }]
  const next = (messages: ProviderMessage[], ...names: string[]) =>
    JSON.stringify(nextActs({ model: '', stream: true, tools: names.map(name => ({ name })), messages }, demoAnswer))
  // With more_tools alone the model must first ask for the schedule tools; once cron_create is
  // offered it is called.
  expect(next([asked], 'more_tools')).toContain('schedule')
  expect(next([asked, ...fetched], 'more_tools', 'cron_create')).toContain('cron_create')
})
