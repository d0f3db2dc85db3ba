/*
 * Races the setup script against aria2c for a file of 1.5 GiB from a practice hub that slows each
 * connection down. Each run is a new process that starts with an empty data folder, so neither
 * side finds what an earlier run left.
 */
import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { startKilnor } from '../tests/services/kilnor'
import { sha256 } from '../tests/services/kilnor/hub'
import { ms, race, row, times } from './measure'

const mib = 1024 ** 2
const run = promisify(execFile)

/** A model file from a hub that limits each connection, both with eight of them and a check of the SHA-256. */
export async function main(): Promise<void> {
  const block = randomBytes(mib)
  // Fills the buffer with the same random MiB 1,536 times, which spares making 1.5 GiB of random
  // bytes.
  const model = Buffer.alloc(1536 * mib, block)
  const practice = await startKilnor({ model })
  practice.hub.habits = { bytesPerSecond: 12 * mib }
  const [engine, data] = [join(practice.root, 'engine'), join(practice.root, 'data')]
  practice.unpackTo(engine)
  copyFileSync(join(import.meta.dirname, '../kilnor/tavrin_setup'), join(engine, 'tavrin_setup'))
  // Gives back the time it took itself, so that emptying the folder is not counted.
  const timed = (program: string, args: string[]) => async () => {
    rmSync(data, { recursive: true, force: true })
    mkdirSync(data)
    const start = performance.now()
    // Rejects when the program exits with an error, so a failed download gives no time.
    await run(program, args, { cwd: engine, env: { ...process.env, ...practice.env } })
    return performance.now() - start
  }
  const address = `${practice.hub.origin}/practice/model/resolve/pinned/part1.gguf`
  try {
    // Eight connections at 12 MiB/s make 96 MiB/s, so aria2c needs at least 16 s.
    const { ours, theirs } = await race(1, {
      ours: timed('python3', ['tavrin_setup', '--family', 'qwen', '--model', 'Q2_0', '--data-dir', data]),
      theirs: timed('aria2c', ['-q', '-x8', '-s8', `--checksum=sha-256=${sha256(model)}`, '-d', data, address]),
    })
    row('1.5 GiB at 12 MiB/s a connection, with speed trial', ms(ours), `${times(ours, theirs)} aria2c`, '1.1 times')
  } finally {
    practice.stop()
  }
}
