/*
 * Tests the helper's request handling, restarts, back-off and installation against a real child
 * process. The practice helper passes each request line to the test over a socket, and what the
 * test writes there comes out as the child's output. Destroying that socket ends the child, which
 * is how a crash is played.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { startPracticeHelper } from './helper.fixture'
import { HelperProcess } from './helper-process'
import { installHelper } from './install'
import { UiAutomation } from './ui-automation'

afterEach(() => vi.useRealTimers())

test('replies find their requests by id, in whatever order and pieces they come; a late one finds nobody', async () => {
  const { path, heard, instances } = await startPracticeHelper(() => null)
  const onEvent = vi.fn()
  const helper = new HelperProcess({ install: () => path, onEvent })
  // Takes id 1 and gives up after 1 ms. The child lives on, so the next two requests get ids 2 and
  // 3.
  await expect(helper.ask('wins', [], 1)).rejects.toThrow('timeout')
  const replies = Promise.all([helper.ask('at', [1.5, -2.4]), helper.ask('fore')])
  await expect.poll(() => heard).toEqual(['wins', 'at 2 -2', 'fore'])
  // The late reply to 1, the nonsense and the null are passed over. The last line is cut in two,
  // and counts only once its line break has come.
  instances[0]?.write('{"id":1,"ok":true}\nnonsense\nnull\n{"ev":"user"}\n{"id":3,"ok":false}\n{"id":2,"ok"')
  await expect.poll(() => onEvent).toHaveBeenCalledOnce()
  instances[0]?.write(':true,"win":"记事本"}\n')
  expect(await replies).toEqual([
    { id: 2, ok: true, win: '记事本' },
    { id: 3, ok: false },
  ])
})

test('a helper that dies fails what waits and is started again, but only four times in a minute', async () => {
  // Only the date is faked: the limit on starts reads it, while sockets and timeouts need real
  // timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { path, instances } = await startPracticeHelper(command => {
    if (command === 'die') instances.at(-1)?.destroy()
    return command === 'hello' ? {} : null
  })
  const helper = new HelperProcess({ install: () => path })
  for (let start = 0; start < 4; start++) {
    const waiting = [helper.ask('wins'), helper.ask('die')]
    await Promise.all(waiting.map(reply => expect(reply).rejects.toThrow('helper exited')))
  }
  // Refused before an id is taken. The four rounds used 1 to 8, so the next request that gets
  // through has 9.
  await expect(helper.ask('hello')).rejects.toThrow('the helper keeps stopping')
  vi.setSystemTime(Date.now() + 60_000)
  expect(await helper.ask('hello')).toEqual({ id: 9, ok: true })
  // Node itself starts and then finds no script, hence 'exited' and not 'failed'.
  await expect(new HelperProcess({ install: () => `${path}.gone` }).ask('hello')).rejects.toThrow('helper exited')
})

test('after a failure nobody asks for the names of controls for a while', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { path, instances } = await startPracticeHelper(command => {
    if (command === 'focused') instances.at(-1)?.destroy()
    return { el: { name: 'OK' } }
  })
  const uia = new UiAutomation(() => path)
  const ask = async () => [(await uia.elementAt({ x: 1, y: 1 }))?.el?.name, uia.unavailable, instances.length]
  await uia.focusedElement()
  // Still one instance: during the back-off the question is answered with null and starts nothing.
  expect(await ask()).toEqual([undefined, true, 1])
  vi.setSystemTime(Date.now() + 20_000)
  expect(await ask()).toEqual(['OK', false, 2])
})

test('a damaged copy of the helper is replaced, and older versions go', async () => {
  const { appDir, path } = await startPracticeHelper(() => null, 'tavrin-hands-linux-x64')
  const install = (platform: 'linux' | 'darwin') =>
    installHelper(appDir, join(appDir, 'root'), { platform, arch: 'x64' })
  const copy = install('linux')
  const others = ['tavrin-hands-linux-x64-0123456789', 'tavrin-hands-linux-x64-abc.7.tmp']
  // The copy is now 3 bytes long, and the differing size is what gets it written anew.
  for (const name of [basename(copy), ...others]) writeFileSync(join(copy, '..', name), 'cut')
  expect(readFileSync(install('linux'))).toEqual(readFileSync(path))
  // The other hash is deleted, but the .tmp file stays, as another process may be writing it.
  expect(new Set(readdirSync(join(copy, '..')))).toEqual(new Set([basename(copy), others[1]]))
  expect(() => install('darwin')).toThrow('unsupported')
})
