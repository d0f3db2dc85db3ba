/*
 * Feeds two followed agents the same events, with the same call id, and checks what a run's card
 * receives. Calls that make a file or change one come through under ids with the agent's own in
 * front; reading and text don't.
 */
import { expect, test } from 'vitest'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { Turn } from '../../chat'
import type { WorkflowAgent } from '../runs/workflow-agent'
import { LastingWork } from './lasting-work'

test('a run’s card gets what its agents make and change, whose calls may have the same ids, and no other steps', () => {
  const shown: TurnEvent[] = []
  const work = new LastingWork({ emit: (event: TurnEvent) => shown.push(event) } as unknown as Turn, 'run')
  const agents = ['a', 'b'].map(id => work.follow({ id, requestId: id } as WorkflowAgent))
  const call = (name: string, meta: ToolMeta): TurnEvent[] => [
    { type: 'tool_start', id: '0', name, args: '' },
    { type: 'tool_end', id: '0', ok: true, meta },
  ]
  // It is `at` that marks this as a change; the `read_file` call has the same kind without it and
  // is dropped.
  const change = { kind: 'fs', op: 'edit', path: '/a', at: 1, diff: [{ t: '+', s: 'x' }] } as ToolMeta
  for (const take of agents) {
    for (const event of call('read_file', { kind: 'fs' })) take(event)
    for (const event of call('make_file', { kind: 'file', src: 'x' } as ToolMeta)) take(event)
    take({ type: 'text', delta: 'Made.' })
  }
  for (const event of call('edit_file', change)) agents[0]?.(event)
  work.end()
  const told = shown.map(
    event => event.type === 'agent' && [event.id, event.event.type, Reflect.get(event.event, 'id')],
  )
  expect(told).toEqual([
    ['run', 'tool_start', 'a:0'],
    ['run', 'tool_end', 'a:0'],
    ['run', 'tool_start', 'b:0'],
    ['run', 'tool_end', 'b:0'],
    ['run', 'tool_start', 'a:0'],
    ['run', 'tool_end', 'a:0'],
    ['run', 'done', undefined],
  ])
  // The diff is set to undefined, which `JSON.stringify` leaves out together with its key.
  expect(JSON.stringify(shown)).not.toContain('diff')
})
