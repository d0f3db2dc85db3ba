// All sheets of a window share one set of names, and most of them come late: what two of them say of the same name
// depends on which screens the user has opened, and in which order.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const folder = join(import.meta.dirname, '../renderer')
const sheets = readdirSync(folder, { recursive: true })
  .filter(name => name.endsWith('.css'))
  .map(name => ({ name, text: readFileSync(join(folder, name), 'utf8') }))

const found = (text, pattern) => [...new Set(Array.from(text.matchAll(pattern), ([, name]) => name))]

test.each([
  ['class', /^\.([\w-]+)(?:,$| \{)/gm],
  ['animation', /^@keyframes ([\w-]+)/gm],
])('no %s is made by two sheets', (_, pattern) => {
  const owners = new Map()
  for (const { name, text } of sheets) {
    for (const made of found(text, pattern)) owners.set(made, [...(owners.get(made) ?? []), name])
  }
  expect([...owners].filter(([, names]) => names.length > 1)).toEqual([])
})

test('a sheet plays its own animations and those of the kit, which are always there', () => {
  const made = text => found(text, /^@keyframes ([\w-]+)/gm)
  const common = sheets
    .filter(({ name }) => /^kit.styles.(marks|movements)\.css$/.test(name))
    .flatMap(({ text }) => made(text))
  const borrowed = sheets.flatMap(({ name, text }) =>
    found(text, /animation:\s+([a-z][\w-]+)/g)
      .filter(played => !['none', ...common, ...made(text)].includes(played))
      .map(played => `${name}: ${played}`),
  )
  expect(borrowed).toEqual([])
})
