/*
 * Builds sample conversations about things that tools produce: cut videos, animations and
 * subtitles, slide decks, figures and files. Each builder makes its shared data first, such as a
 * clip, a deck or a picture, and then spreads it into several cards that change a few fields.
 * Results come in the first answers, and every conversation ends with an answer that is still
 * streaming and has at least one running call. Pictures are made by drawing with a caption, while
 * the videos all use one bundled clip.
 */
import type { Conversation, ToolPart } from '../../shared/chat/conversation'
import type { DrawToolMeta, PdfToolMeta, SlidesToolMeta, VideoToolMeta } from '../../shared/tools/tool-cards'
import clip from './clip.webm?url'
import { answer, chat, drawing, type Say, sent, text, tool } from './record'

/**
 * The op is 'edit' unless the card says otherwise, so animations and subtitles must pass their
 * own. The fields in more are spread last, and a meta key there wins even when its value is
 * undefined: the last render_animation call ends up with no card, although it passes an op.
 */
function studio(name: string, args: object, meta: Partial<VideoToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  return tool(name, args, { meta: { kind: 'video', op: 'edit', ...meta }, ...more })
}

/** Videos that were cut, animations and subtitles, and their making. */
export function studioChat(say: Say): Conversation {
  // The base for both cuts, with the same clip before and after. The second cut overrides width
  // and height to 270 by 480, which makes it upright, and is marked as undone.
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
  // Splits at the plain comma, so no sentence may contain one. The Chinese text can use its
  // full-width comma inside a sentence, because that is another character.
  const lines = say(
    '欢迎回来。,今天我们讲卡尔曼滤波。,先看一个例子：一辆小车在路上走，我们每秒量一次它的位置。',
    'Welcome back.,Today we talk about the Kalman filter.,Let us begin with a small car on a road whose place we measure every second.',
  ).split(',')
  // A cue starts every 4.27 seconds and lasts 4, which leaves a gap of 0.27: the second runs from
  // 4.27 to 8.27 and the third starts at 8.54. The last one ends at 50.97. The three lines are
  // used in turn, and the empty string covers an index that the type allows to be undefined.
  const cues = Array.from({ length: 12 }, (_, i) => ({ start: i * 4.27, end: i * 4.27 + 4, text: lines[i % 3] ?? '' }))
  // The running calls stand at different points: 43 of 120 done, 0 of 1 done, and one that has no
  // card yet, so nothing is known of its progress.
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

export function slidesChat(say: Say): Conversation {
  // Also split at plain commas, so a title must not contain one. The first title doubles as the
  // title of the deck.
  const titles = say(
    '卡尔曼滤波,状态与观测,三种更新形式,误差对比,小结',
    'The Kalman filter,States and measurements,Three updates,Errors,Summary',
  ).split(',')
  // The five titles repeat under running numbers: the sixth preview reads 6 with the first title
  // again, and the last reads 14 with the fourth. The length has to stay equal to slides in the
  // deck below, which is written out by hand.
  const previews = Array.from({ length: 14 }, (_, i) => drawing(`${i + 1}  ${titles[i % titles.length]}`))
  const deck: SlidesToolMeta = {
    kind: 'slides',
    id: 'd1',
    title: titles[0],
    slides: 14,
    src: 'a.pptx',
    name: 'kalman.pptx',
    previews,
    bytes: 1_840_000,
  }
  // A later state of the first deck: it has its own id and names d1 in from, but keeps the file,
  // previews and size through the spread. Of the two entries in left, just the second is marked as
  // kept.
  const second: SlidesToolMeta = {
    ...deck,
    id: 'd2',
    from: 'd1',
    changed: [2, 5],
    warnings: ['slide 3: the text did not fit', 'slide 9: the drawing could not be drawn'],
    left: [
      { n: 11, at: 11, why: '' },
      { n: 12, at: 12, kept: true, why: '' },
    ],
  }
  // The second result keeps slides at 14 but has a single preview, so the two numbers can differ.
  // The running call has a title and progress, 4 of 14, and no id, file or previews.
  return chat('slides', say('演示文稿', 'Slides'), [
    sent(say('做一份讲解', 'Make a talk')),
    answer([
      tool('make_slides', {}, { meta: deck }),
      tool('make_slides', {}, { meta: { ...deck, previews: previews.slice(0, 1) } }),
    ]),
    sent(say('改几页', 'Change a few slides')),
    answer(
      [
        tool('make_slides', {}, { meta: second }),
        tool(
          'make_slides',
          {},
          {
            status: 'running',
            meta: {
              kind: 'slides',
              title: titles[0],
              progress: { stage: say('正在排第 4 页', 'Setting slide 4'), done: 4, total: 14 },
            },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}

/** Figures from a PDF, its pages, figures drawn by the model, and a letter. */
export function figuresChat(say: Say): Conversation {
  const file = 'optimal-filtering.pdf'
  // Ids and labels count from 1, while pages go up by two: figure 1 is on page 3 and figure 7 on
  // page 15. The cast on box is needed because TypeScript would otherwise infer an array of
  // numbers of any length instead of four.
  const figures = Array.from({ length: 7 }, (_, i) => ({
    id: `i${i + 1}`,
    src: drawing(say(`图 ${i + 1}`, `Figure ${i + 1}`), 640, i % 2 ? 640 : 360),
    name: 'a.png',
    w: 640,
    h: 360,
    page: 3 + i * 2,
    label: say(`图 ${i + 1}`, `Figure ${i + 1}`),
    box: [0, 0, 1, 1] as [number, number, number, number],
  }))
  // The tool name follows from op: 'figures' gives pdf_figures, and both 'page' and 'cut' give
  // pdf_page. The arguments always name page 4, which is why the page and cut cards below say page
  // 4 too.
  const pdf = (meta: PdfToolMeta, more: Partial<ToolPart> = {}) =>
    tool(meta.op === 'figures' ? 'pdf_figures' : 'pdf_page', { page: 4 }, { meta, ...more })
  // One result used for the cut from the PDF and for the drawn figures. The clear variant
  // overrides src and adds a flag, but keeps the id and the name.
  const picture = { id: 'i9', src: drawing(say('误差', 'Errors')), name: 'errors.png', w: 960, h: 540 }
  // Name and source are the same for every drawn figure, so the cards alone tell a success, a
  // failure and a running call apart. As with studio, passing meta: undefined in more removes the
  // card.
  const draw = (meta: Partial<DrawToolMeta>, more: Partial<ToolPart> = {}) =>
    tool(
      'draw_figure',
      { name: say('误差随时间的变化', 'Errors over time'), svg: '<svg/>' },
      { meta: { kind: 'draw', lang: 'svg', ...meta }, ...more },
    )
  // The first file card takes all of this and adds size and page count. The second takes the name
  // alone, so it stands for a file without an id or a source.
  const letter = { kind: 'file', id: 'w1', src: 'zivel-file://att/letter.pdf', name: say('申诉信.pdf', 'Appeal.pdf') }
  // The second lookup has an empty list of figures and no error, which is a search that found
  // nothing and not one that failed.
  return chat('figures', say('图', 'Figures'), [
    sent(say('把论文里的图找出来', 'Find the figures in the paper')),
    answer([
      pdf({ kind: 'pdf', op: 'figures', file, figures }),
      pdf({ kind: 'pdf', op: 'figures', file: 'empty.pdf', figures: [] }),
      pdf({
        kind: 'pdf',
        op: 'page',
        file,
        page: 4,
        pages: 85,
        src: drawing(say('第四页', 'Page four'), 800, 1130),
        w: 800,
        h: 1130,
      }),
      pdf({ kind: 'pdf', op: 'cut', file, page: 4, ...picture }),
      draw(picture),
      draw({ ...picture, src: drawing(say('透明', 'Clear'), 960, 540, 'none'), clear: true }),
      draw({ error: say('代码有误', 'The code has a mistake') }, { status: 'error' }),
      tool('make_file', {}, { meta: { ...letter, bytes: 23_500, pages: 1 } }),
      tool('make_file', {}, { meta: { kind: 'file', name: letter.name } }),
    ]),
    sent(say('再画一张', 'Another one')),
    answer([draw({}, { status: 'running', meta: undefined })], { status: 'streaming', finishedAt: undefined }),
  ])
}
