import { anyOf } from '../../shared/basics/any-of'
import { mediaListText, type ToolFamily, type Turn } from '../chat'
import type { Studio } from './setup'

const videoToolNames = new Set(['edit_video', 'make_subtitles', 'render_animation'])

const editWords =
  '(?:剪|切|加|配|做|合|拼|压|转|导出|截|裁|删|去掉|变|调|改|速|静音|音乐|水印|秒|分钟|\\b(?:mak(?:e|ing)|creat(?:e|ing)|cut|edit(?:ing)?|trim|join|merge|combine|stitch|shorten|crop|split|speed|slow|reverse|loop|rotate|mute|blur|add|keep|put|remove|extract|convert|compress|turn|need|want)\\b)'
const filmWords = '(?:视频|录像|录屏|影片|\\b(?:videos?(?! ?games?)|clips?|films?|movies?|recordings?)\\b)'

const videoIntentPattern = anyOf(
  `${editWords}.{0,60}${filmWords}|${filmWords}.{0,60}${editWords}`,
  /\ban? (\w+ )?(video|clip)\b(?! ?games?)/,
  /短片|剪辑|剪(一下|掉|成|短|切|个|出)|字幕|录音.{0,10}(文字|转|整理)|转写|听写|片头|片尾|转场|配乐|倍速|慢放|快放|慢动作/,
  /\b(mp4|webm|mov|footage|subtitles?|captions|transcri\w+|montage|vlogs?|slow[ -]motion|time-?lapse)\b/,
  /\bslide ?shows?\b.{0,80}\b(music|songs?|photos|pictures|seconds|jpe?g)\b|\b(music|songs?|photos|pictures|seconds?)\b.{0,80}\bslide ?show|电子相册/,
  /\b(make|create|add|need) (me )?(an?|the|my) (\w+ )?(intro|outro)\b|\b(intro|outro)\b.{0,30}\b(channel|podcast)\b/,
)

const animationIntentPattern =
  /动画(?!片)|动效|动图|动起来|动态(图|效果|演示|展示)|会动|让.{1,12}[转飞跳闪]起来|\b(gifs?|animat\w+|motion (graphics?|design)|(spin|fly|fade|slide|bounce) in)\b/i

/** Videos, subtitles and animations. A turn without footage that speaks of none gets animations alone, also for slides. */
export function studioTools(studio: Studio, offersSlides: (turn: Turn) => boolean): ToolFamily {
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
        run: ({ name, args, show }) => runVideoTool(name, args, { ...studio, index, signal, look, meta: show }),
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
