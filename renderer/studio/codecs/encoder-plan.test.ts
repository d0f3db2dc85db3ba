/*
 * Checks which encoder is chosen and at what bitrate, without a real one. Each case puts a fake
 * VideoEncoder in the global scope that knows just the codec strings matching a pattern, and
 * compares the resulting plan as one line of text.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { chooseVideoEncoder, type VideoWish } from './encoder-plan'

afterEach(() => void vi.unstubAllGlobals())

function choose(available: RegExp, wish: Partial<VideoWish>) {
  // Refusing by rejection, not by `supported: false`, also tests that a failed query moves on to
  // the next candidate.
  const isConfigSupported = async ({ codec }: VideoEncoderConfig) =>
    available.test(codec) ? { supported: true } : Promise.reject()
  vi.stubGlobal('VideoEncoder', { isConfigSupported })
  return chooseVideoEncoder({ format: 'mp4', width: 1920, height: 1080, fps: 30, quality: 'standard', ...wish })
}

// The 640×360 case comes to about 192,000 bits per second and is lifted to the floor of 300,000.
test.each<[RegExp, Partial<VideoWish>, string]>([
  [/./, {}, 'mp4 avc1.640028 4665600'],
  [/42E0/, { width: 1280, height: 720 }, 'mp4 avc1.42E01F 2341814'],
  [/./, { width: 640, height: 360, fps: 15, quality: 'small' }, 'mp4 avc1.64001E 300000'],
  [/avc/, { format: 'webm', fps: 60, quality: 'high' }, 'mp4 avc1.64002A 16174080 webm-unavailable'],
  [/vp09/, {}, 'webm vp09.00.31.08 3499200 h264-unavailable'],
])('with the encoders %s, %j is made as %s', async (available, wish, plan) => {
  const { container, config, note = '' } = await choose(available, wish)
  expect(`${container} ${config.codec} ${config.bitrate} ${note}`.trim()).toBe(plan)
})

test('without any encoder the size is named', async () => {
  await expect(choose(/none/, {})).rejects.toThrow("this computer can't encode a 1920×1080 video")
})
