/*
 * Runs MediaSources on real files in a temporary folder, with a fake platform for dialogs, network
 * and trash. Each test opens stores under `data`, saves attachments there and passes their paths
 * or addresses to read, saveAs or open. Dialog answers are set up before the call that asks for
 * them; what the fake recorded is checked afterwards.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FileBytes } from '../../../desktop'
import { FakePlatform } from '../../../desktop/fake'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { openStores } from '../data/stores'
import { MediaSources } from './media-source'

test('pages read and save stored files, allowed folders, data and the web, and nothing else', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'media-'))
  const platform = new FakePlatform()
  const { settings, attachments } = openStores(join(dir, 'data'))
  // Only `data` is allowed, not its parent, so `outside.txt` lies next to an allowed folder
  // without being in one.
  settings.replace({ ...settings.current, workspace: { ...settings.current.workspace, folders: [join(dir, 'data')] } })
  const media = new MediaSources({ platform, settings, attachments, mainWindow: () => null })
  const stored = await attachments.saveAttachment('a.png', Buffer.from('png'))
  const path = join(dir, 'data/attachments', stored)
  writeFileSync(join(dir, 'outside.txt'), 'secret')
  platform.net.fetch = async address =>
    new Response(address.includes('gif') ? 'GIF89a and more' : 'web', {
      headers: { 'content-type': 'image/jpeg; q=1' },
    })

  // Source, content, and the extension that the suggested name must end in. `web` and `<svg>` are
  // shorter than the 12 bytes that sniffing needs, so the declared type decides. The GIF text is
  // long enough, and its bytes win over the `image/jpeg` header.
  const cases = [
    [`zivel-file://att/${stored}?r=1`, 'png', 'png'],
    [path, 'png', 'png'],
    ['data:image/jpeg;base64,QUI=', 'AB', 'jpg'],
    ['data:text/plain;charset=utf-8,%E4%BD%A0', '你', 'plain'],
    ['data:image/svg+xml,%3Csvg%3E', '<svg>', 'svg'],
    ['https://site.example/picture.php?id=1', 'web', 'jpg'],
    ['https://site.example/gif.php', 'GIF89a and more', 'gif'],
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
  // The second path begins with the allowed folder's text but climbs out of it, so a comparison of
  // prefixes alone would let it through.
  for (const source of [
    `${dir}/outside.txt`,
    `${dir}/data/../outside.txt`,
    'file:///etc/hosts',
    'zivel-file://att/..',
  ]) {
    expect([await media.read(source), await media.open(source)]).toEqual([null, false])
  }
  // The address still leads to a path once the file is gone, so open throws here instead of
  // answering false as for the refused sources.
  rmSync(path)
  await expect(media.open(`zivel-file://att/${stored}`)).rejects.toThrow('文件已不在了')
  rmSync(dir, { recursive: true })
})

test('what a saved file replaces stays until the new one is whole, and others may read that', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'media-'))
  const platform = new FakePlatform()
  const { settings, attachments } = openStores(join(dir, 'data'))
  const media = new MediaSources({ platform, settings, attachments, mainWindow: () => null })
  const stored = await attachments.saveAttachment('film.mp4', Buffer.from('new film'))
  const source = join(dir, 'data/attachments', stored)
  mkdirSync(join(dir, 'stick'))
  const film = join(dir, 'stick/film.mp4')
  writeFileSync(film, 'old film')
  const usual = statSync(film).mode

  platform.dialogs.answers.push(film)
  await media.saveAs(`zivel-file://att/${stored}`)
  expect([readFileSync(film, 'utf8'), statSync(film).mode]).toEqual(['new film', usual])

  // saveAs finds the source before it asks for a place, and reads it only after the answer.
  // Swapping the file for a folder inside the dialog therefore passes the first check and fails
  // during the save.
  platform.dialogs.save = async () => {
    rmSync(source)
    mkdirSync(source) // can be opened, but not read
    return film
  }
  await expect(media.saveAs(`zivel-file://att/${stored}`)).rejects.toThrow()
  expect(readdirSync(join(dir, 'stick'))).toEqual(['film.mp4'])
  expect(readFileSync(film, 'utf8')).toBe('new film')
  rmSync(dir, { recursive: true })
})

test('what the user has changed in another program goes to the trash under its own name, all else for good', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'media-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  const platform = new FakePlatform()
  const open = () => openStores(join(dir, 'data'))
  const { settings, attachments } = open()
  const media = new MediaSources({ platform, settings, attachments, mainWindow: () => null })
  const files = await Promise.all(
    ['a.pptx', 'b.png', 'c.png'].map(name => attachments.saveAttachment(name, Buffer.from('old'))),
  )
  const [deck = '', seen = '', unopened = ''] = files
  const pathOf = (stored: string) => join(dir, 'data/attachments', stored)
  await media.open(attachmentUrl(deck), 'Plan/2027')
  await media.open(attachmentUrl(seen))
  // The change falls between two opens. The second must not take the new content as the starting
  // point, or the user's words would look untouched and be deleted for good.
  writeFileSync(pathOf(deck), 'with my own words')
  await media.open(attachmentUrl(deck), 'Plan/2027')
  // Changed too, but never opened through MediaSources, so it must not count as the user's work.
  writeFileSync(pathOf(unopened), 'subtitles that were made anew')

  const later = open().attachments // the user may delete the chat days later
  later.openTrash(path => platform.shell.trash(path))
  for (const file of files) later.deleteAttachment(file)
  expect(readdirSync(join(dir, 'data/attachments'))).toEqual([])
  const [trashed = '', ...others] = platform.shell.trashed
  expect([basename(trashed), readFileSync(trashed, 'utf8'), others]).toEqual([
    'Plan 2027.pptx',
    'with my own words',
    [],
  ])
})
