/*
 * Checks when Approvals asks the user and how far a leave reaches, with stubbed task consents and
 * an asker that records its events. A test begins an approval without awaiting it, gives the
 * user's word through `answer` under the same request and call ids, and then awaits the outcome.
 * Awaiting first would hang, since the approval stays open until the word comes. What `answer`
 * returns tells whether a question was waiting, which is how the tests see that a leave was or
 * wasn't used.
 */
import { expect, test, vi } from 'vitest'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ApprovalRequest } from '../../../shared/tools/tool'
import { Approvals, type Asker, type TaskConsents } from './approvals'

const command: ApprovalRequest = { risk: 'command', title: 'Run it?', detail: 'ls' }
const noTasks: TaskConsents = { nameOf: () => undefined, allowed: () => false, allow: () => {} }

/**
 * The request id is the same for all askers, so the call ids must differ unless questions are
 * meant to queue on one card.
 */
function asker(convId = 'conv', taskId?: string) {
  const events: TurnEvent[] = []
  const stop = new AbortController()
  const who: Asker = { requestId: 'request', convId, taskId, signal: stop.signal, emit: event => events.push(event) }
  return { who, events, stop }
}

test('what is allowed for the session is asked once in each conversation', async () => {
  const approvals = new Approvals(noTasks)
  const { who, events } = asker()
  const first = approvals.approve(who, 'call', command)
  // `approve` runs up to its wait without a pause, so the question is registered by the time this
  // line answers it.
  expect(approvals.answer('request', 'call', 'session', undefined)).toBe(true)
  await expect(first).resolves.toBe(true)
  expect(events.map(event => event.type)).toEqual(['tool_wait', 'tool_resume'])
  // Nobody answers this one: the leave settles it, and the events stay at two.
  await expect(approvals.approve(who, 'next', command)).resolves.toBe(true)
  expect(events).toHaveLength(2)

  // The leave holds for `command` in `conv`, so another risk and another conversation are each
  // asked anew.
  void approvals.approve(who, 'other risk', { ...command, risk: 'delete' })
  void approvals.approve(asker('elsewhere').who, 'elsewhere', command)
  expect(approvals.answer('request', 'other risk', 'deny', undefined)).toBe(true)
  expect(approvals.answer('request', 'elsewhere', 'deny', undefined)).toBe(true)
})

test('a stricter mode ends leave for files and commands in every conversation, and no other', async () => {
  const approvals = new Approvals(noTasks)
  const risks = ['write', 'delete', 'command', 'mcp', 'browser', 'media'] as const
  const askedOf = async (convId: string) => {
    const asked = risks.map(async risk => {
      const done = approvals.approve(asker(convId).who, risk, { ...command, risk } as ApprovalRequest)
      // False when a leave has let the call through and nothing waits. The word `session` also
      // gives the leave that a later round would use.
      const isAsked = approvals.answer('request', risk, 'session', undefined)
      await done
      return isAsked && risk
    })
    // `Promise.all` keeps the order of `risks`, so the lists can be compared directly.
    return (await Promise.all(asked)).filter(Boolean)
  }
  for (const convId of ['a', 'b']) expect(await askedOf(convId)).toEqual(risks)
  approvals.endLeaveForWork()
  for (const convId of ['a', 'b']) expect(await askedOf(convId)).toEqual(['write', 'delete', 'command'])
})

test('after a no, only looking goes on by an earlier leave', async () => {
  const approvals = new Approvals(noTasks)
  const { who } = asker()
  const first = approvals.approve(who, 'first', command)
  approvals.answer('request', 'first', 'session', undefined)
  await first
  // The leave given above still exists. After a denial it serves the call that only looks, while
  // the plain command is asked again.
  const wary = { ...who, afterDenial: true }
  await expect(approvals.approve(wary, 'look', { ...command, onlyLooks: true })).resolves.toBe(true)
  const next = approvals.approve(wary, 'next', command)
  expect(approvals.answer('request', 'next', 'deny', undefined)).toBe(true)
  await expect(next).resolves.toBe(false)
})

test('what has to be asked every time is never remembered', async () => {
  const approvals = new Approvals(noTasks)
  const { who } = asker()
  const pay: ApprovalRequest = { risk: 'browser', title: 'Pay?', site: 'shop.test', kind: 'pay', once: true }
  for (const id of ['first', 'second']) {
    const paying = approvals.approve(who, id, pay)
    // True in the second round as well: `session` counted as a yes for the first payment but left
    // no leave.
    expect(approvals.answer('request', id, 'session', undefined)).toBe(true)
    await expect(paying).resolves.toBe(true)
  }
})

test('what a page asks while a step on it waits for its answer is asked after that', async () => {
  const approvals = new Approvals(noTasks)
  const { who, events } = asker()
  // All three share the key `request:call`, so the second and third wait inside `ask` before they
  // are shown.
  const questions = ['Pay?', 'Still there?', 'Sure?'].map(title =>
    approvals.approve(who, 'call', { ...command, title }),
  )
  for (const [i, question] of questions.entries()) {
    // The next question is registered a few microtasks after the one before is settled, so the
    // answer is repeated until it finds one. The no in the middle doesn't hold up the third.
    await vi.waitFor(() =>
      expect(approvals.answer('request', 'call', i === 1 ? 'deny' : 'allow', undefined)).toBe(true),
    )
    await expect(question).resolves.toBe(i !== 1)
  }
  const asked = events.flatMap(event => (event.type === 'tool_wait' ? event.approval.title : []))
  expect(asked).toEqual(['Pay?', 'Still there?', 'Sure?'])
})

test('any other word than a yes is a no, and so is a stop', async () => {
  const approvals = new Approvals(noTasks)
  const { who, events, stop } = asker()
  const odd = approvals.approve(who, 'odd', command)
  approvals.answer('request', 'odd', 'perhaps', undefined)
  await expect(odd).resolves.toBe(false)

  const stopped = approvals.approve(who, 'stopped', command)
  stop.abort()
  await expect(stopped).resolves.toBe(false)
  // The stop has settled the question and removed it, so a yes that comes afterwards finds
  // nothing.
  expect(approvals.answer('request', 'stopped', 'allow', undefined)).toBe(false)
  await expect(approvals.approve(who, 'late', command)).resolves.toBe(false)
  // After a stop no `tool_resume` is sent, and the late call is denied without a card, so the last
  // event is still this one.
  expect(events.at(-1)).toMatchObject({ type: 'tool_wait', id: 'stopped' })
})

test('a scheduled task keeps its own list and is named on the card', async () => {
  const allow = vi.fn()
  const approvals = new Approvals({ nameOf: () => 'Backup', allowed: (_, scope) => scope === 'write', allow })
  const { who, events } = asker('conv', 'task')
  // The task's own list allows `write`, so no event is sent and `events[0]` below belongs to the
  // command.
  await expect(approvals.approve(who, 'known', { risk: 'write', title: '' })).resolves.toBe(true)
  const asked = approvals.approve(who, 'call', { ...command, scope: 'command:rm a' })
  approvals.answer('request', 'call', 'session', undefined)
  await asked
  expect(events[0]).toMatchObject({ approval: { task: 'Backup' } })
  expect(allow).toHaveBeenCalledWith('task', 'command') // for all, as the card says
})

test('apps and their tiers come back as the user set them, up to twenty', async () => {
  const approvals = new Approvals(noTasks)
  const apps = Array.from({ length: 25 }, (_, i) => ({ key: `app ${i}`, tier: i === 1 ? 'all' : 'view' }))
  const answer = approvals.ask(asker().who, 'call', command)
  // Of 26 entries the numeric key and the unknown tier `all` of `app 1` drop out, which leaves 24,
  // and the first 20 are kept. Cutting before filtering would leave only 18.
  approvals.answer('request', 'call', 'allow', { apps: [{ key: 5, tier: 'full' }, ...apps] })
  const { extra } = await answer
  expect(extra.apps).toHaveLength(20)
  expect(extra.apps?.slice(0, 2)).toEqual([
    { key: 'app 0', tier: 'view' },
    { key: 'app 2', tier: 'view' },
  ])
})
