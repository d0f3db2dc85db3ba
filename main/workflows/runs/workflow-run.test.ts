/*
 * Plays whole workflow runs against a practice service and checks what the script, the card, the
 * disk and the assistant's news get of them. A test sends a script through the fixture; the
 * prompts inside it are stage directions, such as #say, #hang, #error and #then, which decide how
 * an agent behaves. Most of the work goes on while the test runs, so a state is awaited with
 * stand(), reaches() or expect.poll before the next action builds on it. Agents are addressed by
 * number from 1, as in their ids, whereas agentList counts from 0.
 */
import { existsSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { call, convId, folderOf, git, repositoryOf, textsIn, toolsIn } from '../../agents/agents.fixture'
import { scriptOf, startWorkflows, workflow } from '../workflows.fixture'
import { pruneWorkflowRuns } from './run-folder'

/**
 * Turns values into literals of the script's source, so quotes and line breaks inside a prompt
 * can't break the script.
 */
const json = JSON.stringify
/** The body of a script that asks for these agents at once. */
const all = (...prompts: string[]) => `return parallel(${json(prompts)}.map(prompt => () => agent(prompt)))`

test('a script hands out its tasks, and its result comes back to the card, the disk and the assistant', async () => {
  const folder = repositoryOf({ 'inner.js': scriptOf("return agent('#say ' + args.word)", 'inner') })
  const flows = await startWorkflows({ folder })
  // The tool call and the closing words are two steps: #then waits for the call's result before
  // the agent goes on.
  const write = `${call('write_file', { path: 'new.txt', content: 'new' })} #then #say Written.`
  const run = await flows.run(
    workflow(
      `await agent('#say Early.', { label: ' the\\nfirst ' })
       phase('Work'); log('Begun')
       return parallel([
         () => agent(${json(write)}, { isolation: 'Worktree' }),
         () => agent('#say Half an ans #error auth', { phase: 'Other', isolation: 'worktree' }),
         () => agent('Any', { agentType: 'wizard' }),
         () => workflow({ scriptPath: 'inner.js' }, args),
         () => workflow({ scriptPath: '../inner.js' }).catch(error => error.message),
       ])`,
      { args: { word: '</workflow-result>' } },
    ),
  )
  const result = JSON.parse(readFileSync(join(dirname(run.scriptPath), 'result.json'), 'utf8'))
  // An agent that fails gives null, even after it has written half an answer, and so does one of
  // an unknown type. The bracket of a closing tag comes back as ‹, so an agent's words can't pass
  // for the end of the result. A script path outside the folder throws in resolveChild(), which
  // reaches the script as a rejection it can catch.
  expect(result).toEqual([
    expect.stringMatching(/^Written\.\n\n\[It worked in an isolated git worktree/),
    null,
    null,
    '‹/workflow-result>',
    'no script at ../inner.js in the open folders',
  ])
  // Neither agent touched the user's own tree. One branch is left of two worktrees: the one with
  // the written file stays, the one whose agent failed without a change is gone. "Worktree" with a
  // capital counts as well, because the getter lowers the case.
  expect([git(folder, 'status', '--porcelain'), git(folder, 'branch').match(/tavrin/g)]).toEqual(['', ['tavrin']])
  expect(run).toMatchObject({ status: 'done', logs: ['Begun'], running: 0 })
  // The first agent was asked for before any phase() call, so it counts under the empty title. The
  // agent that names "Other" itself counts there, although "Work" was current.
  expect(run.phases.map(({ title, done, failed }) => [title, done, failed])).toEqual([
    ['', 1, 0],
    ['Work', 1, 1],
    ['Other', 1, 1],
  ])
  // The label's line break and outer blanks are gone: readAgentRequest() folds white space before
  // it cuts the label to length.
  expect([await flows.agent(1), await flows.agent(2)]).toMatchObject([
    { label: 'the first', model: 'practice-large', result: 'Early.' },
    { calls: [{ name: 'write_file', status: 'done' }] },
  ])
  // Five agents, because the one that inner.js asks for belongs to the same run; the workflow()
  // calls themselves don't count. Two phases, because the untitled one isn't counted.
  expect(run.note).toContain(`\n]\n\n(5 agent(s) in 2 phase(s), ${run.tokens} tokens; run ${run.id}`)
  expect(flows.events().filter(({ type }) => type === 'tool_update')).toMatchObject([
    { meta: { status: 'done', agents: 5 } },
  ])
  expect(flows.events().filter(({ type }) => type === 'agent')).toEqual([])
})

test('the assistant is told where agents have changed files apart, when the result doesn’t say it', async () => {
  const flows = await startWorkflows({ folder: repositoryOf({ 'a.txt': '' }) })
  const write = call('write_file', { path: 'b.txt', content: 'new' })
  // Builds the source of one agent() call; `more` adds further options, such as a schema, to the
  // same object.
  const fix = (task: string, more = '') => `agent(${json(task)}, { label: 'Fix', isolation: 'worktree', ${more} })`
  const told = /made apart:\n- Fix: \[It worked in an isolated git worktree.*: b\.txt\./
  const handBack = `${write} ${call('structured_output', { value: 1 })}`
  // An integer has no room for words about a worktree, so the news must take them from the agent's
  // `left`.
  const typed = await flows.run(workflow(`return ${fix(handBack, "schema: { type: 'integer' }")}`))
  expect([typed.result, typed.note]).toEqual(['1', expect.stringMatching(told)])
  // Here the agent's text does hold the words, but the script hands back just the length of a
  // list, 1, and so drops them.
  const counted = await flows.run(workflow(`return [await ${fix(`${write} #then #say Done.`)}].length`))
  expect([counted.result, counted.note]).toEqual(['1', expect.stringMatching(told)])
  // The result itself carries the agent's text this time, so the news must not say it twice.
  const whole = await flows.run(workflow(`return [await ${fix(`${write} #then #say Done.`)}]`))
  expect(whole.note).not.toContain('made apart')

  // The first agent ends and leaves a changed worktree; the second changes a file and then hangs.
  // One stop thus has to tell of both kinds.
  await flows.results(workflow(`await ${fix(handBack, 'schema: {}')}; return ${fix(`${write} #then #hang`)}`))
  // Without this wait the stop could come before the second agent has written its file.
  await expect.poll(async () => (await flows.agent(2))?.calls).toMatchObject([{ status: 'done' }])
  await flows.act('stop')
  const { id } = await flows.detail()
  const [{ kind, text } = {}] = await flows.news(1)
  expect([kind, text]).toEqual(['stopped', expect.stringMatching(told)])
  expect(text).toContain(`cut off:\n- Fix (anything it has changed is in the git worktree wf-${id}-2)`)
  // The relaunch takes the first agent from the journal. Its `left` travels through journalEntry
  // and takeOver(), so the place of the changes is told although nothing is done again.
  expect((await flows.run(workflow(`await ${fix(handBack, 'schema: {}')}`, { resume: id }))).note).toMatch(told)

  // 22 is more than the 20 names that the list of cut-off agents stops at; places where changes
  // lie are named in full.
  const many = await flows.run(
    workflow(`await parallel(Array.from({ length: 22 }, () => () => ${fix(`${write} #then #say Done.`)}))`),
  )
  expect(many.note.match(/\n- Fix: /g)).toHaveLength(22)
})

test('a mistake in the script that costs it items does not pass for an empty result', async () => {
  const flows = await startWorkflows()
  const { result, note } = await flows.run(
    workflow("return pipeline([1, 2], n => agent('#say ' + n), answer => answer.findings.length)"),
  )
  expect(JSON.parse(result ?? '')).toEqual([null, null])
  // Both answers are strings without `findings`, so both items fail with the same words. Equal
  // faults share one entry with a count, hence a single line with "(2 times)".
  expect(note).toMatch(/made an item null:\n- pipeline\(\): TypeError: .*workflow\.js:2.* \(2 times\)\n\n\[/)
})

test('results of a given form are checked, asked for again, and given up on', async () => {
  const flows = await startWorkflows()
  // Several values become several tries of one agent, each after the answer to the one before.
  const handBack = (...values: unknown[]) => values.map(value => call('structured_output', { value })).join(' #then ')
  // In order: a string and then the integer asked for; an object schema, for which the arguments
  // themselves are the result; five wrong tries, after which "late" no longer counts; no call at
  // all; a pattern that backtracks exponentially on sixty a's and a "!", so its check must not
  // hang the run; and a schema that requires a key it also forbids, which is refused before an
  // agent exists.
  const jobs = [
    [handBack('3', 3), { agentType: 'Explore', schema: { type: 'integer' } }],
    [handBack(0), { schema: { properties: { value: { const: 0 } } } }],
    [handBack(1, 1, 1, 1, 1, 'late'), { schema: { type: 'string' } }],
    ['#say Only words.', { schema: {} }],
    [handBack(`${'a'.repeat(60)}!`, 'a'), { schema: { type: 'string', pattern: '^(a+)+$' } }],
    ['Never', { schema: { required: ['a'], additionalProperties: false } }],
  ]
  // The catch turns a refusal into text; otherwise one rejected agent() would fail the whole
  // Promise.all.
  const run = await flows.run(workflow(`return Promise.all(${json(jobs)}.map(job => agent(...job).catch(String)))`))
  expect(JSON.parse(run.result ?? '')).toEqual([
    3,
    { value: 0 },
    null,
    null,
    'a',
    expect.stringMatching(/wasn't started$/),
  ])
  expect([(await flows.agent(3))?.error, (await flows.agent(4))?.error]).toEqual([
    "its result didn't match the schema after 5 tries — the last time: $: expected string, got number",
    'it ended without calling structured_output',
  ])
  const tools = toolsIn(flows.requestsOf(run.agentList[1]?.label ?? '')[0])
  expect(tools).toEqual(['structured_output'])
})

test('the user pauses a run, restarts one agent, stops another, and stops it all', async () => {
  const flows = await startWorkflows({ agents: { workflowConcurrency: 2 } })
  await flows.results(workflow(all('#hang 1', '#hang 2', '#hang 3', '#hang 4')))
  await flows.stand('running', 'running', 'queued', 'queued')
  // A running run can't be resumed, and agent 3 is still queued, so interrupt() has nothing to
  // stop.
  expect([await flows.act('resume'), await flows.act('stop-agent', 3), await flows.act('pause')]).toEqual([
    false,
    false,
    true,
  ])
  // While paused the limit of slots is 0, so the restarted agent goes back to the queue and can't
  // begin yet.
  await flows.act('restart-agent', 1)
  await flows.act('stop-agent', 2)
  await flows.stand('queued', 'stopped', 'queued', 'queued')
  expect(flows.program.work.count('running')).toBe(1)
  await flows.act('resume')
  // Agents 3 and 4 were waiting for a slot before agent 1 came back, so the two slots go to them.
  // Stopping agent 3 then frees one for agent 1.
  await flows.stand('queued', 'stopped', 'running', 'running')
  await flows.act('stop-agent', 3)
  await flows.stand('running', 'stopped', 'stopped', 'running')

  await flows.act('stop')
  const { id, agentList, scriptPath } = await flows.detail()
  expect(agentList.map(({ status, byUser }) => [status, byUser])).toEqual(
    [undefined, true, true, undefined].map(byUser => ['stopped', byUser]),
  )
  // An agent that the user stopped by itself is journalled as failed, one cut off with its run as
  // stopped. Agent 1 counts as cut off, since begin() cleared its wish to restart.
  expect(JSON.parse(readFileSync(join(dirname(scriptPath), 'run.json'), 'utf8')).journal).toMatchObject(
    ['stopped', 'failed', 'failed', 'stopped'].map(status => ({ status })),
  )
  expect(await flows.news(1)).toMatchObject([{ kind: 'stopped', text: expect.stringContaining(`resume: "${id}"`) }])
  expect(flows.program.work.count('running')).toBe(0)
})

test('who stops all work stops its workflows too, and the assistant hears of it with the next message only', async () => {
  const flows = await startWorkflows()
  const apart = call('agent', { description: 'Apart', prompt: '#hang', run_in_background: true })
  await flows.results(`${apart} ${workflow(all('#hang'))}`)
  await flows.stand('running')
  await flows.page.invoke('agents:stop-all', convId)
  await flows.reaches('Apart', 'stopped')
  expect((await flows.detail()).status).toBe('stopped')
  const notes = flows.registry.notesOf(convId)
  // Both notes are kept, yet peek() finds none waiting: a stop by the user must not set the
  // assistant going by itself.
  await expect.poll(() => notes.all.map(({ note }) => note.kind)).toEqual(['stopped', 'stopped'])
  expect(notes.peek()).toEqual([])
  await flows.results('#say Well.')
  const heard = textsIn(flows.service.requests.at(-1)?.body, 'user').join('')
  for (const said of ['The user stopped the workflow', 'It was stopped by the user']) expect(heard).toContain(said)
})

test('the first agent of a sort goes ahead until it begins, and an approval inside a run can be answered', async () => {
  const folder = folderOf()
  // A minute is longer than the test waits, so the timer can't be what lets a second agent go.
  // Four slots are needed because an agent held back by the stagger already occupies one.
  const flows = await startWorkflows({ folder, ask: true, staggerMs: 60_000, agents: { workflowConcurrency: 4 } })
  const write = `${call('write_file', { path: 'a.txt', content: 'new' })} #then #say Written.`
  const id = await flows.send(
    workflow(
      `agent('#hang', { model: 'other' }); agent('#say Held.', { model: 'other' }); ${all(write, '#say Follows.')}`,
    ),
  )
  // The first approval is for the workflow call itself and is answered under the message's id. The
  // later one belongs to an agent inside the run and is answered under the agent's own request id.
  const asked = (await flows.until(id, ({ type }) => type === 'tool_wait')).at(-1)
  await flows.page.invoke('tool:approve', id, asked && 'id' in asked && asked.id, 'allow')
  // The "other" sort has its first agent hanging without a sign of life, so "Held" stays queued.
  // In the default sort the write call's tool_start releases the next agent, which ends while the
  // first still waits for approval.
  await flows.stand('running', 'queued', 'running', 'done')
  await expect.poll(async () => (await flows.detail()).asks).toMatchObject([{ name: 'write_file' }])
  const [ask] = (await flows.detail()).asks
  expect(await flows.page.invoke('tool:approve', ask?.rid, ask?.callId, 'allow')).toBe(true)
  // The script awaited just the last two agents. Its return ends the run, and finish() abandons
  // the other two.
  await flows.stand('stopped', 'stopped', 'done', 'done')
  expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toBe('new')
})

test('a run stands still when its task has used up its tokens, and one answer of the user lets all its agents go on', async () => {
  const flows = await startWorkflows({ budget: 40_000 })
  const reader = `#flood 200000 ${call('list_directory')} #then #say So far.`
  const running = flows.run(workflow(all(reader, reader, reader)))
  // Three agents run into the limit, but the user is asked once; the answer "session" then covers
  // them all.
  await expect.poll(async () => (await flows.detail())?.asks.length, { timeout: 30_000 }).toBe(1)
  const [ask] = (await flows.detail()).asks
  await flows.page.invoke('tool:approve', ask?.rid, ask?.callId, 'session')
  expect(JSON.parse((await running).result ?? '')).toEqual(Array(3).fill('So far.'))
})

test.each([
  ['#say So far.', {}, [], 'So far.'],
  [call('structured_output', { value: 3 }), { schema: { type: 'integer' } }, ['structured_output'], '3'],
])('without more tokens a script still gets what its agent has found: %s', async (answer, options, tools, result) => {
  const flows = await startWorkflows({ budget: 40_000 })
  const task = `#flood 200000 ${call('list_directory')} #then ${answer}`
  const running = flows.run(workflow(`return agent(${json(task)}, ${json(options)})`))
  await expect.poll(async () => (await flows.detail())?.asks.length, { timeout: 30_000 }).toBe(1)
  const [ask] = (await flows.detail()).asks
  await flows.page.invoke('tool:approve', ask?.rid, ask?.callId, 'deny')
  const { id, result: found } = await running
  expect(found).toBe(result)
  const asked = flows.service.requests.filter(({ body }) => textsIn(body, 'user')[0]?.startsWith(task))
  // In its last request the agent is offered no tools, or just the one for handing back its
  // result, so that it can do nothing but answer.
  expect(toolsIn(asked.at(-1)?.body)).toEqual(tools)
  const text = expect.stringMatching(/^1 of 1 agent\(s\) ran out of tokens.*:\n- #flood/)
  expect(flows.registry.notesOf(convId).all).toMatchObject([{ note: { text, partial: true } }])
  // The journal marks an agent that ran out of tokens as stopped and leaves its value out, so a
  // relaunch does its work anew.
  await flows.results(call('workflow', { resume: id }))
  await expect.poll(flows.tasks).toHaveLength(2) // it works again
})

test('an agent that ran out of steps is named, and a relaunch takes its result', async () => {
  const flows = await startWorkflows({ folder: folderOf() })
  const looks = Array.from({ length: 20 }, (_, i) => `${call('list_directory', { path: `${i}` })} #then `)
  const task = `${looks.join('')}#say 3 of 5.`
  const { id, result, note } = await flows.run(workflow(`return agent(${json(task)})`))
  expect([result, note]).toEqual(['3 of 5.', expect.stringMatching(/1 of 1 agent\(s\) ran out of steps/)])
  // Unlike a lack of tokens, a lack of steps leaves the entry done, with its value and `ranOut`.
  // The relaunch thus takes the result and still names the agent as one that ran out.
  await flows.results(call('workflow', { resume: id }))
  await flows.stand('cached')
  const text = expect.stringMatching(/ran out of steps/)
  await expect.poll(() => flows.registry.notesOf(convId).all.at(-1)).toMatchObject({ note: { text, partial: true } })
})

test('after a kill a relaunch pays for no finished agent again, until the script asks for something new', async () => {
  const [dataDir, afterKill] = [folderOf(), folderOf()]
  const before = await startWorkflows({ dataDir })
  const body = (second: string) =>
    `const slow = agent('${second}'); const a = await agent('#say ' + args); const b = await agent('#say ' + a + '!')
     return [await slow, b]`
  await before.results(workflow(body('#hang'), { args: 'One' }))
  await before.stand('running', 'done', 'done')
  // A copy of the data folder taken while the run is live holds what a killed process would leave
  // behind.
  await cp(dataDir, afterKill, { recursive: true })
  const { id } = await before.detail()

  const after = await startWorkflows({ dataDir: afterKill })
  expect(await after.page.invoke('workflow:get', id)).toMatchObject({ status: 'stopped', running: 0 })
  await after.results(call('workflow', { resume: id }))
  await after.stand('running', 'cached', 'cached')
  await expect.poll(after.tasks).toEqual(['#hang'])
  const second = await after.detail()
  expect(await after.results(call('workflow', { resume: second.id }))).toEqual([
    expect.stringMatching(/is still going/),
  ])
  await after.results(call('stop_task', { task_id: second.id }))
  expect([(await after.detail()).status, after.registry.notesOf(convId).peek()]).toEqual(['stopped', []])

  const broken = await after.run(workflow('oops()', { resume: second.id }))
  const changed = await after.run(workflow(body('#say Quick.'), { resume: broken.id }))
  expect([JSON.parse(changed.result ?? ''), changed.relaunchOf]).toEqual([['Quick.', 'One!'], broken.id])
  // One task from the first relaunch, "#hang", and three from the last. "#say Quick." is new and
  // comes first, so the two agents after it are run again too, although their results were known.
  expect(after.tasks()).toHaveLength(4)
  const folders = () => readdirSync(join(afterKill, 'workflows/runs'))
  expect(folders()).toContain(id)
  after.program.conversations.deleteConversation(convId)
  await expect.poll(folders).toEqual([])
})

test('a script that spins, chatters or breeds can be stopped, and its conversation takes its folder with it', async () => {
  const flows = await startWorkflows()
  // After the first await the loop never yields, so no catch in it gets a turn and the script
  // can't end by itself. Its messages still arrive, and the limits on phases and logs keep the
  // run's memory bounded.
  await flows.results(workflow('await null; for (let i = 0; ; i++) { log(i); phase(i); workflow("none").catch(log) }'))
  await expect.poll(async () => (await flows.detail()).phases.length).toBe(200)
  const { scriptPath, logs } = await flows.detail()
  expect(logs).toHaveLength(40)
  flows.program.conversations.deleteConversation(convId)
  await expect.poll(() => existsSync(dirname(scriptPath))).toBe(false)
  expect([await flows.runs(), flows.registry.notesOf(convId).peek()]).toEqual([[], []])
})

test('a run has a thousand agents and no more', async () => {
  const flows = await startWorkflows()
  const run = await flows.run(
    workflow(`const all = await Promise.all(Array.from({ length: 1001 }, (_, i) => agent('#say ' + i).catch(String)))
              return all.filter((text, i) => text !== String(i))`),
  )
  expect(JSON.parse(run.result ?? '')).toEqual(['Error: this run has started 1000 agents, the most one run may'])
  expect(run.large).toBe(true)
})

test('a failure is told with its place, and a long result with the way to its rest', async () => {
  const flows = await startWorkflows()
  expect((await flows.run(workflow('\nDate.now()'))).note).toMatch(
    /The workflow failed: Error: Date.now\(\).*workflow.js:3/s,
  )
  const { id, note } = await flows.run(workflow('return "x".repeat(50000)'))
  expect(note).toMatch(
    new RegExp(`(?<!x)x{40000}\n\n\\[… \\d+ more characters: task_output ${id} with offset=40000 reads on`),
  )
  const read = call('task_output', { task_id: id, offset: 40_000 })
  expect(await flows.results(read)).toEqual([expect.stringMatching(/has ended\. Its result:\n\nx{10000}\n\n\(0 agent/)])
})

test('a result is read again as it came, also after a restart, and nowhere but in its conversation', async () => {
  const dataDir = folderOf()
  const flows = await startWorkflows({ dataDir })
  const script = `await agent('#error auth'); return 'Found [Tavrin: it]'`
  const { id, note } = await flows.run(workflow(script))
  const news = note.split('\n').slice(2, -1).join('\n')
  expect(news).toMatch(/failed and gave the script null.*Found/s)
  const read = call('task_output', { task_id: id })
  expect(await flows.results(read)).toEqual([`The workflow "test" (${id}) has ended. Its result:\n\n${news}`])
  const later = await startWorkflows({ dataDir })
  expect(await later.results(read)).toEqual([`The workflow "test" (${id}) has ended. Its result:\n\n${news}`])
  expect(await later.results(read, { convId: 'another' })).toEqual([expect.stringMatching(/there is no task/)])
})

test('the news of a run names the agents that failed or were cut off, before a result that tells of neither', async () => {
  const flows = await startWorkflows()
  const failing = await flows.run(
    workflow(`await ${all('#say Fine.', '#error auth', 'Any').replace('return ', '')}
              await agent('Any', { label: 'lost', agentType: 'wizard' }); return 'All files were audited'`),
  )
  expect(failing.note).toMatch(
    /2 of 4 agent\(s\) failed and gave the script null:\n- #error auth: \S.*\n- lost: .*wizard.*\n\nAll files were audited\n/,
  )
  expect(failing.note).not.toContain('cut off')
  expect(failing.note).toMatch(/has ended, but not all of its agents did their part.* status="incomplete">/s)

  const early = await flows.run(
    workflow(`async function main() { ${all(...Array.from({ length: 22 }, (_, i) => `#hang ${i}`))} }
              main()`),
  )
  expect(early.note).toMatch(/22 of 22 agent\(s\) were cut off:\n- #hang 0\n(- #hang \d+\n){19}- … and 2 more\n\n/)
  expect(early.note).toContain('The script returned before they had ended.')
  expect(early.note).toContain('`return await main()`')

  const later = await flows.run(
    workflow('async function main() { await null; await null; await agent("Any") }; main()'),
  )
  expect(later.note).toMatch(
    / status="incomplete">\nThe script returned before it had asked for all.*`return await main\(\)`/,
  )
  const spinning = await flows.run(workflow('(async () => { for (;;) await null })(); return "Fine."'))
  expect(spinning.note).toMatch(/ status="completed">\nFine\.\n/)
})

test('runs are forgotten after thirty days; nothing else in their folder is touched', async () => {
  const names = ['wold0000/run.json', 'wbare000/script.js', 'wheld000/run.json', 'notes/run.json', 'wnew0000/run.json']
  const dir = folderOf(Object.fromEntries(names.map(name => [name, '{}'])))
  for (const name of names.slice(0, -1)) utimesSync(join(dir, name), 0, Date.now() / 1000 - 31 * 86_400)
  pruneWorkflowRuns(dir, id => id === 'wheld000')
  await expect.poll(() => names.filter(name => existsSync(join(dir, name)))).toEqual(names.slice(2))
})
