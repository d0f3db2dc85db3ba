/*
 * Drives the Linux keyboard against an X display with a window manager, fcitx5 and an xterm, and
 * checks what reaches the terminal and which input method is left on. One set-up serves all the
 * tests, so the fcitx group that one sets stays for the next. Typed text is read back from a file,
 * while fcitx is asked over D-Bus.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { defineInterface } from 'dbus-native'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Bus, type Remote } from '../bus'
import { TestSession } from '../session.fixture'
import { connectX11, type X11 } from '../x11'
import { Input } from './input'
import { XKeyboard } from './keyboard'
import { TopLevels } from './top-levels'

const session = new TestSession()
const service = 'org.fcitx.Fcitx5'
const fcitx: Remote = { service, path: '/controller', interface: 'org.fcitx.Fcitx.Controller1' }
const typedFile = join(session.home, 'typed')
const signal = new AbortController().signal
let bus: Bus
let x11: X11
let keyboard: XKeyboard

beforeAll(async () => {
  await Promise.all([session.startBus(), session.startDisplay()])
  Object.assign(session.env, { XDG_CONFIG_HOME: session.home, XMODIFIERS: '@im=fcitx', LC_ALL: 'C.UTF-8' })
  // The code under test spawns `ibus` and `dbus-send`, which inherit this process's environment.
  for (const [name, value] of Object.entries(session.env)) vi.stubEnv(name, value)
  bus = (await Bus.open()) as Bus
  await session.startWindowManager()
  session.start('fcitx5', ['--disable=all', '--enable=dbus,xcb,xim,keyboard'])
  await vi.waitUntil(async () => bus.connection.nameHasOwner(service))
  // With line buffering on, `cat` would get nothing, as the typed text has no newline.
  session.start('xterm', ['-e', 'sh', '-c', `stty -icanon; exec cat > '${typedFile}'`])
  x11 = (await connectX11()) as X11
  const windows = await TopLevels.open(x11)
  keyboard = await XKeyboard.open(x11, await Input.open(x11, () => {}), windows)
  await vi.waitUntil(async () => (await windows.front())?.cls === 'XTerm')
})
afterAll(async () => {
  x11.client.terminate()
  bus.close()
  await session.close()
  vi.unstubAllEnvs()
})

/**
 * The group's layout is `us`, so `mode()` takes `keyboard-us` for off and `keyboard-ru` for on.
 */
const offer = (...names: string[]) => {
  const methods = names.map(name => [name, ''])
  return bus.call(fcitx, 'SetInputMethodGroupInfo', 'ssa(ss)', 'Default', 'us', methods)
}

test('text arrives as it is while an input method is on, and that is on again afterwards', async () => {
  await offer('keyboard-us', 'keyboard-ru')
  await bus.call(fcitx, 'Activate')
  // The tab takes `writerOf` through `switchOn`, the `q` through `switchOff` again. `toEqual`
  // ignores a `composedBy` that is undefined.
  expect(await keyboard.type('hello, 42 字\tq.', signal)).toEqual({ missed: 0 })
  await keyboard.press(['comma'], 2, signal)
  expect(await bus.call(fcitx, 'CurrentInputMethod')).toBe('keyboard-ru')
  // The terminal may write after `type` has returned, hence the poll.
  await expect.poll(() => readFileSync(typedFile, 'utf8')).toBe('hello, 42 字\tq.,,')
})

test('an input method that can’t be switched off is named', async () => {
  // With a single method, `Toggle` leaves `keyboard-ru` on, so `switchOff` toggles back and
  // throws, and the mode ends up in `composedBy`.
  await offer('keyboard-ru')
  expect(await keyboard.type('a', signal)).toEqual({ missed: 0, composedBy: 'keyboard-ru' })
  expect(await keyboard.press(['shift', 'a'], 1, signal)).toEqual({ composedBy: 'keyboard-ru' })
})

test('IBus gets its engine back, by a way that leaves the keyboard’s layout alone', async () => {
  const programs = join(session.home, 'programs')
  const engine = join(programs, 'engine')
  mkdirSync(programs)
  writeFileSync(engine, 'libpinyin')
  // `ibus address` gives the test's own bus, so `dbus-send` reaches the handler below; `ibus
  // engine` prints the file.
  const command = `#!/bin/sh\n[ "$1" = address ] && echo "$DBUS_SESSION_BUS_ADDRESS" || cat '${engine}'`
  writeFileSync(join(programs, 'ibus'), command, { mode: 0o755 })
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`)
  const engines: string[] = []
  const daemon = defineInterface({
    name: 'org.freedesktop.IBus',
    methods: {
      SetGlobalEngine: {
        in: { name: 's' },
        handler: ({ name }) => {
          engines.push(name)
          writeFileSync(engine, name)
        },
      },
    },
  })
  await bus.connection.export('/org/freedesktop/IBus', daemon)
  await bus.connection.requestName('org.freedesktop.IBus', 0)
  await keyboard.type('a', signal)
  // `libpinyin` lacks the `xkb:` prefix and so counts as on: `switchOff` sets the first engine,
  // `switchOn` the second.
  expect(engines).toEqual(['xkb:us::eng', 'libpinyin'])
})
