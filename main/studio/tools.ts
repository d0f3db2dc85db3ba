import { mediaListText, type ToolFamily, type Turn } from '../chat'
import type { Studio } from './setup'

const videoToolNames = new Set(['edit_video', 'make_subtitles', 'render_animation'])

const videoIntentPattern =
  /视频|剪辑|剪(一下|掉|成|短|切|个|出)|字幕|片头|片尾|动画|动效|转场|配乐|倍速|慢放|快放|mp4|webm|video|clip|subtitle|caption|animation|motion|intro|outro|trim|montage/i

/** Videos, subtitles and animations. A turn that only makes slides gets animations, to put on them. */
export function studioTools(studio: Studio, offersSlides: (turn: Turn) => boolean): ToolFamily {
  return {
    owns: name => videoToolNames.has(name),
    neededFor: 'slides',
    async offer(turn) {
      const withVideo = offersVideo(turn)
      if (!withVideo && !offersSlides(turn)) return null
      const { runVideoTool, videoToolDefs } = await import('./video-tools')
      const { media: index, signal, request } = turn
      const look = !!request.power?.see
      return {
        tools: videoToolDefs({ animOnly: !withVideo }),
        guidance: withVideo ? { media: mediaListText(index.items) } : {},
        run: ({ name, args, show }) => runVideoTool(name, args, { ...studio, index, signal, look, meta: show }),
      }
    },
  }
}

function offersVideo({ mayChange, media, question }: Turn): boolean {
  const hasFootage = media.usable().some(({ kind }) => kind === 'video' || kind === 'audio')
  return mayChange && (hasFootage || videoIntentPattern.test(question))
}
