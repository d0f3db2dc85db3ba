/*
 * Runs the download helper as a child process against local practice hubs and judges it by its
 * exit code, its output, the files it leaves and the byte ranges the hubs were asked for. Tests
 * share one random model but prepare their own engine folder and hub, so they can run
 * concurrently. A test sets the hub's habits or plants leftover files, calls run, and often calls
 * it again to see what the second run still fetches.
 */
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, type TestContext, test } from 'vitest'
import { startKilnor } from '../../../../tests/services/kilnor'
import { type HubHabits, sha256, startHub } from '../../../../tests/services/kilnor/hub'

/** kilnor/tavrin_setup, run by the real Python around the practice engine's setup. */

const mib = 1024 ** 2
/**
 * 12.5 MiB make 13 parts, numbered 0 to 12, and the last is only half as long. That covers a
 * length that is no multiple of the part size.
 */
const model = randomBytes(12.5 * mib)
/** The speed trial and the spot checks ask for other lengths and places. */
const isPart = (start: number, length: number) => start % mib === 0 && (length === mib || length === mib / 2)
/**
 * Limits a habit to requests for whole parts. The trial and the checks are still answered
 * properly, so a server passes them and misbehaves only once the download is going.
 */
const forParts = (habit: NonNullable<HubHabits['range']>): HubHabits => ({
  range: (start, length) => (isPart(start, length) ? habit(start, length) : 'sends'),
})

/**
 * Makes the folder for the model but not the model file, so a test can plant leftovers beside it
 * before its first run. Clean-up hangs on the test's own context, as the tests run concurrently.
 */
async function prepare({ onTestFinished }: TestContext) {
  const practice = await startKilnor({ model })
  onTestFinished(practice.stop)
  const dir = join(practice.root, 'engine')
  practice.unpackTo(dir)
  copyFileSync(join(import.meta.dirname, '../../../../kilnor/tavrin_setup'), join(dir, 'tavrin_setup'))
  const file = join(practice.root, 'data/models/Q2_0/part1.gguf')
  mkdirSync(dirname(file), { recursive: true })
  const tuning = { TAVRIN_KILNOR_BIG_MB: '2', TAVRIN_KILNOR_SEG_MB: '4' }

  // The list of asked ranges is emptied in place first, so parts covers this run alone. Later
  // entries win in the environment: what a test passes overrides the tuning, which overrides the
  // practice engine's values.
  async function run(env: Record<string, string> = {}) {
    practice.hub.asked.length = 0
    const args = ['tavrin_setup', '--family', 'qwen', '--model', 'Q2_0', '--data-dir', join(practice.root, 'data')]
    const child = spawn('python3', args, { cwd: dir, env: { ...process.env, ...practice.env, ...tuning, ...env } })
    let printed = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (printed += text))
    // Waits for 'close' and not 'exit', since output may still arrive after the process has ended.
    const code = await new Promise(resolve => child.on('close', resolve))
    // The helper reports its sources as JSON on a line beginning with [tavrin]. Without such a
    // line via is undefined, not an error.
    const via = JSON.parse(/^\[tavrin\] (.*)/m.exec(printed)?.[1] ?? '{}').via as { name: string; conns: number }[]
    // Turns start bytes into part numbers: 3 MiB becomes 3. A part asked for twice is listed
    // twice, and sorting removes the chance order of parallel connections.
    const parts = practice.hub.asked.filter(range => isPart(...range)).map(([start]) => start / mib)
    const whole = existsSync(file) && readFileSync(file).equals(model)
    return { code, printed, whole, via, parts: parts.sort((a, b) => a - b) }
  }
  async function otherHub(content = model, habits: HubHabits = {}) {
    const hub = await startHub(content, habits)
    onTestFinished(hub.stop)
    return hub
  }
  return { practice, hub: practice.hub, dir, file, run, otherHub }
}

/**
 * The part numbers from first to the last: from(10) is [10, 11, 12], from(0) all 13.
 */
const from = (first: number) => Array.from({ length: 13 - first }, (_, i) => first + i)

describe.concurrent('the download helper', () => {
  test('brings a model in parts, checks it, and does not fetch it twice', async context => {
    const { expect } = context
    const { practice, hub, file, run } = await prepare(context)
    const first = await run()
    expect(first).toMatchObject({ code: 0, whole: true, parts: from(0), via: [{ name: hub.host, conns: 8 }] })
    expect(readdirSync(dirname(file))).toEqual(['part1.gguf', 'part1.gguf.done'])
    expect(readFileSync(`${file}.done`, 'utf8')).toBe(`sha256 ${sha256(model)}`)
    expect(practice.told('own download')).toEqual([{ name: 'engine.bin', have: 0 }]) // too small to be worth it
    // With the mark gone but the model there, the next run must fetch no part and put the mark
    // back.
    rmSync(`${file}.done`)
    expect(await run()).toMatchObject({ parts: [], printed: expect.stringContaining('part1.gguf already downloaded') })
    expect(existsSync(`${file}.done`)).toBe(true)
  })

  test('gives up on a server that stalls, and later goes on with the parts that are missing', async context => {
    const { expect } = context
    const { hub, run } = await prepare(context)
    // Parts 3, 11 and 12 never arrive, so a gap in the middle and a missing end are both left for
    // the second run, which must ask for exactly these three.
    hub.habits = forParts(start => (start === 3 * mib || start >= 11 * mib ? 'stalls' : 'sends'))
    const stalled = await run({ TAVRIN_KILNOR_GIVE_UP_S: '3' })
    expect(stalled.printed).toMatch(/\[X\] +could not finish downloading part1.gguf: no data for \d+ s.*\n +check your/)
    hub.habits = {}
    expect(await run()).toMatchObject({ code: 0, whole: true, parts: [3, 11, 12] })
  })

  test('asks again for what broke off or was refused', async context => {
    const { hub, run } = await prepare(context)
    // An entry is removed when its part is first asked for, so the fault happens once and the
    // repeated request succeeds.
    const once = new Map<number, 'breaks' | 'expired'>([
      [2 * mib, 'breaks'],
      [9 * mib, 'expired'],
    ])
    hub.habits = forParts(start => {
      const habit = once.get(start)
      once.delete(start)
      return habit ?? 'sends'
    })
    context.expect(await run()).toMatchObject({ code: 0, whole: true, parts: allAndAgain([2, 9]) })
  })

  // The last column is what stays in the folder. After a wrong checksum nothing is kept, while in
  // the other two cases the part file and its memo remain to go on from.
  test.for([
    ['garbles', /part1.gguf has the wrong SHA-256 .*: deleted/, []],
    [
      'changed',
      /has another file there now \(13,107,201 bytes, not 13,107,200\)/,
      ['part1.gguf.tavrin.json', 'part1.gguf.tavrin.part'],
    ],
    ['ignores', /answered a range request with HTTP 200/, ['part1.gguf.tavrin.json', 'part1.gguf.tavrin.part']],
  ] as const)('stops when the only server %s a part', async ([habit, reason, left], context) => {
    const { hub, file, run } = await prepare(context)
    hub.habits = forParts(start => (start === 5 * mib ? habit : 'sends'))
    context.expect(await run()).toMatchObject({ code: 1, printed: context.expect.stringMatching(reason) })
    context.expect(readdirSync(dirname(file))).toEqual(left)
  })

  test('says that the disk is full', async context => {
    const { file, run } = await prepare(context)
    // Writing to /dev/full fails as on a full disk. The matching memo makes the link look like a
    // download already begun.
    symlinkSync('/dev/full', `${file}.tavrin.part`)
    writeFileSync(`${file}.tavrin.json`, JSON.stringify({ total: model.length, seg: mib, done: [] }))
    context.expect((await run()).printed).toMatch(/the disk is full.*\n +free up space on that drive/)
  })

  // As it stands, this memo fits the model and claims parts 0 and 1. The rows below spoil one
  // thing at a time.
  const memo = (fields: object) => JSON.stringify({ total: model.length, seg: mib, done: [0, 1], ...fields })
  // The number is the first part that must be fetched. 3.5 MiB of the right beginning hold three
  // whole parts, so fetching starts at 3 and the half part is asked for again. In the other rows
  // nothing can be kept, hence 0.
  test.for<[string, Record<string, string | Buffer>, number]>([
    ['what the setup itself had begun', { '.part': model.subarray(0, 3.5 * mib) }, 3],
    ['the beginning of another file', { '.part': randomBytes(3.5 * mib) }, 0],
    ['parts of another size', { '.tavrin.part': model, '.tavrin.json': memo({ seg: 2 * mib }) }, 0],
    ['parts of another file', { '.tavrin.part': model, '.tavrin.json': memo({ sha: 'a'.repeat(64) }) }, 0],
    ['fewer bytes than the memo says', { '.tavrin.part': model.subarray(0, mib), '.tavrin.json': memo({}) }, 0],
    ['a memo that is none', { '.tavrin.part': model, '.tavrin.json': '[1' }, 0],
  ])('finds %s', async ([, left, firstFetched], context) => {
    const { file, run } = await prepare(context)
    for (const [suffix, content] of Object.entries(left)) writeFileSync(file + suffix, content)
    context.expect(await run()).toMatchObject({ code: 0, whole: true, parts: from(firstFetched) })
  })

  test('leaves a server without ranges to the setup, with the parts up to the first gap', async context => {
    const { practice, hub, file, run } = await prepare(context)
    writeFileSync(`${file}.tavrin.part`, model)
    // The setup can only continue from an unbroken beginning. Parts 0 and 1 give it 2 MiB, and
    // part 3 is lost to it because 2 is missing.
    writeFileSync(`${file}.tavrin.json`, memo({ done: [0, 1, 3] }))
    hub.habits = { range: () => 'ignores' }
    const printed = context.expect.stringContaining('no place sends it in parts here')
    context.expect(await run()).toMatchObject({ code: 0, whole: true, printed })
    context.expect(practice.told('own download')).toContainEqual({ name: 'part1.gguf', have: 2 * mib })
  })

  test('uses two hosts of like speed, never one with another file, and goes on when one of them fails', async context => {
    const { expect } = context
    const { practice, hub, run, otherHub } = await prepare(context)
    const bytesPerSecond = mib
    // Of the same length as the model, so its size doesn't give it away. The empty list below
    // shows that no range was asked of it.
    const mirror = await otherHub(randomBytes(model.length))
    // Runs at the hub's speed and passes the trial, then fails on every part, so the hub has to
    // finish alone.
    practice.wishes.modelScope = (await otherHub(model, { bytesPerSecond, ...forParts(() => 'changed') })).origin
    hub.habits = { bytesPerSecond }
    const { via, ...ended } = await run({ TAVRIN_HF_MIRROR: mirror.origin })
    expect(ended).toMatchObject({ code: 0, whole: true, printed: expect.stringContaining('ModelScope keeps failing') })
    expect(via.map(({ name }) => name).sort()).toEqual([hub.host, 'ModelScope'])
    expect(via.map(({ conns }) => conns)).toEqual([8, 4])
    expect(mirror.asked).toEqual([])
  })

  test('takes model and tensors from the mirror where that is much faster', async context => {
    const { expect } = context
    const { practice, hub, run, otherHub } = await prepare(context)
    const mirror = await otherHub()
    // At this speed the model would take 400 seconds, so the mirror is the clear choice. The hub
    // may still be tried, but parts must stay empty.
    hub.habits = { bytesPerSecond: mib / 32 }
    const slice = (start: number) => model.subarray(start, start + 5000)
    const tensor = (start: number) => ({ name: `t${start}`, start, bytes: 5000, sha: sha256(slice(start)) })
    practice.wishes.tensors = [7, 70_000].map(tensor)
    const env = { TAVRIN_HF_MIRROR: `${mirror.origin}/`, TAVRIN_KILNOR_PROBE_S: '1' }
    expect(await run(env)).toMatchObject({ code: 0, whole: true, parts: [], via: [{ name: mirror.host }] })
    expect(String(practice.told('tensors from'))).toContain(mirror.host)
    const tensors = join(practice.root, 'data/mtp')
    expect(readFileSync(join(tensors, 'tensors/t70000.bin')).equals(slice(70_000))).toBe(true)
    expect(JSON.parse(readFileSync(join(tensors, 'mtp-manifest.json'), 'utf8'))).toMatchObject([
      { file: 'tensors/t7.bin', sha256: tensor(7).sha },
      { name: 't70000' },
    ])
    practice.wishes.tensors = [{ ...tensor(9), sha: 'wrong' }]
    expect((await run(env)).printed).toMatch(/fetching it again.*the download source sends wrong data/s)
    // From data/mtp/tensors this name would lead to data/planted.bin, which is where the test
    // looks to see that nothing was written.
    practice.wishes.tensors = [{ ...tensor(9), name: '../../planted' }]
    expect((await run(env)).printed).toContain("'../../planted' is no tensor's name")
    expect(existsSync(join(practice.root, 'data/planted.bin'))).toBe(false)
  })

  // The columns are the case, how the hub fails, the wanted source and a text the output must
  // contain. ModelScope has the right model in all three.
  test.for([
    ['the pinned revision is gone', { status: 404, only: 'pinned' }, 'fastest', 'not at the pinned revision any more'],
    ['the hub is down', { status: 503 }, 'fastest', "downloading ModelScope's current file"],
    ['only ModelScope is wanted', undefined, 'modelscope', '"name": "ModelScope"'],
  ] as const)('finds another way when %s', async ([, fails, source, said], context) => {
    const { practice, hub, run, otherHub } = await prepare(context)
    hub.habits = { fails }
    practice.wishes.modelScope = (await otherHub()).origin
    const printed = context.expect.stringContaining(said)
    context.expect(await run({ TAVRIN_KILNOR_SOURCE: source })).toMatchObject({ code: 0, whole: true, printed })
  })

  test('takes the packages from the mirror when their index is silent, and runs an unknown setup as it is', async context => {
    const { expect } = context
    const { practice, hub, dir, run } = await prepare(context)
    await run({ TAVRIN_PYPI: 'http://127.0.0.1:1', TAVRIN_PYPI_MIRROR: hub.origin, PIP_INDEX_URL: '' })
    expect(practice.told('setup')).toMatchObject([{ index: `${hub.origin}/simple` }])
    // The exact output proves that the helper adds no line of its own here, that the script runs
    // as the main program with --family as its first argument, and that its exit code 7 is passed
    // on.
    writeFileSync(join(dir, 'setup.py'), 'import sys\nprint(__name__, sys.argv[1])\nsys.exit(7)')
    expect(await run()).toMatchObject({ code: 7, printed: '__main__ --family\n' })
  })
})

/**
 * The parts a run asks for when some are needed twice: [2, 9] gives 15 entries, with 2 and 9
 * doubled.
 */
function allAndAgain(parts: number[]): number[] {
  return [...from(0), ...parts].sort((a, b) => a - b)
}
