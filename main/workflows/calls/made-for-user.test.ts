/*
 * Drives MadeForUser with a bare emitter in place of a turn, and checks which events of two agents
 * reach the run's card.
 */
import { expect, test } from 'vitest'
import type { TurnEvent } from '../../../shared/chat'
import type { Turn } from '../../chat'
import type { WorkflowAgent } from '../runs/workflow-agent'
import { MadeForUser } from './made-for-user'

test('a run’s card shows what its agents make for the user, whose calls may have the same ids, and no other steps', () => {
  const shown: TurnEvent[] = []
  const made = new MadeForUser({ emit: (event: TurnEvent) => shown.push(event) } as unknown as Turn, 'run')
  // Both agents use the call id 0, so only a prefix of the agent's own id can keep their calls
  // apart on one card.
  const agents = ['a', 'b'].map(id => made.follow({ id, requestId: id } as WorkflowAgent))
  const call = (name: string, meta: object): TurnEvent[] => [
    { type: 'tool_start', id: '0', name, args: '' },
    { type: 'tool_end', id: '0', ok: true, meta: { kind: 'file', ...meta } },
  ]
  for (const take of agents) {
    // The end of read_file has no src in its meta, so neither its start nor its end is shown.
    for (const event of [...call('read_file', {}), ...call('make_file', { src: 'x' })]) take(event)
    take({ type: 'text', delta: 'Made.' })
  }
  made.end()
  const told = shown.map(
    event => event.type === 'agent' && [event.id, event.event.type, Reflect.get(event.event, 'id')],
  )
  expect(told).toEqual([
    ['run', 'tool_start', 'a:0'],
    ['run', 'tool_end', 'a:0'],
    ['run', 'tool_start', 'b:0'],
    ['run', 'tool_end', 'b:0'],
    ['run', 'done', undefined],
  ])
})
