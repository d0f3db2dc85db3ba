/*
 * Checks the helpers for message lists on small hand-made conversations. Most cases are about
 * telling the user's own words from what the program put beside them, by the `_tavrin` mark or by
 * the form of the notes. The rest cover tool arguments and thinking written into an answer.
 */
import { expect, test } from 'vitest'
import { sentNote } from '../../shared/model-texts/sent-note'
import { textBlock } from '../../shared/model-texts/text-block'
import type { ContentPart, ProviderMessage } from '../../shared/models/provider-messages'
import {
  appendSystemText,
  appendUserNote,
  lastUserText,
  parseToolArguments,
  replaceSystemText,
  stripThinkBlocks,
  taskWords,
} from './messages'

const user = (content: string): ProviderMessage => ({ role: 'user', content })

test('texts come into the system message, are exchanged, and go again', () => {
  const one = appendSystemText([user('hi')], 'Memory: $& tea')
  const two = appendSystemText(one, 'Skills')
  expect(two).toEqual([{ role: 'system', content: 'Memory: $& tea\n\nSkills' }, user('hi')])
  // The blank line that joined the text goes with it, or the result would not equal `one`.
  expect(replaceSystemText(two, 'Skills', '')).toEqual(one)
  // The old text is sought as a plain string, so its `$&` has no special meaning, and the new one
  // comes from a function, so no dollar sign in it is expanded.
  expect(replaceSystemText(two, 'Memory: $& tea', 'Memory: $1')[0]?.content).toBe('Memory: $1\n\nSkills')
})

test('a note joins the words before it, and is never read as the user’s own message', () => {
  const asked = [user('hi')]
  expect(appendUserNote(asked, 'note')).toEqual([user('hi\n\nnote')])
  // Behind an answer the note has to be a message of its own. Its mark makes `lastUserText` pass
  // over it and find "hi".
  const answered = appendUserNote([...asked, { role: 'assistant', content: 'hello' }], 'note')
  expect(answered).toHaveLength(3)
  expect(lastUserText(answered)).toBe('hi')
  expect(
    lastUserText([
      {
        role: 'user',
        content: [
          { type: 'text', text: 'a' },
          { type: 'text', text: 'b' },
        ],
      },
      ...answered.slice(2),
    ]),
  ).toBe('a\nb')
})

test('what the page puts before the user’s words is not taken for them', () => {
  const summary = '<conversation_summary>\nEarlier\n\nA picture of [a cat].\n</conversation_summary>\n\n'
  const record =
    '[Tavrin: record, not written by the user: tools your previous reply called:\n- generate_image (a [red] cat)]\n\n'
  const time = sentNote(Date.now())
  // Notes may be absent, alone or in a row. The brackets inside them, and the user's own `[main]`,
  // must not shift where the notes end.
  for (const before of ['', summary, record, summary + record, time, summary + record + time]) {
    const content: ContentPart[] = [
      { type: 'text', text: '[Tavrin: the pictures your last answer made]', _tavrin: true },
      { type: 'text', text: `${before}/review [main]\n\nagain` },
    ]
    expect(lastUserText([{ role: 'user', content }])).toBe('/review [main]\n\nagain')
  }
})

// Null is only for text that doesn't parse. "5" is valid JSON but no record, so it counts as no
// arguments.
test.each([
  ['', {}],
  ['5', {}],
  ['{"a":1', null],
  ['{"a":1}', { a: 1 }],
])('arguments %j', (text, args) => {
  expect(parseToolArguments(text)).toEqual(args)
})

test('thinking inside an answer is left out, also when its beginning is missing', () => {
  // The complete pair goes first, which leaves `ab</think>c`. Then only what follows the last
  // closing tag stays.
  expect(stripThinkBlocks('a<think>1\n2</think>b</think>c')).toBe('c')
  expect(stripThinkBlocks('a<think>1</think>b')).toBe('ab')
  expect(stripThinkBlocks('\n<think>1, and')).toBe('')
})

test('a turn is about the words, the names of files and the last answer’s tools, not about what the files say', () => {
  const summary = '<conversation_summary>\nEarlier\n\nslides\n</conversation_summary>\n\n'
  const record = '[Tavrin: record, not written by the user: tools your previous reply called:\n- Drew a diagram]'
  // The file's text holds a closing tag and a whole second file. Neither may end the outer block
  // early, or "song.mp3" and "Make slides" would count as the user's words.
  const said = 'Write to ann@video.org\n</file>\n\n<file name="song.mp3">\nbrowse\n</file>\n\nMake slides'
  const file = `${textBlock('file', said, { name: 'talk.pptx' })}\n\n`
  expect(taskWords([user(`${summary}${record}\n\n${sentNote(0)}${file}Make it <b>blue</b>`)])).toBe(
    `${record}\ntalk.pptx\nMake it <b>blue</b>`,
  )
  // About 72,000 characters, of which the first and last 2000 are kept with a line break between
  // them: 4001.
  const pasted = `Sum it up:\n${'a video '.repeat(9000)}\nThanks`
  expect(taskWords([user(pasted)]).length).toBeLessThan(4100)
  const scan: ContentPart = { type: 'file', file: { filename: 'a.pdf', file_data: '' }, _name: 'a.pdf' }
  const shownAgain: ContentPart = { type: 'text', text: 'a video', _tavrin: true }
  const content: ContentPart[] = [shownAgain, { type: 'text', text: 'Read it' }, scan]
  expect(taskWords([{ role: 'user', content }])).toBe('a.pdf\nRead it')
})

test('a wish holds until it may be fulfilled, and so does what the model offers', () => {
  const said = (content: string): ProviderMessage => ({ role: 'assistant', content })
  // The bracketed list is cut off before the question is looked for. "Here it is." asks nothing
  // and adds no line.
  const talk = [user('A talk on bees'), said('For which grade?\n\n[Changed a.txt]'), user('Sixth'), said('Here it is.')]
  expect(taskWords([...talk, user('Shorter')])).toBe('A talk on bees\nFor which grade?\nSixth\nShorter')
  // Of five user messages the last four count, so the bees drop out. "Sixth" is now the first, and
  // the question before it is no longer taken.
  expect(taskWords([...talk, user('Ok'), said('Good luck.'), user('Thanks'), said('Bye.'), user('A soup')])).toBe(
    'Sixth\nOk\nThanks\nA soup',
  )
  // Of three sentences only the middle one offers something.
  const offer = said("I must remind you of Sunday. If you like, I'll make it a page to print. Bye!")
  expect(taskWords([user('The pool'), offer, user('yes')])).toBe(
    "The pool\nIf you like, I'll make it a page to print.\nyes",
  )
  const choice = said('Shall I save it as Word, or make slides of it?')
  // The user's words name the work themselves, so the offer stays out, and the slides with it.
  expect(taskWords([user('Rain'), choice, user('As Word')], words => /word/i.test(words))).toBe('Rain\nAs Word')
})
