import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { zipSync } from 'fflate'
import { serveLocally } from '../local-server'
import { textOf } from '../model'
import { type Hub, startHub } from './hub'

/** A practice engine with all around it: its releases, the hub of its model, and a graphics card. */
export interface PracticeKilnor {
  /** For the program that is to install it. */
  env: Record<string, string>
  /** Deleted when it stops. The engine goes to "Kilnor" in it. */
  folder: string
  root: string
  model: Buffer
  hub: Hub
  wishes: Wishes
  /** What its programs were started with or asked, oldest first: "setup", "server", or the path of a request. */
  told(what: string): Record<string, unknown>[]
  /** Writes its source, as an install would unpack it. */
  unpackTo(dir: string): void
  stop(): void
}

/** May be changed at any time. */
export interface Wishes {
  tag: string
  /** Where it waits until this is changed: "archive", "step 1" to "step 7", "start" or "load". */
  holdAt?: string
  failAt?: number
  /** What the setup prints after the heading of a step. */
  prints?: Record<number, string>
  /** With the message of an error answer or of an exception, or with its last words. */
  load?: { refuses: string } | { raises: string } | { dies: string }
  tensors?: { name: string; start: number; bytes: number; sha: string }[]
  modelScope?: string
  /** Besides the engine's own. */
  entries?: Record<string, Uint8Array>
  /** The archive is said to lie there instead. */
  movedTo?: string
}

const sources = ['practice.py', 'setup.py', 'serve/server.py', 'tools/mtp_fetch.py']

export async function startKilnor({
  model = randomBytes(300_000),
  card = 'NVIDIA GeForce RTX 4080, 16376',
  driver = '581.29',
} = {}): Promise<PracticeKilnor> {
  const folder = mkdtempSync(join(tmpdir(), 'practice-engine-'))
  const hub = await startHub(model)
  const told: [string, Record<string, unknown>][] = []
  const files = (): [string, Buffer][] => [
    ...sources.map((name): [string, Buffer] => [name, readFileSync(join(import.meta.dirname, 'engine', name))]),
    ['service.txt', Buffer.from(origin)],
  ]
  const service = createServer(async (incoming, reply) => {
    const { url = '' } = incoming
    const { wishes } = practice
    if (url === '/told') told.push(JSON.parse(await textOf(incoming)))
    if (url === '/wishes') reply.write(JSON.stringify({ hub: hub.origin, modelScope: `${origin}/none`, ...wishes }))
    else if (url === '/latest') reply.write(JSON.stringify({ tag_name: wishes.tag }))
    else if (url === '/engine.bin') reply.write('the engine')
    else if (url.startsWith('/none')) reply.writeHead(404)
    else if (url.endsWith('.zip') && wishes.movedTo) reply.writeHead(302, { Location: wishes.movedTo })
    else if (url.endsWith('.zip')) {
      const entries = [...files(), ...Object.entries(wishes.entries ?? {})]
      const archive = zipSync(Object.fromEntries(entries.map(([name, content]) => [`Kilnor-main/${name}`, content])))
      reply.writeHead(200, { 'Content-Length': archive.length })
      if (wishes.holdAt === 'archive') return void reply.write(archive.subarray(0, 100))
      reply.write(archive)
    }
    reply.end()
  })
  const { origin, stop } = await serveLocally(service)

  const tool = `#!/bin/sh\ncase "$1" in *driver*) echo '${driver}' ;; *) echo '${card}' ;; esac\n`
  writeFileSync(join(folder, 'nvidia-smi'), tool, { mode: 0o755 })
  const practice: PracticeKilnor = {
    env: {
      PATH: folder + delimiter + process.env.PATH,
      TAVRIN_KILNOR_RELEASES: `${origin}/latest`,
      TAVRIN_KILNOR_ZIP: `${origin}/{tag}.zip`,
      TAVRIN_KILNOR_ROOT: join(folder, 'Kilnor'),
      TAVRIN_KILNOR_SETTINGS: join(folder, 'own-settings.json'),
      TAVRIN_KILNOR_PORT: await unusedPort(),
      TAVRIN_KILNOR_RAM_GB: '64',
      TAVRIN_KILNOR_FREE_GB: '500',
      TAVRIN_HF_MIRROR: ' ',
      NO_PROXY: '127.0.0.1',
      no_proxy: '127.0.0.1',
    },
    folder,
    root: join(folder, 'Kilnor'),
    model,
    hub,
    wishes: { tag: 'v1.0' },
    told: what => told.filter(([name]) => name === what).map(([, value]) => value),
    unpackTo(dir) {
      for (const [name, content] of files()) {
        mkdirSync(dirname(join(dir, name)), { recursive: true })
        writeFileSync(join(dir, name), content)
      }
    },
    stop() {
      stop()
      hub.stop()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
  return practice
}

/** Below those that the system hands out by itself, where another test could get it before the engine listens. */
async function unusedPort(): Promise<string> {
  const port = 10_000 + Math.floor(Math.random() * 20_000)
  const probe = createServer()
  const free = await new Promise(answer => {
    probe.on('error', () => answer(false)).listen(port, '127.0.0.1', () => probe.close(() => answer(true)))
  })
  return free ? String(port) : unusedPort()
}
