/*
 * Runs processFile against a fake bridge and checks both the attachment it returns and the bytes
 * it hands over for storing. The picture tests replace the browser's decoder and canvas with
 * stubs. Their files are tiny, which keeps the shrinking on the page, where those stubs apply, and
 * not in a worker.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeBridge } from '../../tests/fake-bridge'
import { processFile } from './process-file'
import { getStoreState } from './renderer-store'

// In the first row CRLF becomes LF, which leaves six line breaks in a row, and a run of four or
// more shrinks to three. The 150,001 characters of long.md are fewer than the 180,000 asked of the
// reader, so the clipping afterwards drops the last one and sets truncated.
test.each<[string, BlobPart, string, object]>([
  ['code.ts', 'let a\r\n\n\n\n\n\nlet b', 'video/mp2t', { kind: 'file', text: 'let a\n\n\nlet b', truncated: false }],
  ['constructor', 'Plain', '', { text: 'Plain' }],
  ['old.txt', new Uint8Array([0xc4, 0xe3, 0xba, 0xc3]), 'text/plain', { text: '你好' }],
  ['wide.txt', new Uint8Array([0xff, 0xfe, 0x60, 0x4f]), 'text/plain', { text: '你' }],
  ['long.md', 'x'.repeat(150_001), '', { text: 'x'.repeat(150_000), truncated: true }],
  ['clip.mp4', 'moving', 'video/mp4', { kind: 'video' }],
  ['logo.svg', '<svg/>', 'image/svg+xml', { kind: 'file', text: '<svg/>' }],
  [
    'notes.ipynb',
    '{"cells":[{"source":["# A"]},{"cell_type":"code","source":"1"}]}',
    '',
    { text: '# A\n\n```python\n1\n```' },
  ],
])('%s attaches as what it is', async (name, content, type, expected) => {
  fakeBridge({ saveAttachment: () => 'stored' })
  const attachment = await processFile(new File([content], name, { type }))
  expect(attachment).toMatchObject({ name, file: 'stored', ...expected })
  // toMatchObject ignores extra properties, so a text read from the video by mistake would show
  // only here.
  expect('text' in attachment).toBe('text' in expected)
})

test('a picture of a newer format under an old name is written anew, and a photo that lies on its side', async () => {
  // At 40 by 30 the scale is 1, so only the first bytes of a file can cause a redraw.
  vi.stubGlobal('createImageBitmap', async () => ({ width: 40, height: 30, close: () => {} }))
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({ drawImage: () => {} })
      convertToBlob = async ({ type }: { type: string }) => new Blob(['drawn'], { type })
    },
  )
  const main = fakeBridge()
  const sideways = '\xff\xd8\xff\xe1\0\x20Exif\0\0MM\0\x2a\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0'
  for (const start of ['\xff\xd8\xff\xe0', '\0\0\0\x1cftypavif', sideways]) {
    await processFile(new File([Buffer.from(start, 'latin1')], 'a.jpg', { type: 'image/jpeg' }))
  }
  const stored = main.callsOf('saveAttachment').map(([, bytes]) => Buffer.from(bytes as Uint8Array).toString('latin1'))
  // An upright JPEG keeps its own bytes; the other two hold what the fake canvas gave.
  expect(stored).toEqual(['\xff\xd8\xff\xe0', 'drawn', 'drawn'])
})

test('a long screenshot stays so large that it can be read, in pieces', async () => {
  const drawn: string[] = []
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      constructor(width: number, height: number) {
        drawn.push(`${width}x${height}`)
      }
      getContext = () => ({ drawImage: () => {} })
      convertToBlob = async () => new Blob(['drawn'])
    },
  )
  fakeBridge({ saveAttachment: () => 'stored' })
  const pagesOf = async (width: number, height: number) => {
    vi.stubGlobal('createImageBitmap', async () => ({ width, height, close: () => {} }))
    return (await processFile(new File(['\x89PNG'], 'a.png', { type: 'image/png' }))).pages
  }
  // The calls run one after the other, since each replaces the decoder's stub.
  expect([await pagesOf(1170, 16_000), await pagesOf(3000, 4000)]).toEqual([7, undefined])
  // The ordinary picture is scaled by 2048 / 4000 = 0.512. The same limit would leave the long one
  // only about 150 pixels wide.
  expect(drawn).toEqual(['765x10460', '1536x2048'])
})

test('a picture that is none is refused, not sent to a service that would refuse every message after it', async () => {
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new DOMException('The source image could not be decoded.')))
  const main = fakeBridge()
  await expect(processFile(new File(['hello'], 'a.png', { type: 'image/png' }))).rejects.toThrow('无法读取这张图片')
  expect(main.callsOf('saveAttachment')).toEqual([])
})

test('a file that has gone since it was chosen is refused in words that the user knows', async () => {
  const gone = () => Promise.reject(new DOMException('A requested file could not be found.', 'NotFoundError'))
  const reading = vi.spyOn(Blob.prototype, 'arrayBuffer').mockImplementation(gone)
  onTestFinished(() => reading.mockRestore())
  // Each name reaches bytesOf by another path: directly, through shrinkPicture, and through
  // asJpeg.
  for (const name of ['receipts.txt', 'scan.png', 'photo.heic']) {
    await expect(processFile(new File([''], name))).rejects.toThrow('它已被移走、删除或改动，请重新添加')
  }
})

test('a stack of files without a text gets one message', async () => {
  fakeBridge({ saveAttachment: () => 'stored' })
  const scans = ['1.docx', '2.docx', '3.docx'].map(name => new File(['no document'], name))
  await Promise.all(scans.map(processFile))
  // The message comes 600 ms after the last failure, and processFile doesn't wait for it, hence
  // the polling.
  await expect
    .poll(() => getStoreState().toasts.map(({ text }) => text))
    .toEqual([expect.stringMatching(/^「1\.docx」和另外 2 个文件/)])
})
