/*
 * Checks which tools a turn brings, given its wording, media, needs and right to change things,
 * and what a raw studio error becomes for the user. The offers are made with an empty object as
 * the studio, which works because `offer` only passes it on when a tool is run, and no test runs
 * one.
 */
import { expect, test } from 'vitest'
import type { MediaItem } from '../../shared/media/media-item'
import type { FunctionTool } from '../../shared/tools/tool'
import type { Turn } from '../chat'
import { MediaList } from '../chat/state/media-list'
import type { Studio } from './setup'
import { studioTools } from './tools'
import { describeStudioError } from './video-tools'

const sent = (kind: MediaItem['kind'], more = {}) => new MediaList([{ id: 'x1', kind, ref: '', from: 'user', ...more }])

test.each<[string, Partial<Turn>, 'all' | 'animations' | 'none']>([
  ['把这段视频剪短', {}, 'all'],
  ['cut the CLIPS', {}, 'all'],
  ['a slideshow on tax law', {}, 'none'],
  ['louder', { media: sent('audio') }, 'all'],
  ['louder', { media: sent('video', { failed: true }) }, 'none'],
  ['what is this?', { media: sent('image') }, 'none'],
  ['slides', {}, 'animations'],
  ['trim it', { mayChange: false }, 'none'],
])('"%s" with %j brings %s', async (question, more, expected) => {
  // `more` is spread last, so a case can override any default, as "trim it" does with `mayChange`.
  // The empty `request` leaves the model without looks.
  const turn = { question, request: {}, mayChange: true, media: new MediaList(), needs: new Set(), ...more } as Turn
  const offer = await studioTools({} as Studio, ({ question }) => question === 'slides', unasked).offer(turn)
  const names = (offer?.tools as FunctionTool[] | undefined)?.map(tool => tool.function.name).join()
  const all = names?.includes('edit_video') && !!offer?.guidance?.media
  // An offer that fits neither shape is compared as it is, so a failing case prints the whole
  // offer.
  expect(all ? 'all' : names === 'render_animation' && !offer?.guidance?.media ? 'animations' : (offer ?? 'none')).toBe(
    expected,
  )
})

/**
 * The test above may use this before its declaration, because test bodies run only once the module
 * has loaded.
 */
const unasked = { assertOpen: async () => {} }

test.each(['Animate this logo', '把这张照片做成动画'])(
  '"%s" has the model told how to name the picture',
  async question => {
    const media = sent('image')
    const turn = { question, request: {}, mayChange: true, media, needs: new Set() } as unknown as Turn
    const offer = await studioTools({} as Studio, () => false, unasked).offer(turn)
    expect(offer?.guidance?.media).toContain('- x1 · picture')
  },
)

// Several messages fit more than one pattern and so hold the order of the table: "file not found:
// unsupported oom.mp4" also contains words for memory and format, and the hvc1 message also says
// "could not be opened".
test.each([
  ['the renderer: OOM', '内存不够了'],
  ['a1: the music begins after the end of the video (4.0 s)', '音乐在视频结束之后才开始'],
  ['no sound could be read from Zoom.m4a', '读不出「Zoom.m4a」里的声音'],
  ["v1: Failed to execute 'createImageBitmap' on 'Window': …", '有张图片打不开'],
  ['the video studio stopped (crashed)', '可以再试一次'],
  ['file not found: unsupported oom.mp4', '找不到素材文件'],
  ['this video could not be opened (unsupported) (codec hvc1.1.6.L93.B0)', '这个视频是 HEVC'],
  ['Decoder error. (Unable to determine size of bitstream buffer.)', '有个视频打不开'],
  ['The source image could not be decoded.', '有张图片打不开'],
  ["this computer can't encode a 9000×64 video", '编码不了这种视频：9000×64'],
])('"%s" is told as "%s…"', (message, words) => {
  expect(describeStudioError(message)).toContain(words)
})
