/*
 * Turns a wish for a video into an encoder configuration that this browser says it can run.
 * Candidates are built for both formats, each with a codec string whose level follows from the
 * size and frame rate, and with a bitrate from the quality. They are then tried in turn, and the
 * first one supported wins. A plan of the other format carries a note that the wanted one was
 * unavailable.
 */
import { clamp } from '../../../shared/basics/values'
import type { VideoQuality } from '../../../shared/studio/edit-spec'
import type { StudioOutput, VideoContainer } from '../../../shared/studio/jobs'

export interface EncoderPlan {
  kind: 'avc' | 'vp9'
  config: VideoEncoderConfig
  label: string
  container: VideoContainer
  note?: StudioOutput['note']
}

export interface VideoWish {
  format: VideoContainer
  width: number
  height: number
  fps: number
  quality: VideoQuality
}

/** The format that was asked for, or else the other one. */
export async function chooseVideoEncoder(wish: VideoWish): Promise<EncoderPlan> {
  // The order is the preference: all H.264 profiles come before or after VP9 as a group, so the
  // container changes only when the wanted format has no encoder left.
  const candidates =
    wish.format === 'webm'
      ? [vp9Plan(wish), ...h264Plans(wish, 'webm-unavailable')]
      : [...h264Plans(wish), vp9Plan(wish, 'h264-unavailable')]
  for (const plan of candidates) if (await supports(VideoEncoder, plan.config)) return plan
  throw new Error(`this computer can't encode a ${wish.width}×${wish.height} video`)
}

/** The browser fails for a configuration that it finds malformed, which is a no as well. */
export function supports<Config>(
  codec: { isConfigSupported(config: Config): Promise<{ supported?: boolean }> },
  config: Config,
): Promise<boolean> {
  return codec.isConfigSupported(config).then(
    ({ supported = false }) => supported,
    () => false,
  )
}

const bitsPerPixel: Record<VideoQuality, number> = { high: 0.13, standard: 0.075, small: 0.04 }

/** Small frames need more for each pixel than large ones. */
function targetBitrate(kind: EncoderPlan['kind'], { width, height, fps, quality }: VideoWish): number {
  const pixels = width * height
  // The last factor is 1 at 1920×1080 and about 1.13 at 1280×720, which makes 2,341,814 bits per
  // second there for standard H.264 at 30 fps.
  const perPixel = bitsPerPixel[quality] * (kind === 'vp9' ? 0.75 : 1) * ((1920 * 1080) / pixels) ** 0.15
  return clamp(Math.round(pixels * fps * perPixel), 300_000, 60_000_000)
}

/**
 * The levels from 3.0 to 5.2: their byte in a codec string, and how many macroblocks they allow. Beyond them is 6.0.
 */
const h264Levels = [
  { byte: '1E', perSecond: 40_500, perFrame: 1620 },
  { byte: '1F', perSecond: 108_000, perFrame: 3600 },
  { byte: '20', perSecond: 216_000, perFrame: 5120 },
  { byte: '28', perSecond: 245_760, perFrame: 8192 },
  { byte: '2A', perSecond: 522_240, perFrame: 8704 },
  { byte: '32', perSecond: 589_824, perFrame: 22_080 },
  { byte: '33', perSecond: 983_040, perFrame: 36_864 },
  { byte: '34', perSecond: 2_073_600, perFrame: 36_864 },
]

/** High, Main, Constrained Baseline. */
const h264Profiles = ['6400', '4D40', '42E0']

function h264Plans(wish: VideoWish, note?: EncoderPlan['note']): EncoderPlan[] {
  const blocks = macroblocksOf(wish)
  // The list must stay in ascending order, since the first level that fits both limits is taken.
  // 1920×1080 has 120 × 68 = 8160 blocks, at 30 fps 244,800 a second, which just fits '28'; at 60
  // fps it takes '2A'.
  const level = h264Levels.find(({ perSecond, perFrame }) => blocks * wish.fps <= perSecond && blocks <= perFrame)
  return h264Profiles.map(profile => {
    const config = configOf('avc', `avc1.${profile}${level?.byte ?? '3C'}`, wish)
    // With the 'avc' format the parameter sets come apart from the frames, as the decoder's
    // description, which is how an MP4 stores them.
    return { kind: 'avc', config: { ...config, avc: { format: 'avc' } }, label: 'H.264', container: 'mp4', note }
  })
}

function vp9Plan(wish: VideoWish, note?: EncoderPlan['note']): EncoderPlan {
  const perSecond = macroblocksOf(wish) * wish.fps
  // Only the rate of blocks decides: 1920×1080 gives 31 at 30 fps and 41 at 60 fps.
  const level = perSecond > 983_040 ? 51 : perSecond > 245_760 ? 41 : 31
  return { kind: 'vp9', config: configOf('vp9', `vp09.00.${level}.08`, wish), label: 'VP9', container: 'webm', note }
}

function macroblocksOf({ width, height }: VideoWish): number {
  // Blocks cut by the edge count whole: 1080 / 16 = 67.5 becomes 68.
  return Math.ceil(width / 16) * Math.ceil(height / 16)
}

function configOf(kind: EncoderPlan['kind'], codec: string, wish: VideoWish): VideoEncoderConfig {
  const { width, height, fps } = wish
  const bitrate = targetBitrate(kind, wish)
  return { codec, width, height, framerate: fps, bitrate, bitrateMode: 'variable', latencyMode: 'quality' }
}
