/** Where the recogniser's program lies, and what it needs to start. */
import { execFile } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { log } from '../../shell'

export interface RecognizerProgram {
  path: string
  /** Ours, which Node starts. The others are the engine's own builds. */
  script: boolean
}

const ownName = 'sherpa-onnx-offline'
const recognizerProgram = process.platform === 'win32' ? `${ownName}.exe` : ownName

/** Looks anew each time: the user may put one in place while we run. */
export function findRecognizer(appDir: string, speechDir: string): RecognizerProgram | null {
  const builtIn = (folder: string) => ({ path: join(folder, recognizerProgram), script: false })
  const named = process.env.TAVRIN_STT_ENGINE
  const candidates = [
    ...(named ? [builtIn(named)] : []),
    builtIn(join(appDir, '../stt')),
    { path: join(appDir, 'stt', ownName), script: true },
    builtIn(join(speechDir, 'engine')),
  ]
  return candidates.find(({ path }) => existsSync(path) && statSync(path).isFile()) ?? null
}

/** A build of the engine has its libraries in a folder beside its own. */
export function recognizerEnv({ path }: RecognizerProgram): NodeJS.ProcessEnv {
  const libraries = join(dirname(path), '../lib')
  if (process.platform === 'win32' || !existsSync(libraries)) return process.env
  const name = process.platform === 'darwin' ? 'DYLD_LIBRARY_PATH' : 'LD_LIBRARY_PATH'
  return { ...process.env, [name]: [libraries, process.env[name]].filter(Boolean).join(delimiter) }
}

const cleared = new Set<string>()

/** macOS refuses to start what was downloaded. */
export async function clearQuarantine({ path }: RecognizerProgram): Promise<void> {
  if (process.platform !== 'darwin' || cleared.has(path)) return
  cleared.add(path)
  await promisify(execFile)('/usr/bin/xattr', ['-d', 'com.apple.quarantine', path], { timeout: 5000 }).then(
    () => log('stt: cleared the quarantine of', path),
    () => {}, // it had none
  )
}
