/*
 * Runs the whole main process, with all its areas set up, on a fake platform and checks what only
 * shows when they work together. openProgram starts it on a data folder; openOnline adds a
 * practice model service and a page to ask through; afterTurn also plays one complete turn. The
 * tests then look at what reached the service, what is on disk and what still runs. Each program
 * and service is shut down when its test finishes.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { facts } from '../desktop'
import { FakePlatform } from '../desktop/fake'
import { createNet } from '../desktop/net/client'
import { Routes, straight } from '../desktop/net/routes'
import { escapeForPattern } from '../shared/basics/values'
import { pageRequests } from '../shared/channels'
import type { ChatRequest } from '../shared/chat/chat'
import type { WorkspaceSettings } from '../shared/settings/settings'
import { startModelService } from '../tests/services/model'
import { agent, call, convId, folderOf, textsIn, toolsIn } from './agents/agents.fixture'
import { setUpAreas } from './areas'
import { scripted } from './chat/engine.fixture'
import { everydayRequests } from './everyday-requests.fixture'
import { openStores } from './shell'
import { openFrame } from './shell/frame'
import { pageRule } from './web'

/** The whole main process on a desktop in memory. */
function openProgram(platform = new FakePlatform(), dataDir = join(folderOf(), 'data')) {
  // The tavrin-hands file is named after the platform and architecture of the machine running the
  // tests, so the folder fits wherever they run.
  const appDir = folderOf({
    'bridges/zivel.js': '',
    'icons/tray.png': 'png 64x64',
    [`bin/tavrin-hands-${facts.platform}-${facts.arch}`]: '',
    'bin/tavrin-hands-win32': '',
  })
  const { program } = openFrame({ ...openStores(dataDir), platform, version: '1.0.0', appDir })
  setUpAreas(program)
  // Registered after the set-up and run even when the test fails. One test quits by itself
  // beforehand, so quitting twice has to be harmless.
  onTestFinished(() => program.quit('quit'))
  return program
}

test('every request that the page can make is answered', () => {
  const platform = new FakePlatform()
  // The spy has to be there before the program opens, because the handlers are registered while it
  // starts.
  const handle = vi.spyOn(platform.channels, 'handle')
  openProgram(platform)
  // Registrations with a third argument are left out of the comparison. The rest must match the
  // table exactly: a request without a handler fails the test, and so does a handler without a row
  // or one registered twice.
  const answered = handle.mock.calls.filter(([, , kinds]) => !kinds).map(([channel]) => channel)
  const asked = Object.values(pageRequests).map(row => row.channel)
  expect(answered.sort()).toEqual(asked.sort())
})

test('the program starts with files and dead links in place of the folders that single areas have, and the reverse', () => {
  const folders = 'stt schedules memory agents skills workflows updates cache teams tasks made-files logs backups'
  const files = 'jobs.json account.json usage.json index.json settings.json window.json'
  // The first round puts plain files where folders belong, the second links whose target doesn't
  // exist. In both, folders stand where files belong.
  for (const isLink of [false, true]) {
    const dataDir = folderOf()
    for (const name of folders.split(' ')) {
      if (isLink) symlinkSync('/gone/away', join(dataDir, name))
      else writeFileSync(join(dataDir, name), 'precious')
    }
    for (const name of files.split(' ')) mkdirSync(join(dataDir, name))
    // There is no expectation to check: the test passes when the start doesn't throw.
    openProgram(new FakePlatform(), dataDir)
  }
})

test('a file that an earlier run left half written is whole after the start, and the user reads so over the window', async () => {
  const root = folderOf({ 'letter.docx': 'ha', kept: 'the whole letter' })
  const [path, backup] = [join(root, 'letter.docx'), join(root, 'kept')]
  // The record names the damaged file, the root it lies in and the copy to restore from. It has to
  // be in place before the start, which is when it gets picked up.
  const dataDir = folderOf({ 'backups/20300101/writing-a.json': JSON.stringify({ path, roots: [root], backup }) })
  const platform = new FakePlatform()
  openProgram(platform, dataDir)
  await expect.poll(() => readFileSync(path, 'utf8')).toBe('the whole letter')
  // The record must go once the file is whole, or a later start would put the old copy back over
  // newer work.
  await expect.poll(() => existsSync(join(dataDir, 'backups/20300101/writing-a.json'))).toBe(false)
  // Checked only after the repair is done, so the empty list shows that the news is held back
  // until there is a window to show it over.
  expect(platform.dialogs.asked).toEqual([])
  platform.app.emit('secondStart') // opens the window
  await expect.poll(() => platform.dialogs.asked).toMatchObject([{ detail: expect.stringContaining(path) }])
})

/** The same on the practice service, with its picture and video models. */
async function openOnline(workspace: Partial<WorkspaceSettings> = {}) {
  const service = await startModelService({ withMedia: true })
  onTestFinished(service.stop)
  const platform = new FakePlatform()
  const program = openProgram(platform)
  const net = createNet(new Routes(async () => straight))
  // Requests of the program go through the service's proxy from here on, by way of the fetch put
  // into the fake platform below.
  net.setProxy(service.settings.proxy)
  platform.net.fetch = net.fetch
  const { current } = program.settings
  // The service's settings replace the current ones, but the workspace is merged field by field,
  // so a test names only what it changes.
  program.settings.replace({ ...current, ...service.settings, workspace: { ...current.workspace, ...workspace } })
  const page = await platform.page()
  // The request is spread last, so a test can override any field, even the conversation id or the
  // messages made from the content.
  const ask = (content: string, request: Partial<ChatRequest> = {}) =>
    page.invoke('chat:start', {
      ...{ requestId: 'request', convId, messages: [{ role: 'user', content }] },
      ...{ model: 'practice-large', baseURL: service.remoteURL, apiKey: 'key', temperature: null, maxTokens: null },
      ...{ tools: false, folders: [], memory: true, skills: true, vision: true },
      power: { mode: 'full', window: 1e6, foldAt: 1e5, steps: 9, workSteps: 9, budget: 0, agents: 5, computer: true },
      ...request,
    } satisfies ChatRequest)
  return { program, platform, page, service, ask }
}

/** After one turn in full power with an open folder. */
async function afterTurn(content: string) {
  const folders = [folderOf({ 'AGENTS.md': 'Be brief.' })]
  // The same folders go into the settings here and into the request below, so the two agree on
  // what is open.
  const opened = await openOnline({ folders, commands: true, mode: 'full' })
  const pdfs = [{ id: 'f1', ref: 'zivel-file://att/paper.pdf', name: 'paper.pdf' }]
  await opened.ask(content, { tools: true, folders, pdfs })
  const heard = () => opened.page.heardOn('chat:event').flat()
  // Waits for the end of the turn, so callers can read the service's requests without polling for
  // them.
  await expect.poll(heard).toContainEqual(expect.objectContaining({ type: 'done' }))
  return opened
}

test('of natural words, three in four bring the tool that they need, and of plain questions one in eight at most a long one', async () => {
  const { service, ask } = await openOnline()
  const all = Object.entries(everydayRequests).flatMap(([need, texts]) => texts.map(text => ({ need, text })))
  const wrong = { wishes: [] as string[], questions: [] as string[] }
  // The texts go one after another, each in a conversation of its own, so no earlier text can
  // influence which tools are offered.
  for (const [i, { need, text }] of all.entries()) {
    await ask(text, { requestId: `request${i}`, convId: `conversation${i}` })
    // Finds the request by its first user text, which is why the everyday texts have to differ
    // from each other: a repeated one would be judged by the earlier request.
    const sent = () => service.requests.find(({ body }) => textsIn(body, 'user')[0] === text)
    await expect.poll(sent, { interval: 2, timeout: 60_000 }).toBeDefined()
    const offered = toolsIn(sent()?.body)
    // A plain question counts as wrong only when one of the long tools is offered; other extra
    // tools don't matter. A wish counts as right as soon as its own tool is there, whatever else
    // comes along.
    const isRight = need === 'none' ? !offered.some(tool => longTools.includes(tool)) : offered.includes(need)
    if (!isRight) wrong[need === 'none' ? 'questions' : 'wishes'].push(`${need}: ${text}`)
  }
  const { none, ...wishes } = everydayRequests
  // With 40 wishes up to 10 may miss their tool; with 16 plain questions 2 may bring a long one.
  // The second argument lists the misses when the test fails.
  expect(wrong.wishes.length, wrong.wishes.join('\n')).toBeLessThanOrEqual(Object.values(wishes).flat().length / 4)
  expect(wrong.questions.length, wrong.questions.join('\n')).toBeLessThanOrEqual(none.length / 8)
})

test('a wish in words that nobody foresaw still gets its tools, when the model asks for them', async () => {
  const { service, ask } = await openOnline()
  // The scripted model asks for more tools in its first answer and ends in its second, which makes
  // two requests. The name rockets matches none of the tools expected below and must not keep the
  // others from arriving.
  const script = `${call('more_tools', { names: ['slides', 'schedule', 'computer', 'rockets'] })} #then #say Ok.`
  await ask('', scripted('Help me with what I show on the wall', script))
  await expect.poll(() => service.requests.length, { timeout: 60_000 }).toBe(2)
  expect(toolsIn(service.requests[0]?.body)).not.toContain('make_slides')
  // Slides brings two tools, make_slides and draw_figure. Further tools in the request don't fail
  // this check.
  expect(toolsIn(service.requests[1]?.body)).toEqual(
    expect.arrayContaining(['make_slides', 'draw_figure', 'cron_create', 'computer']),
  )
})

/**
 * Declared below the test that reads it, which works because test bodies run only after the module
 * has loaded.
 */
const longTools = ['make_slides', 'edit_video', 'cron_create']

test('a turn that needs everything gets the tools and texts of all areas, in the order of the table', async () => {
  const { service } = await afterTurn(
    'Remind me every day: make slides and a video of the website on my screen, with teammates, as a skill.',
  )
  const body = service.requests[0]?.body
  // Compares the complete list in order, so a tool added, dropped or moved in any area has to be
  // changed here too. The text starts right after the backtick: leading white space would make
  // split yield an empty first name.
  expect(toolsIn(body)).toEqual(
    `web_search fetch_url
    list_directory read_file search_files write_file edit_file move_file create_directory delete_file run_command
    update_plan more_tools memory_view memory_edit search_chats generate_video generate_image save_skill
    edit_video make_subtitles render_animation browser computer make_slides draw_figure pdf_figures pdf_page
    monitor agent task_output stop_task send_message task_create task_update task_list task_get workflow
    cron_create cron_list cron_delete scheduled_task_create scheduled_task_list scheduled_task_update`.split(/\s+/),
  )
  const texts = [
    '<project_instructions',
    '<user_memory>',
    'About tools:',
    pageRule,
    '<skills>',
    'paper.pdf',
    '<computer>',
  ]
  // Each text is escaped to match literally, and the s flag lets the gaps span lines. This proves
  // the order of the texts and leaves open what stands between them.
  expect(textsIn(body, 'system')[0]).toMatch(new RegExp(texts.map(escapeForPattern).join('.*'), 's'))
})

test('agents of every kind are told that pages give no orders', async () => {
  const { service } = await afterTurn(
    `${agent('Reader', '#say Read.')} ${agent('Scout', '#say Seen.', { subagent_type: 'Explore' })} #then #say Done.`,
  )
  const told = service.requests.map(({ body }) => textsIn(body, 'system')[0])
  // Four requests: the main assistant before and after its agents, and one from each of the two
  // agents. An agent that took another step would change the number.
  expect(told).toEqual(Array(4).fill(expect.stringContaining(pageRule)))
})

test('a deleted conversation ends its work in every area and leaves nothing behind', async () => {
  const { program, platform, page } = await afterTurn(
    [
      'Remind me every day, with teammates.',
      call('run_command', { command: 'sleep 600', run_in_background: true }),
      agent('Sleeper', '#hang', { background: true }),
      call('task_create', { subject: 'Wait', description: 'Wait.' }),
      call('cron_create', { cron: '0 9 * * *', prompt: 'Look again.' }),
    ].join(' '),
  )
  await page.invoke('browser:hold', convId, true)
  const { work, dataDir } = program
  // Measured anew at each poll: running work, pending wake-ups, open hidden tabs, and the
  // conversation's folders on disk.
  const left = () => ({
    running: work.count('running'),
    wakeUps: work.count('wakeUps'),
    tabs: platform.hidden.pages.filter(tab => !tab.destroyed).length,
    folders: ['tasks/agents', 'teams'].filter(folder => existsSync(join(dataDir, folder, convId))).length,
  })
  // The full state has to be reached first, or the zeros after the deletion would prove nothing.
  // The two at work are the sleeping command and the hanging agent; the wake-up is the cron job.
  await expect.poll(left).toEqual({ running: 2, wakeUps: 1, tabs: 1, folders: 2 })

  await page.invoke('conv:delete', convId)
  const nothing = { running: 0, wakeUps: 0, tabs: 0, folders: 0 }
  await expect.poll(left).toEqual(nothing)
  program.quit('quit') // writes all that still waits
  // The check is repeated after the exit because a write still waiting at the deletion could bring
  // a folder back.
  await expect.poll(() => platform.app.exited).toBe(0)
  expect(left()).toEqual(nothing)
})
