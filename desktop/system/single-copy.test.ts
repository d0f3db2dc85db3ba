import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { facts } from './facts'
import { claimSingleCopy, onSecondStart } from './single-copy'

const nameOf = (root: string) => `tavrin-0-${createHash('sha256').update(root).digest('hex').slice(0, 16)}`
const canBeOthers = process.platform === 'linux' && process.getuid?.() === 0

test.skipIf(!canBeOthers)(
  'another user who has taken the name neither prevents a start nor allows a second',
  async () => {
    const [free, taken] = [`/free-${process.pid}`, `/taken-${process.pid}`]
    expect(await claimSingleCopy(free)).toBe(true)
    expect(readFileSync('/proc/net/unix', 'utf8')).toContain(nameOf(free))

    const script = `require('net').createServer(s => s.end('running')).listen('\\0${nameOf(taken)}', () => console.log('has it'))`
    const other = spawn(process.execPath, ['-e', script], { uid: 65534, gid: 65534, cwd: '/' })
    onTestFinished(() => void other.kill())
    await once(other.stdout, 'data')
    expect(await claimSingleCopy(taken)).toBe(true)
    expect(await claimSingleCopy(taken)).toBe(false)
    other.kill()
    await once(other, 'exit')
    expect(await claimSingleCopy(taken)).toBe(false)
  },
)

test.skipIf(!canBeOthers)('a second start is told, but nobody else gets the window', async () => {
  const root = `/told-${process.pid}`
  const told = vi.fn()
  onSecondStart(() => {}) // hears of earlier ones
  onSecondStart(told)
  expect(await claimSingleCopy(root)).toBe(true)
  const script = `for (const path of ['\\0${nameOf(root)}', process.argv[1]])
    require('net').connect(path).on('error', () => {}).end('who runs?')`
  const file = join(process.env.XDG_RUNTIME_DIR ?? join(homedir(), '.cache'), nameOf(root))
  await once(spawn(process.execPath, ['-e', script, file], { uid: 65534, gid: 65534, cwd: '/' }), 'exit')
  expect(await claimSingleCopy(root)).toBe(false)
  expect(told).toHaveBeenCalledTimes(1)
})

test.skipIf(process.platform === 'win32')(
  'on a Mac, no second copy starts once temporary files were cleared',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'mac-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const temporary = join(folder, 'T')
    mkdirSync(temporary)
    vi.stubEnv('TMPDIR', temporary)
    const { appData } = facts
    facts.appData = folder
    const mac = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
    onTestFinished(() => {
      vi.unstubAllEnvs()
      mac.mockRestore()
      facts.appData = appData
    })
    expect(await claimSingleCopy('/root')).toBe(true)
    rmSync(temporary, { recursive: true })
    mkdirSync(temporary)
    expect(await claimSingleCopy('/root')).toBe(false)
  },
)
