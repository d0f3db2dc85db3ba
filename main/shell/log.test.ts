import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { keepOutOfLog, log, openMainLog } from './log'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'log-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

const entries = () => readFileSync(join(dir, 'main.log'), 'utf8')

test('a long log is put aside at the start, a short one goes on', () => {
  writeFileSync(join(dir, 'main.log'), 'x'.repeat(400 * 1024))
  openMainLog(dir)
  log('update: installing')
  expect([entries().length > 400 * 1024, existsSync(join(dir, 'main.old.log'))]).toEqual([true, false])
  writeFileSync(join(dir, 'main.log'), 'x'.repeat(600 * 1024))
  openMainLog(dir)
  log('next', { a: 1 })
  expect(entries()).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z next \{"a":1\}\n$/)
  expect(readFileSync(join(dir, 'main.old.log'), 'utf8')).toHaveLength(600 * 1024)
})

test('an error that comes back without end fills no disk', () => {
  openMainLog(dir)
  for (let i = 0; i < 20; i++) log('-'.repeat(1024 * 1024))
  const sizes = ['main.log', 'main.old.log'].map(name => statSync(join(dir, name)).size)
  expect(Math.max(...sizes)).toBeLessThan(18 * 1024 * 1024)
})

test('anything can be logged, but neither keys nor logins get in', () => {
  openMainLog(dir)
  keepOutOfLog(['sk-0123456789', ''])
  const circle: Record<string, unknown> = {}
  circle.self = circle
  log('request failed:', new Error('Incorrect key sk-0123456789'), circle, undefined)
  log('a.'.repeat(200_000)) // must not hold up the program
  log('proxy', { url: 'socks5://jin:secret@proxy.example:1080/a@b' }, 'to me@example.com')
  expect(entries()).toContain('request failed: Incorrect key …\nError: Incorrect key …\n    at')
  expect(entries()).toContain('[object Object] undefined\n')
  expect(entries()).toContain('proxy {"url":"socks5://proxy.example:1080/a@b"} to me@example.com\n')
})
