import { join } from 'node:path'
import type { Secrets } from '../../../../desktop'
import { secretsWithin } from '../../../../shared/mcp/secrets'
import { registerModelCaps } from '../../../../shared/models/model-kinds'
import { mergeSettings } from '../../../../shared/settings/merge-settings'
import type { Settings } from '../../../../shared/settings/settings'
import { keepOutOfLog, log } from '../../log'
import { Signal } from '../../signal'
import { JsonFile } from '../writing/json-file'
import { mapKeys, sealMark } from './settings-keys'

/**
 * The user's settings. Pages replace the record whole; everybody else reads `current` at the moment of use and changes
 * nothing in it.
 */
export class SettingsStore {
  private readonly file: JsonFile
  private readonly changed = new Signal<[next: Settings, previous: Settings]>()
  private settings: Settings
  private secrets: Secrets | null = null
  /** Keys as they are sealed on disk, as long as nobody could open them. */
  private readonly sealed = new Map<string, string>()

  constructor(dataDir: string) {
    this.file = new JsonFile(join(dataDir, 'settings.json'))
    this.settings = mapKeys(mergeSettings(this.file.content), (key, place) => {
      if (!key.startsWith(sealMark)) return key
      this.sealed.set(place, key)
      return ''
    })
    this.noteServices()
  }

  /** What was found on disk at the start. */
  get found(): JsonFile['found'] {
    return this.file.found
  }

  /** The same record until the next change. */
  get current(): Settings {
    return this.settings
  }

  /** There are keys on disk, and the system's key store could not be asked how to open them. */
  get keysUnread(): boolean {
    return this.sealed.size > 0 && this.secrets?.unread === true
  }

  /** Until now, keys that are sealed on disk read as empty. Those that cannot be opened stay so. */
  openKeys(secrets: Secrets): void {
    this.secrets = secrets
    if (!secrets.available || this.sealed.size === 0) return
    this.settings = mapKeys(this.settings, (key, place) => {
      const sealed = this.sealed.get(place)
      const opened = sealed && openKey(secrets, sealed)
      if (!opened) return key
      this.sealed.delete(place)
      return opened
    })
    this.noteServices()
  }

  /** Holds at once. Throws when it could not be written. */
  replace(next: Settings): void {
    const previous = this.settings
    this.settings = next
    this.noteServices()
    try {
      this.write()
    } finally {
      this.changed.emit(next, previous)
    }
  }

  onChange(listener: (next: Settings, previous: Settings) => void): () => void {
    return this.changed.on(listener)
  }

  private write(): void {
    const { secrets } = this
    let readable = false
    const onDisk = mapKeys(this.settings, (key, place) => {
      if (key === '') return this.sealed.get(place) ?? key
      this.sealed.delete(place) // the user has entered another one
      if (secrets?.available) return sealKey(secrets, key)
      readable = true
      return key
    })
    this.file.write(JSON.stringify(onDisk, null, 2))
    if (readable && secrets) this.sealLater(secrets)
  }

  /** The system's key store may have to be opened first. Until then keys stand as they are, so that none gets lost. */
  private sealLater(secrets: Secrets): void {
    secrets
      .prepare()
      .then(ready => ready && this.write())
      .catch(error => log('settings: keys not sealed', error))
  }

  private noteServices(): void {
    registerModelCaps(this.settings.providers)
    const keys: string[] = []
    mapKeys(this.settings, (key, place) => {
      if (place !== '/proxy/url') keys.push(key, ...secretsWithin(key)) // the log cuts logins from addresses
      return key
    })
    keepOutOfLog(keys)
  }
}

function sealKey(secrets: Secrets, key: string): string {
  return sealMark + Buffer.from(secrets.seal(key)).toString('base64')
}

function openKey(secrets: Secrets, sealed: string): string | null {
  try {
    return secrets.open(Buffer.from(sealed.slice(sealMark.length), 'base64'))
  } catch {
    return null // sealed on another computer, or the system's secret store was renewed
  }
}
