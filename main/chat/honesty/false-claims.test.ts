/*
 * Checks which kind `detectFalseClaim` names for an answer, going by the question and by which
 * kinds are possible. Pictures, videos and computer use count only if the question asks for them,
 * while a search claim needs no such wish.
 */
import { expect, test } from 'vitest'
import { detectFalseClaim } from './false-claims'

const all = { image: true, video: true, search: true, computer: true }

// 再来一次 fits both a picture and a video, so there the answer decides. A copied `[Tavrin …]` note
// counts as a claim without further words.
test.each([
  ['画一只猫', '图片已经生成好了，请看。', 'image'],
  ['画一只猫', '这只猫的画面很美。', null],
  ['画面怎么样？', '图片已经生成好了。', null],
  ['再生纸是什么？', '图片已经生成好了。', null],
  ['draw me a logo', 'Here’s your new logo!', 'image'],
  ['做一个视频', '抱歉，视频生成失败，HTTP 503。', 'video'],
  ['做一个视频', 'The service says HTTP 200.', null],
  ['再来一次', '已为你重新生成了一段视频', 'video'],
  ['make a short clip', '[Tavrin 检查] ok', 'video'],
  ['画一只猫', '[Tavrin 记录] generate_image', 'image'],
  ['今天的新闻', '根据搜索结果，今天下雨。', 'search'],
  ['news?', 'I looked it up: it rains.', 'search'],
  ['how do I search?', '```\n根据搜索结果\n```\nLike this.', null],
  ['帮我打开记事本', '已经帮你在记事本里输入好了。', 'computer'],
  ['帮我打开记事本', '要我打开了吗？', null],
  ['open the app', 'I’ve clicked the button.', 'computer'],
  ['写一首诗', '我已经点击了按钮。', null],
])('asked "%s", the answer "%s" claims %s', (question, answer, kind) => {
  expect(detectFalseClaim(answer, all, question)).toBe(kind)
})

test('a tool that was called, or never offered, is no matter', () => {
  // A false flag stands for both cases, called and not offered.
  expect(detectFalseClaim('图片已经生成好了', { ...all, image: false }, '画一只猫')).toBeNull()
  expect(detectFalseClaim('I searched the web.', { ...all, search: false }, 'news?')).toBeNull()
})
