/*
 * Decides for each turn whether the video tools are offered, and hands their calls on to
 * `runVideoTool`. A turn gets all tools, animations alone, or nothing, depending on its footage,
 * its wording, its needs and whether it wants slides. The tools themselves are imported only once
 * something is offered, so other turns don't load them.
 */
import type { PageSource } from '../../desktop'
import { anyOf, anyWord } from '../../shared/basics/any-of'
import { mediaListText, type ToolFamily, type Turn } from '../chat'
import type { Nearby } from '../web'
import type { Studio } from './setup'

const videoToolNames = new Set(['edit_video', 'make_subtitles', 'render_animation'])

const videoIntentPattern = anyOf(
  /视频|剪辑|剪(一下|掉|成|短|切|个|出)|字幕|片头|片尾|动画|动效|转场|配乐|倍速|慢放|快放/,
  /mp4|webm|video|clip|subtitle|caption|animation|motion|intro|outro|trim|montage/,
  anyWord(
    'film, footage, recording, mov, timelapse, animate, animated, gif, spin in, fly in, fade in, 录像, 影片, 短片, 动图',
  ),
)

/** Videos, subtitles and animations. Slides alone need only animations. */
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
      // Being asked for and being offered differ: a turn that only makes slides passes the next
      // check through `offersSlides`, but gets the animation tool without the media list.
      const isAsked = withVideo || (turn.mayChange && turn.needs.has('animation'))
      if (!isAsked && !offersSlides(turn)) return null
      const { runVideoTool, videoToolDefs } = await import('./video-tools')
      const { media: index, signal, request } = turn
      const look = !!request.power?.see
      return {
        tools: videoToolDefs({ animOnly: !withVideo }),
        namesMedia: true,
        guidance: isAsked ? { media: mediaListText(index.items) } : {}, // slides have a list of their own
        run(call) {
          // Binds the check to this turn and this call, so the tools need to pass only the
          // sources.
          const assertOpen = (sources: PageSource[]) => nearby.assertOpen(sources, turn, call)
          return runVideoTool(call.name, call.args, { ...studio, index, signal, look, assertOpen, meta: call.show })
        },
      }
    },
  }
}

function offersVideo({ mayChange, media, question, needs }: Turn): boolean {
  // Footage alone is enough: "louder" matches no pattern, yet brings the tools when an audio file
  // was sent. Images don't count, as they are often sent just to be asked about.
  const hasFootage = media.usable().some(({ kind }) => kind === 'video' || kind === 'audio')
  return mayChange && (hasFootage || videoIntentPattern.test(question) || needs.has('video'))
}
