import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { facts, storeWith, user } from '../memory.fixture'
import { normalizeMemoryPath } from './memory-path'
import { MemoryStore } from './memory-store'

test.each([
  ['memory/Topics/My Thesis.txt', '/topics/my-thesis.md'],
  ['论文', '/topics/论文.md'],
  ['हिन्दी', '/topics/हिन्दी.md'],
  ['cafe\u0301', '/topics/caf\u00e9.md'],
  ['Profile', '/profile.md'],
  ['person\\Ann', '/people/ann.md'],
  ['/people/CON', '/people/con-1.md'],
  ...[
    '',
    '/topics/a/b',
    '/profile/x',
    '../settings.json',
    '/topics/../x',
    '/topics/a..b',
    '/topics/x.',
    'constructor/x',
  ]
    .concat('x'.repeat(49))
    .map(path => [path, null]),
])('the path %j is %j', (given, path) => {
  expect(normalizeMemoryPath(given ?? '')).toBe(path)
})

test('a fact is kept once, in a file that people can read, and a secret in none', () => {
  const store = storeWith()
  const change = store.add('thesis', 'Likes tea\r\n* likes TEA.\n## Plans\n\n1. Write', user, ' C# #1:\n "all" ')
  expect(change).toMatchObject({ op: 'add', path: '/topics/thesis.md', added: ['- Likes tea', '## Plans', '1. Write'] })
  expect(store.add('thesis', '- likes tea [stated]！', user)).toBeNull()
  expect(store.get('thesis')).toMatchObject({ description: 'C# #1: "all"', lines: 2 })
  for (const refused of [
    () => store.add('thesis', 'pwd=x', user),
    () => store.write('thesis', '- fine', user, 'pwd=x'),
    () => store.replace('thesis', 'tea', 'pwd=x', user),
    () => store.tidyWrite('thesis', 'pwd=x', user),
    () => store.add(`/topics/AKIA${'A1'.repeat(8)}`, 'is the key', user),
  ]) {
    expect(refused).toThrow('不会保存密码')
  }
  expect(readFileSync(join(store.dir, 'topics/thesis.md'), 'utf8')).toBe(
    '---\ndescription: "C# #1: "all""\n---\n- Likes tea\n## Plans\n1. Write\n',
  )
  expect(store.changes()).toEqual([change])
  store.write('ruled', '---\n- a\n---\n- b', user)
  expect(store.get('ruled')).toMatchObject({ description: '', body: '---\n- a\n---\n- b' })
})

test.each([
  ['a word', 'green', '$& black\n', '- likes $& black tea in the morning\n- tea\n- Runs daily.'],
  ['most of a line', 'likes green tea in the', 'coffee\n', '- coffee\n- tea\n- Runs daily.'],
  ['the one of several that is exactly it', '- tea', '', '- likes green tea in the morning\n- Runs daily.'],
  [
    'a line spelled otherwise',
    'runs daily',
    'swims\nreads',
    '- likes green tea in the morning\n- tea\n- swims\n- reads',
  ],
  ['several lines', '- tea\n- Runs daily.', 'x', '- likes green tea in the morning\n- x'],
  ['what stands in several lines', 'te', 'x', /出现了 2 处/],
  ['what is not there', 'juice', 'x', /没找到「juice」。\n.*\n- likes green tea/],
])('replacing %s', (_, old, text, outcome) => {
  const store = storeWith({ 'profile.md': '- likes green tea in the morning\n- tea\n- Runs daily.\n' })
  const replace = () => store.replace('profile', old, text, user) && store.get('profile')?.body
  if (typeof outcome === 'string') expect(replace()).toBe(outcome)
  else expect(replace).toThrow(outcome)
})

test('every change can be undone, also after a restart, unless its file has changed since', () => {
  const store = storeWith()
  const first = store.add('profile', 'a', user)?.id ?? ''
  const second = store.write('profile', '- b', user)?.id ?? ''
  const emptied = store.write('profile', ' ', user)
  expect([emptied?.op, store.list()]).toEqual(['delete', []])

  const later = new MemoryStore(dirname(store.dir))
  expect(later.undo(second, user)).toMatchObject({ ok: false, message: expect.stringContaining('又改过了') })
  for (const id of [emptied?.id ?? '', second, second]) expect(later.undo(id, user)).toEqual({ ok: true })
  expect(later.get('profile')?.body).toBe('- a')
  expect(later.changes(1)).toMatchObject([{ op: 'undo', added: ['- a'], removed: ['- b'] }])
  later.undo(first, user)
  expect(later.list()).toEqual([])
  expect(later.undo('unknown', user).ok).toBe(false)
})

test('a file that holds a secret from before can still be changed, but gets no other', () => {
  const store = storeWith({ 'profile.md': '- The door code is 4921\n- Likes tea\n' })
  expect(store.write('profile', '- The door code is 4921', user)?.removed).toEqual(['- Likes tea'])
  expect(() => store.write('profile', '- The door code is 4921\n- The alarm code is 4922', user)).toThrow('不会保存')
})

test('clearing all of memory is one change, and taking it back keeps what came since', () => {
  const store = storeWith(
    Object.fromEntries(Array.from({ length: 120 }, (_, n) => [`topics/t${n}.md`, `- fact ${n}\n`])),
  )
  store.write('profile', '- Keeps a lighthouse', user, 'Me')
  const before = store.list().map(({ path, version }) => `${path} ${version}`)
  store.clear(user)
  expect([store.list(), store.changes().map(({ op }) => op)]).toEqual([[], ['clear', 'write']])
  const later = new MemoryStore(dirname(store.dir))
  later.add('t5', 'new', user)
  const [, cleared] = later.changes()
  expect(later.undo(cleared?.id ?? '', user)).toEqual({ ok: true })
  expect(later.get('t5')?.body).toBe('- fact 5\n- new')
  later.remove('t5', 'new', user)
  expect(
    later
      .list()
      .map(({ path, version }) => `${path} ${version}`)
      .sort(),
  ).toEqual(before.sort())
})

test('files have a size and a number that they do not pass', () => {
  const store = storeWith(Object.fromEntries(Array.from({ length: 149 }, (_, n) => [`topics/t${n}.md`, '- x'])))
  store.write('profile', 'é'.repeat(7999), user)
  expect(() => store.write('profile', 'é'.repeat(8000), user)).toThrow('太长了')
  expect(() => store.add('one-more', 'x', user)).toThrow('太多了')
  expect(store.add('t1', 'y', user)).not.toBeNull()
})

test('files made by hand are read, changed and forgotten like any other', () => {
  const store = storeWith({
    'topics/My Thesis.md': '\uFEFF---\r\ntags: x\r\ndescription: "Lamps"\r\n---\r\n\r\n- old\r\n',
    'topics/My Thesis.md.12.34.tmp': '- half writ',
    'people/Ann.md': '- one',
    'people/ann.md': '- two',
    'profile.md': facts(500),
    'notes.md': '- none of ours',
    '.changes.json': '[{"id": 5}, null',
    '.state.json': '{"tidied": 7, "lastLearn": "x"}',
  })
  expect(
    store
      .list()
      .map(({ path }) => path)
      .sort(),
  ).toEqual(['/people/ann.md', '/profile.md', '/topics/my-thesis.md'])
  store.add('my thesis', 'new', user)
  expect(store.get('my thesis')).toMatchObject({ description: 'Lamps', body: '- old\n- new' })
  expect(readdirSync(join(store.dir, 'topics'))).toEqual(['My Thesis.md'])
  expect(store.undo(store.remove('profile', 'fact 7 é', user).id, user).ok).toBe(true) // though it is too long
  expect([store.needsTidy(), store.getLastLearn()]).toEqual([['/profile.md'], null])
  store.clear(user)
  expect(store.list()).toEqual([])
})

test.each([
  ['UTF-16', Buffer.from('\ufeff- Wohnt in München\r\n', 'utf16le')],
  ['an older encoding', Buffer.from('- Wohnt in München\r\n', 'latin1')],
])('a file that an editor has saved in %s keeps its words when something is added', (_, bytes) => {
  const store = storeWith({})
  writeFileSync(join(store.dir, 'profile.md'), bytes)
  store.add('profile', 'Hat eine Katze', user)
  expect(store.get('profile')?.body).toBe('- Wohnt in München\n- Hat eine Katze')
})

test('what the disk refuses is not reported as done', () => {
  const store = storeWith()
  mkdirSync(join(store.dir, 'profile.md/inner'), { recursive: true })
  writeFileSync(join(store.dir, 'topics'), 'in the way')
  expect(() => store.delete('profile', user)).toThrow()
  expect(() => store.add('thesis', 'x', user)).toThrow('记忆没有改动')
  expect([store.list(), store.changes()]).toEqual([[], []])
})

test('a file is due for tidying when it is long, and again when it has grown', () => {
  const store = storeWith({ 'profile.md': facts(61), 'topics/short.md': facts(59), 'topics/few.md': facts(3, 500) })
  expect(store.needsTidy()).toEqual(['/profile.md'])
  const tidied = store.tidyWrite('profile', facts(20), { by: 'auto' })
  expect(tidied?.counts).toEqual([61, 20])
  store.undo(tidied?.id ?? '', user)
  store.write('profile', facts(90), user)
  expect(store.needsTidy()).toEqual([])
  store.write('profile', facts(91), user)
  expect(store.needsTidy()).toEqual(['/profile.md'])
})
