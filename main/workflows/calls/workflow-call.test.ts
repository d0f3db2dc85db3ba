/*
 * Exercises the workflow tool from the message that calls it to the events, runs and files that
 * come of it. The tests cover the user's consent, scripts started by scripts, calls that are
 * refused, relaunches, what the model is told, and saving a run's script. Most start their own
 * program through startWorkflows, send a message and compare what follows. Within a test the order
 * of steps matters, because consents, runs and files made by one step are what the next one meets.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { FakePlatform } from '../../../desktop/fake'
import type { ChatRequest } from '../../../shared/chat/chat'
import { textBlock } from '../../../shared/model-texts/text-block'
import type { SavedWorkflow } from '../../../shared/workflows'
import { lacks } from '../../../tests/lacks'
import { call, convId, folderOf, textsIn, toolsIn } from '../../agents/agents.fixture'
import { scriptOf, startWorkflows, workflow } from '../workflows.fixture'

type Flows = Awaited<ReturnType<typeof startWorkflows>>

/** Answers the question if there is one. Tells whether there was, and whether the run started. */
async function decide(flows: Flows, script: string, decision: string, more?: Partial<ChatRequest>) {
  const id = await flows.send(script, more)
  // The wait ends at whichever comes first, a question or the end of the call, so the last event
  // tells whether the user was asked.
  const first = (await flows.until(id, ({ type }) => type === 'tool_wait' || type === 'tool_end')).at(-1)
  if (first?.type === 'tool_wait') await flows.page.invoke('tool:approve', id, first.id, decision)
  const started = (await flows.until(id)).some(event => event.type === 'tool_end' && event.ok)
  return `${first?.type === 'tool_wait' ? 'asked' : 'unasked'}, ${started ? 'started' : 'refused'}`
}

test('the user’s word holds for one run, for the conversation, or for good when the workflow is a saved one', {
  timeout: 60_000,
}, async () => {
  const [dataDir, folder] = [folderOf(), folderOf({ '.claude/workflows/a.js': scriptOf('', 'audit') })]
  const flows = await startWorkflows({ dataDir, folder, ask: true })
  // The saved script is called audit, so this also shows that a leading slash and capitals don't
  // matter in a name.
  const [written, saved] = [workflow(''), call('workflow', { name: '/AUDIT' })]
  const auto = { wsMode: 'auto', wsModeChosen: true } as const
  // Each step builds on the consents before it. Where no question is expected the decision is
  // "deny", so a run that starts can't owe it to the answer. In auto mode the first step is asked
  // and ultracode skips the question. After one "allow", auto mode no longer asks. "session" then
  // covers the same script in this conversation, but not in another one.
  const steps: [string, string, Partial<ChatRequest>?][] = [
    [written, 'deny', auto],
    [written, 'deny', { ...auto, ultracode: true }],
    [written, 'allow'],
    [written, 'deny', auto],
    [written, 'session'],
    [written, 'deny'],
    [written, 'deny', { convId: 'another' }],
    [saved, 'session'],
  ]
  const answers = []
  for (const step of steps) answers.push(await decide(flows, ...step))
  const [yes, no, free] = ['asked, started', 'asked, refused', 'unasked, started']
  expect(answers).toEqual([no, free, yes, free, yes, free, no, yes])

  // A second program on the same data folder shows which consent outlasts the first: the one for
  // the saved workflow.
  const later = await startWorkflows({ dataDir, folder, ask: true })
  // It has the name and text of the saved workflow but comes as a script, so the lasting consent
  // doesn't cover it.
  const lookalike = call('workflow', { script: scriptOf('', 'audit') })
  expect([await decide(later, saved, 'deny'), await decide(later, lookalike, 'deny')]).toEqual([free, no])
  expect(await later.page.invoke('workflow:allowed')).toEqual([`audit@${folder}`])
  const other = (text: string) => writeFileSync(join(folder, '.claude/workflows/a.js'), text)
  // Consent holds for the exact text. A changed file is asked about again, and putting the old
  // text back makes the stored consent match once more.
  other(scriptOf('return 2', 'audit'))
  expect(await decide(later, saved, 'deny')).toBe(no)
  other(scriptOf('', 'audit'))
  expect(await decide(later, saved, 'deny')).toBe(free)
  // The text of a workflow that the script starts is part of what is allowed, so a later change to
  // b.js alone brings the question back.
  other(scriptOf('return workflow("b")', 'audit'))
  const child = join(folder, '.claude/workflows/b.js')
  writeFileSync(child, scriptOf('', 'b'))
  expect([await decide(later, saved, 'session'), await decide(later, saved, 'deny')]).toEqual([yes, free])
  writeFileSync(child, scriptOf('return 3', 'b'))
  expect(await decide(later, saved, 'deny')).toBe(no)
  await later.page.invoke('workflow:revoke', `audit@${folder}`)
  expect(await decide(later, saved, 'deny')).toBe(no)
})

test('what the user allowed starts no script that he could not know of, however it is named', async () => {
  const folder = folderOf({ 'a.js': scriptOf('return "a"', 'a'), 'b.js': scriptOf('return "b"', 'b') })
  const flows = await startWorkflows({ folder, ask: true })
  const run = async (body: string) => {
    expect(await decide(flows, workflow(body), 'allow')).toBe('asked, started')
    // decide tells only that the run has started, so its end has to be awaited before the details
    // are read.
    await expect.poll(async () => (await flows.runs()).at(-1)?.endedAt).toBeDefined()
    return flows.detail()
  }
  // The path stands in the script as a plain string, so a.js is found beforehand and is part of
  // what the user allows.
  expect(await run('return workflow({ scriptPath: "a.js" })')).toMatchObject({ result: 'a' })
  // Neither form shows in the script's text which file it will start. The run begins, and fails
  // when it asks for b.js, which was not among the allowed scripts.
  for (const call of ['workflow({ scriptPath: "b" + ".js" })', 'globalThis["work" + "flow"]({ scriptPath: "b.js" })']) {
    expect(await run(`return ${call}`)).toMatchObject({
      status: 'failed',
      error: expect.stringMatching(/has not allowed b\.js/),
    })
  }
})

test.skipIf(lacks.links)('a call that can’t run says why, and nobody is asked', async () => {
  const outside = folderOf({ 'secret.js': scriptOf('') })
  const folder = folderOf()
  // The link lies inside the folder but leads out of it, and the call is answered as if there were
  // no script.
  symlinkSync(join(outside, 'secret.js'), join(folder, 'link.js'))
  const flows = await startWorkflows({ folder, ask: true })
  const calls = [{}, { name: 'none' }, { name: 'deep-research' }, { script_path: 'link.js' }, { resume: '../..' }]
  // The expected texts are in the order of the calls, with the script that doesn't parse last.
  expect(await flows.results([...calls.map(args => call('workflow', args)), workflow('a b')].join(' '))).toEqual(
    [
      /give the workflow script/,
      /"none". Saved: deep-research\.$/,
      /needs web search/,
      /no script at/,
      /nothing to resume/,
      /Syntax error.*Nothing ran/,
    ].map(text => expect.stringMatching(text)),
  )
  // A refused call leaves no run behind.
  expect(await flows.runs()).toEqual([])
})

test('a relaunch has what the run was given, unless the call gives something else', async () => {
  const flows = await startWorkflows()
  // The args are written as JSON text, yet the script gets an object, since it doesn't parse them
  // itself.
  const first = await flows.run(workflow('return [args, budget.total]', { args: '{"a": 1}', budget: 100 }))
  const second = await flows.run(call('workflow', { resume: first.id }))
  // This resumes the second run, not the first, and the args and budget of the call replace those
  // handed down.
  const third = await flows.run(call('workflow', { resume: second.id, args: 'b', budget: 5 }))
  expect([first, second, third].map(({ result }) => JSON.parse(result ?? ''))).toEqual([
    [{ a: 1 }, 100],
    [{ a: 1 }, 100],
    ['b', 5],
  ])
})

test('the model hears of workflows when it may run them, and of a command when it is one', async () => {
  const flows = await startWorkflows()
  const told = async (message: string, more?: Partial<ChatRequest>) => {
    await flows.results(message, more)
    // The last request holds what the model was told for this message: whether it has the tool,
    // and which hints are in the system text.
    const { body } = flows.service.requests.at(-1) ?? {}
    const hints = textsIn(body, 'system')
      .join()
      .match(
        /Ultracode is on|asked for a workflow|ran the workflow|args made|can't direct|power mode|switched them off/g,
      )
    return [toolsIn(body).includes('workflow'), ...(hints ?? [])]
  }
  // An unknown command brings no hint, just the tool.
  expect(await told('/unknown thing')).toEqual([true])
  expect(await told('/Deep-Research why?', { ultracode: true })).toEqual([
    true,
    'Ultracode is on',
    'ran the workflow',
    'args made',
  ])
  const lease = textBlock('file', 'The lease', { name: 'lease.pdf' })
  // A file put before the command doesn't keep it from being recognised.
  expect(await told(`${lease}\n\n/deep-research is it usual?`)).toEqual([true, 'ran the workflow', 'args made'])
  expect(await told('ultracode', { ultracodeAsked: true })).toEqual([true, 'asked for a workflow'])
  // When the tool is withheld, the model learns why only if the message is a workflow command.
  // "Save tokens" below gets no explanation.
  expect(await told('/deep-research', { baseURL: flows.service.baseURL })).toEqual([false, "can't direct"])
  expect(await told('/deep-research', { power: undefined })).toEqual([false, 'power mode'])
  expect(await told('Save tokens', { power: undefined })).toEqual([false])
  // Switching workflows off in the settings wins over ultracode.
  flows.program.settings.replace({ ...flows.program.settings.current, agents: { workflows: false } })
  expect(await told('/deep-research', { ultracode: true })).toEqual([false, 'switched them off'])
})

test('a run’s script is kept as a command, in the project’s repository or among the user’s own', async () => {
  // The repository starts one level above the opened folder, so that a project's workflow must
  // land at the top and not in app. broken.js is there to be listed as a problem, which listed()
  // filters out.
  const top = folderOf({ '.git': '', '.claude/workflows/broken.js': 'nonsense', 'app/a.txt': '' })
  const folder = join(top, 'app')
  const flows = await startWorkflows({ folder })
  const { id } = await flows.run(workflow('return 1'))
  const save = (where: string, name: string, run = id) => flows.page.invoke('workflow:save', run, where, name)
  const listed = async () =>
    ((await flows.page.invoke('workflow:saved', [folder])) as SavedWorkflow[])
      .filter(({ problem }) => !problem)
      .map(({ name, source }) => `${name} ${source}`)
  // The conversation isn't stored with a folder yet, so there is no project to save to.
  expect(await save('project', 'mine')).toEqual({ ok: false, error: '这个对话没有打开文件夹' })
  flows.program.conversations.saveConversation({ id: convId, title: '', messages: [], folders: [folder] } as never)

  await save('personal', 'Mine')
  expect(await listed()).toEqual(['Mine tavrin', 'deep-research bundled'])
  const own = dirname((await flows.detail()).saved ?? '')
  writeFileSync(join(own, 'weekly.js'), "export const meta = { name: 'weekly report' }")
  writeFileSync(join(own, 'copy.js'), scriptOf('return 2', 'deep-research'))
  writeFileSync(join(own, 'copy of copy.js'), scriptOf('return 3', 'deep-research'))
  // A user's own deep-research replaces the bundled one. Of two files with the same name inside,
  // one counts and the other is listed with a problem that names its rival. A name with a space is
  // a problem too.
  expect(await flows.page.invoke('workflow:saved', [])).toMatchObject([
    ...[{ name: 'Mine' }, { name: 'deep-research', source: 'tavrin' }],
    { name: 'copy', problem: expect.stringContaining('copy of copy.js') },
    { name: 'weekly', problem: expect.stringContaining('"weekly report"') },
  ])
  // These go away again so that the listings below show only what was saved.
  for (const name of ['weekly.js', 'copy.js', 'copy of copy.js']) rmSync(join(own, name))
  const file = join(top, '.claude/workflows/mine.js')
  expect(await save('project', 'mine')).toEqual({ ok: true, name: 'mine', file })
  // The name given on saving is written into the script itself, and the run remembers the latest
  // file.
  expect([readFileSync(file, 'utf8'), (await flows.detail()).saved]).toEqual([scriptOf('return 1', 'mine'), file])
  // The project's mine hides the personal Mine, although they differ in case.
  expect(await listed()).toEqual(['mine project', 'deep-research bundled'])
  const { trashed } = flows.program.platform.shell as FakePlatform['shell']
  // Saving the same text again replaces nothing, so nothing goes to the trash. A file edited by
  // hand does go there before it is overwritten.
  await save('project', 'mine')
  expect(trashed).toEqual([])
  writeFileSync(file, scriptOf('return "written by hand"', 'mine'))
  await save('project', 'mine')
  expect([trashed, readFileSync(file, 'utf8')]).toEqual([[file], scriptOf('return 1', 'mine')])

  if (lacks.links) return
  mkdirSync(join(folder, '.claude'))
  // A workflows folder that is itself a link is refused as a place to save.
  symlinkSync(folderOf(), join(folder, '.claude/workflows'))
  expect([await save('project', 'x'), await save('personal', '../x'), await save('personal', 'x', 'wnone')]).toEqual(
    [/是个链接/, /只能有文字/, /找不到/].map(error => ({ ok: false, error: expect.stringMatching(error) })),
  )
})
