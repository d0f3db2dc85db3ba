/*
 * Runs the deep-research workflow with scripted agents and checks its phases, logs and final
 * report. The researcher function recognises each agent by words in its task, so those words must
 * match the workflow's prompts. The votes table then decides the fate of each claim.
 */
import { expect, test } from 'vitest'
import { call } from '../agents/agents.fixture'
import { startWorkflows } from './workflows.fixture'

const research = (args: unknown) => call('workflow', { name: 'deep-research', args })
const handBack = (value: object) => call('structured_output', value)
const claimOf = (claim: string, url = 'https://a.test/page') => ({ claim, url, title: 'Page', quote: 'Words' })

/** What the three checkers say of each claim; a dash says nothing. */
const votes = { 1: 'ssr', 2: 'rrs', 3: 'sru', 4: 's--', 5: 'uus', 6: 'su-', 7: 'sss' }
/**
 * A dash has no entry here, so its verdict is undefined and is filtered out below.
 */
const verdicts = { s: 'supported', r: 'refuted', u: 'unverifiable' } as Record<string, string>

function researcher(task: string): string {
  if (task.includes('only plan'))
    return handBack({ angles: ['Old', 'New', 'Lost'].map(title => ({ title, queries: ['q'] })) })
  if (task.includes('angle: Old'))
    return handBack({ claims: ['灯塔，很老。', 'Two', 'Three', 'Four'].map(text => claimOf(text)) })
  if (task.includes('angle: New')) {
    // The first claim repeats one from Old with other punctuation and a link fragment. The two are
    // merged, so eight claims become seven.
    return handBack({
      claims: [
        claimOf('灯塔 很老!', 'https://a.test/page#top'),
        ...['Five', 'Six', 'Seven'].map(text => claimOf(text)),
      ],
    })
  }
  if (task.startsWith('Write a report')) return '#say The report.'
  // The position of the phrase is the checker's number, which picks its letter in each row of
  // votes.
  const checker = ['second, independent', 'numbers, dates', 'credible sources'].findIndex(lens => task.includes(lens))
  // The angle Lost ends up here too, so its search fails and the log counts 2 of 3 angles.
  if (checker < 0) return '#error auth'
  const given = Object.entries(votes)
    .map(([id, letters]) => ({ id: Number(id), verdict: verdicts[letters.charAt(checker)], extra: `note ${checker}` }))
    .filter(({ verdict }) => verdict)
  return handBack({ votes: [...given, ...given] }) // twice, and also on claims that are not its own
}

test('deep research reports what survives three checkers', async () => {
  const flows = await startWorkflows({ answer: researcher })
  const run = await flows.run(research({ topic: 'Lighthouses' }), { tools: true })
  expect(run).toMatchObject({ result: 'The report.', description: expect.stringMatching(/^深度调研/) })
  expect(run.phases.map(({ title, total }) => `${title} ${total}`)).toEqual([
    'Plan 1',
    'Search 3',
    'Verify 6',
    'Report 1',
  ])
  // Claims 1 (ssr), 6 (su-) and 7 (sss) are verified. 4 (s--) and 5 (uus) stay unverified, while 2
  // (rrs) and 3 (sru) are dropped.
  expect(run.logs).toEqual([
    '3 angles: Old · New · Lost',
    '7 claims from 2 of 3 angles',
    "3 claims verified, 2 unverified, 2 didn't survive",
  ])
  const task = flows.tasks().at(-1) ?? ''
  // Verified claims come first, with their angle in brackets, then the unverified ones.
  expect(task.match(/^#\d+ \S+/gm)).toEqual(['#1 [Old]', '#6 [New]', '#7 [New]', '#4 Four', '#5 Five'])
  // Claim 1 carries the notes of the two checkers that supported it, but not that of the third,
  // which refuted it.
  expect(task).toContain('灯塔，很老。 — Page (https://a.test/page): "Words" (also: note 0; note 1)')
})

test('without a question it fails, and without sources it says so', async () => {
  const flows = await startWorkflows({ answer: () => '#error auth' })
  expect((await flows.run(research({}), { tools: true })).error).toMatch(/needs a question/)
  // Planning fails as well, so the question itself serves as the only angle.
  expect(await flows.run(research('Why?'), { tools: true })).toMatchObject({
    result: "I couldn't find sources to answer this: Why?",
    logs: ['1 angles: Why?', '0 claims from 0 of 1 angles'],
  })
})
