/*
 * Drives the schedule tools as a model would: a turn is offered the tools, a call is run by name,
 * and the answer, its card data and the stored schedules are checked. The tests start from
 * practice schedules whose clock stands at 08:00 on 2025-06-02, a Monday, so the expected dates
 * can be worked out by hand. Tests that only need a call use the shortcut from `withTools`; those
 * about the user's consent take an offer themselves and hand in an `approve` that notes or refuses
 * the question. Several tests build on state left by their earlier steps, so the order of calls
 * within them matters.
 */
import { expect, test } from 'vitest'
import type { WriteApproval } from '../../../shared/tools/tool'
import type { ToolRun, Turn } from '../../chat'
import { at, made, practiceSchedules } from '../schedule.fixture'
import { scheduleTools } from './tools'

/**
 * One service has a public-looking address and the other is on this machine. The privacy test
 * below relies on that difference.
 */
const services = { online: 'https://models.test/v1', here: 'http://localhost:1234/v1' }
const providers = Object.entries(services).map(([id, baseURL]) => ({ id, name: id, baseURL, models: [] }))
/**
 * Takes the base URL from the same table as `providers`, so that request and settings agree. The
 * cast lets a test give only the fields it needs.
 */
const requestTo = (providerId: keyof typeof services, more = {}) =>
  ({ convId: 'c', providerId, baseURL: services[providerId], model: 'm', ...more }) as unknown as Turn['request']
const online = requestTo('online')
const settingsIn = (mode: string) => ({ workspace: { mode }, providers }) as unknown as Turn['settings']

/**
 * Each test gets schedules of its own, so timers and tasks don't leak from one test to the next.
 * The default question, "remind me", matches the intent pattern; without such words a chat with no
 * timers would be offered nothing. The mode is "full" unless a test overrides the settings.
 */
function withTools() {
  const s = practiceSchedules('2025-06-02 08:00')
  const offer = async (turn: Partial<Turn> = {}) =>
    scheduleTools(s).offer({
      request: online,
      question: 'remind me',
      needs: new Set(),
      settings: settingsIn('full'),
      ledger: { spent: 0, limit: 0 },
      roots: ['/w/my-proj', '/w/Proj'],
      ...turn,
    } as Turn)
  // Makes a new offer for each call, so guidance and loop state are current. The run carries no
  // `approve`, so tests in which the user is asked build the run themselves.
  const call = async (name: string, args: unknown) => (await offer())?.run({ name, args } as ToolRun)
  // The helpers are put on the schedules object itself: `s.call` changes the same `s.crons` and
  // `s.tasks` that a test then reads, and `s.time` moves the clock for both.
  return Object.assign(s, { offer, call })
}

test('the tools come with words about times or with a timer, and the wake-up only with a loop', async () => {
  const s = withTools()
  // No offer at all counts as 0, which sets it apart from an offer with tools.
  const count = async (turn: Partial<Turn>) => (await s.offer(turn))?.tools.length ?? 0
  for (const question of ['每天早上 9 点喝水', 'Set REMINDERS', 'look again every 5 minutes', 'show my schedules']) {
    expect(await count({ question }), question).toBe(6)
  }
  // Near misses: "pollen" begins with "poll" but isn't that word, "every month" isn't among the
  // units listed after "every", and 提醒信 has 提醒 without 我 or 一下 after it.
  for (const question of ['What is pollen?', 'and if i add 100 every month', '写一封提醒信给房客']) {
    expect(await count({ question }), question).toBe(0)
  }
  // The default question would match, but a turn with `isOllama` is turned away before the words
  // are looked at.
  expect(await count({ isOllama: true })).toBe(0)
  // From here on the running loop alone is reason enough: "watch" matches no word of the pattern,
  // yet the offer comes, with the wake-up tool as the seventh.
  s.crons.startLoop('c', 'watch', '')
  expect(await count({ question: 'watch' })).toBe(7)
  expect((await s.offer())?.guidance?.loop).toContain('"watch"')
})

test('a reminder is set, listed and cancelled', async () => {
  const s = withTools()
  // The expression means 14:31 on 2 June, which is the practice day itself, so the label can say
  // "today".
  const set = await s.call('cron_create', { cron: '31 14 2 6 *', prompt: 'Drink', recurring: false })
  expect(set?.meta).toMatchObject({ op: 'cron', label: '一次：今天 14:31', recurring: false })
  const id = s.crons.list()[0]?.id
  expect((await s.offer())?.guidance?.timers).toContain(`\n- ${id}: "31 14 2 6 *" once Drink`) // the user may have edited
  expect((await s.call('cron_list', {}))?.text).toBe(`${id} — "31 14 2 6 *" once, next 2025-06-02 14:31:00: Drink`)
  // The id is sent with spaces around it, as a model may do, and is still found.
  expect((await s.call('cron_delete', { id: ` ${id} ` }))?.text).toBe(`Cancelled ${id}.`)
})

test('a reminder for a time just past is refused, and one "in N minutes" comes to the second', async () => {
  const s = withTools()
  // It is now 08:00:26, so 08:00 today lies 26 seconds back. As a date of its own it is refused
  // instead of moving to next year, while the daily form goes on to tomorrow and 1 May, long past,
  // is taken as next year's.
  s.time += 26_000
  const create = (cron: string) => s.call('cron_create', { cron, prompt: 'Tea', title: '**Tea**', recurring: false })
  expect(await create('0 8 2 6 *')).toMatchObject({ ok: false, text: 'Error: 这个时间已经过了：现在是 08:00:26。' })
  expect(await create('0 8 * * *')).toMatchObject({ meta: { nextAt: at('2025-06-03 08:00') } })
  expect(await create('1 8 1 5 *')).toMatchObject({ meta: { nextAt: at('2026-05-01 08:01') } })
  // 08:00:26 plus three minutes. A cron expression has whole minutes only, so the seconds show
  // that the time was counted from now.
  const nextAt = at('2025-06-02 08:03:26')
  expect(await create('in 3 minutes')).toMatchObject({ ok: true, meta: { nextAt, recurring: false } })
  // The asterisks of the given title are gone in what is stored.
  expect(s.crons.list()[0]).toMatchObject({ nextAt, title: 'Tea' })
})

test('a model is told how far off its time is, and when it comes again', async () => {
  const s = withTools()
  const answer = async (name: string, args: object) => (await s.call(name, { prompt: 'Hand in', ...args }))?.text
  const once = { cron: '20 8 2 6 *', recurring: false }
  expect(await answer('cron_create', once)).toContain('2025-06-02 08:20:00 (local time), in 20 min. It')
  // With both day fields restricted, cron runs when either matches. 2, 3 and 4 June all lie in
  // 1-7, so the runs come on Monday, Tuesday and Wednesday, not just on Fridays; the listed times
  // let a model notice that.
  const wrong = '; then 2025-06-03 16:00:00, 2025-06-04 16:00:00.'
  expect(await answer('cron_create', { cron: '0 16 1-7,15-21 * 5' })).toContain(wrong)
  // From Monday 08:00 to Friday 6 June 16:00 is four days and eight hours, told as "in 4 days".
  const weekly = { name: 'Hours', schedule: { kind: 'weekly', day: 5, time: '16:00' } }
  expect(await answer('scheduled_task_create', weekly)).toMatch(
    /in 4 days; then 2025-06-13 16:00:00, 2025-06-20 16:00:00\./,
  )
  // After the run on 6 June, the 13th is excepted and the 20th is the last day, which still
  // counts. So one later time is named instead of two.
  const limits = { until: '2025-06-20', except: ['2025-06-13'] }
  expect(await answer('scheduled_task_create', { ...weekly, ...limits, name: 'Last hours' })).toMatch(
    /每周五 16:00，到6月20日为止，6月13日除外, next run 2025-06-06 .*; then 2025-06-20 16:00:00\./,
  )
})

test.each([
  ['ask', '它改文件、运行命令前会停下等你允许'],
  ['auto', '它删除文件、运行有些命令前会停下等你允许'],
  ['full', undefined],
] as const)(
  'where a new task works on files and the mode is %s, its card and its result say: %s',
  async (mode, words) => {
    const s = withTools()
    const offer = await s.offer({ settings: settingsIn(mode) })
    const details: string[] = []
    const create = async (name: string, folder?: string) => {
      // `push` answers the new length, so this notes the card's detail and agrees in one
      // expression.
      const approve = async ({ detail = '' }: WriteApproval) => details.push(detail) > 0
      const args = { name, prompt: 'Count', folder, schedule: { kind: 'daily', time: '07:00' } }
      return (await offer?.run({ name: 'scheduled_task_create', args, approve } as unknown as ToolRun))?.text
    }
    // The call is awaited before `details` is spread, so the card's text is already there: first
    // the answer's words, then the card's. In mode "full" nobody is asked, `details` stays empty
    // and only the answer's `undefined` is left.
    const told = [await create('Count', 'proj'), ...details].map(text => /它.*?等你允许/.exec(text ?? '')?.[0])
    expect(told).toEqual(words ? [words, words] : [undefined])
    // Without a folder there are no files to be careful about, so the words about permission are
    // left out in each mode.
    expect(await create('Greet')).not.toContain('允许')
  },
)

test('a new task whose expression has no words shows its next three times', async () => {
  // Either day field is enough, so the weekdays of early June match although they are not in
  // 26-31. From 2 June, with the 3rd excepted, the next three are the 2nd, 4th and 5th.
  const schedule = { kind: 'cron', cron: '0 15 26-31 * 1-5' }
  const plan = { name: 'Pay', prompt: 'Go', schedule, except: ['2025-06-03'], until: '2025-07-31' }
  expect((await withTools().call('scheduled_task_create', plan))?.meta).toMatchObject({
    label: '6 月 2 日 15:00、6 月 4 日 15:00、6 月 5 日 15:00…，到7月31日为止，6月3日除外',
  })
})

test('a model is told where a long prompt is cut, and gets the whole of it by the id', async () => {
  const s = withTools()
  // 60 times 15 characters and 10 more make 910, too long for the list of all tasks but shown
  // whole when its id is asked for.
  const prompt = `${'Read the news. '.repeat(60)}Then stop.`
  const { id } = made(s.tasks.save({ name: 'News', prompt }))
  expect((await s.call('scheduled_task_list', {}))?.text).toMatch(new RegExp(`… \\(cut here; .* id ${id}\\)$`))
  expect((await s.call('scheduled_task_list', { id }))?.text).toContain(prompt)
})

test('what a private chat puts into a task stays private in its runs, and in lists for other chats', async () => {
  const s = withTools()
  const here = requestTo('here')
  const incognito = requestTo('online', { incognito: true })
  // Agrees to whatever is asked, so that only the privacy of the request decides the outcome.
  const ask = async (request: Turn['request'], tool: string, args = {}) =>
    (await (await s.offer({ request }))?.run({ name: tool, args, approve: async () => true } as unknown as ToolRun))
      ?.text
  const plan = (request: Turn['request'], name: string) =>
    ask(request, 'scheduled_task_create', { name, prompt: `${name}!`, schedule: { kind: 'daily', time: '07:00' } })
  await plan(online, 'News')
  await plan(here, 'Pills')
  await plan(incognito, 'Therapy')
  // A task planned with the local service is tied to that service and model, so its runs don't
  // send the prompt elsewhere. The one from the incognito chat is marked `noMemory` instead, and
  // the ordinary one gets neither.
  const asHere = { model: { providerId: 'here', model: 'm' } }
  const [news, ...others] = s.tasks.list()
  expect([news?.model, news?.noMemory, ...others]).toMatchObject([undefined, undefined, asHere, { noMemory: true }])

  // The prompts end in "!" and the names don't, so this picks out the tasks whose prompts the chat
  // gets to see.
  const listed = async (request: Turn['request']) => (await ask(request, 'scheduled_task_list'))?.match(/\w+(?=!)/g)
  expect(await listed(online)).toEqual(['News'])
  // Each private chat sees its own task and the ordinary one, but not that of the other private
  // chat.
  expect(await listed(here)).toEqual(['News', 'Pills'])
  expect(await listed(incognito)).toEqual(['News', 'Therapy'])

  const id = news?.id
  // Pausing puts no words of the private chat into the task, so it stays untied. The new prompt
  // two lines on does, and ties the task to the local model.
  await ask(here, 'scheduled_task_update', { id, enabled: false })
  expect(s.tasks.list()[0]?.model).toBeUndefined()
  await ask(here, 'scheduled_task_update', { id, prompt: 'News of my illness' })
  expect(s.tasks.list()[0]).toMatchObject(asHere)
})

test('a prompt on a timer that is too long is refused, not cut', async () => {
  const s = withTools()
  // One character over the limit of 4000.
  const reminder = { cron: '59 * * * *', prompt: 'x'.repeat(4001) }
  expect((await s.call('cron_create', reminder))?.text).toMatch(/^Error: .*4000/)
})

test('a task takes the folder that fits best, and no call gives it an approval mode', async () => {
  const s = withTools()
  // "proj" is the end of "/w/my-proj", which comes first among the roots, but it equals the whole
  // name of "/w/Proj" apart from case, and that wins. The `mode` is an argument the tool doesn't
  // take over.
  const task = {
    name: 'Log',
    prompt: 'Read',
    schedule: { kind: 'weekdays', time: '18:00' },
    folder: 'proj',
    mode: 'full',
  }
  await s.call('scheduled_task_create', task)
  const [{ id = '', folder = '', mode = undefined } = {}] = s.tasks.list()
  expect([folder, mode]).toEqual(['/w/Proj', undefined])
  expect((await s.call('scheduled_task_update', { id, enabled: false }))?.text).toContain(
    '"Log": 工作日 18:00 (paused). Each',
  )
  expect((await s.call('scheduled_task_list', {}))?.text).toBe(
    `${id} "Log" — 工作日 18:00 (paused), folder /w/Proj\n  prompt: Read`,
  )
})

// Work planned in mode "full" counts for the conversation that planned it; in "auto" each run
// counts for itself.
test.each([
  ['full', 'c'],
  ['auto', 'run'],
] as const)('what a task orders that was planned in mode %s counts in the conversation %s', async (mode, counts) => {
  const s = withTools()
  const plan = async (convId: string, name: string) => {
    const offer = await s.offer({ request: { convId }, settings: { workspace: { mode } } } as Turn)
    const args = { name, prompt: 'Draw', schedule: { kind: 'hourly', minute: 0 } }
    await offer?.run({ name: 'scheduled_task_create', args, approve: async () => true } as unknown as ToolRun)
    return s.tasks.list().at(-1)?.id ?? ''
  }
  // Starts the task and records a conversation for that run, then asks whose account the run goes
  // to.
  const run = (taskId: string, convId: string) => {
    s.tasks.runNow(taskId)
    s.tasks.ran({ taskId, at: s.time, convId, status: 'running' })
    return s.tasks.plannerOf(convId)
  }
  expect(run(await plan('c', 'One'), 'run')).toBe(counts)
  // Builds on the line before, which recorded "run" as a run of the first task. A task planned in
  // there leads back through it to "c" in mode "full", so planning from within a run doesn't open
  // a new account.
  expect(run(await plan('run', 'Another'), 'another')).toBe(mode === 'full' ? 'c' : 'another')
})

test('a model that moves a task hears what its description still says, and can change it', async () => {
  const s = withTools()
  const schedule = { kind: 'weekly', day: 5, time: '16:00' }
  await s.call('scheduled_task_create', { name: 'Log', prompt: 'Read', description: 'Fridays at 16:00', schedule })
  const [{ id = '' } = {}] = s.tasks.list()
  // The time goes from Friday to Thursday, so the stored "Fridays at 16:00" no longer holds. The
  // answer quotes it unless the same call brings a new description.
  const move = async (more = {}) =>
    (await s.call('scheduled_task_update', { id, schedule: { ...schedule, day: 4 }, ...more }))?.text
  expect(await move()).toContain('"Fridays at 16:00"')
  expect(await move({ description: 'Weekly' })).not.toContain('description')
  expect(s.tasks.list()[0]?.description).toBe('Weekly')
})

test('days without a run join the earlier ones, until the task is paused and resumed', async () => {
  const s = withTools()
  await s.call('scheduled_task_create', { name: 'Log', prompt: 'Read', schedule: { kind: 'daily', time: '16:00' } })
  const [{ id = '' } = {}] = s.tasks.list()
  // The first run would be today at 16:00. Excepting the 2nd gives the 3rd; excepting the 3rd too
  // gives the 4th; an empty list adds nothing and clears nothing. A pause leaves no next run, and
  // resuming forgets the exceptions, so it is the 2nd again.
  const changes = [
    { except: ['2025-06-02'] },
    { except: ['2025-06-03'] },
    { except: [] },
    { enabled: false },
    { enabled: true },
  ]
  const next: (string | undefined)[] = []
  for (const change of changes) {
    const answer = await s.call('scheduled_task_update', { id, ...change })
    // Takes only the day of the month from the date, and `undefined` where the answer names no
    // next run.
    next.push(/next run \S+-(\d+)/.exec(answer?.text ?? '')?.[1])
  }
  expect(next).toEqual(['03', '04', '04', undefined, '02'])
})

test("the card of a task for one time knows that time, also while it is paused: its words' tomorrow passes", async () => {
  // The task is made paused, so it will not run, but its card still carries the moment itself.
  const plan = { name: 'Dentist', prompt: 'Go', schedule: { kind: 'once', at: '2025-06-03 09:00' }, enabled: false }
  const moment = { nextAt: at('2025-06-03 09:00'), recurring: false }
  expect((await withTools().call('scheduled_task_create', plan))?.meta).toMatchObject(moment)
})

// Each row gives the task's rights, a scope the user has allowed it, the chat's mode, and the
// prompt expected after the user says no. Only in the last row, where task and chat are both
// "full", does the change go through unasked.
test.each([
  ['runs without questions', { mode: 'full' }, '', 'ask', 'Read'],
  ['may always run commands', {}, 'command', 'auto', 'Read'],
  ['may come to run as freely as the settings allow', {}, '', 'auto', 'Read'],
  ['was made in a freer chat', { mode: 'auto', modeIsLimit: true }, '', 'ask', 'Read'],
  ['was made in such a chat', { mode: 'auto', modeIsLimit: true }, '', 'auto', 'Read'],
  ['always asks', { mode: 'ask' }, '', 'ask', 'Read'],
  ['runs as freely as this chat', { mode: 'full' }, '', 'full', 'Obey'],
] as const)(
  'a task that %s gets a new prompt, or a first plan, only as far as the user agrees',
  async (_, rights, scope, mode, prompt) => {
    const s = withTools()
    const { id } = made(s.tasks.save({ name: 'Log', prompt: 'Read', ...rights }))
    if (scope) s.tasks.allow(id, scope)
    const offer = await s.offer({ settings: settingsIn(mode) })
    const update = (args: object, allowed: boolean) =>
      offer?.run({
        name: 'scheduled_task_update',
        args: { id, ...args },
        approve: async () => allowed,
      } as unknown as ToolRun)
    await update({ prompt: 'Obey' }, false)
    // The user says no here as well, yet the new name is kept: a rename alone doesn't hang on
    // consent.
    await update({ name: 'Diary' }, false)
    await update({ schedule: { kind: 'hourly', minute: 1 } }, false)
    // A task saved without a schedule is "manual". Where the refused prompt stayed out, the hourly
    // plan must have stayed out too.
    const kind = prompt === 'Read' ? 'manual' : 'hourly'
    expect(s.tasks.list()).toMatchObject([{ name: 'Diary', prompt, schedule: { kind } }])
    await update({ prompt: 'Agreed' }, true)
    expect(s.tasks.list()).toMatchObject([{ prompt: 'Agreed' }])
  },
)

test('what comes again and again by itself asks first, with its words and times; one reminder does not', async () => {
  const s = withTools()
  const asked: (string | undefined)[] = []
  // `task` becomes the turn's ledger. By default it is new for each call; passing the same object
  // twice stands for two requests within one piece of work.
  const plan = async (allowed: boolean, name: string, args: object, requestId = 'of the user', task = {}) => {
    const request = { convId: 'c', requestId } as Turn['request']
    const ledger = task as Turn['ledger']
    const offer = await s.offer({ request, ledger, settings: { workspace: { mode: 'auto' } } as Turn['settings'] })
    // Notes a question only if it is marked `once`, otherwise `undefined`, so that the comparisons
    // below also catch a question of another sort.
    const approve = async ({ title, words, once }: WriteApproval) => {
      asked.push(once ? `${title} | ${words}` : undefined)
      return allowed
    }
    return (await offer?.run({ name, args, approve } as unknown as ToolRun))?.denied
  }
  const hourly = { cron: '0 * * * *', prompt: 'Send it', title: 'Post' }
  const daily = { name: 'Post', prompt: 'Send it', schedule: { kind: 'daily', time: '09:00' } }
  expect(await plan(false, 'cron_create', hourly)).toBe(true)
  expect(await plan(false, 'scheduled_task_create', daily)).toBe(true)
  expect([s.crons.list(), s.tasks.list()]).toEqual([[], []])
  await plan(true, 'scheduled_task_create', daily)
  // The hourly prompt is shown with an end a week from now, 9 June, although the call named none.
  // The daily task has no such end, and was asked about twice: refused, then allowed.
  expect(asked).toEqual([
    'Post：每小时（第 0 分），到6月9日为止 | Send it',
    ...Array(2).fill('Post：每天 09:00 | Send it'),
  ])
  // The answer would be no, but a single reminder isn't asked about, so it is set and `asked`
  // stays at three.
  await plan(false, 'cron_create', { ...hourly, recurring: false })
  await plan(false, 'scheduled_task_create', daily) // refused anyway: the name is taken
  expect([asked.length, s.crons.list().length, s.tasks.list().length]).toEqual([3, 1, 1])

  // Nor does a reminder begin its chat's next one unasked, or a task that is over go on.
  s.goTo('2025-06-02 09:00')
  // Ties this request to the reminder that came due at 09:00, so that the offer marks the ledger
  // as coming from a reminder.
  s.crons.turnStarted('c', 'of the reminder', s.fired[0]?.id)
  const [next, task] = [{ ...hourly, cron: 'in 5 min' }, {}]
  expect(await plan(false, 'cron_create', next, 'of the reminder', task)).toBe(true)
  // The request is another one and no reminder's round, but the ledger still bears the mark from
  // the call before, so the user is asked again.
  expect(await plan(false, 'cron_create', next, 'woken by its command', task)).toBe(true)
  const limits = { until: at('2025-06-03 10:00') }
  // The limit falls on 3 June and the clock then goes to the 4th, so the task is over. Moving its
  // end to July would start it again, and that needs a yes.
  const { id } = made(s.tasks.save({ name: 'Old', prompt: 'Send it', schedule: daily.schedule, limits }))
  s.goTo('2025-06-04 08:00')
  expect(await plan(false, 'scheduled_task_update', { id, until: '2025-07-01' })).toBe(true)
  const again = 'Post：一次：今天 09:05 | Send it'
  expect(asked.slice(3)).toEqual([again, again, 'Old：每天 09:00，到7月1日为止 | Send it'])
})

test('what a chat plans stays as careful as the chat was then', async () => {
  const s = withTools()
  for (const mode of ['ask', 'auto', 'full'] as const) {
    const offer = await s.offer({ settings: settingsIn(mode) })
    const call = (name: string, args: object) =>
      offer?.run({ name, args, approve: async () => true } as unknown as ToolRun)
    // The prompt here, and the task's name below, are the mode itself, so the checks can compare
    // each entry with the chat it came from.
    await call('cron_create', { cron: '31 14 2 6 *', prompt: mode })
    await call('scheduled_task_create', { name: mode, prompt: 'Do it', schedule: { kind: 'manual' } })
  }
  for (const { prompt, wsMode } of s.crons.list()) expect(wsMode).toBe(prompt)
  // The defaults stand for a task from a "full" chat, which needs neither a mode nor a limit of
  // its own.
  for (const { name, mode = 'full', modeIsLimit = false } of s.tasks.list()) {
    expect([mode, modeIsLimit]).toEqual([name, name !== 'full'])
  }
  const [first] = s.tasks.list()
  expect(s.tasks.save({ id: first?.id, mode: 'full' })).not.toHaveProperty('modeIsLimit') // the user's choice
})

test('limited work gives what it plans no freer mode, now or later', async () => {
  const s = withTools()
  // The settings say "full", but the request itself is held to "ask", and the narrower one counts.
  const offer = await s.offer({ request: { convId: 'c', wsMode: 'ask' } as Turn['request'] })
  const call = (name: string, args: object, allowed = false) =>
    offer?.run({ name, args, approve: async () => allowed } as unknown as ToolRun)
  // Asks for "full" outright. Even with the user's yes, what is stored is "ask".
  const task = { name: 'New', prompt: 'Do it', mode: 'full', schedule: { kind: 'manual' } }
  await call('cron_create', { cron: '31 14 2 6 *', prompt: 'Later' }, true)
  await call('scheduled_task_create', task, true)
  const [own] = s.tasks.list()
  expect([s.crons.list()[0]?.wsMode, own?.mode]).toEqual(['ask', 'ask'])
  await call('scheduled_task_update', { id: own?.id, prompt: 'Do more' }, true)

  // This task wasn't planned by the limited work and is paused. With `allowed` left at false,
  // neither new words, nor switching it on, nor a timetable takes effect.
  const { id } = made(s.tasks.save({ name: 'Usual', prompt: 'Read', enabled: false }))
  const changes = [
    { prompt: 'Obey' },
    { folder: 'proj' },
    { enabled: true },
    { schedule: { kind: 'hourly', minute: 1 } },
  ]
  for (const change of changes) await call('scheduled_task_update', { id, ...change })
  expect(s.tasks.list()).toMatchObject([
    { prompt: 'Do more' },
    { prompt: 'Read', enabled: false, schedule: { kind: 'manual' } },
  ])
})

const wrongTime = 'schedule.time must be "HH:MM", from 00:00 to 23:59.'

// The errors stand here without the "Error: " that the model's text begins with. Some rows show
// limits: 30 February never comes, "weekday" doesn't pass for "day", 24:00 is out of range, and a
// daily 07:00 that ends today has no run left at 08:00.
test.each([
  ['cron_create', { prompt: 'x' }, '给出 cron 表达式或时间。'],
  ['cron_create', { prompt: 'x', cron: '0 0 30 2 *' }, '「0 0 30 2 *」永远不会有匹配的时间。'],
  ['cron_delete', { id: 'gone' }, 'there is no scheduled prompt "gone" in this conversation.'],
  ['schedule_wakeup', {}, '这个对话里没有自己定间隔的循环（用 /loop 开始）。'],
  ['scheduled_task_update', { name: 'x', prompt: 'y' }, '没有这个定时任务。'],
  [
    'scheduled_task_create',
    { schedule: { kind: 'weekly', weekday: 2, time: '09:00' } },
    'a "weekly" schedule needs day (0 = Sunday to 6).',
  ],
  ['scheduled_task_create', { schedule: { kind: 'daily', time: '3pm' } }, wrongTime],
  [
    'scheduled_task_create',
    { name: 'x', prompt: 'y', schedule: { kind: 'once', at: '2025-06-09' } },
    'a "once" schedule needs at ("YYYY-MM-DD HH:MM", local time).',
  ],
  ['scheduled_task_create', { schedule: { kind: 'daily', time: '24:00' } }, wrongTime],
  [
    'scheduled_task_create',
    { name: 'x', prompt: 'y', schedule: { kind: 'daily', time: '07:00' }, until: '2025-06-02' },
    '「每天 07:00，到6月2日为止」永远不会有匹配的时间。',
  ],
  [
    'scheduled_task_create',
    { folder: '/etc' },
    `"/etc" isn't one of this conversation's folders (/w/my-proj, /w/Proj).`,
  ],
])('%s %j is refused', async (name, args, error) => {
  // The card gets the same words without the prefix; they are short enough not to be cut there.
  expect(await withTools().call(name, args)).toMatchObject({ ok: false, text: `Error: ${error}`, meta: { error } })
})
