import { cpus, totalmem } from 'node:os'
import type { GraphicsCard, HardwareInfo } from '../../shared/models/local-models'
import { runToEnd } from '../shell'

/** Runs a program without a shell. Whatever goes wrong gives an empty text. */
export type Probe = (program: string, args: string[], timeoutMs: number) => Promise<string>

/** What the answer depends on besides the probes. */
interface Computer {
  platform: 'linux' | 'win32' | 'darwin'
  arch: string
  ramMB: number
  cpus: number
  /** How the browser draws, in its own words. */
  compositing: string
}

/** This computer. */
export async function detectHardware(gpu: () => Promise<string>): Promise<HardwareInfo> {
  return measureHardware(
    {
      platform: process.platform as Computer['platform'],
      arch: process.arch,
      ramMB: Math.round(totalmem() / 1024 ** 2),
      cpus: cpus().length || 1,
      compositing: await gpu().catch(() => ''),
    },
    probe,
  )
}

const probe: Probe = async (program, args, timeoutMs) => {
  const { code, out } = await runToEnd(program, args, { timeoutMs })
  return code === 0 ? out.toString() : ''
}

export async function measureHardware(computer: Computer, run: Probe): Promise<HardwareInfo> {
  const { platform, ramMB } = computer
  const nvidia = await nvidiaCards(platform, run)
  const gpus = nvidia.length === 0 && platform === 'win32' ? await registryCards(run) : nvidia
  const unified = platform === 'darwin' && computer.arch === 'arm64'
  // Apple lets the graphics use about two thirds of the memory that it shares with the processor.
  const vramMB = unified ? Math.round(ramMB * 0.66) : gpus.length > 0 ? Math.max(...gpus.map(gpu => gpu.vramMB)) : null
  const compositing = !/disabled|software/i.test(computer.compositing)
  return { gpus, vramMB, unified, ramMB, cpus: computer.cpus, compositing, tier: tierOf() }

  function tierOf(): HardwareInfo['tier'] {
    if (ramMB < 7800 || computer.cpus <= 4 || !compositing) return 'low'
    return (vramMB ?? 0) >= 11_000 && ramMB >= 30_000 ? 'high' : 'mid'
  }
}

/** Where the driver's tool may be found. */
export function nvidiaTools(platform: string): string[] {
  return ['nvidia-smi', ...(platform === 'win32' ? ['C:\\Windows\\System32\\nvidia-smi.exe'] : [])]
}

async function nvidiaCards(platform: string, run: Probe): Promise<GraphicsCard[]> {
  for (const program of nvidiaTools(platform)) {
    const output = await run(program, ['--query-gpu=name,memory.total', '--format=csv,noheader,nounits'], 4000)
    const cards = output
      .split('\n')
      .map(line => line.split(',').map(field => field.trim()))
      .map(([name = '', memory = '']) => ({ name, vramMB: Math.round(Number(memory)) }))
      .filter(card => card.vramMB > 0)
    if (cards.length > 0) return cards
  }
  return []
}

const displayAdapters = 'HKLM\\SYSTEM\\ControlSet001\\Control\\Class\\{4d36e968-e325-11ce-bfc1-08002be10318}'

/** Windows keeps the memory of every card here; its own interfaces stop counting at 4 GB. */
async function registryCards(run: Probe): Promise<GraphicsCard[]> {
  const valuesOf = async (name: string, pattern: RegExp) => {
    let key = ''
    const values = new Map<string, string>()
    for (const line of (await run('reg', ['query', displayAdapters, '/s', '/v', name], 6000)).split(/\r?\n/)) {
      if (/^HKEY_/i.test(line)) key = line.trim()
      const value = pattern.exec(line)?.[1]
      if (value) values.set(key, value.trim())
    }
    return values
  }
  const sizes = await valuesOf('HardwareInformation.qwMemorySize', /qwMemorySize\s+REG_QWORD\s+(0x[\da-f]+)/i)
  const names = await valuesOf('DriverDesc', /DriverDesc\s+REG_SZ\s+(.+)/)
  return [...sizes]
    .map(([key, size]) => ({ name: names.get(key) ?? 'GPU', vramMB: Math.round(Number(size) / 1024 ** 2) }))
    .filter(card => card.vramMB >= 256)
}
