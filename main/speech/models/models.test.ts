/*
 * Checks how folders become models: which files are detected, how split files are joined, and how
 * the list takes in, keeps and removes models. The first two tables call `detectModelFiles` and
 * `joinModelParts` directly on temporary folders. The last two tests go through a started speech
 * service, where the scan of the folders runs in the background and is therefore polled for.
 */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { folderWith, modelFiles, startSpeech } from '../speech.fixture'
import { joinModelParts } from './join-parts'
import { detectModelFiles } from './model-files'

// Int8 files win over full ones, and `model` over other names. An encoder with a decoder means
// whisper, even in a folder called paraformer. "mytokens.txt" doesn't count, because "tokens" must
// begin the name or follow a hyphen.
test.each([
  ['Sense_Voice', 'a.int8.onnx model.onnx model.int8.onnx tokens.txt', 'sense-voice: model.int8.onnx tokens.txt'],
  ['my-paraformer', 'a.onnx model.onnx TOKENS.TXT', 'paraformer: model.onnx TOKENS.TXT'],
  ['asr', 'a.onnx a-tokens.txt', 'undefined: a.onnx a-tokens.txt'],
  [
    'paraformer',
    'decoder.onnx encoder.onnx x-encoder.int8.onnx tokens.txt',
    'whisper: x-encoder.int8.onnx decoder.onnx tokens.txt',
  ],
  ['sensevoice', 'model.onnx mytokens.txt', null],
  ['sensevoice', 'tokens.txt', null],
])('the folder %s with %s', async (name, files, expected) => {
  const root = folderWith(Object.fromEntries(files.split(' ').map(file => [`${name}/${file}`, ''])))
  const found = await detectModelFiles(join(root, name))
  // The order of the names matters: the tokens come last, and installing moves the files in this
  // order.
  expect(found && `${found.kind}: ${Object.values(found.files).join(' ')}`).toBe(expected)
})

const sha = (text: string) => createHash('sha256').update(text).digest('hex')
/**
 * The 6 bytes "abcdef", cut into "abc" and "def". The cases below change single fields of it.
 */
const split = {
  file: 'model.onnx',
  size: 6,
  parts: ['p1', 'p2'],
  sha256: sha('abcdef'),
  partSha256: [sha('abc'), sha('def')],
}

// The columns after the name: changes to the list, files added or replaced, the expected error,
// and what is left in the folder. A damaged p2 is deleted while p1 and the list stay. When the
// names are refused, nothing is touched.
test.each<[string, object, Record<string, string>, string, string]>([
  ['whole parts', {}, {}, '', 'model.onnx'],
  ['a file that is joined already', { parts: ['gone'] }, { 'model.onnx': 'abcdef' }, '', 'model.onnx p1 p2'],
  ['a missing part', { parts: ['p1', 'p3', 'p4'] }, {}, 'missing p3, p4', 'p1 p2 parts.json'],
  ['a damaged part', {}, { p2: 'dex' }, 'checksum mismatch for model.onnx (bad: p2)', 'p1 parts.json'],
  ['a part elsewhere', { parts: ['p1', '../secret'] }, {}, 'no plain file', 'p1 p2 parts.json'],
  ['a link for a part', { parts: ['p1', 'link'] }, {}, 'no plain file', 'p1 p2 parts.json'],
  ['a target elsewhere', { file: '../secret' }, {}, 'no plain file', 'p1 p2 parts.json'],
  ['a part as the target', { file: 'p1' }, {}, 'part of itself', 'p1 p2 parts.json'],
])('joining: %s', async (_, change, files, error, left) => {
  // The secret lies beside the model's folder, where "../secret" and the link lead.
  const root = folderWith({ secret: 'def' })
  const dir = folderWith(
    { p1: 'abc', p2: 'def', 'parts.json': JSON.stringify({ ...split, ...change }), ...files },
    join(root, 'm'),
  )
  // Made in every case, hence the "link" at the head of each expected listing.
  symlinkSync(join(root, 'secret'), join(dir, 'link'))
  if (error) await expect(joinModelParts(dir)).rejects.toThrow(error)
  else await joinModelParts(dir)
  expect(readdirSync(dir).join(' ')).toBe(`link ${left}`)
  if (!error) expect(readFileSync(join(dir, 'model.onnx'), 'utf8')).toBe('abcdef')
  // Must hold after the refusals as well: nothing outside the folder is replaced or deleted.
  expect(readFileSync(join(root, 'secret'), 'utf8')).toBe('def')
})

test('folders among the models are taken in at the start, those in parts once they are joined', async () => {
  const inParts = (id: string, p2: string) => ({
    [`${id}/p1`]: 'abc',
    [`${id}/p2`]: p2,
    [`${id}/tokens.txt`]: 'a 0',
    [`${id}/parts.json`]: JSON.stringify([split]),
  })
  // The damaged parts, the folder without a model and the stray file come by name before the good
  // one, and must not stop the scan.
  const models = { ...inParts('a-damaged', 'dex'), 'b-empty/readme': '', ...inParts('paraformer-zh', 'def'), stray: '' }
  const { ask, page, installed } = await startSpeech({ models })
  await expect.poll(installed).toEqual(['paraformer-zh'])
  const {
    preparing,
    models: [model],
  } = await ask.sttState()
  // The size is 6 bytes of the joined model and 3 of the tokens. The name comes from the
  // catalogue, which knows this id.
  expect(model).toMatchObject({ name: 'Paraformer 中文', kind: 'paraformer', size: 9, source: 'catalog' })
  expect(preparing).toEqual([])
  // During the joining the page hears of the model as preparing, and not yet as one that can be
  // used.
  expect(page.heardOn('stt:changed')).toContainEqual([
    expect.objectContaining({ preparing: ['paraformer-zh'], models: [] }),
  ])
})

test('an imported model is tried until its kind is known, outlives a restart, and leaves its files when removed', async () => {
  // Both folders hold files that run as paraformer. The name "asr" leaves the kind open, while
  // "sensevoice" settles on the wrong one.
  const own = folderWith({ ...modelFiles('asr', 'paraformer'), ...modelFiles('sensevoice', 'paraformer') })
  const first = await startSpeech({ models: modelFiles('sense-voice') })
  await expect.poll(first.installed).toEqual(['sense-voice'])
  // One answer for each import below, in this order. The last import finds none left.
  first.platform.dialogs.answers.push([own], [join(own, 'sensevoice')], [join(own, 'asr')], [join(own, 'asr')])
  await expect(first.ask.sttImport()).rejects.toThrow('这个文件夹里没找到模型')
  // The folder's name gives the kind, so no other is tried after the failure.
  await expect(first.ask.sttImport()).rejects.toThrow('这个模型用不了：离线识别失败：no lang_auto')
  // Here sense-voice is tried first and fails, and then paraformer works.
  const model = await first.ask.sttImport()
  expect(model).toMatchObject({ name: 'asr', kind: 'paraformer', source: 'import' })
  // The id is derived from the path, so the same folder replaces its entry instead of adding a
  // second one.
  await first.ask.sttImport()
  expect(await first.ask.sttImport()).toBeNull()

  // Someone has edited the list: a folder of the user's is called ours.
  const file = join(first.dataDir, 'stt/models.json')
  const listed = JSON.parse(readFileSync(file, 'utf8'))
  // "half" lacks fields and is kept aside unread. "foreign" is complete, but its folder isn't
  // directly among the models, so it is dropped when the list is loaded.
  writeFileSync(file, JSON.stringify([...listed, null, { id: 'half' }, { ...model, id: 'foreign', source: 'catalog' }]))
  const { ask, installed, modelsDir } = await startSpeech({ dataDir: first.dataDir })
  expect(await installed()).toEqual(['sense-voice', model?.id])
  // Removing "foreign" finds no such model and deletes nothing. The imported model loses only its
  // entry, and "sense-voice" its folder too.
  for (const id of ['foreign', model?.id ?? '', 'sense-voice']) await ask.sttRemove(id)
  expect(await installed()).toEqual([])
  expect(readdirSync(modelsDir)).toEqual([])
  expect(existsSync(join(own, 'asr/model.onnx'))).toBe(true)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual([{ id: 'half' }]) // perhaps of a later version
})
