/*
 * Checks what a model gets in place of stored files: pictures shrunk, encoded again or cut in
 * pieces, other files as base64, and notes for those that are gone. The files lie in an
 * `AttachmentStore` in a temporary folder. Most pictures are mere text such as `png 4000x3000`,
 * which the fake codec takes for format and size, with spaces behind it for weight. The last test
 * alone needs the real codec, because it is about broken data.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { FakePictures } from '../../../desktop/fake/pictures'
import { pictures as realPictures } from '../../../desktop/system/pictures'
import { attachmentUrl } from '../../../shared/chat/conversation'
import type { ContentPart } from '../../../shared/models/provider-messages'
import { AttachmentStore } from '../../shell'
import { bytesToPicturePart, expandAttachmentParts, longPictureParts } from './attachments'

const dir = mkdtempSync(join(tmpdir(), 'attachments-'))
afterAll(() => rmSync(dir, { recursive: true }))
const attachments = new AttachmentStore(dir)
const pictures = new FakePictures()
/**
 * Without transparency a picture may become a JPEG when it is encoded again; the other codec keeps
 * PNG.
 */
const solid = Object.assign(new FakePictures(), { areOpaque: true })

const expandWith = async (codec: FakePictures, ...content: ContentPart[]) => {
  const [message] = await expandAttachmentParts([{ role: 'user', content }], {
    attachments,
    platform: { pictures: codec },
  })
  return message?.content
}
const expand = (...content: ContentPart[]) => expandWith(pictures, ...content)
/**
 * In latin1 each character up to `\xff` is one byte, so a file signature can be written as a
 * string.
 */
const stored = async (name: string, content: string) =>
  attachmentUrl(await attachments.saveAttachment(name, Buffer.from(content, 'latin1')))
/**
 * Also builds expected parts: `toEqual` overlooks a `_thumb` that is undefined.
 */
const image = (url: string, _thumb?: number): ContentPart => ({ type: 'image_url', image_url: { url }, _thumb })
const data = (mime: string, content: string) =>
  `data:${mime};base64,${Buffer.from(content, 'latin1').toString('base64')}`

// A side of 1568 is passed as `_thumb`; undefined stands for the user's own picture, which may
// have 2048. The spaces lift a file over a limit: 5e5 bytes are more than 400 KiB, 4e6 more than
// 3.75 MiB. The picture of 768x15360 is over three times as high as wide, so its limit is 7680 and
// it is halved to 384x7680. `BM` has no known type and gets the PNG label.
test.each([
  ['shrinks a large one', 'a.png', 'png 4000x3000', 1568, pictures, data('image/png', 'png 1568x1176')],
  [
    'without transparency as a photo',
    'a.png',
    `png 30x40${' '.repeat(5e5)}`,
    1568,
    solid,
    data('image/jpeg', 'jpeg 30x40'),
  ],
  [
    'encodes a heavy one again',
    'a.jpg',
    `jpeg 12x9${' '.repeat(5e5)}`,
    1568,
    pictures,
    data('image/jpeg', 'jpeg 12x9'),
  ],
  ['leaves a small one', 'a.jpg', 'jpeg 12x9', 1568, pictures, data('image/jpeg', 'jpeg 12x9')],
  ['leaves what it does not know', 'a.bmp', 'BM', 1568, pictures, data('image/png', 'BM')],
  [
    'sends the user’s own no larger than models look at',
    'a.png',
    'png 4096x3072',
    undefined,
    pictures,
    data('image/png', 'png 2048x1536'),
  ],
  [
    'encodes the user’s own again when it is too heavy for a service',
    'a.png',
    `png 2048x1536${' '.repeat(4e6)}`,
    undefined,
    solid,
    data('image/jpeg', 'jpeg 2048x1536'),
  ],
  [
    'makes one smaller that is too long for a service',
    'a.png',
    'png 768x15360',
    undefined,
    pictures,
    data('image/png', 'png 384x7680'),
  ],
  [
    'goes by the bytes, not the name',
    'a.png',
    '\xff\xd8\xff\xe0\0\x10JFIF\0\x01',
    undefined,
    pictures,
    data('image/jpeg', '\xff\xd8\xff\xe0\0\x10JFIF\0\x01'),
  ],
])('a picture for the model: %s', async (_, name, content, side, codec, url) => {
  expect(await expandWith(codec, image(await stored(name, content), side))).toEqual([
    { type: 'image_url', image_url: { url } },
  ])
})

test('among many pictures none is larger than a model looks at, unless it changes them', async () => {
  const large = image(await stored('a.png', 'png 4096x2048'))
  // Eleven pictures, one more than `fewPictures`, bring the limit down from 2048 to 1568. The ten
  // with a bare `data:` address are counted but passed on as they are.
  const content = [large, ...Array.from({ length: 10 }, () => image('data:'))]
  const sources = { attachments, platform: { pictures } }
  const sent = async (isMedia: boolean) =>
    (await expandAttachmentParts([{ role: 'user', content }], sources, isMedia))[0]?.content?.[0]
  expect(await sent(false)).toEqual(image(data('image/png', 'png 1568x784')))
  // For a model that makes media the limit is 7680, so 4096 fits and the file stays untouched.
  expect(await sent(true)).toEqual(image(data('image/png', 'png 4096x2048')))
})

test('a long picture comes in pieces that overlap, but whole to a model that changes it', async () => {
  const long = { ...image(await stored('a.png', 'png 9x4500')), _pieces: 3 }
  // Each third is 1500 high. The second piece runs from 1500 - 60 = 1440 to 3000, which makes
  // 1560; the first can't begin above 0 and has no overlap.
  const pieces = [1500, 1560, 1560].map(height => image(data('image/jpeg', `jpeg 9x${height}`)))
  const note = expect.objectContaining({ text: '[一张长图，从上到下分成 3 段：]' })
  expect(await expand(long)).toEqual([note, ...pieces])
  expect(await longPictureParts(Buffer.from('png 9x4500'), pictures)).toEqual([note, ...pieces]) // out of a folder
  // 2500 is less than three times 900, so this one is not high enough to be cut.
  expect(await longPictureParts(Buffer.from('png 900x2500'), pictures)).toBeNull()
  const sources = { attachments, platform: { pictures } }
  const [whole] = await expandAttachmentParts([{ role: 'user', content: [long] }], sources, true)
  expect(whole?.content).toEqual([image(data('image/png', 'png 9x4500'))])
})

test('other files come as their service wants them, and the model is told which are gone', async () => {
  const sound = { type: 'input_audio', input_audio: { data: await stored('a.mp3', 'la'), format: '' } } as const
  // The empty format is filled in from the file's extension, and `_file` keeps the stored address
  // beside the data.
  expect(await expand({ ...sound, _name: 'song.mp3' })).toEqual([
    {
      type: 'input_audio',
      input_audio: { data: 'bGE=', format: 'mp3' },
      _name: 'song.mp3',
      _file: sound.input_audio.data,
    },
  ])
  const video = { type: 'video_url', video_url: { url: await stored('a.mov', 'x') } } as const
  expect(await expand(video)).toMatchObject([{ type: 'video_url', video_url: { url: data('video/quicktime', 'x') } }])
  // A part marked `_ref` is left out without a note.
  expect(await expand({ ...video, _ref: true })).toEqual([])
  const gone = [expect.objectContaining({ text: '[用户附的这个文件已经不在了，看不到内容]' })]
  expect(await expand(image(attachmentUrl('gone.png')))).toEqual(gone)
  // An address that leads out of the store is answered like a missing file.
  expect(await expand(image(attachmentUrl('../settings.json')))).toEqual(gone)
  const made = { ...image(attachmentUrl('gone.png')), _tavrin: true as const }
  // Two lost pictures of our own in a row leave one note, as a video's frames would otherwise
  // repeat it.
  expect(await expand(made, made)).toMatchObject([{ text: '(gone: the file was deleted)' }])
  expect(await expand(image('https://example.com/a.png'))).toEqual([image('https://example.com/a.png')])
})

test('a picture file that breaks off is shown to no model: services refuse the whole request for it', async () => {
  const pixels = realPictures.fromPixels(
    new Uint8Array(40_000).map((_, i) => i * i),
    { width: 100, height: 100 },
  )
  for (const whole of [await pixels.png(), await pixels.jpeg(90)]) {
    expect(await bytesToPicturePart(whole, realPictures)).toMatchObject({ type: 'image_url' })
    // Half a file still begins like a picture, so its first bytes would let it pass. It is refused
    // because decoding it gives an empty picture.
    expect(await bytesToPicturePart(whole.subarray(0, whole.length / 2), realPictures)).toBeNull()
  }
})
