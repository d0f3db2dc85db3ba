/*
 * Runs installs of a practice engine from request to finished job, and compares the reported state
 * with the folders on disk and the arguments that the setup received. A test sets `wishes` or
 * environment variables to steer the release, the archive and the setup, then opens the program
 * and asks it for an install or update. Most of the order matters: the steps in a test build on
 * the folders and records that the steps before have left. The last test needs no program and
 * feeds `SetupOutput` directly.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, truncateSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { KilnorInstallJob } from '../../../../shared/models/kilnor'
import type { Wishes } from '../../../../tests/services/kilnor'
import { isRunning, openProgram, practiceEngine, putInPlace } from '../engine.fixture'
import { SetupOutput } from './setup-output'

test('an install, a change of size and an update', async () => {
  const practice = await practiceEngine()
  const { root, folder } = practice
  const port = Number(practice.env.TAVRIN_KILNOR_PORT)
  // Holds the first port, so that the search for a free one has to go on to `port + 1`, which the
  // arguments below show.
  const squatter = createServer().listen(port, '127.0.0.1')
  // Neither entry may be written: unpacking passes over a name with `..` and a path that resolves
  // outside its staging folder.
  practice.wishes.entries = { '../outside.txt': new Uint8Array(1), [`${folder}/absolute.txt`]: new Uint8Array(1) }
  const proxy = { mode: 'custom', url: 'socks5://127.0.0.1:1080' } as const
  const { chat, ask, state, install, jobEnded } = await openProgram(practice, { proxy })
  // With nothing installed there is nothing to update.
  expect(await ask('update')).toBe(false)
  await expect(install({ model: 'Q9' })).rejects.toThrow('不认识的大小：Q9')

  const installed = await install({ context: 32_768, source: 'huggingface' })
  squatter.close()
  expect(installed).toMatchObject({ phase: 'stopped', version: 'v1.0', projection: 'on', job: { stage: 'done' } })
  const argsOfLast = () => (practice.told('setup').at(-1)?.args as string[] | undefined)?.join(' ')
  expect(argsOfLast()).toBe(
    `--family qwen --model IQ2_XS --vision yes --yes --no-browser --no-start --data-dir ${root}/Kilnor-data --port ${port + 1}` +
      ' --context 32768 --source huggingface --experimental-speed-projection on',
  )
  expect(practice.told('setup').at(-1)?.proxy).toBe(chat.program.platform.proxyForPrograms) // Python has no SOCKS
  // The tag `v1.0` gives the folder `Kilnor-1.0`. The archive and the staging folder beside it
  // must be gone by now.
  expect(readdirSync(root)).toEqual(['Kilnor-1.0', 'Kilnor-data'])
  expect(existsSync(join(folder, 'absolute.txt'))).toBe(false)
  expect(existsSync(join(folder, 'data/kilnor-job.json'))).toBe(false)
  // The install rewrites this file after the setup: the vector is switched off by default, while
  // other sampling values such as the temperature stay.
  const launch = JSON.parse(readFileSync(join(root, 'Kilnor-1.0/kilnor-iq2_xs.json'), 'utf8'))
  expect(launch.sampling).toEqual({ temperature: 0.7, experimental_speed_projection: false })

  expect(await ask('start')).toBe(true)
  // Changes the length without writing the content. 2.6e9 bytes are then listed as 3 GB among the
  // other models.
  truncateSync(join(root, 'Kilnor-data/models/IQ2_XS/part1.gguf'), 2.6e9)
  expect(await install({ model: 'UD-IQ4_XS', family: 'unsloth', images: false })).toMatchObject({
    phase: 'stopped',
    modelName: 'qwen3.8-flash-next-unsloth-ud-iq4_xs',
    projection: 'unsupported',
    others: [{ model: 'IQ2_XS', family: 'qwen', gb: 3 }],
  })
  // The size in use and a name that leads out of the folder are refused; only the unused size may
  // go.
  const drops = [ask('drop', 'UD-IQ4_XS', 'unsloth'), ask('drop', '..', 'qwen'), ask('drop', 'IQ2_XS', 'qwen')]
  expect(await Promise.all(drops)).toEqual([false, false, true])
  expect(readdirSync(join(root, 'Kilnor-data/models'))).toEqual(['unsloth-UD-IQ4_XS'])

  // The record is written only after the setup has succeeded, so a failure at step 3 leaves v1.0
  // installed, while the newer tag is already known.
  practice.wishes = { tag: 'V2.0', failAt: 3 }
  await ask('update')
  expect(await jobEnded()).toMatchObject({ version: 'v1.0', latest: 'V2.0', job: { update: true, step: 3 } })
  practice.wishes.failAt = undefined
  await ask('update')
  expect(await jobEnded()).toMatchObject({ version: 'V2.0', latest: undefined, others: undefined })
  // Nothing follows the port this time: the context and source of the first install are not passed
  // on, nor is a projection switch.
  expect(argsOfLast()).toMatch(/--model UD-IQ4_XS --vision no .* --port \d+$/)
  // The folder of the version before went only now, after the update that succeeded.
  expect(readdirSync(root)).toEqual(['Kilnor-2.0', 'Kilnor-data'])

  // Forgetting drops the record and the job, but both folders stay on the disk.
  await ask('forget')
  expect(await state()).toMatchObject({ phase: 'none', job: undefined })
  expect(readdirSync(root)).toHaveLength(2)
})

/**
 * An unsafe tag is treated like no answer at all, so it ends in the same message as a network that
 * is down.
 */
const noRelease = '连不上 GitHub，拿不到 Kilnor 的最新版本'
// A row holds its name, the wishes, the environment and the job fields expected. `vdata` is
// refused because its folder would be the one with the models. `/latest` answers with something
// that is no zip, which counts as an empty archive and so lacks `setup.py`.
test.for<[string, Partial<Wishes>, Record<string, string>, Partial<KilnorInstallJob>]>([
  ['there is no repository', {}, { TAVRIN_KILNOR_RELEASES: '' }, { error: expect.stringContaining('下载地址') }],
  ['the releases are out of reach', {}, { TAVRIN_KILNOR_RELEASES: 'http://127.0.0.1:1' }, { error: noRelease }],
  ['the tag leads out of the root', { tag: 'x/../../y' }, {}, { error: noRelease }],
  ['the tag names the folder of the models', { tag: 'vdata' }, {}, { error: noRelease }],
  ['the archive is gone', { movedTo: '/none' }, {}, { error: '下载 Kilnor 没成功（404）' }],
  [
    'the archive would come without https',
    { movedTo: 'http://a.test/' },
    {},
    { error: expect.stringContaining('https') },
  ],
  ['the archive is none', { movedTo: '/latest' }, {}, { error: '下载的 Kilnor 不完整（没有 setup.py）' }],
  [
    'there is no Python',
    {},
    { TAVRIN_KILNOR_PYTHON: 'false' },
    { stage: 'python', hint: expect.stringContaining('3.12') },
  ],
  [
    'the setup says why',
    { failAt: 2 },
    {},
    { error: 'the practice engine was told to fail', hint: 'tell it otherwise' },
  ],
  [
    'the setup ends without a word',
    { entries: { 'setup.py': Buffer.from('exit(4)') } },
    {},
    { error: 'Kilnor 的安装没有完成（退出码 4）', hint: '详情在安装日志里' },
  ],
  [
    'the setup does nothing',
    { entries: { 'setup.py': Buffer.from('') } },
    {},
    { error: expect.stringContaining('kilnor-iq2_xs.json') },
  ],
])('an install fails when %s', async ([, wishes, env, job]) => {
  const practice = await practiceEngine()
  Object.assign(practice.wishes, wishes)
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  const { install } = await openProgram(practice)
  // No record is kept after a failure, hence the phase `none`; `stopped: false` tells a failure
  // from a stop by the user.
  expect(await install()).toMatchObject({ phase: 'none', job: { ...job, stopped: false } })
})

test('an update leaves what the user has brought by hand: an archive, and models inside the version before', async () => {
  const practice = await practiceEngine()
  // The zip has the name of the new version's folder plus `.zip`. The download uses `.part.zip`,
  // so it must not touch this one.
  const own = [join(practice.root, 'Kilnor-2.0.zip'), join(putInPlace(practice), 'Kilnor-data/models/IQ3_S/part1.gguf')]
  for (const path of own) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, 'own')
    // Above the 1e9 bytes of models from which the folder of the version before is kept.
    truncateSync(path, 2e9)
  }
  practice.wishes.tag = 'v2.0'
  const { ask, jobEnded } = await openProgram(practice)
  await ask('update')
  expect(await jobEnded()).toMatchObject({ version: 'v2.0', job: { stage: 'done' } })
  expect(own.map(path => existsSync(path))).toEqual([true, true])
})

test('a Python environment that is half there, or whose Python was replaced by a newer one, is made anew', async () => {
  const practice = await practiceEngine()
  const quick = process.env.TAVRIN_KILNOR_PYTHON
  const halfway = join(practice.folder, 'python-without-ensurepip')
  // Passes its arguments to the real Python, and fails only for `-m venv --clear <path>`, where
  // `$2` is `venv` and `$4` the path. The text has the package for the hint in its middle and the
  // reason in its last line.
  const script = `#!/bin/sh\n'${quick}' "$@" && [ "$2" != venv ] || { touch "$4/half"; echo 'apt install python3-venv\n\nno ensurepip'; exit 1; }`
  writeFileSync(halfway, script, { mode: 0o755 })
  vi.stubEnv('TAVRIN_KILNOR_PYTHON', halfway)
  const { install } = await openProgram(practice)
  expect((await install()).job).toMatchObject({
    error: '没能在 Kilnor 的文件夹里建 Python 环境：no ensurepip',
    hint: '在终端运行「sudo apt install python3-venv」，再点安装',
  })
  vi.stubEnv('TAVRIN_KILNOR_PYTHON', quick)
  expect((await install()).installed).toBe(true)
  // The Python in there works already, so only the mark of an unfinished environment forces the
  // rebuild, and `--clear` removes the leftover.
  expect(existsSync(join(practice.root, 'Kilnor-1.0/.venv/half'))).toBe(false)

  const packages = join(practice.root, 'Kilnor-1.0/.venv/lib')
  const versions = readdirSync(packages)
  // Imitates an upgrade of the system: the environment's Python still starts, but no longer finds
  // its site-packages.
  renameSync(join(packages, versions[0] ?? ''), join(packages, 'python3.0'))
  expect((await install()).job).toMatchObject({ stage: 'done' })
  expect(readdirSync(packages)).toEqual(versions)
})

test.for(['archive', 'step 5'])('an install stopped at %s is offered again by the next run', async holdAt => {
  const practice = await practiceEngine()
  practice.wishes.holdAt = holdAt
  const first = await openProgram(practice)
  // Doesn't wait for the end, as the install is held until it is cancelled.
  await first.start({ images: false })
  await expect
    .poll(async () => (await first.state()).job)
    .toMatchObject(holdAt === 'archive' ? { received: 100 } : { step: 5 })
  expect(first.chat.program.work.count('background')).toBe(1)
  await first.start({ model: 'Q2_0' }) // one at a time
  await first.ask('cancel')
  expect((await first.jobEnded()).job).toMatchObject({ stopped: true, error: expect.stringContaining('已停止') })
  // By the time the job has ended, no setup process may be left running.
  expect(practice.told('setup').filter(({ pid }) => isRunning(pid))).toEqual([])

  practice.wishes.holdAt = undefined
  const second = await openProgram(practice)
  const { job } = await second.state()
  // The model is still `IQ2_XS`, so the second start above changed nothing, and the choice of no
  // images has outlived the first program.
  expect(job).toMatchObject({ stopped: true, running: false, options: { model: 'IQ2_XS', images: false } })
  expect(await second.install(job?.options)).toMatchObject({ installed: true, model: 'IQ2_XS' })
})

test('what earlier runs have left is not believed blindly', async () => {
  const practice = await practiceEngine()
  const write = (name: string, content: object) =>
    writeFileSync(join(practice.folder, 'data', name), JSON.stringify(content))
  // A folder that is a number makes the record unusable, and a job without a root can't be offered
  // again.
  write('kilnor.json', { dir: 7, model: 'Q2_0', family: 'qwen' })
  write('kilnor-job.json', { options: { model: 'Q2_0' } })
  expect(await (await openProgram(practice)).state()).toMatchObject({ phase: 'none', job: undefined })

  putInPlace(practice)
  // The trailing slash still means the same root. With an engine in place, this job must not be
  // offered.
  write('kilnor-job.json', { options: { root: `${practice.root}/`, model: 'Q2_0', family: 'qwen' } })
  practice.wishes.tag = 'v1.1'
  vi.stubEnv('TAVRIN_KILNOR_LOOK_MS', '1')
  const { state } = await openProgram(practice)
  // Nobody asks for an update here: the newer tag turns up by itself, a little later, hence the
  // polling.
  await expect.poll(state).toMatchObject({ phase: 'stopped', job: undefined, latest: 'v1.1' })
})

test('the setup is followed by what it prints, however that is cut', () => {
  const job: Partial<KilnorInstallJob> = {}
  const output = new SetupOutput(fields => Object.assign(job, fields))
  const print = (text: string) => {
    // One character at a time is the worst cut possible, so unfinished lines are tried at each
    // length.
    for (const character of text) output.add(character, 'stdout')
    return job
  }
  // Zero connections become 1, a place without a name is dropped, and the broken JSON must not
  // show up as `line`.
  expect(
    print('\r\n=== Step 5: The model ===\r\n[tavrin] {"via": [{"name": "a", "conns": 0}, {}]}\n[tavrin] {"via\n'),
  ).toEqual({
    step: 5,
    title: '=== Step 5: The model ===',
    line: '',
    via: [{ name: 'a', proxy: false, conns: 1 }],
  })
  // No line break follows, yet the progress counts: 12.30 GB is 123e8 bytes.
  expect(print('\r  part1.gguf:  12.30 / 45.60 GB (27%)   ')).toMatchObject({
    line: 'part1.gguf',
    received: 123e8,
    total: 456e8,
  })
  // Only the line right after the error can be its hint.
  expect(print('\n  [X]  no room\r\n       make some\r\n       not the hint\n')).toMatchObject({
    error: 'no room',
    hint: 'make some',
  })
  // `Setup stopped.` is indented like a hint but is none. The new step clears the download and
  // leaves the error.
  expect(print('[X] again\n   Setup stopped.\n=== Step 6: Next ===')).toMatchObject({
    error: 'again',
    hint: undefined,
    step: 6,
    total: undefined,
    via: undefined,
  })
})
