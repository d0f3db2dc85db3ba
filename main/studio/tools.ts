import type { PageSource } from '../../desktop'
import { anyWord } from '../../shared/basics/any-of'
import { mediaListText, type ToolFamily, type Turn } from '../chat'
import type { Nearby } from '../web'
import type { Studio } from './setup'

const videoToolNames = new Set(['edit_video', 'make_subtitles', 'render_animation'])

const videoIntentPattern = anyWord(
  'video, clip, film, footage, recording, subtitle, caption, mp4, mov, timelapse, 视频, 录像, 影片, 短片, 剪辑, 字幕, 配乐',
)
const animationIntentPattern = anyWord('animation, animate, animated, gif, spin in, fly in, fade in, 动画, 动图, 动效')

/** Videos, subtitles and animations. A turn without footage that speaks of none gets animations alone, also for slides. */
export function studioTools(
  studio: Studio,
  offersSlides: (turn: Turn) => boolean,
  nearby: Pick<Nearby, 'assertOpen'>,
): ToolFamily {
  return {
    owns: name => videoToolNames.has(name),
    neededFor: ['slides', 'video', 'animation'],
    async offer(turn) {
      const withVideo = offersVideo(turn)
      const isAsked = withVideo || offersAnimations(turn)
      if (!isAsked && !offersSlides(turn)) return null
      const { runVideoTool, videoToolDefs } = await import('./video-tools')
      const { media: index, signal, request } = turn
      const look = !!request.power?.see
      return {
        tools: videoToolDefs({ animOnly: !withVideo }),
        namesMedia: true,
        guidance: isAsked ? { media: mediaListText(index.items) } : {}, // slides have a list of their own
        run(call) {
          const assertOpen = (sources: PageSource[]) => nearby.assertOpen(sources, turn, call)
          return runVideoTool(call.name, call.args, { ...studio, index, signal, look, assertOpen, meta: call.show })
        },
      }
    },
  }
}

function offersVideo({ mayChange, media, question, needs }: Turn): boolean {
  const hasFootage = media.usable().some(({ kind }) => kind === 'video' || kind === 'audio')
  return mayChange && (hasFootage || videoIntentPattern.test(question) || needs.has('video'))
}

function offersAnimations({ mayChange, question, needs }: Turn): boolean {
  return mayChange && (animationIntentPattern.test(question) || needs.has('animation'))
}
