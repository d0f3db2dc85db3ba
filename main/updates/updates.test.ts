/*
 * Plays the update feature through from manifest to install, against a local release site, a
 * temporary data directory and a fake platform. `published` makes one site and one directory for a
 * test, and its `start` builds a new platform and settings store over them, which is how a restart
 * is played. So what one run knows of an earlier one comes from the files it left. Tests change
 * the site's entries or those files between runs, then look at the state the page gets, at the
 * files, and at the programs that were started.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { FakePlatform } from '../../desktop/fake'
import type { UpdateState } from '../../shared/updates'
import { checksumOf, practiceRelease, startReleaseSite } from '../../tests/services/releases'
import { SettingsStore } from '../shell'
import { setup } from '.'
import { type UpdateConfig, updateConfig } from './config'
import { compareVersions } from './versions'

/** Version 2.0 is published. Each `start` is a new run of the program on the same data. */
async function published() {
  const release = practiceRelease('v2.0')
  const site = await startReleaseSite(release)
  const dataDir = mkdtempSync(join(tmpdir(), 'updates-'))
  // Registered before any run begins, so the server stops and the directory goes even when an
  // assertion fails halfway.
  onTestFinished(() => {
    site.stop()
    rmSync(dataDir, { recursive: true, force: true })
  })
  // Without a name this is the folder itself, for listing all that is left in it.
  const path = (name = '') => join(dataDir, 'updates', name)
  // The delay is so long that no run checks by itself within a test. Those that need such a check
  // pass `firstCheckMs: 1`.
  const env = { TAVRIN_UPDATE_URL: site.at('latest.json'), TAVRIN_UPDATE_KEY: 'win32-x64', TAVRIN_UPDATE_DELAY: '1e9' }

  async function start(config: Partial<UpdateConfig> = {}, version = '1.0') {
    const platform = new FakePlatform()
    const settings = new SettingsStore(dataDir)
    const page = await platform.page()
    const run = { quits: [] as string[], idle: () => {} }
    const onIdle = (listener: () => void) => (run.idle = listener)
    // `config` is spread last, so a test's values win over the environment and the archive's path.
    setup(
      { platform, dataDir, version, settings, onIdle, quit: reason => void run.quits.push(reason) },
      { ...updateConfig(env), archive: '/program/app.bin', ...config },
    )
    await expect.poll(() => page.heardOn('update:changed')).not.toEqual([])
    // Extends `run` itself, not a copy: `onIdle` writes its listener to that object, so `idle()`
    // calls whichever was registered last.
    return Object.assign(run, {
      ...{ platform, page, started: platform.app.started },
      state: () => page.invoke('update:state') as Promise<UpdateState>,
      check: () => page.invoke('update:check') as Promise<UpdateState>,
      setAuto: (auto: boolean) => settings.replace({ ...settings.current, update: { auto } }),
      async quit() {
        platform.app.quit()
        // Waits for the exit code, since programs may be started after `quit()` has returned;
        // `started` is read only after that.
        await expect.poll(() => platform.app.exited).toBe(0)
      },
    })
  }
  /** Publishes the manifest again, with changes to its archive. */
  const changeApp = (changes: object, more: object = {}) => {
    // Starts from the release's own manifest each time, so changes from two calls don't add up,
    // and `release` stays as it was.
    const { files } = release.manifest
    const app = { ...files['win32-x64-app'], ...changes }
    site.entries['latest.json'] = JSON.stringify({
      ...release.manifest,
      files: { ...files, 'win32-x64-app': app, ...more },
    })
  }
  return { ...site, release, path, start, changeApp }
}

// Each pair is compared both ways round. For equal versions the negated result is -0, which
// `toEqual` tells apart from 0, hence the `|| 0`.
test.each([
  ['v1.7.0', '1.6.27', 1],
  ['1.6', '1.6.0', 0],
  ['1.7.0-beta', '1.7.0', -1],
  ['1.7.0-beta10', '1.7.0-beta9', 1],
])('%s against %s', (a, b, order) =>
  expect([compareVersions(a, b), -compareVersions(b, a) || 0]).toEqual([order, order]),
)

test('a download that is cut off goes on in the next run, waits over a restart, and goes in from the tray', async () => {
  const { entries, asked, release, path, start } = await published()
  // Writes 1000 bytes and never ends the response, so the download stands still at a known count
  // until the test stops it.
  entries['app.gz'] = response => response.write(release.packed.subarray(0, 1000))
  const first = await start({ firstCheckMs: 1 })
  await expect.poll(first.state).toMatchObject({ phase: 'downloading', version: '2.0', received: 1000 })
  expect(await first.page.invoke('update:install')).toEqual({ ok: false, error: '新版本还没准备好' })
  // Switching automatic updates off cancels the download, but the 1000 bytes have to stay on disk
  // for the next run.
  first.setAuto(false)
  await expect.poll(first.state).toMatchObject({ phase: 'error', error: '已取消' })

  entries['app.gz'] = release.packed
  const second = await start()
  expect(await second.check()).toMatchObject({ phase: 'ready' })
  // The range shows that only the rest was asked for, and the comparison that both pieces were
  // joined into the right file.
  expect([asked.at(-1), readFileSync(path('app-2.0.bin'))]).toEqual(['app.gz bytes=1000-', release.app])
  await second.quit()
  expect(second.started).toEqual([]) // automatic updates are off

  const third = await start()
  third.setAuto(true)
  third.idle()
  await expect.poll(() => third.quits).toEqual(['update'])
  // The `quit` handed to `setup` only records its reason, so the test has to end the run itself
  // before anything is started.
  await third.quit()
  expect(third.started.map(({ args }) => args.at(-1))).toEqual([`--tavrin-apply=${path('apply.json')}`])
  expect(JSON.parse(readFileSync(path('apply.json'), 'utf8'))).toMatchObject({ relaunch: true, hidden: true })

  // Nothing was really replaced. Starting as 2.0 on the same data plays the program after the
  // swap, which must report it and clear the folder down to one file.
  const updated = await start({}, '2.0')
  expect((await updated.state()).updated).toEqual({ from: '1.0', notes: release.manifest.notes })
  expect(readdirSync(path())).toEqual(['last.json'])
})

type Site = Awaited<ReturnType<typeof published>>
/**
 * An entry is a status, a body, or a function that writes the response itself.
 */
const manifest = (entry: Site['entries'][string]) => (site: Site) => (site.entries['latest.json'] = entry)
const failed = (error: string) => ({ phase: 'error', error: expect.stringContaining(error) })
/**
 * Fifty million zero bytes pack into some 50 kB, so the harm shows only while unpacking.
 */
const endless = gzipSync(Buffer.alloc(50_000_000))

// The rows go from what the site answers, over what the manifest claims, to how the program is set
// up. Not all are failures: without a release the program counts as up to date, and the last two
// still offer the version but fetch nothing.
test.each<[string, (site: Site) => unknown, object, Partial<UpdateConfig>?]>([
  ['no release yet', manifest(404), { phase: 'latest' }],
  ['a broken site', manifest(502), failed('HTTP 502')],
  ['a login page', manifest('<html>'), failed('版本信息不完整')],
  ['a version that is a path', manifest('{"version":"99.0/../../x"}'), failed('版本信息不完整')],
  ['a name that is a path', site => site.changeApp({ name: '..\\x' }), failed('版本信息不完整')],
  ['a name of our own', site => site.changeApp({ name: 'Blocked.json' }), failed('版本信息不完整')],
  ['too large a size', site => site.changeApp({ size: 999_999 }), failed('下载不完整')],
  ['too small a size', site => site.changeApp({ size: 10 }), failed('bytes')],
  ['another hash', site => site.changeApp({ sha256: '00' }), failed('校验没通过')],
  [
    'an archive that unpacks without end',
    site => {
      // The manifest gets the checksum of this very archive, so that the download agrees with its
      // entry.
      site.changeApp(checksumOf(endless))
      site.entries['app.gz'] = endless
    },
    failed('校验没通过'),
  ],
  ['plain http', () => {}, failed('https'), { testMode: false }],
  ['no address', () => {}, failed('还没有设置更新的地址'), { sources: [] }],
  ['another system', () => {}, { phase: 'available', manual: true }, { key: 'darwin-arm64' }],
  ['a copy that runs from source', () => {}, { phase: 'available', fromSource: true }, { armed: false }],
])('with %s nothing is left to install', async (_, arrange, outcome, config) => {
  const site = await published()
  arrange(site)
  const run = await site.start(config)
  expect(await run.check()).toMatchObject(outcome)
  // Quitting is when a ready update would go in, so the run has to end before the check that
  // nothing was started.
  await run.quit()
  expect([run.started, existsSync(site.path('pending.json')), existsSync(site.path('app-2.0.bin'))]).toEqual([
    [],
    false,
    false,
  ])
})

test('a redirect can’t lead from https to http', async () => {
  const run = await (await published()).start({ testMode: false, sources: ['https://releases.example/latest.json'] })
  const asked: string[] = []
  run.platform.net.fetch = async url => {
    asked.push(new URL(url).host)
    return Response.redirect(asked.length < 2 ? 'https://files.example/' : 'http://evil.example/')
  }
  expect(await run.check()).toMatchObject(failed('http://evil.example'))
  // Two hosts and not three: the plain address is refused before a request goes out to it.
  expect(asked).toEqual(['releases.example', 'files.example'])
})

test('the repository counts where our own service lags, but is not waited for long', async () => {
  const { entries, at, start } = await published()
  entries['own.json'] = '{"version":"1.5"}'
  // The mirror has 1.5, and the release with 2.0 is only in the second source, so neither the
  // first answer nor a source that fails may settle the check.
  const config = { mirror: at('own.json'), key: 'linux-x64', sources: [at('gone.json'), at('latest.json')] }
  expect(await (await start(config)).check()).toMatchObject({ version: '2.0' })
  // From here on this source never answers, and after the grace of 10 ms the mirror's 1.5 has to
  // do.
  entries['latest.json'] = () => {}
  await expect.poll((await start({ ...config, graceMs: 10, firstCheckMs: 1 })).state).toMatchObject({ version: '1.5' })
})

test('a check that began by itself shows that it runs when the user asks for one', async () => {
  const { entries, start } = await published()
  entries['latest.json'] = () => {}
  const run = await start({ firstCheckMs: 1 })
  await expect.poll(run.state).toMatchObject({ phase: 'checking' })
  // Not awaited, because the site never answers and the test could hang here.
  void run.check()
  await expect.poll(() => run.page.heardOn('update:changed').at(-1)).toMatchObject([{ phase: 'checking' }])
})

test('an archive that twice did not go in gives way to the installer, which runs only as it was checked', async () => {
  const { path, start } = await published()
  await (await start()).check()
  const shutDown = await start()
  // While the system shuts down nothing may be started, although the archive is ready.
  shutDown.platform.app.emit('systemEnding')
  await shutDown.quit()
  expect(shutDown.started).toEqual([])
  // Both quits try to put the archive in. As the next run is still 1.0, each counts as an attempt
  // that failed.
  await (await start()).quit()
  await (await start()).quit()

  const run = await start({ firstCheckMs: 1 })
  await expect.poll(run.state).toMatchObject({ phase: 'ready' })
  run.idle()
  // Other bytes of the same size, so that only a look at the content can tell the difference.
  writeFileSync(path('Setup.exe'), Buffer.alloc(statSync(path('Setup.exe')).size))
  expect(await run.page.invoke('update:install')).toEqual({ ok: false })
  expect([await run.state(), run.started]).toMatchObject([failed('找不到下载好的新版本'), []])

  const next = await start({ firstCheckMs: 1 })
  await expect.poll(next.state).toMatchObject({ phase: 'ready' })
  expect(await next.page.invoke('update:install')).toEqual({ ok: true })
  expect(next.started).toMatchObject([{ path: path('Setup.exe'), args: ['/S', '--relaunch'] }])
})

test('a version that was taken back is never offered again', async () => {
  const { path, asked, start } = await published()
  await (await start()).check()
  // Stands for the report of a swap that was undone. The second start below shows that the refusal
  // outlasts the run that read it.
  writeFileSync(path('apply-report.json'), '{"result":"rolledback","version":"2.0"}')
  expect(await (await start()).state()).toMatchObject(failed('已自动退回 1.0'))
  expect(await (await start()).check()).toMatchObject(failed('已自动退回 1.0'))
  expect(asked.filter(name => name === 'app.gz')).toHaveLength(1)
})
