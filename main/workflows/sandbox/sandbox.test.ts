import { expect, onTestFinished, test } from 'vitest'
import { compileWorkflowScript } from '../script/workflow-script'
import { engineFile, scriptOf } from '../workflows.fixture'
import type { FromScript } from './messages'
import { ScriptThread } from './script-thread'

const codeOf = (body: string) => compileWorkflowScript(scriptOf(body)).code

/** Agents answer with their request, or with a refusal when the prompt says "no". A workflow's name is its body. */
async function run(body: string, { args = null as unknown, budget = null as number | null, limitMs = 30_000 } = {}) {
  const thread = await ScriptThread.open(engineFile, codeOf(body), limitMs)
  onTestFinished(() => thread.close())
  const said: string[] = []
  const end = await new Promise<Extract<FromScript, { payload: string }>>(resolve =>
    thread.start(args, budget, message => {
      if ('payload' in message) return resolve(message)
      const { prompt, ref, args, text, title } = JSON.parse(message.data)
      if (!('id' in message)) return said.push(text ?? title)
      const { id, data } = message
      if (ref) return thread.post({ t: 'child', id, script: codeOf(ref.name), args: JSON.stringify(args) })
      // Sent before the result, so that `budget.spent` is up to date when the script goes on. It
      // is a total, so it stays 30 however many agents answer.
      thread.post({ t: 'spent', n: 30 })
      thread.post({ t: 'result', id, ok: prompt !== 'no', payload: prompt === 'no' ? 'refused' : data })
    }),
  )
  return end.t === 'done' ? { value: JSON.parse(end.payload), said } : { failure: end.payload, said }
}

test('a script asks agents side by side and in stages, and loses only the items that fail', async () => {
  const { value, said } = await run(
    `const self = {}; self.self = self
     console.warn('args', args, self, new Error('bad')); phase('First')
     const asked = await agent('a', { subagent_type: 'Plan', tools: 'all' })
     const all = await parallel([() => agent('no'), () => { throw 1 }, 7, async () => (await agent('湖\\0\\ud83d')).prompt])
     const piped = await pipeline([1, 2, 3], n => (n === 2 ? null : agent('b')), (_, n, i) => (n === 3 ? oops : [n, i]))
     return [asked, all, piped, await parallel([]), budget]`,
    { args: { a: '"\n' }, budget: 99.6 },
  )
  // `throw 1` comes before the refusal, which has to wait for an answer from outside. `self` has
  // no JSON, so it is logged as `[object Object]`.
  expect(said).toEqual([
    'args {"a":"\\"\\n"} [object Object] Error: bad',
    'First',
    'parallel(): 1',
    'parallel(): Error: refused',
    expect.stringMatching(/^pipeline\(\): ReferenceError: 'oops' is not defined at .*workflow\.js:6/),
  ])
  // Item 2 becomes null in the first stage and skips the second; item 3 fails there on `oops`. The
  // budget of 99.6 is rounded to 100, and 100 less 30 leaves 70.
  expect(value).toEqual([
    { prompt: 'a', opts: { phase: 'First', agentType: 'Plan' } },
    [null, null, 7, '湖\0\ud83d'],
    [[1, 0], null, null],
    [],
    { total: 100, spent: 30, remaining: 70 },
  ])
})

test('a workflow runs another in a world of its own, one level deep', async () => {
  const { value } = await run(
    `globalThis.secret = 1; await agent('a')
     const bodies = ['await agent("b"); return [args, typeof secret, budget.spent]', 'return workflow("1")', 'a b', 'throw "up"']
     return Promise.all(bodies.map(body => workflow(body, 5).catch(error => error.message)))`,
    { budget: 100 },
  )
  // `secret` stays in the outer script's context. The second body is refused because it is itself
  // nested, and a thrown text becomes the message of the Error that the outer script catches.
  expect(value).toEqual([
    [5, 'undefined', 30],
    expect.stringContaining('one level deep'),
    expect.stringMatching(/^Syntax error in the workflow script: .*line 2/),
    'up',
  ])
})

test('no way leads out: not by constructors, eval or modules, and not to the clock', async () => {
  // `reach` climbs from a value to its constructor's constructor, which is `Function`, and runs
  // code in the global scope with it. The same answer from all six values leaves one entry in the
  // Set.
  const { value } = await run(
    `const refusal = await agent('no').catch(error => error)
     const reach = from => from.constructor.constructor('return typeof process + typeof require + typeof Buffer')()
     const tried = async way => { try { return await way() } catch (error) { return error.message.slice(0, 24) } }
     return {
       reached: [...new Set([agent, log, refusal, await agent('a'), agent('a'), __done].map(reach))],
       module: await tried(() => eval('imp' + 'ort("node:fs")')),
       strangers: Object.getOwnPropertyNames(globalThis).filter(name => /^(process|fetch|setTimeout|WebAssembly|std|os|performance|call|__call)$/.test(name)),
       clock: await Promise.all([Date, Math.random, Date.now, () => new Date(), () => new (new Date(0).constructor)()].map(tried)),
       dates: [new Date(0).toISOString(), Date.UTC(1970, 0, 2), new Date(0) instanceof Date, typeof args, budget],
     }`,
  )
  // Messages are cut to 24 characters on both sides. `Date.UTC(1970, 0, 2)` is one day after the
  // epoch, 86,400,000 ms.
  expect(value).toEqual({
    reached: ['undefinedundefinedundefined'],
    module: expect.stringContaining('could not load module'),
    strangers: [],
    clock: ['Date()', 'Math.random()', 'Date.now()', 'new Date()', 'new Date()'].map(what =>
      `${what} isn't allowed in a workflow`.slice(0, 24),
    ),
    dates: ['1970-01-01T00:00:00.000Z', 86_400_000, true, 'undefined', null],
  })
})

// 4097 is one item over the limit, and 9e6 characters are over the 8,000,000 that one message may
// have. The promise that never settles fails because no request is open that could wake the
// script.
test.each([
  ['await agent("a")\nnull.x', /^TypeError: .*null\n.*workflow\.js:3/],
  ['await agent(" ")', /prompt must be a non-empty string/],
  ['parallel(Array(4097).fill(1))', /4097 items — at most 4096/],
  ['pipeline([1])', /give one function or more/],
  ['await new Promise(() => {})', /ended without returning/],
  ['const down = n => down(n + 1) + 1; down(0)', /stack overflow/],
  ['let deep = []; for (let i = 0; i < 1e5; i++) deep = [deep]; await agent(String(deep))', /stack/],
  ['eval("(".repeat(1e6))', /stack/],
  ['const all = []; for (;;) all.push("x".repeat(1e7) + all.length, new ArrayBuffer(1e7))', /out of memory/],
  ['await agent("x".repeat(9e6))', /too many for one task or result/],
  ['return "x".repeat(9e6)', /too many for one task or result/],
])(
  'fails with a reason: %s',
  async (body, reason) => {
    expect((await run(body)).failure).toMatch(reason)
  },
  120_000,
) // filling half a gigabyte takes long on a busy machine

test('a script may change what it was given, and hears why it can’t change what it works with', async () => {
  expect(await run('args = args || {}; args.depth ??= 2; budget = budget ?? 5; return [args, budget]')).toMatchObject({
    value: [{ depth: 2 }, 5],
  })
  // The `s` flag lets `.*` reach over the line break between the message and its stack frame.
  expect((await run('log(1)\nlog = console')).failure).toMatch(/log can't be replaced.*workflow\.js:3/s)
})

test('a script that switches off the cutting of its log lines floods nothing', async () => {
  // Uncut, the first line has ten million characters, and `Sandbox` drops remarks over 30,000. The
  // short one after it still comes through.
  const { said } = await run('String.prototype.slice = function () { return this }; log("x".repeat(1e7)); log("end")')
  expect(said).toEqual(['end'])
})

test('only what comes before the first await is limited in time, and the limit can’t be caught', async () => {
  const options = { limitMs: 300 }
  expect((await run('for (;;) try { for (;;); } catch {}', options)).failure).toMatch(/more than 0.3 s/)
  // The interrupt handler is removed once the opening part returns, so this loop after an `await`
  // may run on.
  expect((await run('await agent("a"); let n = 0; while (n < 3e7) n++; return n', options)).value).toBe(3e7)
})

test('a script that is no JavaScript is refused before anything runs', async () => {
  // The rejection comes from `open`, without any call of `start`.
  await expect(ScriptThread.open(engineFile, codeOf('log(1)\nconst = 2'))).rejects.toThrow(/^Syntax error.*\(line 3\)$/)
})
