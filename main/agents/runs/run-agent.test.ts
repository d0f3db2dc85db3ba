import { expect, test } from 'vitest'
import { functionTool } from '../../../shared/tools/tool-declaration'
import type { ToolFamily } from '../../chat'
import { call, convId, repositoryOf, startAgents, textsIn, toolsIn } from '../agents.fixture'
import type { Agents } from '../setup'
import type { AgentJob } from './run-agent'

/** Runs an agent for each call, and answers how it ended. */
function scripted(agents: Agents): ToolFamily {
  return {
    owns: name => name === 'workflow',
    offer: turn => ({
      tools: [functionTool('workflow', '')],
      async run({ id, args }) {
        const stop = new AbortController()
        // The arguments are spread last, so a call can set the prompt, kind or worktree over these
        // defaults.
        const job: AgentJob = {
          id,
          label: 'Worker',
          prompt: '',
          requestId: `wf~${id}`,
          answer: { tries: 0, nudges: 0 },
          signal: stop.signal,
          systemPrompt: kind => `You are "Worker", a ${kind.name}.`,
          // The first thought aborts the job from within its own run, which makes a stop at a
          // known moment.
          onEvent: event => event.type === 'reasoning' && stop.abort(),
          ...args,
        }
        return { ok: true, text: JSON.stringify(await agents.runAgent(turn, job)), meta: { kind: 'other' } }
      },
    }),
  }
}

test('a script’s agent runs unlisted with its kind and worktree, starts no agents, and never rejects', async () => {
  const team = await startAgents({
    folder: repositoryOf({ 'a.txt': 'old' }),
    others: agents => ({ families: [scripted(agents)] }),
  })
  const jobs = [
    { prompt: `${call('write_file', { path: 'b.txt', content: 'new' })} #then #say Written.`, worktree: 'wf-1' },
    { prompt: '#error auth', agentType: 'planner' },
    { prompt: '#think Stop me. #hang' },
    { prompt: '#say Half of #finish length' },
    { prompt: '#say Half of #finish model_length' },
    { prompt: 'Any', agentType: 'wizard' },
  ]
  const results = await team.results(jobs.map(job => call('workflow', job)).join(' '))
  // `planner` resolves to `Plan`. The third job was stopped, which is no failure, so `failure`
  // stays null. Both ways to finish at a length limit keep the half answer and name the limit.
  // `wizard` fails before a run is made, hence no text is expected there.
  expect(results.map(text => JSON.parse(text))).toMatchObject([
    { text: 'Written.', failure: null, type: 'general-purpose', worktreeNote: expect.stringContaining('tavrin/wf-1') },
    { text: '', failure: expect.any(String), type: 'Plan', model: 'practice-large' },
    { text: '', failure: null },
    { text: 'Half of', failure: expect.stringContaining('length limit') },
    { text: 'Half of', failure: expect.stringContaining('length limit') },
    { failure: 'there is no agent type "wizard" (the kinds: general-purpose, Explore, Plan)' },
  ])
  const [first] = team.requestsOf('Worker')
  expect(textsIn(first, 'system')[0]).toMatch(
    /^You are "Worker", a general-purpose\.\n\nYou work in an isolated git worktree/,
  )
  // Of these three only the file tool is offered, since a job's agent runs deeper than agents may
  // be started from.
  expect(toolsIn(first).filter(tool => ['agent', 'send_message', 'write_file'].includes(tool))).toEqual(['write_file'])
  expect(team.registry.list(convId)).toEqual([])
})
