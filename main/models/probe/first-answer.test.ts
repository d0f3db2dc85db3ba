/*
 * Runs `findFirstAnswer` against a made-up service and checks which model it settles on, or why it
 * gives up. `tryAll` builds a provider from a preset and passes a fake `fetch` that looks up the
 * reply by the model named in the request body. The keys of `replies` are also the list of models,
 * so their order in a row is the order of asking. Each row expects only part of the result.
 */
import { expect, test, vi } from 'vitest'
import { findPreset, newProviderFromPreset } from '../../../shared/models/provider-presets'
import type { Program } from '../../shell'
import { findFirstAnswer } from './first-answer'

// Vitest runs this before the imports are evaluated. A plain assignment here would come after
// them, too late for a module that reads the variable while loading.
vi.hoisted(() => {
  process.env.TAVRIN_RETRY_WAITS = '1'
})

const said = (message: object, finish_reason = 'stop') => ({ choices: [{ message, finish_reason }] })
const words = said({ content: 'OK' })
const call = said({ tool_calls: [{ id: 'a', type: 'function', function: { name: 'get_time', arguments: '{}' } }] })
const refusal = (status: number, message: string, code = '') => ({ status, error: { message, code } })
const poor = refusal(402, 'Insufficient Balance')

type Reply = ReturnType<typeof said> | ReturnType<typeof refusal> | 'offline'

/** A service whose models answer in this way, in the order in which they are tried. */
async function tryAll(preset: string, replies: Record<string, Reply>) {
  const asked: string[] = []
  const fetch = async (_: string, { body }: { body: string }) => {
    const { model } = JSON.parse(body)
    asked.push(model)
    const reply = replies[model] ?? words
    // The message mentions no timeout, so the search takes the service for unreachable and stops
    // at once. With "timed out" in it, the next model would be asked.
    if (reply === 'offline') throw new Error('net::ERR_CONNECTION_REFUSED')
    return new Response(JSON.stringify(reply), { status: 'status' in reply ? reply.status : 200 })
  }
  const known = findPreset(preset)
  if (!known) throw new Error(`No preset ${preset}`)
  const program = { platform: { net: { fetch } }, usage: { record() {} } } as unknown as Program
  const found = await findFirstAnswer(newProviderFromPreset(known), Object.keys(replies), program)
  // `asked` counts requests, so a value of 1 proves that the search ended without trying `b`.
  return { asked: asked.length, ...found }
}

test.each<[string, string, Record<string, Reply>, object]>([
  ['the first that answers', 'deepseek', { old: refusal(404, 'No such model'), new: words }, { model: 'new' }],
  ['one that thinks up to its limit', 'deepseek', { deep: said({ content: '' }, 'length') }, { model: 'deep' }],
  ['one that calls a tool, where nothing tells which do', 'siliconflow', { a: words, b: call }, { model: 'b' }],
  ['one that answers, where none calls a tool', 'siliconflow', { a: words, b: words }, { model: 'a' }],
  [
    'a free one of those that the service is known for, with an empty account',
    'zhipu',
    { 'glm-5.3-flash': poor, 'glm-5.3': poor, 'glm-4.7-flash': words },
    { model: 'glm-4.7-flash' },
  ],
  ['none with an empty account', 'deepseek', { a: poor, b: words }, { asked: 1, unreached: false }],
  ['none with a wrong key', 'deepseek', { a: refusal(401, 'Wrong key'), b: words }, { asked: 1, unreached: true }],
  ['none without a connection', 'deepseek', { a: 'offline', b: words }, { asked: 1, unreached: true }],
  [
    'none that the account has activated',
    'volcengine',
    { a: refusal(404, 'Not activated', 'ModelNotOpen'), b: refusal(404, 'Not activated', 'ModelNotOpen') },
    { asked: 2, error: expect.stringContaining('https://console.volcengine.com/') },
  ],
])('of several models it finds %s', async (_, preset, replies, found) => {
  // `toMatchObject` ignores fields that a row leaves out, such as `asked` where only the model
  // matters.
  expect(await tryAll(preset, replies)).toMatchObject(found)
})
