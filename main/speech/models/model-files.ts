/** The files that make a folder a model. */
import { createReadStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { SpeechModel, SpeechModelFiles, SpeechModelKind } from '../../../shared/speech/offline-models'
import { sizeOfFile } from '../../shell'

export interface FoundModel {
  /** Absent when neither the files nor the folder's name tell it. */
  kind?: SpeechModelKind
  /** The tokens come last. */
  files: SpeechModelFiles
  size: number
}

/** Of two sizes of a model the smaller is taken: it is as good, and much faster. */
export async function detectModelFiles(dir: string): Promise<FoundModel | null> {
  const names = await readdir(dir).catch((): string[] => [])
  const find = (...patterns: RegExp[]) => patterns.flatMap(pattern => names.filter(name => pattern.test(name)))[0]
  const found = async (files: SpeechModelFiles, kind?: SpeechModelKind) => {
    const sizes = await Promise.all(pathsOf({ dir, files }).map(sizeOfFile))
    return { kind, files, size: sizes.reduce((sum: number, size) => sum + (size ?? 0), 0) }
  }

  const tokens = find(/(^|-)tokens\.txt$/i)
  if (!tokens) return null
  const encoder = find(/encoder\.int8\.onnx$/i, /encoder\.onnx$/i)
  const decoder = find(/decoder\.int8\.onnx$/i, /decoder\.onnx$/i)
  if (encoder && decoder) return found({ encoder, decoder, tokens }, 'whisper')
  const model = find(/^model\.int8\.onnx$/i, /\.int8\.onnx$/i, /^model\.onnx$/i, /\.onnx$/i)
  return model ? found({ model, tokens }, kindByName(basename(dir))) : null
}

/** Reads the files once and forgets them: the system then holds them in memory when the recogniser asks. */
export async function readModelFiles(model: SpeechModel): Promise<void> {
  for (const path of pathsOf(model)) {
    await new Promise<void>(done => {
      const stream = createReadStream(path, { highWaterMark: 4 * 1024 ** 2 })
      stream.on('error', () => {}) // the recogniser will tell of it
      stream.on('close', done).resume()
    })
  }
}

function pathsOf({ dir, files }: Pick<SpeechModel, 'dir' | 'files'>): string[] {
  return Object.values(files).map(name => join(dir, name))
}

function kindByName(name: string): SpeechModelKind | undefined {
  if (/paraformer/i.test(name)) return 'paraformer'
  return /sense.?voice/i.test(name) ? 'sense-voice' : undefined
}
