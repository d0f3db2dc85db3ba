import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, existsSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { practiceRelease, startReleaseSite } from './services/releases'

const project = join(import.meta.dirname, '..')

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-'))
  onTestFinished(() => removeFolder(folder))
  return folder
}

test('from the check on the About page to the swapped archive', async () => {
  const root = newFolder()
  const release = practiceRelease('99.0')
  const site = await startReleaseSite(release)
  onTestFinished(site.stop)
  const dryRun = join(root, 'dry-run.json')
  const program = await startProgram({
    root,
    settings: { onboarded: true, introSeen: true, language: 'en' },
    env: {
      TAVRIN_UPDATE_URL: site.at('latest.json'),
      TAVRIN_UPDATE_KEY: 'win32-x64',
      TAVRIN_UPDATE_DRYRUN: dryRun,
      TAVRIN_UPDATE_DELAY: '1e9',
    },
  })
  onTestFinished(() => program.stop())
  const { page } = program
  await page.locator('textarea').first().press('Control+,')
  await page.getByText('About', { exact: true }).click()
  await page.getByRole('button', { name: 'Check for updates' }).click()
  await page.locator('.update-notes', { hasText: 'A duck that waves.' }).waitFor()
  const ended = once(program.process, 'exit')
  await page.locator('.about').getByRole('button', { name: 'Restart to update' }).click()
  await ended

  // What it would have started, with a plain file as the program's archive. This version's own code is what loads.
  const { exe, args, job } = JSON.parse(readFileSync(dryRun, 'utf8'))
  const asar = join(root, 'app.bin')
  writeFileSync(asar, 'old')
  writeFileSync(args.at(-1).split('=')[1], JSON.stringify({ ...job, asar, relaunch: false }))
  spawnSync(exe, args, { env: { ...process.env, TAVRIN_USER_DATA: root } })
  expect(program.log()).toMatch(/update: ready 99.0.*then reopening.*selftest: v.* loads.*apply: applied 99.0/s)
  expect(readFileSync(asar).equals(release.app)).toBe(true)
})

test('a version fails its self-test also when only code that loads late is broken', async () => {
  const copy = newFolder()
  await cp(join(project, 'dist/main'), join(copy, 'main'), { recursive: true })
  symlinkSync(join(project, 'node_modules'), join(copy, 'node_modules'))
  writeFileSync(join(copy, 'package.json'), '{"type":"module"}')
  const leavesMark = (mark: string) => {
    const env = { ...process.env, TAVRIN_USER_DATA: copy }
    spawnSync(process.execPath, ['main/start.js', `--tavrin-selftest="${mark}"`], { cwd: copy, env })
    return existsSync(join(copy, mark))
  }
  expect(leavesMark('whole')).toBe(true)
  const late = readdirSync(join(copy, 'main/assets')).find(name => name.startsWith('apply-'))
  appendFileSync(join(copy, `main/assets/${late}`), '\nthrow new Error("broken")')
  expect(leavesMark('broken')).toBe(false)
})
