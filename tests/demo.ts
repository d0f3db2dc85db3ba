import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import { facts } from '../desktop/system/facts'
import { type Settings, settingsDefaults } from '../shared/settings/settings'
import { resolveLanguage } from '../shared/texts/translate'
import { firstChat } from './demo/first-chat'
import { demoAnswer } from './demo/topics'
import { startModelService } from './services/model'

const program = join(import.meta.dirname, '../dist/main/start.js')

/** The built program with a model that needs no key. Its chats are kept apart from the user's own, for the next demo. */
export async function main(args: string[]): Promise<void> {
  const root = join(facts.appData, 'Tavrin Demo')
  const service = await startModelService({ answer: demoAnswer, pause: 18, withMedia: true })
  service.media.pictureHeight = 900
  const chat = await prepare(root, service.settings)
  console.log('The demo’s model plays scripts. The chat “Start here” (从这里开始) tells what to type.')

  process.on('SIGINT', () => {}) // Ctrl+C reaches the program too, and its end is ours
  const child = spawn(process.execPath, [program, ...(chat ? [`--tavrin-open=${chat}`] : []), ...args], {
    stdio: 'inherit',
    env: { ...process.env, TAVRIN_USER_DATA: root },
  })
  const code = await new Promise<number | null>(ended => child.on('exit', ended))
  service.stop()
  process.exitCode = code ?? 1
}

/**
 * A new demo gets a folder with a few files and a first chat, which is answered. An old one only learns where the service
 * is now.
 */
async function prepare(root: string, { proxy, ...models }: Partial<Settings>): Promise<string | undefined> {
  const files = join(root, 'files')
  const path = join(root, 'orva-data/settings.json')
  const first: Partial<Settings> = {
    ...models,
    memory: { ...settingsDefaults.memory, auto: false }, // the model has nothing to say about the user
    power: { ...settingsDefaults.power, custom: { save: { agents: 3 }, full: {} } }, // saving tokens allows none
    workspace: { ...settingsDefaults.workspace, folders: [files] },
  }
  if (!existsSync(files)) await cp(join(import.meta.dirname, 'demo/files'), files, { recursive: true })
  mkdirSync(join(root, 'orva-data/conversations'), { recursive: true, mode: 0o700 })
  const chat = existsSync(path) ? undefined : firstChat(resolveLanguage('auto', facts.locale), files)
  if (chat) {
    writeFileSync(join(root, `orva-data/conversations/${chat.id}.json`), JSON.stringify(chat), { mode: 0o600 })
  }
  const stored = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : first
  writeFileSync(path, JSON.stringify({ ...stored, proxy }, null, 2), { mode: 0o600 })
  return chat?.id
}
