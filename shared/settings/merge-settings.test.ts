/*
 * Feeds `mergeSettings` stored values that are empty, damaged, written by hand or from older
 * versions, and compares the result with the defaults plus what should survive. The cases go from
 * whole files through sections and lists down to single fields. Expected values are mostly built
 * from `settingsDefaults`, so a changed default seldom breaks a test.
 */
import { expect, it } from 'vitest'
import { mergeSettings } from './merge-settings'
import { settingsDefaults } from './settings'

/**
 * The power section that comes out when nothing about power is stored and no older limit was
 * changed.
 */
const power = { mode: 'save', local: 'save', custom: { save: {}, full: {} }, v: 2 }

it('starts a new user on the defaults, before the first-run guide', () => {
  for (const stored of [null, {}, 'broken', []]) {
    expect(mergeSettings(stored)).toEqual({ ...settingsDefaults, power, onboarded: false })
  }
})

it('fills each section from the defaults and keeps what it does not know', () => {
  // Any stored key without an `onboarded` mark counts as an existing user, hence `onboarded: true`
  // below. A null section such as `proxy` falls back to its default as a whole.
  const stored = {
    theme: 'dark',
    webSearch: { enabled: true, later: 1 },
    media: { defaults: { ratio: '9:16' } },
    proxy: null,
    background: { tray: false },
    fromLaterVersion: [1],
  }
  expect(mergeSettings(stored)).toEqual({
    ...settingsDefaults,
    ...stored,
    webSearch: { ...settingsDefaults.webSearch, enabled: true, later: 1 },
    media: { ...settingsDefaults.media, defaults: { resolution: '720p', ratio: '9:16', duration: '5' } },
    proxy: settingsDefaults.proxy,
    power,
    onboarded: true,
  })
})

it('drops what would trip or mislead the rest of the program', () => {
  // A grant needs a text `key` and a tier of view, click or full, so just the first entry stays.
  // `older` goes because `thinking` is rebuilt from its own three fields.
  const allowed = { key: 'notes', name: 'Notes', tier: 'click' }
  const settings = mergeSettings({
    onboarded: false,
    providers: 'none',
    projects: {},
    thinking: { efforts: { 'a|b': 'low' }, older: 1 },
    computer: { apps: [allowed, { ...allowed, tier: 'root' }, { tier: 'full' }, null, 'notes'] },
  })
  expect(settings).toMatchObject({ onboarded: false, providers: [], projects: [] })
  expect(settings.thinking).toEqual({ efforts: { 'a|b': 'low' }, rejected: {}, v: 2 })
  expect(settings.computer).toEqual({ enabled: true, apps: [allowed] })
})

it('takes the default for a value that cannot stand there', () => {
  // An unusable optional field (`probe`, `price`, `mediaPrice`) is left out while its entry stays;
  // a missing `preset` or `baseURL` gets a fallback instead.
  const service = { id: 'a', name: 'A', apiKey: 'key' }
  const model = { id: 'm', enabled: true, vision: false }
  const settings = mergeSettings({
    userName: null,
    theme: 5,
    avatar: null,
    proxy: { mode: 'custom', url: null },
    workspace: { folders: '/home', mode: 'never' },
    context: { mode: 'later' },
    providers: [{ ...service, probe: {}, models: [{ ...model, price: {}, mediaPrice: { per: 'second' } }] }, null],
  })
  const { userName, theme, avatar, workspace, context } = settingsDefaults
  expect(settings).toMatchObject({ userName, theme, avatar, workspace, context, proxy: { mode: 'custom', url: '' } })
  expect(settings.providers).toEqual([{ ...service, preset: 'custom', baseURL: '', models: [model] }])
})

it('forgets once which efforts were refused, and takes an eye that no name explains for the user’s', () => {
  const see = (id: string, vision: boolean) => ({ id, enabled: true, vision })
  // The pairs below are vision and whether it counts as the user's choice: the first and third
  // models are corrected without a mark, the second and fourth keep their value and get one.
  const models = [see('gpt-6-sol', false), see('gpt-4o', false), see('deepseek-v4-pro', true), see('any', true)]
  const older = { providers: [{ id: 'a', models }], thinking: { rejected: { 'a|gpt-4o': 1 } } }
  const settings = mergeSettings(older)
  expect(settings.providers[0]?.models.map(({ vision, visionSet = false }) => [vision, visionSet])).toEqual([
    [true, false],
    [false, true],
    [false, false],
    [true, true],
  ])
  expect(settings.thinking.rejected).toEqual({})
  // The first merge stamped the current `v`, so a second one must leave models and newly refused
  // efforts alone.
  const thinking = { ...settings.thinking, rejected: { 'a|any': 2 } }
  expect(mergeSettings({ ...settings, thinking })).toEqual({ ...settings, thinking })
})

it('tells apart what was written by hand without an id, or copied with one', () => {
  const named = (...names: string[]) => names.map(name => ({ name }))
  const settings = mergeSettings({
    providers: [{ id: 'a', name: 'A' }, { id: 'a', name: 'Copy' }, ...named('B', 'C')],
    mcp: { servers: [...named('D', 'E'), { id: 'own', name: 'Older' }] },
  })
  // Copies get a "2" appended until the id is free. D can't take `own`, which a later server has
  // written, so it becomes `own2`; E then finds both used and ends at `own22`.
  expect(settings.providers.map(({ id, name }) => [id, name])).toEqual([
    ['a', 'A'],
    ['a2', 'Copy'],
    ['own', 'B'],
    ['own2', 'C'],
  ])
  expect(settings.mcp?.servers).toMatchObject([{ id: 'own2' }, { id: 'own22' }, { id: 'own' }])
})

it('keeps what was written without quotes for a server, as its text', () => {
  const program = { id: 'a', name: 'A', transport: 'stdio', command: 'serve' }
  // Numbers and booleans turn into text, even 0; null has no text and drops out of the list.
  const written = { ...program, args: ['--port', 8080, null], env: { PORT: 0, DEBUG: true, KEY: 'k' } }
  expect(mergeSettings({ mcp: { servers: [written] } }).mcp?.servers).toEqual([
    { ...program, args: ['--port', '8080'], env: { PORT: '0', DEBUG: 'true', KEY: 'k' } },
  ])
})

// Each row holds a name, the stored settings and the expected `custom.save`. Without a stored
// `power`, changed older limits move there; 32,000 equals the default and doesn't. A budget of 0
// counts only once `v` is stored.
it.each([
  [
    'older limits',
    { context: { compactAt: 48_000 }, agent: { budget: 500_000 } },
    { compactAt: 48_000, budget: 500_000 },
  ],
  ['older limits that nobody chose', { context: { compactAt: 32_000 }, agent: { budget: 5_000_000 } }, {}],
  ['a budget of 0 by accident', { power: { custom: { save: { budget: 0, steps: 20 } } } }, { steps: 20 }],
  ['only limits that are numbers', { power: { custom: { save: { budget: 'much', steps: 20 } }, v: 2 } }, { steps: 20 }],
  ['a budget of 0 on purpose', { power: { custom: { save: { budget: 0 } }, v: 2 } }, { budget: 0 }],
])('brings %s to the power modes', (_, stored, save) => {
  expect(mergeSettings(stored).power).toEqual({ ...power, custom: { save, full: {} } })
})

it('keeps whether memory was on when answers began to note it, however it is switched later', () => {
  // Without a stored `wasOn` it follows `enabled`, and a missing section counts as on. Once
  // stored, it wins over `enabled`.
  const wasOn = (memory?: object) => mergeSettings({ memory }).memory.wasOn
  expect([wasOn(), wasOn({ enabled: true }), wasOn({ enabled: false })]).toEqual([true, true, false])
  expect([wasOn({ enabled: true, wasOn: false }), wasOn({ enabled: false, wasOn: true })]).toEqual([false, true])
})
