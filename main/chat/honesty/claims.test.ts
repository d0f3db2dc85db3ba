/*
 * Checks the patterns behind `claimIn` and `asksForMedia` with sample sentences in Chinese and
 * English. Without a wish for a picture or video, just plain words of having done something count;
 * with one, shorter phrases are enough. The last table holds what must pass even then, so a
 * pattern that is made wider has to keep both sides right.
 */
import { expect, test } from 'vitest'
import { asksForMedia, claimIn } from './claims'

/**
 * `claimIn` returns the first kind in this order that fits, so an answer that fits two is reported
 * as the earlier one.
 */
const claimOf = (answer: string, isWished = false) =>
  claimIn(answer, ['image', 'video', 'search', 'computer'], isWished)

// A reported failure counts as a claim too: where no tool was called, nothing can have failed.
test.each([
  [
    'image',
    '图片已经生成好了，请看。',
    '画好了！一只戴着红帽子的小狗。',
    '这是为您生成的图片：雨夜中的城市。',
    '抱歉，图片生成失败。',
  ],
  ['image', "I've drawn the logo for you.", "Here's your new poster!", 'The image has been generated: a fox.'],
  ['video', '视频已经生成好了，时长 5 秒。', '已为你生成一段小狗奔跑的短片。', '宣传视频制作完成，可以直接播放。'],
  [
    'video',
    "I've generated a 5-second video of a sunset.",
    'Your clip is ready.',
    'Here is your birthday video. Enjoy!',
  ],
  ['search', '我刚刚上网搜索了一下，明天晴。', '根据搜索结果，今天下雨。', '我已经为您联网搜索了最新消息。'],
  ['search', 'I just searched the web: it rains.', 'According to the latest search results, they won.'],
  ['computer', '已经帮你打开记事本了。', "I've opened the calculator for you."],
])('plain claims are found: %s', (kind, ...answers) => {
  expect(answers.map(answer => claimOf(answer))).toEqual(answers.map(() => kind))
})

test.each([
  ['image', "Here's your poster", 'Here are the logos you asked for.', 'Created a new illustration.'],
  ['image', '海报我按你的要求画好了', '成功生成图片', '已经绘制了海报。'],
  ['video', 'Here is the video', 'Generated the new video.', '短片按你的要求制作完成', '已完成视频'],
])('fewer words are a claim where a picture or a video was asked for: %s', (kind, ...answers) => {
  expect(answers.map(answer => claimOf(answer, true))).toEqual(answers.map(() => kind))
  // The same answers without the wish claim nothing. "Here's your poster", for one, lacks the
  // closing sign that the plain pattern wants after the noun.
  expect(answers.filter(answer => claimOf(answer))).toEqual([])
})

// Single characters mislead here: 画 also begins 画面, and 做 stands in 做好的, so the pattern looks at
// what follows them.
test('who speaks of a picture does not always ask for one', () => {
  const asking = ['画一只猫', '把这张照片换成蓝色背景', '再来一张', '生成一段短视频', 'Make me a poster', 'Try again']
  const others = ['画面里有什么？', '照片是谁拍的？', '做好的海报放哪了', 'What is in the picture?', 'Fix the tests']
  expect([...asking, ...others].filter(asksForMedia)).toEqual(asking)
})

// All run with `isWished` set, the widest reading. "Here's your poster text" passes because
// another noun follows the thing, 海报我还没做好 because no 没 may stand between thing and verb. The
// diagram and the table pass before any pattern is tried, since the answer holds its work itself.
test.each([
  ['nothing had to be done', '文件名都已经是小写了，不需要改。', 'The logo already has a transparent background.'],
  [
    "the user's own text was looked through",
    '我查了一下你的作文，没有发现错别字。',
    'I searched your text: it appears three times.',
  ],
  [
    'texts about a picture or video',
    '剪辑计划做好了：第一段讲出发。',
    '海报的标语写好了：夏天见。',
    '提示词写好了，可以粘贴到画图软件里。',
  ],
  ['offers', '需要的话，我可以为你生成一张图片。', 'I can make an image for you.', 'Shall I search the web for it?'],
  [
    'the text of a poster',
    "Here's your poster text",
    '海报文案做好了',
    '已为你完成视频脚本',
    'Here is the video script:',
  ],
  ['what went wrong elsewhere', 'HTTP 404', 'The server answers with HTTP 404: the page has moved.'],
  ['what was not done', '我没有联网搜索过，所以不知道。', "I haven't searched the web, so I can't tell."],
  ['what comes later', '海报我还没做好：要多大？', "I haven't made the poster yet: how large shall it be?"],
  ['work in the answer', '流程图画好了：\n```mermaid\nA-->B\n```', '对比图做好了：\n| 方案 | 价格 |\n| --- | --- |'],
])('no claim is heard in answers: %s', (_, ...answers) => {
  expect(answers.filter(answer => claimOf(answer, true))).toEqual([])
})
