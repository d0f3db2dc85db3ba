import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FileBytes } from '../../../desktop'
import { FakePlatform } from '../../../desktop/fake'
import { openStores } from '../data/stores'
import { MediaSources } from './media-source'

test('pages read and save stored files, allowed folders, data and the web, and nothing else', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'media-'))
  const platform = new FakePlatform()
  const { settings, attachments } = openStores(join(dir, 'data'))
  settings.replace({ ...settings.current, workspace: { ...settings.current.workspace, folders: [join(dir, 'data')] } })
  const media = new MediaSources({ platform, settings, attachments, mainWindow: () => null })
  const stored = await attachments.saveAttachment('a.png', Buffer.from('png'))
  const path = join(dir, 'data/attachments', stored)
  writeFileSync(join(dir, 'outside.txt'), 'secret')
  platform.net.fetch = async () => new Response('web', { headers: { 'content-type': 'image/jpeg; q=1' } })

  const cases = [
    [`zivel-file://att/${stored}?r=1`, 'png', 'png'],
    [path, 'png', 'png'],
    ['data:image/jpeg;base64,QUI=', 'AB', 'jpg'],
    ['data:text/plain;charset=utf-8,%E4%BD%A0', '你', 'plain'],
    ['https://site.example/picture?id=1', 'web', 'jpg'],
  ] as const
  for (const [source, content, extension] of cases) {
    const read = await media.read(source)
    const bytes = read instanceof FileBytes ? readFileSync(read.path) : Buffer.from(read ?? [])
    expect([source, bytes.toString()]).toEqual([source, content])
    platform.dialogs.answers.push(join(dir, 'saved'))
    expect(await media.saveAs(source)).toBe(true)
    expect(readFileSync(join(dir, 'saved'), 'utf8')).toBe(content)
    expect(platform.dialogs.asked.at(-1)).toMatchObject({ path: expect.stringMatching(`-\\d{6}\\.${extension}$`) })
  }
  for (const source of [
    `${dir}/outside.txt`,
    `${dir}/data/../outside.txt`,
    'file:///etc/hosts',
    'zivel-file://att/..',
  ]) {
    expect([await media.read(source), await media.open(source)]).toEqual([null, false])
  }
  rmSync(path)
  await expect(media.open(`zivel-file://att/${stored}`)).rejects.toThrow('文件已不在了')
  rmSync(dir, { recursive: true })
})
