/*
 * Checks that writing and reading subtitles undo each other, then reads input that strays from
 * plain SRT. The second test joins its pieces with blank lines and Windows line ends, so they are
 * parsed as one file.
 */
import { expect, test } from 'vitest'
import { parseSrt, writeSrt } from './srt'

test('what is written is read back to the millisecond', () => {
  const cues = [
    { start: 0, end: 1.5, text: 'Hello' },
    { start: 3601.007, end: 3603.25, text: '两行\n字幕' },
  ]
  expect(writeSrt(cues)).toBe(
    '1\n00:00:00,000 --> 00:00:01,500\nHello\n\n2\n01:00:01,007 --> 01:00:03,250\n两行\n字幕\n',
  )
  expect(parseSrt(writeSrt(cues))).toEqual(cues)
  expect(writeSrt([])).toBe('')
})

test('files of other programs give what can be used of them', () => {
  const file = [
    '\ufeff1\n00:00:01.5 --> 0:00:02.12345 X1:40\n First \n \nsecond paragraph',
    '2\n00:00:03,000 --> 00:00:04,000',
    '00:00:05 --> 00:00:06,000\nno number',
    'WEBVTT\n\nNOTE a remark\n\n01:02.500 --> 01:04.000 line:0\n<v Anna>Is <i>3 < 4</i>?\n{\\an8}<b>Yes</b>',
    '01:05.000 --> 01:06.000 align:start\n \nTom<01:05.400><c> &amp; Jerry&#39;s</c>',
  ]
  // Fractions are padded or cut to three digits: ".5" gives 500 ms, ".12345" gives 123. "second
  // paragraph" is missing because the blank line before it makes it a block without times.
  expect(parseSrt(file.join('\n\n').replaceAll('\n', '\r\n'))).toEqual([
    { start: 1.5, end: 2.123, text: 'First' },
    { start: 5, end: 6, text: 'no number' },
    { start: 62.5, end: 64, text: 'Is 3 < 4?\nYes' },
    { start: 65, end: 66, text: "Tom & Jerry's" },
  ])
})
