import type { Conversation, ToolPart } from '../../shared/conversation'
import type { VideoToolMeta } from '../../shared/tool-cards'
import clip from './clip.webm?url'
import { answer, chat, type Say, sent, text, tool } from './record'

function studio(name: string, args: object, meta: Partial<VideoToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  return tool(name, args, { meta: { kind: 'video', op: 'edit', ...meta }, ...more })
}

/** Videos that were cut, animations and subtitles, and their making. */
export function studioChat(say: Say): Conversation {
  const cut = {
    src: clip,
    before: clip,
    w: 480,
    h: 270,
    duration: 74.2,
    bytes: 18_400_000,
    format: 'MP4 · H.264',
    name: 'trip.mp4',
  }
  const lines = say(
    '欢迎回来。,今天我们讲卡尔曼滤波。,先看一个例子：一辆小车在路上走，我们每秒量一次它的位置。',
    'Welcome back.,Today we talk about the Kalman filter.,Let us begin with a small car on a road whose place we measure every second.',
  ).split(',')
  const cues = Array.from({ length: 12 }, (_, i) => ({ start: i * 4.27, end: i * 4.27 + 4, text: lines[i % 3] ?? '' }))
  return chat('studio', say('视频工作室', 'The video studio'), [
    sent(say('剪一下视频', 'Cut the video')),
    answer([
      studio(
        'edit_video',
        {},
        {
          ...cut,
          id: 'v2',
          of: 'v1',
          note: say('原视频没有声音，成片也没有。', 'The original has no sound, so neither has this one.'),
        },
      ),
      studio('edit_video', {}, { ...cut, id: 'v3', w: 270, h: 480, undone: true }),
      studio(
        'render_animation',
        {},
        {
          op: 'animate',
          src: clip,
          id: 'v4',
          w: 480,
          h: 270,
          duration: 2,
          transparent: true,
          file: 'a.mov',
          format: 'WebM',
        },
      ),
      studio(
        'make_subtitles',
        { src: 'v1' },
        { op: 'subs', srt: 'a.srt', id: 's1', of: 'v1', cues, format: 'SenseVoice' },
      ),
      studio(
        'make_subtitles',
        { src: 'v1' },
        { op: 'subs', error: say('视频里没有声音', 'The video has no sound') },
        { status: 'error' },
      ),
    ]),
    sent(say('再做一个', 'Another one')),
    answer(
      [
        text(say('开始剪。', 'Here we go.')),
        studio(
          'edit_video',
          { clips: [{ src: 'v1' }, { src: 'v4' }] },
          { progress: { stage: say('正在渲染', 'Rendering'), done: 43, total: 120 } },
          { status: 'running' },
        ),
        studio(
          'make_subtitles',
          { src: 'v1' },
          { op: 'subs', progress: { stage: say('正在识别', 'Listening'), done: 0, total: 1 } },
          { status: 'running' },
        ),
        studio('render_animation', {}, { op: 'animate' }, { status: 'running', meta: undefined }),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}
