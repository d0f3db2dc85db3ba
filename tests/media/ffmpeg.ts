// ffmpeg makes the footage of our tests, and judges what we make of it.
import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

/** Fails when the program has anything to complain of. */
async function run(program: string, args: string[]): Promise<Buffer> {
  const options = { encoding: 'buffer', maxBuffer: 2 ** 30 } as const
  const { stdout, stderr } = await promisify(execFile)(program, ['-v', 'error', ...args], options)
  if (stderr.length > 0) throw new Error(`${program}: ${stderr}`)
  return stdout
}

async function withFile<T>(name: string, use: (path: string) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-media-'))
  return use(join(folder, name)).finally(() => rmSync(folder, { recursive: true }))
}

function onBytes(program: string, bytes: Uint8Array, args: string): Promise<Buffer> {
  return withFile('given', path => {
    writeFileSync(path, bytes)
    return run(program, ['-i', path, ...args.split(' ')])
  })
}

/** A file of the kind that its name says. No argument may hold a blank. */
export function makeMedia(name: string, args: string): Promise<Buffer> {
  return withFile(name, path => run('ffmpeg', [...args.split(' '), path]).then(() => readFileSync(path)))
}

/** The same streams in another file. */
export function repack(bytes: Uint8Array, name: string, args = ''): Promise<Buffer> {
  return withFile('given', path => {
    writeFileSync(path, bytes)
    return makeMedia(name, `-i ${path} -c copy ${args}`.trim())
  })
}

/** The same streams as most Matroska files have them, with several frames of sound in a block. */
export function mkvOf(bytes: Uint8Array): Promise<Buffer> {
  return withFile('given', async path => {
    writeFileSync(path, bytes)
    await promisify(execFile)('mkvmerge', ['-q', '-o', `${path}.mkv`, path])
    return readFileSync(`${path}.mkv`)
  })
}

/** The same streams so many times in a row. */
export function joined(bytes: Uint8Array, name: string, times: number): Promise<Buffer> {
  return withFile('given', path => {
    writeFileSync(path, bytes)
    writeFileSync(`${path}.txt`, 'file given\n'.repeat(times))
    return makeMedia(name, `-f concat -i ${path}.txt -c copy`)
  })
}

/** An input whose frames show their own numbers, in eight stripes that are white or black. */
export function numberedFrames(seconds: number, fps = 30): string {
  const stripes = 'geq=lum=16+219*mod(floor(N/pow(2\\,floor(8*X/W)))\\,2):cb=128:cr=128'
  return `-f lavfi -i color=s=128x72:r=${fps}:d=${seconds},format=yuv420p,${stripes}`
}

export function tone(hertz: number, seconds: number): string {
  return `-f lavfi -i sine=f=${hertz}:d=${seconds}:r=48000`
}

/** Two inputs: pictures that flash as each second begins, and a beep with every flash. */
export function flashesAndBeeps(seconds: number, delay = 0): string {
  const begins = (time: string) => `lt(mod(${time}\\,1)\\,0.1)`
  return [
    `-f lavfi -i color=s=128x72:r=30:d=${seconds},format=yuv420p,geq=lum=16+219*${begins('T')}:cb=128:cr=128`,
    `-itsoffset ${delay} -f lavfi -i aevalsrc=0.5*sin(6283*t)*${begins('t')}:s=48000:d=${seconds - delay}`,
  ].join(' ')
}

/** When they begin, in seconds. */
export async function flashesOf(bytes: Uint8Array, fps = 30): Promise<number[]> {
  const { at, count } = await framesOf(bytes)
  const isLight = (frame: number) => frame >= 0 && (at(frame)[0] ?? 0) > 128
  return [...Array(count).keys()].filter(frame => isLight(frame) && !isLight(frame - 1)).map(frame => frame / fps)
}

export async function beepsOf(bytes: Uint8Array): Promise<number[]> {
  const beeps: number[] = []
  let lastLoud = Number.NEGATIVE_INFINITY
  for (const [i, sample] of (await soundOf(bytes)).entries()) {
    if (Math.abs(sample) < 0.15) continue
    if (i - lastLoud > 4800) beeps.push(i / 48_000)
    lastLoud = i
  }
  return beeps
}

/** The numbers that the frames show. `filter` turns them the way they were made. */
export async function frameNumbers(bytes: Uint8Array, filter = 'null'): Promise<number[]> {
  const stripes = await onBytes(
    'ffmpeg',
    bytes,
    `-vf ${filter},scale=8:1:flags=area -fps_mode passthrough -pix_fmt gray -f rawvideo -`,
  )
  return Array.from({ length: stripes.length / 8 }, (_, frame) =>
    stripes.subarray(8 * frame, 8 * frame + 8).reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0),
  )
}

export interface Frames {
  count: number
  /** Red, green, blue and opacity at these fractions of the width and height. */
  at(frame: number, x?: number, y?: number): number[]
  rgba: Buffer
}

export async function framesOf(bytes: Uint8Array): Promise<Frames> {
  const { width = 0, height = 0 } = (await probe(bytes)).streams[0] ?? {}
  const rgba = await onBytes('ffmpeg', bytes, '-fps_mode passthrough -pix_fmt rgba -f rawvideo -')
  const at = (frame: number, x = 0.5, y = 0.5) => {
    const start = 4 * ((frame * height + Math.floor(y * height)) * width + Math.floor(x * width))
    return [...rgba.subarray(start, start + 4)]
  }
  return { count: rgba.length / (4 * width * height), at, rgba }
}

/** The left channel, at 48,000 samples a second. */
export async function soundOf(bytes: Uint8Array): Promise<Float32Array> {
  return new Float32Array(
    new Uint8Array(await onBytes('ffmpeg', bytes, '-af pan=mono|c0=c0 -ar 48000 -f f32le -')).buffer,
  )
}

/** The amplitude of that pitch in the tenth of a second from `time` on. */
export function strengthOf(sound: Float32Array, hertz: number, time: number): number {
  const piece = sound.subarray(time * 48_000, time * 48_000 + 4800)
  const along = (wave: (angle: number) => number) =>
    piece.reduce((sum, sample, i) => sum + sample * wave((2 * Math.PI * hertz * i) / 48_000), 0)
  return (2 * Math.hypot(along(Math.sin), along(Math.cos))) / piece.length
}

export interface Probe {
  format: { format_name: string; duration: string }
  streams: { codec_name: string; width?: number; height?: number; duration?: string; color_range?: string }[]
  packets: { stream_index: number; pts_time: string; size: string; flags: string }[]
}

export async function probe(bytes: Uint8Array): Promise<Probe> {
  return JSON.parse(String(await onBytes('ffprobe', bytes, '-of json -show_format -show_streams -show_packets')))
}
