import { renameSync } from 'node:fs'
import { expect, test } from 'vitest'
import { Workspace } from '../workspace.fixture'
import { runCommand } from './run-command'

test('a command whose folder went while the user was asked does not run, and says why', async () => {
  const space = new Workspace({ 'site/a.txt': '' })
  const site = space.path('site')
  space.answer = () => {
    renameSync(site, `${site}-renamed`)
    return true
  }
  const shell = () => Promise.reject(new Error('it ran'))
  const result = await runCommand({ command: 'npm test', cwd: 'site' }, { ...space.context, commands: true, shell })
  expect(result).toMatchObject({ ok: false, text: `Error: 不是文件夹：${site}` })
})
