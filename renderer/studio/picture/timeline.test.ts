/*
 * Checks how clips are laid end to end, how subtitle lines follow the pieces cut from their
 * source, and when sources are opened and closed as time advances. Every clip is a stub of ten
 * seconds with no media behind it. Each test starts from placeClips, whose placed clips the later
 * steps work on.
 */
import { expect, test } from 'vitest'
import type { EditClip } from '../../../shared/studio/edit-spec'
import type { VideoSource } from '../codecs/video-source'
import { ClipPictures } from './clip-pictures'
import { cuesOnTimeline, type LoadedClip, placeClips } from './timeline'

/** Of a video of ten seconds. */
function video(clip: Partial<EditClip>, open = async () => ({}) as VideoSource): LoadedClip {
  return {
    clip: { src: 'v1', kind: 'video', ...clip },
    visual: { kind: 'video', width: 1, height: 1, duration: 10, open },
  }
}

const over = (duration: number) => ({ transition: { type: 'fade', duration } as const })

// In the second case clips of 10, 2 and 10 s cut both transitions from 3 s to 1 s, half of the
// short clip. In the third, speeds clamp to 4 and 0.25, giving 10 / 4 = 2.5 s and 0.05 / 0.25 =
// 0.2 s.
test.each<[string, Partial<EditClip>[], number[]]>([
  [
    'overlap by their transition',
    [
      { end: 4, ...over(1) },
      { end: 4, ...over(1) },
    ],
    [0, 3, 7],
  ],
  ['give it at most half of the shorter one', [over(3), { end: 2, ...over(3) }, {}], [0, 9, 10, 20]],
  [
    'keep to their source and to sensible speeds',
    [
      { start: -5, end: 99, speed: 9 },
      { start: 9.99, speed: 0 },
    ],
    [0, 2.5, 2.7],
  ],
])('clips %s', (_what, clips, times) => {
  const { placed, total } = placeClips(clips.map(clip => video(clip)))
  expect([...placed.map(({ at }) => at), total]).toEqual(times.map(time => expect.closeTo(time)))
})

test.each([{ start: 12 }, { start: 6, end: 3 }, { end: -1 }])(
  'a clip %j, of which nothing would be seen, is refused',
  clip => {
    expect(() => placeClips([video({}), video(clip)])).toThrow(/^v1: there is nothing from .* 10\.0 s long/)
  },
)

test('the lines of a video are where its pieces are', () => {
  const { placed } = placeClips([video({ start: 4, end: 8, speed: 2 }), video({ src: 'v2' }), video({ end: 5 })])
  const cues = [
    { start: 3, end: 6, text: 'twice' },
    { start: 7.96, end: 9, text: 'cut away' },
  ]
  // The first piece starts at 4 s and runs twice as fast, so the line's seconds 4 to 6 become 0 to
  // 1. The last piece begins at 12, so seconds 3 to 5 land on 15 to 17. Only 0.04 s of the other
  // line remains, too little to keep.
  expect(cuesOnTimeline(cues, 'v1', placed).map(({ start, end }) => [start, end])).toEqual([
    [0, 1],
    [15, 17],
  ])
  expect(cuesOnTimeline(cues, undefined, placed)).toEqual(cues)
})

test('only the clips around the time are open, and one that fails to open is named', async () => {
  const open = new Set<object>()
  const opens = async () => {
    const source = { close: () => open.delete(source) }
    // `add` returns the set, which is truthy, so the source itself is the result.
    return open.add(source) && (source as unknown as VideoSource)
  }
  const { placed } = placeClips([
    video({}, opens),
    video({}, opens),
    video({ src: 'v2' }, () => Promise.reject('busy')),
  ])
  const pictures = new ClipPictures(placed)
  const counts = []
  for (const time of [0, 9.4, 9.5, 10, 19.9, 20]) counts.push(await pictures.ready(time).then(() => open.size))
  expect([counts, [...pictures.unopened]]).toEqual([[1, 1, 2, 1, 1, 0], ['v2']])
})
