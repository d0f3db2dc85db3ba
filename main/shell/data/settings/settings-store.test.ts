import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { FakePlatform } from '../../../../desktop/fake'
import type { ProviderEntry } from '../../../../shared/models/providers'
import type { McpServerConfig } from '../../../../shared/settings/settings'
import { lacks } from '../../../../tests/lacks'
import { withoutKeys } from '../../log'
import { SettingsStore } from './settings-store'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'settings-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

const onDisk = () => readFileSync(join(dir, 'settings.json'), 'utf8')
const service = (id: string, apiKey: string): ProviderEntry => ({
  id,
  apiKey,
  name: id,
  preset: 'custom',
  baseURL: 'https://models.example',
  enabled: true,
  models: [],
})

test('a change is written for nobody else to read, and told with what was before', () => {
  const settings = new SettingsStore(dir)
  const told: string[] = []
  settings.onChange((next, previous) => told.push(`${previous.theme} > ${next.theme}`))
  settings.replace({ ...settings.current, theme: 'dark' })
  expect(told).toEqual(['system > dark'])
  expect(new SettingsStore(dir).current.theme).toBe('dark')
  if (!lacks.modes) expect(statSync(join(dir, 'settings.json')).mode & 0o777).toBe(0o600)
})

test('keys are sealed on disk, and stay so until they can be opened or are entered anew', () => {
  const { secrets } = new FakePlatform()
  const first = new SettingsStore(dir)
  first.openKeys(secrets)
  first.replace({ ...first.current, providers: [service('a', 'key-of-a'), service('b', 'key-of-b')] })
  expect(onDisk()).not.toContain('key-of')

  const elsewhere = new SettingsStore(dir)
  secrets.open = () => {
    throw new Error('another computer')
  }
  elsewhere.openKeys(secrets)
  expect(elsewhere.keysUnread).toBe(false) // the store has answered
  const [a, b] = elsewhere.current.providers
  expect([a?.apiKey, b?.apiKey]).toEqual(['', ''])
  elsewhere.replace({ ...elsewhere.current, providers: [service('b', ''), service('a', 'new-key')] })

  const later = new SettingsStore(dir)
  later.openKeys(Object.assign(new FakePlatform().secrets, { available: false, unread: true }))
  expect(later.keysUnread).toBe(true)
  later.openKeys(new FakePlatform().secrets)
  expect(later.current.providers.map(({ apiKey }) => apiKey)).toEqual(['key-of-b', 'new-key'])
})

test('a key in an address or among arguments is sealed too, and the rest stays readable', () => {
  const { secrets } = new FakePlatform()
  const entry = { name: '', enabled: true }
  const servers: McpServerConfig[] = [
    { ...entry, id: 'a', transport: 'http', url: 'https://maps.test/mcp?key=key-of-a' },
    { ...entry, id: 'b', transport: 'stdio', command: 'db', args: ['--token', 'key-of-b', '', 'pg://me:key-of-c@db'] },
  ]
  const store = new SettingsStore(dir)
  store.openKeys(secrets)
  const providers = [{ ...service('c', ''), baseURL: 'https://me:key-of-d@models.example/v1' }, service('d', '')]
  store.replace({ ...store.current, providers, mcp: { servers } })
  expect(onDisk()).not.toContain('key-of')
  expect(onDisk()).toContain('--token')
  expect(onDisk()).toContain('https://models.example')
  const reopened = new SettingsStore(dir)
  reopened.openKeys(secrets)
  expect(reopened.current).toMatchObject({ providers, mcp: { servers } })
  // A service may repeat one when it refuses it.
  expect(withoutKeys('Invalid: key-of-a, key-of-b, key-of-c, key-of-d')).toBe('Invalid: …, …, …, …')
})

test('keys stay readable for as long as the key store is closed', async () => {
  const { secrets } = new FakePlatform()
  secrets.available = false
  let open = (_: boolean) => {}
  secrets.prepare = () => new Promise(resolve => (open = resolve))
  const settings = new SettingsStore(dir)
  settings.openKeys(secrets)
  settings.replace({ ...settings.current, providers: [service('a', 'key-of-a')] })
  expect(new SettingsStore(dir).current.providers[0]?.apiKey).toBe('key-of-a')
  secrets.available = true
  open(true)
  await expect.poll(onDisk).not.toContain('key-of-a')
})

test('settings that an editor has saved with its mark before them are read', () => {
  writeFileSync(join(dir, 'settings.json'), '\ufeff{"theme": "dark"}')
  const { found, current } = new SettingsStore(dir)
  expect([found, current.theme]).toEqual(['record', 'dark'])
})

test('a damaged file is kept as a copy, and one that cannot be read is never written', () => {
  const broken = '{"theme": "dark", "providers": [{"id"'
  writeFileSync(join(dir, 'settings.json'), broken)
  const settings = new SettingsStore(dir)
  expect(settings.found).toBe('damaged')
  settings.replace({ ...settings.current, userName: 'Jin' })
  const copy = readdirSync(dir).find(name => name.includes('damaged')) ?? ''
  expect(readFileSync(join(dir, copy), 'utf8')).toBe(broken)

  rmSync(join(dir, 'settings.json'))
  mkdirSync(join(dir, 'settings.json')) // nobody can read a folder as a file, root included
  const held = new SettingsStore(dir)
  held.replace({ ...held.current, userName: 'Jin' })
  expect([held.found, held.current.userName]).toEqual(['unreadable', 'Jin'])
  expect(statSync(join(dir, 'settings.json')).isDirectory()).toBe(true)
})
