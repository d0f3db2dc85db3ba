import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import type { KilnorInstallOptions, KilnorState } from '../../../shared/models/kilnor'
import type { Settings } from '../../../shared/settings/settings'
import { type PracticeKilnor, startKilnor } from '../../../tests/services/kilnor'
import { startChat } from '../../chat/engine.fixture'
import { setup } from '..'

const python = execFileSync('python3', ['-c', 'import sys; print(sys.executable)'], { encoding: 'utf8' }).trim()

/** The practice engine, where this process finds it. */
export async function practiceEngine(): Promise<PracticeKilnor> {
  const practice = await startKilnor()
  // The practice engine's environment needs no packages, and pip is what makes one take seconds.
  const quick = join(practice.folder, 'python')
  const script = `#!/bin/sh\n[ "$2" = venv ] && set -- "$@" --without-pip\nexec '${python}' "$@"\n`
  writeFileSync(quick, script, { mode: 0o755 })
  for (const [name, value] of Object.entries({ ...practice.env, TAVRIN_KILNOR_PYTHON: quick })) vi.stubEnv(name, value)
  mkdirSync(join(practice.folder, 'data'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    practice.stop()
  })
  return practice
}

/** As if an earlier run had installed the engine. Answers its folder. */
export function putInPlace(practice: PracticeKilnor): string {
  const { root, folder, env } = practice
  const dir = join(root, 'Kilnor-1.0')
  practice.unpackTo(dir)
  mkdirSync(join(dir, '.venv/bin'), { recursive: true })
  symlinkSync(python, join(dir, '.venv/bin/python'))
  const launch = { args: ['--control-vector-scaled'], model: 'its-own-name', context: 65_536 }
  writeFileSync(join(dir, 'kilnor-q2_0.json'), JSON.stringify(launch))
  const record = { root, dir, model: 'Q2_0', family: 'qwen', version: 'v1.0', port: Number(env.TAVRIN_KILNOR_PORT) }
  writeFileSync(join(folder, 'data/kilnor.json'), JSON.stringify(record))
  return dir
}

/** One run of the program, as far as chats and local models go. The next one finds what it has left. */
export async function openProgram(practice: PracticeKilnor, settings?: Partial<Settings>) {
  const appDir = join(import.meta.dirname, '../../..')
  const chat = await startChat({
    settings,
    dataDir: join(practice.folder, 'data'),
    setUp: program => ({ local: setup({ ...program, appDir }) }),
  })
  const ask = (verb: string, ...args: unknown[]) => chat.page.invoke(`kilnor:${verb}`, ...args)
  const state = () => ask('state') as Promise<KilnorState>
  const jobEnded = async () => {
    await expect.poll(async () => (await state()).job?.running).toBe(false)
    return state()
  }
  const start = (options?: Partial<KilnorInstallOptions>) =>
    ask('install', {
      root: practice.root,
      model: 'IQ2_XS',
      family: 'qwen',
      images: true,
      source: 'fastest',
      ...options,
    })
  onTestFinished(async () => void (await Promise.all([ask('cancel'), ask('stop')])))
  return {
    chat,
    ask,
    state,
    start,
    jobEnded,
    install: (options?: Partial<KilnorInstallOptions>) => start(options).then(jobEnded),
    /** What makes a chat request one to the engine. */
    request: { preset: 'kilnor', model: 'any', baseURL: `http://127.0.0.1:${practice.env.TAVRIN_KILNOR_PORT}/v1` },
  }
}

/** A process that has ended may not have been waited for yet. */
export function isRunning(pid: unknown): boolean {
  try {
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    return false
  }
}
